// Links: files

#include "Ratio.h"
#include "common/Packers.h"
#include "core/Format.h"
#include "core/Heap.h"
#include "core/TweakVariables.h"
#include "files/Channels.h"
#include "files/Mount.h"

#include <cstring>
#include <deque>
#include <filesystem>
#include <random>
#include <string>
#include <unordered_map>
#include <vector>

/// A level's worth of blocks: many small ones, some large.
static void CompareHeap()
{
    std::mt19937 random(1);
    std::vector<size_t> sizes(100'000);
    for (size_t& size : sizes)
        size = 8 + random() % (random() % 20 ? 200 : 4000);
    std::vector<void*> blocks(sizes.size());
    const auto allocate = [&](void* (*function)(size_t))
    {
        for (size_t i = 0; i < sizes.size(); ++i)
            *static_cast<int*>(blocks[i] = function(sizes[i])) = 1;
    };

    Shortest allocating, ending, mallocs, frees;
    for (int i = 0; i < 30; ++i)
    {
        BeginHeapScope(GetGlobalHeap());
        allocating.Run([&] { allocate(AllocateMemory); });
        ending.Run([] { EndHeapScope(GetGlobalHeap()); });

        mallocs.Run([&] { allocate(std::malloc); });
        frees.Run(
            [&]
            {
                for (void* const block : blocks)
                    std::free(block);
            });
    }
    PrintRatio("allocate a level's 100,000 blocks", allocating, "malloc", mallocs);
    PrintRatio("end the level", ending, "free each block", frees, 0.05);
}

/// A heap full of holes: half of its blocks are gone, and blocks keep being replaced by others.
static void CompareFragmentedHeap()
{
    BeginHeapScope(GetGlobalHeap());
    const auto replace = [](void* (*allocate)(size_t), void (*free)(void*))
    {
        std::mt19937 random(1);
        std::vector<void*> blocks(20'000);
        for (void*& block : blocks)
            block = allocate(16 + random() % 500);
        for (size_t i = 0; i < blocks.size(); i += 2)
            free(blocks[i]), blocks[i] = nullptr;
        for (int i = 0; i < 100'000; ++i)
        {
            void*& block = blocks[random() % blocks.size()];
            free(block);
            block = random() % 2 ? allocate(16 + random() % 500) : nullptr;
        }
        for (void* const block : blocks)
            free(block);
    };
    Compare(
        "replace blocks between 10,000 holes", [&] { replace(AllocateMemory, FreeMemory); },
        "malloc and free", [&] { replace(std::malloc, std::free); });
    EndHeapScope(GetGlobalHeap());
}

static void CompareFormatter()
{
    constexpr int times = 20'000;
    char line[128];
    Compare(
        "format a line with three values",
        [&]
        {
            for (int i = 0; i < times; ++i)
            {
                FormatString(line, "Lap %d of %s: %.2f s\n", i, "Le Mans", i * 0.37);
                Keep(line);
            }
        },
        "snprintf",
        [&]
        {
            for (int i = 0; i < times; ++i)
            {
                std::snprintf(line, sizeof line, "Lap %d of %s: %.2f s\n", i, "Le Mans", i * 0.37);
                Keep(line);
            }
        },
        1);
}

static void CompareTweakRegistry()
{
    std::deque<std::string> keys;
    std::deque<IntTweakVariable> variables;
    std::unordered_map<std::string_view, TweakVariable*> map;
    const char* const folders[] = {"display/droplets/normal", "ai/speed", "pc/input", "sound/engine/volume"};
    for (int i = 0; i < 2000; ++i)
    {
        keys.push_back(std::string(folders[i % 4]) + "/setting" + std::to_string(i));
        map[keys.back()] = &variables.emplace_back(keys.back().c_str(), i);
    }
    std::deque<std::string> wanted; // copies: nobody gains from equal addresses
    for (int i = 0; i < 2000; ++i)
        wanted.push_back(keys[i * 787 % 2000]);
    Compare(
        "find each of 2,000 tweak variables",
        [&]
        {
            for (const std::string& key : wanted)
                Keep(FindTweakVariable(key.c_str()));
        },
        "unordered_map, exact keys",
        [&]
        {
            for (const std::string& key : wanted)
                Keep(map.find(key.c_str())->second);
        },
        1);
}

static void CompareLoader()
{
    std::vector<uint32_t> numbers(1'000'000);
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "tarvex-bench";
    std::filesystem::create_directories(folder / "pcdata");
    MountChannels(folder);
    Saver("data|numbers").Write(numbers.data(), numbers.size() * 4);
    Compare(
        "read 1,000,000 words one by one",
        [&]
        {
            Loader loader("data|numbers");
            for (uint32_t& number : numbers)
                number = loader.ReadU32();
        },
        "the file in one call", [&] { Loader("data|numbers").Read(numbers.data(), numbers.size() * 4); }, 3);
    std::filesystem::remove_all(folder);
}

/// A megabyte of what the game packs: settings in words, and tables of numbers.
static std::vector<std::byte> MakeData()
{
    std::mt19937 random(1);
    std::string data;
    while (data.size() < 1 << 20)
    {
        for (int i = 0; i < 50; ++i)
            data += FormatText("display/track/setting%d = %f\n", random() % 300, double(random() % 1000) / 8);
        for (int i = 0; i < 300; ++i)
        {
            const float number = float(random() % 2000) / 16;
            data.append(reinterpret_cast<const char*>(&number), sizeof number);
        }
    }
    const auto* const bytes = reinterpret_cast<const std::byte*>(data.data());
    return {bytes, bytes + data.size()};
}

static void CompareUnpackers()
{
    const std::vector<std::byte> data = MakeData();
    std::vector<std::byte> copy(data.size());
    const struct
    {
        const char* name;
        PackMethod method;
    } methods[] = {{"unpack a megabyte of LZSS", PackMethod::Lzss},
                   {"unpack a megabyte of LZHUF", PackMethod::Lzhuf}};
    for (const auto& [name, method] : methods)
    {
        const std::vector<std::byte> packed = Pack(method, data);
        const double milliseconds = Compare(
            name, [&] { Keep(Unpack(method, packed)->data()); }, "copy it",
            [&]
            {
                std::memcpy(copy.data(), data.data(), data.size());
                Keep(copy.data());
            });
        std::printf("    %.0f MB/s, from %.0f%% of the size\n", double(data.size()) / 1000 / milliseconds,
                    100.0 * double(packed.size()) / double(data.size()));
    }
}

int main()
{
    CompareHeap();
    CompareFragmentedHeap();
    CompareFormatter();
    CompareTweakRegistry();
    CompareLoader();
    CompareUnpackers();
}
