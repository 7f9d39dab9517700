#include "physics/RiderSkin.h"

#include "files/Channels.h"

CollSkinGPRider::CollSkinGPRider(cBody& bike, const std::span<const Transform>& bones, std::string_view path)
    : cCollSkinSphere(SkinType::Rider, &bike), bones(bones)
{
    Loader loader(path);
    std::vector<Sphere> spheres(ReadSphereCount(loader, sizeof(Sphere) + sizeof(uint32_t)));
    for (Sphere& sphere : spheres)
    {
        sphere = ReadSphere(loader);
        boneSpheres.push_back({sphere.centre, loader.ReadU32()});
        if (boneSpheres.back().bone >= bones.size())
            loader.Fail();
    }
    if (loader.Error() != ChannelError::None)
    {
        spheres.clear();
        boneSpheres.clear();
    }
    SetSpheres(spheres);
    contacts.reserve(spheres.size() + 2);
}

void CollSkinGPRider::Place(const Vector3& position, const Matrix3& rotation)
{
    for (size_t i = 0; i < boneSpheres.size(); ++i)
        localSpheres[i].centre = Vec3TransformByMatrix(boneSpheres[i].centre, bones[boneSpheres[i].bone]);
    cCollSkinSphere::Place(position, rotation);
}

void CollSkinGPRider::LoadSpheres(std::span<const Sphere> current, std::span<const Sphere> previous)
{
    currentSpheres.assign(current.begin(), current.end());
    previousSpheres.assign(previous.begin(), previous.end());
    currentBox = previousBox = {};
    for (size_t i = 0; i < current.size(); ++i)
    {
        currentBox.Add(current[i].centre, current[i].radius);
        previousBox.Add(previous[i].centre, previous[i].radius);
    }
    bounds = previousBox;
    bounds.Add(currentBox);
}

void CollSkinGPRider::AddContact(const RiderContact& contact)
{
    if (contacts.size() < contacts.capacity())
        contacts.push_back(contact);
}
