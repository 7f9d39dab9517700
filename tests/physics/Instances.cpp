#include "physics/Instances.h"

#include "TestFolder.h"
#include "TestWorld.h"
#include "core/SettingsLines.h"
#include "physics/ConvexSkin.h"
#include "physics/InstanceTweaks.h"
#include "physics/RiderSkin.h"

template <class Value>
static void Append(std::string& text, const Value& value)
{
    text.append(reinterpret_cast<const char*>(&value), sizeof value);
}

static std::string SphereFile(std::initializer_list<Sphere> spheres)
{
    std::string file;
    Append(file, uint32_t(spheres.size()));
    for (const Sphere& sphere : spheres)
        Append(file, sphere);
    return file;
}

/// One type of an instance file, each object upright and facing +z.
static std::string TypeRecord(const std::string& name, const std::vector<Vector3>& places)
{
    std::string record = name + '\0';
    Append(record, uint32_t(places.size()));
    for (const Vector3& place : places)
        for (const Vector3& v : {place, Vector3{0, 0, 1}, Vector3{0, 1, 0}})
            Append(record, v);
    return record;
}

class LooseObjects : public TestFolder
{
protected:
    LooseObjects()
    {
        InitPhysicsWorld();
        SetTrackCollision(*ground);
        raceConditions = {};
        instanceTweaks.fileName.Set("");
        instanceTweaks.type = ObjectType::Invalid;
        for (const std::string name : {"cone", "post"})
        {
            Write("pcdata/instances/" + name + ".world", SphereFile({{{0, 0.2f, 0}, 0.25f}}));
            Write("pcdata/instances/" + name + ".notworld", SphereFile({{{0, 0.3f, 0}, 0.3f}}));
        }
        Write("pcdata/instances/cone.params",
              "instance/type = cone\ninstance/mass = 0.1\ninstance/cuboidx = 4\n");
        Write("pcdata/instances/post.params",
              "instance/type = barrel\ninstance/mass = 0\ninstance/renderstate = 8\n");
    }
    ~LooseObjects() override
    {
        InitPhysicsWorld();
        Load({});
    }

    void Load(const std::vector<std::string>& types)
    {
        std::string file;
        Append(file, uint32_t(types.size()));
        for (const std::string& type : types)
            file += type;
        Write("pcdata/tracks/t/t.instances", file);
        instanceTweaks.fileName.Set("");
        LoadTrackInstances("t");
    }
    static void Step(int ticks)
    {
        for (int i = 0; i < ticks; ++i)
            StepPhysicsWorld(1 / 60.0f);
    }

    std::unique_ptr<cCollSkinMesh> ground = MakeFlatGround();
};

TEST_F(LooseObjects, StandOnTheGroundAsleep)
{
    Load({TypeRecord("cone", {{1, 5, 2}, {3, -5, 4}}), TypeRecord("post", {{5, 0, 5}})});
    ASSERT_EQ(readErrors, 0);
    ASSERT_EQ(WorldInstances().size(), 3u);
    EXPECT_STREQ(instanceTweaks.fileName, "") << "the next track has objects of its own";
    EXPECT_EQ(physicsWorld.movableObjects.Count(), 2);
    EXPECT_EQ(physicsWorld.staticObjects.Count(), 2) << "the track and the post";

    const WorldInstance &cone = *WorldInstances()[1], &post = *WorldInstances()[2];
    EXPECT_EQ(InstanceTypes()[cone.type].name, "cone");
    EXPECT_EQ(cone.body.GetType(), ObjectType::Cone);
    EXPECT_NEAR(cone.body.position.y, 0.07f, 1e-5f) << "its spheres end 2 centimetres above the ground";
    EXPECT_EQ(InstanceTypes()[post.type].renderState, 8);
    EXPECT_GT(cone.body.inertia.row[1].y, post.body.inertia.row[1].y);
    EXPECT_EQ(instanceTweaks.cuboidX, 1) << "a size is not handed on to the next type";

    Step(60);
    EXPECT_TRUE(cone.body.IsAsleep());
}

