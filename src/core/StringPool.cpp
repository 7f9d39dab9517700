#include "core/StringPool.h"

#include <algorithm>
#include <deque>
#include <set>
#include <string>
#include <string_view>

/// Orders texts by their last character first, so that a text comes right before those that end in it.
struct FromTheEnd
{
    bool operator()(std::string_view a, std::string_view b) const
    {
        return std::lexicographical_compare(a.rbegin(), a.rend(), b.rbegin(), b.rend());
    }
};

Spaghetto InternText(const char* text)
{
    // Never destroyed: records in globals may still be read while the program ends.
    static auto& storage = *new std::deque<std::string>;
    static auto& pool = *new std::set<std::string_view, FromTheEnd>;

    const std::string_view wanted = text;
    auto place = pool.lower_bound(wanted);
    std::string_view found;
    if (place != pool.end() && place->ends_with(wanted))
        found = place->substr(place->size() - wanted.size());
    else
        found = storage.emplace_back(wanted);
    // A shared ending gets an entry too: asking again gives the same place, whatever came in between.
    pool.insert(place, found);
    return Spaghetto(found.data());
}
