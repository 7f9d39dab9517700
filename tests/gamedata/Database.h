#pragma once
// A fixture over the game's own data scripts, loaded as at start-up.

#include "core/Log.h"
#include "core/Scripts.h"
#include "gamedata/BikeModels.h"
#include "gamedata/Liveries.h"
#include "gamedata/Riders.h"
#include "gamedata/Teams.h"
#include "gamedata/Tracks.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

/// The scripts of the built game.
inline std::filesystem::path ScriptFolder()
{
    return std::filesystem::path(std::getenv("BUILD_DIR")) / "game/pcdata/scripts";
}

inline std::string ReadScript(const std::string& name, const std::string& language = "English")
{
    std::ifstream file(ScriptFolder() / (name + "." + language + ".lua"), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// One of the game's scripts, run.
struct AssetScript : ScriptState
{
    explicit AssetScript(const std::string& name, const std::string& language = "English")
    {
        const std::string text = ReadScript(name, language);
        EXPECT_NE(text, "") << name;
        EXPECT_TRUE(Run(text, name.c_str())) << log;
    }

    /// What the game has logged since the last clearing.
    static inline std::string log;
    static void CatchLog()
    {
        log.clear();
        LogSink = [](const char* text) { log += text; };
    }
};

/// Fills the tables as at start-up.
inline void LoadDatabase()
{
    AssetScript::CatchLog();
    AssetScript teams("teams"), bikes("bikes"), riders("riders"), liveries("liveries"), trackScript("tracks");
    LoadTeams(teams);
    LoadBikeModels(bikes);
    LoadRiders(riders);
    LoadLiveryTables(liveries);
    LoadPixelLogoTable(liveries);
    LoadTrackDatabase(trackScript);
    EXPECT_EQ(AssetScript::log, "");
}

class Database : public testing::Test
{
protected:
    Database() { AssetScript::CatchLog(); }
    ~Database() override { LogSink = nullptr; }

    static void SetUpTestSuite() { LoadDatabase(); }
};
