#pragma once

#include "files/Channels.h"
#include "render/Texture.h"

#include <memory>
#include <string>

/// A texture that the caller owns; those of OpenTextureFromFile belong to the running mode.
inline std::unique_ptr<Texture> LoadTexture(const std::string& path)
{
    Loader loader(path);
    return std::make_unique<Texture>(loader, false);
}
