#include "launcher/Widgets.h"

#include "core/Strings.h"
#include "launcher/GameSettings.h"

#include <FL/Fl.H>
#include <FL/Fl_Box.H>
#include <FL/Fl_PNG_Image.H>
#include <FL/fl_draw.H>
#include <FL/x.H>
#include <X11/XKBlib.h>
#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <set>

// The look. Colours have their names from assets/pictures/style.css.

/// Pixels to a unit: a window takes up the same part of every screen from 1080 rows on.
static float scale = 1;

int Scaled(int units)
{
    return int(std::lround(float(units) * scale));
}

static void DrawFrame(int x, int y, int width, int height, Fl_Color colour)
{
    fl_color(colour);
    fl_rectf(x, y, width, height);
    fl_color(colours::edge);
    fl_rect(x, y, width, height);
}

/// One of the system's font families with Japanese and Latin letters; empty when there is none.
static std::string JapaneseFamily()
{
    FcPattern* const wanted = FcNameParse(reinterpret_cast<const FcChar8*>(":lang=ja:charset=41 30a2"));
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    FcPattern* const found = FcFontMatch(nullptr, wanted, &result);
    FcPatternDestroy(wanted);
    if (!found)
        return "";
    FcCharSet* letters = nullptr;
    FcChar8* family = nullptr;
    FcPatternGetCharSet(found, FC_CHARSET, 0, &letters);
    FcPatternGetString(found, FC_FAMILY, 0, &family);
    const bool isComplete = letters && FcCharSetHasChar(letters, U'A') && FcCharSetHasChar(letters, U'ア');
    const std::string name = isComplete && family ? reinterpret_cast<const char*>(family) : "";
    FcPatternDestroy(found);
    return name;
}

bool ChooseFonts(int language)
{
    constexpr int japanese = 17;
    static std::set<std::string> names; // the toolkit keeps pointers
    const std::string other = language == japanese ? JapaneseFamily() : "";
    const std::string family = other.empty() ? "Saira Thin" : other; // it has all weights
    Fl::set_font(plainFont, names.insert(" " + family).first->c_str());
    Fl::set_font(boldFont, names.insert("B" + family).first->c_str());
    return language != japanese || !other.empty();
}

/// The toolkit calls this when it gives up, which is always about the display.
static void EndWithoutDisplay(const char*, ...)
{
    std::fprintf(stderr, "%s\n", LauncherText(Text::NoDisplay));
    std::exit(1);
}

void SetUpAppearance(const std::string& folder)
{
    Fl::fatal = EndWithoutDisplay;
    fl_open_display();
    int x, y, width, height;
    Fl::screen_xywh(x, y, width, height, 0); // Fl::h() is wrong after a change of Plasma's scale
    const float size = std::min(float(height) / 1080, float(width) / 1200); // upright screens are narrow
    scale = std::clamp(std::round(size * 4) / 4, 1.0f, 4.0f);

    FcConfigAppFontAddFile(
        nullptr, reinterpret_cast<const FcChar8*>((folder + "pcdata/launcher/saira.woff2").c_str()));
    ChooseFonts(0);
    Fl::set_color(colours::night, 6, 8, 13);
    Fl::set_color(colours::dusk, 24, 28, 38);
    Fl::set_color(colours::edge, 52, 60, 76);
    Fl::set_color(colours::steel, 141, 155, 176);
    Fl::set_color(colours::quiet, 210, 210, 210);
    Fl::set_color(colours::paper, 244, 241, 234);
    Fl::set_color(colours::red, 240, 48, 28);
    Fl::set_color(colours::faint, 88, 97, 112);
    Fl::set_color(colours::selectionRed, 252, 52, 30);
    Fl::set_color(colours::redDusk, 163, 20, 10);
    Fl::set_boxtype(FL_UP_BOX, DrawFrame, 1, 1, 2, 2); // around open lists

    Fl_Window::default_xclass("Tarvex");
    const Fl_PNG_Image icon((folder + "pcdata/launcher/icon.png").c_str());
    if (icon.w() > 0)
        Fl_Window::default_icon(&icon);
}

std::string KeyLabel(unsigned scanCode)
{
    const KeySym symbol = XkbKeycodeToKeysym(fl_display, KeyCode(scanCode + firstKeyCode), 0, 0);
    if (symbol <= ' ' || symbol > 0xFF) // these are characters of Latin-1
        return "";
    std::string text(4, 0);
    text.resize(size_t(Utf8Encode(ToUpperCodePoint(int32_t(symbol)), text.data())));
    return text;
}

