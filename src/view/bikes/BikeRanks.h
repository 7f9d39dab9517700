#pragma once
// How finely each bike and rider of a view is drawn: fills `detailLists` (render/DetailLevels.h), whose `bike` is a place
// in Race::bikes.

struct Camera;
class RaceBike;

/// Once for each view, when its camera is applied.
void RankBikes(const Camera& camera);
/// How much of a bike that view leaves out, up to 255: whoever rides through the lens of somebody else must not hide the road.
int GetLensFade(const RaceBike& bike);
