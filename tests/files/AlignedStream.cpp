#include "files/AlignedStream.h"

#include <gtest/gtest.h>

TEST(AlignedStream, KeepsValuesAtTheirPlaces)
{
    std::byte buffer[32] = {};
    AlignedStream writer(buffer), sizes;
    for (AlignedStream* stream : {&writer, &sizes})
    {
        stream->SetPosition(5);
        stream->Write(uint8_t(7));
        stream->Write(uint32_t(8));
        stream->Write(uint16_t(9));
        stream->Write(Vector3{1, 2, 3});
        EXPECT_EQ(stream->Position(), 28u);
    }
    EXPECT_EQ(buffer[5], std::byte(7));
    EXPECT_EQ(buffer[8], std::byte(8));

    AlignedStream reader(buffer);
    reader.SetPosition(5);
    EXPECT_EQ(reader.Read<uint8_t>(), 7);
    EXPECT_EQ(reader.Read<uint32_t>(), 8u);
    EXPECT_EQ(reader.Read<uint16_t>(), 9);
    EXPECT_EQ(reader.Read<Vector3>(), (Vector3{1, 2, 3}));
}

TEST(AlignedStream, StopsForGoodWhenItIsFull)
{
    std::byte buffer[7] = {};
    AlignedStream stream(buffer);
    stream.Write(uint32_t(1));
    stream.Write(uint32_t(2));
    EXPECT_TRUE(stream.Overflowed());
    stream.Write(uint8_t(3));
    EXPECT_EQ(stream.Position(), 4u);
    EXPECT_EQ(buffer[4], std::byte(0));

    AlignedStream reader(buffer);
    reader.SetPosition(6);
    EXPECT_EQ(reader.Read<uint16_t>(), 0);
    EXPECT_TRUE(reader.Overflowed());
}
