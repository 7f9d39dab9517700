-- What players paint their own riders and bikes with.
--
-- The keys of "bikes" are listed in src/gamedata/Liveries.cpp; each needs a record here. They also name the files of
-- the bike: "rudoz_2004/custom/KEY.mesh" or "bikes_extreme/custom/KEY.mesh", with the pictures "KEY_b.tex" for the
-- first design, "KEY_c.tex" for the second and so on.
--
-- short_desc       what the bike is called
-- cornering, top_speed, acceleration, braking
--                  how the garage rates the bike, 0 to 100

bikes = {}

-- Where the race number stands on the picture of a bike: front, left and right. Texels of the full picture, quarter
-- turns, and 1 for a mirrored number.
local nose = { x = 794, y = 384, rot = 0, flip = 0 }
local numbers = {
    nose,
    { x = 420, y = 294, rot = 0, flip = 0 },
    { x = 604, y = 806, rot = 0, flip = 0 },
}
-- Street bikes have no fairing: theirs stands on the belly pan, left and right.
local streetNumbers = {
    { x = 412, y = 427, rot = 0, flip = 0 },
    { x = 612, y = 935, rot = 0, flip = 0 },
}
-- Fairings with open flanks have no room above it either.
local lowNumbers = { nose, streetNumbers[1], streetNumbers[2] }

local designs = {
    { name = "Factory" }, { name = "Stripe" }, { name = "Split" }, { name = "Bolt" }, { name = "Chequers" },
    { name = "Arrows" }, { name = "Flames" }, { name = "Shards" }, { name = "Horizon" },
}

local function add(key, bike)
    bike.bike_mesh = key
    -- Logos look the same way on both sides, and read from left to right.
    bike.logo_left_rot = 2
    bike.logo_left_flip = true
    bike.overlay_layout = bike.overlay_layout or bike.type == "gp" and numbers or streetNumbers
    bike.designs = designs
    bikes[key] = bike
end

-- Grand Prix bikes stand in every garage from the beginning.
local function gp(team, bike)
    bike.type = "gp"
    bike.owned_at_startup = true
    add("custom_gp2004_" .. team, bike)
end

-- Extreme bikes are bought, and sold for less. Each belongs to the bike model of its name.
local function extreme(model, bike)
    bike.type = "extreme"
    bike.model = model
    bike.selling_cost = bike.buying_cost * 0.6
    add("custom_" .. model, bike)
end

gp("hayatori", {
    model = "gp_hayatori_h5r", short_desc = "Hayatori H5R",
    info_engine = "990 cc V5", info_top_speed = "345 km/h", info_max_revs = "15,800 rpm",
    cornering = 86, top_speed = 96, acceleration = 92, braking = 90,
})
gp("okamitsu", {
    model = "gp_okamitsu_om4", short_desc = "Okamitsu OM4",
    info_engine = "990 cc inline four", info_top_speed = "338 km/h", info_max_revs = "15,200 rpm",
    cornering = 95, top_speed = 89, acceleration = 90, braking = 92,
})
gp("corvanti", {
    model = "gp_corvanti_c4", short_desc = "Corvanti C4",
    info_engine = "989 cc V4", info_top_speed = "350 km/h", info_max_revs = "16,400 rpm",
    cornering = 80, top_speed = 100, acceleration = 96, braking = 86,
    overlay_layout = lowNumbers,
})
gp("shiranami", {
    model = "gp_shiranami_sr", short_desc = "Shiranami SR",
    info_engine = "990 cc inline four", info_top_speed = "334 km/h", info_max_revs = "15,000 rpm",
    cornering = 88, top_speed = 85, acceleration = 86, braking = 87,
    overlay_layout = lowNumbers,
})
gp("talavero", {
    model = "gp_talavero_t4", short_desc = "Talavero T4",
    info_engine = "988 cc V4", info_top_speed = "336 km/h", info_max_revs = "15,600 rpm",
    cornering = 91, top_speed = 87, acceleration = 88, braking = 85,
    overlay_layout = lowNumbers,
})
gp("redgum", {
    model = "gp_talavero_t4c", short_desc = "Talavero T4C",
    info_engine = "988 cc V4", info_top_speed = "332 km/h", info_max_revs = "15,200 rpm",
    cornering = 87, top_speed = 84, acceleration = 84, braking = 82,
})
gp("falkenried", {
    model = "gp_falkenried_fr4", short_desc = "Falkenried FR4",
    info_engine = "990 cc inline four", info_top_speed = "333 km/h", info_max_revs = "14,900 rpm",
    cornering = 84, top_speed = 85, acceleration = 83, braking = 91,
})
gp("wexcombe", {
    model = "gp_wexcombe_w3", short_desc = "Wexcombe W3",
    info_engine = "986 cc triple", info_top_speed = "326 km/h", info_max_revs = "14,200 rpm",
    cornering = 90, top_speed = 78, acceleration = 81, braking = 84,
})
gp("montclerc", {
    model = "gp_montclerc_m3", short_desc = "Montclerc M3",
    info_engine = "988 cc triple", info_top_speed = "328 km/h", info_max_revs = "14,400 rpm",
    cornering = 86, top_speed = 80, acceleration = 79, braking = 82,
})

