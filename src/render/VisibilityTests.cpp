#include "render/VisibilityTests.h"

#include "render/Texture.h"

#include <array>
#include <memory>

class VisibilityTest : public LosableResource
{
public:
    VisibilityTest() { VisibilityTest::Restore(); }

    void Lose() override
    {
        query = {};
        issued = false;
    }
    void Restore() override
    {
        query = platform::PixelQuery::Make();
        issued = false;
    }

    platform::PixelQuery query;
    bool issued = false; ///< ended, and not read yet
};

static std::unique_ptr<std::array<VisibilityTest, VisibilityTestCount>> tests;

void CreateVisibilityTests()
{
    tests = std::make_unique<std::array<VisibilityTest, VisibilityTestCount>>();
}

static VisibilityTest* Find(int slot)
{
    return tests && slot >= 0 && slot < VisibilityTestCount ? &(*tests)[slot] : nullptr;
}

void BeginVisibilityQuery(int slot)
{
    if (VisibilityTest* test = Find(slot); test && test->query)
    {
        test->query.Begin();
        test->issued = false;
    }
}

void EndVisibilityQuery(int slot)
{
    if (VisibilityTest* test = Find(slot); test && test->query)
        test->issued = test->query.End();
}

bool GetVisibilityQueryResult(int slot, uint32_t& pixels, uint32_t fallback)
{
    VisibilityTest* test = Find(slot);
    if (!test)
        return false;
    if (!test->query)
    {
        pixels = fallback;
        return true;
    }
    if (!test->issued || !test->query.GetResult(pixels))
        return false;
    test->issued = false;
    return true;
}
