-- The tracks. Their keys, which are also the names of their folders and files, are listed in src/gamedata/Tracks.cpp.
-- text.NAME is a text of assets/texts/, in the player's language.
--
-- position         place in the season
-- length           metres
-- real_laps        of a race at full length
-- weather          chances of sun, clouds and rain in percent
-- seasons          what the weather option "Realistic" brings in each of four seasons
-- heat_haze        how much the air shimmers, 0 to 1
-- default_best_lap_times
--                  up to seven laps that players find in the table of a track at first, "minutes:seconds.hundredths"
--
-- A track may also say: demoable = true (it is ridden while nobody plays), tutorial = true (it belongs to the riding
-- school), lightning = true.

tracks = {}

local function add(key, track, type)
    track.track_type = type
    track.filename = key
    track.qualify_type = track.qualify_type or "gp"
    track.sunny_probability, track.cloudy_probability, track.rainy_probability =
        track.weather[1], track.weather[2], track.weather[3]
    if track.seasons then
        track.real_weather_season_1, track.real_weather_season_2 = track.seasons[1], track.seasons[2]
        track.real_weather_season_3, track.real_weather_season_4 = track.seasons[3], track.seasons[4]
    end
    track.has_bloom = true
    track.has_detail_blur = true
    track.tolm_min_fov = 0.4 -- radians: television zooms in no further on any track, whatever is said here
    tracks[key] = track
end

local function gp(key, track) add(key, track, "gp") end
local function extreme(key, track) add(key, track, "extreme") end

-- Grand Prix circuits

gp("phakisa_2004", {
    name = "Witkrans Raceway", location_name = "Witkrans", gp_name = text.gp_south_africa,
    country = "RSA", position = 1, next_track = "jerez_2004",
    length = 4240, num_turns = 14, real_laps = 28,
    weather = { 80, 15, 5 }, heat_haze = 0.6,
})
gp("jerez_2004", {
    name = "Circuito de Almoraya", location_name = "Almoraya", gp_name = text.gp_spain,
    country = "SPA", position = 2, next_track = "lemans_2004",
    length = 4420, num_turns = 13, real_laps = 27,
    weather = { 75, 20, 5 }, heat_haze = 0.4,
})
gp("lemans_2004", {
    name = "Circuit du Val-Marin", location_name = "Val-Marin", gp_name = text.gp_france,
    country = "FRA", position = 3, next_track = "mugello_2004",
    length = 4180, num_turns = 14, real_laps = 28,
    weather = { 50, 30, 20 }, heat_haze = 0.2,
    seasons = { "sunny", "cloudy", "rainy", "sunny" },
    demoable = true, lightning = true,
    default_best_lap_times = {
        { name = "Tommaso Arcuri", laptime = "1:22.61" },
        { name = "Ryo Tachikawa", laptime = "1:23.18" },
        { name = "Matteo Rivalta", laptime = "1:24.02" },
        { name = "Lachlan Perrin", laptime = "1:25.35" },
        { name = "Caleb Whitmore", laptime = "1:27.10" },
        { name = "Adrián Monterde", laptime = "1:29.26" },
        { name = "Gaël Etcheverry", laptime = "1:31.81" },
    },
})
gp("mugello_2004", {
    name = "Autodromo di Pieveval", location_name = "Pieveval", gp_name = text.gp_italy,
    country = "ITA", position = 4, next_track = "catalunya_2004",
    length = 5240, num_turns = 15, real_laps = 23,
    weather = { 65, 25, 10 }, heat_haze = 0.4,
})
gp("catalunya_2004", {
    name = "Circuit de Roquesol", location_name = "Roquesol", gp_name = text.gp_catalonia,
    country = "SPA", position = 5, next_track = "assen_2004",
    length = 4720, num_turns = 13, real_laps = 25,
    weather = { 75, 20, 5 }, heat_haze = 0.5,
})
gp("assen_2004", {
    name = "Circuit Veenrijk", location_name = "Veenrijk", gp_name = text.gp_netherlands,
    country = "NED", position = 6, next_track = "rio_2004",
    length = 6030, num_turns = 17, real_laps = 19,
    weather = { 40, 35, 25 }, heat_haze = 0.0,
})
gp("rio_2004", {
    name = "Autódromo da Lagoa Clara", location_name = "Lagoa Clara", gp_name = text.gp_brazil,
    country = "BRA", position = 7, next_track = "sachsenring_2004",
    length = 4930, num_turns = 13, real_laps = 24,
    weather = { 60, 25, 15 }, heat_haze = 0.7,
})
gp("sachsenring_2004", {
    name = "Bergring Hohenau", location_name = "Hohenau", gp_name = text.gp_germany,
    country = "GER", position = 8, next_track = "donington_2004",
    length = 3670, num_turns = 14, real_laps = 30,
    weather = { 45, 35, 20 }, heat_haze = 0.1,
})
gp("donington_2004", {
    name = "Harrowdean Park", location_name = "Harrowdean", gp_name = text.gp_great_britain,
    country = "GBR", position = 9, next_track = "brno_2004",
    length = 4020, num_turns = 12, real_laps = 30,
    weather = { 35, 40, 25 }, heat_haze = 0.0,
})
gp("brno_2004", {
    name = "Okruh Javorka", location_name = "Javorka", gp_name = text.gp_czech_republic,
    country = "CZE", position = 10, next_track = "estoril_2004",
    length = 5400, num_turns = 14, real_laps = 22,
    weather = { 55, 30, 15 }, heat_haze = 0.2,
})
gp("estoril_2004", {
    name = "Autódromo da Serra Mansa", location_name = "Serra Mansa", gp_name = text.gp_portugal,
    country = "PRT", position = 11, next_track = "motegi_2004",
    length = 4180, num_turns = 13, real_laps = 28,
    weather = { 60, 25, 15 }, heat_haze = 0.3,
})
gp("motegi_2004", {
    name = "Hinokawa Ring", location_name = "Hinokawa", gp_name = text.gp_japan,
    country = "JPN", position = 12, next_track = "qatar_2004",
    length = 4800, num_turns = 14, real_laps = 24,
    weather = { 50, 30, 20 }, heat_haze = 0.2,
})
gp("qatar_2004", {
    name = "Al Safwa Circuit", location_name = "Al Safwa", gp_name = text.gp_qatar,
    country = "QAT", position = 13, next_track = "sepang_2004",
    length = 5380, num_turns = 16, real_laps = 22,
    weather = { 95, 5, 0 }, heat_haze = 1.0,
})
gp("sepang_2004", {
    name = "Litar Bukit Layang", location_name = "Bukit Layang", gp_name = text.gp_malaysia,
    country = "MYS", position = 14, next_track = "philip_2004",
    length = 5540, num_turns = 15, real_laps = 21,
    weather = { 45, 25, 30 }, heat_haze = 0.8,
})
gp("philip_2004", {
    name = "Cape Corran Circuit", location_name = "Cape Corran", gp_name = text.gp_australia,
    country = "AUS", position = 15, next_track = "valencia_2004",
    length = 4450, num_turns = 12, real_laps = 27,
    weather = { 45, 35, 20 }, heat_haze = 0.1,
})
gp("valencia_2004", {
    name = "Circuit de la Marjal", location_name = "La Marjal", gp_name = text.gp_levant,
    country = "SPA", position = 16, next_track = "phakisa_2004",
    length = 4000, num_turns = 14, real_laps = 30,
    weather = { 75, 20, 5 }, heat_haze = 0.3,
})

