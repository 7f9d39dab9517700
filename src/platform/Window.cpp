#include "platform/Window.h"

#include "platform/Sdl.h"

#include <algorithm>
#include <cmath>
#include <csignal>
#include <iterator>

namespace platform
{
void (*DeviceEventSink)(const SDL_Event& event) = nullptr;

static SDL_Window* window = nullptr;
static bool shown = false;

// A text event brings several characters at once; they leave one by one.
static char32_t typed[SDL_TEXTINPUTEVENT_TEXT_SIZE];
static int typedCount = 0, typedNext = 0;

SDL_Window* SdlWindow()
{
    return window;
}

/// SDL closes the window when somebody terminates the program. The end of its terminal counts as well,
/// unless the program was started to outlive it.
static void CloseOnHangUp()
{
    if (std::signal(SIGHUP, [](int) { std::raise(SIGTERM); }) == SIG_IGN)
        std::signal(SIGHUP, SIG_IGN);
}

/// Where there is no desktop the library would draw into memory, for nobody. Only those who ask for that get it.
static bool HasDesktop()
{
    if (SDL_GetHint(SDL_HINT_VIDEODRIVER) || SDL_strcmp(SDL_GetCurrentVideoDriver(), "offscreen") != 0)
        return true;
    SDL_SetError("No desktop was found");
    return false;
}

bool OpenWindow(const char* title, std::string* problem)
{
    if (window)
        return true;
    // The desktop says who keeps the screen awake, and whose sound is how loud.
    SDL_SetHint(SDL_HINT_APP_NAME, title);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO | SDL_INIT_EVENTS) == 0 && HasDesktop())
    {
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
        window = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, 640, 480,
                                  SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    }
    if (!window)
    {
        if (problem)
            *problem = SDL_GetError();
        return false;
    }
    shown = false;
    SDL_StopTextInput();
    CloseOnHangUp();
    return true;
}

void EnableTyping(bool enable)
{
    enable ? SDL_StartTextInput() : SDL_StopTextInput();
}

void SetWindowIcon(int width, int height, std::span<const std::byte> pixels)
{
    if (pixels.size() < size_t(width) * size_t(height) * 4)
        return;
    SDL_Surface* const icon = SDL_CreateRGBSurfaceWithFormatFrom(
        const_cast<std::byte*>(pixels.data()), width, height, 32, width * 4, SDL_PIXELFORMAT_ARGB8888);
    SDL_SetWindowIcon(window, icon);
    SDL_FreeSurface(icon);
}

void CloseWindow()
{
    if (!window)
        return;
    SDL_DestroyWindow(window);
    window = nullptr;
    SDL_QuitSubSystem(SDL_INIT_VIDEO | SDL_INIT_EVENTS);
}

bool WindowIsOpen()
{
    return window != nullptr;
}

void RequestClose()
{
    SDL_Event event{};
    event.type = SDL_QUIT;
    SDL_PushEvent(&event);
}

/// Has the window bring another refresh rate to the screen, which keeps its size. False when the usual rate stays.
static bool SetRefreshRate(int refreshRate)
{
    const int screen = SDL_GetWindowDisplayIndex(window);
    SDL_DisplayMode usual, mode;
    if (refreshRate == 0 || SDL_GetDesktopDisplayMode(screen, &usual) != 0 ||
        usual.refresh_rate == refreshRate)
        return false;
    for (int i = 0; i < SDL_GetNumDisplayModes(screen); ++i)
        if (SDL_GetDisplayMode(screen, i, &mode) == 0 && mode.w == usual.w && mode.h == usual.h &&
            mode.refresh_rate == refreshRate)
            return SDL_SetWindowDisplayMode(window, &mode) == 0;
    return false;
}

/// A window that is too large for the screen would hide part of the picture, which is scaled to a smaller one instead.
static void FitOntoScreen(int& width, int& height)
{
    SDL_Rect screen;
    const bool isForThreeScreens = width > 3 * height;
    if (isForThreeScreens || SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window), &screen) != 0)
        return;
    constexpr float freeHeight = 0.9f; // the rest is for the desktop's bars and the window's title
    const float part =
        std::min({1.0f, float(screen.w) / float(width), freeHeight * float(screen.h) / float(height)});
    width = int(std::lround(part * float(width)));
    height = int(std::lround(part * float(height)));
}

