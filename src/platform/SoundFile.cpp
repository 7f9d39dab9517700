#include "platform/SoundFile.h"

#include <vorbis/vorbisfile.h>

namespace platform
{
struct SoundFile::Decoder
{
    Source source;
    OggVorbis_File file{};

    ~Decoder() { ov_clear(&file); }
};

static size_t ReadBytes(void* buffer, size_t size, size_t count, void* source)
{
    const std::span bytes(static_cast<std::byte*>(buffer), size * count);
    return (*static_cast<SoundFile::Source*>(source))(bytes);
}

SoundFile::SoundFile(Source source) : decoder(new Decoder{std::move(source)})
{
    // Without a way to seek the library reads from front to back, and a damaged file can't send it around.
    constexpr ov_callbacks calls{
        .read_func = ReadBytes, .seek_func = nullptr, .close_func = nullptr, .tell_func = nullptr};
    if (ov_open_callbacks(&decoder->source, &decoder->file, nullptr, 0, calls) != 0)
    {
        decoder.reset();
        return;
    }
    const vorbis_info& info = *ov_info(&decoder->file, -1);
    channels = info.channels;
    rate = int(info.rate);
}

SoundFile::SoundFile(SoundFile&&) noexcept = default;
SoundFile& SoundFile::operator=(SoundFile&&) noexcept = default;
SoundFile::~SoundFile() = default;

size_t SoundFile::Read(std::span<int16_t> samples)
{
    size_t count = 0;
    while (decoder && count < samples.size())
    {
        const std::span room = samples.subspan(count);
        int section = 0;
        const long bytes = ov_read(&decoder->file, reinterpret_cast<char*>(room.data()),
                                   int(room.size_bytes()), 0, sizeof(int16_t), 1, &section);
        if (bytes == OV_HOLE)
            continue;
        // A chained file may change its format halfway; nobody expects that of a piece of music.
        const vorbis_info* const info = ov_info(&decoder->file, -1);
        if (bytes <= 0 || !info || info->channels != channels || info->rate != rate)
            break;
        count += size_t(bytes) / sizeof(int16_t);
    }
    return count;
}
}
