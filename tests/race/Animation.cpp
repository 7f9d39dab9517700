#include "race/rider/Animation.h"
#include "TestFolder.h"
#include "common/ByteWriter.h"
#include "files/Backends.h"

#include <cmath>
#include <fstream>
#include <sstream>

using Bytes = std::vector<std::byte>;

template <class Made, class... More>
static Made Read(const Bytes& file, const More&... more)
{
    Loader loader(std::make_unique<MemoryLoader>(file));
    return Made(loader, more...);
}

/// Bones in a row upwards, one metre each; `mirrors` are their partners.
static Skeleton MakeSkeleton(std::initializer_list<int> mirrors)
{
    ByteWriter file;
    file.U32(uint32_t(mirrors.size()));
    for (size_t i = 0; i < mirrors.size(); ++i)
        file.U32(uint32_t(i) - 1);
    for (size_t i = 0; i < mirrors.size(); ++i)
        for (const float value :
             {1.0f, 0.0f, 0.0f, 0.0f, 1.0f, 0.0f, 0.0f, 0.0f, 1.0f, 0.0f, -float(i), 0.0f})
            file.Float(value);
    for (const int mirror : mirrors)
        file.U32(uint32_t(mirror));
    return Read<Skeleton>(file.bytes);
}

static PackedAnimClip MakeClip(const Skeleton& skeleton, const ByteWriter& payload)
{
    ByteWriter file;
    file.U32(uint32_t(skeleton.BoneCount()));
    file.U32(uint32_t(payload.bytes.size()));
    file.Put(payload.bytes);
    return Read<PackedAnimClip>(file.bytes, skeleton);
}

/// One bone whose x is stored as given; everything else stands still.
static std::vector<float> PlayedPlaces(const std::vector<std::pair<int, std::vector<float>>>& runs,
                                       int frames)
{
    const Skeleton skeleton = MakeSkeleton({0});
    ByteWriter payload;
    size_t run = 0;
    for (int frame = 0, left = 0, next = 0; frame < frames; ++frame, --left)
    {
        const bool isNew = left <= 0;
        if (isNew)
        {
            const int header = runs[run].first;
            payload.U8(uint8_t(header));
            left = std::max(std::abs(header), 1);
            next = 0;
            ++run;
        }
        if (isNew || runs[run - 1].first < 0)
            payload.Float(runs[run - 1].second[size_t(next++)]);
        if (frame == 0)
            for (int channel = 1; channel < 7; ++channel)
            {
                payload.U8(127);
                channel < 3 ? payload.Float(0) : payload.U16(channel == 6 ? 32766 : 0);
            }
    }
    payload.U8(99); // never read
    const PackedAnimClip clip = MakeClip(skeleton, payload);
    AnimPlayer player(1);
    std::vector<float> places;
    for (int round = 0; round < 2; ++round) // a clip starts over from its beginning
    {
        places.clear();
        player.Start(&clip);
        while (const AnimFrame* const frame = player.Step())
            places.push_back(frame->x[0]);
        EXPECT_EQ(player.FrameCounter(), int(places.size()));
        EXPECT_EQ(player.Step(), nullptr);
    }
    return places;
}

TEST(Animation, RunsOfPackedValues)
{
    using Places = std::vector<float>;
    EXPECT_EQ(PlayedPlaces({{3, {5}}, {-2, {6, 7}}}, 5), (Places{5, 5, 5, 6, 7}));
    EXPECT_EQ(PlayedPlaces({{0, {1}}, {1, {2}}, {2, {3}}, {1, {4}}}, 5), (Places{1, 2, 3, 3, 4}))
        << "0 counts as 1";
    EXPECT_EQ(PlayedPlaces({{1, {1}}, {3, {2}}}, 4), (Places{1, 2}))
        << "a frame that reads nothing is not played";
    EXPECT_EQ(PlayedPlaces({{-1, {4}}}, 1), Places{4});
    Places all;
    for (int i = 0; i < 128; ++i)
        all.push_back(float(i * i));
    EXPECT_EQ(PlayedPlaces({{-128, all}}, 127), Places(all.begin(), all.end() - 1)) << "the longest run";
}

static AnimSample MakeSample(const Vector3& position, const Vector3& axis, float degrees)
{
    const float angle = degrees * 3.14159265f / 360, sine = std::sin(angle);
    const auto pack = [](float value) { return int16_t(std::lround(value * 32766.5f - 0.5f)); };
    return {position, {pack(axis.x * sine), pack(axis.y * sine), pack(axis.z * sine), pack(std::cos(angle))}};
}

#define EXPECT_POINT(point, x0, y0, z0)                                                                      \
    {                                                                                                        \
        const Vector3 at = point;                                                                            \
        EXPECT_NEAR(at.x, x0, 2e-4);                                                                         \
        EXPECT_NEAR(at.y, y0, 2e-4);                                                                         \
        EXPECT_NEAR(at.z, z0, 2e-4);                                                                         \
    }

