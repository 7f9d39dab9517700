#include "readers/Readers.h"

#include "common/VideoWriter.h"
#include "files/Channels.h"
#include "platform/Video.h"

#include <algorithm>

static std::vector<std::byte> MakeVideo()
{
    VideoWriter writer(40, 24);
    Image picture(TEX_RGBA32);
    picture.Create(40, 24);
    for (int frame = 0; frame < 5; ++frame)
    {
        for (int i = 0; i < 40 * 24; ++i)
            picture.SetPixel(i % 40, i / 40, {uint8_t(i * 7), uint8_t(frame * 50), uint8_t(i / 4)});
        writer.Add(picture);
    }
    return writer.Finish();
}

static bool PlayVideo(const std::string& path)
{
    const std::vector<std::byte> file = ReadWholeFile(path);
    platform::Video video(
        [&](int64_t position, std::span<std::byte> bytes)
        {
            const size_t count = std::min(bytes.size(), file.size() - size_t(position));
            std::copy_n(file.begin() + position, count, bytes.begin());
            return count;
        },
        int64_t(file.size()), 64);
    std::vector<std::byte> pixels(size_t(video.Width() * video.Height()) * 2);
    int decoded = 0;
    for (int i = 0; i < std::min(video.FrameCount(), 10); ++i)
    {
        decoded += video.DecodeFrame();
        video.CopyPicture(pixels, video.Width() * 2);
    }
    return decoded == 5;
}
static RegisterReader video{{"film.vid", MakeVideo, PlayVideo}};
