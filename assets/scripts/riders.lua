-- The riders that a grid is filled with. Their keys are listed in src/gamedata/Riders.cpp; each needs a record here.
-- Four of them are the champions of their classes, whom players can beat but not choose.
--
-- number          on the bike; 1 to 99, once in a class
-- country         a code of src/gamedata/Enumerations.cpp
-- cornering, braking, topspeed, acceleration
--                 how well the rider rides, 0 to 100
-- elo             the rating when a career begins, from the easiest to the hardest difficulty; 2500 is perfection
-- replay_seeding  how much the cameras of a replay like to watch the rider, 0 to 1

riders = {}

-- The riders of a team share its bike. A Grand Prix bike wears one rider's number, and the other's is the same bike with
-- another name (bikes/CMakeLists.txt). A rider's key names his or her pictures: "riders/textures/KEY.tex",
-- "riders/textures/KEY_helmet.tex" and "frontend/portrait_KEY.tex".
local function team(name, type, bike, painted)
    return function(key, rider)
        rider.team = name
        rider.type = type
        rider.bike_model = bike
        rider.bike_mesh = bike
        if painted and rider.number ~= painted then
            rider.bike_mesh = bike .. "_" .. rider.number
        end
        rider.rider_texture = key
        rider.elo_rookie, rider.elo_pro = rider.elo[1], rider.elo[2]
        rider.elo_champion, rider.elo_legend = rider.elo[3], rider.elo[4]
        riders[key] = rider
    end
end

-- Grand Prix

local hayatori = team("hayatori", "gp", "gp_hayatori_h5r", 11)
-- The champion
hayatori("arcuri", {
    name = "Tommaso Arcuri", country = "ITA", number = 1,
    cornering = 96, braking = 95, topspeed = 92, acceleration = 95,
    elo = { 1450, 1800, 2150, 2450 }, replay_seeding = 1.0,
})
hayatori("morishige", {
    name = "Kenta Morishige", country = "JPN", number = 11,
    cornering = 86, braking = 88, topspeed = 91, acceleration = 87,
    elo = { 1150, 1480, 1800, 2120 }, replay_seeding = 0.6,
})

local polder = team("polder", "gp", "gp_hayatori_h5c", 17)
polder("van_der_velde", {
    name = "Joris van der Velde", country = "NED", number = 17,
    cornering = 78, braking = 74, topspeed = 86, acceleration = 80,
    elo = { 880, 1180, 1480, 1790 }, replay_seeding = 0.4,
})
polder("lykke", {
    name = "Anders Lykke", country = "DNK", number = 66,
    cornering = 63, braking = 66, topspeed = 80, acceleration = 70,
    elo = { 540, 790, 1050, 1320 }, replay_seeding = 0.2,
})

local okamitsu = team("okamitsu", "gp", "gp_okamitsu_om4", 21)
okamitsu("tachikawa", {
    name = "Ryo Tachikawa", country = "JPN", number = 21,
    cornering = 92, braking = 89, topspeed = 87, acceleration = 90,
    elo = { 1320, 1660, 2000, 2310 }, replay_seeding = 0.8,
})
okamitsu("whitmore", {
    name = "Caleb Whitmore", country = "USA", number = 74,
    cornering = 84, braking = 92, topspeed = 86, acceleration = 89,
    elo = { 1210, 1540, 1870, 2180 }, replay_seeding = 0.7,
})

local solano = team("solano", "gp", "gp_okamitsu_om4s", 33)
solano("zubiarre", {
    name = "Iker Zubiarre", country = "SPA", number = 33,
    cornering = 85, braking = 79, topspeed = 81, acceleration = 78,
    elo = { 960, 1270, 1580, 1890 }, replay_seeding = 0.5,
})
solano("da_costa", {
    name = "Rui da Costa Leal", country = "PRT", number = 52,
    cornering = 71, braking = 70, topspeed = 77, acceleration = 69,
    elo = { 620, 880, 1150, 1430 }, replay_seeding = 0.3,
})

local corvanti = team("corvanti", "gp", "gp_corvanti_c4", 8)
corvanti("rivalta", {
    name = "Matteo Rivalta", country = "ITA", number = 8,
    cornering = 83, braking = 86, topspeed = 97, acceleration = 91,
    elo = { 1280, 1610, 1940, 2260 }, replay_seeding = 0.8,
})
corvanti("perrin", {
    name = "Lachlan Perrin", country = "AUS", number = 27,
    cornering = 87, braking = 82, topspeed = 95, acceleration = 93,
    elo = { 1240, 1570, 1900, 2220 }, replay_seeding = 0.9,
})

