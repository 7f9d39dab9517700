#pragma once
// What a session rides and how it counts. Its host chooses before it begins and between races.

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
/// Own rules for a new game: they are kept as a preset, which stands in the list of presets then.
void ShowOwnRules(int championship);
/// The races of `sessionOptions` from the first on. A single one is drawn; the host may choose another in the lobby.
void PrepareSessionRaces(int championship);

/// The rules that have a name, with a row for others if it is wanted. The result is the preset's number.
class SessionPresetsPage : public MenuWithRider
{
public:
    SessionPresetsPage(TextId title, bool hasOwnRules);
    void Enter() override;

private:
    const bool hasOwnRules;
};
