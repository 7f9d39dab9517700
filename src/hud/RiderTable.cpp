#include "hud/RiderTable.h"

#include "core/Format.h"
#include "gamedata/RaceSettings.h"
#include "hud/HudTexts.h"
#include "race/Race.h"
#include "ui/TimeFormats.h"

#include <climits>

using namespace look;

void DrawRiderTable(const std::vector<RiderRow>& rows)
{
    constexpr float placeAt = margin + 0.03f, nameAt = placeAt + 0.015f, timeAt = 0.46f;
    const float top = topBarBottom + 0.006f;
    const float pitch = (contentBottom - top - 0.005f) / float(std::max(rows.size(), size_t(20)));
    for (size_t i = 0; i < rows.size(); ++i)
    {
        const RiderRow& row = rows[i];
        const float y = top + (float(i) + 0.5f) * pitch;
        const Box2 plate{{margin - 0.012f, y - pitch / 2}, {riderTableEnd, y + pitch / 2}};
        if (row.isPlayer)
            DrawBar(plate, paper, LeftReachOut);
        else if (i % 2 == 0 && !row.name.empty())
            DrawRectangle(plate, Faded(steel, 0.07f));
        const Colour colour = row.isPlayer ? night : quiet;
        Print(row.place, {placeAt, y}, label, colour, Right);
        const float nameEnd = timeAt - (row.rating.empty() ? 0.11f : 0.15f);
        Print(row.name, {nameAt, y}, label, colour, Left, nameEnd - nameAt);
        Print(row.rating, {nameEnd + 0.045f, y}, label, row.isPlayer ? night : steel, Right);
        Print(row.time, {timeAt, y}, label, colour, Right);
        Print(row.best, {riderTableBest, y}, label,
              row.isPlayer     ? night
              : row.isQuickest ? paper
                               : steel,
              Right);
        if (row.isQuickest)
            DrawSign(SignWatch, {riderTableBest + 0.015f, y}, 0.018f, row.isPlayer ? night : paper);
    }
}

std::string LapText(uint32_t ticks)
{
    const bool isSet = ticks < uint32_t(INT_MAX);
    return FormatTimeFormat(isSet ? int(ticks) : -1, 2);
}

std::string DescribeLap(const RaceBike& bike)
{
    const int lap = std::clamp(bike.cursor.highestLap, 1, std::max(bike.laps, 1));
    return raceSettings.raceEnd == RaceEndCondition::LapCount
               ? FormatText("%(%d%d)s", lap, bike.laps, LookupText(textLapOf))
               : FormatText("%(%d)s", lap, LookupText(textLap));
}

bool HasPlace(const RaceBike& bike)
{
    return bike.TakesPart() && (PointsInRace(bike) < 0 || IsInTable(bike));
}

int CountPlaces(const Race& race)
{
    return int(std::ranges::count_if(race.bikes, [](const auto& bike) { return HasPlace(*bike); }));
}

bool IsPlayedHere(const RaceBike& bike)
{
    return bike.IsLocalPlayer() && bike.data.LocalPlayer() >= 0;
}
