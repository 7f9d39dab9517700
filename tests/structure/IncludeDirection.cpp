// The folders of src/ form a house: each may include only what stands below it.

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <string>

namespace fs = std::filesystem;

/// For each folder those that it may include, as the table in CMakeLists.txt says.
static std::map<std::string, std::set<std::string>> ReadHouse()
{
    std::map<std::string, std::set<std::string>> below;
    std::ifstream file("CMakeLists.txt");
    const std::regex entry(R"re(^module\((.*)\))re");
    std::smatch match;
    for (std::string line; std::getline(file, line);)
        if (std::regex_search(line, match, entry))
        {
            std::istringstream words(match[1]);
            std::string name;
            words >> name;
            std::set<std::string> all = {name};
            for (std::string other; words >> other;)
                all.merge(std::set(below.at(other)));
            below[name] = all;
        }
    return below;
}

TEST(Structure, IncludesNeverGoUp)
{
    const auto mayInclude = ReadHouse();
    const std::regex include(R"re(^\s*#include "([a-z]+)/)re");
    int checked = 0;
    for (const auto& entry : fs::recursive_directory_iterator("src"))
    {
        if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp")
            continue;
        const fs::path relative = fs::relative(entry.path(), "src");
        const std::string folder = relative.begin()->string();
        if (relative.has_parent_path() == false)
            continue; // an entry file may include everything
        ASSERT_TRUE(mayInclude.contains(folder)) << "unknown folder src/" << folder;

        std::ifstream file(entry.path());
        std::string line;
        std::smatch match;
        for (int number = 1; std::getline(file, line); ++number)
            if (std::regex_search(line, match, include))
            {
                ++checked;
                EXPECT_TRUE(mayInclude.at(folder).contains(match[1]))
                    << entry.path().string() << ":" << number << " includes upwards: " << line;
            }
    }
    EXPECT_GT(checked, 0);
}

/// Only the platform layer knows the machine.
TEST(Structure, SystemHeadersStayInThePlatformLayer)
{
    const std::regex foreign(
        R"re(^\s*#include <(SDL2?/|SDL|epoxy/|GL/|EGL/|sys/|unistd|fcntl|dirent|theora/|arpa/|netinet/))re");
    for (const auto& entry : fs::recursive_directory_iterator("src"))
    {
        const std::string path = entry.path().generic_string();
        if (!entry.is_regular_file() || path.starts_with("src/platform/"))
            continue;
        std::ifstream file(entry.path());
        std::string line;
        for (int number = 1; std::getline(file, line); ++number)
            EXPECT_FALSE(std::regex_search(line, foreign)) << path << ":" << number << ": " << line;
    }
}

/// The launcher's settings are worked out and tested without windows.
TEST(Structure, OnlyDialogsKnowTheirToolkit)
{
    const std::regex toolkit(R"re(^\s*#include (<(FL|X11|fontconfig)/|"launcher/Widgets.h"))re");
    const std::regex dialog(R"re(src/launcher/(\w+Dialog|Widgets|Launcher|SettingsLists)\.(cpp|h))re");
    for (const auto& entry : fs::recursive_directory_iterator("src"))
    {
        const std::string path = entry.path().generic_string();
        if (!entry.is_regular_file() || std::regex_match(path, dialog))
            continue;
        std::ifstream file(entry.path());
        std::string line;
        for (int number = 1; std::getline(file, line); ++number)
            EXPECT_FALSE(std::regex_search(line, toolkit)) << path << ":" << number << ": " << line;
    }
}
