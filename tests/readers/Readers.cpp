#include "readers/Readers.h"

#include "TestFolder.h"
#include "core/Log.h"
#include "platform/Files.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstring>
#include <random>
#include <unistd.h>

std::vector<ReaderCase>& ReaderCases()
{
    static std::vector<ReaderCase> cases;
    return cases;
}

static void PrintTo(const ReaderCase& reader, std::ostream* out)
{
    *out << reader.name;
}

class Readers : public TestFolder, public testing::WithParamInterface<ReaderCase>
{
protected:
    Readers()
    {
        LogSink = [](const char*) {};
        writes = 0;
        platform::FileFaultHook = [](const char*, const std::string&)
        {
            ++writes;
            return platform::FileError::None;
        };
        std::signal(SIGALRM,
                    [](int)
                    {
                        constexpr std::string_view message = "A reader does not come back.\n";
                        [[maybe_unused]] const auto written = write(2, message.data(), message.size());
                        std::abort();
                    });
    }
    ~Readers() override { platform::FileFaultHook = nullptr; }

    /// Gives the reader a file; a hang ends the test program.
    bool Accepts(const std::vector<std::byte>& content)
    {
        const std::string name = std::string("readers/") + GetParam().name;
        Write("pcdata/" + name, content);
        alarm(20);
        const bool accepted = GetParam().read("data(noassert)|" + name);
        alarm(0);
        return accepted;
    }

    static inline int writes = 0;
};

TEST_P(Readers, AcceptTheValidFile)
{
    EXPECT_TRUE(Accepts(GetParam().make()));
    EXPECT_EQ(writes, 0);
}

TEST_P(Readers, SurviveFilesThatAreCut)
{
    const std::vector<std::byte> valid = GetParam().make();
    constexpr size_t maxCuts = 500;
    for (size_t i = 0; i < std::min(valid.size(), maxCuts); ++i)
    {
        // All lengths of a small file; of a large one those near both ends, and samples between.
        size_t length = i;
        if (valid.size() > maxCuts && i >= maxCuts / 4)
            length = i >= maxCuts * 3 / 4 ? valid.size() - (maxCuts - i) : i * valid.size() / maxCuts;
        const bool accepted = Accepts({valid.begin(), valid.begin() + long(length)});
        ASSERT_FALSE(accepted && GetParam().refusesCuts) << "cut to " << length << " of " << valid.size();
    }
    EXPECT_EQ(writes, 0);
}

TEST_P(Readers, SurviveDamagedBytes)
{
    using Clock = std::chrono::steady_clock;
    const std::vector<std::byte> valid = GetParam().make();
    std::mt19937 random(1);
    const auto start = Clock::now();
    // A slow reader gets fewer files, but some hundred in any case.
    for (int i = 0; i < 3000 && (i < 300 || Clock::now() - start < std::chrono::seconds(5)); ++i)
    {
        std::vector<std::byte> damaged = valid;
        if (i % 4 == 0 && damaged.size() >= 4)
        {
            // The value that a count or a position must not have.
            const uint32_t values[] = {0xFFFFFFFF, 0x7FFFFFFF, 0x80000000, 0x10000, 0};
            std::memcpy(&damaged[random() % (damaged.size() - 3)], &values[random() % std::size(values)], 4);
        }
        else
            for (int bits = i % 4 == 1 ? 8 : 1; bits > 0; --bits)
                damaged[random() % damaged.size()] ^= std::byte(1 << random() % 8);
        Accepts(damaged);
    }
    EXPECT_EQ(writes, 0);
}

INSTANTIATE_TEST_SUITE_P(Files, Readers, testing::ValuesIn(ReaderCases()),
                         [](const auto& reader)
                         {
                             std::string name = reader.param.name;
                             std::replace_if(
                                 name.begin(), name.end(), [](char c) { return !std::isalnum(c); }, '_');
                             return name;
                         });
