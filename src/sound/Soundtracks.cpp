#include "sound/Soundtracks.h"

#include "core/Random.h"
#include "files/Channels.h"
#include "gamedata/Settings.h"
#include "gamedata/Tracks.h"

#include <algorithm>
#include <bitset>

constexpr int maxSongs = 500;
constexpr int musicTrackCount = 17; ///< two tracks on the same ground share their music

std::vector<std::string> ListSoundtracks()
{
    constexpr size_t longestName = sizeof(settings.soundtrack) - 1;
    std::vector<std::string> folders;
    FileFinder finder("soundtracks(noassert)|*", true);
    while (const char* const name = finder.NextMatch())
        if (std::string_view(name).size() <= longestName &&
            AnyFileMatches("soundtracks(noassert)|" + std::string(name) + "/*.ogg"))
            folders.push_back(name);
    return folders;
}

std::string PickSong()
{
    const std::string folder = settings.soundtrack;
    if (folder.empty())
        return {};
    std::vector<std::string> songs;
    FileFinder finder("soundtracks(noassert)|" + folder + "/*.ogg");
    while (const char* const name = finder.NextMatch())
        songs.push_back(name);
    if (songs.empty())
        return {};
    return "soundtracks(noassert)|" + songs[size_t(ShuffleNext(int(songs.size())))];
}

std::string TrackMusic(int track)
{
    return tracks[size_t(track % musicTrackCount)].key.Text();
}

std::string PickTrackMusic()
{
    std::vector<std::string> names;
    for (int i = 0; i < musicTrackCount; ++i)
        if (const std::string name = TrackMusic(i); AnyFileMatches("music(noassert)|" + name + ".ogg"))
            names.push_back(name);
    return names.empty() ? "" : names[size_t(ShuffleNext(int(names.size())))];
}

int ShuffleNext(int count)
{
    static std::bitset<maxSongs> played;
    static int last = -1;
    count = std::min(count, maxSongs);
    std::vector<int> choices;
    const auto choose = [&](auto mayPlay)
    {
        for (int i = 0; i < count; ++i)
            if (mayPlay(i))
                choices.push_back(i);
    };
    choose([](int i) { return !played[size_t(i)]; });
    if (choices.empty())
    {
        played.reset();
        choose([](int i) { return i != last; });
    }
    last = choices.empty() ? 0 : choices[size_t(NextRandom(globalRandomState)) % choices.size()];
    played.set(size_t(last));
    return last;
}
