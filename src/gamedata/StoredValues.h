#pragma once
// Saved files are images of memory, and their hash only shows that nobody has changed them by accident. So one
// pass right after loading puts every value on which something relies into its range, with these functions.

#include "core/Strings.h"

#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little, "saved files are little-endian");

/// Gives a number that lies outside of its range another value.
template <class T>
void KeepInRange(T& value, auto low, auto high, auto otherwise)
{
    if (!(value >= T(low) && value <= T(high))) // also when it is not a number at all
        value = T(otherwise);
}

/// A switch in a byte of its own.
inline void NormaliseSwitch(uint8_t& value)
{
    value = value != 0;
}

/// Ends a text inside its field.
template <size_t Size>
void TerminateText(char (&text)[Size])
{
    if (!std::memchr(text, 0, Size))
        CopyText(text, std::string(text, Size));
}
