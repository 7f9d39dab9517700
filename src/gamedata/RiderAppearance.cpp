#include "gamedata/RiderAppearance.h"

#include <algorithm>

std::string LogoLayer::GetText() const
{
    return {text, std::find(std::begin(text), std::end(text), '\0')};
}

void LogoLayer::SetText(std::string_view newText)
{
    std::fill(std::begin(text), std::end(text), '\0');
    newText.copy(text, sizeof text);
}
