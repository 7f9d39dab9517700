#include "render/VideoPlayer.h"

#include "core/Heap.h"
#include "core/Log.h"
#include "files/Channels.h"
#include "platform/Video.h"
#include "render/TextureStages.h"
#include "render/VideoTextures.h"

#include <algorithm>

constexpr int largestSide = 1024;
constexpr float frameTime = 0.04f, stepTime = 1.0f / 60; ///< seconds

bool videoPaused = false;

/// The texture that the pictures are decoded into.
struct FrameHolder
{
    ~FrameHolder();
    void Clear()
    {
        std::fill(set.frame.begin(), set.frame.end(), std::byte(0));
        set.textures[0]->surface.Write(set.frame);
    }
    void Take(const platform::Video& video)
    {
        constexpr int pixel = 2, pitch = largestSide * pixel;
        video.CopyPicture(set.frame, pitch);
        // An enlarged picture is looked up a little beyond its edges.
        const int width = video.Width(), height = video.Height();
        if (width < largestSide)
            for (int y = 0; y < height; ++y)
                std::copy_n(&set.frame[y * pitch + (width - 1) * pixel], pixel,
                            &set.frame[y * pitch + width * pixel]);
        if (height < largestSide)
            std::copy_n(&set.frame[(height - 1) * pitch], pitch, &set.frame[height * pitch]);
        set.textures[0]->surface.Write(set.frame);
    }

    VideoTextureSet set = CreateVideoTextures(largestSide, largestSide, TEX_RGB16, false);
};
static FrameHolder* holder = nullptr;
FrameHolder::~FrameHolder()
{
    if (holder == this)
        holder = nullptr;
}

struct OpenedVideo
{
    bool IsOver() const { return !loops && frame == video.FrameCount(); }

    platform::Video video;
    bool loops = false;
    float timeLeft = 0; ///< of the whole, less the time for which the last picture has been showing
    int frame = 0;      ///< the next one
    int step = 0;       ///< of six, in which two or three pictures are due
    bool isDue = false;
};
static std::unique_ptr<OpenedVideo> playing;

void InitVideoPlayer()
{
    videoPaused = false;
    holder = NewInScope<FrameHolder>();
    if (holder)
        holder->Clear();
}

/// A missing video is no reason to stop: "video|a.vid" becomes "video(noassert)|a.vid".
static std::string WithoutAssert(std::string_view path)
{
    const size_t bar = path.find('|');
    if (bar == std::string_view::npos)
        return "(noassert)|" + std::string(path);
    return std::string(path.substr(0, bar)) + "(noassert)" + std::string(path.substr(bar));
}

static platform::Video OpenFile(std::string_view path)
{
    const auto file = std::make_shared<Loader>(WithoutAssert(path));
    const int64_t size = file->BytesLeft();
    const auto read = [file, size](int64_t position, std::span<std::byte> bytes)
    {
        const int64_t count = std::clamp<int64_t>(size - position, 0, int64_t(bytes.size()));
        if (count == 0)
            return size_t(0);
        file->Seek(int(position));
        return file->Read(bytes.data(), size_t(count));
    };
    std::string error;
    platform::Video video(read, size, largestSide, &error);
    if (!video)
        LogPrintf("Can't play \"%s\": %s\n", std::string(path), file->IsOpen() ? error : "it isn't there");
    return video;
}

void OpenVideo(std::string_view path, bool loop)
{
    CloseVideo();
    if (!dx.videos)
        return;
    platform::Video video = OpenFile(path);
    if (!video)
        return;
    if (holder)
        holder->Clear();
    const float length = float(video.FrameCount()) * frameTime;
    playing = std::make_unique<OpenedVideo>(std::move(video), loop, length);
}

void CloseVideo()
{
    playing.reset();
}

bool IsVideoOpen()
{
    return playing != nullptr;
}

void DecodeVideoFrame()
{
    if (!playing)
        return;
    if (playing->IsOver())
    {
        playing->timeLeft -= stepTime;
        return;
    }
    if (videoPaused)
        return;
    // 25 pictures in 60 steps: one in every other step, leaving out every sixth.
    playing->step = (playing->step + 1) % 6;
    if (playing->step == 0)
        return;
    playing->isDue = !playing->isDue;
    if (playing->isDue)
        return;

    if (playing->video.DecodeFrame() && holder)
        holder->Take(playing->video);
    ++playing->frame;
    if (playing->loops && playing->frame == playing->video.FrameCount())
    {
        playing->video.Rewind();
        playing->frame = 0;
    }
}

void DrawVideoFrame(const Vector3 (&corners)[4], uint32_t colour)
{
    if (!playing || !holder)
        return;
    FlushBatch();
    BindSingleTexture(holder->set.textures[0].get());
    constexpr float half = 0.5f / largestSide;
    const float right = float(playing->video.Width()) / largestSide + half;
    const float bottom = float(playing->video.Height()) / largestSide + half;
    AddBatchQuad24({{corners[0], colour, {{half, half}}},
                    {corners[1], colour, {{right, half}}},
                    {corners[2], colour, {{right, bottom}}},
                    {corners[3], colour, {{half, bottom}}}});
    FlushBatch();
}

float UpdateVideoTimeOffset()
{
    return playing ? playing->timeLeft - float(playing->frame) * frameTime : 0;
}
