// Every kind of page, operated through the real event queue: with the keyboard alone, with a pad, and with two players
// who want different things.

#include "Hands.h"
#include "UiPictureTest.h"

#include "core/Format.h"
#include "core/Heap.h"
#include "core/Language.h"
#include "core/SettingsLines.h"
#include "core/Texts.h"
#include "files/DataFiles.h"
#include "gamedata/Profiles.h"
#include "gamedata/SessionOptions.h"
#include "input/HardwareDevice.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "platform/Keys.h"
#include "ui/MenuScreen.h"
#include "ui/MenuValues.h"
#include "ui/TextPages.h"

class PagesTest : public UiPictureTest, public testing::WithParamInterface<Hand>, protected Hands
{
protected:
    PagesTest()
    {
        BeginHeapScope(GetGlobalHeap());
        InitScreens();
        GetPlayerProfile(0).signedIn = GetPlayerProfile(1).signedIn = true;
    }
    ~PagesTest() override
    {
        EndHeapScope(GetGlobalHeap());
        GetPlayerProfile(0).signedIn = GetPlayerProfile(1).signedIn = false;
    }

    static void Type(const char* text)
    {
        SDL_Delay(210); // what follows a page at once was meant for the one before
        for (; *text; ++text)
        {
            SDL_Event event{};
            event.type = SDL_TEXTINPUT;
            event.text.text[0] = *text;
            SDL_PushEvent(&event);
            Step();
        }
    }

    void Press(std::initializer_list<Button> pressed) { Hands::Press(GetParam(), pressed); }
};

TEST_P(PagesTest, MenusAndValues)
{
    int laps = 5, weather = 0, tried = -1;
    IntValue lapsValue("Laps", laps, 1, 7);
    EnumValue weatherValue("Weather", weather, {"Sunny", {"Cloudy", false}, "Rainy"});
    lapsValue.changed = [&](int value) { tried = value; };
    int row = -1;
    GoToScreen(
        std::make_shared<MenuScreen>("Race", std::vector<MenuItem>{{"Start"},
                                                                   {.text = "Closed", .disabled = true},
                                                                   {.value = &lapsValue},
                                                                   {.value = &weatherValue}}),
        [&](int result) { row = result; });
    Press({Down, A, Right, Right, Right}); // over the closed row, and up to the limit
    EXPECT_EQ(laps, 7) << "the game follows at once";
    EXPECT_EQ(tried, 7);
    EXPECT_EQ(lapsValue.RowText(), "Laps: 5") << "the row keeps what it had";
    Press({B});
    EXPECT_EQ(laps, 5);
    EXPECT_EQ(tried, 7) << "going back tries nothing: a pad would shake once more";
    Press({A, Left});
    Send(GetParam(), A, true);
    Step();
    EXPECT_EQ(laps, 4);
    EXPECT_EQ(lapsValue.RowText(), "Laps: 4") << "while the popup fades out, too";
    Send(GetParam(), A, false);
    Step(20);

    Press({Down, A, Right, A}); // a locked choice is no choice
    EXPECT_EQ(weather, 0);
    Press({Right, A});
    EXPECT_EQ(weather, 2);
    Press({Up, Up, A});
    EXPECT_EQ(row, 0);
    Press({B});
    EXPECT_EQ(row, Screen::Back);
}

TEST_P(PagesTest, TwoPlayersWantDifferentThings)
{
    const auto menu = std::make_shared<MenuScreen>("", std::vector<MenuItem>{{"a"}, {"b"}, {"c"}});
    std::vector<int> results;
    const auto note = [&](int result) { results.push_back(result); };
    menu->Select(1);
    GoToScreen(menu, note);
    const auto pressBoth = [&](Button keyboard, Button pad)
    {
        Step(25);
        for (const bool down : {true, false})
        {
            Send(Hand::Keyboard, keyboard, down);
            Send(Hand::Pad, pad, down);
            Step();
        }
    };
    pressBoth(Up, Down); // the first player goes first, and nobody is heard twice
    EXPECT_EQ(menu->selection, 0);
    pressBoth(A, B);
    EXPECT_EQ(results, std::vector<int>{0});

    // Whoever has asked for a question answers it.
    results.clear();
    ShowAlert("?", {"no", "yes"}, note, {.pad = GetParam() == Hand::Keyboard ? 0 : 1});
    GetParam() == Hand::Keyboard ? pressBoth(Right, A) : pressBoth(A, Right);
    EXPECT_TRUE(results.empty());
    Press({A});
    EXPECT_EQ(results, std::vector<int>{1});

    // The same goes for what is opened on a player's own page.
    int laps = 5;
    IntValue value("Laps", laps, 1, 7);
    GoToScreen(std::make_shared<MenuScreen>("", std::vector<MenuItem>{{.value = &value}}), {},
               GetParam() == Hand::Keyboard ? 0 : 1);
    Press({A});
    Hands::Press(GetParam() == Hand::Keyboard ? Hand::Pad : Hand::Keyboard, {Right});
    EXPECT_EQ(laps, 5);
    Press({Right});
    EXPECT_EQ(laps, 6);
}

