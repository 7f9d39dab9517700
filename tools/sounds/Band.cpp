#include "Band.h"

#include "Loudness.h"
#include "Room.h"
#include "Take.h"
#include "common/Parallel.h"

#include <algorithm>
#include <tuple>

constexpr float rate = 44100;

using Sides = std::array<Wave, 2>;

struct Note
{
    float start, length; ///< seconds
    float pitch;         ///< Hz
    float strength;
    int step; ///< sixteenths since the beginning
};

/// A section with its place in the piece.
struct Passage
{
    const Section* section;
    int start; ///< sixteenths
};

static std::vector<Passage> LayOut(const Score& score, int& length)
{
    std::vector<Passage> passages;
    length = 0;
    for (const std::string& name : score.form)
    {
        const Section& section = score.sections.find(name)->second;
        passages.push_back({&section, length});
        length += 16 * int(section.bars.size());
    }
    return passages;
}

/// What a step means over a chord.
static std::vector<int> KeysOf(const Step& step, const Chord& chord, int from)
{
    switch (step.tone)
    {
    case 'n':
        return {step.key};
    case 'x':
    case 'X':
    case 'o':
        return {from};
    case 'r':
        return {chord.Above(from, 0)};
    case 'u':
        return {chord.Above(from, 12)};
    case 'f':
        return {chord.Above(from, chord.Fifth())};
    case 't':
        return {chord.Above(from, chord.Third())};
    case 's':
        return {chord.Above(from, chord.Seventh())};
    case '*':
    {
        std::vector<int> keys;
        for (int i = 0; i < int(chord.tones.size()); ++i)
            keys.push_back(chord.Voice(from, i));
        return keys;
    }
    }
    return {chord.Voice(from, step.tone - '1')};
}

static float StrengthOf(const Step& step, int at)
{
    if (step.tone == 'X')
        return 1.25f;
    if (step.tone == 'o')
        return 0.4f;
    return at % 4 == 0 ? 1 : at % 2 == 0 ? 0.88f : 0.78f; // the beat leads
}

static std::vector<Note> NotesOf(const Player& player, const Score& score,
                                 const std::vector<Passage>& passages)
{
    const float sixteenth = 15 / score.tempo;
    // People are never quite on the beat, nor equally strong. The kick holds them together.
    const float loose = player.name == "kick" ? 0 : 1;
    Chance hand(SeedOf(player.name));
    std::vector<Note> notes;
    const auto addBar = [&](const Passage& passage, int bar, const Line& line)
    {
        const std::vector<Chord>& chords = passage.section->bars[size_t(bar)];
        const float level = FromDecibels(passage.section->level);
        for (int at = 0; at < 16; ++at)
            for (const Step& step : line.steps)
            {
                if (step.at != (16 * bar + at) % line.length)
                    continue;
                const Chord& chord = chords[size_t(at) * chords.size() / 16];
                const int place = passage.start + 16 * bar + at;
                const float late = place % 2 ? score.swing : 0;
                for (const int key : KeysOf(step, chord, player.from))
                {
                    const float start = (float(place) + late) * sixteenth + loose * hand.Between(0, 0.008f);
                    const float strength = StrengthOf(step, at) * (1 + loose * hand.Signed() * 0.12f);
                    notes.push_back({start, float(step.length) * sixteenth, PitchOfKey(float(key)),
                                     strength * level, place});
                }
            }
    };
    for (const Passage& passage : passages)
        for (int bar = 0; bar < int(passage.section->bars.size()); ++bar)
        {
            const auto lineIn = [&](const std::vector<std::string>& names)
            {
                const Line* found = nullptr;
                for (const std::string& name : names)
                    if (const auto& lines = score.phrases.find(name)->second; lines.contains(player.name))
                        found = &lines.at(player.name);
                return found;
            };
            const bool last = bar + 1 == int(passage.section->bars.size());
            const Line* line = last ? lineIn(passage.section->endings) : nullptr;
            if (!line)
                line = lineIn(passage.section->phrases);
            if (line && !line->steps.empty())
                addBar(passage, bar, *line);
        }
    return notes;
}

