// A player with a pad chooses a rider and paints one.

#include "common/Packers.h"
#include "common/Save.h"
#include "frontend/Backdrop.h"
#include "frontend/BikeViewer.h"
#include "frontend/MenuWithRider.h"
#include "frontend/Multiplayer.h"
#include "frontend/RiderEditor.h"
#include "frontend/RiderSelect.h"
#include "render/VideoPlayer.h"
#include "view/track/TrackMap.h"

#include "PageTest.h"
#include "TestFolder.h"

#include <set>

using RiderPages = PageTest;

TEST_F(RiderPages, SteppingThroughRidersAndTakingOne)
{
    int result = Screen::Nothing;
    const auto page = std::make_shared<RiderSelectScreen>(player, 0, AllRidersUnlocked);
    GoToScreen(page, [&](int chosen) { result = chosen; });
    Step(0, 40);
    const RiderKey before = player.ChoiceForClass(0).rider->GetRiderKey();
    Press({ButtonRight, ButtonRight, ButtonLeft, ButtonSelect});
    EXPECT_GE(result, 1);
    EXPECT_NE(player.ChoiceForClass(0).rider->GetRiderKey(), before);
    Press({ButtonBack});
    EXPECT_EQ(result, Screen::Back);

    const RiderData* const last = ChooseLastRider(player);
    GoToScreen(std::make_shared<RiderSelectScreen>(player, 0, AllRidersUnlocked), {});
    Press({ButtonLeft, ButtonRight, ButtonSelect});
    EXPECT_EQ(player.ChoiceForClass(0).rider, last);
}

TEST_F(RiderPages, EachRiderIsSeenWhileChoosing)
{
    GoToScreen(std::make_shared<RiderSelectScreen>(player, 0, AllRidersUnlocked), {});
    Step(0, 40);
    const auto drawStage = [&] // the rider's part of the page
    {
        Draw([] { DrawScreens(); });
        return Pixels(Size / 2, 0, Size, Size * 3 / 4);
    };
    const std::vector<uint32_t> before = drawStage();
    Step(ButtonRight);
    const std::vector<uint32_t> after = drawStage();
    int changes = 0;
    for (size_t i = 0; i < after.size(); ++i)
        changes += !ColoursAgree(after[i], before[i], 24);
    EXPECT_GT(changes, 60) << "nobody moves that much in a step";
}

TEST_F(RiderPages, APackedGameHasItsFlagsAndMaps)
{
    const std::filesystem::path packed = MakeTestFolder(), data = packed / "pcdata";
    const auto pack = [&](const std::string& folder, const std::string& name) {
        Save(data / (folder + ".ark"), WriteArchive({{name, ReadWholeFile(folder + "/" + name)}}));
    };
    pack("frontend", std::string("flag_") + countryCodes[0] + ".tex");
    pack("tracks/lemans_2004", "lemans_2004.spline");
    Save(data / "rudoz_2004.ark", {});
    MountChannels(packed);
    EXPECT_TRUE(LoadFlag(Country(0)));
    EXPECT_FALSE(BuildTrackMapMenu("lemans_2004").points.empty());
    MountChannels(std::getenv("BUILD_DIR") + std::string("/game"));
    remove_all(packed);
}

TEST_F(RiderPages, PlayersOfOneScreenAreOfferedOtherColours)
{
    for (int championship = 0; championship < championshipCount; ++championship)
    {
        for (int i = 0; i < InputCount; ++i)
        {
            GetPlayerProfile(i).Reset();
            GetPlayerProfile(i).signedIn = true;
        }
        Step(0);
        bool isChosen = false;
        ChooseRiders(championship, [&] { isChosen = true; });
        for (Input& input : PlayerInputs)
        {
            Step(0, 40);
            for (const uint32_t buttons : {uint32_t(ButtonSelect), 0u})
            {
                input.buttons = buttons;
                input.UpdateEdges(false);
                UpdateScreens();
            }
        }
        EXPECT_TRUE(isChosen);
        std::set<std::string> teams;
        for (int i = 0; i < InputCount; ++i)
            teams.insert(GetPlayerProfile(i).ChoiceForClass(championship).rider->GetTeamName());
        EXPECT_EQ(teams.size(), size_t(InputCount)) << championship;
    }
    for (int i = 1; i < InputCount; ++i)
        GetPlayerProfile(i).Reset();
}

