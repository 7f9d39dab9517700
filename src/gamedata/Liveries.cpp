#include "gamedata/Liveries.h"

#include "gamedata/RecordFields.h"

#include <algorithm>
#include <deque>

// Profiles, replays and packets hold the numbers: the order never changes.
constexpr std::array<const char*, bikeLiveryCount> bikeLiveryKeys = {
    // Grand Prix, by team
    "custom_gp2004_hayatori",
    "custom_gp2004_okamitsu",
    "custom_gp2004_corvanti",
    "custom_gp2004_shiranami",
    "custom_gp2004_talavero",
    "custom_gp2004_redgum",
    "custom_gp2004_falkenried",
    "custom_gp2004_wexcombe",
    "custom_gp2004_montclerc",
    // Extreme, by bike
    "custom_ex600_tsubame",
    "custom_ex600_raiko",
    "custom_ex600_uzu",
    "custom_ex600_galgo",
    "custom_ex600_ponente",
    "custom_ex1000_taka",
    "custom_ex1000_arashi",
    "custom_ex1000_milan",
    "custom_ex1000_gannet",
    "custom_ex1000_tramontana",
    "custom_ex1200_habicht",
    "custom_ex1200_galerne",
    "custom_ex1200_goshawk",
    "custom_ex1200_longhorn",
    "custom_ex1200_tatsumaki",
};

std::array<BikeLiveryData, bikeLiveryCount> bikeLiveries;

/// Records without fixed numbers. Tweak variables may share their storage, so it is the list that is sorted.
template <class Record>
struct RecordList
{
    std::deque<Record> records;
    std::vector<const Record*> sorted;
};
static RecordList<RiderLiveryData> riderLiveries;
static RecordList<HelmetData> helmets;
static RecordList<BrandData> brands;
static RecordList<PixelLogoData> pixelLogos;
static std::vector<Spaghetto> pixelLogoGroups;

static const ConceptList<OverlayLayout> overlayFields = ConceptList<OverlayLayout>()
                                                            .Add("x", &OverlayLayout::x)
                                                            .Add("y", &OverlayLayout::y)
                                                            .Add("rot", &OverlayLayout::rot)
                                                            .Add("flip", &OverlayLayout::flip);

static const ConceptList<BikeLiveryData> bikeLiveryFields =
    ConceptList<BikeLiveryData>()
        .Add("bike_mesh", &BikeLiveryData::bikeMesh)
        .Add("short_desc", &BikeLiveryData::shortDesc)
        .Add("type", &BikeLiveryData::type)
        .Add("info_top_speed", &BikeLiveryData::infoTopSpeed)
        .Add("info_engine", &BikeLiveryData::infoEngine)
        .Add("info_max_revs", &BikeLiveryData::infoMaxRevs)
        .Add("logo_left_rot", &BikeLiveryData::logoLeftRot)
        .Add("logo_left_flip", &BikeLiveryData::logoLeftFlip)
        .Add("logo_right_rot", &BikeLiveryData::logoRightRot)
        .Add("logo_right_flip", &BikeLiveryData::logoRightFlip)
        .Add("model", &BikeLiveryData::model)
        .Add("buying_cost", &BikeLiveryData::buyingCost)
        .Add("selling_cost", &BikeLiveryData::sellingCost)
        .Add("cornering", &BikeLiveryData::cornering)
        .Add("top_speed", &BikeLiveryData::topSpeed)
        .Add("acceleration", &BikeLiveryData::acceleration)
        .Add("braking", &BikeLiveryData::braking)
        .Add("top_speed_graph", &BikeLiveryData::topSpeedGraph)
        .Add("braking_graph", &BikeLiveryData::brakingGraph)
        .Add("torque_graph", &BikeLiveryData::torqueGraph)
        .Add("owned_at_startup", &BikeLiveryData::ownedAtStartup);

static const ConceptList<RiderLiveryData> riderLiveryFields =
    ConceptList<RiderLiveryData>()
        .Add("texture", &RiderLiveryData::texture)
        .Add("name", &RiderLiveryData::name)
        .Add("brand", &RiderLiveryData::brand)
        .Add("customizable", &RiderLiveryData::customizable);

static const ConceptList<HelmetData> helmetFields =
    ConceptList<HelmetData>().Add("texture", &HelmetData::texture).Add("name", &HelmetData::name);

static const ConceptList<BrandData> brandFields =
    ConceptList<BrandData>().Add("texture", &BrandData::texture).Add("name", &BrandData::name);

static const ConceptList<PixelLogoData> pixelLogoFields = ConceptList<PixelLogoData>()
                                                              .Add("texture", &PixelLogoData::texture)
                                                              .Add("name", &PixelLogoData::name)
                                                              .Add("group", &PixelLogoData::group)
                                                              .Add("platform", &PixelLogoData::platform)
                                                              .Add("mirror", &PixelLogoData::mirror);

