#include "Canvas.h"

#include <algorithm>

bool FindBlendMode(std::string_view name, BlendMode& mode)
{
    constexpr std::pair<std::string_view, BlendMode> names[] = {{"normal", BlendMode::Normal},
                                                                {"multiply", BlendMode::Multiply},
                                                                {"screen", BlendMode::Screen},
                                                                {"soft-light", BlendMode::SoftLight},
                                                                {"plus-lighter", BlendMode::Add}};
    for (const auto& [known, value] : names)
        if (known == name)
        {
            mode = value;
            return true;
        }
    return false;
}

static Paint Over(const Paint& top, const Paint& below)
{
    return top + below * (1 - top.alpha);
}

void Canvas::Fill(const Coverage& cover, const Paint& paint)
{
    for (int y = 0; y < cover.height; ++y)
        for (int x = 0; x < cover.width; ++x)
            if (const float share = cover.values[size_t(y) * cover.width + x]; share > 0)
            {
                Paint& pixel = At(cover.left + x, cover.top + y);
                pixel = Over(paint * share, pixel);
            }
}

void Canvas::Fill(const Coverage& cover, const PaintAt& paint)
{
    for (int y = 0; y < cover.height; ++y)
        for (int x = 0; x < cover.width; ++x)
            if (const float share = cover.values[size_t(y) * cover.width + x]; share > 0)
            {
                Paint& pixel = At(cover.left + x, cover.top + y);
                pixel = Over(paint({cover.left + x + 0.5, cover.top + y + 0.5}) * share, pixel);
            }
}

/// For colours that are not multiplied by alpha.
static float BlendChannel(float below, float top, BlendMode mode)
{
    switch (mode)
    {
    case BlendMode::Multiply:
        return below * top;
    case BlendMode::Screen:
        return below + top - below * top;
    case BlendMode::SoftLight:
    {
        if (top <= 0.5f)
            return below - (1 - 2 * top) * below * (1 - below);
        const float light = below <= 0.25f ? ((16 * below - 12) * below + 4) * below : std::sqrt(below);
        return below + (2 * top - 1) * (light - below);
    }
    default:
        return top;
    }
}

static Paint Blend(const Paint& below, const Paint& top, BlendMode mode)
{
    if (mode == BlendMode::Add)
    {
        const Paint sum = below + top;
        return {std::min(sum.red, 1.0f), std::min(sum.green, 1.0f), std::min(sum.blue, 1.0f),
                std::min(sum.alpha, 1.0f)};
    }
    if (below.alpha <= 0)
        return top;
    const auto mix = [&](float belowChannel, float topChannel)
    {
        const float blended = BlendChannel(std::min(belowChannel / below.alpha, 1.0f),
                                           std::min(topChannel / top.alpha, 1.0f), mode);
        return topChannel * (1 - below.alpha) + blended * below.alpha * top.alpha +
               belowChannel * (1 - top.alpha);
    };
    return {mix(below.red, top.red), mix(below.green, top.green), mix(below.blue, top.blue),
            top.alpha + below.alpha * (1 - top.alpha)};
}

void Canvas::Draw(const Canvas& layer, float opacity, BlendMode mode)
{
    for (size_t i = 0; i < pixels.size(); ++i)
        if (const Paint top = layer.pixels[i] * opacity; top.alpha > 0)
            pixels[i] = mode == BlendMode::Normal ? Over(top, pixels[i]) : Blend(pixels[i], top, mode);
}
