// The tool that draws the game's pictures, by the colours in its textures and by what it says.

#include "RunTool.h"
#include "TestFolder.h"
#include "files/Backends.h"
#include "render/Image.h"
#include "render/TextureFiles.h"

class PictureTool : public TestFolder
{
protected:
    /// Makes a drawing and returns what the tool says, nothing when it is content.
    std::string Make(const std::string& name, const std::string& drawing) const
    {
        Write(name, std::string_view(drawing));
        return RunTool("pictures " + (base / name).string() + " " + base.string());
    }

    Image Read(const std::string& name) const
    {
        std::ifstream file(base / name, std::ios::binary);
        const std::string text{std::istreambuf_iterator<char>(file), {}};
        const auto bytes = std::as_bytes(std::span(text));
        Loader loader(std::make_unique<MemoryLoader>(std::vector<std::byte>(bytes.begin(), bytes.end())));
        TextureHeader header;
        Image image(TEX_RGBA32);
        if (!ReadTextureHeader(loader, header))
        {
            ADD_FAILURE() << name << " is no texture";
            return image;
        }
        image = Image(header.type);
        image.Create(header.width, header.height);
        const auto data = image.GetData();
        loader.Read(data.data(), data.size());
        image.DecodeAllBlocks();
        return image;
    }
};

TEST_F(PictureTool, PutsShapesAndColoursWhereTheyBelong)
{
    Write("look.css", ":root { --red: #f00; } /* a } in a comment */ .blue { fill: #00f }");
    const std::string start =
        "<?xml-stylesheet href='look.css'?><svg width='512' height='16'>"
        "<defs><linearGradient id='fade'><stop stop-color='#000'/><stop offset='1' "
        "stop-color='#fff'/></linearGradient>"
        "<clipPath id='left'><rect width='8' height='16'/></clipPath>"
        "<pattern id='bars' width='8' height='8' patternUnits='userSpaceOnUse'><rect width='4' "
        "height='8'/></pattern>"
        "<filter id='moved' color-interpolation-filters='sRGB'><feOffset dx='8'/></filter></defs>";
    constexpr Colour none{0, 0, 0, 0}, red{255, 0, 0, 255}, blue{0, 0, 255, 255}, black{0, 0, 0, 255};
    const struct
    {
        const char* shapes;
        int x, y;
        Colour colour;
    } cases[] = {
        {"<rect x='4' y='4' width='8' height='8' fill='var(--red)'/>", 4, 11, red},
        {"<rect x='4' y='4' width='8' height='8' fill='var(--red)'/>", 3, 11, none},
        {"<rect x='4' y='4' width='8' height='8' fill='#f00' fill-opacity='0.5'/>", 8, 8, {255, 0, 0, 128}},
        {"<rect x='4.5' y='4' width='8' height='8' fill='#f00'/>", 4, 8, {255, 0, 0, 128}},
        {"<circle cx='8' cy='8' r='8' class='blue'/>", 8, 1, blue},
        {"<circle cx='8' cy='8' r='8' class='blue'/>", 1, 1, none},
        {"<path fill='#f00' d='M0 8 a8 8 0 0 1 16 0 z'/>", 8, 1, red},
        {"<path fill='#f00' d='M0 8 a8 8 0 0 1 16 0 z'/>", 8, 9, none},
        {"<path fill='#f00' d='M0 0h16v16H0zM4 4h8v8h-8z' fill-rule='evenodd'/>", 8, 8, none},
        {"<path fill='#f00' d='M0 0h16v16H0zM4 4h8v8h-8z'/>", 8, 8, red},
        {"<path fill='none' stroke='#f00' stroke-width='4' d='M2 2H14V14'/>", 15, 0, red},
        {"<path fill='none' stroke='#f00' stroke-width='4' stroke-linejoin='bevel' d='M2 2H14V14'/>", 15, 0,
         none},
        {"<path fill='none' stroke='#f00' stroke-width='4' stroke-dasharray='4 4' d='M0 8H16'/>", 5, 8, none},
        {"<path fill='none' stroke='#f00' stroke-width='4' stroke-dasharray='4 4' d='M0 8H16'/>", 9, 8, red},
        {"<rect width='16' height='16' fill='url(#fade)'/>", 12, 3, {199, 199, 199, 255}},
        {"<rect width='16' height='16' fill='url(#bars)'/>", 9, 3, black},
        {"<rect width='16' height='16' fill='url(#bars)'/>", 13, 3, none},
        {"<rect width='16' height='16' clip-path='url(#left)'/>", 8, 3, none},
        {"<g filter='url(#moved)'><rect width='4' height='4'/></g>", 8, 3, black},
        {"<g style='--red: #00f'><rect width='16' height='16' fill='var(--red)'/></g>", 8, 8, blue},
        {"<g transform='translate(8 8) rotate(90)'><rect width='4' height='8'/></g>", 1, 9, black},
        {"<rect width='16' height='16' fill='#f00'/><rect width='16' height='16' fill='#0f0' opacity='0.5'/>",
         8,
         8,
         {128, 128, 0, 255}},
        {"<rect width='16' height='16' fill='#f00'/>"
         "<rect width='16' height='16' fill='#00f' style='mix-blend-mode: plus-lighter'/>",
         8,
         8,
         {255, 0, 255, 255}},
        {"<switch><rect systemLanguage='de' width='16' height='16'/><rect width='8' height='8'/></switch>", 9,
         9, none},
    };
    // Side by side in one drawing
    std::string drawing = start;
    int left = 0;
    for (const auto& c : cases)
    {
        drawing += "<g transform='translate(" + std::to_string(left) + " 0)'>" + c.shapes + "</g>\n";
        left += 16;
    }
    ASSERT_EQ(Make("a.svg", drawing + "</svg>"), "");
    const Image picture = Read("a.tex");
    left = 0;
    for (const auto& c : cases)
    {
        const Colour seen = picture.GetPixel(left + c.x, c.y);
        EXPECT_NEAR(seen.alpha, c.colour.alpha, 2) << c.shapes;
        if (c.colour.alpha)
        {
            for (const auto channel : {&Colour::red, &Colour::green, &Colour::blue})
                EXPECT_NEAR(seen.*channel, c.colour.*channel, 2) << c.shapes;
        }
        left += 16;
    }
}

