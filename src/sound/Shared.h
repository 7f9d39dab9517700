#pragma once

#include <atomic>

/// A value that one thread sets and another reads, each whenever it likes.
template <class T>
class Shared
{
public:
    constexpr Shared(T value = T()) : value(value) {}
    operator T() const { return value.load(std::memory_order_relaxed); }
    T operator=(T newValue)
    {
        value.store(newValue, std::memory_order_relaxed);
        return newValue;
    }

private:
    std::atomic<T> value;
    static_assert(std::atomic<T>::is_always_lock_free);
};