/// A bar with slanted ends, as the game's menus have them. Beside them the window's picture shows, if it has one there.
static void DrawSlab(int x, int y, int width, int height, Fl_Color colour, Fl_Image* picture = nullptr)
{
    constexpr float slope = 0.3f;
    const int room = int(float(height - 1) * slope) + 1;
    fl_color(colours::night);
    fl_rectf(x, y, width, height);
    if (picture)
        picture->draw(x, y, width, height, x, y);
    for (int row = 0; row < height; ++row)
    {
        const float shift = float(height - 1 - row) * slope;
        const int left = x + int(shift), right = left + width - room - 1;
        const float rest = shift - std::floor(shift); // the pixels at both ends are covered in part
        fl_color(colour);
        fl_xyline(left + 1, y + row, right - 1);
        fl_color(fl_color_average(colour, colours::night, 1 - rest));
        fl_point(left, y + row);
        fl_color(fl_color_average(colour, colours::night, rest));
        fl_point(right, y + row);
    }
}

static void Print(const std::string& text, int x, int y, int width, int height, Fl_Color colour,
                  Fl_Align align, Fl_Font font = plainFont, int size = 16)
{
    fl_font(font, Scaled(size));
    fl_color(colour);
    fl_draw(text.c_str(), x, y, width, height, align | FL_ALIGN_INSIDE, nullptr, 0);
}

// Controls

template <class Control>
static void Prepare(Control& control)
{
    control.callback([](Fl_Widget* widget, void*) { static_cast<Control*>(widget)->used(); });
    control.visible_focus(1);
}

PushButton::PushButton(const Place& p, const std::string& text)
    : Fl_Button(Scaled(p.x), Scaled(p.y), Scaled(p.width), Scaled(p.height)), text(text)
{
    Prepare(*this);
}

void PushButton::draw()
{
    const bool isChosen = active_r() && Fl::focus() == this;
    const bool isNear = active_r() && Fl::belowmouse() == this;
    const Fl_Color plain = active_r() ? ground : colours::dusk;
    DrawSlab(x(), y(), w(), h(),
             isChosen ? colours::red
             : isNear ? fl_color_average(plain, colours::steel, 0.76f)
                      : plain,
             picture);
    const Fl_Color colour = !active_r() ? colours::faint : isChosen ? colours::paper : colours::quiet;
    if (value.empty())
        return Print(text, x(), y(), w(), h(), colour, FL_ALIGN_CENTER, boldFont);
    const int gap = Scaled(16);
    Print(text, x() + gap, y(), w() - 2 * gap, h(), colour, FL_ALIGN_LEFT);
    Print(value, x() + gap, y(), w() - 2 * gap, h(), colour, FL_ALIGN_RIGHT, boldFont);
}

static bool IsEnter()
{
    return Fl::event_key() == FL_Enter || Fl::event_key() == FL_KP_Enter;
}

int PushButton::handle(int event)
{
    if (event == FL_ENTER || event == FL_LEAVE)
        redraw();
    if (event == FL_KEYBOARD && IsEnter())
    {
        do_callback();
        return 1;
    }
    return Fl_Button::handle(event);
}

TickBox::TickBox(const Place& p, const std::string& text, bool isRadio)
    : Fl_Button(Scaled(p.x), Scaled(p.y), Scaled(p.width), Scaled(p.height)), text(text)
{
    type(isRadio ? FL_RADIO_BUTTON : FL_TOGGLE_BUTTON);
    Prepare(*this);
}

void TickBox::draw()
{
    fl_color(colours::night);
    fl_rectf(x(), y(), w(), h());
    const bool isRound = type() == FL_RADIO_BUTTON;
    const int size = Scaled(18), top = y() + (h() - size) / 2, gap = Scaled(4);
    fl_color(!active_r() ? colours::edge : Fl::focus() == this ? colours::red : colours::steel);
    if (isRound)
        fl_arc(x(), top, size, size, 0, 360);
    else
        fl_rect(x(), top, size, size);
    fl_color(active_r() ? colours::red : colours::faint);
    if (value() && isRound)
        fl_pie(x() + gap, top + gap, size - 2 * gap, size - 2 * gap, 0, 360);
    else if (value())
        fl_rectf(x() + gap, top + gap, size - 2 * gap, size - 2 * gap);
    const int textLeft = size + Scaled(10);
    Print(text, x() + textLeft, y(), w() - textLeft, h(), active_r() ? colours::quiet : colours::faint,
          FL_ALIGN_LEFT);
}

