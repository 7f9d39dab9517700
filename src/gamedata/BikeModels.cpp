#include "gamedata/BikeModels.h"

#include "gamedata/RecordFields.h"

// Profiles, replays and packets hold the numbers: the order never changes.
constexpr std::array<const char*, bikeModelCount> bikeModelKeys = {
    // Grand Prix
    "gp_hayatori_h5r",
    "gp_hayatori_h5c",
    "gp_okamitsu_om4",
    "gp_okamitsu_om4s",
    "gp_corvanti_c4",
    "gp_corvanti_c4p",
    "gp_shiranami_sr",
    "gp_talavero_t4",
    "gp_talavero_t4c",
    "gp_falkenried_fr4",
    "gp_wexcombe_w3",
    "gp_montclerc_m3",
    // Extreme 600
    "ex600_tsubame",
    "ex600_raiko",
    "ex600_uzu",
    "ex600_galgo",
    "ex600_ponente",
    // Extreme 1000
    "ex1000_taka",
    "ex1000_arashi",
    "ex1000_milan",
    "ex1000_gannet",
    "ex1000_tramontana",
    // Extreme 1200
    "ex1200_habicht",
    "ex1200_galerne",
    "ex1200_goshawk",
    "ex1200_longhorn",
    "ex1200_tatsumaki",
    "ex1200_onibi",
};

static std::array<BikeModelData, bikeModelCount> models;
static std::array<const char*, bikeModelCount> modelNames;
static int loadedCount = 0;

static const ConceptList<BikeModelData> modelFields = ConceptList<BikeModelData>()
                                                          .Add("manufacturer", &BikeModelData::manufacturer)
                                                          .Add("model", &BikeModelData::model)
                                                          .Add("short_name", &BikeModelData::shortName)
                                                          .Add("params", &BikeModelData::params)
                                                          .Add("strokes", &BikeModelData::strokes)
                                                          .Add("engine", &BikeModelData::engine)
                                                          .Add("type", &BikeModelData::type)
                                                          .Add("championship", &BikeModelData::championship)
                                                          .Add("category", &BikeModelData::category);

void LoadBikeModels(ScriptState& script)
{
    models = {};
    modelNames.fill("");
    loadedCount = 0;
    engineTypes.Clear();
    ForEachRecord(script, "bikes",
                  [](const char* key, const Scripting::LuaObject& record)
                  {
                      const int i = FindKey(bikeModelKeys, key);
                      if (i < 0)
                          return true;
                      models[i].key = InternText(key);
                      modelFields.ReadAll(record, models[i], FormatText("bikes/%s", key).c_str());
                      modelNames[i] = models[i].model;
                      ++loadedCount;
                      return true;
                  });
}

int BikeModelCount()
{
    return loadedCount;
}

const BikeModelData* GetBikeModel(int index)
{
    return index >= 0 && index < loadedCount ? &models[index] : nullptr;
}

const RaceClass& ClassOfModel(int index)
{
    const BikeModelData* const model = GetBikeModel(index);
    return model ? model->Class() : raceClasses[0];
}

int FindBikeModel(const char* key)
{
    for (int i = 0; i < loadedCount; ++i)
        if (std::string_view(key) == models[i].key.Text())
            return i;
    return 0;
}

EnumNames BikeModelNames()
{
    return {modelNames.data(), size_t(loadedCount)};
}