TEST_F(RiderPages, ChangesShowAtOnceAndGoingBackTakesThemBack)
{
    const auto editor = std::make_shared<RiderEditor>(player, 0, false);
    GoToScreen(editor, [](int) {});
    Step(0, 40);
    const auto look = [&]() -> const RiderAppearance&
    {
        editor->Store();
        return player.record.career.rider.appearance;
    };
    Press({ButtonSelect, ButtonRight}); // the next helmet
    EXPECT_EQ(look().helmet, 1u);
    Press({ButtonBack});
    EXPECT_EQ(look().helmet, 0u);
    Press({ButtonSelect, ButtonRight, ButtonSelect});
    EXPECT_EQ(look().helmet, 1u);

    // The bike's first colour, and leathers to match.
    Press({ButtonDown, ButtonSelect, ButtonDown, ButtonDown, ButtonSelect, ButtonRight, ButtonDown});
    const Colour chosen = look().bikeColours[0];
    EXPECT_NE(chosen, RiderAppearance::red);
    Press({ButtonSelect, ButtonUp, ButtonUp, ButtonUp, ButtonSelect, ButtonBack});
    EXPECT_EQ(look().riderColours[0], chosen);

    // A circle on the player's own logo, moved to the right for as long as the button is held.
    Press({ButtonDown, ButtonDown, ButtonSelect, ButtonSelect, ButtonSelect, ButtonDown, ButtonDown,
           ButtonDown, ButtonSelect, ButtonDown, ButtonDown, ButtonSelect});
    Step(ButtonRight, 200);
    Step(0, 10);
    EXPECT_EQ(look().riderEmblem[0].kind, LogoLayer::Circle);
    EXPECT_EQ(look().riderEmblem[0].x, 127);
    Press({ButtonBack});
    EXPECT_EQ(look().riderEmblem[0].x, 0);

    // The second stick moves it finely. Then a copy of it goes into the next layer.
    Press({ButtonSelect});
    PlayerInputs[0].stick2X = 127;
    Step(0, 100);
    PlayerInputs[0].stick2X = 0;
    EXPECT_NEAR(look().riderEmblem[0].x, 25, 1);
    Press({ButtonSelect, ButtonBack, ButtonExtra, ButtonDown, ButtonPaste});
    EXPECT_EQ(look().riderEmblem[1].kind, LogoLayer::Circle);
    EXPECT_EQ(look().riderEmblem[1].x, look().riderEmblem[0].x);

    // Each direction turns it over its own way, and back again.
    Press({ButtonSelect, ButtonUp, ButtonSelect, ButtonRight, ButtonUp, ButtonLeft, ButtonSelect});
    EXPECT_EQ(look().riderEmblem[1].kind, LogoLayer::Circle | LogoLayer::MirrorUpDown);
    Press({ButtonSelect, ButtonRight, ButtonDown, ButtonBack});
    EXPECT_EQ(look().riderEmblem[1].kind, LogoLayer::Circle | LogoLayer::MirrorUpDown);
}

