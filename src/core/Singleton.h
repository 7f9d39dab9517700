#pragma once

namespace Idiom
{
/// The one object of a type of which the program has exactly one; made on first use, destroyed at exit.
template <class T>
struct Singleton
{
    static T& Instance()
    {
        static T instance;
        return instance;
    }
};
}
