#pragma once
// The game's heaps. Memory of a level is not freed piece by piece: the level runs inside a heap scope, and
// the end of the scope gives everything back at once, in reverse order of creation, destructors included.
//
//     BeginHeapScope(GetGlobalHeap());
//     auto* track = NewInScope<Track>(name);   // may own ordinary containers: its destructor runs at the end
//     EndHeapScope(GetGlobalHeap());           // track is gone
//
// Ordinary containers allocate with new and must not live on a scope heap without an owner made
// by NewInScope.

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>

/// A stack of heaps. The top one, the current heap, serves the allocations.
class AllocationContext;

/// The calling thread's own: heaps take no locks. Memory is freed by the thread that allocated it.
AllocationContext& GetGlobalHeap();

/// Opens a scope on top of the current heap. Size 0 takes every free block of the heap below; with any size
/// the scope grows when it has to.
void BeginHeapScope(AllocationContext& context, size_t size = 0);
/// Runs the scope's release functions, newest first, and gives its memory back to the heap below.
void EndHeapScope(AllocationContext& context);

/// From the current heap, aligned to 16 bytes; null when there is no memory.
void* AllocateMemory(size_t size);
/// Back to the heap that gave it, whichever scope is current. Null is ignored.
void FreeMemory(void* memory);

/// Calls `release(object)` when the current scope ends.
void OnScopeEnd(void (*release)(void*), void* object);
/// Cancels one such call, wherever in the stack of scopes it was made.
void CancelOnScopeEnd(void (*release)(void*), void* object);

namespace detail
{
/// A call that a heap makes when it ends.
struct alignas(16) ScopeRelease
{
    void (*release)(void*);
    void* object;
    ScopeRelease* older;
    ScopeRelease** link; ///< what points to this one
};

void Register(ScopeRelease& call);
void Unregister(ScopeRelease& call);

/// The object as it was made, whatever base class it is known by.
template <class T>
void* WholeObject(T* object)
{
    if constexpr (std::is_polymorphic_v<T>)
        return dynamic_cast<void*>(object);
    else
        return object;
}
}

/// Makes an object that lives until the current scope ends; null when there is no memory.
template <class T, class... Arguments>
T* NewInScope(Arguments&&... arguments)
{
    static_assert(alignof(T) <= 16);
    if constexpr (std::is_trivially_destructible_v<T>)
    {
        void* const memory = AllocateMemory(sizeof(T));
        return memory ? new (memory) T(std::forward<Arguments>(arguments)...) : nullptr;
    }
    else
    {
        // The call that ends the object lies before it, so that DeleteInScope finds it at once.
        void* const memory = AllocateMemory(sizeof(detail::ScopeRelease) + sizeof(T));
        if (!memory)
            return nullptr;
        auto* const end = static_cast<detail::ScopeRelease*>(memory);
        T* const object = new (end + 1) T(std::forward<Arguments>(arguments)...);
        new (end)
            detail::ScopeRelease{[](void* ended) { static_cast<T*>(ended)->~T(); }, object, nullptr, nullptr};
        detail::Register(*end);
        return object;
    }
}

/// Ends an object made by NewInScope before its scope does.
/// A base class must have a virtual destructor, as with delete.
template <class T>
void DeleteInScope(T* object)
{
    if (!object)
        return;
    if constexpr (std::is_trivially_destructible_v<T>)
        FreeMemory(object);
    else
    {
        static_assert(!std::is_polymorphic_v<T> || std::has_virtual_destructor_v<T> || std::is_final_v<T>);
        auto* const end = static_cast<detail::ScopeRelease*>(detail::WholeObject(object)) - 1;
        detail::Unregister(*end);
        end->release(end->object);
        FreeMemory(end);
    }
}
