#include "files/LoadRequests.h"

#include <gtest/gtest.h>

static int loads;
static int LoadNumber(const std::string& name)
{
    ++loads;
    return int(name.size());
}
static float LoadReal(const std::string&)
{
    return 0.5f;
}

TEST(LoadRequests, LoadEachFileOnce)
{
    LoadRequestList list;
    int a = 0, b = 0, c = 0, upper = 0;
    float real = 0;
    list.Add<LoadNumber>("abc", a);
    list.Add<LoadNumber>("ABC", upper);
    list.Add<LoadNumber>("ab", b);
    list.Add<LoadReal>("abc", real);
    list.Add<LoadNumber>("abc", c);
    loads = 0;
    list.Process();
    EXPECT_EQ(loads, 3);
    EXPECT_EQ(a + b + c + upper, 3 + 2 + 3 + 3);
    EXPECT_EQ(real, 0.5f);
    list.Process();
    EXPECT_EQ(loads, 3);
}
