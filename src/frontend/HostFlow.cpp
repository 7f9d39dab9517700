// What is ridden in a new game, chosen by its host.

#include "frontend/FrontendTexts.h"
#include "frontend/Multiplayer.h"
#include "frontend/SessionOptionsPage.h"
#include "frontend/TrackSelect.h"
#include "gamedata/RaceClasses.h"
#include "gamedata/Settings.h"
#include "net/NetGame.h"

void ChooseNextTrack(int championship, std::function<void()> chosen)
{
    const SessionRace race = sessionOptions.CurrentRace();
    ShowTrackSelect({.choice = {.track = race.track,
                                .weather = race.weather,
                                .variation = int(race.mirrored) | int(race.reversed) << 1},
                     .championship = championship},
                    [chosen = std::move(chosen)](const TrackChoice& choice)
                    {
                        sessionOptions.SetCurrentRace({.track = choice.track,
                                                       .weather = choice.weather,
                                                       .mirrored = (choice.variation & 1) != 0,
                                                       .reversed = (choice.variation & 2) != 0});
                        chosen();
                    });
}

void ShowHostFlow(Session::Kind kind, int championship, bool asksForTrack)
{
    if (kind == Session::Kind::Lan && !OpenNetwork())
        return ShowAlert(LookupText(textPortsTaken));
    const auto page = std::make_shared<SessionPresetsPage>(textNewGame, true);
    page->championship = championship;
    page->skin = look::Skin(raceClasses[championship].light);
    const auto create = [=]
    {
        HostSession(kind, championship);
        ShowLobby();
    };
    const auto chooseTrack = [=]
    {
        if (asksForTrack && sessionOptions.trackOrder == SessionOptions::SingleRace)
            ChooseNextTrack(championship, create);
        else
            create();
    };
    GoToScreen(page,
               [=](int row)
               {
                   if (row < 0)
                       return GoBack();
                   chosenSessionPreset = row;
                   const SessionOptions& preset = settings.presets[size_t(row)];
                   if (!preset.isPreset)
                       return ShowCustomRules(championship);
                   sessionOptions = preset;
                   PrepareSessionRaces(championship);
                   ChooseRiders(championship, chooseTrack);
               });
}