local valmora = team("valmora", "gp", "gp_corvanti_c4p", 44)
valmora("scarpellini", {
    name = "Enzo Scarpellini", country = "ITA", number = 44,
    cornering = 69, braking = 73, topspeed = 90, acceleration = 76,
    elo = { 760, 1040, 1330, 1630 }, replay_seeding = 0.4,
})
valmora("bittarelli", {
    name = "Caio Bittarelli", country = "BRA", number = 9,
    cornering = 75, braking = 64, topspeed = 88, acceleration = 82,
    elo = { 790, 1080, 1370, 1670 }, replay_seeding = 0.6,
})

local shiranami = team("shiranami", "gp", "gp_shiranami_sr", 56)
shiranami("kurihara", {
    name = "Sota Kurihara", country = "JPN", number = 56,
    cornering = 76, braking = 77, topspeed = 73, acceleration = 75,
    elo = { 730, 1010, 1290, 1580 }, replay_seeding = 0.3,
})
shiranami("havlas", {
    name = "Petr Havlas", country = "CZE", number = 31,
    cornering = 67, braking = 72, topspeed = 71, acceleration = 68,
    elo = { 560, 810, 1070, 1350 }, replay_seeding = 0.2,
})

local talavero = team("talavero", "gp", "gp_talavero_t4", 5)
talavero("monterde", {
    name = "Adrián Monterde", country = "SPA", number = 5,
    cornering = 91, braking = 83, topspeed = 80, acceleration = 84,
    elo = { 1090, 1410, 1730, 2050 }, replay_seeding = 0.7,
})
talavero("etcheverry", {
    name = "Gaël Etcheverry", country = "FRA", number = 88,
    cornering = 80, braking = 81, topspeed = 78, acceleration = 79,
    elo = { 900, 1200, 1500, 1810 }, replay_seeding = 0.4,
})

local redgum = team("redgum", "gp", "gp_talavero_t4c", 24)
redgum("tolliver", {
    name = "Jack Tolliver", country = "AUS", number = 24,
    cornering = 70, braking = 62, topspeed = 75, acceleration = 73,
    elo = { 590, 840, 1110, 1390 }, replay_seeding = 0.5,
})
redgum("ashdown", {
    name = "Liam Ashdown", country = "NZL", number = 70,
    cornering = 58, braking = 61, topspeed = 72, acceleration = 64,
    elo = { 420, 640, 880, 1140 }, replay_seeding = 0.2,
})

local falkenried = team("falkenried", "gp", "gp_falkenried_fr4", 14)
falkenried("weidling", {
    name = "Jonas Weidling", country = "GER", number = 14,
    cornering = 72, braking = 80, topspeed = 76, acceleration = 71,
    elo = { 700, 970, 1250, 1540 }, replay_seeding = 0.3,
})
falkenried("brandstetter", {
    name = "Lukas Brandstetter", country = "AUT", number = 77,
    cornering = 60, braking = 68, topspeed = 70, acceleration = 62,
    elo = { 470, 700, 950, 1220 }, replay_seeding = 0.1,
})

local wexcombe = team("wexcombe", "gp", "gp_wexcombe_w3", 2)
wexcombe("harcastle", {
    name = "Owen Harcastle", country = "GBR", number = 2,
    cornering = 66, braking = 63, topspeed = 61, acceleration = 67,
    elo = { 510, 750, 1000, 1270 }, replay_seeding = 0.3,
})
wexcombe("duffin", {
    name = "Ciarán Duffin", country = "IRL", number = 61,
    cornering = 59, braking = 54, topspeed = 60, acceleration = 63,
    elo = { 370, 580, 810, 1060 }, replay_seeding = 0.4,
})

local montclerc = team("montclerc", "gp", "gp_montclerc_m3", 19)
montclerc("corvellec", {
    name = "Bastien Corvellec", country = "FRA", number = 19,
    cornering = 64, braking = 57, topspeed = 58, acceleration = 55,
    elo = { 340, 540, 760, 1000 }, replay_seeding = 0.2,
})
montclerc("verlinde", {
    name = "Wout Verlinde", country = "BEL", number = 99,
    cornering = 52, braking = 50, topspeed = 56, acceleration = 49,
    elo = { 250, 430, 630, 850 }, replay_seeding = 0.1,
})

-- Extreme 600: light bikes, won in the corners

local low_tide = team("low_tide", "extreme", "ex600_tsubame")
low_tide("salovaara", {
    name = "Mika Salovaara", country = "FIN", number = 47,
    cornering = 84, braking = 75, topspeed = 60, acceleration = 66,
    elo = { 620, 900, 1190, 1490 }, replay_seeding = 0.6,
})
low_tide("petrescu", {
    name = "Nadia Petrescu", country = "ROM", number = 13,
    cornering = 78, braking = 72, topspeed = 58, acceleration = 64,
    elo = { 540, 800, 1080, 1360 }, replay_seeding = 0.5,
})