/// A player's notes one after the other. Equal ones are played once for each of three variants.
static void Perform(const Player& player, const std::vector<Note>& notes, const SoundBook& book, Sides& sides)
{
    const size_t frames = sides[0].size();
    std::map<std::tuple<int, int, int>, Sides> played;
    for (const Note& note : notes)
    {
        const int variant = note.step / 2 % 3;
        Sides& sound = played[{int(note.pitch * 100), int(note.length * 1000), variant}];
        if (sound[0].empty())
            for (size_t side = 0; side < (player.stereo ? 2 : 1); ++side)
            {
                Take take{.book = book,
                          .chance = Chance(SeedOf(player.name) + side * 7 + size_t(variant)),
                          .rate = rate,
                          .note = note.pitch,
                          .held = note.length};
                sound[side].resize(size_t((note.length + player.tail) * rate));
                PlayLayers(player.sound, player.file, sound[side], take);
                FadeEnds(sound[side], rate, 0, 0.01f);
            }
        // Each ear hears some of the other side: what is only left and right has no middle.
        const Wave &left = sound[0], &right = sound[player.stereo ? 1 : 0];
        const float own = 0.7f * note.strength, other = 0.3f * note.strength;
        size_t at = size_t(note.start * rate) % frames;
        for (size_t i = 0; i < left.size(); ++i)
        {
            sides[0][at] += own * left[i] + other * right[i];
            sides[1][at] += own * right[i] + other * left[i];
            at = at + 1 == frames ? 0 : at + 1;
        }
    }
}

/// Cuts what is high, as the sections' sweeps say.
static void ApplySweeps(Sides& sides, const Player& player, const std::vector<Passage>& passages,
                        float sixteenth)
{
    constexpr float open = 20000;
    const auto sweepIn = [&](const Passage& passage)
    {
        const std::vector<Sweep>& sweeps = passage.section->sweeps;
        const auto sweep = std::find_if(sweeps.begin(), sweeps.end(),
                                        [&](const Sweep& s) { return s.player == player.name; });
        return sweep == sweeps.end() ? nullptr : &*sweep;
    };
    if (std::none_of(passages.begin(), passages.end(), sweepIn))
        return;
    for (Wave& wave : sides)
    {
        Filter filter;
        for (size_t k = 0; k < passages.size(); ++k)
        {
            const Sweep* const sweep = sweepIn(passages[k]);
            const float from = sweep ? sweep->from : open, to = sweep ? sweep->to : open;
            const size_t start = size_t(float(passages[k].start) * sixteenth * rate);
            const size_t end = k + 1 < passages.size()
                                   ? size_t(float(passages[k + 1].start) * sixteenth * rate)
                                   : wave.size();
            for (size_t i = start; i < std::min(end, wave.size()); ++i)
            {
                if ((i - start) % 32 == 0)
                    filter.Tune(from * std::pow(to / from, float(i - start) / float(end - start)), 0.8f,
                                rate);
                filter.Step(wave[i]);
                if (from < open || to < open)
                    wave[i] = filter.low;
            }
        }
    }
}

/// How far others make way at each moment, from 0 to 1.
static Wave KickDucking(const std::vector<Note>& kicks, size_t frames)
{
    Wave one(size_t(0.35f * rate)), shadow(frames);
    for (size_t i = 0; i < one.size(); ++i)
    {
        const float time = float(i) / rate;
        one[i] = time < 0.004f ? time / 0.004f : std::exp(-std::pow((time - 0.004f) / 0.13f, 1.5f));
    }
    for (const Note& kick : kicks)
        for (size_t i = 0, start = size_t(kick.start * rate); i < one.size() && start + i < frames; ++i)
            shadow[start + i] = std::max(shadow[start + i], std::min(1.0f, one[i] * kick.strength));
    return shadow;
}

/// The game plays a piece again and again: what still sounds at its end is heard at its beginning. `step` gets each
/// frame, and before them the last few seconds, unheard, to fill rooms and echoes.
template <class Step>
static void StepThroughLoop(size_t frames, Step&& step)
{
    constexpr size_t lead = size_t(4 * rate);
    for (size_t k = 0; k < lead + frames; ++k)
        step((k + frames - lead % frames) % frames, k >= lead);
}

/// Answers left and right in turn, three sixteenths apart.
static void AddEcho(const Sides& sent, Sides& mix, float sixteenth)
{
    const size_t frames = size_t(3 * sixteenth * rate);
    Delay left(frames + 1), right(frames + 1);
    Filter low, high;
    low.Tune(3200, 0.7f, rate);
    high.Tune(350, 0.7f, rate);
    StepThroughLoop(mix[0].size(),
                    [&](size_t i, bool isHeard)
                    {
                        const float a = left.At(frames - 1), b = right.At(frames - 1);
                        low.Step(0.5f * (sent[0][i] + sent[1][i]) + 0.55f * b);
                        high.Step(low.low);
                        left.Put(high.high);
                        right.Put(a);
                        mix[0][i] += isHeard ? a + 0.2f * b : 0;
                        mix[1][i] += isHeard ? b + 0.2f * a : 0;
                    });
}

static void AddRoom(const Sides& sent, Sides& mix, float seconds)
{
    const size_t frames = mix[0].size(), way = size_t(0.022f * rate); // to the nearest wall
    for (size_t side = 0; side < 2; ++side)
    {
        Room room(seconds, rate, 11 + side);
        Filter rumble;
        rumble.Tune(220, 0.7f, rate);
        StepThroughLoop(frames,
                        [&](size_t i, bool isHeard)
                        {
                            rumble.Step(0.75f * sent[side][i] + 0.25f * sent[1 - side][i]);
                            const float answer = room.Step(rumble.high);
                            mix[side][(i + way) % frames] += isHeard ? answer : 0;
                        });
    }
}