static void ReadBikeLivery(const char* key, const Scripting::LuaObject& script, BikeLiveryData& livery)
{
    const std::string tweakKey = FormatText("bikes/%s", key);
    livery = {};
    livery.key = InternText(key);
    bikeLiveryFields.ReadAll(script, livery, tweakKey.c_str());

    const bool isTweakable = script.GetField("_tweakable").GetBool();
    const Scripting::LuaObject overlays = script.GetField("overlay_layout");
    for (int i = 0; i < int(livery.overlayLayout.size()); ++i)
    {
        const Scripting::LuaObject overlay = overlays.GetField(i + 1);
        livery.overlayLayout[i].present = overlay.IsTable();
        const std::string overlayKey = FormatText("%s/overlay_layout/%d", tweakKey, i);
        overlayFields.ReadPart(overlay, livery.overlayLayout[i], isTweakable ? overlayKey.c_str() : nullptr);
    }

    const Scripting::LuaObject designs = script.GetField("designs");
    for (int i = 0; i < int(livery.designs.size()); ++i)
        FieldKind<Spaghetto>::Read(designs.GetField(i + 1).GetField("name"), livery.designs[i]);
}

/// Whether a record counts here.
static bool IsWanted(const PixelLogoData& logo)
{
    return std::string_view(logo.platform).find("xbox") == std::string_view::npos;
}
static bool IsWanted(const auto&)
{
    return true;
}

template <class Record>
static void ReadRecords(ScriptState& script, const char* table, const char* tweakPrefix, size_t capacity,
                        const ConceptList<Record>& fields, RecordList<Record>& list)
{
    list.records.clear();
    list.sorted.clear();
    ForEachRecord(script, table,
                  [&](const char* key, const Scripting::LuaObject& entry)
                  {
                      if (list.sorted.size() == capacity)
                          return false;
                      Record& record = list.records.emplace_back();
                      record.key = InternText(key);
                      const std::string tweakKey = FormatText("%s/%s", tweakPrefix ? tweakPrefix : "", key);
                      fields.ReadAll(entry, record, tweakPrefix ? tweakKey.c_str() : nullptr);
                      if (IsWanted(record))
                          list.sorted.push_back(&record);
                      return true;
                  });
}

template <class Record, class Text>
static void SortBy(RecordList<Record>& list, Text text)
{
    std::sort(list.sorted.begin(), list.sorted.end(),
              [&](const Record* a, const Record* b) { return text(*a) < text(*b); });
}

void LoadLiveryTables(ScriptState& script)
{
    const auto name = [](const auto& record) { return std::string_view(record.name); };

    bikeLiveries.fill({});
    ForEachRecord(script, "bikes",
                  [](const char* key, const Scripting::LuaObject& entry)
                  {
                      if (const int i = FindKey(bikeLiveryKeys, key); i >= 0)
                          ReadBikeLivery(key, entry, bikeLiveries[i]);
                      return true;
                  });
    ReadRecords(script, "riders", "riders", 32, riderLiveryFields, riderLiveries);
    SortBy(riderLiveries, name);
    ReadRecords(script, "helmets", "riders/helmets", 16, helmetFields, helmets);
    ReadRecords(script, "brands", nullptr, 4, brandFields, brands);
    SortBy(brands, name);
}

void LoadPixelLogoTable(ScriptState& script)
{
    ReadRecords(script, "logos", nullptr, 64, pixelLogoFields, pixelLogos);
    SortBy(pixelLogos, [](const PixelLogoData& logo) { return FormatText("%s/%s", logo.group, logo.name); });

    pixelLogoGroups.clear();
    for (const PixelLogoData* logo : pixelLogos.sorted)
        if (std::ranges::find(pixelLogoGroups, logo->group.Text(), &Spaghetto::Text) == pixelLogoGroups.end())
            pixelLogoGroups.push_back(logo->group);
}

std::span<const RiderLiveryData* const> RiderLiveries()
{
    return riderLiveries.sorted;
}
std::span<const HelmetData* const> Helmets()
{
    return helmets.sorted;
}
std::span<const BrandData* const> Brands()
{
    return brands.sorted;
}
std::span<const PixelLogoData* const> PixelLogos()
{
    return pixelLogos.sorted;
}
std::span<const Spaghetto> PixelLogoGroups()
{
    return pixelLogoGroups;
}

const BikeModelData* GetLiveryModel(int livery)
{
    const bool exists = livery >= 0 && livery < bikeLiveryCount && bikeLiveries[livery].key.IsSet();
    return exists ? GetBikeModel(int(bikeLiveries[livery].model)) : nullptr;
}
