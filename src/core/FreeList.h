#pragma once
// The free blocks of a heap, ordered by address. The lowest block that is large enough serves a request, as
// if a plain list were walked, but the search takes only the logarithm of the number of blocks.
//
// The blocks form a treap inside the free memory itself: a search tree by address that random priorities keep
// balanced. Each node knows the largest block below it, which tells the search which side to take.

#include <cstddef>
#include <cstdint>

class FreeList
{
public:
    /// Every block starts at a multiple of this, and is a multiple of it long.
    static constexpr size_t Granule = 16;
    static constexpr size_t SmallestBlock = 32;

    /// The lowest block of at least `size` bytes, or null. What it has in excess stays free unless it is too
    /// small to be a block; `size` becomes the size of the block taken.
    void* TakeFirstFit(size_t& size);
    /// Adds a block and joins it with its free neighbours.
    void Add(void* block, size_t size);

    /// The size of the largest free block.
    size_t Largest() const;

private:
    struct Node;

    static Node* Take(Node*& link, uint32_t size);
    static void Remove(Node*& link, Node* node);
    static void Insert(Node*& link, Node* node);
    static void Split(Node* tree, Node* at, Node*& below, Node*& above);
    static Node* Join(Node* below, Node* above);

    Node* root = nullptr;
};
