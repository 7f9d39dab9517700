#pragma once
// Full-screen videos. One is open at a time; it plays at 25 pictures a second of the game's time.
//
//     InitVideoPlayer();                              // for each level that shows videos
//     OpenVideo("video|background.vid", true);
//     DecodeVideoFrame();                             // 60 times a second
//     DrawVideoFrame(corners, 0xFF808080);            // in the current projection

#include "render/Batch.h"

#include <string_view>

/// Makes room for a picture, which goes with the current heap scope.
void InitVideoPlayer();

/// Closes the one before. Nothing plays while "dx/videos" is off. A video that is missing, damaged or larger
/// than 1024 x 1024 is named in the log and plays nothing.
void OpenVideo(std::string_view path, bool loop);
void CloseVideo();
bool IsVideoOpen();

extern bool videoPaused;
void DecodeVideoFrame();

/// The corners from the top left clockwise. The colour is neutral at half brightness.
void DrawVideoFrame(const Vector3 (&corners)[4], uint32_t colour);

/// The light behind the menus is filmed this much brighter than it is shown: a video has few shades of dark blue.
constexpr float backgroundGain = 1.7f;

/// Seconds until the video ends; below 0 for as long as its last picture has been showing.
/// 0 without a video.
float UpdateVideoTimeOffset();
