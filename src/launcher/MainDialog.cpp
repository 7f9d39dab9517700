#include "core/Locks.h"
#include "launcher/Dialogs.h"
#include "launcher/GameSettings.h"
#include "launcher/Launcher.h"
#include "launcher/Widgets.h"

#include <FL/Fl.H>
#include <FL/Fl_Box.H>
#include <FL/Fl_PNG_Image.H>

#include <algorithm>
#include <memory>

constexpr int width = 896, pictureHeight = 448, buttonsHeight = 60;

namespace
{
class MainDialog : public Dialog
{
public:
    explicit MainDialog(Launcher& launcher);

private:
    void AddPicture();
    void AddLanguages();
    void SetCaptions();
    void OpenPublisherPage();
    void Play();
    void Quit();

    Launcher& launcher;
    std::unique_ptr<Fl_Image> picture;
    PushButton* buttons[4]{};
    PushButton* pageButton = nullptr;
};
}

/// The language of the settings; English where there are no letters for it.
static void ChooseLanguage(const SettingsList& settings)
{
    if (!ChooseFonts(SelectLanguage(settings)))
        SelectEnglish();
}

MainDialog::MainDialog(Launcher& launcher)
    : Dialog(width, pictureHeight + buttonsHeight, ""), launcher(launcher)
{
    AddPicture();
    const std::function<void()> actions[] = {
        [this] { Play(); },
        [this] { ConfigureGame(this->launcher.settings); },
        [this] { ConfigureControllers(this->launcher.settings); },
        [this] { Quit(); },
    };
    constexpr int gap = 12, buttonWidth = (width - 2 * gap) / 4;
    for (int i = 0; i < 4; ++i)
        buttons[i] =
            &AddButton({gap + i * buttonWidth, pictureHeight + gap, buttonWidth, buttonsHeight - 2 * gap}, "",
                       actions[i]);
    buttons[0]->ground = colours::redDusk;
    pageButton = &AddButton({width - 196, 12, 184, 30}, "", [this] { OpenPublisherPage(); });
    pageButton->picture = picture.get();
    AddLanguages();
    OnRefresh([this] { SetCaptions(); });
    callback([](Fl_Widget* self, void*) { static_cast<MainDialog*>(self)->Quit(); });
    entered = [this] { Play(); };
    if (!GraphicsWork())
        buttons[0]->deactivate();
}

void MainDialog::AddPicture()
{
    auto* const box = new Fl_Box(0, 0, Scaled(width), Scaled(pictureHeight));
    Fl_PNG_Image file((launcher.folder + "pcdata/launcher/picture.png").c_str());
    if (file.w() <= 0) // then only the picture is missing
        return;
    Fl_Image::RGB_scaling(FL_RGB_SCALING_BILINEAR);
    picture.reset(file.copy(Scaled(width), Scaled(pictureHeight)));
    box->image(picture.get());
}

void MainDialog::AddLanguages()
{
    if (launcher.settings.GetSettingInt("multilingual", 1) == 0)
        return;
    AddDropDown(
        {12, 12, 150, 30},
        [] { return std::vector<std::string>(languageNames, languageNames + LanguageCount); },
        [this]
        {
            const int number = SelectLanguage(launcher.settings);
            const int* const found = std::find(languageNumbers, languageNumbers + LanguageCount, number);
            constexpr int english = 1, japanese = 17;
            return found != languageNumbers + LanguageCount ? int(found - languageNumbers)
                   : number == japanese                     ? -1
                                                            : english;
        },
        [this](int item)
        {
            if (item >= 0)
                launcher.settings.SetSettingInt("language", languageNumbers[item]);
        });
}

void MainDialog::SetCaptions()
{
    ChooseLanguage(launcher.settings);
    const Text captions[] = {Text::PlayGame, Text::ConfigureGame, Text::ConfigureControllers, Text::Quit};
    for (int i = 0; i < 4; ++i)
        buttons[i]->text = LauncherText(captions[i]);
    pageButton->text = LauncherText(Text::PublisherPage);
    copy_label(LauncherText(Text::Caption));
}

/// In the player's browser.
void MainDialog::OpenPublisherPage()
{
    constexpr const char* pages[] = {"international", "german",        "international",
                                     "french",        "international", "international"};
    const std::string page = launcher.folder + "pcdata/launcher/" + pages[LanguageColumn()] + ".html";
    if (!platform::StartProgram("xdg-open", {page}))
        ShowMessage(Text::CannotStart);
}

/// The game refuses to start beside a launcher, so the lock goes first.
void MainDialog::Play()
{
    if (!launcher.settings.WriteSettingsFile())
        ShowMessage(Text::NotSaved);
    launcher.lock.Release();
    if (platform::StartProgram(launcher.folder + "tarvex"))
        return Close(true);
    ShowMessage(Text::CannotStart);
    launcher.lock.Take(launcherLockName);
}

void MainDialog::Quit()
{
    if (!launcher.settings.WriteSettingsFile())
        ShowMessage(Text::NotSaved);
    Close(false);
}

void RunMainDialog(Launcher& launcher)
{
    ChooseLanguage(launcher.settings);
    StoreFirstDefaults(launcher.settings);
    MainDialog(launcher).Run();
}