void SetWindowMode(int width, int height, bool fullScreen, int refreshRate)
{
    SDL_Rect screen;
    if (!fullScreen)
    {
        FitOntoScreen(width, height);
        SDL_SetWindowFullscreen(window, 0);
        SDL_SetWindowSize(window, width, height);
        if (!shown)
            SDL_SetWindowPosition(window, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
    }
    else if (!shown && SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window), &screen) == 0)
    {
        // On a display without a window manager the window stays like this.
        SDL_SetWindowPosition(window, screen.x, screen.y);
        SDL_SetWindowSize(window, screen.w, screen.h);
    }
    if (!shown)
        SDL_ShowWindow(window);
    shown = true;
    // The screen keeps its own size; the picture is scaled to it, which no monitor can refuse.
    if (fullScreen &&
        (!SetRefreshRate(refreshRate) || SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN) != 0))
        SDL_SetWindowFullscreen(window, SDL_WINDOW_FULLSCREEN_DESKTOP);
}

void HideWindow()
{
    if (window)
        SDL_HideWindow(window);
    shown = false;
}

void GetClientSize(int& width, int& height)
{
    SDL_GL_GetDrawableSize(window, &width, &height);
}

void GetScreenSize(int& width, int& height)
{
    SDL_Rect screen{};
    SDL_GetDisplayBounds(SDL_GetWindowDisplayIndex(window), &screen);
    width = screen.w;
    height = screen.h;
}

static void TakeText(const char* text)
{
    typedCount = typedNext = 0;
    if (char* utf32 = SDL_iconv_string("UTF-32LE", "UTF-8", text, SDL_strlen(text) + 1))
    {
        const auto* characters = reinterpret_cast<const char32_t*>(utf32);
        while (typedCount < int(std::size(typed)) && characters[typedCount])
            typed[typedCount] = characters[typedCount], ++typedCount;
        SDL_free(utf32);
    }
}

static bool NextTyped(Event& event)
{
    if (typedNext == typedCount)
        return false;
    event = {.kind = Event::Kind::Text, .character = typed[typedNext++]};
    return true;
}

static int ButtonBit(int button)
{
    return button == SDL_BUTTON_LEFT     ? 1
           : button == SDL_BUTTON_RIGHT  ? 2
           : button == SDL_BUTTON_MIDDLE ? 4
                                         : 0;
}

/// Translates an event of SDL's; false when the window has no use for it.
static bool Translate(const SDL_Event& from, Event& to)
{
    to = {};
    switch (from.type)
    {
    case SDL_QUIT:
        to.kind = Event::Kind::Close;
        return true;
    case SDL_WINDOWEVENT:
        switch (from.window.event)
        {
        case SDL_WINDOWEVENT_FOCUS_GAINED:
            to.kind = Event::Kind::FocusGained;
            return true;
        case SDL_WINDOWEVENT_FOCUS_LOST:
            to.kind = Event::Kind::FocusLost;
            return true;
        case SDL_WINDOWEVENT_EXPOSED:
            to.kind = Event::Kind::Expose;
            return true;
        }
        return false;
    case SDL_MOUSEMOTION:
        to.kind = Event::Kind::MouseMoved;
        to.x = from.motion.x;
        to.y = from.motion.y;
        return true;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        to.kind = Event::Kind::MouseButton;
        to.down = from.type == SDL_MOUSEBUTTONDOWN;
        to.button = ButtonBit(from.button.button);
        to.x = from.button.x;
        to.y = from.button.y;
        return to.button != 0;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        to.kind = Event::Kind::Key;
        to.down = from.type == SDL_KEYDOWN;
        to.repeat = from.key.repeat != 0;
        to.alt = (from.key.keysym.mod & KMOD_ALT) != 0;
        to.key = from.key.keysym.scancode;
        return true;
    case SDL_TEXTINPUT:
        TakeText(from.text.text);
        return NextTyped(to);
    }
    return false;
}

bool PollEvent(Event& event)
{
    if (NextTyped(event))
        return true;
    SDL_Event from;
    while (SDL_PollEvent(&from))
    {
        if (DeviceEventSink)
            DeviceEventSink(from);
        if (Translate(from, event))
            return true;
    }
    return false;
}

bool WaitEvent(Event& event, int milliseconds)
{
    if (PollEvent(event))
        return true;
    SDL_WaitEventTimeout(nullptr, milliseconds);
    return PollEvent(event);
}

void KeepResponsive()
{
    SDL_PumpEvents();
}

void ShowCursor(bool visible)
{
    SDL_ShowCursor(visible ? SDL_ENABLE : SDL_DISABLE);
}
void MoveCursorTo(int x, int y)
{
    SDL_WarpMouseInWindow(window, x, y);
}
}