extreme("ex600_tsubame", {
    short_desc = "Hayatori Tsubame 600", buying_cost = 4800,
    info_engine = "599 cc inline four", info_top_speed = "262 km/h", info_max_revs = "14,500 rpm",
    cornering = 82, top_speed = 52, acceleration = 50, braking = 66,
})
extreme("ex600_raiko", {
    short_desc = "Okamitsu Raiko 600", buying_cost = 5200,
    info_engine = "599 cc inline four", info_top_speed = "265 km/h", info_max_revs = "15,000 rpm",
    cornering = 80, top_speed = 55, acceleration = 53, braking = 64,
})
extreme("ex600_uzu", {
    short_desc = "Shiranami Uzu 600", buying_cost = 4400,
    info_engine = "599 cc inline four", info_top_speed = "260 km/h", info_max_revs = "14,000 rpm",
    cornering = 76, top_speed = 50, acceleration = 49, braking = 60,
})
extreme("ex600_galgo", {
    short_desc = "Talavero Galgo 600", buying_cost = 5000,
    info_engine = "618 cc triple", info_top_speed = "258 km/h", info_max_revs = "13,500 rpm",
    cornering = 84, top_speed = 48, acceleration = 54, braking = 62,
})
extreme("ex600_ponente", {
    short_desc = "Corvanti Ponente 600", buying_cost = 5400,
    info_engine = "640 cc twin", info_top_speed = "250 km/h", info_max_revs = "11,800 rpm",
    cornering = 88, top_speed = 45, acceleration = 57, braking = 70,
})
extreme("ex1000_taka", {
    short_desc = "Hayatori Taka 1000", buying_cost = 9800,
    info_engine = "998 cc inline four", info_top_speed = "296 km/h", info_max_revs = "13,000 rpm",
    cornering = 74, top_speed = 76, acceleration = 75, braking = 76,
})
extreme("ex1000_arashi", {
    short_desc = "Okamitsu Arashi 1000", buying_cost = 10400,
    info_engine = "999 cc inline four", info_top_speed = "298 km/h", info_max_revs = "13,200 rpm",
    cornering = 72, top_speed = 79, acceleration = 77, braking = 74,
})
extreme("ex1000_milan", {
    short_desc = "Falkenried Milan 1000", buying_cost = 9200,
    info_engine = "1,001 cc inline four", info_top_speed = "293 km/h", info_max_revs = "12,600 rpm",
    cornering = 70, top_speed = 75, acceleration = 73, braking = 78,
})
extreme("ex1000_gannet", {
    short_desc = "Wexcombe Gannet 1000", buying_cost = 8800,
    info_engine = "985 cc triple", info_top_speed = "286 km/h", info_max_revs = "11,900 rpm",
    cornering = 78, top_speed = 70, acceleration = 74, braking = 72,
})
extreme("ex1000_tramontana", {
    short_desc = "Corvanti Tramontana 1000", buying_cost = 11200,
    info_engine = "1,012 cc twin", info_top_speed = "284 km/h", info_max_revs = "10,800 rpm",
    cornering = 81, top_speed = 69, acceleration = 78, braking = 80,
})
extreme("ex1200_habicht", {
    short_desc = "Falkenried Habicht 1200", buying_cost = 14800,
    info_engine = "1,199 cc inline four", info_top_speed = "312 km/h", info_max_revs = "11,600 rpm",
    cornering = 62, top_speed = 90, acceleration = 86, braking = 74,
})
extreme("ex1200_galerne", {
    short_desc = "Montclerc Galerne 1200", buying_cost = 13600,
    info_engine = "1,180 cc triple", info_top_speed = "305 km/h", info_max_revs = "10,900 rpm",
    cornering = 66, top_speed = 86, acceleration = 88, braking = 70,
})
extreme("ex1200_goshawk", {
    short_desc = "Wexcombe Goshawk 1200", buying_cost = 13200,
    info_engine = "1,205 cc triple", info_top_speed = "303 km/h", info_max_revs = "10,700 rpm",
    cornering = 68, top_speed = 84, acceleration = 87, braking = 72,
})
extreme("ex1200_longhorn", {
    short_desc = "Ironhollow Longhorn 1200", buying_cost = 12400,
    info_engine = "1,240 cc twin", info_top_speed = "296 km/h", info_max_revs = "8,400 rpm",
    cornering = 56, top_speed = 80, acceleration = 94, braking = 62,
})
extreme("ex1200_tatsumaki", {
    short_desc = "Shiranami Tatsumaki 1200", buying_cost = 15600,
    info_engine = "1,198 cc inline four", info_top_speed = "318 km/h", info_max_revs = "12,000 rpm",
    cornering = 58, top_speed = 94, acceleration = 90, braking = 68,
})

