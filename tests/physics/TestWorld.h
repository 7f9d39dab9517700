#pragma once
// A world with flat tarmac at height 0 and bodies of one sphere each.

#include "physics/CollisionMesh.h"
#include "physics/Physics.h"
#include "physics/PhysicsObject.h"
#include "physics/RaceConditions.h"
#include "physics/SphereSkin.h"

#include <gtest/gtest.h>

#include <deque>

struct Ball
{
    cBody body;
    cCollSkinSphere skin{&body};
    BodyPhysObj object{&skin, body};

    Ball(const Vector3& position, float radius, const BodyDesc& desc = {})
    {
        const Sphere sphere{{}, radius};
        skin.SetSpheres({&sphere, 1});
        body.SetMassProperties(desc);
        Put(position);
    }
    void Put(const Vector3& position, const Vector3& velocity = {})
    {
        body.Teleport(position, {});
        body.SetMomenta(velocity * body.mass, {});
        skin.Setup(position, {});
    }
};

class TestWorld : public testing::Test
{
protected:
    TestWorld()
    {
        InitPhysicsWorld();
        SetTrackCollision(*ground);
        raceConditions = {};
    }
    ~TestWorld() override
    {
        InitPhysicsWorld();
        raceConditions = {};
    }

    Ball& AddBall(const Vector3& position, float radius = 0.5f, const BodyDesc& desc = {})
    {
        Ball& ball = balls.emplace_back(position, radius, desc);
        physicsWorld.movableObjects.Add(ball.object);
        return ball;
    }
    static void Step(int ticks = 1)
    {
        for (int i = 0; i < ticks; ++i)
            StepPhysicsWorld(1 / 60.0f);
    }

    std::unique_ptr<cCollSkinMesh> ground = MakeFlatGround();
    std::deque<Ball> balls;
};