TEST_F(LooseObjects, FlyWhenHitAndGoBack)
{
    Load({TypeRecord("cone", {{0, 0, 0}}), TypeRecord("post", {{6, 0, 0}})});
    static int hits;
    hits = 0;
    AddHitListener({[](void* context, const Contact* contact)
                    {
                        ++hits;
                        EXPECT_STREQ(static_cast<const char*>(context), "me");
                        EXPECT_TRUE(contact);
                    },
                    const_cast<char*>("me")});

    Ball ball({-2, 0.5f, 0}, 0.4f);
    physicsWorld.movableObjects.Add(ball.object);
    ball.Put({-2, 0.5f, 0}, {20, 0, 0});
    const cBody& cone = WorldInstances()[0]->body;
    float highest = 0;
    for (int i = 0; i < 60; ++i)
    {
        Step(1);
        highest = std::max(highest, cone.position.y);
    }
    EXPECT_GT(hits, 0);
    EXPECT_GT(cone.position.x, 3);
    EXPECT_GT(highest, 0.3f) << "a hit kicks it upwards";
    EXPECT_EQ(WorldInstances()[1]->body.position.x, 6) << "fixed objects stay";

    for (int i = 0; i < 1800 && !cone.IsAsleep(); ++i)
        Step(1);
    EXPECT_TRUE(cone.IsAsleep()) << "it comes to rest by itself";
    ResetWorldInstances();
    EXPECT_EQ(cone.position, WorldInstances()[0]->placedPosition);
    EXPECT_EQ(cone.linearMomentum, Vector3{});
    EXPECT_TRUE(cone.IsAsleep());
}

TEST_F(LooseObjects, ReplaysGoOnAsTheRaceDid)
{
    Load({TypeRecord("cone", {{0, 0, 0}, {0.7f, 0, 0.2f}, {9, 0, 9}})});
    WorldInstances()[0]->body.ApplyImpulse({1, 0.3f, 0}, {0, 0.2f, 0}, nullptr);
    WorldInstances()[0]->body.restState = RestState::Awake;
    Step(3);

    std::byte buffer[400];
    AlignedStream writer(buffer);
    for (const auto& instance : WorldInstances())
        WriteInstanceState(writer, *instance);
    EXPECT_EQ(writer.Position(), size_t(2 * 124 + 80)) << "sleepers need less";
    Step(40);
    std::vector<BodyState> raced;
    for (const auto& instance : WorldInstances())
        raced.push_back(instance->body.SaveState());

    ResetWorldInstances();
    AlignedStream reader(buffer);
    for (const auto& instance : WorldInstances())
        ReadInstanceState(reader, *instance);
    Step(40);
    for (size_t i = 0; i < raced.size(); ++i)
    {
        const BodyState replayed = WorldInstances()[i]->body.SaveState();
        EXPECT_EQ(std::memcmp(&replayed, &raced[i], sizeof replayed), 0) << i;
    }
    EXPECT_GT(raced[1].position.x, 0.7f) << "the second was hit by the first";
}

TEST_F(LooseObjects, AKeyframeChangesNothing)
{
    std::vector<std::byte> ridden[2];
    for (const bool withKeyframe : {false, true})
    {
        InitPhysicsWorld(); // it must not know the objects of the ride before
        SetTrackCollision(*ground);
        Load({TypeRecord("cone", {{0, 0, 0}, {0.7f, 0, 0.2f}, {9, 0, 9}})});
        WorldInstances()[0]->body.ApplyImpulse({1, 0.3f, 0}, {0, 0.2f, 0}, nullptr);
        WorldInstances()[0]->body.restState = RestState::Awake;
        const auto write = []
        {
            std::vector<std::byte> buffer(400);
            AlignedStream writer(buffer);
            for (const auto& instance : WorldInstances())
                WriteInstanceState(writer, *instance);
            return buffer;
        };
        for (int tick = 0; tick < 60; ++tick)
        {
            Step(1);
            SettleWorldInstances();
            if (withKeyframe && tick % 7 == 0)
                write();
        }
        ridden[withKeyframe] = write();
    }
    EXPECT_EQ(ridden[0], ridden[1]);
}

