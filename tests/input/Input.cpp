#include "input/Input.h"

#include "files/AlignedStream.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

TEST(Input, HeldButtonsRepeat)
{
    for (int round = 0; round < 2; ++round)
    {
        Input input;
        input.buttons = ButtonUp | ButtonEnd;
        std::vector<int> pressed, repeated;
        for (int step = 0; step < 45; ++step)
        {
            input.UpdateEdges(false);
            if (input.pressed & ButtonUp)
                pressed.push_back(step);
            if (input.repeated & ButtonUp)
                repeated.push_back(step);
            EXPECT_EQ(bool(input.repeated & ButtonEnd), step == 0) << "only the low 16 repeat";
        }
        EXPECT_EQ(pressed, std::vector{0});
        EXPECT_EQ(repeated, (std::vector{0, 32, 38, 44}));
        input.buttons = 0;
        input.UpdateEdges(false);
    }
}

TEST(Input, RecordingsKeepWhatMovesTheBike)
{
    std::array<std::byte, 64> buffer{};
    AlignedStream writer(buffer), reader(buffer);
    Input played, replayed;
    played.steer = -5;
    played.previous = ButtonView;
    SerializeInputState(writer, played, true);
    EXPECT_EQ(writer.Position(), 16u);

    const auto step = [&](size_t size)
    {
        const size_t before = writer.Position();
        played.UpdateEdges(true);
        SerializeInputState(writer, played, false);
        EXPECT_EQ(writer.Position() - before, size);
        DeserializeInputState(reader, replayed, false);
        EXPECT_EQ(replayed.steer, played.steer);
        EXPECT_EQ(replayed.throttle, played.throttle);
    };
    DeserializeInputState(reader, replayed, true);
    EXPECT_EQ(replayed.previous, ButtonView);

    step(1); // nothing new
    played.buttons = ButtonView;
    step(1); // not worth a record
    played.buttons |= ButtonShiftUp;
    played.throttle = 200;
    played.steer = 127;
    step(10); // 18: change byte, two values, padding to 24, buttons
    EXPECT_EQ(replayed.buttons, ButtonView | ButtonShiftUp);
    EXPECT_EQ(replayed.pressed, ButtonView | ButtonShiftUp);
    played.buttons |= ButtonShiftDown;
    step(8);
    EXPECT_EQ(replayed.buttons, played.buttons);

    // A recording that breaks off reads as zeros.
    AlignedStream cut(std::span<std::byte>(buffer).first(3));
    DeserializeInputState(cut, replayed, true);
    EXPECT_TRUE(cut.Overflowed());
}