TEST_F(RiderPages, EachPanelLeadsBackToTheOneBefore)
{
    player.record.career.rider.appearance.helmet = 1000; // of a newer version
    const auto editor = std::make_shared<RiderEditor>(player, 0, false);
    GoToScreen(editor, [](int) {});
    Step(0, 40);
    Press({ButtonSelect, ButtonRight, ButtonBack}); // no other helmet
    Press({ButtonDown, ButtonSelect, ButtonSelect, ButtonSelect, ButtonSelect});
    Press({ButtonDown, ButtonSelect}); // the first logo of the bike becomes a text
    Press({ButtonUp, ButtonSelect});   // "Tarvex", as it is proposed
    Press({ButtonSelect});
    EXPECT_NE(CurrentScreen(PopupLayer), nullptr) << "the properties of the logo";
    Press({ButtonBack, ButtonBack, ButtonBack});
    EXPECT_EQ(CurrentScreen(PopupLayer), nullptr) << "the page";
    editor->Store();
    const RiderAppearance& look = player.record.career.rider.appearance;
    EXPECT_EQ(look.bikeLogos[0].kind, LogoLayer::Text);
    EXPECT_EQ(look.helmet, 1000u);

    const int before = player.rider.GetNumber();
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonRight,
           ButtonSelect});
    editor->Store();
    EXPECT_NE(player.rider.GetNumber(), before);
    EXPECT_FALSE(IsRaceNumberUsed(player.rider.GetNumber()));
}

TEST_F(RiderPages, LooksChangePlacesUntilNobodyIsMade)
{
    player.record.appearances[1].helmet = 2;
    const auto editor = std::make_shared<RiderEditor>(player, 0, true);
    GoToScreen(editor, [](int) {});
    Step(0, 40);
    Press({ButtonDown, ButtonSelect, ButtonRight, ButtonSelect}); // another helmet
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonDown, ButtonSelect});
    EXPECT_EQ(player.record.appearance, 1);
    EXPECT_EQ(player.record.appearances[0].helmet, 1u);
    Press({ButtonBack});
    EXPECT_EQ(player.record.appearance, 0);
    EXPECT_EQ(player.record.appearances[0].helmet, 0u);
}

TEST_F(RiderPages, ANewNumberIsPaintedOnTheBike)
{
    constexpr float fromTheFront = 3.14f;
    BikeViewer viewer;
    const auto drawWith = [&](int number)
    {
        player.rider.SetNumber(number);
        viewer.ShowCustomRider(player.rider, 0);
        Draw([&] { viewer.Draw({{0, 0}, {1, ScreenBottom}}, fromTheFront, 0); });
        return Pixels(0, 0, Size, Size);
    };
    EXPECT_NE(drawWith(11), drawWith(88));
}

TEST_F(RiderPages, PaintComesBackWithTheDevice)
{
    GoToScreen(std::make_shared<RiderEditor>(player, 0, false), [](int) {});
    Step(0, 40);
    const std::vector<uint32_t> before = DrawPages();
    EXPECT_TRUE(ResetDevice());
    EXPECT_EQ(DrawPages(), before);
}

TEST_F(RiderPages, TheCustomRiderStandsBesideMenusAsPainted)
{
    CareerArea& career = player.record.career;
    career.Current().AddBikeToGarage(0);
    player.SelectGarageBike(0);
    LoadBackdrop();
    GoToScreen(std::make_shared<MenuWithRider>("", std::vector<MenuItem>{{"Edit rider"}}), {});
    const auto countGreenPixels = [&]
    {
        for (int i = 0; i < 60; ++i)
        {
            Step(0);
            UpdateBackdrop();
        }
        Draw(DrawMenuBackdrop);
        int count = 0;
        for (int i = 0; i < Size * Size; ++i)
        {
            const uint32_t pixel = Pixel(i % Size, i / Size);
            const uint32_t red = pixel >> 16 & 0xFF, green = pixel >> 8 & 0xFF, blue = pixel & 0xFF;
            count += green > 2 * std::max(red, blue);
        }
        return count;
    };
    EXPECT_EQ(countGreenPixels(), 0);
    career.rider.appearance.bikeColours.fill({0, 255, 0});
    EXPECT_GT(countGreenPixels(), 20);
    CloseVideo();
}