/// Holds the mix together: what is loud for a moment is lowered a little, and all of it with it.
static void Glue(Sides& mix)
{
    float power = 0;
    const float up = 1 - std::exp(-1 / (0.02f * rate)), down = 1 - std::exp(-1 / (0.2f * rate));
    for (size_t i = 0; i < mix[0].size(); ++i)
    {
        const float now = mix[0][i] * mix[0][i] + mix[1][i] * mix[1][i];
        power += (now - power) * (now > power ? up : down);
        const float gain = power > 0.06f ? std::pow(power / 0.06f, -0.2f) : 1;
        for (Wave& wave : mix)
            wave[i] *= gain;
    }
}

/// Loud as the player should be, at its place between left and right, and out of the kick's way.
static void PlaceInMix(Sides& sides, const Player& player, const Wave& shadow)
{
    const float gain = FromDecibels(player.loud - LoudnessOf(sides, rate)),
                deep = 1 - FromDecibels(-player.duck);
    const float left = gain * std::sqrt(1 - std::max(0.0f, player.pan));
    const float right = gain * std::sqrt(1 + std::min(0.0f, player.pan));
    for (size_t i = 0; i < shadow.size(); ++i)
    {
        const float way = 1 - deep * shadow[i];
        sides[0][i] *= left * way;
        sides[1][i] *= right * way;
    }
}

static void Add(const Sides& part, float gain, Sides& sum)
{
    for (size_t side = 0; side < 2; ++side)
        for (size_t i = 0; i < sum[side].size(); ++i)
            sum[side][i] += part[side][i] * gain;
}

/// All players together, in their room.
static Sides Mix(const Score& score, const SoundBook& book)
{
    const float sixteenth = 15 / score.tempo;
    int length;
    const std::vector<Passage> passages = LayOut(score, length);
    const size_t frames =
        size_t(std::lround(float(length) * sixteenth * rate)); // the beat goes on when it begins again

    std::vector<std::vector<Note>> notes;
    for (const Player& player : score.players)
        notes.push_back(NotesOf(player, score, passages));
    Wave shadow(frames);
    for (size_t i = 0; i < notes.size(); ++i)
        if (score.players[i].name == "kick")
            shadow = KickDucking(notes[i], frames);

    Sides mix{Wave(frames), Wave(frames)}, toRoom = mix, toEcho = mix;
    std::array<Sides, 8> parts; // of that many players at a time: each takes 20 MB a minute
    for (size_t first = 0; first < notes.size(); first += parts.size())
    {
        const size_t count = std::min(parts.size(), notes.size() - first);
        ForAll(count,
               [&](size_t i)
               {
                   const Player& player = score.players[first + i];
                   for (Wave& wave : parts[i])
                       wave.assign(frames, 0.0f);
                   Perform(player, notes[first + i], book, parts[i]);
                   ApplySweeps(parts[i], player, passages, sixteenth);
                   PlaceInMix(parts[i], player, shadow);
               });
        for (size_t i = 0; i < count; ++i)
        {
            const Player& player = score.players[first + i];
            Add(parts[i], 1, mix);
            Add(parts[i], FromDecibels(player.room), toRoom);
            Add(parts[i], FromDecibels(player.echo), toEcho);
        }
    }
    AddEcho(toEcho, mix, sixteenth);
    AddRoom(toRoom, mix, score.roomSeconds);
    return mix;
}

/// The tone of a record: nothing below what loudspeakers follow, 6 dB more where it shines, less where it would hiss.
static void Colour(Wave& wave)
{
    Filter ground, air;
    Smoother top;
    ground.Tune(28, 0.7f, rate);
    air.Tune(1500, 0.5f, rate);
    top.Tune(8000, rate);
    StepThroughLoop(wave.size(),
                    [&](size_t i, bool isHeard)
                    {
                        ground.Step(wave[i]);
                        air.Step(ground.high);
                        const float coloured = top.Step(ground.high + air.high);
                        wave[i] = isHeard ? coloured : wave[i];
                    });
}

std::array<Wave, 2> PlayScore(const Score& score, const SoundBook& book)
{
    Sides mix = Mix(score, book);
    for (Wave& wave : mix)
        Colour(wave);
    const float gain = FromDecibels(-15 - LoudnessOf(mix, rate));
    for (Wave& wave : mix)
        Scale(wave, gain);
    Glue(mix);
    Limit(mix, rate, FromDecibels(-6));
    Master(mix, rate, score.loudness);
    return mix;
}
