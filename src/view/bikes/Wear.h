#pragma once
// Where paint gets scratched and dirty: the texture that LightSetup::wear wants.

#include "render/Texture.h"

std::unique_ptr<Texture> PaintWear();
