#pragma once
// How well computer riders do when nobody rides against them, from the "ailist" script.

#include <vector>

struct AiListEntry
{
    int rider = 0; ///< number of the built-in rider
    int lap = 0;   ///< in ticks
    int finish = 0;
};

/// The riders of a championship on a track, fastest first: at most 20.
std::vector<AiListEntry> LoadAiList(int track, int championship);
