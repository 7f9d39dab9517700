#include "sound/EngineTypes.h"

#include "core/Format.h"
#include "core/Log.h"
#include "files/DataFiles.h"
#include "gamedata/NameList.h"

#include <algorithm>
#include <memory>
#include <utility>

static constexpr const char* partNames[] = {"idle", "acc", "dec", "high", "top"};
static_assert(std::size(partNames) == enginePartCount);

/// What an engine gets where no file says otherwise: a part's curves, at 8 places from standstill to the highest revs.
static constexpr float UsualVolume(EnginePart part, float revs)
{
    if (part == IdlePart)
        return (1 - (revs - 0.25f) * 5) * 0.1f + 0.15f;
    return part == AccPart || part == DecPart ? (revs - 0.33f) * 2 : (revs - 0.825f) * 20;
}
static constexpr float UsualPitch(EnginePart, float revs)
{
    return revs * revs * revs * 3.75f + 0.25f;
}
static FloatTweakList<8> MakeCurve(const char* key, EnginePart part, float (*usual)(EnginePart, float),
                                   float most)
{
    const auto at = [&](int i) { return std::clamp(usual(part, float(i) / 7), 0.0f, most); };
    return {key, 0, most, {at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7)}};
}

/// `make(i)` for each entry of an array of variables, which can't be copied.
template <class T, size_t Count, class Make>
static std::array<T, Count> MakeEach(Make make)
{
    return [&]<size_t... I>(std::index_sequence<I...>)
    {
        return std::array<T, Count>{make(int(I))...};
    }
    (std::make_index_sequence<Count>());
}

EngineSound::EngineSound(const std::string& name)
    : SettingsBlock("sound/engine/" + name),
      sampleNumbers(MakeEach<IntTweakVariable, enginePartCount>(
          [&](int i)
          { return IntTweakVariable(Key(FormatText("basic/engine_%s_sample", partNames[i])), 0, 0, 13); })),
      partVolumes(MakeEach<FloatTweakVariable, enginePartCount>(
          [&](int i)
          {
              return FloatTweakVariable(Key(FormatText("basic/%s_engine_vol_multiplier", partNames[i])), 0.0f,
                                        0.0f, 5.0f);
          })),
      computerVolume(TweakKey("sound/bike/aibodge", name + "_volume"), 1.0f, 0.0f, 4.0f),
      parts(MakeEach<EnginePartMix, enginePartCount>(
          [&](int i)
          {
              const auto key = [&](const char* what)
              { return Key(FormatText("4sample/%s_%s", what, partNames[i])); };
              return EnginePartMix{MakeCurve(key("volume"), EnginePart(i), UsualVolume, 1),
                                   MakeCurve(key("pitch"), EnginePart(i), UsualPitch, 5),
                                   {key("flutter/pitch_speed"), 0.0f, 0.0f, 0.5f},
                                   {key("flutter/pitch_magnitude"), 0.0f, 0.0f, 0.5f},
                                   {key("flutter/volume_speed"), 0.0f, 0.0f, 0.5f},
                                   {key("flutter/volume_magnitude"), 0.0f, 0.0f, 0.5f}};
          })),
      gearVolumes(MakeEach<FloatTweakVariable, 10>(
          [&](int i) {
              return FloatTweakVariable(Key(FormatText("4sample/gearmods/volume_%d", i)), 1.0f, 0.0f, 2.5f);
          })),
      gearPitches(MakeEach<FloatTweakVariable, 10>(
          [&](int i)
          {
              constexpr float usual[] = {1, 1, 0.97f, 0.9f, 0.85f, 0.8f, 0.72f, 0.6f, 0.5f, 0.4f};
              return FloatTweakVariable(Key(FormatText("4sample/gearmods/pitch_%d", i)), usual[i], 0.0f,
                                        5.0f);
          }))
{
}

const EngineSound& LoadEngineSound(const BikeModelData& model)
{
    static std::array<std::unique_ptr<EngineSound>, NameList::capacity> sounds;
    std::unique_ptr<EngineSound>& sound = sounds[size_t(model.engine) % sounds.size()];
    if (!sound)
    {
        const char* const name = engineTypes[int(model.engine)];
        sound = std::make_unique<EngineSound>(name);
        const std::string path = FormatText("%s%s.engine", model.Class().folder, name);
        if (!LoadTweakFile("(noassert)|" + path))
            LogPrintf("An engine is silent without %s\n", path);
    }
    return *sound;
}
