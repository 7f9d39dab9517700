#include "view/track/BoundsTree.h"

#include <array>
#include <numeric>

/// Those beyond the mean on the longest axis, and the others; alternately where all are in one place.
static std::array<std::vector<int>, 2> Split(std::span<const Bounds> boxes, std::span<const int> inside,
                                             const Vector3& size)
{
    const int axis = size.x > size.y && size.x > size.z ? 0 : size.y > size.z ? 1 : 2;
    const auto middle = [&](int box)
    { return (boxes[size_t(box)].min[axis] + boxes[size_t(box)].max[axis]) / 2; };
    float sum = 0;
    for (const int box : inside)
        sum += middle(box);

    std::array<std::vector<int>, 2> halves;
    for (const int box : inside)
        halves[middle(box) > sum / float(inside.size()) ? 0 : 1].push_back(box);
    if (halves[0].empty() || halves[1].empty())
    {
        halves = {};
        for (size_t i = 0; i < inside.size(); ++i)
            halves[i % 2].push_back(inside[i]);
    }
    return halves;
}

BoundsTree::BoundsTree(std::span<const Bounds> boxes)
{
    std::vector<int> all(boxes.size());
    std::iota(all.begin(), all.end(), 0);
    if (!all.empty())
        AddNode(boxes, all);
}

int BoundsTree::AddNode(std::span<const Bounds> boxes, std::span<const int> inside)
{
    const size_t at = nodes.size();
    Node node;
    for (const int box : inside)
        node.bounds.Add(boxes[size_t(box)]);
    nodes.push_back(node);
    if (inside.size() == 1)
    {
        nodes[at].box = inside[0];
        return int(at);
    }
    const auto halves = Split(boxes, inside, node.bounds.max - node.bounds.min);
    for (int i = 0; i < 2; ++i)
    {
        const int child = AddNode(boxes, halves[size_t(i)]); // moves the nodes
        nodes[at].children[i] = child;
    }
    return int(at);
}

std::vector<int> BoundsTree::Find(const Vector3& point) const
{
    std::vector<int> found, left;
    if (!nodes.empty())
        left.push_back(0);
    while (!left.empty())
    {
        const auto& [bounds, children, box] = nodes[size_t(left.back())];
        left.pop_back();
        const auto isWithin = [&](int axis)
        { return bounds.min[axis] <= point[axis] && point[axis] <= bounds.max[axis]; };
        if (!isWithin(0) || !isWithin(1) || !isWithin(2))
            continue;
        if (box >= 0)
            found.push_back(box);
        else
            left.insert(left.end(), {children[0], children[1]});
    }
    return found;
}
