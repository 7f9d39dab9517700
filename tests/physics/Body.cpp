#include "TestWorld.h"

#include <cmath>
#include <limits>

struct BodyContacts : TestWorld
{
    static void AddContact(cBody& body, const Vector3& offset, const Vector3& normal, float depth,
                           float depthAtStart)
    {
        Contact* contact = AllocateContact(body);
        contact->offset = offset;
        contact->normal = normal;
        contact->depth = depth;
        contact->depthAtStart = depthAtStart;
        contact->restitution = 0.3f;
        LinkContact(*contact);
    }
    static Vector3 Leaning(float degrees)
    {
        return {std::sin(degrees * 0.01745329f), std::cos(degrees * 0.01745329f), 0};
    }
};

TEST_F(BodyContacts, OneOfTwoThatDisagreeOrCoincideIsDropped)
{
    constexpr float h = 1 / 120.0f;
    struct
    {
        const char* what;
        float degrees; ///< between the normals
        float gap;     ///< metres between the contacts
        float depth[2], depthAtStart[2];
        std::vector<float> left; ///< depths of those that stay
    } const cases[] = {
        {"opposing, the first deeper at the start", 96, 2, {1, 2}, {5, 4}, {2}},
        {"opposing, the second deeper at the start", 96, 2, {1, 2}, {4, 5}, {1}},
        {"nearly opposing", 94, 2, {1, 2}, {5, 4}, {1, 2}},
        {"nearly opposing but close together", 94, 0.2f, {1, 2}, {5, 4}, {2}},
        {"close together, equally deep", 0, 0.2f, {1, 1}, {0, 0}, {1}},
        {"far enough apart", 0, 0.31f, {1, 2}, {0, 0}, {1, 2}},
    };
    for (const auto& c : cases)
    {
        cBody body;
        ResetContacts();
        AddContact(body, {0, 0, 0}, Leaning(c.degrees / 2), c.depth[0], c.depthAtStart[0]);
        AddContact(body, {c.gap, 0, 0}, Leaning(-c.degrees / 2), c.depth[1], c.depthAtStart[1]);
        body.ProcessContacts(h);
        std::vector<float> left;
        for (const Contact& contact : body.contacts)
            left.push_back(contact.depth);
        EXPECT_EQ(left, c.left) << c.what;
    }

    // One contact may remove several, its own successor among them.
    cBody body;
    ResetContacts();
    for (const float depth : {3.0f, 2.0f, 1.0f, 4.0f})
        AddContact(body, {depth == 4 ? 9.0f : 0.0f, 0, 0}, {0, 1, 0}, depth, 0);
    body.ProcessContacts(h);
    EXPECT_EQ(body.contacts.count, 2);
    EXPECT_EQ(body.contacts.head->depth, 3);
    EXPECT_EQ(body.contacts.head->next->depth, 4);
    EXPECT_EQ(body.contacts.tail->prev->depth, 3);
}

TEST_F(BodyContacts, BounceByTheirRestitution)
{
    for (const auto& [speed, after] : {std::pair{-2.0f, 0.6f}, {-0.3f, 0.0f}, {1.0f, 1.0f}})
    {
        cBody body;
        body.SetMomenta({0, speed, 0}, {});
        ResetContacts();
        AddContact(body, {0, -0.5f, 0}, {0, 1, 0}, 0.1f, 0);
        body.ProcessContacts(1 / 120.0f);
        body.ResolveCollisions(1 / 120.0f);
        EXPECT_NEAR(body.linearVelocity.y, after, 1e-5f);
    }
}

TEST_F(BodyContacts, RunOutQuietly)
{
    cBody a, b;
    ResetContacts();
    int made = 0;
    while (Contact* contact = AllocateContact(a, &b))
    {
        contact->normal = {0, 1, 0};
        LinkContact(*contact);
        ASSERT_LT(++made, 2000);
    }
    EXPECT_GT(made, 300);
    EXPECT_EQ(a.contacts.count, made);
    EXPECT_NEAR(b.contacts.count, made, 1);
    ResetContacts();
    EXPECT_TRUE(AllocateContact(a));
}

