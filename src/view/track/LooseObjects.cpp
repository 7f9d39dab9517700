#include "view/track/LooseObjects.h"

#include "core/Heap.h"
#include "physics/InstanceTweaks.h"
#include "physics/Instances.h"
#include "render/LightSetup.h"
#include "render/Mesh.h"
#include "render/Shaders.h"
#include "render/Transforms.h"

#include <vector>

static std::vector<const Mesh*> meshes; ///< by type

void LoadLooseObjects()
{
    const int code = SHADER_LIT;
    meshes.clear();
    for (const InstanceType& type : InstanceTypes())
        meshes.push_back(NewInScope<Mesh>("instances/" + type.name + ".mesh", std::span(&code, 1)));
}

void DrawLooseObjects()
{
    if (!instanceTweaks.render)
        return;
    constexpr uint32_t anisotropic = 2u << 21;
    for (const auto& instance : WorldInstances())
    {
        const auto& [name, renderState] = InstanceTypes()[size_t(instance->type)];
        const Mesh& mesh = *meshes[size_t(instance->type)];
        ApplyRadiosityLight(instance->body.position);
        SetWorldFromFrame({instance->body.rotation, instance->body.position}, mesh.scale);
        mesh.Draw(0, uint32_t(renderState) | anisotropic | FullMipFilter);
    }
    SetWorldMatrix({});
}
