#pragma once
// The editor in which players make their rider: name, number, country, helmet, the paint of bike and leathers, and
// logos.
//
//     GoToScreen(std::make_shared<RiderEditor>(player, livery, false));
//
// Everything changes at once in a copy, so that the rider beside the menu shows it; going back in a chooser restores
// what was there. The profile gets the copy when the page is left, or with Store() if the rider is new. Only its list
// of saved looks changes at once.
//
//     RiderEditor.cpp        the page, and what its rows open
//     RiderEditorLogos.cpp   logos and their layers
//     RiderEditorPanels.h    the windows in which something is chosen

#include "frontend/BikeViewer.h"
#include "ui/MenuScreen.h"
#include "ui/ViewerSpin.h"
#include "view/bikes/LogoPictures.h"

class PlayerProfile;

class RiderEditor : public MenuScreen
{
public:
    /// `livery`: of the bike that the rider sits on, -1 for any. With `creating` the first row accepts the new rider,
    /// result 0.
    RiderEditor(PlayerProfile& player, int livery, bool creating);

    /// The profile's rider becomes this one.
    void Store();

    void Enter() override;
    void LeaveStarted() override;
    void Update() override;
    int HandleInput(uint32_t buttons) override;

protected:
    void DrawContent(bool hasFocus) override;
    std::vector<look::Hint> Hints() const override;

private:
    struct Panel;
    class ListPanel;
    class ColourPanel;
    class TextPanel;
    class ValuePanel;
    class MirrorPanel;

    RiderAppearance& Look() { return record.appearance; }
    void FillRows();
    void Open(std::shared_ptr<Screen> panel);
    /// Returns the panel, so that the caller can change how it looks.
    ListPanel& PickOne(std::string title, std::vector<MenuItem> choices, int chosen,
                       std::function<void(int)> change, std::function<void(int)> accept = {});
    void PickColour(std::string title, std::function<Colour()> get, std::function<void(Colour)> set);

    void ChooseHelmet();
    void ChooseNumber();
    void ChooseCountry();
    void ChooseLook();
    void SwitchLook(int number);
    void EnterTeam();
    void EditPaint(bool ofBike);
    void EditLogos(std::string title, LogoBank bank);
    void EditLayer(int number, LogoBank bank);
    void PickKind(LogoLayer& logo, int last);
    void PickPicture(LogoLayer& logo);
    void EditValues(std::string title, LogoLayer& logo, int property);
    void DrawLogoSheet(const Point2& at, float strength);
    void DrawIdentity() const;

    PlayerProfile& player;
    const int livery;
    const bool creating;
    RiderSaveData numbers;
    CustomRiderRecord record;
    CustomRiderData rider{numbers, record};

    // To undo switching between looks when no rider is created after all

    const std::array<RiderAppearance, 16> looksBefore;
    const int lookBefore;

    BikeViewer viewer;
    ViewerSpin spin;
    LogoBank shownBank = nullptr; ///< that the logo editor works on
    int shownLayer = 0;           ///< the chosen one of them
    LogoPictures logoPictures;
    std::vector<std::unique_ptr<Texture>> flags; ///< of all countries, loaded when they are first listed
    std::vector<std::function<void()>> actions;  ///< of the rows
};
