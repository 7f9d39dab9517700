#pragma once

#include <forward_list>
#include <string>

/// Base of groups of settings whose keys differ only in their beginning. It keeps the keys, which must live
/// as long as the tweak variables.
class SettingsBlock
{
protected:
    explicit SettingsBlock(std::string prefix) : prefix(std::move(prefix)) {}
    const char* Key(const std::string& name) { return keys.emplace_front(prefix + name).c_str(); }

private:
    std::string prefix;
    std::forward_list<std::string> keys;
};
