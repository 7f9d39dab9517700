#pragma once
// How finely each bike and rider of a view is drawn: fills `detailLists` (render/DetailLevels.h), whose `bike` is a place
// in Race::bikes.

struct Camera;

/// Once for each view, when its camera is applied.
void RankBikes(const Camera& camera);