Slider::Slider(const Place& p, int least, int most)
    : Fl_Slider(Scaled(p.x), Scaled(p.y), Scaled(p.width), Scaled(p.height))
{
    type(FL_HOR_FILL_SLIDER);
    box(FL_FLAT_BOX);
    bounds(least, most);
    step(1);
    Prepare(*this);
}

void Slider::draw()
{
    fl_color(colours::night);
    fl_rectf(x(), y(), w(), h());
    const int line = Scaled(4), knob = Scaled(10);
    const double part = std::clamp((value() - minimum()) / (maximum() - minimum()), 0.0, 1.0);
    const int at = x() + int(part * (w() - knob));
    fl_color(colours::edge);
    fl_rectf(x(), y() + (h() - line) / 2, w(), line);
    fl_color(colours::red);
    fl_rectf(x(), y() + (h() - line) / 2, at - x(), line);
    fl_color(Fl::focus() == this ? colours::red : colours::paper);
    fl_rectf(at, y() + h() / 2 - knob, knob, 2 * knob);
}

DropDown::DropDown(const Place& p) : Fl_Choice(Scaled(p.x), Scaled(p.y), Scaled(p.width), Scaled(p.height))
{
    box(FL_UP_BOX);
    color(colours::night, colours::selectionRed);
    textcolor(colours::quiet);
    textfont(plainFont);
    textsize(Scaled(16));
    Prepare(*this);
}

void DropDown::SetItems(const std::vector<std::string>& items, int selected)
{
    clear();
    for (const std::string& item : items)
    {
        const int place = add("-"); // it would take '/' and '&' in names for special characters
        replace(place, item.c_str());
        const_cast<Fl_Menu_Item*>(menu())[place].labelcolor(colours::paper); // of the selected one, too
    }
    value(selected);
}

void DropDown::draw()
{
    DrawFrame(x(), y(), w(), h(), colours::dusk);
    if (Fl::focus() == this)
    {
        fl_color(colours::red);
        fl_rect(x(), y(), w(), h());
    }
    const int gap = Scaled(10), arrow = Scaled(5);
    const int middle = x() + w() - gap - arrow, top = y() + (h() - arrow) / 2;
    fl_color(colours::steel);
    fl_polygon(middle - arrow, top, middle + arrow, top, middle, top + arrow);
    if (!text())
        return;
    fl_push_clip(x(), y(), middle - 2 * arrow - x(), h());
    Print(text(), x() + gap, y(), w(), h(), active_r() ? colours::quiet : colours::faint, FL_ALIGN_LEFT);
    fl_pop_clip();
}

// Dialogs

WaitCursor::WaitCursor() : window(Fl::first_window())
{
    if (!window)
        return;
    window->cursor(FL_CURSOR_WAIT);
    Fl::flush();
}

WaitCursor::~WaitCursor()
{
    if (window)
        window->cursor(FL_CURSOR_DEFAULT);
}

Dialog::Dialog(int width, int height, const std::string& title)
    : Fl_Double_Window(Scaled(width), Scaled(height)), title(title), unitsWide(width), unitsHigh(height)
{
    copy_label(title.c_str());
    color(colours::night);
    callback([](Fl_Widget* self, void*) { static_cast<Dialog*>(self)->Close(false); });
}

bool Dialog::Run()
{
    end();
    int left, top, width, height; // of the screen
    Fl::screen_xywh(left, top, width, height, 0);
    int middleX = left + width / 2, middleY = top + height / 2;
    if (const Fl_Window* const below = Fl::first_window())
    {
        middleX = below->x() + below->w() / 2;
        middleY = below->y() + below->h() / 2;
        Fl::screen_xywh(left, top, width, height, middleX, middleY);
    }
    position(std::clamp(middleX - w() / 2, left, left + std::max(width - w(), 0)),
             std::clamp(middleY - h() / 2, top, top + std::max(height - h(), 0)));
    Refresh();
    set_modal();
    show();
    while (shown())
        Fl::wait();
    return accepted;
}

void Dialog::Close(bool accept)
{
    accepted = accept;
    hide();
}

void Dialog::Refresh()
{
    for (const auto& show : shows)
        show();
    redraw();
}

