#include "gamedata/Teams.h"

#include "gamedata/RecordFields.h"

#include <cstdlib>

static constexpr int capacity = 32;
static std::array<TeamData, capacity> teams;
static std::array<const char*, capacity> teamKeys;
static int teamCount = 0;

static const ConceptList<TeamData> teamFields = ConceptList<TeamData>()
                                                    .Add("name", &TeamData::name)
                                                    .Add("logo", &TeamData::logo)
                                                    .Add("umbrella_girl", &TeamData::umbrellaGirl)
                                                    .Add("colours", &TeamData::colours);

std::array<Colour, 3> TeamData::Colours() const
{
    std::array<Colour, 3> result;
    const char* text = colours.IsSet() ? colours.Text() : "";
    for (Colour& colour : result)
    {
        char* end = nullptr;
        const unsigned long number = std::strtoul(text, &end, 16);
        colour = {uint8_t(number >> 16), uint8_t(number >> 8), uint8_t(number)};
        text = end;
    }
    return result;
}

void LoadTeams(ScriptState& script)
{
    teams = {};
    teamCount = 0;
    ForEachRecord(script, "teams",
                  [](const char* key, const Scripting::LuaObject& record)
                  {
                      if (teamCount == capacity)
                          return false;
                      TeamData& team = teams[teamCount];
                      team.key = InternText(key);
                      teamFields.ReadAll(record, team);
                      teamKeys[teamCount++] = team.key;
                      return true;
                  });
}

int TeamCount()
{
    return teamCount;
}

const TeamData* GetTeam(int number)
{
    return number >= 0 && number < teamCount ? &teams[number] : nullptr;
}

int FindTeam(const char* key)
{
    for (int i = 0; i < teamCount; ++i)
        if (std::string_view(key) == teamKeys[i])
            return i;
    return 0;
}

EnumNames TeamKeys()
{
    return {teamKeys.data(), size_t(teamCount)};
}