local night_ferry = team("night_ferry", "extreme", "ex600_raiko")
night_ferry("arriaga", {
    name = "Diego Arriaga", country = "MEX", number = 80,
    cornering = 74, braking = 66, topspeed = 63, acceleration = 67,
    elo = { 500, 750, 1010, 1290 }, replay_seeding = 0.7,
})
night_ferry("wulandari", {
    name = "Putri Wulandari", country = "IDN", number = 26,
    cornering = 80, braking = 70, topspeed = 55, acceleration = 61,
    elo = { 520, 770, 1040, 1320 }, replay_seeding = 0.5,
})

local paper_lanterns = team("paper_lanterns", "extreme", "ex600_uzu")
paper_lanterns("wilkosz", {
    name = "Tomasz Wilkosz", country = "POL", number = 35,
    cornering = 64, braking = 62, topspeed = 57, acceleration = 58,
    elo = { 330, 540, 770, 1020 }, replay_seeding = 0.2,
})
paper_lanterns("hrubcova", {
    name = "Ivana Hrubcová", country = "SLK", number = 91,
    cornering = 69, braking = 58, topspeed = 52, acceleration = 60,
    elo = { 350, 560, 800, 1050 }, replay_seeding = 0.3,
})

local salt_road = team("salt_road", "extreme", "ex600_galgo")
salt_road("ndlamini", {
    name = "Sipho Ndlamini", country = "RSA", number = 55,
    cornering = 61, braking = 55, topspeed = 59, acceleration = 63,
    elo = { 310, 510, 740, 980 }, replay_seeding = 0.4,
})
salt_road("varkonyi", {
    name = "Eszter Várkonyi", country = "HUN", number = 18,
    cornering = 57, braking = 52, topspeed = 50, acceleration = 54,
    elo = { 220, 400, 610, 840 }, replay_seeding = 0.2,
})

local kilometre_zero = team("kilometre_zero", "extreme", "ex600_ponente")
-- The champion
kilometre_zero("vatsis", {
    name = "Leandros Vatsis", country = "GRC", number = 3,
    cornering = 93, braking = 86, topspeed = 68, acceleration = 74,
    elo = { 880, 1200, 1530, 1850 }, replay_seeding = 1.0,
})
kilometre_zero("hamzani", {
    name = "Farid Hamzani", country = "MYS", number = 62,
    cornering = 50, braking = 47, topspeed = 53, acceleration = 49,
    elo = { 150, 310, 500, 710 }, replay_seeding = 0.1,
})

-- Extreme 1000: no weakness is forgiven

local copper_mile = team("copper_mile", "extreme", "ex1000_taka")
copper_mile("norrgard", {
    name = "Elin Norrgård", country = "SWE", number = 12,
    cornering = 79, braking = 81, topspeed = 80, acceleration = 78,
    elo = { 850, 1160, 1480, 1800 }, replay_seeding = 0.7,
})
copper_mile("zhaolong", {
    name = "Wei Zhaolong", country = "CHN", number = 68,
    cornering = 73, braking = 70, topspeed = 79, acceleration = 76,
    elo = { 720, 1010, 1310, 1620 }, replay_seeding = 0.4,
})

local last_tram = team("last_tram", "extreme", "ex1000_arashi")
last_tram("oyelaran", {
    name = "Marcus Oyelaran", country = "GBR", number = 29,
    cornering = 76, braking = 78, topspeed = 74, acceleration = 80,
    elo = { 800, 1100, 1410, 1730 }, replay_seeding = 0.8,
})
last_tram("orlinskaya", {
    name = "Katya Orlinskaya", country = "RUS", number = 7,
    cornering = 70, braking = 74, topspeed = 72, acceleration = 69,
    elo = { 660, 940, 1240, 1540 }, replay_seeding = 0.5,
})

local ring_road = team("ring_road", "extreme", "ex1000_milan")
ring_road("bellerive", {
    name = "Hugo Bellerive", country = "CAN", number = 50,
    cornering = 66, braking = 69, topspeed = 71, acceleration = 65,
    elo = { 580, 850, 1130, 1420 }, replay_seeding = 0.3,
})
ring_road("vaidyan", {
    name = "Arjun Vaidyan", country = "IND", number = 38,
    cornering = 62, braking = 65, topspeed = 66, acceleration = 64,
    elo = { 500, 750, 1020, 1300 }, replay_seeding = 0.3,
})

