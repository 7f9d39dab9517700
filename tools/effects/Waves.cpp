#include "Waves.h"

#include "common/Noise.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

constexpr int side = 128, levels = 3;
constexpr float pi = std::numbers::pi_v<float>;
using Complex = std::complex<float>;

/// Fourier transform of a row in place; `step` leads from one number to the next.
static void Transform(Complex* row, int step)
{
    for (int i = 1, j = 0; i < side; ++i)
    {
        int bit = side / 2;
        for (; j & bit; bit /= 2)
            j ^= bit;
        j ^= bit;
        if (i < j)
            std::swap(row[i * step], row[j * step]);
    }
    for (int length = 2; length <= side; length *= 2)
        for (int i = 0; i < side; i += length)
            for (int k = 0; k < length / 2; ++k)
            {
                const Complex turn = std::polar(1.0f, 2 * pi * float(k) / float(length));
                Complex &a = row[(i + k) * step], &b = row[(i + k + length / 2) * step];
                const Complex turned = b * turn;
                b = a - turned;
                a += turned;
            }
}

static void Transform(std::vector<Complex>& field)
{
    for (int i = 0; i < side; ++i)
        Transform(&field[size_t(i) * side], 1);
    for (int i = 0; i < side; ++i)
        Transform(&field[size_t(i)], side);
}

/// Evenly distributed random numbers turned into normally distributed ones.
static Complex Bell(uint32_t seed)
{
    const float a = (float(Hash(seed) & 0xFFFFFF) + 1) / 0x1000000,
                b = float(Hash(seed + 0x9E3779B9u) & 0xFFFFFF) / 0x1000000;
    return std::polar(std::sqrt(-2 * std::log(a)), 2 * pi * b);
}

/// One of the waves that fit into the picture: so many crests along x and along z.
struct Wave
{
    int x, z;
    Complex height;
    int laps; ///< periods until the frames repeat
};

static std::vector<Wave> RaiseWaves(const WaveSource& source)
{
    constexpr float gravity = 9.81f;
    const float heading = source.heading * pi / 180, longest = source.wind * source.wind / gravity;
    std::vector<Wave> waves;
    for (int z = -side / 2 + 1; z < side / 2; ++z)
        for (int x = -side / 2 + 1; x < side / 2; ++x)
        {
            const float kx = 2 * pi * float(x) / source.size, kz = 2 * pi * float(z) / source.size,
                        k = std::hypot(kx, kz);
            if (k == 0 || 2 * pi / k < source.shortest)
                continue;
            const float along = (kx * std::cos(heading) + kz * std::sin(heading)) / k;
            const float power = std::exp(-1 / (k * longest * k * longest)) / (k * k * k * k) *
                                (0.12f + 0.88f * along * along) * (along < 0 ? 0.15f : 1);
            const float period = 2 * pi / std::sqrt(gravity * k);
            waves.push_back(
                {x, z,
                 Bell(source.seed * 65537u + uint32_t((z + side) * 2 * side + x + side)) * std::sqrt(power),
                 int(std::lround(source.seconds / period))});
        }
    return waves;
}

std::vector<std::vector<std::byte>> MakeWaves(const WaveSource& source)
{
    const std::vector<Wave> waves = RaiseWaves(source);
    const int frames = int(source.frames);
    std::vector<std::vector<Complex>> slopes;
    float sum = 0;
    for (int frame = 0; frame < frames; ++frame)
    {
        // The slope along x is the real part, the one along z the imaginary part.
        std::vector<Complex> field(size_t(side) * side);
        for (const Wave& wave : waves)
        {
            const Complex now =
                wave.height * std::polar(1.0f, -2 * pi * float(wave.laps * frame) / float(frames));
            const Complex x = now * Complex(0, float(wave.x)), z = now * Complex(0, float(wave.z));
            const auto at = [&](int i, int j) -> Complex&
            { return field[size_t((j + side) % side) * side + size_t((i + side) % side)]; };
            at(wave.x, wave.z) += x + Complex(0, 1) * z;
            at(-wave.x, -wave.z) += std::conj(x) + Complex(0, 1) * std::conj(z);
        }
        Transform(field);
        for (const Complex& slope : field)
            sum += std::norm(slope);
        slopes.push_back(std::move(field));
    }

    // A byte holds three times the usual slope.
    const float scale = 127 / (3 * std::sqrt(sum / float(2 * frames * side * side)));
    std::vector<std::vector<std::byte>> files;
    for (std::vector<Complex>& field : slopes)
    {
        std::vector<std::byte>& file = files.emplace_back();
        for (int level = 0, size = side; level < levels; ++level, size /= 2)
        {
            for (int i = 0; i < size * size; ++i)
                for (const float slope : {field[size_t(i)].real(), field[size_t(i)].imag()})
                    file.push_back(
                        std::byte(int8_t(std::lround(std::clamp(slope * scale, -127.0f, 127.0f)))));
            std::vector<Complex> half(size_t(size / 2) * size / 2);
            for (int z = 0; z < size / 2; ++z)
                for (int x = 0; x < size / 2; ++x)
                {
                    const size_t at = size_t(2 * z) * size + size_t(2 * x);
                    half[size_t(z) * size / 2 + size_t(x)] =
                        (field[at] + field[at + 1] + field[at + size] + field[at + size + 1]) * 0.25f;
                }
            field = std::move(half);
        }
    }
    return files;
}
