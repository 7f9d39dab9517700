-- The bikes that can be raced. Their keys are listed in src/gamedata/BikeModels.cpp; each needs a record here.
--
-- params  its parameter file, "rudoz_2004/NAME.params" or "bikes_extreme/NAME.params"
-- engine  its sound, "rudoz_2004/NAME.engine" or "bikes_extreme/NAME.engine"

-- What all bikes of a class have in common. The category also names the picture of their shared parts,
-- "generic_CATEGORY.tex".
local function class(championship, type)
    return function(bike)
        bike.championship = championship
        bike.category = championship
        bike.type = type
        bike.strokes = 4
        return bike
    end
end

local gp = class("gp", "gp")
local ex600 = class("ex600", "extreme")
local ex1000 = class("ex1000", "extreme")
local ex1200 = class("ex1200", "extreme")

bikes = {
    gp_hayatori_h5r = gp {
        manufacturer = "Hayatori", model = "H5R", short_name = "H5R",
        params = "hayatori_h5r", engine = "gp_v5",
    },
    gp_hayatori_h5c = gp {
        manufacturer = "Hayatori", model = "H5C", short_name = "H5C",
        params = "hayatori_h5c", engine = "gp_v5",
    },
    gp_okamitsu_om4 = gp {
        manufacturer = "Okamitsu", model = "OM4", short_name = "OM4",
        params = "okamitsu_om4", engine = "gp_inline4",
    },
    gp_okamitsu_om4s = gp {
        manufacturer = "Okamitsu", model = "OM4S", short_name = "OM4S",
        params = "okamitsu_om4s", engine = "gp_inline4",
    },
    gp_corvanti_c4 = gp {
        manufacturer = "Corvanti", model = "C4", short_name = "C4",
        params = "corvanti_c4", engine = "gp_v4",
    },
    gp_corvanti_c4p = gp {
        manufacturer = "Corvanti", model = "C4P", short_name = "C4P",
        params = "corvanti_c4p", engine = "gp_v4",
    },
    gp_shiranami_sr = gp {
        manufacturer = "Shiranami", model = "SR", short_name = "SR",
        params = "shiranami_sr", engine = "gp_inline4",
    },
    gp_talavero_t4 = gp {
        manufacturer = "Talavero", model = "T4", short_name = "T4",
        params = "talavero_t4", engine = "gp_v4",
    },
    gp_talavero_t4c = gp {
        manufacturer = "Talavero", model = "T4C", short_name = "T4C",
        params = "talavero_t4c", engine = "gp_v4",
    },
    gp_falkenried_fr4 = gp {
        manufacturer = "Falkenried", model = "FR4", short_name = "FR4",
        params = "falkenried_fr4", engine = "gp_inline4",
    },
    gp_wexcombe_w3 = gp {
        manufacturer = "Wexcombe", model = "W3", short_name = "W3",
        params = "wexcombe_w3", engine = "gp_triple",
    },
    gp_montclerc_m3 = gp {
        manufacturer = "Montclerc", model = "M3", short_name = "M3",
        params = "montclerc_m3", engine = "gp_triple",
    },

    ex600_tsubame = ex600 {
        manufacturer = "Hayatori", model = "Tsubame", short_name = "Tsubame 600",
        params = "tsubame", engine = "ex_inline4",
    },
    ex600_raiko = ex600 {
        manufacturer = "Okamitsu", model = "Raiko", short_name = "Raiko 600",
        params = "raiko", engine = "ex_inline4",
    },
    ex600_uzu = ex600 {
        manufacturer = "Shiranami", model = "Uzu", short_name = "Uzu 600",
        params = "uzu", engine = "ex_inline4",
    },
    ex600_galgo = ex600 {
        manufacturer = "Talavero", model = "Galgo", short_name = "Galgo 600",
        params = "galgo", engine = "ex_triple",
    },
    ex600_ponente = ex600 {
        manufacturer = "Corvanti", model = "Ponente", short_name = "Ponente 600",
        params = "ponente", engine = "ex_twin",
    },

    ex1000_taka = ex1000 {
        manufacturer = "Hayatori", model = "Taka", short_name = "Taka 1000",
        params = "taka", engine = "ex_inline4",
    },
    ex1000_arashi = ex1000 {
        manufacturer = "Okamitsu", model = "Arashi", short_name = "Arashi 1000",
        params = "arashi", engine = "ex_inline4",
    },
    ex1000_milan = ex1000 {
        manufacturer = "Falkenried", model = "Milan", short_name = "Milan 1000",
        params = "milan", engine = "ex_inline4",
    },
    ex1000_gannet = ex1000 {
        manufacturer = "Wexcombe", model = "Gannet", short_name = "Gannet 1000",
        params = "gannet", engine = "ex_triple",
    },
    ex1000_tramontana = ex1000 {
        manufacturer = "Corvanti", model = "Tramontana", short_name = "Tramontana",
        params = "tramontana", engine = "ex_twin",
    },

    ex1200_habicht = ex1200 {
        manufacturer = "Falkenried", model = "Habicht", short_name = "Habicht 1200",
        params = "habicht", engine = "ex_inline4",
    },
    ex1200_galerne = ex1200 {
        manufacturer = "Montclerc", model = "Galerne", short_name = "Galerne 1200",
        params = "galerne", engine = "ex_triple",
    },
    ex1200_goshawk = ex1200 {
        manufacturer = "Wexcombe", model = "Goshawk", short_name = "Goshawk 1200",
        params = "goshawk", engine = "ex_triple",
    },
    ex1200_longhorn = ex1200 {
        manufacturer = "Ironhollow", model = "Longhorn", short_name = "Longhorn 1200",
        params = "longhorn", engine = "ex_twin",
    },
    ex1200_tatsumaki = ex1200 {
        manufacturer = "Shiranami", model = "Tatsumaki", short_name = "Tatsumaki 1200",
        params = "tatsumaki", engine = "ex_inline4",
    },
    -- The one that nobody sells: only the champion of the class rides it.
    ex1200_onibi = ex1200 {
        manufacturer = "Okamitsu", model = "Onibi", short_name = "Onibi 1200",
        params = "onibi", engine = "ex_inline4",
    },
}
