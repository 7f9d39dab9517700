#include "platform/Video.h"

#include <theora/theoradec.h>

#include <algorithm>
#include <cstring>
#include <vector>

namespace platform
{
constexpr size_t readSize = 65536; // about as large as a page can be

/// The pages of an Ogg file, with the packets of one stream in them.
class PageReader
{
public:
    explicit PageReader(const Video::Source& source) : source(source) { ogg_sync_init(&sync); }
    ~PageReader() { ogg_sync_clear(&sync); }
    PageReader(const PageReader&) = delete;
    PageReader& operator=(const PageReader&) = delete;

    void Seek(int64_t newPosition)
    {
        position = newPosition;
        ogg_sync_reset(&sync);
    }

    /// The next whole page; damaged ones are passed over. False at the end.
    bool Next(ogg_page& page)
    {
        for (;;)
        {
            const int found = ogg_sync_pageout(&sync, &page);
            if (found > 0)
                return true;
            if (found == 0 && !ReadMore())
                return false;
        }
    }

private:
    bool ReadMore()
    {
        char* const buffer = ogg_sync_buffer(&sync, readSize);
        const size_t count = source(position, std::as_writable_bytes(std::span(buffer, readSize)));
        position += int64_t(count);
        ogg_sync_wrote(&sync, long(count));
        return count > 0;
    }

    const Video::Source& source;
    int64_t position = 0;
    ogg_sync_state sync;
};

struct Video::Decoder
{
    explicit Decoder(Source newSource) : source(std::move(newSource)), pages(source)
    {
        th_info_init(&info);
        th_comment_init(&comment);
    }
    ~Decoder()
    {
        th_decode_free(context);
        th_setup_free(setup);
        th_comment_clear(&comment);
        th_info_clear(&info);
        if (hasStream)
            ogg_stream_clear(&stream);
    }

    /// Each stream starts with a page of its own; ours is the one with pictures.
    bool FindStream()
    {
        ogg_page page;
        while (!hasStream && pages.Next(page) && ogg_page_bos(&page))
        {
            ogg_stream_init(&stream, ogg_page_serialno(&page));
            hasStream = true;
            ogg_packet packet;
            if (ogg_stream_pagein(&stream, &page) != 0 || ogg_stream_packetout(&stream, &packet) != 1 ||
                th_decode_headerin(&info, &comment, &setup, &packet) <= 0)
            {
                ogg_stream_clear(&stream);
                hasStream = false;
            }
        }
        return hasStream;
    }

    bool NextPacket(ogg_packet& packet)
    {
        for (;;)
        {
            const int found = ogg_stream_packetout(&stream, &packet);
            if (found > 0)
                return true;
            ogg_page page;
            if (found == 0)
            {
                if (!pages.Next(page))
                    return false;
                ogg_stream_pagein(&stream, &page); // refuses the pages of other streams
            }
        }
    }

    /// Two more headers follow the first one.
    bool ReadHeaders()
    {
        ogg_packet packet;
        for (int i = 0; i < 2; ++i)
            if (!NextPacket(packet) || th_decode_headerin(&info, &comment, &setup, &packet) <= 0)
                return false;
        context = th_decode_alloc(&info, setup);
        return context != nullptr;
    }

    /// The last page knows how many pictures there are. It is looked for from the end backwards,
    /// in ever larger steps.
    int CountFrames(int64_t size)
    {
        for (int64_t step = 2 * readSize;; step *= 2)
        {
            const int64_t start = std::max<int64_t>(size - step, 0);
            PageReader end(source);
            end.Seek(start);
            int64_t last = -1;
            ogg_page page;
            while (end.Next(page))
                if (ogg_page_serialno(&page) == stream.serialno && ogg_page_granulepos(&page) > 0)
                    last = th_granule_frame(context, ogg_page_granulepos(&page)) + 1;
            if (last >= 0 || start == 0)
                return int(std::clamp<int64_t>(last, 0, 1'000'000));
        }
    }

