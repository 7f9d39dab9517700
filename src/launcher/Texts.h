#pragma once
// All texts of the launcher, in its own tables: it runs without the game's data.

#include <string>

class SettingsList;

/// A text by its place in the tables.
enum class Text : int
{
    PlayGame,
    ConfigureGame,
    ConfigureControllers,
    Quit,
    Caption,
    CannotStart,
    NoGraphics,
    NoDrivers,
    ResetDefaults,
    Adapter,
    Resolution,
    RefreshRate,
    Antialiasing,
    ColourDepth,
    ZDepth,
    HardwareTnl,
    VertexShaders,
    PixelShaders,
    RetraceSync,
    TripleBuffer,
    Default,
    Bit,
    None,
    GraphicsDetail,
    TextureResolution,
    TextureLayers,
    Sharpness,
    Trilinear,
    Anisotropic,
    DrawDistance,
    EnvironmentDetail,
    BikeDetail,
    RiderDetail,
    ShadowDetail,
    Fastest,
    Average,
    Prettiest,
    Particles,
    SkidMarks,
    Sun,
    WetReflections,
    WaterTrails,
    Droplets,
    SpecialEffects,
    SetLanguage,
    Accelerate,
    Brake,
    AccelerateAndBrake,
    Steering,
    SteerLeft,
    SteerRight,
    RiderLean,
    LeanForwards,
    LeanBackwards,
    FrontBrake,
    RearBrake,
    ShiftUp,
    ShiftDown,
    ChangeView,
    GlanceBackwards,
    GameSettings,
    Bikes,
    NetworkType,
    Modem,
    SingleIsdn,
    DualIsdn,
    Cable,
    Lan,
    LanAgain,
    Player,
    DangerousKeys,
    FewColours,
    VideoMemory,
    Warning,
    AdvancedVideo,
    AdvancedDetail,
    Videos,
    RoadBlur,
    QualityLevel,
    SkipSong,
    Pause,
    PublisherPage,
    Water,
    Bloom,
    Ok,
    Cancel,
    NotSaved,
    Nobody,
    Controllers,
    Keyboard,
    Mouse,
    PressControl,
    HowToBind,
    GiveFirst,
    NoDisplay,
    Count
};

constexpr int LanguageCount = 5; ///< that a player can choose; more can be set in the file

/// Takes the language of the settings, or else the user's, and returns its number.
int SelectLanguage(const SettingsList& settings);
void SelectEnglish();
/// In the selected language.
const char* LauncherText(Text text);
/// Of the selected language, in tables that have one for each: English, German, Spanish, French, Italian, Japanese.
int LanguageColumn();

/// The names in the list of languages, and the language's number after each.
extern const char* const languageNames[LanguageCount];
extern const int languageNumbers[LanguageCount];

/// "Player 1" for player 0.
std::string PlayerName(int player);
