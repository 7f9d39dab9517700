#include "Clips.h"

#include "common/ByteWriter.h"

#include <algorithm>
#include <cstring>
#include <optional>

constexpr float framesPerSecond = 60;

// Reading

namespace
{
struct Key
{
    std::string words;
    Pose pose;
    float time = 0; ///< seconds
};

/// The words after a clip's name.
class PosePath
{
public:
    PosePath(const Poses& poses, SourceLines& lines) : poses(poses), lines(lines) {}

    void Read()
    {
        std::vector<std::string> words;
        while (!lines.AtEnd())
            words.push_back(lines.Word());
        if (words.size() > 2 && words[words.size() - 2] == "against")
        {
            against = Find(words.back());
            words.resize(words.size() - 2);
        }
        if (!words.empty() && (words.back() == "alive" || words.back() == "wild"))
        {
            sway = words.back() == "wild" ? 1.0f : 0.12f;
            words.pop_back();
        }
        size_t next = 0;
        ReadUntil(words, next, false);
        if (keys.empty())
            lines.Fail("a movement needs a pose");
    }

    std::vector<Key> keys;
    float sway = 0;
    std::optional<Pose> against;

private:
    Pose Find(const std::string& words) const
    {
        try
        {
            return poses.Find(words);
        }
        catch (const std::invalid_argument& error)
        {
            lines.Fail(error.what());
        }
    }
    void ReadUntil(const std::vector<std::string>& words, size_t& next, bool inBrackets)
    {
        while (next < words.size())
        {
            const std::string& word = words[next++];
            if (word == ")" && inBrackets)
                return;
            char* end = nullptr;
            const float number = std::strtof(word.c_str(), &end);
            if (end != word.c_str() && *end == '\0')
                time += number;
            else if (end != word.c_str() && std::string(end) == "(")
            {
                const size_t first = next;
                for (int i = 0; i < std::max(int(number), 1); ++i)
                    ReadUntil(words, next = first, true);
            }
            else
                keys.push_back({word, Find(word), time});
        }
        if (inBrackets)
            lines.Fail("a bracket is never closed");
    }

    const Poses& poses;
    SourceLines& lines;
    float time = 0;
};
}

/// Where the movement is at a time: a soft way through the poses that rests where two in a row are the same.
static Poses::Mix MixAt(const std::vector<Key>& keys, float time)
{
    size_t i = 0;
    while (i + 2 < keys.size() && keys[i + 1].time <= time)
        ++i;
    const size_t last = keys.size() - 1, next = std::min(i + 1, last), before = i ? i - 1 : 0,
                 after = std::min(next + 1, last);
    Poses::Mix mix{{&keys[before].pose, &keys[i].pose, &keys[next].pose, &keys[after].pose}, {0, 1, 0, 0}};
    const float length = keys[next].time - keys[i].time;
    if (length <= 0)
        return mix;
    const float t = std::clamp((time - keys[i].time) / length, 0.0f, 1.0f), t2 = t * t, t3 = t2 * t;
    mix.shares[1] = 2 * t3 - 3 * t2 + 1;
    mix.shares[2] = 3 * t2 - 2 * t3;
    const auto passes = [&](size_t a, size_t b, size_t c)
    {
        return a != b && b != c && keys[a].words != keys[b].words && keys[b].words != keys[c].words &&
               keys[a].words != keys[c].words;
    };
    if (passes(before, i, next))
    {
        const float speed = length / (keys[next].time - keys[before].time) * (t3 - 2 * t2 + t);
        mix.shares[0] -= speed;
        mix.shares[2] += speed;
    }
    if (passes(i, next, after))
    {
        const float speed = length / (keys[after].time - keys[i].time) * (t3 - t2);
        mix.shares[1] -= speed;
        mix.shares[3] += speed;
    }
    return mix;
}

/// On the way from a to b and beyond.
static Quaternion Turned(const Quaternion& a, const Quaternion& b, float share)
{
    const Matrix3 from = QuaternionToMatrix3(a);
    return MatrixToQuaternion(PartOf(QuaternionToMatrix3(b) * Transpose(from), share) * from);
}