gp("training_2004", {
    name = text.proving_ground, location_name = text.proving_ground, gp_name = text.riding_school,
    country = "GBR", position = 17, next_track = "training_2004",
    length = 3100, num_turns = 11, real_laps = 10,
    weather = { 100, 0, 0 }, heat_haze = 0.0,
    tutorial = true,
})

-- Extreme circuits, on public roads. Their races are called the same in every language.

extreme("capegoodhopeex_2004", {
    name = "Storm Point", location_name = "Storm Point", gp_name = "Storm Point Run",
    country = "RSA", position = 1, next_track = "barcelonaoneex_2004",
    length = 4600, num_turns = 16, real_laps = 24,
    weather = { 40, 35, 25 }, heat_haze = 0.2,
})
extreme("barcelonaoneex_2004", {
    name = "Old Harbour", location_name = "Port Antic", gp_name = "Old Harbour Run",
    country = "SPA", position = 2, next_track = "frenchcoastex_2004",
    length = 3400, num_turns = 15, real_laps = 32,
    weather = { 75, 20, 5 }, heat_haze = 0.4,
})
extreme("frenchcoastex_2004", {
    name = "Corniche des Pins", location_name = "Les Calanquières", gp_name = "Corniche Run",
    country = "FRA", position = 3, next_track = "italiancoastex_2004",
    length = 5100, num_turns = 21, real_laps = 22,
    weather = { 75, 20, 5 }, heat_haze = 0.5,
})
extreme("italiancoastex_2004", {
    name = "Costa dei Limoni", location_name = "Scalo Limone", gp_name = "Lemon Coast Run",
    country = "ITA", position = 4, next_track = "barcelonatwoex_2004",
    length = 4900, num_turns = 22, real_laps = 22,
    weather = { 75, 20, 5 }, heat_haze = 0.5,
})
extreme("barcelonatwoex_2004", {
    name = "Upper Town", location_name = "Turó Alt", gp_name = "Upper Town Run",
    country = "SPA", position = 5, next_track = "hollandex_2004",
    length = 3700, num_turns = 17, real_laps = 30,
    weather = { 75, 20, 5 }, heat_haze = 0.4,
})
extreme("hollandex_2004", {
    name = "Dyke Road", location_name = "Oosterpolder", gp_name = "Dyke Road Run",
    country = "NED", position = 6, next_track = "copacobanaex_2004",
    length = 5600, num_turns = 9, real_laps = 20,
    weather = { 35, 40, 25 }, heat_haze = 0.0,
})
extreme("copacobanaex_2004", {
    name = "Praia Longa", location_name = "Praia Longa", gp_name = "Long Beach Run",
    country = "BRA", position = 7, next_track = "autobahnex_2004",
    length = 4200, num_turns = 10, real_laps = 26,
    weather = { 60, 25, 15 }, heat_haze = 0.7,
})
extreme("autobahnex_2004", {
    name = "Night Autobahn", location_name = "Wolfsgrund", gp_name = "Autobahn Run",
    country = "GER", position = 8, next_track = "ukex_2004",
    length = 7800, num_turns = 8, real_laps = 14,
    weather = { 45, 35, 20 }, heat_haze = 0.0,
})
extreme("ukex_2004", {
    name = "Moorland Pass", location_name = "Fellbeck", gp_name = "Moorland Run",
    country = "GBR", position = 9, next_track = "pragex_2004",
    length = 5300, num_turns = 19, real_laps = 21,
    weather = { 30, 40, 30 }, heat_haze = 0.0,
})
extreme("pragex_2004", {
    name = "Stone Bridges", location_name = "Kamenné Mosty", gp_name = "Stone Bridges Run",
    country = "CZE", position = 10, next_track = "portugalex_2004",
    length = 3600, num_turns = 16, real_laps = 31,
    weather = { 50, 30, 20 }, heat_haze = 0.0,
})
extreme("portugalex_2004", {
    name = "Ribeira Hills", location_name = "Ribeira Alta", gp_name = "Ribeira Run",
    country = "PRT", position = 11, next_track = "tokyoex_2004",
    length = 3900, num_turns = 18, real_laps = 28,
    weather = { 65, 25, 10 }, heat_haze = 0.3,
})
extreme("tokyoex_2004", {
    name = "Shiokaze Bay", location_name = "Shiokaze", gp_name = "Bay Run",
    country = "JPN", position = 12, next_track = "qatarex_2004",
    length = 3800, num_turns = 14, real_laps = 29,
    weather = { 45, 30, 25 }, heat_haze = 0.0,
    seasons = { "cloudy", "sunny", "rainy", "cloudy" },
    demoable = true,
    default_best_lap_times = {
        { name = "Hrafn Ísleifsson", laptime = "1:29.12" },
        { name = "Yuna Asagiri", laptime = "1:29.88" },
        { name = "Wade Kirkendall", laptime = "1:31.04" },
        { name = "Elin Norrgård", laptime = "1:32.62" },
        { name = "Marcus Oyelaran", laptime = "1:34.56" },
        { name = "Leandros Vatsis", laptime = "1:36.99" },
        { name = "Mika Salovaara", laptime = "1:39.44" },
    },
})
extreme("qatarex_2004", {
    name = "Desert Corniche", location_name = "Ras Safwa", gp_name = "Desert Run",
    country = "QAT", position = 13, next_track = "sepangex_2004",
    length = 6200, num_turns = 10, real_laps = 18,
    weather = { 95, 5, 0 }, heat_haze = 1.0,
})
extreme("sepangex_2004", {
    name = "Monsoon Road", location_name = "Kampung Hujan", gp_name = "Monsoon Run",
    country = "MYS", position = 14, next_track = "australiaex_2004",
    length = 4700, num_turns = 17, real_laps = 23,
    weather = { 30, 25, 45 }, heat_haze = 0.6,
    lightning = true,
})
extreme("australiaex_2004", {
    name = "Red Dust Highway", location_name = "Karrabin", gp_name = "Red Dust Run",
    country = "AUS", position = 15, next_track = "sevillaex_2004",
    length = 8100, num_turns = 7, real_laps = 14,
    weather = { 90, 8, 2 }, heat_haze = 1.0,
})
extreme("sevillaex_2004", {
    name = "Orange Quarter", location_name = "Barrio Naranjo", gp_name = "Orange Run",
    country = "SPA", position = 16, next_track = "capegoodhopeex_2004",
    length = 3300, num_turns = 18, real_laps = 33,
    weather = { 80, 15, 5 }, heat_haze = 0.6,
})
