// Links: render squish

#include "Ratio.h"
#include "common/TextureWriter.h"
#include "files/Channels.h"
#include "files/Mount.h"
#include "platform/Window.h"
#include "render/Device.h"
#include "render/TextureFiles.h"

#include <squish.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <random>

constexpr int size = 512;

using Blocks = std::vector<PixelBlock>;

template <class Paint>
static Blocks MakePicture(Paint paint)
{
    Blocks blocks;
    for (int y = 0; y < size; y += 4)
        for (int x = 0; x < size; x += 4)
        {
            PixelBlock& block = blocks.emplace_back();
            for (int i = 0; i < 16; ++i)
                block[i] = paint(x + i % 4, y + i / 4);
        }
    return blocks;
}

/// Squared difference of a pixel's three colours after a round trip through its block.
static double MeanError(const Blocks& picture, const std::vector<std::byte>& coded)
{
    double sum = 0;
    for (size_t i = 0; i < picture.size(); ++i)
    {
        PixelBlock decoded;
        DecodeDxtBlock(&coded[i * 8], DxtAlpha::OneBit, decoded);
        for (int k = 0; k < 16; ++k)
        {
            const Colour &a = picture[i][k], &b = decoded[k];
            const int red = a.red - b.red, green = a.green - b.green, blue = a.blue - b.blue;
            sum += red * red + green * green + blue * blue;
        }
    }
    return sum / (size * size);
}

static void CompareCoders(const char* what, const Blocks& picture)
{
    std::vector<std::byte> ours(picture.size() * 8), theirs(ours.size());
    const double time = Compare(
        what,
        [&]
        {
            for (size_t i = 0; i < picture.size(); ++i)
                EncodeDxtBlock(picture[i], DxtAlpha::OneBit, &ours[i * 8]);
        },
        "libsquish, range fit",
        [&]
        {
            for (size_t i = 0; i < picture.size(); ++i)
                squish::Compress(&picture[i][0].red, &theirs[i * 8], squish::kDxt1 | squish::kColourRangeFit);
        },
        1);
    std::printf("%-40s %8.0f MB/s, error %.1f against %.1f\n", "", size * size * 4 / time / 1000,
                MeanError(picture, ours), MeanError(picture, theirs));
}

/// Sheet metal with a shine, tarmac, and what no texture looks like.
static void CompareBlockCoding()
{
    std::mt19937 random(1);
    const auto channel = [](double value) { return uint8_t(std::clamp(value, 0.0, 255.0)); };
    CompareCoders("code blocks of paint", MakePicture(
                                              [&](int x, int y)
                                              {
                                                  const double shine = 60 * std::sin(x * 0.03 + y * 0.02);
                                                  const double stripe = (x / 37 + y / 53) % 2 * 40.0;
                                                  return Colour{channel(170 + shine),
                                                                channel(40 + shine / 2 + stripe),
                                                                channel(30 + shine / 3 + stripe)};
                                              }));
    CompareCoders(
        "code blocks of tarmac",
        MakePicture(
            [&](int, int)
            {
                const double grain = 60.0 + random() % 24 + random() % 24;
                return Colour{channel(grain + random() % 4), channel(grain), channel(grain - random() % 6)};
            }));
    CompareCoders("code blocks of coloured noise",
                  MakePicture(
                      [&](int, int) {
                          return Colour{uint8_t(random()), uint8_t(random()), uint8_t(random())};
                      }));
}

static void CompareLoading(TEXTURE_TYPE type)
{
    Image picture(TEX_RGBA32);
    picture.Create(1024, 1024);
    for (int y = 0; y < 1024; ++y)
        for (int x = 0; x < 1024; ++x)
            picture.SetPixel(x, y, {uint8_t(x), uint8_t(y), uint8_t(x ^ y)});
    const std::vector<std::byte> file = MakeTextureFile(picture, {.type = type});
    std::ofstream(Folders().base + "bench.tex", std::ios::binary)
        .write(reinterpret_cast<const char*>(file.data()), std::streamsize(file.size()));
    const std::string what = std::string("load 1024 x 1024 as ") + GetTextureTypeName(type);
    Compare(
        what.c_str(),
        []
        {
            Loader loader("exe|bench.tex");
            Texture texture(loader, true);
            Keep(texture.surface.Layout());
        },
        "read the file", [] { Keep(ReadWholeFile("exe|bench.tex").data()); }, 1.5);
}

int main()
{
    CompareBlockCoding();

    std::string folder = std::filesystem::temp_directory_path() / "tarvex-bench-XXXXXX";
    MountChannels(mkdtemp(folder.data()));
    if (!platform::OpenWindow("bench"))
        return 1;
    vmode.windowed = true;
    ChooseVideoMode();
    for (const TEXTURE_TYPE type : {TEX_DXT1, TEX_DXT5, TEX_RGB24, TEX_RGBA32, TEX_ALPHA})
        CompareLoading(type);
    std::filesystem::remove_all(folder);
}
