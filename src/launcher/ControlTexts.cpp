// What actions are called in each language.

#include "launcher/Controllers.h"
#include "launcher/Texts.h"

#include <iterator>

const char* ActionText(Action action)
{
    static constexpr Text texts[] = {
        Text::Accelerate,      Text::Brake,      Text::AccelerateAndBrake,
        Text::Steering,        Text::RiderLean,  Text::FrontBrake,
        Text::RearBrake,       Text::ShiftUp,    Text::ShiftDown,
        Text::FrontBrake,      Text::RearBrake,  Text::ChangeView,
        Text::GlanceBackwards, Text::Accelerate, Text::Brake,
        Text::SteerLeft,       Text::SteerRight, Text::LeanForwards,
        Text::LeanBackwards,   Text::SkipSong,   Text::Pause,
        Text::Steering,        Text::RiderLean,
    };
    static_assert(std::size(texts) == size_t(Action::Count));
    return LauncherText(texts[size_t(action)]);
}
