#include "core/Heap.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <random>
#include <string>
#include <thread>
#include <vector>

namespace
{
struct HeapTest : testing::Test
{
    HeapTest() { BeginHeapScope(GetGlobalHeap()); }
    ~HeapTest() { EndHeapScope(GetGlobalHeap()); }
};
}

static ptrdiff_t Distance(const void* a, const void* b)
{
    return static_cast<const char*>(b) - static_cast<const char*>(a);
}

TEST_F(HeapTest, LowestBlockThatFits)
{
    void* const a = AllocateMemory(100);
    void* const b = AllocateMemory(1000);
    void* const c = AllocateMemory(1);
    void* const d = AllocateMemory(1);
    EXPECT_EQ(Distance(a, b), 112 + 16);
    EXPECT_EQ(Distance(c, d), 32);

    FreeMemory(b);
    FreeMemory(a);
    EXPECT_EQ(AllocateMemory(1100), a) << "neighbours join";
    FreeMemory(a);
    EXPECT_EQ(AllocateMemory(0), a);
    FreeMemory(c);
    EXPECT_EQ(AllocateMemory(1), static_cast<char*>(a) + 32);
}

TEST_F(HeapTest, FirstFitAgainstAPlainList)
{
    // The model: one byte a granule, 1 where it is taken.
    constexpr size_t Granules = 40000;
    std::vector<char> taken(Granules + 1);
    EndHeapScope(GetGlobalHeap());
    BeginHeapScope(GetGlobalHeap(), Granules * 16); // in one piece, whatever other tests have left
    char* const base = static_cast<char*>(AllocateMemory(Granules * 16)) - 16;
    FreeMemory(base + 16);

    struct Block
    {
        char* memory;
        size_t granules;
    };
    std::vector<Block> blocks;
    std::mt19937 random(1);
    for (int step = 0; step < 4000; ++step)
    {
        if (random() % 5 < 3)
        {
            const size_t size = 17 + random() % 400, need = (size + 15) / 16 + 1;
            size_t at = 0, room = 0;
            for (size_t i = 0; i < Granules && room < need; ++i)
            {
                room = taken[i] ? 0 : room + 1;
                at = i + 1 - room;
            }
            ASSERT_EQ(room, need);
            const size_t granules = taken[at + need + 1] && !taken[at + need] ? need + 1 : need;
            char* const memory = static_cast<char*>(AllocateMemory(size));
            ASSERT_EQ(memory, base + at * 16 + 16) << "step " << step;
            std::fill_n(taken.begin() + at, granules, 1);
            std::fill_n(memory, size, char(0xCC));
            blocks.push_back({memory, granules});
        }
        else if (!blocks.empty())
        {
            std::swap(blocks[random() % blocks.size()], blocks.back());
            FreeMemory(blocks.back().memory);
            std::fill_n(taken.begin() + (blocks.back().memory - 16 - base) / 16, blocks.back().granules, 0);
            blocks.pop_back();
        }
    }
}

TEST_F(HeapTest, SizesOutOfDamagedFilesAreRefused)
{
    for (const size_t size :
         {size_t(0xFFFFFFFF), size_t(0xFFFFFFF1), size_t(0x80000000), size_t(-1), size_t(-16)})
        EXPECT_EQ(AllocateMemory(size), nullptr) << size;
    FreeMemory(nullptr);
}

TEST_F(HeapTest, FreedToItsOwner)
{
    void* const outer = AllocateMemory(64);
    BeginHeapScope(GetGlobalHeap());
    FreeMemory(outer);
    void* const inner = AllocateMemory(64);
    EXPECT_NE(inner, outer);
    EndHeapScope(GetGlobalHeap());
    EXPECT_EQ(AllocateMemory(64), outer);
}

