#include "core/FreeList.h"

#include <algorithm>

// Under the address sanitizer, nothing in free memory may be touched but the nodes.
#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif

struct FreeList::Node
{
    Node* left = nullptr;
    Node* right = nullptr;
    uint32_t size;     ///< of this block, in granules
    uint32_t largest;  ///< size below and including this node
    uint32_t priority; ///< never below that of a child

    char* End() { return reinterpret_cast<char*>(this) + size * Granule; }
    void Update()
    {
        largest = size;
        if (left)
            largest = std::max(largest, left->largest);
        if (right)
            largest = std::max(largest, right->largest);
    }
};

size_t FreeList::Largest() const
{
    return root ? root->largest * Granule : 0;
}

void* FreeList::TakeFirstFit(size_t& size)
{
    static_assert(sizeof(Node) <= SmallestBlock);
    if (Largest() < size)
        return nullptr;
    Node* const block = Take(root, uint32_t(size / Granule));
    size = block->size * Granule;
    ASAN_UNPOISON_MEMORY_REGION(block, size);
    return block;
}

/// Takes the first fit out of a tree that has one.
FreeList::Node* FreeList::Take(Node*& link, uint32_t size)
{
    Node* const node = link;
    Node* taken;
    if (node->left && node->left->largest >= size)
        taken = Take(node->left, size);
    else if (node->size < size)
        taken = Take(node->right, size);
    else if (node->size - size < SmallestBlock / Granule)
    {
        link = Join(node->left, node->right);
        return node;
    }
    else
    {
        // The rest takes the node's place: no other block lies between them.
        Node* const rest = reinterpret_cast<Node*>(reinterpret_cast<char*>(node) + size * Granule);
        ASAN_UNPOISON_MEMORY_REGION(rest, sizeof(Node));
        *rest = *node;
        rest->size -= size;
        rest->Update();
        node->size = size;
        link = rest;
        return node;
    }
    node->Update();
    return taken;
}

/// The address alone decides. It is stirred twice: after one product, blocks at some regular distances would
/// still have rising priorities and form a list instead of a tree.
static uint32_t RandomPriority(const void* block)
{
    constexpr uint64_t Golden = 0x9E3779B97F4A7C15;
    const uint64_t once = uint64_t(reinterpret_cast<uintptr_t>(block)) * Golden;
    return uint32_t((once ^ once >> 32) * Golden >> 32);
}

void FreeList::Add(void* block, size_t size)
{
    Node* before = nullptr;
    Node* after = nullptr;
    for (Node* node = root; node;)
    {
        if (node < block)
        {
            before = node;
            node = node->right;
        }
        else
        {
            after = node;
            node = node->left;
        }
    }

    if (after && static_cast<char*>(block) + size == reinterpret_cast<char*>(after))
    {
        size += after->size * Granule;
        Remove(root, after);
    }
    if (before && before->End() == block)
    {
        ASAN_POISON_MEMORY_REGION(block, size);
        before->size += uint32_t(size / Granule);
        for (Node* node = root;; node = before < node ? node->left : node->right)
        {
            node->largest = std::max(node->largest, before->size);
            if (node == before)
                return;
        }
    }
    Node* const node = static_cast<Node*>(block);
    ASAN_POISON_MEMORY_REGION(block, size);
    ASAN_UNPOISON_MEMORY_REGION(node, sizeof(Node));
    *node = {};
    node->size = node->largest = uint32_t(size / Granule);
    node->priority = RandomPriority(block);
    Insert(root, node);
}

void FreeList::Remove(Node*& link, Node* node)
{
    if (link == node)
    {
        link = Join(node->left, node->right);
        return;
    }
    Remove(node < link ? link->left : link->right, node);
    link->Update();
}

void FreeList::Insert(Node*& link, Node* node)
{
    if (link && link->priority >= node->priority)
        Insert(node < link ? link->left : link->right, node);
    else
    {
        Split(link, node, node->left, node->right);
        link = node;
    }
    link->Update();
}

/// Splits a tree into the nodes below and above an address.
void FreeList::Split(Node* tree, Node* at, Node*& below, Node*& above)
{
    if (!tree)
        below = above = nullptr;
    else if (tree < at)
    {
        below = tree;
        Split(tree->right, at, tree->right, above);
        tree->Update();
    }
    else
    {
        above = tree;
        Split(tree->left, at, below, tree->left);
        tree->Update();
    }
}

/// Joins two trees, the first of which lies below the second.
FreeList::Node* FreeList::Join(Node* below, Node* above)
{
    if (!below || !above)
        return below ? below : above;
    if (below->priority >= above->priority)
    {
        below->right = Join(below->right, above);
        below->Update();
        return below;
    }
    above->left = Join(below, above->left);
    above->Update();
    return above;
}