TEST_P(PagesTest, HintsShowTheDeviceOfWhoeverIsAsked)
{
    const bool asksKeyboard = GetParam() == Hand::Keyboard;
    for (const bool signedIn : {true, false})
    {
        GetPlayerProfile(0).signedIn = GetPlayerProfile(1).signedIn = signedIn;
        ShowAlert("?", {"no", "yes"}, {}, {.pad = asksKeyboard ? 0 : 1});
        Hands::Press(asksKeyboard ? Hand::Pad : Hand::Keyboard, {Right});
        EXPECT_EQ(lastUsedDevice, asksKeyboard ? platform::DeviceKind::Keyboard : platform::DeviceKind::Pad)
            << signedIn;
    }
}

TEST_P(PagesTest, AStickSelectsFromHalfDeflection)
{
    const auto menu = std::make_shared<MenuScreen>("", std::vector<MenuItem>{{"a"}, {"b"}, {"c"}});
    GoToScreen(menu);
    Step(25);
    for (const auto& [way, row] : {std::pair{0.45, 0}, {0.55, 1}, {0.0, 1}, {0.55, 2}, {-0.55, 1}})
    {
        Tilt(0, way);
        Step(20);
        EXPECT_EQ(menu->selection, row) << way;
    }
}

TEST_P(PagesTest, APopupOutlivesTheValuesOfItsPage)
{
    int laps = 5;
    auto value = std::make_unique<IntValue>("Laps", laps, 1, 7);
    value->Open();
    Press({Right});
    value.reset();
    Press({Right});
    EXPECT_EQ(laps, 6);
    EXPECT_FALSE(CurrentScreen(PopupLayer));
}

TEST_P(PagesTest, AQuestionGivesAPopupItsValueBack)
{
    int laps = 5;
    IntValue value("Laps", laps, 1, 7);
    value.Open();
    Press({Right});
    ShowAlert("?");
    Press({A, B});
    EXPECT_EQ(laps, 5);
    EXPECT_EQ(value.RowText(), "Laps: 5");
    EXPECT_FALSE(CurrentScreen(PopupLayer));
}

TEST_P(PagesTest, NamesOnTheGrid)
{
    std::string name;
    const auto entered = [&](const std::string& text) { name = text; };
    AskForText({.text = "Mika"}, entered);
    Press({A});
    EXPECT_EQ(name, "Mika") << "what is proposed takes one press";
    AskForText({.text = "Old"}, entered);
    Press({B});
    EXPECT_EQ(name, "Mika") << "he has changed his mind";
    AskForText({.text = ""}, entered);
    Press({Up, Left, A});
    EXPECT_TRUE(CurrentScreen(PopupLayer)) << "a name needs letters";
    Press({B});
    AskForText({.text = "Ana"}, entered);
    Press({Up, Right, Left, Down, A});
    EXPECT_EQ(name, "Ana") << "left from the first column leads above Done";

    name.clear();
    AskForText({.text = "Old", .maxLength = 4}, entered);
    Press({Right, Down, A, Down, A, Down, Down, Right, Right, Right, Right, Right, Right, A,
           Right});                             // 1, a, and a space
    Press({Down, A, Up, A, Up, Left, Left, A}); // capitals: U, and one too many
    EXPECT_EQ(name, "") << "not done yet";
    Press({Down, Down, A});
    EXPECT_EQ(name, "1a U");
    EXPECT_FALSE(CurrentScreen(PopupLayer));
    AskForText({.text = "Zoë", .maxLength = 4, .clearOnType = false}, entered);
    Press({Right, Down, A, Up, Left, A});
    EXPECT_EQ(name, "Zoë1") << "an accent takes no room";
}

