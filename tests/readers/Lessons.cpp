#include "common/ByteWriter.h"
#include "files/Channels.h"
#include "race/lessons/Challenges.h"
#include "race/lessons/LessonFiles.h"
#include "readers/Readers.h"

static void PutPlace(ByteWriter& file)
{
    for (const float value : {1, 2, 3, 0, 0, 1, 4, 5, 6})
        file.Float(value);
}
static void PutText(ByteWriter& file, std::string_view text)
{
    file.Put(std::as_bytes(std::span(text)));
    file.U8(0);
}

/// One box of each kind.
static std::vector<std::byte> MakeEventBoxes()
{
    ByteWriter file;
    file.U32(6);
    for (uint32_t kind = 0; kind < 6; ++kind)
    {
        for (const uint32_t number : {kind, kind + 1, 0u, 0u})
            file.U32(number);
        PutPlace(file);
        for (const float value : {2, 2, 2})
            file.Float(value);
        if (kind == 1)
            for (const uint32_t number : {9u, 1u, 0u})
                file.U32(number);
        if (kind == 4)
            PutText(file, "brake_now");
    }
    return std::move(file.bytes);
}
static RegisterReader eventBoxes{{"boxes", MakeEventBoxes,
                                  [](const std::string& path)
                                  {
                                      Loader loader(path);
                                      return !ReadEventBoxes(loader).empty();
                                  }}};

static std::vector<std::byte> MakeChallengeArrows()
{
    ByteWriter file;
    file.U32(2);
    for (uint32_t i = 0; i < 2; ++i)
    {
        for (const float value : {1, 2, 3})
            file.Float(value);
        PutText(file, i ? "uturn" : "nothing");
        file.U32(i);
    }
    return std::move(file.bytes);
}
static RegisterReader challengeArrows{{"arrows", MakeChallengeArrows,
                                       [](const std::string& path)
                                       {
                                           Loader loader(path);
                                           return !ReadChallengeArrows(loader).empty();
                                       }}};

static std::vector<std::byte> MakeChallengeBoxes()
{
    static constexpr const char* words[] = {
        "enter",       "direction", "brake",       "burnout",        "endo",   "wheelie", "powerslide",
        "rumblestrip", "speed",     "start_timer", "any_bike_enter", "follow", "jump",    "beam"};
    ByteWriter file;
    for (const size_t number : {size_t(0), size_t(0), std::size(words)})
        file.U32(uint32_t(number));
    for (const char* word : words)
    {
        PutText(file, word);
        file.U32(1);
        PutText(file, "speed");
        PutText(file, "70");
        PutPlace(file);
        file.U32(0);
    }
    return std::move(file.bytes);
}
static RegisterReader challengeBoxes{{"challenge_boxes", MakeChallengeBoxes,
                                      [](const std::string& path)
                                      {
                                          Loader loader(path);
                                          return !ReadChallengeBoxes(loader, {}).empty();
                                      }}};