TEST_F(PictureTool, TellsTheBuildWhatToWatch)
{
    Write("my games/look.css", ".red { fill: #f00 }");
    Write("my games/a.svg", "<?xml-stylesheet href='look.css'?><svg width='4' height='4'/>");
    const std::string folder = base.string() + "/my games", escaped = base.string() + "/my\\ games";
    ASSERT_EQ(RunTool("pictures '" + folder + "/a.svg' '" + folder + "' '" + folder + "/a.done'"), "");
    std::ifstream rule(base / "my games/a.done.needs");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(rule), {}),
              escaped + "/a.done: " + escaped + "/a.svg " + escaped + "/look.css\n");
}

TEST_F(PictureTool, MakesAFileForEachLanguageAndEachQuarter)
{
    ASSERT_EQ(Make("key_LANGUAGE.svg", "<svg width='4' height='4'><switch>"
                                       "<rect systemLanguage='de' width='4' height='4' fill='#f00'/><rect "
                                       "width='4' height='4' fill='#00f'/></switch></svg>"),
              "");
    EXPECT_GT(Read("key_german.tex").GetPixel(1, 1).red, 250);
    EXPECT_GT(Read("key_english.tex").GetPixel(1, 1).blue, 250);

    ASSERT_EQ(Make("card.title.svg", "<svg width='4' height='4'><rect width='4' height='4'/>"
                                     "<rect x='2' width='2' height='2' fill='#f00'/><rect y='2' width='2' "
                                     "height='2' fill='#00f'/></svg>"),
              "");
    EXPECT_LT(Read("card.title1").GetPixel(9, 9).red, 5);
    EXPECT_GT(Read("card.title2").GetPixel(9, 9).red, 250);
    EXPECT_GT(Read("card.title3").GetPixel(9, 9).blue, 250);
}

