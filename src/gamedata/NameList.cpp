#include "gamedata/NameList.h"

#include "core/StringPool.h"
#include "core/Strings.h"

constinit NameList bikeCategories(15), engineTypes(79);

int NameList::FindOrAdd(std::string_view name)
{
    if (name.size() >= 80)
        return 0;
    name = TruncateText(name, length);
    for (int i = 0; i < count; ++i)
        if (name == names[i])
            return i;
    if (count == capacity)
        return 0;
    names[count] = InternText(std::string(name).c_str()).Text();
    return count++;
}

void NameList::Clear()
{
    names.fill("");
    count = 0;
}
