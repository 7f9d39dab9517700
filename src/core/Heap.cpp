#include "core/Heap.h"

#include "core/FreeList.h"
#include "core/Log.h"

#include <algorithm>
#include <cstdlib>

using detail::ScopeRelease;

class Heap;

namespace
{
/// In front of every block handed out.
struct alignas(16) BlockHeader
{
    size_t size; ///< including this header
    Heap* owner;
};

/// At the beginning of every piece of memory that a heap cuts its blocks from.
struct alignas(16) Chunk
{
    Chunk* next;
    size_t size; ///< including this record
    bool lent;   ///< a block of the heap below; otherwise memory of the system
};
}

class Heap
{
public:
    /// With a heap below, takes a block of it, or with size 0 all that is free there.
    explicit Heap(Heap* below, size_t size = 0);
    /// Runs the release functions and gives the memory back.
    ~Heap();
    Heap(const Heap&) = delete;
    Heap& operator=(const Heap&) = delete;

    BlockHeader* Allocate(size_t payload);
    void Free(BlockHeader* block) { free.Add(block, block->size); }

    Heap* const below;
    ScopeRelease* newestRelease = nullptr;

private:
    bool Grow(size_t need);
    void AddChunk(void* memory, size_t size, bool lent);

    FreeList free;
    Chunk* chunks = nullptr;
};

Heap::Heap(Heap* below, size_t size) : below(below)
{
    if (!below)
        return;
    const auto takeBlock = [&](size_t payload)
    {
        if (BlockHeader* const block = below->Allocate(payload))
            AddChunk(block + 1, block->size - sizeof(BlockHeader), true);
    };
    constexpr size_t TooSmall = sizeof(BlockHeader) + sizeof(Chunk) + FreeList::SmallestBlock;
    if (size)
        takeBlock(sizeof(Chunk) + FreeList::SmallestBlock + size);
    else
        while (below->free.Largest() >= TooSmall)
            takeBlock(below->free.Largest() - sizeof(BlockHeader));
}

Heap::~Heap()
{
    while (ScopeRelease* const call = newestRelease)
    {
        detail::Unregister(*call);
        call->release(call->object);
    }
    while (Chunk* const chunk = chunks)
    {
        chunks = chunk->next;
        if (chunk->lent)
            below->Free(reinterpret_cast<BlockHeader*>(chunk) - 1);
        else if (below)
            below->AddChunk(chunk, chunk->size, false); // the next level needs it again
        else
            std::free(chunk);
    }
}

BlockHeader* Heap::Allocate(size_t payload)
{
    size_t size = std::max((payload + 15) / 16 * 16 + sizeof(BlockHeader), FreeList::SmallestBlock);
    void* memory = free.TakeFirstFit(size);
    if (!memory && Grow(size))
        memory = free.TakeFirstFit(size);
    return memory ? new (memory) BlockHeader{size, this} : nullptr;
}

bool Heap::Grow(size_t need)
{
    constexpr size_t Unit = 256 * 1024;
    const size_t size = (2 * need + Unit - 1) / Unit * Unit;
    void* const memory = std::malloc(size);
    if (memory)
        AddChunk(memory, size, false);
    return memory;
}

void Heap::AddChunk(void* memory, size_t size, bool lent)
{
    chunks = new (memory) Chunk{chunks, size, lent};
    free.Add(chunks + 1, size - sizeof(Chunk));
}

class AllocationContext
{
public:
    ~AllocationContext()
    {
        while (top->below)
            EndHeapScope(*this);
        delete top;
    }

    Heap* top = new Heap(nullptr);
};

AllocationContext& GetGlobalHeap()
{
    struct Owner
    {
        ~Owner()
        {
            // Static objects may free memory after main() has returned: the main thread's heaps stay.
            if (!OnMainThread())
                delete context;
        }
        AllocationContext* context = new AllocationContext;
    };
    static thread_local Owner owner;
    return *owner.context;
}

void BeginHeapScope(AllocationContext& context, size_t size)
{
    context.top = new Heap(context.top, size);
}

void EndHeapScope(AllocationContext& context)
{
    Heap* const ended = context.top;
    if (!ended->below)
        return;
    // The scope stays on top while its release functions run: they may look for each other, and cancel each other.
    Heap* const below = ended->below;
    delete ended;
    context.top = below;
}

void* AllocateMemory(size_t size)
{
    // Nothing in the game comes near this; sizes out of damaged files do.
    constexpr size_t LargestRequest = 0x7FFFFFFF;
    if (size > LargestRequest)
        return nullptr;
    BlockHeader* const block = GetGlobalHeap().top->Allocate(size);
    return block ? block + 1 : nullptr;
}

void FreeMemory(void* memory)
{
    if (!memory)
        return;
    BlockHeader* const block = static_cast<BlockHeader*>(memory) - 1;
    block->owner->Free(block);
}

void detail::Register(ScopeRelease& call)
{
    // The call lies at the beginning of a block and belongs to the block's heap.
    ScopeRelease*& newest = (reinterpret_cast<BlockHeader*>(&call) - 1)->owner->newestRelease;
    call.older = newest;
    call.link = &newest;
    if (newest)
        newest->link = &call.older;
    newest = &call;
}

void detail::Unregister(ScopeRelease& call)
{
    *call.link = call.older;
    if (call.older)
        call.older->link = call.link;
}

void OnScopeEnd(void (*release)(void*), void* object)
{
    if (void* const memory = AllocateMemory(sizeof(ScopeRelease)))
        detail::Register(*new (memory) ScopeRelease{release, object, nullptr, nullptr});
}

void CancelOnScopeEnd(void (*release)(void*), void* object)
{
    for (const Heap* heap = GetGlobalHeap().top; heap; heap = heap->below)
        for (ScopeRelease* call = heap->newestRelease; call; call = call->older)
            if (call->release == release && call->object == object)
            {
                detail::Unregister(*call);
                FreeMemory(call);
                return;
            }
}
