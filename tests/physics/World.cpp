#include "TestWorld.h"

#include <cstring>
#include <random>

TEST_F(TestWorld, ABodyFallsBouncesAndComesToRest)
{
    Ball& ball = AddBall({0, 5, 0});
    Step();
    EXPECT_NEAR(ball.body.linearVelocity.y, -25 / 60.0f, 1e-5f);

    float lowest = 5, highestAfter = 0;
    for (int i = 0; i < 600 && !ball.body.IsAsleep(); ++i)
    {
        Step();
        lowest = std::min(lowest, ball.body.position.y);
        if (ball.body.linearVelocity.y > 0)
            highestAfter = std::max(highestAfter, ball.body.position.y);
    }
    EXPECT_TRUE(ball.body.IsAsleep());
    EXPECT_NEAR(ball.body.position.y, 0.5f, 0.03f);
    EXPECT_GT(lowest, 0.3f);
    EXPECT_GT(highestAfter, 0.6f);
    EXPECT_LT(highestAfter, 1.5f) << "0.3 of the speed comes back, 0.09 of the height";

    const Vector3 place = ball.body.position;
    Step(60);
    EXPECT_EQ(ball.body.position, place);
}

TEST_F(TestWorld, AMovingBodyWakesASleepingOne)
{
    Ball& sleeper = AddBall({0, 0.5f, 0});
    Ball& mover = AddBall({-3, 0.5f, 0});
    sleeper.body.restState = RestState::Asleep;
    mover.Put({-3, 0.5f, 0}, {10, 0, 0});
    Step(30);
    EXPECT_FALSE(sleeper.body.IsAsleep());
    EXPECT_GT(sleeper.body.position.x, 0.2f);
    EXPECT_GT(sleeper.body.linearVelocity.x, mover.body.linearVelocity.x);
    EXPECT_GE(sleeper.body.position.x - mover.body.position.x, 0.95f) << "they must not be pulled together";
}

/// At any speed, even when the two would pass through each other within one sub-step.
TEST_F(TestWorld, TwoBodiesShareTheirMomentum)
{
    for (const float speed : {5.0f, 40.0f, 300.0f})
    {
        Ball a({0, 100, 0}, 0.5f), b({4, 100, 0}, 0.5f);
        InitPhysicsWorld();
        physicsWorld.movableObjects.Add(a.object);
        physicsWorld.movableObjects.Add(b.object);
        a.Put({0, 100, 0}, {speed, 0, 0});
        Step(int(4 / speed * 60) + 2);
        SCOPED_TRACE(speed);
        // Restitution is the product of both, 0.3 x 0.3.
        EXPECT_NEAR(a.body.linearVelocity.x, speed * 0.455f, speed * 0.01f);
        EXPECT_NEAR(b.body.linearVelocity.x, speed * 0.545f, speed * 0.01f);
    }
}

/// Otherwise a cone would stop the bike that runs into it.
TEST_F(TestWorld, OfTwoThatOverlapTheLighterOneGivesWay)
{
    BodyDesc desc;
    desc.mass = 9;
    const Ball &heavy = AddBall({0, 0.5f, 0}, 0.5f, desc), &light = AddBall({0.8f, 0.5f, 0});
    Step();
    EXPECT_GT(light.body.position.x, 0.95f);
    EXPECT_GT(heavy.body.position.x, -0.05f);
}

TEST_F(TestWorld, SlidingBodiesAreSlowedByTheGround)
{
    Ball& ball = AddBall({0, 0.5f, 0});
    ball.Put({0, 0.5f, 0}, {10, 0, 0});
    Step(60);
    EXPECT_LT(ball.body.linearVelocity.x, 9.5f);
    EXPECT_GT(ball.body.linearVelocity.x, 0);
    EXPECT_LT(ball.body.angularVelocity.z, 0) << "friction makes it roll forwards";
}

TEST_F(TestWorld, OnlyTheStaticObjectsCollideWhenTheRaceSaysSo)
{
    raceConditions.noCollisions = true;
    Ball& a = AddBall({0, 0.5f, 0});
    Ball& b = AddBall({0.5f, 0.5f, 0});
    Step(30);
    EXPECT_EQ(a.body.position.x, 0);
    EXPECT_EQ(b.body.position.x, 0.5f);
    EXPECT_GT(a.body.position.y, 0.4f);
}

TEST_F(TestWorld, TurboRunsTimeFaster)
{
    raceConditions.turbo = true;
    Ball& ball = AddBall({0, 50, 0});
    Step();
    EXPECT_NEAR(ball.body.linearVelocity.y, -25 / 60.0f * 1.333f, 1e-4f);
}

/// A fixed object's contacts must not outlive their sub-step: the records go to other bodies.
TEST_F(TestWorld, FixedObjectsAreHitWithoutHarmToOthers)
{
    BodyDesc fixed;
    fixed.mass = 0;
    Ball post({0, 0.5f, 0}, 0.5f, fixed);
    physicsWorld.staticObjects.Add(post.object);
    Ball& a = AddBall({-2, 0.5f, 0});
    Ball& b = AddBall({100, 3, 0});
    a.Put({-2, 0.5f, 0}, {8, 0, 0});
    for (int i = 0; i < 120; ++i)
    {
        Step();
        ASSERT_LE(post.body.contacts.count, 4);
        ASSERT_LE(a.body.contacts.count, 2);
    }
    EXPECT_EQ(post.body.position, (Vector3{0, 0.5f, 0}));
    EXPECT_LT(a.body.position.x, -0.9f);
    EXPECT_NEAR(b.body.position.x, 100, 1e-3f);
}

