#pragma once
// The one text form that sets tweak variables everywhere: "key = value", with '#' for comments. A line of a
// bike's parameter file may end in an annotation, "x = 3 #! c: th 2 8": the value then lies between 2 and 8,
// by how well the bike is rated in that skill.

#include <string_view>

/// The ratings of the bike whose files are being read, each in [0, 1]: 0 gives the first value, 1 the second.
struct TweakKindFactors
{
    float cornering = 0, braking = 0, throttle = 0, transmission = 0;
};
extern TweakKindFactors tweakKindFactors;

class TweakVariable;

/// Applies a value text to a variable, unless a command-line word has locked it.
void ApplyTweakText(TweakVariable& variable, const char* value, bool fromFile);
/// Executes one line. Unknown keys and lines without '=' change nothing;
/// returns whether a variable was found.
bool ExecuteConfigLine(const char* line, bool fromFile = false, bool lock = false);
/// Executes a whole text, line by line, without its comments.
void ExecuteConfigText(std::string_view text, bool fromFile = false);
