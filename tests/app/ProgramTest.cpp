// The real game, started off-screen from the folder that a player would copy.

#include "core/Locks.h"
#include "platform/Process.h"

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

class ProgramTest : public testing::Test
{
protected:
    void SetUp() override
    {
        folder = fs::temp_directory_path() / ("tarvex-" + std::to_string(getpid()));
        fs::remove_all(folder);
        const fs::path game = fs::absolute(std::getenv("BUILD_DIR")) / "game";
        fs::copy(game, folder); // without the folders in it
        fs::create_directory(folder / "pcdata");
        for (const fs::directory_entry& data : fs::directory_iterator(game / "pcdata"))
            fs::create_symlink(data.path(), folder / "pcdata" / data.path().filename());
        fs::remove(folder / "tarvex.log");
        setenv("XDG_RUNTIME_DIR", folder.c_str(), 1); // a game that is being played does not count
    }
    void TearDown() override { fs::remove_all(folder); }

    pid_t Start(std::initializer_list<const char*> words = {}, const char* videoDriver = "offscreen")
    {
        const std::string program = (folder / "tarvex").string();
        std::vector<char*> arguments = {const_cast<char*>(program.c_str())};
        for (const char* word : words)
            arguments.push_back(const_cast<char*>(word));
        arguments.push_back(nullptr);
        const pid_t child = fork();
        if (child == 0)
        {
            setenv("SDL_VIDEODRIVER", videoDriver, 1);
            unsetenv("DISPLAY"); // no message box waits for somebody
            unsetenv("WAYLAND_DISPLAY");
            execv(program.c_str(), arguments.data());
            _exit(127);
        }
        return child;
    }
    /// The exit code; -1 when the game did not end by itself.
    static int WaitFor(pid_t child)
    {
        int status = 0;
        for (int tenths = 0; tenths < 300; ++tenths)
        {
            if (waitpid(child, &status, WNOHANG) == child)
                return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
        kill(child, SIGKILL);
        waitpid(child, &status, 0);
        return -1;
    }
    std::string Log() const
    {
        std::ifstream file(folder / "tarvex.log");
        return {std::istreambuf_iterator<char>(file), {}};
    }
    /// Waits until the log says that the game has its screen.
    bool HasStarted() const
    {
        for (int tenths = 0; tenths < 300; ++tenths)
        {
            if (Log().find("Set vmode") != std::string::npos)
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
        return false;
    }

    fs::path folder;
};

TEST_F(ProgramTest, StartsPlaysAndClosesInOrder)
{
    std::ofstream(folder / "tarvex.cfg") << "vmode/width = 800\nvmode/height = 600\n"; // from the launcher
    const pid_t game =
        Start({"vmode/windowed = true", "debug/start_mode = frontend", "run/speed = 10", "--help"});
    ASSERT_TRUE(HasStarted()) << Log();
    std::this_thread::sleep_for(std::chrono::seconds(3));

    const pid_t second = Start();
    EXPECT_EQ(WaitFor(second), 1) << "a second copy refuses to start";

    kill(game, SIGTERM);
    EXPECT_EQ(WaitFor(game), 0);
    EXPECT_TRUE(Log().ends_with("Shutting down\nQuitting WinMain()\n")) << Log().substr(Log().size() - 500);
    EXPECT_EQ(Log().find("Fatal error"), std::string::npos);
    EXPECT_NE(Log().find("Unknown command-line word: --help\n"), std::string::npos);
    EXPECT_NE(Log().find("Set vmode 800x600"), std::string::npos) << "as chosen in the launcher";
}

TEST_F(ProgramTest, RefusesToStartBesideTheLauncher)
{
    platform::NamedLock launcher;
    ASSERT_TRUE(launcher.Take(launcherLockName));
    EXPECT_EQ(WaitFor(Start()), 1);
    EXPECT_EQ(Log(), "") << "the log of a game that runs is left alone";
}

TEST_F(ProgramTest, SaysWhyThereIsNoWindow)
{
    EXPECT_EQ(WaitFor(Start({}, "nonsense")), 1);
    EXPECT_NE(Log().find("The game can't open a window\n\nnonsense not available"), std::string::npos)
        << Log();
}

TEST_F(ProgramTest, SaysWhichFileIsMissing)
{
    fs::remove_all(folder / "pcdata/text"); // which the game reads first
    EXPECT_EQ(WaitFor(Start()), 1);
    EXPECT_NE(Log().find("text/English.msg"), std::string::npos) << Log();
}
