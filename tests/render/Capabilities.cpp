#include "TestFolder.h"

#include "core/Log.h"
#include "render/Capabilities.h"
#include "render/Device.h"
#include "render/DisplaySettings.h"

/// The card of the machine that runs the tests, with the identity of another one.
/// Settings are put back afterwards.
struct Capabilities : TestFolder
{
    Capabilities()
    {
        for (TweakVariable* tweak : AllTweakVariables())
            if (auto* number = dynamic_cast<IntTweakVariable*>(tweak))
                numbers.push_back({number, number->minimum, number->maximum, *number});
            else if (auto* choice = dynamic_cast<EnumTweakVariableWorker*>(tweak))
                choices.push_back({choice, choice->mask, choice->GetValueText()});
        adapter = platform::GraphicsAdapters().at(0);
        adapter.vendorId = 0x10DE;
        adapter.deviceId = 0x0322;
        adapter.subSystemId = 0;
        adapter.revision = 3;
        adapter.driverVersion = uint64_t(6) << 32 | 7000;
        adapter.maxAnisotropy = 16;
        log.clear();
        LogSink = [](const char* text) { log += text; };
    }
    ~Capabilities() override
    {
        LogSink = nullptr;
        for (const auto& [number, minimum, maximum, value] : numbers)
        {
            number->minimum = minimum;
            number->maximum = maximum;
            *number = value;
        }
        for (const auto& [choice, mask, value] : choices)
        {
            choice->mask = mask;
            choice->SetFromTexts(0, value.c_str(), value.c_str(), true);
        }
    }

    struct Number
    {
        IntTweakVariable* tweak;
        int minimum, maximum, value;
    };
    struct Choice
    {
        EnumTweakVariableWorker* tweak;
        uint32_t mask;
        std::string value;
    };
    std::vector<Number> numbers;
    std::vector<Choice> choices;
    platform::GraphicsAdapter adapter;
    static inline std::string log;
};

TEST_F(Capabilities, AStrongCardKeepsEverySwitch)
{
    ApplyDeviceLimits(adapter);
    EXPECT_EQ(log.find("\tNo "), log.npos) << log;
    EXPECT_EQ(log.find("Disabling"), log.npos) << log;
    EXPECT_EQ(dx.multitexture, 4);
    EXPECT_EQ(vmode.width, 640);
    EXPECT_EQ(vmode.height, 480);
}

TEST_F(Capabilities, WhatACardLacksStaysOff)
{
    struct Case
    {
        const char *section, *word, *line;
        BoolTweakVariable& setting;
    };
    const Case cases[] = {
        {"Caps2", "CANAUTOGENMIPMAP", "\tNo auto mipmap generation\n", detailBlurOn},
        {"DevCaps", "HWTRANSFORMANDLIGHT", "\tNo hardware t&l\n", dx.hardwareTnl},
        {"DevCaps", "PUREDEVICE", "\tNo pure device\n", dx.pureDevice},
        {"PrimitiveMiscCaps", "COLORWRITEENABLE", "\tNo color write enable\n", dx.colourWriteEnable},
        {"ShadeCaps", "ALPHAGOURAUDBLEND", "\tNo gouraud alpha\n", dx.gouraudAlpha},
        {"TextureCaps", "CUBEMAP", "\tNo cubemaps\n", dx.cubemap},
        {"TextureCaps", "NONPOW2CONDITIONAL", "\tNo non-pow2-conditional textures\n", dx.nonPow2Conditional},
        {"TextureOpCaps", "MODULATE2X", "\tNo modulate 2x mode\n", dx.modulate2x},
        {"StencilCaps", "INCRSAT", "\tNo stencil saturated increment\n", dx.stencilIncrsat},
        {"RasterCaps", "DITHER", "\tNo dithering\n", displayDither},
    };
    for (const Case& c : cases)
        adapter.Forget(c.section, c.word);
    ApplyDeviceLimits(adapter);
    for (const Case& c : cases)
    {
        EXPECT_NE(log.find(c.line), log.npos) << c.word;
        EXPECT_FALSE(c.setting) << c.word;
        c.setting.SetFromTexts(0, "1", "1", true);
        EXPECT_FALSE(c.setting) << c.word << " came back by a settings line";
    }
    EXPECT_EQ(dx.multitexture, 1);
}

TEST_F(Capabilities, OldShadersSwitchOffWhatNeedsNewOnes)
{
    adapter.pixelShader = {1, 0};
    ApplyDeviceLimits(adapter);
    EXPECT_FALSE(dx.pixelShader);
    EXPECT_FALSE(dx.vertexShader);
    EXPECT_FALSE(dx.ps20);
    EXPECT_FALSE(dx.nonPow2Conditional);
    EXPECT_TRUE(dx.fixedFunction);
}

