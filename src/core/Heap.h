#pragma once
// The game's heaps. Memory of a level is not freed piece by piece: the level runs inside a heap scope, and
// the end of the scope gives everything back at once, in reverse order of creation, destructors included.
//
//     BeginHeapScope(GetGlobalHeap());
//     auto* track = NewInScope<Track>(name);   // may own ordinary containers: its destructor runs at the end
//     EndHeapScope(GetGlobalHeap());           // track is gone
//
// Ordinary containers allocate with new and must not live on a scope heap without an owner made by
// NewInScope.

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>

class Heap;

/// A stack of heaps for one thread. The top one serves the allocations.
struct AllocationContext;

AllocationContext& GetGlobalHeap();
/// Chooses the context of the calling thread; the stream thread of the sound engine has one of its own.
extern AllocationContext& (*AllocationContextHook)();

/// Opens a scope on top of the current heap. Size 0 takes every free block of the heap below.
void BeginHeapScope(AllocationContext& context, size_t size = 0);
/// Runs the scope's release functions, newest first, and gives its memory back to the heap below.
void EndHeapScope(AllocationContext& context);

/// From the current heap of the caller's context, aligned to 16 bytes; null when there is no memory.
void* AllocateMemory(size_t size);
/// Back to the heap that gave it, whichever scope is current. Null is ignored.
void FreeMemory(void* memory);

/// Calls `release(object)` when the current scope ends.
void OnScopeEnd(void (*release)(void*), void* object);
/// Takes one such call back, wherever in the stack of scopes it was made.
void CancelOnScopeEnd(void (*release)(void*), void* object);

namespace detail
{
template <class T>
void DestroyInScope(void* object)
{
    static_cast<T*>(object)->~T();
}
}

/// Makes an object that lives until the current scope ends; null when there is no memory.
template <class T, class... Arguments>
T* NewInScope(Arguments&&... arguments)
{
    static_assert(alignof(T) <= 16);
    void* memory = AllocateMemory(sizeof(T));
    if (!memory)
        return nullptr;
    T* object = new (memory) T(std::forward<Arguments>(arguments)...);
    if constexpr (!std::is_trivially_destructible_v<T>)
        OnScopeEnd(detail::DestroyInScope<T>, object);
    return object;
}

/// Ends an object made by NewInScope before its scope does.
template <class T>
void DeleteInScope(T* object)
{
    if (!object)
        return;
    if constexpr (!std::is_trivially_destructible_v<T>)
    {
        CancelOnScopeEnd(detail::DestroyInScope<T>, object);
        object->~T();
    }
    FreeMemory(object);
}
