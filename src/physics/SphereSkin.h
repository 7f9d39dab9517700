#pragma once
// A shape of spheres that follow a body, swept from their previous place to their current one.

#include "physics/CollisionSkin.h"

#include <span>
#include <string_view>
#include <vector>

class cBody;
class Loader;

struct Sphere
{
    Vector3 centre;
    float radius = 0;
};

/// What replays keep of a sphere skin.
struct SphereSkinState
{
    Vector3 currentPosition, previousPosition;
    Matrix3 currentRotation, previousRotation;
};
static_assert(sizeof(SphereSkinState) == 96);

class cCollSkinSphere : public cCollSkin
{
public:
    explicit cCollSkinSphere(cBody* body = nullptr) : cCollSkinSphere(SkinType::Spheres, body) {}

    /// The spheres in the body's frame. Setup must follow.
    void SetSpheres(std::span<const Sphere> spheres);
    std::span<const Sphere> LocalSpheres() const { return localSpheres; }
    std::span<const Sphere> CurrentSpheres() const { return currentSpheres; }
    std::span<const Sphere> PreviousSpheres() const { return previousSpheres; }

    void Setup(const Vector3& position, const Matrix3& rotation) override;
    void Place(const Vector3& position, const Matrix3& rotation) override;
    void PlaceSwept(const Vector3& position, const Matrix3& rotation) override;
    void Translate(const Vector3& offset) override;
    /// The spheres stay, but their sweep has begun elsewhere.
    void SweepFrom(const Vector3& position, const Matrix3& rotation);

    const SphereSkinState& SaveState() const { return pose; }

    cBody* body;

protected:
    cCollSkinSphere(SkinType type, cBody* body) : cCollSkin(type), body(body) {}

    std::vector<Sphere> localSpheres, currentSpheres, previousSpheres;
    Bounds currentBox, previousBox;

private:
    SphereSkinState pose;
};

/// Reads a ".world" or ".notworld" file. A broken one is refused by its path's rule and gives no spheres.
std::vector<Sphere> LoadSpheres(std::string_view path);

// The parts of such files. Numbers that can't be meant are refused by the path's rule.

/// How many records of this size follow; 0 when the file is too short for them.
size_t ReadSphereCount(Loader& loader, size_t recordSize);
Sphere ReadSphere(Loader& loader);
