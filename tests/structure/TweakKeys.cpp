// A settings line reaches one variable, so each key is defined once in the whole program, and as one would write it.

#include "core/Strings.h"
#include "core/TweakVariables.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

namespace fs = std::filesystem;

/// The lines of the sources that hold the key as a literal. Keys that are put together at run time have none.
static std::string PlacesOf(const std::string& key)
{
    std::string places;
    for (const auto& entry : fs::recursive_directory_iterator("src"))
    {
        std::ifstream file(entry.path());
        std::string line;
        for (int number = 1; std::getline(file, line); ++number)
            if (line.find('"' + key + '"') != std::string::npos)
                places += "\n  " + entry.path().string() + ":" + std::to_string(number);
    }
    return places.empty() ? "\n  (no literal in src/)" : places;
}

TEST(Structure, TweakKeysAreDefinedOnce)
{
    const auto all = AllTweakVariables();
    for (size_t i = 1; i < all.size(); ++i)
    {
        const std::string key = all[i]->key, before = all[i - 1]->key;
        if (CompareTextNoCase(key.c_str(), before.c_str()) == 0)
            ADD_FAILURE() << key << " is defined twice:" << PlacesOf(key)
                          << (key == before ? "" : PlacesOf(before));
    }
}

TEST(Structure, TweakKeysHaveANameBetweenSlashes)
{
    for (const TweakVariable* variable : AllTweakVariables())
        EXPECT_EQ(('/' + std::string(variable->key) + '/').find("//"), std::string::npos) << variable->key;
}
