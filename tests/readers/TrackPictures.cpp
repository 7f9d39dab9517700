// What a track brings along for its light.

#include "readers/Readers.h"

#include "common/RadiosityWriter.h"
#include "render/RadiosityMap.h"

static std::vector<std::byte> MakeLight()
{
    Image picture(TEX_RGBA32);
    picture.Create(16, 8);
    for (int i = 0; i < 16 * 8; ++i)
        picture.SetPixel(i % 16, i / 16, {uint8_t(i), uint8_t(255 - i), 128});
    return MakeRadiosityMap(picture);
}

static bool ReadLight(const std::string& path)
{
    RadiosityMap map;
    map.Load(path);
    const Vector3 places[] = {{0, 0, 0}, {0.3f, 0, 0.7f}, {-5, 0, 9}}; // without bounds it is 1 unit wide
    for (const Vector3& place : places)
        map.Sample(place);
    return map.IsThere();
}
static RegisterReader radiosity{{"light.radiosity-sunny", MakeLight, ReadLight}};
