#pragma once
// Race times, gaps and countdowns as texts. Times count steps of 1/60 s; 3,600 make a minute.

#include <string>

/// "1:05.25"; a negative or unset time reads "--:--.--".
std::string FormatTimeFormat(int ticks, int decimals, bool unset = false);
/// Seconds alone up to a minute, "12.50", and minutes beyond.
std::string FormatNumberFormat(int ticks, int decimals);

/// What is written before a difference of exactly zero.
enum class ZeroSign : char
{
    Blank = ' ',
    Plus = '+',
    Minus = '-'
};
/// "+0.75" or "-1:02.50".
std::string FormatSignedTimeFormat(int ticks, int decimals, ZeroSign zero = ZeroSign::Blank);

/// Text n, from 1, of the range of numbered texts: first, second, third...
const char* LookupNumberedText(int n);