TEST_F(Capabilities, FiltersFallBackToLinear)
{
    adapter.maxAnisotropy = 1;
    adapter.Forget("StencilCaps", "KEEP");
    ApplyDeviceLimits(adapter);
    EXPECT_EQ(textureSettings.minfilter, FilterLinear);
    EXPECT_EQ(textureSettings.magfilter, FilterLinear);
    EXPECT_EQ(textureSettings.anisotropy, 1);
    EXPECT_NE(log.find("\tNo stencil buffer\n"), log.npos);
    EXPECT_EQ(vmode.stencilBits, 0);
}

TEST_F(Capabilities, TheReportListsWhatTheCardCan)
{
    WriteCapabilityReport(0, adapter);
    WriteModeReport(adapter);
    for (const char* part :
         {"Device #0 capabilities:\n", "\tVendorId: 0x000010DE\n", "\n\tCaps2:\n\t\tCANAUTOGENMIPMAP\n",
          "\t\t640x480, 60hz, X8R8G8B8\n", "\tTextures for mode R5G6B5:\n\t\tDXT1\n",
          "\tRender targets for mode X8R8G8B8:\n"})
        EXPECT_NE(log.find(part), log.npos) << part << " is missing in\n" << log;
}

TEST_F(Capabilities, CardFilesApplyToTheirCards)
{
    struct Case
    {
        const char* header;
        bool applies;
    };
    const Case cases[] = {
        {"VendorId = 0x10de\nDeviceId = 0x0300-0x03ff\n-\n", true},
        {"VendorId = 0x10de\nDriverVersionLow = 5000, 6000\n-\n", false},
        {"VendorId = 0x10de\nDriverVersionLow = 5000, 7000\n-\n", true},
        {"DriverVersionHigh = 6\n-\n", false},               // names no card
        {"Revision = 1\nRevision = 3\n-\n", true},           // either one
        {"deviceid=802 # the same number\r\n-  \r\n", true}, //
        {"DeviceId = 01442\nVendorId = 4319\n-\n", false},   // octal, and another vendor
        {"Colour = red\nVendorId = 0x10de\n-\n", true},      // an unknown key only earns a line in the log
        {"VendorId = 0x10de\n", false},                      // no settings
        {"VendorId = 0x10de\n"
         "- dx/max_vmem = 7\n",
         false},
    };
    for (const Case& c : cases)
    {
        dx.maxVmem = 256;
        Write("pcdata/cards/a.cfg", std::string(c.header) + "dx/max_vmem = 64\n");
        ApplyCardDatabase(adapter);
        EXPECT_EQ(dx.maxVmem, c.applies ? 64 : 256) << c.header;
    }
    EXPECT_NE(log.find("\t\tUnknown driver identifier 'Colour'\n"), log.npos);

    // Later names win, and a file that can't be read counts as empty.
    Write("pcdata/cards/a.cfg", "VendorId = 0x10de\n-\ndx/max_vmem = 64\n");
    Write("pcdata/cards/b.cfg", "VendorId = 0x10de\n-\ndx/max_vmem = 32\n");
    ApplyCardDatabase(adapter);
    EXPECT_EQ(dx.maxVmem, 32);
    EXPECT_EQ(readErrors, 0);
}

TEST_F(Capabilities, TextureFormatsMoveDownTheirList)
{
    using enum platform::PixelFormat;
    std::erase(adapter.textureFormats, A4R4G4B4);
    textureSettings.yuv = TEX_YUY2; // the devices of other tests have changed it
    ComputeTextureBudget(adapter);
    EXPECT_EQ(textureSettings.alpha, TEX_RGBA32);
    EXPECT_EQ(textureSettings.rgba4444, TEX_RGBA32);
    EXPECT_EQ(textureSettings.rgb24, TEX_RGB32);
    EXPECT_EQ(textureSettings.pal, TEX_RGBA32);
    EXPECT_EQ(textureSettings.yuv, TEX_RGB16);
    EXPECT_EQ(textureSettings.dxt1, TEX_DXT1);
    EXPECT_NE(log.find("Changing TEX_ALPHA load format from TEX_RGBA4444 to TEX_RGBA32\n"), log.npos) << log;
    EXPECT_NE(log.find("Changing TEX_YUY2 load format from TEX_YUY2 to TEX_RGB16\n"), log.npos);
    EXPECT_EQ(textureSettings.downsize, 0);
}

TEST_F(Capabilities, SmallMemoryShrinksTextures)
{
    using enum platform::PixelFormat;
    adapter.textureFormats = {R5G6B5, A8R8G8B8};
    adapter.textureMemory = 8;
    ComputeTextureBudget(adapter);
    EXPECT_EQ(textureSettings.downsize, 3) << "4 MB are left without compressed textures";
    EXPECT_NE(log.find("Textures will be scaled to 1/8 size\n"), log.npos);

    textureSettings.shrink = 4;
    ComputeTextureBudget(adapter);
    EXPECT_EQ(textureSettings.downsize, 0);
}
