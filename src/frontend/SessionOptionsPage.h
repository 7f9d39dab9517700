#pragma once
// What a session rides and how it is scored. Its host chooses before it begins and between races.

#include "core/Texts.h"
#include "frontend/MenuWithRider.h"
#include "gamedata/SessionOptions.h"
#include "ui/MenuValues.h"

#include <optional>

// The choices of an option, in the order of its values

std::vector<EnumChoice> ListTrackOrders();
std::vector<EnumChoice> ListGrids();
std::vector<EnumChoice> ListScorings();
std::vector<EnumChoice> ListCollisions();
std::vector<EnumChoice> ListLaps();
std::vector<EnumChoice> ListComputerRiders();

/// "Laps: 5" and the like, below each other.
struct SessionFacts
{
    uint8_t scoring = 0, grid = 0, laps = 0, aiDifficulty = 0, collisions = 0;
    uint8_t qualifyingMinutes = 0;    ///< 0: not known
    std::optional<uint8_t> tagMode{}; ///< none: not known
};
std::vector<std::string> Describe(const SessionFacts& facts);

/// Edits `sessionOptions`; `closed` follows when the host has finished.
void ShowSessionOptions(int championship, std::function<void()> closed);
/// The player's own rules for a new game. They are kept as a preset, which then appears in the list of presets.
void ShowCustomRules(int championship);
/// The races of `sessionOptions` from the first on. A single one's track is random until the host changes it.
void PrepareSessionRaces(int championship);

/// The presets, with a row for the player's own rules if it is wanted. The result is the preset's number.
class SessionPresetsPage : public MenuWithRider
{
public:
    SessionPresetsPage(TextId title, bool hasCustomRules);
    void Enter() override;

private:
    const bool hasCustomRules;
};
