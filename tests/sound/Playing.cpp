#include "sound/Listening.h"

class SoundPlaying : public Listening
{
};

TEST_F(SoundPlaying, AMenuSoundIsHeardOnceAndEverySampleIsThere)
{
    EXPECT_EQ(Peak(Hear(5)), 0);
    PlaySound(Sample::MenuRow);
    EXPECT_GT(Peak(Hear(5)), 500);
    Hear(120);
    EXPECT_EQ(Peak(Hear(5)), 0);
    for (int i = 0; i < sampleCount; ++i)
        EXPECT_GT(DataOf(Sample(i)).FrameCount(), 100u) << i;
}

TEST_F(SoundPlaying, MusicPlaysUntilItIsStopped)
{
    StartStream(StreamKind::Music, "frontend");
    Hear(1);
    LetDecode();
    EXPECT_GT(Peak(Hear(60)), 1000);
    StopStream(StreamKind::Music);
    EXPECT_FALSE(IsStreamPlaying(StreamKind::Music));
    LetDecode();
    Hear(2);
    EXPECT_EQ(Peak(Hear(10)), 0);
}

TEST_F(SoundPlaying, MusicThatIsMissingIsSilent)
{
    StartStream(StreamKind::Music, "nobody_wrote_this");
    Hear(1);
    LetDecode();
    EXPECT_EQ(Peak(Hear(10)), 0);
    EXPECT_FALSE(IsStreamPlaying(StreamKind::Music));
}
