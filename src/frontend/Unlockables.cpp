// What a player has not earned yet, and how to earn it.

#include "core/Format.h"
#include "frontend/Extras.h"
#include "frontend/FrontendTexts.h"
#include "frontend/OptionPages.h"
#include "gamedata/Profiles.h"
#include "gamedata/UnlockableGoals.h"
#include "ui/MenuScreen.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <cmath>

using namespace look;

static FloatTweakVariable panelX{"frontend/unlockablelist/x", 0.63f, 0, 1};
static FloatTweakVariable panelsHeight{"frontend/unlockablelist/max_height", 0.42f, 0, 1};
static FloatTweakVariable panelsGap{"frontend/unlockablelist/ygap", 0.02f, 0, 0.1f};
static FloatTweakVariable panelInset{"frontend/unlockablelist/bar_off", 0.0085f, 0, 0.1f};
static FloatTweakVariable panelInsetY{"frontend/unlockablelist/bar_height", 0.0024f, 0, 0.1f};
static IntTweakVariable panelFont{"frontend/unlockablelist/font_size", 14, 1, 24};

class UnlockableListScreen : public MenuScreen
{
public:
    explicit UnlockableListScreen(int player)
        : MenuScreen(LookupText(textUnlockables), {}), profile(GetPlayerProfile(player))
    {
        size = 16;
        x = margin;
        ListGoals();
    }

    void Update() override
    {
        ++steps;
        MenuScreen::Update();
    }

    /// There is nothing to choose, only to look at.
    int HandleInput(uint32_t buttons) override
    {
        return MenuScreen::HandleInput(buttons) == Back ? int(Back) : int(Nothing);
    }

protected:
    void DrawContent(bool hasFocus) override
    {
        if (entries.empty())
            return DrawCompletion();
        MenuScreen::DrawContent(hasFocus);
        DrawRequirements(entries[size_t(rowEntries[size_t(selection)])].goals);
    }
    std::vector<Hint> Hints() const override
    {
        if (entries.empty())
            return {{'B', LookupText(textBack)}};
        return {{'u', LookupText(textMove)}, {'B', LookupText(textBack)}};
    }

private:
    using Goals = std::vector<const UnlockableGoalData*>;
    struct Entry
    {
        std::string name;
        int group = 0;
        Goals goals;
    };

    /// Kinds that stand together in the list.
    static int GroupOf(const UnlockableGoalData& goal)
    {
        switch (goal.reward)
        {
        case UnlockableGoalData::Difficulty:
            return 1;
        case UnlockableGoalData::Video:
            return 3;
        case UnlockableGoalData::Rider:
            return 4;
        case UnlockableGoalData::Extra:
            return 5;
        case UnlockableGoalData::SingleItem:
            return 6;
        case UnlockableGoalData::Livery:
            return 7;
        default:
            return 0;
        }
    }

    /// Tracks first, each with all of its goals; a blank row stands between two groups.
    void ListGoals()
    {
        Goals open;
        for (const UnlockableGoalData& goal : unlockableGoals)
            if (goal.GetKind7Parameter() == -1 && !goal.IsMet(profile))
                open.push_back(&goal);
        for (const TrackData& track : tracks)
        {
            Entry entry{.name = track.locationName.Text(), .group = 0, .goals = {}};
            std::copy_if(open.begin(), open.end(), std::back_inserter(entry.goals),
                         [&](const UnlockableGoalData* goal) { return goal->GetTrack() == track.index; });
            if (!entry.goals.empty())
                entries.push_back(std::move(entry));
        }
        for (const UnlockableGoalData* const goal : open)
            if (goal->GetTrack() == -1)
                entries.push_back({goal->DescribeShort(), GroupOf(*goal), {goal}});

        for (size_t i = 0; i < entries.size(); ++i)
        {
            if (i > 0 && entries[i].group != entries[i - 1].group)
            {
                items.push_back({.disabled = true, .draw = [](const Box2&, float) {}});
                rowEntries.push_back(int(i));
            }
            items.push_back({entries[i].name});
            rowEntries.push_back(int(i));
        }
    }

    /// The letters shrink until all of them fit.
    void DrawRequirements(const Goals& goals) const
    {
        const float left = panelX + 0.01f, width = 1 - margin - left;
        std::vector<TextState> texts;
        float height = 0;
        for (int points = panelFont; points > 0; --points)
        {
            texts.clear();
            height = -panelsGap;
            for (const UnlockableGoalData* const goal : goals)
            {
                TextState text =
                    WrapTextLines(goal->Describe(true).c_str(), TextStyle(float(points), paper), width, 0);
                text.height = float(text.lines.size()) * GetFontTextureHeight(text.style);
                height += text.height + panelsGap;
                texts.push_back(std::move(text));
            }
            if (height <= panelsHeight)
                break;
        }
        float y = ContentMiddle() - height / 2;
        for (const TextState& text : texts)
        {
            DrawPanel({{left - panelInset, y - panelInsetY}, {1, y + text.height + panelInsetY}}, 0.7f, true);
            DrawTextState({left, y}, text, 0);
            y += text.height + panelsGap;
        }
    }

    void DrawCompletion() const
    {
        const char* const text = LookupText(textEverythingUnlocked);
        const Box2 room{{margin, topBarBottom}, {1 - margin, contentBottom}};
        for (int i = 0; i < 10; ++i)
        {
            const float phase = float(steps) * 0.01f + float(i);
            const float pulse = std::clamp(std::sin(phase), 0.0f, 1.0f);
            if (pulse < 0.05f)
                continue;
            const float aside = 0.1f * std::cos(phase * 0.7f);
            PrintText(text, TextStyle(pulse * 36, Faded(red, 0.35f * pulse * pulse)),
                      {room.min + Point2{aside, 0}, room.max + Point2{aside, 0}}, TextWrap | AlignCentre);
        }
        PrintText(text, TextStyle(36, paper), room, TextWrap | AlignCentre);
    }

    const PlayerProfile& profile;
    std::vector<Entry> entries;
    std::vector<int> rowEntries; ///< of each row
    int steps = 0;
};

void OpenUnlockablesList()
{
    RunIfPadActive([](int player) { GoToScreen(std::make_shared<UnlockableListScreen>(player), {}, player); },
                   textPressFirst);
}
