#pragma once
// Curves through evenly spaced samples, by which bikes turn a speed into a torque, a lean or a brake force.

#include <algorithm>
#include <array>
#include <span>

class cBinCurve1D
{
public:
    static constexpr int maxSamples = 30;

    /// Spreads the samples over [0, rangeEnd]; every value is multiplied by `scale`. Without samples the
    /// curve keeps those it has.
    void Set(std::span<const float> samples, float rangeEnd, float scale);

    /// Holds the first and the last value beyond the range. A single sample is returned unscaled; a curve
    /// without samples gives 0.
    float Evaluate(float x) const
    {
        if (count <= 1)
            return values[0];
        const int i = int(std::max(0.0f, std::min(float(count - 2), x * inverseBinWidth)));
        const float f = std::max(0.0f, std::min(binWidth, x - float(i) * binWidth)) * inverseBinWidth;
        return ((1 - f) * values[i] + f * values[i + 1]) * scale;
    }

    int Count() const { return count; }
    float RangeEnd() const { return rangeEnd; }
    std::span<const float> Values() const { return {values.data(), size_t(count)}; }

private:
    int count = 0;
    float binWidth = 0, inverseBinWidth = 0;
    float rangeEnd = 0;
    float scale = 1;
    std::array<float, maxSamples> values{};
};

/// A curve whose range begins elsewhere than at 0.
class OffsetCurve
{
public:
    void Set(std::span<const float> samples, float minimum, float maximum, float scale)
    {
        start = minimum;
        curve.Set(samples, maximum - minimum, scale);
    }
    float Evaluate(float x) const { return curve.Evaluate(x - start); }

private:
    float start = 0;
    cBinCurve1D curve;
};
