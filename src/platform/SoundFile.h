#pragma once
// Music and speech: the samples of an Ogg Vorbis file, from its beginning to its end.

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

namespace platform
{
class SoundFile
{
public:
    /// Reads on and returns how many bytes there were; 0 at the end.
    using Source = std::function<size_t(std::span<std::byte> bytes)>;

    /// Closed when the source holds no such file.
    explicit SoundFile(Source source);
    SoundFile(SoundFile&&) noexcept;
    SoundFile& operator=(SoundFile&&) noexcept;
    ~SoundFile();

    explicit operator bool() const { return decoder != nullptr; }
    int Channels() const { return channels; }
    int Rate() const { return rate; } ///< frames a second

    /// The next samples, the left one first where there are two channels; returns how many: fewer than there
    /// is room for only at the end. Holes in a damaged file are passed over.
    size_t Read(std::span<int16_t> samples);

private:
    struct Decoder;
    std::unique_ptr<Decoder> decoder;
    int channels = 0, rate = 0;
};
}