TEST_F(TestWorld, FullListsRefuse)
{
    std::deque<Ball> many;
    for (int i = 0; i < 10; ++i)
        many.emplace_back(Vector3{}, 1);
    int added = 0;
    for (Ball& ball : many)
        added += physicsWorld.staticObjects.Add(ball.object);
    EXPECT_EQ(added, 9) << "the track has the first place";
}

TEST_F(TestWorld, ABrokenPositionHarmsNobodyElse)
{
    std::vector<Ball*> sound;
    for (int i = 0; i < 100; ++i)
        sound.push_back(&AddBall({float(i % 10) * 0.8f, 0.5f, float(i / 10) * 3.0f}));
    sound[37]->body.linearMomentum.x = sound[53]->body.linearMomentum.z = std::nanf("");
    Step(10);
    EXPECT_TRUE(IsSane(sound[0]->body.position));
    EXPECT_TRUE(IsSane(sound[99]->body.position));
}

/// A heap of bodies, whose every collision depends on those before it.
static std::vector<BodyState> ShakeHeap(TestWorld&, std::deque<Ball>& balls, int unrelated)
{
    std::vector<std::unique_ptr<char[]>> memory;
    std::mt19937 random(7);
    const auto draw = [&](float range) { return range * (float(random() % 2001) / 1000 - 1); };
    for (int i = 0; i < 60; ++i)
    {
        memory.push_back(
            std::make_unique<char[]>(1 + unrelated * 37 * (i % 5))); // moves the next ball elsewhere
        const Vector3 position{draw(4), 2 + draw(1.5f), draw(4)};
        Ball& ball = balls.emplace_back(position, 0.4f);
        ball.Put(position, {draw(10), draw(3), draw(10)});
        physicsWorld.movableObjects.Add(ball.object);
    }
    for (int i = 0; i < 240; ++i)
        StepPhysicsWorld(1 / 60.0f);
    std::vector<BodyState> states;
    for (const Ball& ball : balls)
        states.push_back(ball.body.SaveState());
    return states;
}

TEST_F(TestWorld, TheSameInputsGiveTheSameBits)
{
    std::deque<Ball> first, second;
    const std::vector<BodyState> a = ShakeHeap(*this, first, 0);
    InitPhysicsWorld();
    SetTrackCollision(*ground);
    const std::vector<BodyState> b = ShakeHeap(*this, second, 1);
    ASSERT_EQ(a.size(), b.size());
    EXPECT_EQ(std::memcmp(a.data(), b.data(), a.size() * sizeof(BodyState)), 0);

    double spread = 0;
    for (const BodyState& state : a)
    {
        EXPECT_GT(state.position.y, 0.3f) << "nobody falls through the ground";
        spread += Vec3Length(state.position);
    }
    EXPECT_GT(spread, 60) << "they have pushed each other about";
}

/// However they are put down, bodies end up flat on the ground: not on an edge, not hovering, not trembling.
TEST_F(TestWorld, BodiesLieDownProperly)
{
    const auto corners = [](float x, float y, float z, float radius)
    {
        std::vector<Sphere> spheres;
        for (const float side : {-x, x})
            for (const float front : {-z, z})
                spheres.push_back({{side, y, front}, radius});
        return spheres;
    };
    std::vector<Sphere> board = corners(0.4f, 0, 0.4f, 0.08f);
    std::vector<Sphere> cone = corners(0.12f, -0.2f, 0.12f, 0.04f);
    cone.push_back({{0, 0.2f, 0}, 0.05f});

    BodyDesc desc;
    desc.mass = 0.1f;
    desc.contactFriction = 10;
    desc.contactMergeDistance = 0.1f;
    for (const auto* shape : {&board, &cone})
        for (const float degrees : {1, 4, 10, 20, 40, 60, 80, 100})
        {
            SCOPED_TRACE(testing::Message() << (shape == &board ? "board" : "cone") << " at " << degrees);
            desc.inertia = BoxInertia(desc.mass, shape == &board ? Vector3{0.9f, 0.1f, 0.9f}
                                                                 : Vector3{0.3f, 0.5f, 0.3f});
            Ball& ball = AddBall({}, 0.1f, desc);
            ball.skin.SetSpheres(*shape);
            ball.body.Teleport({float(balls.size()) * 3, 0.7f, 0}, RotationAboutZ(degrees / 57.2958f));
            ball.skin.Setup(ball.body.position, ball.body.rotation);
            Step(180);
            EXPECT_TRUE(ball.body.IsAsleep());

            std::vector<float> heights;
            for (const Sphere& sphere : ball.skin.CurrentSpheres())
                heights.push_back(sphere.centre.y - sphere.radius);
            std::sort(heights.begin(), heights.end());
            EXPECT_NEAR(heights[0], 0, 0.005f);
            EXPECT_NEAR(heights[2], 0, 0.012f) << "it stands on three points";
        }
}
