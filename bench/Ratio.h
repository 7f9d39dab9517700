#pragma once
// Compares a piece of the game with a plain reference, measured in turn so that a busy machine slows both.

#include <algorithm>
#include <chrono>
#include <cstdio>

/// Keeps the compiler from dropping what nobody reads.
template <class T>
void Keep(const T& value)
{
    asm volatile("" : : "g"(&value) : "memory");
}

/// The shortest of some runs, in milliseconds.
class Shortest
{
public:
    template <class Work>
    void Run(const Work& work)
    {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        milliseconds = std::min(milliseconds, time.count());
    }
    double milliseconds = 1e9;
};

/// One line of the table: how many times the reference's time the game takes, and how many it may take.
/// Without an aim the line only informs.
inline void PrintRatio(const char* what, const Shortest& game, const char* reference, const Shortest& other,
                       double aim = 0)
{
    const double ratio = game.milliseconds / other.milliseconds;
    std::printf("%-40s %8.3f ms   %-26s %8.3f ms   ratio %6.3f", what, game.milliseconds, reference,
                other.milliseconds, ratio);
    if (aim > 0)
        std::printf("  (aim %.3g)%s", aim, ratio > aim ? "  MISSED" : "");
    std::printf("\n");
}

/// Measures both in turn, prints their line and returns the game's time in milliseconds.
template <class Game, class Reference>
double Compare(const char* what, const Game& game, const char* referenceName, const Reference& reference,
               double aim = 0)
{
    Shortest times[2];
    for (int i = 0; i < 30; ++i)
    {
        times[0].Run(game);
        times[1].Run(reference);
    }
    PrintRatio(what, times[0], referenceName, times[1], aim);
    return times[0].milliseconds;
}
