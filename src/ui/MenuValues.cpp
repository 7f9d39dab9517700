#include "ui/MenuValues.h"

std::string IntValue::ValueText(int value) const
{
    return format ? format(value) : std::to_string(value);
}

std::string EnumValue::ValueText(int value) const
{
    const size_t choice = size_t(value + offset);
    return choice < choices.size() ? choices[choice].text : std::string();
}
void IntValue::Open(ScreenResult, int) {}
void EnumValue::Open(ScreenResult, int) {}
