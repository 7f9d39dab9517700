#pragma once
// Music and speech: Ogg Vorbis files, decoded ahead on a thread of their own. There are two players, one for speech and one
// for everything else; a new stream replaces the previous one.

#include <span>
#include <string>

enum class StreamKind : int
{
    None,
    Music,      ///< a piece of the game, looped
    AnyTrack,   ///< the music of one track after the other
    Soundtrack, ///< the player's own music, one piece after the other
    Jingle,     ///< once, as loud as effects
    RaceJingle, ///< the same with a fader of its own
    Speech      ///< once
};

/// Plays "music/NAME.ogg", or "speech/NAME.ogg"; the kinds that choose for themselves need no name. Begins after
/// `delay` steps.
void StartStream(StreamKind kind, const std::string& name = {}, int delay = 0);
/// Stops whatever plays on that kind's player.
void StopStream(StreamKind kind);
/// Goes on to the next piece of a soundtrack. A piece that plays alone ends, but only while a race runs.
void EndSong();
/// Whether anything plays on that kind's player, heard or not.
bool IsStreamPlaying(StreamKind kind);
/// The music that players have chosen for the menus.
void StartMenuMusic();
/// The music that players have chosen for races, or this track's own.
void StartRaceMusic(int track);

/// Before the device is opened.
void PrepareStreams();
void StartStreams();
void EndStreams();
void StopAllStreams();

struct SoundScene;
/// Once a step: follows settings and faders, and goes on to the next piece.
void UpdateStreams(const SoundScene& scene);
/// 0: music and speech are silent at once, and fade in when they may. 1: they have their full volume at once.
void SetStreamPresence(float presence);

/// On the decoder's thread: as far ahead as there is room.
void DecodeStreams();
/// On the device's thread.
void MixStreams(std::span<float> bus);