TEST_P(PagesTest, TextPromptsAreAlsoAnsweredWithAPad)
{
    std::string joined, said = "nothing";
    const auto ask = [&](Button answer)
    {
        AskForAddress("Join", ReadAddress("10.0.0.1"),
                      [&](const auto& read) { joined = WriteAddress(read); });
        SDL_Delay(210);
        Press({answer});
        EXPECT_FALSE(CurrentScreen(PopupLayer));
        return joined;
    };
    EXPECT_EQ(ask(B), "");
    EXPECT_EQ(ask(A), "10.0.0.1");

    for (const Button answer : {A, B})
    {
        ShowChatEntry([] { return true; }, [&](const std::string& line) { said = line; });
        SDL_Delay(210);
        Press({answer});
        EXPECT_FALSE(IsChatOpen());
    }
    EXPECT_EQ(said, "nothing");
}

INSTANTIATE_TEST_SUITE_P(Hands, PagesTest, testing::Values(Hand::Keyboard, Hand::Pad),
                         [](const auto& info) { return NameOf(info.param); });

class TypingTest : public PagesTest
{
};

TEST_P(TypingTest, NamesLinesAndAddresses)
{
    if (IsSdl3())
        GTEST_SKIP() << "programs can't push characters there";
    const auto keyboardTypes = [] { return SDL_EventState(SDL_TEXTINPUT, SDL_QUERY) == SDL_ENABLE; };
    EXPECT_FALSE(keyboardTypes()) << "an input method would swallow keys";
    std::string name;
    AskForText({.text = "Old"}, [&](const std::string& text) { name = text; });
    Step(20);
    EXPECT_TRUE(keyboardTypes());
    Type("Ana M");
    EXPECT_TRUE(TextEntryTyping);
    SendKey(SDL_SCANCODE_BACKSPACE, true);
    SendKey(SDL_SCANCODE_BACKSPACE, false);
    Step();
    Press({A}); // Return ends it
    EXPECT_EQ(name, "Ana");
    EXPECT_FALSE(TextEntryTyping || keyboardTypes());
    AskForText(
        {.title = "Name"}, [&](const std::string& text) { name = text; }, 1); // who has a pad
    Step(20);
    Type("Bo");
    Press({A});
    EXPECT_EQ(name, "Bo");

    platform::UdpAddress address;
    AskForAddress("Join", ReadAddress("10.0.0.1"), [&](const auto& read) { address = read; });
    Step(20);
    Type("192,168.0.12:2000x");
    Press({A});
    EXPECT_EQ(WriteAddress(address), "192.168.0.12:2000");
    AskForAddress("Join", address, [&](const auto& read) { address = read; });
    SDL_Delay(210);
    SendKey(SDL_SCANCODE_BACKSPACE, true);
    SendKey(SDL_SCANCODE_BACKSPACE, false);
    Type("1");
    Press({A});
    EXPECT_EQ(WriteAddress(address), "192.168.0.12:2001") << "the rest stays";

    std::string said;
    bool isOpen = true;
    ShowChatEntry([&] { return isOpen; }, [&](const std::string& line) { said = line; });
    Type("Hello!");
    EXPECT_EQ(chatLine, "Hello!");
    Press({A});
    EXPECT_EQ(said, "Hello!");
    ShowChatEntry([&] { return isOpen; }, {});
    EXPECT_EQ(chatLine, "");
    isOpen = false;
    Step(2);
    EXPECT_FALSE(CurrentScreen(ChatLayer));
}

INSTANTIATE_TEST_SUITE_P(Hands, TypingTest, testing::Values(Hand::Keyboard));

TEST(AddressTest, OnlyAddressesAreRead)
{
    for (const char* text : {"1.2.3", "1.2.3.256", "1.2.3.4.5", "", "1..2.3", "999999999999.1.1.1"})
        EXPECT_EQ(ReadAddress(text).ip, noAddress) << text;
    EXPECT_EQ(ReadAddress("1.2.3.4").port, gamePort);
    EXPECT_EQ(ReadAddress("1.2.3.4:0").port, gamePort);
    EXPECT_EQ(WriteAddress(ReadAddress("1.2.3.4")), "1.2.3.4");
    EXPECT_EQ(WriteAddress(ReadAddress("1.2.3.4:2000")), "1.2.3.4:2000");
    EXPECT_EQ(WriteAddress({}), "");
}

