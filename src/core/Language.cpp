#include "core/Language.h"

#include "core/TweakVariables.h"
#include "platform/Process.h"

static IntTweakVariable languageSetting{"language", 0};

static constexpr Language languages[] = {
    {9, "en", "English", "Tarvex KVR 3 is already running", "Error"},
    {7, "de", "German", "Tarvex KVR 3 läuft bereits", "Fehler"},
    {10, "es", "Spanish", "Tarvex KVR 3 ya está en uso", "Error"},
    {12, "fr", "French", "Tarvex KVR 3 est déjà en cours d'exécution", "Erreur"},
    {16, "it", "Italian", "Tarvex KVR 3 é già in uso", "Errore"},
    {17, "ja", "Japanese", "Tarvex KVR 3 はすでに起動しています", "エラー"},
};

std::span<const Language> AllLanguages()
{
    return languages;
}

const Language& GetLanguage()
{
    const std::string code = platform::UserLanguage();
    for (const Language& language : languages)
        if (languageSetting ? languageSetting == language.id : code == language.code)
            return language;
    return languages[0];
}
