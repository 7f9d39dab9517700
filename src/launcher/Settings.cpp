#include "launcher/Settings.h"

#include "core/Strings.h"
#include "files/Channels.h"

#include <algorithm>
#include <charconv>
#include <initializer_list>

static constexpr const char* path = "exe(noassert)|tarvex.cfg";
static constexpr const char* newPath = "exe(noassert)|tarvex.cfg.new";

static bool SameText(std::string_view a, std::string_view b)
{
    return CompareTextNoCase(std::string(a).c_str(), std::string(b).c_str()) == 0;
}

bool IsWord(std::string_view value, std::string_view word)
{
    while (!value.empty() && IsBlank(value.back()))
        value.remove_suffix(1);
    return SameText(value, word);
}

// The file

void SettingsList::ReadLine(std::string_view line)
{
    line = line.substr(0, line.find('#'));
    const size_t equals = line.find('=');
    if (equals == line.npos)
        return;
    const auto keyEnd = std::find_if(line.begin(), line.begin() + equals, IsBlank);
    std::string_view value = line.substr(equals + 1);
    while (!value.empty() && IsBlank(value.front()))
        value.remove_prefix(1);
    // Without a key, as after a blank, the line sets nothing.
    if (keyEnd != line.begin())
        entries.push_back({std::string(line.begin(), keyEnd), std::string(value)});
}

void SettingsList::ReadSettingsFile()
{
    entries.clear();
    changed = false;
    ChannelError error;
    const std::vector<std::byte> bytes = ReadWholeFile(path, &error);
    isLocked = error != ChannelError::None && error != ChannelError::FileNotFound;
    std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    constexpr size_t longestLine = 1022; // the rest of a longer one is a line of its own
    while (!text.empty())
    {
        std::string_view line = text.substr(0, std::min(text.find('\n'), longestLine));
        text.remove_prefix(line.size());
        if (text.starts_with('\n'))
            text.remove_prefix(1);
        while (line.ends_with('\r'))
            line.remove_suffix(1);
        ReadLine(line);
    }
}

bool SettingsList::WriteSettingsFile()
{
    if (!changed)
        return true;
    if (isLocked)
        return false;
    std::string text;
    for (const Entry& entry : entries)
        text += entry.key + " = " + entry.value + "\n";
    Saver saver(newPath);
    saver.Write(text.data(), text.size());
    changed = !saver.Close() || ReplaceFile(newPath, path) != ChannelError::None;
    return !changed;
}

// Entries

const SettingsList::Entry* SettingsList::Find(std::string_view key) const
{
    const auto found = std::find_if(entries.begin(), entries.end(),
                                    [&](const Entry& entry) { return SameText(entry.key, key); });
    return found == entries.end() ? nullptr : &*found;
}

std::string SettingsList::GetSetting(std::string_view key, std::string_view otherwise) const
{
    const Entry* const entry = Find(key);
    return entry ? entry->value : std::string(otherwise);
}

int SettingsList::GetSettingInt(std::string_view key, int otherwise) const
{
    const Entry* const entry = Find(key);
    if (!entry)
        return otherwise;
    std::string_view value = entry->value;
    if (value.starts_with('+'))
        value.remove_prefix(1);
    int number = 0; // also for a value without digits
    std::from_chars(value.data(), value.data() + value.size(), number);
    return number;
}

bool SettingsList::GetSettingBool(std::string_view key, bool otherwise) const
{
    const Entry* const entry = Find(key);
    if (!entry)
        return otherwise;
    const std::initializer_list<const char*> yes = {"true", "yes", "on", "y", "1"};
    return std::any_of(yes.begin(), yes.end(), [&](const char* word) { return IsWord(entry->value, word); });
}

void SettingsList::SetSetting(std::string_view key, std::string_view value)
{
    changed = true;
    if (const Entry* const entry = Find(key))
        entries[size_t(entry - entries.data())].value = value;
    else
        entries.push_back({std::string(key), std::string(value)});
}

void SettingsList::AddMissing(const SettingsList& defaults)
{
    for (const Entry& entry : defaults.entries)
        if (!Find(entry.key))
            SetSetting(entry.key, entry.value);
}

void SettingsList::SetSettingInt(std::string_view key, int value)
{
    SetSetting(key, std::to_string(value));
}

void SettingsList::SetSettingBool(std::string_view key, bool value)
{
    SetSetting(key, value ? "true" : "false");
}
