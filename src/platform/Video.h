#pragma once
// Videos: the pictures of an Ogg Theora file, one after the other.

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

namespace platform
{
class Video
{
public:
    /// Reads a file from a position on and returns how many bytes there were.
    using Source = std::function<size_t(int64_t position, std::span<std::byte> bytes)>;

    Video();
    /// `size` counts the file's bytes. The video stays closed when the file is damaged, or when its pictures
    /// are wider or higher than `largestSide`; `error` then says what is wrong.
    Video(Source source, int64_t size, int largestSide, std::string* error = nullptr);
    Video(Video&&) noexcept;
    Video& operator=(Video&&) noexcept;
    ~Video();

    explicit operator bool() const { return decoder != nullptr; }
    int Width() const { return width; }
    int Height() const { return height; }
    int FrameCount() const { return frameCount; }

    /// Goes on to the next picture. False when it is damaged or when there is none;
    /// the last good one then stays.
    bool DecodeFrame();
    /// The picture in 16 bits a pixel: red 5, green 6, blue 5 from the highest bit down. `pitch` counts bytes
    /// from one row to the next.
    void CopyPicture(std::span<std::byte> pixels, int pitch) const;
    /// The first picture is the next one again.
    void Rewind();

private:
    struct Decoder;
    const char* Open(Source source, int64_t size, int largestSide);

    std::unique_ptr<Decoder> decoder;
    int width = 0, height = 0, frameCount = 0;
};
}
