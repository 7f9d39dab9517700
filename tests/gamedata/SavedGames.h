#pragma once
// A fixture over a base folder of its own, in which players sign in and their profiles and settings are kept.

#include "Database.h"
#include "TestFolder.h"
#include "core/Language.h"
#include "core/SettingsLines.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "platform/Files.h"

#include <algorithm>
#include <cstring>

class SavedGames : public TestFolder
{
protected:
    SavedGames()
    {
        AssetScript::CatchLog();
        Write(FormatText("pcdata/scripts/ailist.%s.lua", GetLanguageName()), ReadScript("ailist"));
        ExecuteConfigLine("load/do_load = true");
        ExecuteConfigLine("load/do_save = true");
        SaveFailedHook = [](const std::string&) { ++saveFailures; };
        saveFailures = 0;
        LoadSettings();
    }
    ~SavedGames() override
    {
        platform::FileFaultHook = nullptr;
        AskPlayerHook = nullptr;
        SignOutAllProfiles();
        ExecuteConfigLine("load/do_load = false");
        AssetScript tracks("tracks");
        InitSettings(tracks); // lets go of the file
        ExecuteConfigLine("load/do_save = false");
        SaveFailedHook = nullptr;
        LogSink = nullptr;
        EXPECT_EQ(readErrors, 0);
    }
    static void SetUpTestSuite() { LoadDatabase(); }

    /// As when the game starts.
    static void LoadSettings()
    {
        AssetScript tracks("tracks");
        InitSettings(tracks);
        int loaded = 0;
        LoadSettingsFile([&] { ++loaded; });
        EXPECT_EQ(loaded, 1);
    }

    /// Signs one player in.
    static PlayerProfile& SignIn(const std::string& name, int pad = 0)
    {
        EXPECT_TRUE(SignIn({{pad, name}}, SignInRule::OnePlayer));
        return GetPlayerProfile(pad);
    }
    static bool SignIn(const std::vector<JoiningPlayer>& players, SignInRule rule)
    {
        int calls = 0;
        bool signedIn = false;
        SignInPlayerProfiles(players, rule,
                             [&](bool good)
                             {
                                 ++calls;
                                 signedIn = good;
                             });
        EXPECT_EQ(calls, 1);
        return signedIn;
    }
    PlayerProfile& CreateAndSignIn(const std::string& name)
    {
        EXPECT_TRUE(CreateProfile(name));
        return SignIn(name);
    }

    /// From now on every step that changes the disk is counted, or fails when the disk is full.
    static void WatchDisk(bool full)
    {
        diskSteps = 0;
        diskIsFull = full;
        platform::FileFaultHook = [](const char* step, const std::string&)
        {
            diskSteps += std::strcmp(step, "close") != 0;
            const bool needsRoom = std::strcmp(step, "folder") != 0 && std::strcmp(step, "remove") != 0;
            return diskIsFull && needsRoom ? platform::FileError::DiskFull : platform::FileError::None;
        };
    }

    static inline int diskSteps = 0;
    static inline bool diskIsFull = false;
    static inline int saveFailures = 0;
};

/// Compares records byte by byte, and says where they first differ.
inline testing::AssertionResult SameBytes(const auto& a, const auto& b)
{
    static_assert(sizeof a == sizeof b);
    const auto *x = reinterpret_cast<const uint8_t*>(&a), *y = reinterpret_cast<const uint8_t*>(&b);
    const size_t same = size_t(std::mismatch(x, x + sizeof a, y).first - x);
    if (same == sizeof a)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "byte " << same << ": " << int(x[same]) << ", not " << int(y[same]);
}
