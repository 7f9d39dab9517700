#pragma once
// Letters as outlines, from one or more font files that together make up a typeface.

#include "Path.h"

#include <filesystem>
#include <memory>
#include <span>

struct TypefaceStyle
{
    double weight = 700; ///< 100 to 900, for typefaces that vary
    double width = 100;  ///< percent
};

class Typeface
{
public:
    /// Throws when a file can't be used.
    Typeface(std::span<const std::filesystem::path> files, const TypefaceStyle& style);
    ~Typeface();

    /// In units of the type size, from a point on the base line, y downwards.
    struct Letter
    {
        Path outline;
        double advance = 0;
    };
    bool Has(char32_t code) const;
    /// The first file that has the letter gives it; a letter that none has is empty.
    Letter GetLetter(char32_t code) const;

private:
    struct Files;
    std::unique_ptr<Files> files;
};