TEST(Body, KeepsTheLargestPushInEachDirection)
{
    cBody body;
    for (const auto& [push, sum] : {std::pair{0.1f, 0.1f}, {0.3f, 0.3f}, {-0.2f, 0.1f}})
    {
        body.AccumulatePush({push, 0, -push});
        EXPECT_NEAR(body.push.x, sum, 1e-6f);
        EXPECT_NEAR(body.push.z, -sum, 1e-6f);
    }
}

TEST(Body, TurnsAboutItsOwnAxes)
{
    // A long box that lies along x: a push at its end turns it less than it would a short one.
    BodyDesc desc;
    desc.mass = 2;
    desc.inertia = BoxInertia(2, {4, 1, 1});
    cBody body;
    body.SetMassProperties(desc);
    const Matrix3 quarterTurn{{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}}; // its x axis now looks along -z
    body.Teleport({}, quarterTurn);
    body.ApplyImpulse({0, 1, 0}, {1, 0, 0}, nullptr); // turns it about its long axis
    EXPECT_NEAR(body.angularVelocity.z, 1 / (2 * 2 / 12.0f), 1e-4f);
    body.SetMomenta({}, {});
    body.ApplyImpulse({0, 1, 0}, {0, 0, 1}, nullptr); // and across it
    EXPECT_NEAR(body.angularVelocity.x, -1 / (2 * 17 / 12.0f), 1e-4f);

    // Turning by w for a second turns the axes by w.
    body.Teleport({}, {});
    body.SetMomenta({}, Vector3{0, 1, 0} * (2 * 17 / 12.0f));
    for (int i = 0; i < 120; ++i)
        body.Integrate(1 / 120.0f);
    EXPECT_NEAR(body.rotation.row[2].x, std::sin(1.0f), 1e-3f);
    EXPECT_NEAR(body.rotation.row[2].z, std::cos(1.0f), 1e-3f);
}

TEST(Body, DampingEvenlyAndByTheAxis)
{
    const auto speedsAfter = [](const Vector3& damping, const Vector3& later)
    {
        BodyDesc desc;
        desc.linearDamping = damping;
        cBody body;
        body.SetMassProperties(desc);
        body.linearDamping = later; // what a bike does in every step
        body.SetMomenta({10, 10, 10}, {});
        body.Integrate(0.1f);
        return body.linearVelocity;
    };
    EXPECT_EQ(speedsAfter({0.5f, 0.5f, 0.5f}, {0.5f, 0, 0}), (Vector3{9.5f, 9.5f, 9.5f}));
    EXPECT_EQ(speedsAfter({0.5f, 2, 0}, {0.5f, 2, 0}), (Vector3{10, 0, 10}))
        << "stops a movement or leaves it";
}

TEST(Body, StatesComeBackOrAreRefused)
{
    cBody body;
    body.Teleport({1, 2, 3}, {{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}});
    body.SetMomenta({4, 5, 6}, {0.1f, 0.2f, 0.3f});
    body.Integrate(0.01f);
    const BodyState state = body.SaveState();
    cBody other;
    other.AddForceAtOffset({1, 1, 1}, {1, 0, 0});
    ASSERT_TRUE(other.LoadState(state));
    EXPECT_EQ(other.rotation, body.rotation);
    EXPECT_EQ(other.angularVelocity, body.angularVelocity);
    EXPECT_EQ(other.force, Vector3{});

    constexpr float nan = std::numeric_limits<float>::quiet_NaN(),
                    infinity = std::numeric_limits<float>::infinity();
    BodyState broken[6];
    std::fill_n(broken, 6, state);
    broken[0].position.y = nan;
    broken[1].linearMomentum.x = infinity;
    broken[2].angularMomentum.z = -infinity;
    broken[3].orientation = {0, 0, 0, 0};
    broken[4].restTimer = nan;
    broken[5].restState = RestState(7);
    for (const BodyState& b : broken)
        EXPECT_FALSE(other.LoadState(b)) << &b - broken;
    EXPECT_FALSE(other.SetPose({nan, 0, 0}, {}));
    EXPECT_FALSE(other.SetMomenta({}, {0, infinity, 0}));
    EXPECT_EQ(other.position, body.position);
    EXPECT_EQ(other.linearMomentum, body.linearMomentum);
}
