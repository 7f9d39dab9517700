#pragma once
// How finely each bike and rider of a view is drawn: fills `detailLists` (render/DetailLevels.h), whose `bike` is a
// place in Race::bikes.

struct Camera;
class RaceBike;

/// Once for each view, when its camera is applied.
void RankBikes(const Camera& camera);
/// How far a bike is faded out in that view, up to 255: whoever rides right past its lens must not hide the road.
int GetLensFade(const RaceBike& bike);