// Pictures

class PagePicturesTest : public UiPictureTest
{
protected:
    PagePicturesTest()
    {
        BeginHeapScope(GetGlobalHeap());
        InitScreens();
        look::LoadPictures();
        GetPlayerProfile(0).signedIn = true;
    }
    ~PagePicturesTest() override
    {
        SpeakLanguage("English");
        EndHeapScope(GetGlobalHeap());
        GetPlayerProfile(0).signedIn = false;
    }

    static void SpeakLanguage(const char* name)
    {
        for (const Language& language : AllLanguages())
            if (std::strcmp(language.name, name) == 0)
                ExecuteConfigLine(FormatText("language = %d", language.id).c_str());
        LoadMessageFile("", 0);
    }

    /// What a page shows when it has faded in.
    void Show(const std::function<void()>& open, const std::string& name)
    {
        InitScreens();
        open();
        for (int i = 0; i < 30; ++i)
            UpdateScreens();
        DrawUi(
            []
            {
                DrawRectangle(look::WholeScreen(), {120, 130, 140});
                DrawScreens();
            });
        if (std::getenv("SAVE_PICTURES"))
            SavePictureAs(name);
    }
};

/// Hints and titles are the texts that every language has to find room for.
TEST_F(PagePicturesTest, EveryPageInEveryLanguage)
{
    int laps = 5, weather = 1;
    IntValue lapsValue("Laps", laps, 1, 20);
    EnumValue weatherValue("Weather", weather,
                           {"Sunny", "Cloudy", "Rainy", {"As the season brings it", false}, "Random"});
    lapsValue.description = "How often everybody rides around the circuit before the flag comes out.";
    const std::vector<MenuItem> few = {
        {"First row"}, {.text = "Closed", .disabled = true}, {.value = &lapsValue}, {.value = &weatherValue}};
    std::vector<MenuItem> many;
    for (int i = 0; i < 14; ++i)
        many.push_back({"Row number " + std::to_string(i + 1)});

    const std::pair<const char*, std::function<void()>> pages[] = {
        {"menu",
         [&]
         {
             const auto menu = std::make_shared<MenuScreen>(LookupText(1714), few);
             menu->subtitle = "Mika", menu->extra = LookupText(1713);
             GoToScreen(menu);
         }},
        {"long",
         [&]
         {
             const auto menu = std::make_shared<MenuScreen>(LookupText(1725), many);
             menu->Select(7);
             GoToScreen(menu);
         }},
        {"alert",
         []
         {
             ShowAlert(FormatText("%(s)s", LookupText(1696), LookupText(1692)),
                       {LookupText(1694), LookupText(1693)}, {}, {.mayGoBack = true});
         }},
        {"message", [] { ShowAlert(FormatText("%(ss)s", LookupText(1643), " \"Ann\"", LookupText(501))); }},
        {"number", [&] { lapsValue.Open(); }},
        {"choice", [&] { weatherValue.Open(); }},
        {"name", [] { AskForText({.title = LookupText(329), .text = "Joris van der Velde"}, {}); }},
        {"address", [] { AskForAddress(LookupText(174), ReadAddress("192.168.0.12"), {}); }},
    };
    for (const Language& language : AllLanguages())
    {
        SpeakLanguage(language.name);
        for (const auto& [name, open] : pages)
        {
            Show(open, std::string("page-") + name + "-" + language.name);
            // Nothing that must be read lies at the picture's edge.
            for (int y = 0; y < screenHeight; ++y)
                for (const int x : {1, screenWidth - 2})
                {
                    const uint32_t pixel = Pixel(x, y);
                    ASSERT_LT(std::min({pixel & 0xFF, pixel >> 8 & 0xFF, pixel >> 16 & 0xFF}), 200u)
                        << language.name << " " << name;
                }
        }
    }
    SpeakLanguage("German");
    SetScreen(1920, 1080, true);
    LoadFont("fonts/large_eurostile_bold_26pt", 2);
    for (const auto& [name, open] : pages)
        Show(open, std::string("wide-") + name);
    LoadFont("fonts/eurostile_bold_26pt");
}
