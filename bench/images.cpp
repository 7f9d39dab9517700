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
#include <filesystem>
#include <fstream>
#include <random>

constexpr int size = 512;

using Blocks = std::vector<PixelBlock>;

static Blocks MakePicture(Colour (*paint)(int x, int y))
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

static void CompareCoders(const char* what, const Blocks& picture, double aim)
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
        aim);
    std::printf("%-40s %8.0f MB/s, error %.1f against %.1f\n", "", size * size * 4 / time / 1000,
                MeanError(picture, ours), MeanError(picture, theirs));
}

static std::mt19937 dice(1);

static uint8_t Channel(double value)
{
    return uint8_t(std::clamp(value, 0.0, 255.0));
}
static Colour ShinyPaint(int x, int y)
{
    const double shine = 60 * std::sin(x * 0.03 + y * 0.02), stripe = (x / 37 + y / 53) % 2 * 40.0;
    return {Channel(170 + shine), Channel(40 + shine / 2 + stripe), Channel(30 + shine / 3 + stripe)};
}
static Colour Tarmac(int, int)
{
    const double grain = 60.0 + dice() % 24 + dice() % 24;
    return {Channel(grain + dice() % 4), Channel(grain), Channel(grain - dice() % 6)};
}
static Colour ColouredNoise(int, int)
{
    return {uint8_t(dice()), uint8_t(dice()), uint8_t(dice())};
}

static void CompareBlockCoding()
{
    CompareCoders("code blocks of shiny paint", MakePicture(ShinyPaint), 1);
    CompareCoders("code blocks of tarmac", MakePicture(Tarmac), 1);
    CompareCoders("code blocks of noise, the worst case", MakePicture(ColouredNoise), 0);
}

static void WriteTexture(TEXTURE_TYPE type)
{
    Image picture(TEX_RGBA32);
    picture.Create(1024, 1024);
    for (int y = 0; y < 1024; ++y)
        for (int x = 0; x < 1024; ++x)
            picture.SetPixel(x, y, {uint8_t(x), uint8_t(y), uint8_t(x ^ y)});
    const std::vector<std::byte> file = MakeTextureFile(picture, {.type = type});
    std::ofstream(Folders().base + "bench.tex", std::ios::binary)
        .write(reinterpret_cast<const char*>(file.data()), std::streamsize(file.size()));
}

static void LoadTexture()
{
    Loader loader("exe|bench.tex");
    const Texture texture(loader, true);
    Keep(texture.surface.Layout().width);
}

static void ReadFile()
{
    Keep(ReadWholeFile("exe|bench.tex").data());
}

static void CompareLoading()
{
    WriteTexture(TEX_DXT1);
    Compare("load 1024 x 1024, DXT1", LoadTexture, "read the file", ReadFile, 1.5);
    WriteTexture(TEX_DXT5);
    Compare("load 1024 x 1024, DXT5", LoadTexture, "read the file", ReadFile, 1.5);
    WriteTexture(TEX_RGBA32);
    Compare("load 1024 x 1024, RGBA32", LoadTexture, "read the file", ReadFile, 1.5);
    WriteTexture(TEX_RGB24);
    Compare("load 1024 x 1024, RGB24 as RGB32", LoadTexture, "read the file", ReadFile);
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
    CompareLoading();
    std::filesystem::remove_all(folder);
}
