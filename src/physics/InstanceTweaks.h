#pragma once
// Settings of the loose objects beside the road.

#include "core/TweakVariables.h"
#include "physics/ObjectType.h"

struct InstanceTweaks
{
    // Of one type of object: its parameter file sets them just before its objects are made. Mass and type
    // stay for the next type, the others don't.
    FloatTweakVariable mass{"instance/mass", 0.5f, 0, 2}; ///< 0 fixes the object
    FloatTweakVariable cuboidX{"instance/cuboidx", 1, 0, 10};
    FloatTweakVariable cuboidY{"instance/cuboidy", 1, 0, 10};
    FloatTweakVariable cuboidZ{"instance/cuboidz", 1, 0, 10}; ///< edges of the box that gives the inertia
    IntTweakVariable renderState{"instance/renderstate", 0};  ///< extra bits for drawing it
    EnumTweakVariable<ObjectType> type{"instance/type", ObjectType::Invalid, objectTypeNames};

    // Of all.
    StringTweakVariable<80> fileName{"instances/filename", ""}; ///< empty: the track's own
    BoolTweakVariable render{"instances/render", true};
    FloatTweakVariable spinDamping{"instance/runtime/spinDamping", 0.99f, 0, 2}; ///< at every hit
    FloatTweakVariable upForce{"instance/runtime/upforce", 100, 0, 200};         ///< kick per unit of impulse
    FloatTweakVariable upForceClamp{"instance/runtime/upforce_clamp", 100, 0, 200};
};
extern InstanceTweaks instanceTweaks;
