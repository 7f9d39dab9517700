// The beginning of every test program. Each can be started by hand, in the project's folder: it finds the built game and
// needs neither screen nor loudspeakers. Variables that are already set stay, such as SDL_VIDEODRIVER=x11 to watch.

#include <gtest/gtest.h>

#include <cstdlib>

int main(int argumentCount, char** arguments)
{
    setenv("BUILD_DIR", BUILD_DIR, 0);
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    testing::InitGoogleTest(&argumentCount, arguments);
    return RUN_ALL_TESTS();
}
