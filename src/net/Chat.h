#pragma once
// What players say. Each machine numbers its own lines, and repeats the last ones until the others have confirmed them.

#include "net/Packets.h"

#include <deque>
#include <string>
#include <vector>

class Chat
{
public:
    /// How far another machine knows our lines, and we know its own.
    struct Progress
    {
        uint32_t confirmed = 0, received = 0;
    };

    /// Returns the line as all will read it.
    std::string Say(const std::string& line);
    /// The other machine needs nothing of what was said before.
    void Skip(Progress& other) const { other.confirmed = count; }
    void Write(OutputPacket& message, const Progress& other) const;
    /// Returns the lines that are new.
    std::vector<std::string> Read(InputPacket message, Progress& other) const;

private:
    std::deque<std::string> lines; ///< the last ones of this machine
    uint32_t count = 0;            ///< ever
};
