#pragma once
// Value lists that grow while the scripts are read: a bike's class label and its engine sound are whatever
// the scripts call them, numbered in order of first appearance.

#include "core/TweakVariables.h"

#include <array>
#include <string_view>

class NameList
{
public:
    static constexpr int capacity = 32;
    /// Names keep their first `length` bytes.
    explicit constexpr NameList(size_t length) : length(length) { names.fill(""); }

    /// The number of a name, a new one at the end of the list.
    /// A full list, or a name of 80 bytes or more, gives 0.
    int FindOrAdd(std::string_view name);
    void Clear();

    int Count() const { return count; }
    /// The empty text for a number that no name has.
    const char* operator[](int i) const { return i >= 0 && i < count ? names[i] : ""; }
    /// With empty names after the last: a tweak variable may be made before the list is complete.
    EnumNames All() const { return names; }

private:
    size_t length;
    int count = 0;
    std::array<const char*, capacity> names{};
};

/// The labels of the bikes' classes. A label also names the picture of the parts
/// that all bikes of the class share.
extern NameList bikeCategories;
/// The kinds of engine sound; src/sound/ keeps a description for each.
extern NameList engineTypes;