local tin_roof = team("tin_roof", "extreme", "ex1000_gannet")
tin_roof("laanemets", {
    name = "Kristjan Laanemets", country = "EST", number = 84,
    cornering = 60, braking = 57, topspeed = 62, acceleration = 61,
    elo = { 430, 670, 920, 1190 }, replay_seeding = 0.2,
})
tin_roof("quintela", {
    name = "Paulo Quintela", country = "BRA", number = 10,
    cornering = 65, braking = 52, topspeed = 64, acceleration = 68,
    elo = { 470, 710, 970, 1250 }, replay_seeding = 0.6,
})

local blue_hour = team("blue_hour", "extreme", "ex1000_tramontana")
-- The champion
blue_hour("asagiri", {
    name = "Yuna Asagiri", country = "JPN", number = 4,
    cornering = 90, braking = 91, topspeed = 88, acceleration = 89,
    elo = { 1150, 1490, 1830, 2150 }, replay_seeding = 1.0,
})
blue_hour("jurgaitis", {
    name = "Mantas Jurgaitis", country = "LTU", number = 73,
    cornering = 54, braking = 56, topspeed = 59, acceleration = 55,
    elo = { 350, 570, 810, 1060 }, replay_seeding = 0.1,
})

-- Extreme 1200: raw power on long straights

local mile_marker = team("mile_marker", "extreme", "ex1200_longhorn")
mile_marker("kirkendall", {
    name = "Wade Kirkendall", country = "USA", number = 76,
    cornering = 62, braking = 66, topspeed = 92, acceleration = 90,
    elo = { 1010, 1340, 1670, 1990 }, replay_seeding = 0.8,
})
mile_marker("ontivero", {
    name = "Rafael Ontivero", country = "CUB", number = 41,
    cornering = 64, braking = 58, topspeed = 84, acceleration = 86,
    elo = { 850, 1160, 1480, 1790 }, replay_seeding = 0.6,
})

local black_ice = team("black_ice", "extreme", "ex1200_onibi")
-- The champion, on a bike of his own
black_ice("isleifsson", {
    name = "Hrafn Ísleifsson", country = "ISL", number = 6,
    cornering = 85, braking = 84, topspeed = 98, acceleration = 96,
    elo = { 1330, 1690, 2050, 2380 }, replay_seeding = 1.0,
})

local black_ice_second = team("black_ice", "extreme", "ex1200_habicht")
black_ice_second("lohsinger", {
    name = "Greta Lohsinger", country = "GER", number = 25,
    cornering = 67, braking = 71, topspeed = 85, acceleration = 81,
    elo = { 920, 1240, 1560, 1870 }, replay_seeding = 0.5,
})

local quarry_lights = team("quarry_lights", "extreme", "ex1200_galerne")
quarry_lights("castellan", {
    name = "Bruno Castellan", country = "FRA", number = 15,
    cornering = 72, braking = 70, topspeed = 86, acceleration = 82,
    elo = { 960, 1280, 1600, 1920 }, replay_seeding = 0.5,
})
quarry_lights("fossheim", {
    name = "Ingrid Fossheim", country = "NOR", number = 94,
    cornering = 68, braking = 73, topspeed = 81, acceleration = 79,
    elo = { 880, 1190, 1510, 1830 }, replay_seeding = 0.4,
})

local dust_choir = team("dust_choir", "extreme", "ex1200_goshawk")
dust_choir("whyndham", {
    name = "Delroy Whyndham", country = "JAM", number = 42,
    cornering = 58, braking = 55, topspeed = 83, acceleration = 88,
    elo = { 810, 1110, 1420, 1740 }, replay_seeding = 0.9,
})
dust_choir("lim", {
    name = "Jun Hao Lim", country = "SGP", number = 20,
    cornering = 65, braking = 64, topspeed = 76, acceleration = 73,
    elo = { 710, 1000, 1300, 1610 }, replay_seeding = 0.3,
})

local long_shadow = team("long_shadow", "extreme", "ex1200_tatsumaki")
long_shadow("al_marzan", {
    name = "Khalid Al Marzan", country = "QAT", number = 97,
    cornering = 55, braking = 60, topspeed = 90, acceleration = 80,
    elo = { 780, 1080, 1390, 1700 }, replay_seeding = 0.4,
})
long_shadow("ganzorig", {
    name = "Bataar Ganzorig", country = "MNG", number = 59,
    cornering = 51, braking = 49, topspeed = 78, acceleration = 75,
    elo = { 590, 860, 1140, 1430 }, replay_seeding = 0.2,
})
