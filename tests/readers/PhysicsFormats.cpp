#include "physics/CollisionFile.h"
#include "physics/InstanceTweaks.h"
#include "physics/Instances.h"
#include "physics/Physics.h"
#include "physics/RiderSkin.h"
#include "readers/Readers.h"

#include "files/Channels.h"

using Bytes = std::vector<std::byte>;

template <class Value>
static void Append(Bytes& bytes, const Value& value)
{
    const auto* begin = reinterpret_cast<const std::byte*>(&value);
    bytes.insert(bytes.end(), begin, begin + sizeof value);
}

/// A few rows of ground, and a drive over it with whatever the file has made of them.
static RegisterReader collision{{"collision",
                                 []
                                 {
                                     std::vector<SurfaceTriangle> triangles;
                                     for (float x = 0; x < 12; ++x)
                                         triangles.push_back({{{x, 0, 0}, {x, 0, 9}, {x + 1, 0, 0}}, 2, 1});
                                     return BuildCollisionFile(triangles);
                                 },
                                 [](const std::string& path)
                                 {
                                     Loader loader(path);
                                     const auto mesh = LoadTrackCollision(loader);
                                     InitPhysicsWorld();
                                     SetTrackCollision(*mesh);
                                     const Vector3 ground = DropPointToGround({1, 1, 1});
                                     SphereOverlapTest(ground, 3);
                                     InitPhysicsWorld();
                                     return loader.Error() == ChannelError::None;
                                 }}};

static RegisterReader spheres{{"spheres",
                               []
                               {
                                   Bytes file;
                                   Append(file, uint32_t(3));
                                   for (int i = 0; i < 3; ++i)
                                       Append(file, Sphere{{0, float(i), 0}, 0.5f});
                                   return file;
                               },
                               [](const std::string& path) { return LoadSpheres(path).size() == 3; }}};

static RegisterReader riderSpheres{{"rider spheres",
                                    []
                                    {
                                        Bytes file;
                                        Append(file, uint32_t(3));
                                        for (uint32_t bone = 0; bone < 3; ++bone)
                                        {
                                            Append(file, Sphere{{0, 1, 0}, 0.5f});
                                            Append(file, bone);
                                        }
                                        return file;
                                    },
                                    [](const std::string& path)
                                    {
                                        const Transform matrices[3];
                                        const std::span<const Transform> bones = matrices;
                                        cBody bike;
                                        CollSkinGPRider rider(bike, bones, path);
                                        rider.Place({}, {});
                                        return rider.LocalSpheres().size() == 3;
                                    }}};

/// Types without files of their own: what is tested is the list.
static RegisterReader instances{
    {"instances",
     []
     {
         Bytes file;
         Append(file, uint32_t(2));
         for (const char name : {'a', 'b'})
         {
             Append(file, name);
             Append(file, '\0');
             Append(file, uint32_t(2));
             for (int i = 0; i < 2; ++i)
                 for (const Vector3& v : {Vector3{}, Vector3{0, 0, 1}, Vector3{0, 1, 0}})
                     Append(file, v);
         }
         return file;
     },
     [](const std::string& path)
     {
         InitPhysicsWorld();
         instanceTweaks.fileName.Set(path);
         const bool accepted = LoadTrackInstances("none");
         StepPhysicsWorld(1 / 60.0f);
         InitPhysicsWorld();
         return accepted;
     }}};
