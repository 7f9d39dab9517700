// How loud everything is, and which music plays.

#include "core/Format.h"
#include "core/GameState.h"
#include "core/Strings.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MenuWithRider.h"
#include "frontend/MusicMode.h"
#include "frontend/OptionPages.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "net/NetGame.h"
#include "sound/Soundtracks.h"
#include "sound/Streams.h"
#include "ui/MenuScreen.h"
#include "ui/MenuValues.h"

#include <algorithm>
#include <cstring>
#include <utility>

static bool IsInMenus()
{
    return GetGameStateFlags() & InFrontend;
}

/// The rows of the list of music: two of the game's, then the player's own.
static std::vector<MenuItem> ListMusic(const std::vector<std::string>& soundtracks)
{
    std::vector<MenuItem> music = {{LookupText(textGameMusic)},
                                   {.text = LookupText(textAllTracksMusic), .disabled = true}};
    for (const std::string& soundtrack : soundtracks)
        music.push_back({soundtrack});
    return music;
}

class SoundOptionsScreen : public MenuWithRider
{
public:
    SoundOptionsScreen() : MenuWithRider(LookupText(textSoundOptions), {})
    {
        if (IsInMenus())
        {
            if (!session) // a session would go on without a player who has left the menus
                extra = LookupText(textMusicShow);
            items = {{.value = &effects}, {.value = &menuMusic}, {.value = &raceMusic}, {.value = &speech}};
        }
        else
            items = {{.value = &effects}, {.value = &raceMusic}};
        musicRow = int(items.size());
        items.resize(items.size() + 1);
        ShowMusic();
    }

    void Update() override
    {
        ShowMusic();
        MenuScreen::Update();
    }

    int HandleInput(uint32_t buttons) override
    {
        const int result = MenuScreen::HandleInput(buttons);
        if (result == Extra)
            AskForMusicMode();
        else if (result == musicRow)
            ChooseMusic();
        else
            return result;
        return Nothing;
    }

private:
    int ChosenMusic() const
    {
        const auto own = std::find(soundtracks.begin(), soundtracks.end(), settings.soundtrack);
        return settings.musicMode != SettingsRecord::OwnSoundtrack ? settings.musicMode
               : own != soundtracks.end() ? int(own - soundtracks.begin()) + SettingsRecord::OwnSoundtrack
                                          : 0;
    }

    /// Own music can play in the menus too.
    void ShowMusic()
    {
        const std::vector<MenuItem> music = ListMusic(soundtracks);
        items[size_t(musicRow)].text = LabelValue(LookupText(textMusic), music[size_t(ChosenMusic())].text);
        items.resize(size_t(musicRow) + 1);
        if (IsInMenus() && settings.musicMode == SettingsRecord::OwnSoundtrack)
            items.push_back({.value = &everywhere});
        else if (settings.musicMode != SettingsRecord::OwnSoundtrack && settings.shuffleMode)
            SetEverywhere(0);
    }

    static void SetEverywhere(int on)
    {
        const int32_t mode = on ? 2 : 0;
        if (std::exchange(settings.shuffleMode, mode) != mode && IsInMenus())
            StartMenuMusic();
    }

    void ChooseMusic()
    {
        const auto menu = std::make_shared<MenuWithRider>(LookupText(textMusicTitle), ListMusic(soundtracks));
        menu->lockReason = LookupText(textNotAvailable);
        menu->Select(ChosenMusic());
        GoToScreen(menu,
                   [soundtracks = soundtracks](int row)
                   {
                       GoBack();
                       if (row >= 0)
                           TakeMusic(row, soundtracks);
                   });
    }

    static void TakeMusic(int row, const std::vector<std::string>& soundtracks)
    {
        const int32_t mode = std::min(row, int(SettingsRecord::OwnSoundtrack));
        const std::string name = mode == SettingsRecord::OwnSoundtrack
                                     ? soundtracks[size_t(row - SettingsRecord::OwnSoundtrack)]
                                     : std::string(settings.soundtrack);
        const bool hasChanged = mode != settings.musicMode || name != settings.soundtrack;
        settings.musicMode = mode;
        std::memset(settings.soundtrack, 0, sizeof settings.soundtrack);
        CopyText(settings.soundtrack, name);
        if (!hasChanged)
            return;
        if (!IsInMenus())
            StartRaceMusic(raceSetup.track);
        else if (settings.shuffleMode)
            StartMenuMusic();
    }

    const std::vector<std::string> soundtracks = ListSoundtracks();
    int musicRow = 0;
    IntValue effects{LookupText(textEffectsVolume), settings.effectsVolume, 0, 10};
    IntValue menuMusic{LookupText(textMenuMusicVolume), settings.musicVolume, 0, 10};
    IntValue raceMusic{LookupText(textRaceMusicVolume), settings.raceMusicVolume, 0, 10};
    IntValue speech{LookupText(textSpeechVolume), settings.speechVolume, 0, 10};
    EnumValue everywhere{LookupText(textMusicInMenus),
                         [] { return int(settings.shuffleMode != 0); },
                         SetEverywhere,
                         {LookupText(textOff), LookupText(textOn)}};
};

void ShowSoundOptions()
{
    GoToScreen(std::make_shared<SoundOptionsScreen>());
}
