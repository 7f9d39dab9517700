#pragma once
// What a body is for whoever hits it. Parameter files name these types, replays and sounds use the numbers.

#include "core/TweakVariables.h"

enum class ObjectType : int
{
    Plop,
    Body,
    Bike,
    Cone,
    Barrel,
    AdBoard,
    CornerMarker,
    Checkpoint,
    Jump,
    Invalid,
};

extern const EnumNames objectTypeNames;

/// Cones, barrels, boards, markers and checkpoints: the loose objects beside the road.
constexpr bool IsPlacedObject(ObjectType type)
{
    return type >= ObjectType::Cone && type <= ObjectType::Checkpoint;
}
