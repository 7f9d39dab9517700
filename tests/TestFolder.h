#pragma once
// A fixture for tests that use files: an empty base folder with every channel mounted on it. Errors that
// would end the program are counted instead.
//
//     struct Profiles : TestFolder {};
//     TEST_F(Profiles, AreSaved) { Write("pcdata/text/a.txt", "abc"); ... EXPECT_EQ(readErrors, 0); }

#include "files/Channels.h"
#include "files/Mount.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

/// A new one, which its test removes.
inline std::filesystem::path MakeTestFolder()
{
    // In memory where the machine offers it: tests write thousands of small files.
    const std::filesystem::path memory = "/dev/shm";
    std::string pattern =
        (exists(memory) ? memory : std::filesystem::temp_directory_path()) / "tarvex-test-XXXXXX";
    return mkdtemp(pattern.data());
}

class TestFolder : public testing::Test
{
protected:
    TestFolder()
    {
        std::filesystem::create_directories(base / "pcdata");
        readErrors = 0;
        ReadErrorHook = [](ChannelError error, const std::string& path)
        {
            ++readErrors;
            lastReadError = error;
            lastErrorPath = path;
        };
        MountChannels(base);
    }
    ~TestFolder() override
    {
        ReadErrorHook = nullptr;
        std::filesystem::remove_all(base);
    }

    /// Writes a whole file below the base folder, folders included.
    void Write(const std::string& path, std::string_view content) const
    {
        std::filesystem::create_directories((base / path).parent_path());
        std::ofstream(base / path, std::ios::binary) << content;
    }
    void Write(const std::string& path, const std::vector<std::byte>& content) const
    {
        Write(path, std::string_view(reinterpret_cast<const char*>(content.data()), content.size()));
    }
    std::string Read(const std::string& path) const
    {
        std::ifstream file(base / path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    bool Exists(const std::string& path) const { return std::filesystem::exists(base / path); }

    const std::filesystem::path base = MakeTestFolder();
    static inline int readErrors = 0;
    static inline ChannelError lastReadError = ChannelError::None;
    static inline std::string lastErrorPath;
};