TEST_F(HeapTest, TheNextLevelGetsTheSameMemory)
{
    std::vector<void*> levels[3];
    for (std::vector<void*>& blocks : levels)
    {
        BeginHeapScope(GetGlobalHeap());
        for (int i = 0; i < 100; ++i)
        {
            blocks.push_back(AllocateMemory(20000));
            std::fill_n(static_cast<char*>(blocks.back()), 20000, char(i));
        }
        EndHeapScope(GetGlobalHeap());
    }
    EXPECT_EQ(levels[1], levels[2]);
}

TEST_F(HeapTest, AScopeOfAGivenSize)
{
    char* const before = static_cast<char*>(AllocateMemory(1000));
    FreeMemory(before);
    BeginHeapScope(GetGlobalHeap(), 1000);
    const ptrdiff_t place = Distance(before, AllocateMemory(900));
    EXPECT_TRUE(place >= 0 && place < 100) << place;
    EXPECT_NE(AllocateMemory(100000), nullptr) << "it grows";
    BeginHeapScope(GetGlobalHeap(), 1);
    EXPECT_NE(AllocateMemory(1), nullptr);
    EndHeapScope(GetGlobalHeap());
    EndHeapScope(GetGlobalHeap());
}

TEST_F(HeapTest, EveryThreadHasItsOwn)
{
    std::atomic<int> mistakes = 0;
    const auto fill = [&](char mark)
    {
        for (int level = 0; level < 20; ++level)
        {
            BeginHeapScope(GetGlobalHeap());
            std::vector<char*> blocks;
            for (int i = 0; i < 500; ++i)
                std::fill_n(blocks.emplace_back(static_cast<char*>(AllocateMemory(100))), 100, mark);
            for (const char* const block : blocks)
                mistakes += std::count(block, block + 100, mark) != 100;
            if (level < 19) // the last scope ends with its thread
                EndHeapScope(GetGlobalHeap());
        }
    };
    std::thread other(fill, 'a'), third(fill, 'b');
    fill('c');
    EndHeapScope(GetGlobalHeap());
    other.join();
    third.join();
    EXPECT_EQ(mistakes, 0);
}

namespace
{
std::string ended;

struct Base
{
    virtual ~Base() = default;
};
struct Other
{
    virtual ~Other() = default;
    int value = 0;
};
struct Named : Other, Base
{
    explicit Named(const char* name) : name(name) {}
    ~Named() override { ended += name; }
    std::string name;
};
}

TEST_F(HeapTest, ObjectsEndWithTheirScopeNewestFirst)
{
    ended.clear();
    BeginHeapScope(GetGlobalHeap());
    NewInScope<Named>("a");
    Base* const b = NewInScope<Named>("b");
    OnScopeEnd([](void* text) { ended += static_cast<const char*>(text); }, const_cast<char*>("c"));
    const auto d = [](void*) { ended += "d"; };
    OnScopeEnd(d, nullptr);
    NewInScope<Named>("e");
    BeginHeapScope(GetGlobalHeap());
    NewInScope<Named>("f");
    CancelOnScopeEnd(d, nullptr);
    DeleteInScope(b); // known by its second base
    EXPECT_EQ(ended, "b");
    EndHeapScope(GetGlobalHeap());
    EXPECT_EQ(ended, "bf");
    EndHeapScope(GetGlobalHeap());
    EXPECT_EQ(ended, "bfeca");

    int* const number = NewInScope<int>(5);
    EXPECT_EQ(*number, 5);
    DeleteInScope(number);
    DeleteInScope(static_cast<Named*>(nullptr));
}

TEST_F(HeapTest, AnObjectMayEndAnotherWhileTheScopeEnds)
{
    struct Owner
    {
        ~Owner() { DeleteInScope(owned); }
        Named* owned;
    };
    ended.clear();
    BeginHeapScope(GetGlobalHeap());
    Named* const owned = NewInScope<Named>("x");
    NewInScope<Owner>(owned);
    EndHeapScope(GetGlobalHeap());
    EXPECT_EQ(ended, "x");
}