TEST(Animation, BonesCarryTheSkin)
{
    const Skeleton skeleton = MakeSkeleton({0, 1});
    AnimPose pose(skeleton);
    const AnimSample bent[] = {MakeSample({0, 0, 3}, {0, 0, 1}, 90), MakeSample({0, 1, 0}, {0, 0, 1}, 90)};
    pose.BlendSample(AnimFrame(bent), 0.25f);
    pose.BuildSkinMatrices();
    const Vector3 tip{0, 2, 0};
    EXPECT_POINT(Vec3TransformByMatrix(tip, pose.SkinMatrices()[1]), -1, -1,
                 3); // the first sample counts in full

    const AnimSample straight[] = {MakeSample({0, 0, 1}, {0, 0, 1}, 0), MakeSample({0, 1, 0}, {0, 0, 1}, 0)};
    pose.BlendSample(AnimFrame(straight), 0.5f);
    pose.BuildSkinMatrices();
    const float half = std::sqrt(0.5f);
    EXPECT_POINT(Vec3TransformByMatrix(tip, pose.SkinMatrices()[1]), -half - 1, half, 2);
}

TEST(Animation, MirroringSwapsTheSides)
{
    const Skeleton skeleton = MakeSkeleton({0, 2, 1});
    const AnimSample samples[] = {MakeSample({0.5f, 1, 2}, {0, 1, 0}, 30),
                                  MakeSample({1, 0, 0}, {0, 0, 1}, 40), MakeSample({0, 1, 0}, {1, 0, 0}, 50)};
    AnimPose plain(skeleton), mirrored(skeleton);
    plain.BlendSample(AnimFrame(samples), 1);
    mirrored.BlendSample(AnimFrame(samples), 1, true);
    mirrored.BuildSkinMatrices();
    const Vector3 place = Vec3TransformByMatrix({0, 0, 1}, mirrored.WorldMatrices()[0]);
    EXPECT_POINT(place, -0.5f - std::sin(30 * 3.14159265f / 180), 1, 2 + std::cos(30 * 3.14159265f / 180));
    // Bone 1 now moves as bone 2 did: it bows, which looks the same from both sides.
    const Vector3 up = Vector3{0, 1, 0} * mirrored.WorldMatrices()[1].rotation *
                       Transpose(mirrored.WorldMatrices()[0].rotation);
    EXPECT_POINT(up, 0, std::cos(50 * 3.14159265f / 180), std::sin(50 * 3.14159265f / 180));
}

// The rider's own files

struct RiderFiles : TestFolder
{
    RiderFiles() { MountChannels(std::filesystem::path(std::getenv("BUILD_DIR")) / "game"); }

    /// "place NAME x y z" of the poses' source
    static Vector3 PlaceOf(const std::string& name)
    {
        std::ifstream file("assets/figures/rider/poses.txt");
        for (std::string line; std::getline(file, line);)
        {
            std::istringstream words(line);
            std::string word, its;
            Vector3 place;
            if (words >> word >> its >> place.x >> place.y >> place.z && word == "place" && its == name)
                return place;
        }
        ADD_FAILURE() << "no place " << name;
        return {};
    }
};

/// The game pulls the rider to a frame of "extreme" and one of "high_low" at the same time.
TEST_F(RiderFiles, HandsAndFeetStayOnTheBikeInCorners)
{
    const Skeleton skeleton("data|riders/mesh/rider.skeleton");
    const AnimClip leans("data|riders/animations/extreme.animclip", skeleton);
    const AnimClip weights("data|riders/animations/high_low.animclip", skeleton);
    ASSERT_EQ(skeleton.BoneCount(), 22);
    constexpr int leftHand = 12, rightHand = 13, leftFoot = 20, rightFoot = 21;
    constexpr Vector3 palm{0.065f, -0.044f, 0.003f}, ball{0.003f, -0.093f, 0.12f};
    const Vector3 grip = PlaceOf("grip"), peg = PlaceOf("peg");
    const auto mirror = [](const Vector3& v) { return Vector3{-v.x, v.y, v.z}; };

    for (const float lean : {0.0f, 0.3f, 0.6f, 1.0f})
        for (const float weight : {0.0f, 0.5f, 1.0f})
        {
            AnimPose pose(skeleton);
            for (int tick = 0; tick < 300; ++tick)
            {
                if (lean > 0)
                    pose.BlendSample(leans.Frame(int(std::lround(lean * float(leans.FrameCount() - 1)))),
                                     lean * 0.1f);
                pose.BlendSample(weights.Frame(int(std::lround(weight * float(weights.FrameCount() - 1)))),
                                 0.035f);
            }
            pose.BuildSkinMatrices();
            const auto miss = [&](int bone, const Vector3& at, const Vector3& wanted)
            { return Vec3Length(Vec3TransformByMatrix(at, pose.WorldMatrices()[size_t(bone)]) - wanted); };
            // RiderReach corrects hands that blending has moved a little, but not feet, which are seen to miss.
            const float maxHandMiss = weight == 0.5f ? 0.01f : 0.09f,
                        maxFootMiss = weight == 0.5f ? 0.01f : 0.055f;
            SCOPED_TRACE("lean " + std::to_string(lean) + ", weight " + std::to_string(weight));
            EXPECT_LT(miss(leftHand, palm, grip), maxHandMiss);
            EXPECT_LT(miss(rightHand, mirror(palm), mirror(grip)), maxHandMiss);
            EXPECT_LT(miss(leftFoot, ball, peg), maxFootMiss);
            EXPECT_LT(miss(rightFoot, mirror(ball), mirror(peg)), maxFootMiss);
        }
}
