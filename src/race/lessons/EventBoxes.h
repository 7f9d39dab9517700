#pragma once
// Places along the road where a lesson or a challenge waits for the rider. Seen from above they are rectangles; they
// have no height.

#include "core/Maths.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class Loader;

struct BoxShape
{
    Vector3 centre;
    Vector3 axis{0, 0, 1};        ///< along its length, which is z; of length 1
    Vector3 halfExtents{1, 1, 1}; ///< metres

    /// Strictly inside: not on a side.
    bool Contains(const Vector3& point) const;
};
static_assert(sizeof(BoxShape) == 36);

/// An arrow that stands over the road.
struct RoadArrow
{
    Vector3 position; ///< of its foot
    float spare[6]{};
    uint32_t id = 0;
};
static_assert(sizeof(RoadArrow) == 40);

/// A box of a riding lesson.
struct EventBox
{
    enum class Kind : uint32_t
    {
        Plain,
        Arrow, ///< shows an arrow, except while the rider is in it
        Jump,
        Brake,   ///< the rider must stop in it
        Message, ///< shows a text while the rider is in it
        Fail,    ///< ends the lesson
    };
    static constexpr int arrowPictures = 10;

    /// False when the file is broken.
    bool Load(Loader& loader, Kind kind);
    bool Contains(const Vector3& point) const { return shape.Contains(point); }
    /// Once a tick: arrows and messages fade in and out.
    void Update(const Vector3& rider);
    void Reset();

    Kind kind = Kind::Plain;
    uint32_t id = 0;
    uint32_t before = 0; ///< 0 begins a chain of boxes
    uint32_t next = 0;   ///< id of the next one in the chain
    BoxShape shape;
    int alpha = 0; ///< of its arrow or text, 0 to 255

    // An arrow

    int picture = -1;
    uint32_t arrowId = 0;
    bool isAlwaysShown = false;
    const RoadArrow* arrow = nullptr; ///< null: there is none with this id

    std::string text; ///< of a message
};

/// What message boxes can say, from the script "eventbox_messages". Once, at start-up.
void LoadEventBoxMessages();
/// Empty for an unknown name.
std::string_view FindEventBoxMessage(std::string_view name);

/// A text up to its zero byte. A longer one means that the file is broken.
std::string ReadText(Loader& loader, size_t longest = 255);