ClipFrame MakeFrame(const Bones& bones, const Posture& posture)
{
    ClipFrame frame;
    for (size_t i = 0; i < bones.Count(); ++i)
    {
        const Bone& bone = bones[i];
        Vector3 position = Vec3TransformByMatrix(bone.joint, posture[i]);
        Matrix3 rotation = posture[i].rotation;
        if (bone.parent >= 0)
        {
            position = bone.joint - bones[size_t(bone.parent)].joint;
            rotation = rotation * Transpose(posture[size_t(bone.parent)].rotation);
        }
        frame.positions.push_back(position);
        frame.rotations.push_back(MatrixToQuaternion(rotation));
    }
    return frame;
}

/// Moves a frame away from another, so that the pose ends up where the frame was although the game pulls towards both:
/// by a tenth of the lean towards this one in every tick, and by 0.035 towards the other.
static void Exaggerate(ClipFrame& frame, const ClipFrame& other, float lean)
{
    const float here = std::max(lean, 0.01f) * 0.1f, there = 0.035f;
    const float share = here * (1 - there) / (1 - (1 - here) * (1 - there));
    for (size_t i = 0; i < frame.positions.size(); ++i)
    {
        frame.positions[i] = other.positions[i] + (frame.positions[i] - other.positions[i]) * (1 / share);
        frame.rotations[i] = Turned(other.rotations[i], frame.rotations[i], 1 / share);
    }
}

/// What a living figure adds to a pose.
static void Sway(Pose& pose, float time, float strength)
{
    const auto wave = [&](float perSecond, float begin)
    { return std::sin(time * perSecond * 6.2831853f + begin) * strength; };
    pose.back = pose.back + Vector3{wave(0.28f, 0) * 8, wave(0.13f, 1) * 5, wave(0.17f, 2) * 5};
    pose.head.turn = pose.head.turn + Vector3{wave(0.23f, 3) * 6, wave(0.19f, 4) * 10, wave(0.15f, 5) * 5};
    pose.hips = pose.hips + Vector3{wave(0.11f, 6), wave(0.28f, 7) * 0.3f, wave(0.16f, 8)} * 0.02f;
}

std::vector<Clip> ReadClips(const Bones& bones, const Poses& poses, const std::filesystem::path& source)
{
    SourceLines lines(source);
    std::vector<Clip> clips;
    while (lines.NextLine())
    {
        const std::string kind = lines.Word();
        Clip clip{lines.Word(), kind == "table", {}};
        if (kind != "table" && kind != "clip")
            lines.Fail("unknown word \"" + kind + "\"");
        int count = clip.isTable ? int(lines.Number("the number of frames")) : 0;
        PosePath way(poses, lines);
        way.Read();
        if (clip.isTable)
            for (size_t i = 0; i < way.keys.size(); ++i)
                way.keys[i].time = float(i) * float(count - 1) / std::max(float(way.keys.size() - 1), 1.0f) /
                                   framesPerSecond;
        else
            count = int(std::lround(way.keys.back().time * framesPerSecond)) + 1;
        for (int i = 0; i < count; ++i)
        {
            const float time = float(i) / framesPerSecond;
            Poses::Mix mix = MixAt(way.keys, time);
            Pose moved[4];
            for (int k = 0; k < 4 && way.sway > 0; ++k)
            {
                moved[k] = *mix.poses[k];
                Sway(moved[k], time, way.sway);
                mix.poses[k] = &moved[k];
            }
            clip.frames.push_back(MakeFrame(bones, poses.Place(mix)));
            if (way.against)
                Exaggerate(clip.frames.back(), MakeFrame(bones, poses.Place(*way.against)),
                           float(i) / float(count - 1));
        }
        clips.push_back(std::move(clip));
    }
    return clips;
}

// Writing

static int16_t Pack(float value)
{
    return int16_t(
        std::clamp(std::lround((double(value) + 1) / 3.05189751728137e-05) - 32767, -32767l, 32766l));
}

