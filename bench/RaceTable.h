#pragma once
// What tables of many races have in common: which races they show, and how these are ridden side by side.

#include "../tests/race/WholeRace.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <sys/wait.h>
#include <unistd.h>

/// Whatever is not named is ridden in all its kinds.
struct RaceTable
{
    std::vector<const char*> tracks{"lemans_2004", "tokyoex_2004"};
    std::vector<Weather> weathers{Weather::Sunny, Weather::Cloudy, Weather::Rainy};
    std::vector<AIDifficulty> difficulties{AIDifficulty::Easy, AIDifficulty::Normal, AIDifficulty::Hard,
                                           AIDifficulty::Legend};
    int laps = 3;
    int seeds = 1, firstSeed = 1; ///< races that differ by chance alone
    int processes = 4;

    /// "track=tokyoex_2004 weather=2 difficulty=4 seeds=3"; other words are settings of the game.
    void Read(int count, char** words)
    {
        for (char* const word : std::span(words, size_t(count)))
        {
            const char* const value = std::strchr(word, '=');
            const std::string_view name(word, value ? size_t(value - word) : 0);
            const int number = value ? std::atoi(value + 1) : 0;
            if (name == "track")
                tracks = {value + 1};
            else if (name == "weather")
                weathers = {Weather(number)};
            else if (name == "difficulty")
                difficulties = {AIDifficulty(number)};
            else if (name == "laps")
                laps = number;
            else if (name == "seeds")
                seeds = number;
            else if (name == "seed")
                firstSeed = number;
            else if (name == "processes")
                processes = number;
            else
                ExecuteConfigLine(word, false, true);
        }
    }

    /// Prints what the jobs 0 to `count` - 1 print, in that order. A race has the program's globals to itself, so each
    /// job is a process.
    template <class Job>
    void Print(size_t count, Job job) const
    {
        std::deque<int> running; ///< where to read what each prints
        const auto finish = [&]
        {
            char text[4096];
            for (ssize_t size; (size = read(running.front(), text, sizeof text)) > 0;)
                std::fwrite(text, 1, size_t(size), stdout);
            std::fflush(stdout);
            close(running.front());
            running.pop_front();
            wait(nullptr);
        };
        std::fflush(stdout);
        for (size_t i = 0; i < count; ++i)
        {
            if (running.size() == size_t(processes))
                finish();
            int ends[2];
            if (pipe(ends) != 0)
                return std::perror("pipe");
            if (fork() == 0)
            {
                dup2(ends[1], STDOUT_FILENO);
                job(i);
                std::fflush(stdout);
                _exit(0);
            }
            close(ends[1]);
            running.push_back(ends[0]);
        }
        while (!running.empty())
            finish();
    }
};
