#include "platform/Process.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>

#include <sys/wait.h>
#include <unistd.h>

TEST(NamedLock, OneHolderAndNoneAfterItsDeath)
{
    std::string folder = std::filesystem::temp_directory_path() / "tarvex-test-XXXXXX";
    ASSERT_TRUE(mkdtemp(folder.data()));
    setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t holder = fork();
    if (holder == 0)
    {
        platform::NamedLock lock;
        const char taken = lock.Take("game");
        if (write(ready[1], &taken, 1) == 1)
            pause();
        _exit(0);
    }
    char taken = 0;
    ASSERT_EQ(read(ready[0], &taken, 1), 1);
    EXPECT_TRUE(taken);

    platform::NamedLock lock, second;
    EXPECT_FALSE(lock.Take("game"));
    kill(holder, SIGKILL);
    waitpid(holder, nullptr, 0);
    EXPECT_TRUE(lock.Take("game"));
    EXPECT_FALSE(second.Take("game"));
    EXPECT_TRUE(second.Take("launcher"));
    lock.Release();
    EXPECT_TRUE(second.Take("game"));
    std::filesystem::remove_all(folder);
}

TEST(MessageBox, NeverWaitsWithoutADisplay)
{
    setenv("DISPLAY", ":99", 1); // a desktop may be there all the same
    testing::internal::CaptureStderr();
    platform::ShowMessageBox("Title", "Text");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Title: Text\n");
}
