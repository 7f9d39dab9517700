#include "render/TextureAtlas.h"

#include "core/Heap.h"
#include "files/Channels.h"

void LoadTextureAtlas(TextureAtlas& atlas, Loader& loader, bool fullSize)
{
    atlas.frames.clear();
    loader.ReadU32(); // means nothing
    atlas.texture = std::make_unique<Texture>(loader, fullSize);
    const uint32_t count = loader.ReadU32();
    if (loader.Error() != ChannelError::None)
        return;
    if (count > uint32_t(loader.BytesLeft()) / sizeof(AtlasFrame))
    {
        loader.Fail();
        return;
    }
    atlas.frames.resize(count);
    for (AtlasFrame& frame : atlas.frames)
        for (float* place : {&frame.left, &frame.right, &frame.top, &frame.bottom, &frame.leftPad,
                             &frame.rightPad, &frame.topPad, &frame.bottomPad})
            *place = loader.ReadFloat();
}

AtlasFrameSize GetAtlasFrameSize(const TextureAtlas& atlas, int frame)
{
    if (frame < 0 || size_t(frame) >= atlas.frames.size())
        return {};
    const AtlasFrame& place = atlas.frames[frame];
    const float width = float(atlas.texture->Width()), height = float(atlas.texture->Height());
    return {place.leftPad * width, place.topPad * height, (place.right + place.leftPad - place.left) * width,
            (place.bottom + place.topPad - place.top) * height};
}

TextureAtlas* LoadAtlasRequest(const std::string& path)
{
    Loader loader(path);
    auto* const atlas = NewInScope<TextureAtlas>();
    if (atlas)
        LoadTextureAtlas(*atlas, loader, false);
    return atlas;
}
