#include "net/Chat.h"

#include "net/Players.h"

#include <algorithm>

constexpr size_t longestLine = 89, keptLines = 8;

std::string Chat::Say(const std::string& line)
{
    lines.push_back(CleanText(line, longestLine));
    if (lines.size() > keptLines)
        lines.pop_front();
    ++count;
    return lines.back();
}

void Chat::Write(OutputPacket& message, const Progress& other) const
{
    message.Put(other.received);
    const uint32_t oldest = count - uint32_t(lines.size()) + 1;
    for (uint32_t line = std::max(other.confirmed + 1, oldest); line <= count; ++line)
    {
        const std::string& text = lines[line - oldest];
        message.Put(line);
        message.Write({reinterpret_cast<const uint8_t*>(text.c_str()), text.size() + 1});
    }
}

std::vector<std::string> Chat::Read(InputPacket message, Progress& other) const
{
    std::vector<std::string> heard;
    other.confirmed = std::max(other.confirmed, std::min(message.Get<uint32_t>(), count));
    while (message.Left() > sizeof(uint32_t))
    {
        const auto number = message.Get<uint32_t>();
        std::string text;
        while (const char c = message.Get<char>())
            text += c;
        if (message.IsShort() || number <= other.received) // it is sent until we have confirmed it
            continue;
        other.received = number;
        if (!text.empty())
            heard.push_back(CleanText(text, longestLine));
    }
    return heard;
}
