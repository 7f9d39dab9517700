#include "files/Backends.h"

#include <algorithm>
#include <cstdlib>

ChannelPath::ChannelPath(std::string_view text) : text(text), path(text)
{
    const size_t bar = text.find('|');
    if (bar == std::string_view::npos)
        return;
    path = text.substr(bar + 1);
    root = text.substr(0, bar);
    if (const size_t bracket = root.find('('); bracket != std::string_view::npos)
    {
        options = root.substr(bracket + 1);
        options = options.substr(0, options.find(')'));
        root = root.substr(0, bracket);
    }
}

std::optional<std::string_view> ChannelPath::Option(std::string_view key) const
{
    constexpr std::string_view separators = " \t\r\n\f\v,;";
    for (std::string_view rest = options; !rest.empty();)
    {
        rest.remove_prefix(std::min(rest.find_first_not_of(separators), rest.size()));
        const std::string_view option = rest.substr(0, rest.find_first_of(separators));
        rest.remove_prefix(option.size());
        if (!option.starts_with(key))
            continue;
        const std::string_view value = option.substr(key.size());
        if (value.empty() || (value[0] >= '0' && value[0] <= '9'))
            return value;
        if (value[0] == '=')
            return value.substr(1);
    }
    return std::nullopt;
}

int OptionNumber(std::string_view value)
{
    return int(std::strtol(std::string(value).c_str(), nullptr, 0));
}

bool ChannelPath::Switch(std::string_view key) const
{
    const std::optional<std::string_view> value = Option(key);
    return value && (value->empty() || OptionNumber(*value) != 0);
}
