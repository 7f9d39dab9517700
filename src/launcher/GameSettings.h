#pragma once
// The settings that the dialogs change, and which of them a graphics adapter allows.

#include "launcher/Adapters.h"

class SettingsList;

/// A setting, and what the player last asked for: the choice survives an adapter that can't do it.
struct Wish
{
    int value = 0;  ///< what is in force, shown and stored
    int chosen = 0; ///< what was asked for

    Wish& operator=(int both)
    {
        value = chosen = both;
        return *this;
    }
    operator int() const { return value; }
    /// Grants the wish if it is possible, or else sets 0.
    void Allow(bool possible) { value = possible ? chosen : 0; }
};

constexpr int BandwidthCount = 5; ///< kinds of networks

class LauncherSettings
{
public:
    /// There must be an adapter; the list must outlive the settings.
    LauncherSettings(const std::vector<AdapterInfo>& adapters, float processorMhz)
        : adapters(&adapters), processorMhz(processorMhz)
    {
    }

    void SetVideoDefaults();
    void SetDefaults();
    /// Sets everything that costs time to a level from 0 to 100.
    void ApplyGraphicsDetail(int level);
    /// The level that suits the adapter.
    int DefaultDetail() const;
    /// Comes as close to the wishes as the adapter allows, and switches off what it can't do.
    void ValidateVideoMode();

    static bool WereStored(const SettingsList& list);
    /// What the list lacks gets its default; with a card and before anything was stored, what the game does by itself.
    void LoadFromSettings(const SettingsList& list);
    void StoreToSettings(SettingsList& list) const;

    const AdapterInfo& Adapter() const { return (*adapters)[size_t(adapter.value)]; }
    const std::vector<AdapterInfo>& Adapters() const { return *adapters; }
    Resolution ChosenResolution() const { return {width, height}; }
    const AdapterInfo::Mode& Mode() const { return Adapter().resolutions.at(ChosenResolution()); }
    PixelFormat ColourFormat() const;
    PixelFormat DepthFormat() const;
    const AdapterInfo::Colours& Colours() const { return Adapter().colourFormats.at(ColourFormat()); }

    // What the adapter and the other settings allow

    bool CanShowSpecialEffects() const;
    bool CanUseVertexShaders() const;
    bool CanChooseRetraceSync() const { return Adapter().intervalOne && Adapter().immediate; }
    bool CanFilterAnisotropic() const { return Adapter().anisotropicMin || Adapter().anisotropicMag; }
    bool CanReflectWetRoads() const { return pixelShaders || stencilBits; }
    bool CanBlurRoad(int layers) const { return Adapter().automaticLevels && layers > 2; }
    bool CanBloom() const;

    Wish adapter, width, height;
    Wish detail;      ///< 0 to 100
    Wish bikes;       ///< 8 to 20
    Wish bandwidth;   ///< from a modem to a local network, 0 to 4
    Wish refreshRate; ///< in Hz; 0 is the usual one
    Wish colourBits, alphaBits, depthBits, stencilBits;
    Wish multisamples; ///< 0, a number of samples, EffectsMultisamples, or that and a level of quality
    Wish hardwareTnl, vertexShaders, pixelShaders, retraceSync, tripleBuffer;
    Wish textureShrink; ///< -3 to 3
    Wish textureLayers; ///< 1 to 4
    Wish sharpness;     ///< -2 to 2
    Wish trilinear, anisotropic;
    Wish sun, wetReflections, waterTrails, roadBlur, videos, droplets;
    Wish drawDistance, environmentDetail, bikeDetail, riderDetail,
        shadowDetail; ///< 0 to 100, as the next two
    Wish particles, skidMarks;
    Wish water, bloom;

private:
    /// Switches off what costs time and isn't possible.
    void ApplyCapabilityLimits();

    const std::vector<AdapterInfo>* adapters;
    float processorMhz;
};
