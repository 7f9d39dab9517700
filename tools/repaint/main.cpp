// Links: common render
// Gives a bike another livery, as for the second rider of a team, whose bike has another number:
//
//     repaint BIKE PICTURE TARGET      writes TARGET.mesh from BIKE.mesh, and copies .bounds and .pivots
//
// The livery is the first texture of the mesh, and its only one.

#include "common/ReadFiles.h"
#include "common/Save.h"
#include "common/TextureWriter.h"
#include "files/Backends.h"
#include "files/Channels.h"
#include "render/MeshFile.h"

#include <iostream>
#include <stdexcept>

static void Repaint(const std::string& bike, const std::string& picture, const std::string& target)
{
    std::vector<std::byte> mesh = ReadBytes(bike + ".mesh");
    Loader loader(std::make_unique<MemoryLoader>(mesh));
    MeshFile file;
    if (!ReadMeshFile(loader, file) || file.textureCount != 1)
        throw std::runtime_error(bike + ".mesh has no livery");
    mesh.resize(mesh.size() - size_t(loader.BytesLeft()));
    const std::vector<std::byte> livery =
        MakeTextureFile(ReadOpaqueTexture(picture), {.type = TEX_DXT1, .flags = 0});
    mesh.insert(mesh.end(), livery.begin(), livery.end());
    Save(target + ".mesh", mesh);
    for (const char* ending : {".bounds", ".pivots"})
        Save(target + ending, ReadBytes(bike + ending));
}

int main(int count, char** arguments)
{
    if (count != 4)
    {
        std::cerr << "usage: repaint BIKE PICTURE TARGET\n";
        return 2;
    }
    try
    {
        Repaint(arguments[1], arguments[2], arguments[3]);
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
