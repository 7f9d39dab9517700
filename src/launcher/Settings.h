#pragma once

#include <string>
#include <string_view>
#include <vector>

/// The settings file of the game, "tarvex.cfg", as an ordered list of keys and values. What the launcher does not know
/// stays as it is; comments are lost when the file is rewritten.
class SettingsList
{
public:
    /// A missing file is an empty list.
    void ReadSettingsFile();
    /// Does nothing if nothing was set. False when the file can't be written: the old one is whole, and the changes
    /// still wait to be written.
    bool WriteSettingsFile();

    // Of several entries with one key the first counts. Letter case makes no difference.

    std::string GetSetting(std::string_view key, std::string_view otherwise) const;
    int GetSettingInt(std::string_view key, int otherwise) const;
    bool GetSettingBool(std::string_view key, bool otherwise) const;

    void SetSetting(std::string_view key, std::string_view value);
    void SetSettingInt(std::string_view key, int value);
    void SetSettingBool(std::string_view key, bool value);
    /// Takes over the entries of another list whose keys this one lacks.
    void AddMissing(const SettingsList& defaults);

private:
    struct Entry
    {
        std::string key, value;
    };
    void ReadLine(std::string_view line);
    const Entry* Find(std::string_view key) const;

    std::vector<Entry> entries;
    bool changed = false;
    bool isLocked = false; ///< there is a file that can't be read: what it holds must not be written over
};

/// Whether a value is the word, whatever its letter case. Blanks after it, as a comment leaves them, don't count.
bool IsWord(std::string_view value, std::string_view word);
