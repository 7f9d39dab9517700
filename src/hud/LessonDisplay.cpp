#include "hud/LessonDisplay.h"

#include "hud/HudTexts.h"
#include "race/Race.h"
#include "ui/Alert.h"
#include "ui/Text.h"

/// Where advice is shown, and how it looks.
struct MessagePlace
{
    FloatTweakVariable left, top, right, bottom;
    FloatTweakVariable size;
    IntTweakVariable red, green, blue;
};
static MessagePlace advicePlace{{"event_boxes/message/message_tl_x", 0.07f},
                                {"event_boxes/message/message_tl_y", 0.22f},
                                {"event_boxes/message/message_br_x", 1},
                                {"event_boxes/message/message_br_y", 1},
                                {"event_boxes/message/message_font_size", 26, 5, 100},
                                {"event_boxes/message/message_colour_r", 255, 0, 255},
                                {"event_boxes/message/message_colour_g", 255, 0, 255},
                                {"event_boxes/message/message_colour_b", 255, 0, 255}};
static MessagePlace warningPlace{{"tutorial/message/message_tl_x", 0.07f},
                                 {"tutorial/message/message_tl_y", 0.22f},
                                 {"tutorial/message/message_br_x", 1},
                                 {"tutorial/message/message_br_y", 1},
                                 {"tutorial/message/message_font_size", 26, 5, 100},
                                 {"tutorial/message/message_colour_r", 255, 0, 255},
                                 {"tutorial/message/message_colour_g", 255, 0, 255},
                                 {"tutorial/message/message_colour_b", 255, 0, 255}};

static void Print(const MessagePlace& place, const char* text, int alpha)
{
    const auto shade = [](int value) { return uint8_t(value); };
    const Colour colour{shade(place.red), shade(place.green), shade(place.blue), shade(alpha)};
    PrintText(text, TextStyle(place.size, colour), {{place.left, place.top}, {place.right, place.bottom}},
              TextWrap | TextOutline);
}

/// While one message goes and the next one comes, the clearer of the two; null: there is none.
static const EventBox* FindAdvice(const std::vector<EventBox>& boxes)
{
    const EventBox* clearest = nullptr;
    for (const EventBox& box : boxes)
        if (box.kind == EventBox::Kind::Message && box.alpha > (clearest ? clearest->alpha : 0))
            clearest = &box;
    return clearest;
}

void DrawLessonDisplay()
{
    if (race->Ends() || race->replay.isPlaying)
        return;
    if (race->school && race->school->lesson)
    {
        const Tutorial& lesson = *race->school->lesson;
        // A warning takes the place of advice.
        if (lesson.warningAlpha > 0)
            Print(warningPlace, LookupText(lesson.GetWarningText()), lesson.warningAlpha);
        else if (const EventBox* const advice = FindAdvice(race->school->world.boxes))
            Print(advicePlace, advice->text.c_str(), advice->alpha);
    }
    if (race->challenge && race->challenge->timer.running && race->challenge->timer.endsChallenge)
    {
        const int left = std::max(int(race->challenge->timer.left) + 1, 0);
        PrintTextAt({0.5f, 0.12f}, TextStyle(40), std::to_string(left).c_str(), AlignCentre | TextOutline);
    }
}

/// Start again, or leave.
static void AskToRepeat(TextId result)
{
    ShowAlert(result == NoText ? "" : LookupText(result),
              {LookupText(textStartAgain), LookupText(textLeaveRace)},
              [](int answer) { race->End(answer == 0 ? AfterRace::SameRace : AfterRace::Menus); });
}

/// What the lesson asks for; then the guide rides.
static void Explain(Tutorial& lesson)
{
    lesson.isExplained = true;
    const auto text = [](const Spaghetto& part) { return std::string(part.IsSet() ? part.Text() : ""); };
    ShowAlert(text(lesson.data.task) + " " + text(lesson.data.notes), {},
              [](int)
              {
                  if (race && race->school && race->school->lesson)
                      race->school->lesson->StepPhase();
              },
              {.title = text(lesson.data.name), .isNarrated = true});
}

static void UpdateLesson(Tutorial& lesson)
{
    if (lesson.state == Tutorial::State::ResultPending)
    {
        lesson.ResultShown();
        AskToRepeat(lesson.resultText);
    }
    if (lesson.phase == Tutorial::Phase::Preview && !lesson.isExplained)
        Explain(lesson);
}

void UpdateLessonPages()
{
    static bool isAnnounced = false; // how the challenge has ended
    if (race->school && race->school->lesson)
        UpdateLesson(*race->school->lesson);
    if (const Challenge* const challenge = race->challenge.get())
    {
        constexpr TextId wellDone = 1160;
        const bool isOver = challenge->state != Challenge::State::Running;
        if (isOver && !isAnnounced)
            AskToRepeat(challenge->state == Challenge::State::Succeeded ? wellDone : challenge->failureText);
        isAnnounced = isOver;
    }
}
