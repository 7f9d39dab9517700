#include "input/KeyRing.h"

#include "platform/Clock.h"
#include "platform/Keys.h"
#include "platform/Window.h"

#include <gtest/gtest.h>

#include <string>

using platform::Event;

static void Type(char32_t character)
{
    HandleInputEvent({.kind = Event::Kind::Text, .character = character});
}

static void Press(int key, bool down = true, bool alt = false)
{
    HandleInputEvent({.kind = Event::Kind::Key, .down = down, .alt = alt, .key = key});
}

static std::u32string ReadAll()
{
    std::u32string all;
    while (const int32_t character = ReadKeyChar())
        all += char32_t(character);
    return all;
}

class KeyRing : public testing::Test
{
protected:
    KeyRing()
    {
        ResetKeyBuffer();
        platform::SleepUntil(platform::Ticks() + platform::TicksPerSecond / 5);
    }
    ~KeyRing() override { ResetKeyBuffer(); }
};

TEST_F(KeyRing, CollectsCharactersAndEditingKeys)
{
    Type(U'é');
    for (int key : {platform::KeyReturn, platform::KeyBackspace, platform::KeyEscape, platform::KeyLeft,
                    platform::KeyHome, platform::KeyDelete, platform::KeyUp, platform::KeyA})
        Press(key);
    Press(platform::KeyReturn, true, true); // Alt+Return
    Press(platform::KeyBackspace, false);
    Press(platform::KeyLeftCtrl);
    for (int key : {platform::KeyA, platform::KeyE, platform::KeyU})
        Press(key);
    EXPECT_EQ(ReadAll(), U"é\n\b\x1b\x03\x0e\x07\x0e\x0f\x1b");
}

TEST_F(KeyRing, KeepsTheFirstFifteen)
{
    for (char32_t c = U'a'; c <= U'p'; ++c)
        Type(c);
    EXPECT_EQ(ReadAll(), U"abcdefghijklmno");
}

TEST_F(KeyRing, DropsWhatWasMeantForTheScreenBefore)
{
    Type(U'a');
    ResetKeyBuffer();
    Type(U'b');
    EXPECT_EQ(ReadAll(), U"");
    platform::SleepUntil(platform::Ticks() + platform::TicksPerSecond / 5);
    Type(U'c');
    EXPECT_EQ(ReadAll(), U"c");
}

TEST_F(KeyRing, KnowsWhichKeysAreDown)
{
    Press(platform::KeyZ);
    Press(platform::KeyRightShift);
    EXPECT_TRUE(IsKeyDown('Z') && IsKeyDown(CodeShift) && !IsKeyDown('A'));
    Press(platform::KeyZ, false);
    EXPECT_FALSE(IsKeyDown('Z'));
}
