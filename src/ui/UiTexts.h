#pragma once
// The texts that every page may need. The message files hold them under these numbers.

#include "core/Texts.h"

constexpr TextId textSelect = 374, textBack = 388, textCancel = 389, textOk = 236;
constexpr TextId textSend = 2035;  ///< a line to the other players
constexpr TextId textMove = 863;   ///< beside the directions
constexpr TextId textChange = 514; ///< beside left and right
constexpr TextId textValue = 1773; ///< "%1: %2", a setting and its value
constexpr TextId textCase = 927, textDeleteLetter = 928, textDone = 929, textSpace = 930, textAccents = 931;
constexpr TextId textPadLost = 401;                                ///< %1 is its number
constexpr TextId textSmallLetters = 1526, textPlainLetters = 1527; ///< back from capitals and accents
