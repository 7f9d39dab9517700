#include "frontend/PreRace.h"

#include "core/Format.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MenuWithRider.h"
#include "frontend/OptionPages.h"
#include "frontend/RiderEditor.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/TextIds.h"
#include "ui/UiTexts.h"

class PreRaceOptionsScreen : public MenuWithRider
{
public:
    PreRaceOptionsScreen(PlayerProfile& player, RaceChoices& choices, const std::vector<PreRaceRow>& rows)
        : MenuWithRider(LookupText(textMoreOptions), {}), player(player), choices(choices)
    {
        subtitle = player.record.name;
        const RiderChoice rider = player.ChoiceForClass(choices.championship);
        const bool isOwnRider = rider.rider && rider.rider->IsCustom();
        for (const PreRaceRow row : rows)
            if (isOwnRider || (row != PreRaceRow::SkillPoints && row != PreRaceRow::EditRider))
            {
                this->rows.push_back(row);
                items.push_back(MakeItem(row));
            }
    }

    int HandleInput(uint32_t buttons) override
    {
        const int row = MenuScreen::HandleInput(buttons);
        if (row < 0)
            return row;
        switch (rows[size_t(row)])
        {
        case PreRaceRow::BikeSetup:
            ShowBikeSetup();
            break;
        case PreRaceRow::EditRider:
            EditRider();
            break;
        case PreRaceRow::LoadGhost:
            LoadGhost();
            break;
        case PreRaceRow::PlayerOptions:
            ShowPlayerOptions(player.pad);
            break;
        default:
            break;
        }
        return Nothing;
    }

private:
    MenuItem MakeItem(PreRaceRow row)
    {
        switch (row)
        {
        case PreRaceRow::Laps:
            return {.value = &laps};
        case PreRaceRow::BikeSetup:
            return {LookupText(textBikeSetup)};
        case PreRaceRow::SkillPoints:
            return {.text = LookupText(textSkillPoints), .disabled = true};
        case PreRaceRow::EditRider:
            return {LookupText(textEditRider)};
        case PreRaceRow::Ghost:
            return {.value = &ghost};
        case PreRaceRow::LoadGhost:
            return {LookupText(textLoadGhost)};
        default:
            return {LookupText(textPlayerOptions)};
        }
    }

    std::vector<EnumChoice> ListLaps() const
    {
        std::vector<EnumChoice> texts;
        for (int i = 0; i < raceLengthCount; ++i)
            texts.emplace_back(std::to_string(GetRaceLapCount(choices.Track(), i)));
        texts.back().text = FormatText("%s (%s)", LookupText(textFullDistance), texts.back().text);
        return texts;
    }

    void EditRider()
    {
        const int livery = player.ChoiceForClass(choices.championship).livery;
        GoToScreen(std::make_shared<RiderEditor>(player, livery, false), {}, player.pad);
    }

    /// Says what is in the slot. One that can't be read makes room for the next best lap, if the player wants that.
    void LoadGhost()
    {
        constexpr int deletes = 1;
        const int track = choices.Track();
        const char* const name = tracks[size_t(track)].locationName.Text();
        switch (LoadGhostSlot(player.Folder(), track))
        {
        case GhostSlot::Ready:
            player.record.timeTrialOption = ProfileRecord::OwnBestLap;
            return ShowAlert(FormatText("%(%s)s", name, LookupText(textGhostIsReady)));
        case GhostSlot::Empty:
            return ShowAlert(FormatText("%(%s)s", name, LookupText(textNoGhost)));
        case GhostSlot::Damaged:
            const std::string ghost = FormatText("%(%s)s", name, LookupText(textGhost));
            ShowAlert(FormatText("%(%s)s", ghost, LookupText(textRemoveGhost)),
                      {LookupText(textCancel), LookupText(textDelete)},
                      [&player = player, track](int button)
                      {
                          if (button == deletes)
                              SaveGhostSlot(player.Folder(), track);
                      },
                      {.mayGoBack = true});
        }
    }

    PlayerProfile& player;
    RaceChoices& choices;
    std::vector<PreRaceRow> rows;
    EnumValue laps{LookupText(textLaps), player.record.quickRaceLaps, ListLaps()};
    EnumValue ghost{LookupText(textGhostOption),
                    player.record.timeTrialOption,
                    {LookupText(textOff), LookupText(textOwnBestLap), LookupText(textBestLapOfRace)}};
};

void ShowPreRaceOptions(PlayerProfile& player, RaceChoices& choices, const std::vector<PreRaceRow>& rows)
{
    GoToScreen(std::make_shared<PreRaceOptionsScreen>(player, choices, rows));
}
