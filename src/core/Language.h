#pragma once

#include <span>

/// A language of the game. Its name is part of the names of message files and scripts.
struct Language
{
    int id;           ///< as the "language" setting holds it
    const char* code; ///< in the names of locales
    const char* name;
    // Shown before any message file is read.
    const char* alreadyRunning;
    const char* error;
};

std::span<const Language> AllLanguages();
/// By the "language" setting, or while that is 0 by the user's locale; English when the game lacks it.
const Language& GetLanguage();

inline const char* GetLanguageName()
{
    return GetLanguage().name;
}
