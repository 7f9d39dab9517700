// Links: app
//
// How long the game takes to show its first picture. Processor time, which a busy machine does not change, counts from
// the start of the process.

#include "app/CommandLine.h"
#include "app/FrameTick.h"
#include "app/StartUp.h"
#include "core/GameState.h"
#include "platform/Clock.h"
#include "platform/Files.h"

#include <cstdio>
#include <ctime>

int main(int count, char** words)
{
    const int64_t begin = platform::Ticks();
    ParseCommandLine({words + 1, size_t(count - 1)});
    InitGame(platform::ProgramFolder() + "../game");
    while (FrameCounter == 0)
        FrameTick();
    std::printf("first picture after %.0f ms, %.0f ms of processor time\n",
                double(platform::Ticks() - begin) * 1000 / platform::TicksPerSecond,
                double(std::clock()) * 1000 / CLOCKS_PER_SEC);
    ShutDown();
}
