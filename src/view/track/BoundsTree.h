#pragma once
// Finds those of many boxes that a point lies in, without asking each.

#include "physics/CollisionSkin.h"

#include <span>
#include <vector>

class BoundsTree
{
public:
    BoundsTree() = default;
    explicit BoundsTree(std::span<const Bounds> boxes);

    /// The numbers of the boxes around a point; their faces belong to them.
    std::vector<int> Find(const Vector3& point) const;

private:
    /// Holds two others, or a single box.
    struct Node
    {
        Bounds bounds;
        int children[2]{-1, -1};
        int box = -1;
    };
    int AddNode(std::span<const Bounds> boxes, std::span<const int> inside);

    std::vector<Node> nodes; ///< the root comes first
};
