// Links: core
// Finding a tweak variable by key, beside std::unordered_map, which is given the exact keys.

#include "core/TweakVariables.h"

#include <benchmark/benchmark.h>

#include <deque>
#include <string>
#include <unordered_map>

struct Keys
{
    Keys()
    {
        const char* const folders[] = {"display/droplets/normal", "ai/speed", "pc/input",
                                       "sound/engine/volume"};
        for (int i = 0; i < 2000; ++i)
        {
            texts.push_back(std::string(folders[i % 4]) + "/setting" + std::to_string(i));
            map[texts.back()] = &variables.emplace_back(texts.back().c_str(), i);
        }
        for (int i = 0; i < 2000; ++i)
            wanted.push_back(texts[i * 787 % 2000]); // copies: nobody gains from equal addresses
    }
    std::deque<std::string> texts, wanted;
    std::deque<IntTweakVariable> variables;
    std::unordered_map<std::string, TweakVariable*> map;
};
static Keys keys;

static void FindInRegistry(benchmark::State& state)
{
    for (auto _ : state)
        for (const std::string& key : keys.wanted)
            benchmark::DoNotOptimize(FindTweakVariable(key.c_str()));
}
BENCHMARK(FindInRegistry);

static void FindInUnorderedMap(benchmark::State& state)
{
    for (auto _ : state)
        for (const std::string& key : keys.wanted)
            benchmark::DoNotOptimize(keys.map.find(key)->second);
}
BENCHMARK(FindInUnorderedMap);

BENCHMARK_MAIN();