TEST_F(LooseObjects, BadFilesAreRefused)
{
    std::string endless = TypeRecord("cone", {{0, 0, 0}});
    endless[5] = 9; // nine cones, but only one follows
    std::string nowhere = TypeRecord("cone", {{std::nanf(""), 0, 0}});
    for (const std::string& type : {TypeRecord("../cone", {}), TypeRecord("", {}), std::string(3000, 'a'),
                                    endless, nowhere, std::string("cone")})
    {
        readErrors = 0;
        Load({type});
        EXPECT_GT(readErrors, 0) << type.substr(0, 20);
    }

    readErrors = 0;
    Load({TypeRecord("cone", std::vector<Vector3>(230)), TypeRecord("post", std::vector<Vector3>(12))});
    EXPECT_EQ(readErrors, 0);
    EXPECT_EQ(WorldInstances().size(), 200u);

    instanceTweaks.fileName.Set("(no instances thanks very much)");
    LoadTrackInstances("t");
    EXPECT_TRUE(WorldInstances().empty());
}

TEST_F(LooseObjects, ARiderTouchesTheGroundOnceHeIsOff)
{
    struct Bike : cBody
    {
        bool HasCrashed() const override { return crashed; }
        bool crashed = false;
    } bike;
    std::string file;
    Append(file, uint32_t(2));
    for (const uint32_t bone : {0, 1})
    {
        Append(file, Sphere{{0, 0, 0}, 0.2f});
        Append(file, bone);
    }
    Write("pcdata/riders/mesh/rider.animcoll", file);

    std::vector<Transform> matrices(2);
    matrices[0].translation = {0, 0.15f, 0};
    matrices[1].translation = {0, 1, 0};
    std::span<const Transform> bones = matrices;
    CollSkinGPRider rider(bike, bones, "data|riders/mesh/rider.animcoll");
    rider.Setup({}, {});
    rider.Place({}, {});
    CollidePair(rider, *ground);
    EXPECT_TRUE(rider.contacts.empty());
    bike.crashed = true;
    CollidePair(rider, *ground);
    ASSERT_EQ(rider.contacts.size(), 1u);
    EXPECT_NEAR(rider.contacts[0].depth, 0.05f, 1e-4f);
    EXPECT_NEAR(rider.contacts[0].point.y, -0.05f, 1e-4f);

    matrices[1].translation.y = 0; // the figure has moved
    rider.Place({}, {});
    rider.contacts.clear();
    CollidePair(rider, *ground);
    EXPECT_EQ(rider.contacts.size(), 2u);

    EXPECT_EQ(readErrors, 0);
    bones = bones.first(1);
    const CollSkinGPRider boneless(bike, bones, "data|riders/mesh/rider.animcoll");
    EXPECT_EQ(lastReadError, ChannelError::InvalidArgument) << "there is no bone 1";
    EXPECT_TRUE(boneless.LocalSpheres().empty());
}

TEST_F(LooseObjects, ConvexShapesPushByTheirNearestSide)
{
    // A box of 2 x 1 x 2 metres around (10, 0, 0), turned by a quarter.
    const Plane sides[] = {{{1, 0, 0}, -1},     {{-1, 0, 0}, -1}, {{0, 1, 0}, -0.5f},
                           {{0, -1, 0}, -0.5f}, {{0, 0, 1}, -1},  {{0, 0, -1}, -1}};
    cBody box;
    cCollSkinConvex skin(&box);
    skin.SetPlanes(sides);
    box.Teleport({10, 0, 0}, {{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}});
    skin.Setup(box.position, box.rotation);

    struct
    {
        Vector3 centre, normal;
        float depth; ///< -1 for no touch
    } const cases[] = {{{8.9f, 0, 0}, {-1, 0, 0}, 0.1f},
                       {{10, 0.6f, 0.3f}, {0, 1, 0}, 0.1f},
                       {{8.7f, 0, 0}, {}, -1},
                       {{10, 0, 2}, {}, -1}};
    for (const auto& c : cases)
    {
        Ball ball(c.centre, 0.2f);
        ResetContacts();
        EXPECT_EQ(CollidePair(skin, ball.skin), c.depth >= 0);
        if (c.depth < 0)
            continue;
        const Contact& contact = *ball.body.contacts.head;
        EXPECT_NEAR(contact.depth, c.depth, 1e-4f);
        EXPECT_NEAR(Dot(contact.normal, c.normal), 1, 1e-4f);
        EXPECT_EQ(contact.otherBody, &box);
        box.BeginStep();
    }
}