TEST_F(PictureTool, BrightPartsOfAReliefStandOut)
{
    ASSERT_EQ(Make("folds.normals.svg", "<svg width='32' height='32'><rect width='32' height='32'/>"
                                        "<rect x='8' y='8' width='16' height='16' fill='#fff'/></svg>"),
              "");
    const Image normals = Read("folds.tex");
    EXPECT_NEAR(normals.GetPixel(16, 16).blue, 255, 1) << "level";
    EXPECT_LT(normals.GetPixel(8, 16).red, 30) << "the left edge looks to the left";
    EXPECT_GT(normals.GetPixel(23, 16).red, 226);
    EXPECT_GT(normals.GetPixel(16, 8).green, 226) << "and the upper one up";
    EXPECT_LT(normals.GetPixel(16, 23).green, 30);
}

TEST_F(PictureTool, DressesRidersInTheirTeamsColours)
{
    Write("riders.lua",
          "riders = { ann = { team = 'north', number = 7 }, bob = { team = 'north', number = 12 } }");
    Write("leathers/half.svg",
          "<svg width='16' height='16'><rect width='16' height='16' fill='var(--first)'/>"
          "<rect width='8' height='16' fill='var(--third)'/></svg>");
    Write("helmets/round.svg",
          "<svg width='16' height='16'><rect width='16' height='16' fill='var(--first)'/></svg>");
    const std::string team = "riders riders.lua\nteam north half ff0000 00ff00 0000ff\n";
    ASSERT_EQ(Make("a.outfits", team + " ann round 213\n bob round 123\n"), "");
    EXPECT_GT(Read("textures/ann.tex").GetPixel(12, 8).red, 250);
    EXPECT_GT(Read("textures/ann.tex").GetPixel(4, 8).blue, 250);
    EXPECT_GT(Read("textures/ann_helmet.tex").GetPixel(8, 8).green, 250);
    EXPECT_GT(Read("textures/bob_helmet.tex").GetPixel(8, 8).red, 250);

    const std::pair<const char*, const char*> cases[] = {
        {" ann round 123\n", ": bob of \"north\" has no clothes"},
        {" eve round 123\n", ":3: \"north\" has no rider \"eve\""},
        {" ann round 124\n", ":3: expected the order of a helmet's colours, such as 123"},
        {"team south half f00 00ff00 0000ff\n", ":3: a colour has six digits, such as d3201f"},
    };
    for (const auto& [line, complaint] : cases)
        EXPECT_EQ(Make("a.outfits", team + line), (base / "a.outfits").string() + complaint + "\n") << line;
}

TEST_F(PictureTool, SaysWhereADrawingIsWrong)
{
    const struct
    {
        const char *drawing, *complaint;
    } cases[] = {
        {"<svg width='4' height='4'>\n<box/></svg>", ":2: <box> is not known here"},
        {"<svg width='4' height='4'>\n\n<rect widht='3'/></svg>", ":3: \"widht\" is not known here"},
        {"<svg width='4' height='4'>\n<rect fill='rde' width='2' height='2'/></svg>",
         ":2: \"rde\" is no colour; write #rrggbb or var(--NAME)"},
        {"<svg width='4' height='4'>\n<path d='M0 0 L 3'/></svg>", ":2: a number is missing in \"M0 0 L 3\""},
        {"<svg width='4' height='4'>\n<use href='#moon'/></svg>", ":2: nothing has the name \"#moon\""},
        {"<svg width='4' height='4'>\n<use id='a' href='#a'/></svg>", ":2: it contains itself"},
        {"<svg width='4' height='4'>\n<g>\n</svg>", ":3: this does not end <g> of line 2"},
        {"\n<svg width='5' height='4'/>", ":2: a texture's sides must be powers of two"},
        {"<svg width='4'/>", ":1: \"\" is no length"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Make("a.svg", c.drawing), (base / "a.svg").string() + c.complaint + "\n") << c.drawing;
}
