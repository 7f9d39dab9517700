#pragma once
// The shape of a bike: spheres around its body, and two wheels, which are discs to the ground and spheres to
// everything else.

#include "physics/CollisionMesh.h"
#include "physics/SphereSkin.h"

#include <array>

class GPBike;
class cCollSkinConvex;

/// What replays keep of a bike's shape; the rest follows from the bike.
struct CollSkinGPBikeState
{
    std::array<Vector3, 2> previousWheelCentres;
    Quaternion previousRotation;
    Bounds bounds;
    Vector3 previousPosition;
};
static_assert(sizeof(CollSkinGPBikeState) == 76);

class CollSkinGPBike : public cCollSkin
{
public:
    /// The spheres of the body are given later; Setup must follow.
    explicit CollSkinGPBike(GPBike& bike);

    void Setup(const Vector3& position, const Matrix3& rotation) override;
    void Place(const Vector3& position, const Matrix3& rotation) override;
    void PlaceSwept(const Vector3& position, const Matrix3& rotation) override;
    void Translate(const Vector3& offset) override;

    /// Also brings the shape itself into exactly the state that loading will give.
    CollSkinGPBikeState SaveState();
    /// The bike's own state must be loaded first. Refuses values that are not finite.
    bool LoadState(const CollSkinGPBikeState& state);

    struct Pose
    {
        Vector3 position;
        Matrix3 rotation;
        std::array<Vector3, 2> wheelCentres;
    };

    /// The wheels, front and rear, as everything but the ground meets them.
    const std::array<cCollSkinSphere, 2>& WheelSpheres() const;

    GPBike& bike;
    cCollSkinSphere bodySpheres;
    Pose current, previous;
    Bounds wheelBox; ///< of the current pose
    mutable cCollSkinMesh::Surroundings groundAround;

private:
    Pose PoseAt(const Vector3& position, const Matrix3& rotation) const;
    void UpdateBounds();

    mutable std::array<cCollSkinSphere, 2> wheelSpheres; ///< they follow when somebody asks for them
};

// Each makes contacts and returns how many.

int CollideBikes(const CollSkinGPBike& a, const CollSkinGPBike& b);
int CollideBikeWithSpheres(const CollSkinGPBike& bike, const cCollSkinSphere& spheres);
int CollideBikeWithConvex(const CollSkinGPBike& bike, const cCollSkinConvex& convex);
int CollideBikeWithMesh(const CollSkinGPBike& bike, const cCollSkinMesh& mesh);
