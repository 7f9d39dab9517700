#include "core/Log.h"

#include "core/Language.h"
#include "core/Texts.h"
#include "platform/Process.h"

#include <cstdio>
#include <cstdlib>
#include <thread>

void (*LogSink)(const char* text) = nullptr;
void (*PrepareFatalBox)() = nullptr;

bool OnMainThread()
{
    static const std::thread::id mainThread = std::this_thread::get_id();
    return std::this_thread::get_id() == mainThread;
}
/// Asked before main(), while there is no other thread.
[[maybe_unused]] static const bool mainThreadIsKnown = OnMainThread();

void LogText(const char* text)
{
    if (LogSink && OnMainThread())
        LogSink(text);
    else
        std::fputs(text, stderr);
}

LogBlock::LogBlock()
{
    ++depth;
}

LogBlock::~LogBlock()
{
    if (--depth == 0)
        LogText(""); // closes the file
}

/// The last thing the program does. Nothing is taken down in order: whatever went wrong may be in there, and
/// the system takes back all that the program holds.
[[noreturn]] static void ShowAndExit(const char* title, const char* text)
{
    static bool leaving = false;
    if (!leaving)
    {
        leaving = true;
        LogBlock::depth = 0;
        LogText("");
        if (PrepareFatalBox)
            PrepareFatalBox();
        platform::ShowMessageBox(title, text);
    }
    std::fflush(nullptr);
    std::_Exit(1);
}

void FatalError(const char* message, const char* detail)
{
    const std::string text = detail ? FormatText("%s\n\n%s", message, detail) : message;
    LogPrintf("Fatal error:\n%s\n", text);
    ShowAndExit("Tarvex KVR 3 - fatal error", text.c_str());
}

void ReadErrorAbort(int error, const std::string& path)
{
    constexpr TextId messageId = 510, titleId = 511;
    const auto textOr = [](TextId id, const char* otherwise)
    {
        const char* const text = LookupText(id); // the message file may be what is missing
        return *text ? text : otherwise;
    };
    LogPrintf("Aborting due to read error\n%s: error %d\n", path, error);
    const std::string text =
        FormatText("%s\n\n%s", textOr(messageId, "A file of the game could not be read."), path);
    ShowAndExit(textOr(titleId, "Error"), text.c_str());
}

void ShowAlreadyRunning()
{
    const Language& language = GetLanguage();
    ShowAndExit(language.error, language.alreadyRunning);
}

void ShowLauncherStillRunning()
{
    ShowAndExit("Error", "The launcher is still running");
}