    const Source source;
    PageReader pages;
    bool hasStream = false;
    ogg_stream_state stream{};
    th_info info;
    th_comment comment;
    th_setup_info* setup = nullptr;
    th_dec_ctx* context = nullptr;
    bool hasPicture = false;
};

Video::Video() = default;
Video::Video(Video&&) noexcept = default;
Video& Video::operator=(Video&&) noexcept = default;
Video::~Video() = default;

/// What is wrong with a file; null when it can be played.
const char* Video::Open(Source source, int64_t size, int largestSide)
{
    auto opened = std::make_unique<Decoder>(std::move(source));
    if (!opened->FindStream())
        return "there is no video in it";
    if (std::max(opened->info.frame_width, opened->info.frame_height) > uint32_t(largestSide))
        return "its pictures are too large";
    if (!opened->ReadHeaders())
        return "its beginning is damaged";
    frameCount = opened->CountFrames(size);
    if (frameCount == 0)
        return "it holds no pictures";
    if (opened->info.pic_width == 0 || opened->info.pic_height == 0)
        return "its pictures are empty";
    width = int(opened->info.pic_width);
    height = int(opened->info.pic_height);
    decoder = std::move(opened);
    return nullptr;
}

Video::Video(Source source, int64_t size, int largestSide, std::string* error)
{
    const char* const fault = Open(std::move(source), size, largestSide);
    if (fault && error)
        *error = fault;
}

bool Video::DecodeFrame()
{
    ogg_packet packet;
    do
        if (!decoder || !decoder->NextPacket(packet))
            return false;
    while (th_packet_isheader(&packet) > 0);
    const int result = th_decode_packetin(decoder->context, &packet, nullptr);
    const bool decoded = result == 0 || result == TH_DUPFRAME;
    decoder->hasPicture |= decoded;
    return decoded;
}

void Video::Rewind()
{
    if (!decoder)
        return;
    decoder->pages.Seek(0);
    ogg_stream_reset(&decoder->stream);
}

// From brightness and two colour differences to red, green and blue

static uint16_t Pack(int red, int green, int blue, int grain)
{
    const auto limited = [](int value) { return uint32_t(std::clamp(value, 0, 255)); };
    return uint16_t(limited(red + grain) >> 3 << 11 | limited(green + grain / 2) >> 2 << 5 |
                    limited(blue + grain) >> 3);
}

void Video::CopyPicture(std::span<std::byte> pixels, int pitch) const
{
    th_ycbcr_buffer planes;
    if (!decoder || !decoder->hasPicture || th_decode_ycbcr_out(decoder->context, planes) != 0)
        return;
    const th_info& info = decoder->info;
    const int halfX = !(info.pixel_fmt & 1), halfY = !(info.pixel_fmt & 2); // of the differences
    // What 5 bits can't express is spread over neighbours, so that soft colours show no steps.
    constexpr int grain[4][4] = {{0, 4, 1, 5}, {6, 2, 7, 3}, {1, 5, 0, 4}, {7, 3, 6, 2}};

    std::vector<uint16_t> row(size_t(width), 0);
    for (int y = 0; y < height; ++y)
    {
        const int from = int(info.pic_y) + y;
        const auto* const bright = planes[0].data + from * planes[0].stride + info.pic_x;
        const auto* const blue = planes[1].data + (from >> halfY) * planes[1].stride;
        const auto* const red = planes[2].data + (from >> halfY) * planes[2].stride;
        for (int x = 0; x < width; ++x)
        {
            const int at = (int(info.pic_x) + x) >> halfX;
            const int c = 298 * (bright[x] - 16) + 128, d = blue[at] - 128, e = red[at] - 128;
            row[x] = Pack((c + 409 * e) >> 8, (c - 100 * d - 208 * e) >> 8, (c + 516 * d) >> 8,
                          grain[y & 3][x & 3]);
        }
        std::memcpy(pixels.data() + size_t(y) * pitch, row.data(), row.size() * 2);
    }
}
}
