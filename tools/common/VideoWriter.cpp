#include "common/VideoWriter.h"

#include <theora/theoraenc.h>

#include <algorithm>
#include <stdexcept>

/// Brightness in full size and two colour differences in half of it.
struct Planes
{
    Planes(int width, int height) : width((width + 15) & ~15), height((height + 15) & ~15)
    {
        bright.resize(size_t(this->width * this->height));
        blue.resize(bright.size() / 4);
        red.resize(bright.size() / 4);
    }

    void Fill(const Image& picture)
    {
        std::vector<int> blueSums(blue.size()), redSums(red.size());
        std::vector<Colour> row(size_t(picture.Width()));
        for (int y = 0; y < height; ++y)
        {
            picture.ReadRow(0, std::min(y, picture.Height() - 1), row);
            for (int x = 0; x < width; ++x)
            {
                const Colour& c = row[std::min(x, picture.Width() - 1)];
                const size_t half = size_t(y / 2 * (width / 2) + x / 2);
                bright[size_t(y * width + x)] =
                    uint8_t((66 * c.red + 129 * c.green + 25 * c.blue + 128) / 256 + 16);
                blueSums[half] += -38 * c.red - 74 * c.green + 112 * c.blue;
                redSums[half] += 112 * c.red - 94 * c.green - 18 * c.blue;
            }
        }
        const auto mean = [](int sum) { return uint8_t(((sum + 512) >> 10) + 128); };
        std::transform(blueSums.begin(), blueSums.end(), blue.begin(), mean);
        std::transform(redSums.begin(), redSums.end(), red.begin(), mean);
    }

    const int width, height;
    std::vector<uint8_t> bright, blue, red;
};

struct VideoWriter::Encoder
{
    Encoder(int width, int height, int quality) : planes(width, height)
    {
        th_info_init(&info);
        info.frame_width = uint32_t(planes.width);
        info.frame_height = uint32_t(planes.height);
        info.pic_width = uint32_t(width);
        info.pic_height = uint32_t(height);
        info.fps_numerator = 25;
        info.fps_denominator = 1;
        info.quality = quality;
        context = th_encode_alloc(&info);
        if (!context)
            throw std::invalid_argument("no video can have this size");
        ogg_stream_init(&stream, 1);
        th_comment comment;
        th_comment_init(&comment);
        ogg_packet packet;
        while (th_encode_flushheader(context, &comment, &packet) > 0)
        {
            ogg_stream_packetin(&stream, &packet);
            if (packet.b_o_s)
                WritePages(ogg_stream_flush); // the first header has a page to itself
        }
        th_comment_clear(&comment);
        WritePages(ogg_stream_flush);
    }
    ~Encoder()
    {
        th_encode_free(context);
        th_info_clear(&info);
        ogg_stream_clear(&stream);
    }

    void WritePages(int (*take)(ogg_stream_state*, ogg_page*))
    {
        ogg_page page;
        while (take(&stream, &page))
        {
            const auto* const header = reinterpret_cast<const std::byte*>(page.header);
            const auto* const body = reinterpret_cast<const std::byte*>(page.body);
            file.insert(file.end(), header, header + page.header_len);
            file.insert(file.end(), body, body + page.body_len);
        }
    }

    Planes planes;
    th_info info;
    th_enc_ctx* context = nullptr;
    ogg_stream_state stream;
    std::vector<std::byte> file;
};

VideoWriter::VideoWriter(int width, int height, int quality)
    : encoder(std::make_unique<Encoder>(width, height, quality))
{
}
VideoWriter::~VideoWriter() = default;

void VideoWriter::Add(const Image& picture)
{
    if (pending)
        Encode(false);
    encoder->planes.Fill(picture);
    pending = true;
}

void VideoWriter::Encode(bool last)
{
    Planes& planes = encoder->planes;
    th_ycbcr_buffer buffer = {{planes.width, planes.height, planes.width, planes.bright.data()},
                              {planes.width / 2, planes.height / 2, planes.width / 2, planes.blue.data()},
                              {planes.width / 2, planes.height / 2, planes.width / 2, planes.red.data()}};
    th_encode_ycbcr_in(encoder->context, buffer);
    ogg_packet packet;
    while (th_encode_packetout(encoder->context, last, &packet) > 0)
        ogg_stream_packetin(&encoder->stream, &packet);
    encoder->WritePages(ogg_stream_pageout);
}

std::vector<std::byte> VideoWriter::Finish()
{
    if (pending)
        Encode(true);
    pending = false;
    encoder->WritePages(ogg_stream_flush);
    return std::move(encoder->file);
}