-- Leathers, "riders/custom/TEXTURE.tex". The customizable ones take the player's colours. The game sorts them by name,
-- and profiles store their positions, so a new one needs a name that comes after the others.
riders = {
    corsa = { name = "Corsa", brand = "arnoldi", texture = "corsa", customizable = true },
    meridian = { name = "Meridian", brand = "arnoldi", texture = "meridian", customizable = true },
    plain = { name = "Plain", brand = "tallis", texture = "plain", customizable = true },
    night_shift = { name = "Night Shift", brand = "tallis", texture = "night_shift" },
}

-- Helmets, "riders/custom/TEXTURE.tex", in the order of the editor. Profiles store positions, so new ones go last.
helmets = {
    { name = "White", texture = "helmet_white" },
    { name = "Comet", texture = "helmet_comet" },
    { name = "Chequers", texture = "helmet_checker" },
    { name = "Carbon", texture = "helmet_carbon" },
}

-- Makers of leathers.
brands = {
    arnoldi = { name = "Arnoldi", texture = "brand_arnoldi" },
    tallis = { name = "Tallis", texture = "brand_tallis" },
}

-- Pictures for decals, "frontend/TEXTURE.tex". One that holds letters is a "mirror" logo: it reads the right way round
-- on both sides of a bike. Profiles store their positions, by group and name, too.
logos = {
    star = { name = "Star", group = "Shapes", texture = "logo_star" },
    bolt = { name = "Bolt", group = "Shapes", texture = "logo_bolt" },
    flame = { name = "Flame", group = "Shapes", texture = "logo_flame" },
    checker = { name = "Chequers", group = "Shapes", texture = "logo_checker" },
    wing = { name = "Wing", group = "Animals", texture = "logo_wing" },
    wolf = { name = "Wolf", group = "Animals", texture = "logo_wolf" },
    arnoldi = { name = "Arnoldi", group = "Makers", texture = "logo_arnoldi", mirror = true },
    tallis = { name = "Tallis", group = "Makers", texture = "logo_tallis", mirror = true },
}
