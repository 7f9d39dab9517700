#include "TestFolder.h"
#include "common/Packers.h"
#include "files/Archives.h"

#include <random>

using Bytes = std::vector<std::byte>;

static Bytes ToBytes(std::string_view text)
{
    const auto* bytes = reinterpret_cast<const std::byte*>(text.data());
    return {bytes, bytes + text.size()};
}

/// Something like text: long repeats, short ones and surprises.
static Bytes MakeSample(size_t size, unsigned seed = 1)
{
    std::mt19937 random(seed);
    Bytes bytes;
    while (bytes.size() < size)
    {
        const size_t length = 1 + random() % 80;
        if (bytes.size() > length && random() % 3)
        {
            const size_t from = random() % (bytes.size() - length);
            for (size_t i = 0; i < length; ++i)
                bytes.push_back(bytes[from + i]);
        }
        else
            for (size_t i = 0; i < length; ++i)
                bytes.push_back(std::byte(random() % 23));
    }
    bytes.resize(size);
    return bytes;
}

/// Streams worked out by hand: our own packers could be wrong in the same way as the unpackers.
TEST(Packing, ReadsTheFixedCodes)
{
    const auto unpack = [](PackMethod method, std::string_view stream)
    {
        const auto plain = Unpack(method, ToBytes(stream));
        return plain ? std::string(reinterpret_cast<const char*>(plain->data()), plain->size()) : "refused";
    };
    // Flags 00001111: "abc", then a match of 4 from ring place 4078 (the "a"),
    // then 3 from place 0 (still zeros).
    const std::string_view lzss("\x0B\0\0\0\x17"
                                "abc\xEE\xF1z\0\0",
                                13);
    EXPECT_EQ(unpack(PackMethod::Lzss, lzss), std::string("abcabcaz\0\0\0", 11));
    EXPECT_EQ(unpack(PackMethod::Lzss, lzss.substr(0, 12)), "refused");

    // "A" is 111001101 in the first tree, "3 bytes" 10001100 in the second and 10001100 in the first, the
    // last byte 000 000000.
    EXPECT_EQ(unpack(PackMethod::Lzhuf, std::string_view("\4\0\0\0\xE6\xC6\0\0", 8)), "AAAA");
    EXPECT_EQ(unpack(PackMethod::Lzhuf, std::string_view("\3\0\0\0\x8C\0\0", 7)), std::string(3, '\0'));
    EXPECT_EQ(unpack(PackMethod::Lzhuf, std::string_view("\xFF\xFF\xFF\x7F\0\0", 6)), "refused");
}

TEST(Packing, ComesBackUnchanged)
{
    std::vector<Bytes> samples = {{}, ToBytes("a"), Bytes(5000), MakeSample(300'000)};
    Bytes noise(70'000);
    std::mt19937 random(2);
    for (std::byte& b : noise)
        b = std::byte(random());
    samples.push_back(noise);
    Bytes repeats;
    for (size_t period = 1; period <= 40; ++period)
        for (size_t i = 0; i < 10 * period; ++i)
            repeats.push_back(noise[i % period + 40 * period]);
    samples.push_back(repeats);
    for (const PackMethod method : {PackMethod::Lzss, PackMethod::Lzhuf})
    {
        for (const Bytes& sample : samples)
        {
            const Bytes packed = Pack(method, sample);
            ASSERT_EQ(Unpack(method, packed), sample) << int(method) << ", " << sample.size() << " bytes";
            const auto cut = Unpack(method, std::span(packed).first(packed.size() - 1));
            ASSERT_EQ(cut, std::nullopt);
        }
    }
    EXPECT_LT(Pack(PackMethod::Lzhuf, samples[3]).size(), Pack(PackMethod::Lzss, samples[3]).size());
}

struct Archives : TestFolder
{
    /// Starts the game on a packed data folder.
    void Mount(const std::string& name, const Bytes& archive)
    {
        Write("pcdata/rudoz_2004.ark", "");
        Write("pcdata/" + name, archive);
        MountChannels(base);
    }
};

TEST_F(Archives, ServeTheirMembers)
{
    const Bytes big = MakeSample(50'000);
    const std::vector<ArchiveMember> members = {{"model.mesh", ToBytes("mesh"), PackMethod::Stored},
                                                {"big.tex", big, PackMethod::Lzss},
                                                {"tight.tex", big, PackMethod::Lzhuf},
                                                {"named.txt", ToBytes("named"), PackMethod::Stored, true},
                                                {"last.txt", big, PackMethod::Stored}};
    for (const PackMethod body : {PackMethod::Stored, PackMethod::Lzss, PackMethod::Lzhuf})
    {
        Mount("bikes/gp.ark", WriteArchive(members, body));
        Loader stored("bikes/gp/last.txt");
        stored.Seek(20'000);
        EXPECT_EQ(ReadWholeFile("Bikes\\GP/MODEL.mesh"), ToBytes("mesh"));
        EXPECT_EQ(ReadWholeFile("bikes/gp/NAMED.txt"), ToBytes("named"));
        EXPECT_EQ(ReadWholeFile("bikes/gp/big.tex"), big);
        EXPECT_EQ(ReadWholeFile("bikes/gp/tight.tex"), big);
        EXPECT_EQ(stored.ReadU8(), uint8_t(big[20'000])) << "members are read independently";
        EXPECT_EQ(readErrors, 0);

        EXPECT_EQ(Loader("(noassert)|bikes/gp/none").Error(), ChannelError::FileNotFound);
        EXPECT_EQ(Loader("(noassert)|bikes/none/none").Error(), ChannelError::FileNotFound);
        EXPECT_EQ(readErrors, 0);
        stored.Seek(50'000);
        EXPECT_EQ(stored.Error(), ChannelError::EndOfData) << "unlike in a loose file";
        readErrors = 0;
    }
}