void Dialog::AdoptShownValues()
{
    for (Wish* const wish : wishes)
        *wish = wish->value;
}

void Dialog::draw()
{
    const bool isWhole = damage() & ~FL_DAMAGE_CHILD;
    Fl_Double_Window::draw();
    if (!isWhole || title.empty())
        return;
    fl_color(colours::edge);
    fl_rect(0, 0, w(), h());
    DrawSlab(0, Scaled(20), Scaled(18), Scaled(20), colours::red);
    Print(title, Scaled(margin), 0, w(), Scaled(titleHeight), colours::paper, FL_ALIGN_LEFT, boldFont, 24);
}

int Dialog::handle(int event)
{
    if (Fl_Double_Window::handle(event))
        return 1;
    if ((event != FL_KEYBOARD && event != FL_SHORTCUT) || !entered || !IsEnter())
        return 0;
    entered();
    return 1;
}

Fl_Widget& Dialog::AddLabel(const Place& p, const std::string& text, Fl_Align align)
{
    auto* const label = new Fl_Box(Scaled(p.x), Scaled(p.y), Scaled(p.width), Scaled(p.height));
    label->copy_label(text.c_str());
    label->align(align | FL_ALIGN_INSIDE | FL_ALIGN_WRAP);
    label->labelfont(plainFont);
    label->labelsize(Scaled(16));
    label->labelcolor(colours::quiet);
    return *label;
}

PushButton& Dialog::AddButton(const Place& place, const std::string& text, std::function<void()> pressed)
{
    auto& button = *new PushButton(place, text);
    button.used = [this, pressed = std::move(pressed)]
    {
        pressed();
        Refresh();
    };
    return button;
}

void Dialog::AddTickBox(const Place& place, Text text, Wish& wish, std::function<bool()> isPossible,
                        std::function<void()> changed)
{
    wishes.push_back(&wish);
    auto& box = *new TickBox(place, LauncherText(text));
    box.used = [this, &box, &wish, changed = std::move(changed)]
    {
        wish = box.value();
        if (changed)
            changed();
        Refresh();
    };
    OnRefresh(
        [&box, &wish, isPossible = std::move(isPossible)]
        {
            box.value(wish != 0);
            if (isPossible && !isPossible())
                box.deactivate();
            else
                box.activate();
        });
}

void Dialog::AddSlider(const Place& place, int least, int most, Wish& wish, std::function<void()> changed)
{
    wishes.push_back(&wish);
    auto& slider = *new Slider(place, least, most);
    slider.used = [this, &slider, &wish, changed = std::move(changed)]
    {
        wish = int(slider.value());
        if (changed)
            changed();
        Refresh();
    };
    OnRefresh([&slider, &wish] { slider.value(wish); });
}

void Dialog::AddNumber(const Place& place, const Wish& wish)
{
    Fl_Widget& label = AddLabel(place, "", FL_ALIGN_RIGHT);
    OnRefresh([&label, &wish] { label.copy_label(std::to_string(wish).c_str()); });
}

DropDown& Dialog::AddDropDown(const Place& place, std::function<std::vector<std::string>()> items,
                              std::function<int()> selected, std::function<void(int item)> chosen)
{
    auto& list = *new DropDown(place);
    list.used = [this, &list, chosen = std::move(chosen)]
    {
        chosen(list.value());
        Refresh();
    };
    OnRefresh([&list, items = std::move(items), selected = std::move(selected)]
              { list.SetItems(items(), selected()); });
    return list;
}

void Dialog::AddOkAndCancel(bool withCancel)
{
    Place place{unitsWide - margin - buttonWidth, unitsHigh - margin - buttonHeight, buttonWidth,
                buttonHeight};
    entered = [this] { Close(true); };
    if (withCancel)
    {
        Place left = place;
        left.x -= buttonWidth;
        AddButton(left, LauncherText(Text::Ok), entered);
        AddButton(place, LauncherText(Text::Cancel), [this] { Close(false); });
    }
    else
        AddButton(place, LauncherText(Text::Ok), entered);
}

bool ShowMessage(Text text, bool isQuestion)
{
    constexpr int width = 560, height = 240;
    Dialog dialog(width, height, "Tarvex 3 Demo");
    dialog.AddLabel({Dialog::margin, Dialog::titleHeight, width - 2 * Dialog::margin, 110},
                    LauncherText(text), FL_ALIGN_TOP_LEFT);
    dialog.AddOkAndCancel(isQuestion);
    return dialog.Run();
}
