#include "core/Log.h"

#include "core/Texts.h"
#include "platform/Process.h"

#include <cstdio>
#include <cstdlib>

void (*LogSink)(const char* text) = nullptr;
void (*PrepareFatalBox)() = nullptr;

void LogText(const char* text)
{
    if (LogSink)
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
    --depth;
}

/// The last thing the program does. Nothing is taken down in order: whatever went wrong may be in there, and
/// the system takes back all that the program holds.
[[noreturn]] static void ShowAndExit(const char* title, const char* text)
{
    static bool leaving = false;
    if (!leaving)
    {
        leaving = true;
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

void ReadErrorAbort(int)
{
    constexpr TextId messageId = 510, titleId = 511;
    const auto textOr = [](TextId id, const char* otherwise)
    {
        const char* const text = LookupText(id);
        return *text ? text : otherwise;
    };
    LogPrintf("Aborting due to read error\n");
    ShowAndExit(textOr(titleId, "Error"), textOr(messageId, "A file of the game could not be read."));
}

namespace
{
struct Language
{
    int id;
    const char* code; ///< in the names of locales
    const char* name;
    const char* alreadyRunning;
    const char* error;
};
}

static constexpr Language languages[] = {
    {9, "en", "English", "Tarvex KVR 3 is already running", "Error"},
    {7, "de", "German", "Tarvex KVR 3 läuft bereits", "Fehler"},
    {10, "es", "Spanish", "Tarvex KVR 3 ya está en uso", "Error"},
    {12, "fr", "French", "Tarvex KVR 3 est déjà en cours d'exécution", "Erreur"},
    {16, "it", "Italian", "Tarvex KVR 3 é già in uso", "Errore"},
    {17, "ja", "Japanese", "Tarvex KVR 3 はすでに起動しています", "エラー"},
};

static const Language& ChosenLanguage()
{
    const std::string code = platform::UserLanguage();
    for (const Language& language : languages)
        if (code == language.code)
            return language;
    return languages[0];
}

const char* GetLanguageName()
{
    return ChosenLanguage().name;
}

int GetLanguageId()
{
    return ChosenLanguage().id;
}

void ShowAlreadyRunning()
{
    const Language& language = ChosenLanguage();
    ShowAndExit(language.error, language.alreadyRunning);
}

void ShowLauncherStillRunning()
{
    ShowAndExit("Error", "The launcher is still running");
}
