#include "physics/bike/Curve.h"

void cBinCurve1D::Set(std::span<const float> samples, float newRangeEnd, float newScale)
{
    if (!samples.empty())
    {
        count = int(std::min(samples.size(), values.size()));
        std::copy_n(samples.begin(), count, values.begin());
    }
    rangeEnd = newRangeEnd;
    scale = newScale;
    binWidth = count > 1 ? rangeEnd / float(count - 1) : 0;
    inverseBinWidth = binWidth > 0 ? 1 / binWidth : 0;
}
