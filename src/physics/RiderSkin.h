#pragma once
// The shape of a rider: spheres that ride on the bones of the animated figure. Riders touch only the ground,
// and only once they have come off; they answer their contacts themselves.

#include "physics/SphereSkin.h"

#include <cstdint>

struct RiderContact
{
    int material = 0; ///< of the ground
    float depth = 0;
    Vector3 normal;
    Vector3 point; ///< where the sphere touches
};

class CollSkinGPRider : public cCollSkinSphere
{
public:
    /// `bike` is the body that carries the rider. `bones` is read at every placement: it must name the
    /// current bone matrices then. A broken ".animcoll" file is refused by its path's rule
    /// and gives no spheres.
    CollSkinGPRider(cBody& bike, const std::span<const Transform>& bones, std::string_view path);

    void Place(const Vector3& position, const Matrix3& rotation) override;

    /// From a recording: as many as there are.
    void LoadSpheres(std::span<const Sphere> current, std::span<const Sphere> previous);

    /// Keeps the contact while there is room for it: two more than there are spheres.
    void AddContact(const RiderContact& contact);

    std::vector<RiderContact> contacts; ///< the rider clears them in BeginStep

private:
    struct BoneSphere
    {
        Vector3 centre; ///< in the bone's frame
        uint32_t bone;
    };

    const std::span<const Transform>& bones;
    std::vector<BoneSphere> boneSpheres;
};
