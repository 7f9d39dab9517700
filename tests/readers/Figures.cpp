#include "common/ByteWriter.h"
#include "files/Backends.h"
#include "files/Channels.h"
#include "race/rider/Animation.h"
#include "readers/Readers.h"

using Bytes = std::vector<std::byte>;

/// Two bones, one on the other.
static Bytes MakeSkeleton()
{
    ByteWriter file;
    for (const int number : {2, -1, 0})
        file.U32(uint32_t(number));
    for (int bone = 0; bone < 2; ++bone)
        for (const float value : {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, -bone, 0})
            file.Float(value);
    for (const int mirror : {0, 1})
        file.U32(uint32_t(mirror));
    return std::move(file.bytes);
}
static const Skeleton& Bones()
{
    static const Skeleton skeleton = []
    {
        Loader loader(std::make_unique<MemoryLoader>(MakeSkeleton()));
        return Skeleton(loader);
    }();
    return skeleton;
}

static Bytes MakeTable()
{
    ByteWriter file;
    for (const int number : {2, 3})
        file.U32(uint32_t(number));
    for (int i = 0; i < 2 * 3; ++i)
    {
        for (const float value : {0.5f, float(i), -1.0f})
            file.Float(value);
        for (const int value : {0, 0, 0, 32766})
            file.U16(uint32_t(value));
    }
    return std::move(file.bytes);
}

/// Every channel holds its first value for three frames, and two new ones after that.
static Bytes MakePacked()
{
    ByteWriter payload;
    for (int frame = 0; frame < 5; ++frame)
        for (int channel = 0; channel < 14; ++channel)
        {
            const auto put = [&]
            {
                if (channel % 7 < 3)
                    payload.Float(float(frame + channel));
                else
                    payload.U16(uint32_t(1000 * frame + channel));
            };
            if (frame == 0)
                payload.U8(3);
            if (frame == 3)
                payload.U8(uint8_t(-2));
            if (frame == 0 || frame >= 3)
                put();
        }
    payload.U8(0);
    ByteWriter file;
    file.U32(2);
    file.U32(uint32_t(payload.bytes.size()));
    file.Put(payload.bytes);
    return std::move(file.bytes);
}

static bool ReadSkeleton(const std::string& path)
{
    const Skeleton skeleton(path);
    AnimPose pose(skeleton);
    pose.BuildSkinMatrices();
    return !pose.SkinMatrices().empty();
}
static bool ReadTable(const std::string& path)
{
    const AnimClip clip(path, Bones());
    AnimPose pose(Bones());
    for (int i = 0; i < clip.FrameCount(); ++i)
        pose.BlendSample(clip.Frame(i), 0.5f, i % 2);
    return clip.FrameCount() == 3;
}
static bool ReadPacked(const std::string& path)
{
    const PackedAnimClip clip(path, Bones());
    AnimPlayer player(Bones().BoneCount());
    player.Start(&clip);
    while (player.Step())
        ;
    return player.FrameCounter() == 5;
}

static RegisterReader skeleton{{"rider.skeleton", MakeSkeleton, ReadSkeleton}};
static RegisterReader table{{"lean.animclip", MakeTable, ReadTable}};
static RegisterReader packed{{"wave.animclipz", MakePacked, ReadPacked}};
