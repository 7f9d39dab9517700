#pragma once
// The pictures that players stick on their bikes and leathers, by their numbers in the table of logos.

#include "render/Texture.h"

#include <map>

class LogoPictures
{
public:
    /// Reads a picture when it is wanted for the first time. Null for a number that no logo has.
    Texture* Find(int logo);
    void Clear() { pictures.clear(); }

private:
    std::map<int, std::unique_ptr<Texture>> pictures;
};