static std::vector<std::byte> MakeTableFile(const Clip& clip)
{
    ByteWriter file;
    file.U32(uint32_t(clip.frames[0].positions.size()));
    file.U32(uint32_t(clip.frames.size()));
    for (const ClipFrame& frame : clip.frames)
        for (size_t i = 0; i < frame.positions.size(); ++i)
        {
            for (int k = 0; k < 3; ++k)
                file.Float(frame.positions[i][k]);
            const Quaternion& q = frame.rotations[i];
            for (const float value : {q.x, q.y, q.z, q.w})
                file.U16(uint16_t(Pack(value)));
        }
    return std::move(file.bytes);
}

namespace
{
/// One number of one bone through the whole clip, as it is stored.
struct Channel
{
    std::vector<uint32_t> values;
    size_t size;
    /// A clip ends with the last byte that is read, so one channel begins a run in the last frame.
    bool keepsClipGoing = false;
    size_t runEnd = 0;
    bool literal = false;

    void Write(ByteWriter& to, size_t frame);
    size_t EqualFrom(size_t frame) const
    {
        size_t end = frame + 1;
        while (end < values.size() && values[end] == values[frame])
            ++end;
        return end;
    }
};
}

void Channel::Write(ByteWriter& to, size_t frame)
{
    bool writes = literal;
    if (frame >= runEnd)
    {
        constexpr size_t minRunLength = 3;
        const size_t equal = EqualFrom(frame);
        literal = equal - frame < minRunLength;
        if (literal)
        {
            runEnd = frame;
            while (runEnd < values.size() && runEnd - frame < 128 &&
                   EqualFrom(runEnd) - runEnd < minRunLength)
                ++runEnd;
            to.U8(uint8_t(-int(runEnd - frame)));
        }
        else
        {
            runEnd = std::min(equal, frame + 127);
            if (keepsClipGoing && frame + 1 < values.size())
                runEnd = std::min(runEnd, values.size() - 1);
            to.U8(uint8_t(runEnd - frame));
        }
        writes = true;
    }
    if (writes)
        for (size_t i = 0; i < size; ++i)
            to.U8(values[frame] >> 8 * i);
}

std::vector<std::byte> MakeClipFile(const Clip& clip)
{
    if (clip.isTable)
        return MakeTableFile(clip);
    const size_t bones = clip.frames[0].positions.size();
    std::vector<Channel> channels;
    for (size_t bone = 0; bone < bones; ++bone)
    {
        for (int k = 0; k < 3; ++k)
        {
            Channel channel{{}, 4};
            for (const ClipFrame& frame : clip.frames)
            {
                const float value =
                    std::round(frame.positions[bone][k] * 4096) / 4096; // a quarter of a millimetre
                uint32_t bits;
                std::memcpy(&bits, &value, 4);
                channel.values.push_back(bits);
            }
            channels.push_back(std::move(channel));
        }
        Quaternion before = clip.frames[0].rotations[bone];
        Channel turns[4] = {{{}, 2}, {{}, 2}, {{}, 2}, {{}, 2}};
        int16_t held[4]{};
        for (size_t frame = 0; frame < clip.frames.size(); ++frame)
        {
            Quaternion q = clip.frames[frame].rotations[bone];
            if (q.x * before.x + q.y * before.y + q.z * before.z + q.w * before.w < 0)
                q = {-q.x, -q.y, -q.z, -q.w};
            before = q;
            const float values[4] = {q.x, q.y, q.z, q.w};
            for (int k = 0; k < 4; ++k)
            {
                // Less than a fiftieth of a degree is no movement.
                const int16_t value = Pack(values[k]);
                if (frame == 0 || std::abs(value - held[k]) > 6)
                    held[k] = value;
                turns[k].values.push_back(uint16_t(held[k]));
            }
        }
        channels.insert(channels.end(), std::begin(turns), std::end(turns));
    }

    channels[0].keepsClipGoing = true;

    ByteWriter payload;
    for (size_t frame = 0; frame < clip.frames.size(); ++frame)
        for (Channel& channel : channels)
            channel.Write(payload, frame);
    payload.U8(0); // the reader stops before the last byte
    ByteWriter file;
    file.U32(uint32_t(bones));
    file.U32(uint32_t(payload.bytes.size()));
    file.Put(payload.bytes);
    return std::move(file.bytes);
}
