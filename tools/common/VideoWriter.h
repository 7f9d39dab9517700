#pragma once
// The writer of videos (platform/Video.h).

#include "render/Image.h"

#include <cstddef>
#include <memory>
#include <vector>

class VideoWriter
{
public:
    /// `quality` runs from 0 to 63.
    VideoWriter(int width, int height, int quality = 48);
    ~VideoWriter();

    /// The next picture, of the video's size; each is seen for a 25th of a second.
    void Add(const Image& picture);
    /// The file.
    std::vector<std::byte> Finish();

private:
    struct Encoder;
    void Encode(bool last);

    std::unique_ptr<Encoder> encoder;
    bool pending = false; ///< a picture waits for the next one: the last one must be marked
};
