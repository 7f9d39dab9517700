#pragma once
// From the things a player holds to what a rider does. Each of four players has devices; once a step they are
// read into the player's input record, which menus, bikes and replays use.
//
//     PlayerInput.h        the players' records, and who has which devices
//     HardwareDevice.h     one device
//     ControlMaps.h        which control does what
//     ControllerMapping.h  the devices that the launcher has given to each player
//     KeyRing.h            typed characters and the mouse; Keys.h names the keys
//
// Rules of the house:
// - A step sees one record: PollInput() fills it before the step, and nobody reads a device in between.
// - Riding follows the control maps (ControlMaps.h), which a player can change. Menus always listen to the
//   same keys and buttons.
// - Without the keyboard focus nothing is held: ClearAllInput().
// - Typed characters come from the window, not from a player's devices.

#include <array>
#include <cstdint>

class AlignedStream;

/// Bits of the buttons word. The low 16 repeat while they are held.
enum InputButton : uint32_t
{
    ButtonShiftUp = 0x2, ///< for one step per press, as are shifting down and pausing
    ButtonShiftDown = 0x4,
    ButtonView = 0x8,
    ButtonGlanceBack = 0x10,
    ButtonLeft = 0x20, ///< menu directions
    ButtonRight = 0x40,
    ButtonUp = 0x80,
    ButtonDown = 0x100,
    ButtonSelect = 0x200,
    ButtonBack = 0x400,
    ButtonExtra = 0x800,
    ButtonStart = 0x1000, ///< no device has it: select and back do its work
    ButtonPause = 0x4000,
    ButtonArrowUp = 0x8000, ///< the same directions once more
    ButtonArrowDown = 0x10000,
    ButtonArrowLeft = 0x20000,
    ButtonArrowRight = 0x40000,
    ButtonEnd = 0x80000,
    ButtonCopy = 0x2000000, ///< the C key
    ButtonPaste = 0x4000000,
    ButtonDelete = 0x8000000,
};

/// What a rider does with the controls in one step.
struct RiderInput
{
    uint32_t buttons = 0;   ///< held
    int8_t steer = 0;       ///< -127 left to 127 right
    int8_t rider = 0;       ///< the rider's weight, -127 back to 127 forward
    uint8_t throttle = 0;   ///< 0 to 255, like all pedals
    uint8_t brake = 0;      ///< both wheels
    uint8_t frontBrake = 0; ///< added to the common one
    uint8_t backBrake = 0;
    uint8_t analogue4 = 0; ///< recorded and merged like the others; no device moves it
    int8_t menuX = 0;      ///< -127, 0 or 127, from the menu directions
    int8_t menuY = 0;
    int8_t stick2X = 0;      ///< in menus: a pad's right stick, or the keypad's 4 and 6, 2 and 8
    int8_t stick2Y = 0;      ///< up is positive
    uint8_t leftControl = 0; ///< 255 while the Ctrl key is held
    uint8_t rightControl = 0;

    bool operator==(const RiderInput&) const = default;
};

/// A rider's input over time. Computer riders, replays and the network fill the record themselves.
class Input : public RiderInput
{
public:
    /// Nothing held, nothing remembered.
    void Clear();
    /// Works out what was pressed since the last step. `deriveAxes`: the menu axes follow from the buttons.
    void UpdateEdges(bool deriveAxes);

    uint32_t pressed = 0;            ///< held now and not in the previous step
    uint32_t repeated = 0;           ///< pressed, and again every 6 steps when held for 32
    uint32_t previous = 0;           ///< the buttons of the previous step
    std::array<int, 16> heldSteps{}; ///< of each low button; 0 while it is up
    int idleSteps = 0;               ///< since anything was held or moved
    int forceFeedbackAge = 0;        ///< steps since the motors were last set
    RiderInput recorded;             ///< as the replay's stream last had it
};

/// Copies one rider's record to another: everything but the Ctrl keys and the replay's memory.
void CopyInputRecord(const Input& from, Input& to);

/// One step of a recording: the whole record, or what has changed since the last one.
void SerializeInputState(AlignedStream& stream, Input& input, bool full);
void DeserializeInputState(AlignedStream& stream, Input& input, bool full);
