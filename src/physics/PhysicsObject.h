#pragma once
// A game object's place in the physics world. It owns nothing: whoever made body and skin keeps them, and
// this, until the race is left.

#include "physics/Body.h"
#include "physics/CollisionSkin.h"

class PhysObj
{
public:
    explicit PhysObj(cCollSkin* skin) : skin(skin) {}
    virtual ~PhysObj() = default;

    /// Has a shape that others can touch.
    virtual bool IsValid() const { return enabled && skin; }
    /// Looks for contacts with the static objects.
    virtual bool IsEnabled() const { return enabled; }
    /// Meets the other movable objects.
    virtual bool CollidesWithMovables() const { return IsValid(); }
    /// Takes part in the step at all.
    virtual bool IsSimulated() const { return simulated; }

    // The phases of a sub-step of h seconds, in their order.
    virtual void BeginStep() {}
    virtual void ProcessContacts(float) {}
    virtual void ApplyForces(float) {}
    virtual void ResolveCollisions(float) {}
    virtual void Integrate(float) {}
    virtual void UpdateSkin(float) {}
    virtual void EndStep(float) {}

    cCollSkin* skin;
    bool enabled = true;
    bool simulated = true;
};

/// The common case: one body in one skin.
class BodyPhysObj : public PhysObj
{
public:
    BodyPhysObj(cCollSkin* skin, cBody& body) : PhysObj(skin), body(&body) {}

    bool IsEnabled() const override { return enabled && !body->IsAsleep(); }

    void BeginStep() override { body->BeginStep(); }
    void ProcessContacts(float h) override { body->ProcessContacts(h); }
    void ApplyForces(float h) override { body->ApplyForces(h); }
    void ResolveCollisions(float h) override { body->ResolveCollisions(h); }
    void Integrate(float h) override
    {
        // The push is not a movement: the next sweep begins after it.
        if (!body->IsAsleep() && body->push != Vector3{})
            skin->Translate(body->push);
        body->Integrate(h);
    }
    /// A sleeping body's skin stays where it is.
    void UpdateSkin(float) override
    {
        if (!body->IsAsleep())
            skin->Place(body->position, body->rotation);
    }

    cBody* body;
};
