#pragma once
// The last page before a race for one player: its first row starts, the others change what a player changes most. All
// values are kept in the profile, so that the next race begins from the last choices.

#include "core/Texts.h"
#include "gamedata/PlayerProfile.h"
#include "ui/MenuScreen.h"
#include "ui/MenuValues.h"

class GameModeOptionsScreen : public MenuScreen
{
public:
    enum class Row : uint8_t
    {
        Start,
        Class,
        Track,
        Rider,
        Difficulty,
        PlayerOptions
    };
    GameModeOptionsScreen(TextId title, PlayerProfile& player, RaceChoices& choices, std::vector<Row> rows);

    void Update() override;
    int HandleInput(uint32_t buttons) override;

    PlayerProfile& player;
    RaceChoices& choices;

protected:
    void DrawContent(bool hasFocus) override;
    std::vector<look::Hint> Hints() const override;
    /// Beside the rows.
    virtual void DrawBesideRows() = 0;

private:
    void ShowTracks();
    std::string TrackRow() const;
    std::string RiderRow() const;

    const std::vector<Row> rows;
    EnumValue championship;
    EnumValue difficulty;
};

std::shared_ptr<GameModeOptionsScreen> MakeQuickRaceOptions(PlayerProfile& player);
std::shared_ptr<GameModeOptionsScreen> MakeTimeTrialOptions(PlayerProfile& player);
