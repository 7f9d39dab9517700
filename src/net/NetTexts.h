#pragma once
// The texts of this folder. The message files hold them under these numbers.

#include "gamedata/TextIds.h"

constexpr TextId textHasJoined = 701, textHasLeft = 702;             ///< %1
constexpr TextId textIsCommentator = 1475, textNoCommentator = 1476; ///< %1

// Why a session has ended

constexpr TextId textGameFull = 865, textDisconnected = 226, textDisconnectedForGood = 227,
                 textHostHasLeft = 866, textConnectionLost = 867, textNoAnswer = 870;

constexpr TextId textNotAnnounced = 1098;
