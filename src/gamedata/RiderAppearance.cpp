#include "gamedata/RiderAppearance.h"

#include "core/Strings.h"

#include <algorithm>

std::string LogoLayer::GetText() const
{
    return Latin1ToUtf8({text, std::find(std::begin(text), std::end(text), '\0')});
}

void LogoLayer::SetText(const std::string& newText)
{
    std::fill(std::begin(text), std::end(text), '\0');
    Utf8ToLatin1(newText.c_str()).copy(text, sizeof text);
}
