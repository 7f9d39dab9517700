#include "platform/Process.h"

#include "platform/Sdl.h"

#include <fcntl.h>
#include <pwd.h>
#include <spawn.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <string_view>

namespace platform
{
static std::string_view Environment(const char* name)
{
    const char* const value = std::getenv(name);
    return value ? value : "";
}

std::string UserName()
{
    if (const passwd* const entry = getpwuid(getuid()))
        return entry->pw_name;
    return std::string(Environment("USER"));
}

std::string UserLanguage()
{
    for (const char* const name : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const std::string_view value = Environment(name); !value.empty())
            return value == "C" || value == "POSIX" || value.starts_with("C.")
                       ? "en"
                       : std::string(value.substr(0, 2));
    return "en";
}

static bool DisplayExists()
{
    const char* const current = SDL_GetCurrentVideoDriver();
    const std::string_view driver = current ? current : Environment("SDL_VIDEODRIVER");
    if (driver == "offscreen" || driver == "dummy")
        return false;
    return !Environment("DISPLAY").empty() || !Environment("WAYLAND_DISPLAY").empty();
}

void ShowMessageBox(const char* title, const char* text)
{
    // Nobody reads the window's events meanwhile, so a signal must end the program at once.
    for (const int signal : {SIGINT, SIGTERM})
        std::signal(signal, SIG_DFL);
    if (!DisplayExists() || SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title, text, nullptr) != 0)
        std::fprintf(stderr, "%s: %s\n", title, text);
}

bool StartProgram(const std::string& path, const std::vector<std::string>& words)
{
    std::vector<char*> arguments{const_cast<char*>(path.c_str())};
    for (const std::string& word : words)
        arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    // In a session of its own, so that closing this program's terminal does not end the new one.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    pid_t process = 0;
    const int error = posix_spawnp(&process, path.c_str(), nullptr, &attributes, arguments.data(), environ);
    posix_spawnattr_destroy(&attributes);
    return error == 0;
}

bool NamedLock::Take(const char* name)
{
    Release();
    std::string_view folder = Environment("XDG_RUNTIME_DIR");
    if (folder.empty())
        folder = "/tmp";
    const std::string path = std::string(folder) + '/' + name + '-' + std::to_string(getuid());
    // A program started by the holder must not inherit the lock.
    file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file < 0)
        return true; // nowhere to keep locks is no reason not to play
    if (flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK)
        return true;
    Release();
    return false;
}

void NamedLock::Release()
{
    if (file >= 0)
        close(file);
    file = -1;
}
}
