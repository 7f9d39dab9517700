#include "race/lessons/EventBoxes.h"

#include "core/Records.h"
#include "files/Channels.h"
#include "files/DataFiles.h"
#include "physics/Body.h"

#include <algorithm>

static IntTweakVariable arrowFade{"event_boxes/arrows/alpha_fade_speed", 8, 0, 255};
static IntTweakVariable messageFade{"event_boxes/message/message_fade_amount", 8, 0, 255};

bool BoxShape::Contains(const Vector3& point) const
{
    const Vector3 way = point - centre, side{axis.z, 0, -axis.x};
    const auto isBetween = [&way](const Vector3& across, float half)
    { return Dot(across, way + across * half) > 0 && Dot(across, way - across * half) < 0; };
    return isBetween(axis, halfExtents.z) && isBetween(side, halfExtents.x);
}

std::string ReadText(Loader& loader, size_t longest)
{
    std::string text;
    for (char letter; (letter = char(loader.ReadU8())) != 0; text += letter)
        if (text.size() == longest)
        {
            loader.Fail();
            return {};
        }
    return text;
}

bool EventBox::Load(Loader& loader, Kind newKind)
{
    struct Record
    {
        uint32_t id, before, next;
        Vector3 centre, axis, spare, extents;
    } record;
    static_assert(sizeof record == 60);
    loader.Read(&record, sizeof record);
    kind = newKind;
    id = record.id;
    before = record.before;
    next = record.next;
    shape = {record.centre, record.axis, record.extents * 0.5f};
    bool isSane = IsSane(shape.centre) && IsSane(shape.axis) && IsSane(shape.halfExtents);
    if (kind == Kind::Arrow)
    {
        picture = int(loader.ReadU32());
        arrowId = loader.ReadU32();
        isAlwaysShown = loader.ReadU32() != 0;
        alpha = 255;
        isSane &= picture >= 0 && picture < arrowPictures;
    }
    else if (kind == Kind::Message)
        text = FindEventBoxMessage(ReadText(loader));
    if (!isSane)
        loader.Fail();
    return loader.Error() == ChannelError::None;
}

void EventBox::Update(const Vector3& rider)
{
    if (kind == Kind::Arrow)
        alpha += isAlwaysShown ? 255 : Contains(rider) ? -arrowFade : +arrowFade;
    else if (kind == Kind::Message)
        alpha += Contains(rider) ? +messageFade : -messageFade;
    alpha = std::clamp(alpha, 0, 255);
}

void EventBox::Reset()
{
    if (kind == Kind::Arrow)
        alpha = 0;
}

// Messages

struct EventBoxMessageData
{
    Spaghetto name, text;
};
static constexpr size_t maxMessages = 25;
static std::vector<EventBoxMessageData> messages;

void LoadEventBoxMessages()
{
    static const ConceptList<EventBoxMessageData> fields = ConceptList<EventBoxMessageData>()
                                                               .Add("name", &EventBoxMessageData::name)
                                                               .Add("desc", &EventBoxMessageData::text);
    messages.clear();
    const auto script = OpenScript("eventbox_messages");
    script->PushKey("event_box_messages");
    script->NextEntry(
        [](const Scripting::LuaObject&, const Scripting::LuaObject& value)
        {
            if (messages.size() < maxMessages)
                fields.ReadAll(value, messages.emplace_back());
            return 0;
        });
    script->Pop();
}

std::string_view FindEventBoxMessage(std::string_view name)
{
    for (const EventBoxMessageData& message : messages)
        if (message.name.IsSet() && name == message.name.Text())
            return message.text.IsSet() ? message.text.Text() : "";
    return {};
}
