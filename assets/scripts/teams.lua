-- The racing teams: one for each bike of the "bikes" script. Riders name their team by its key here.
--
-- logo           the team's logo in the menus
-- umbrella_girl  who holds the umbrella on the grid

teams = {
    -- Grand Prix
    hayatori   = { name = "Hayatori Racing",        logo = "hayatori",   umbrella_girl = "girl1" },
    polder     = { name = "Polder Hayatori",        logo = "polder",     umbrella_girl = "girl2" },
    okamitsu   = { name = "Okamitsu Factory Team",  logo = "okamitsu",   umbrella_girl = "girl3" },
    solano     = { name = "Solano Okamitsu",        logo = "solano",     umbrella_girl = "girl4" },
    corvanti   = { name = "Corvanti Corse",         logo = "corvanti",   umbrella_girl = "girl5" },
    valmora    = { name = "Scuderia Valmora",       logo = "valmora",    umbrella_girl = "girl6" },
    shiranami  = { name = "Shiranami Racing",       logo = "shiranami",  umbrella_girl = "girl1" },
    talavero   = { name = "Talavero Competición",   logo = "talavero",   umbrella_girl = "girl2" },
    redgum     = { name = "Redgum Talavero",        logo = "redgum",     umbrella_girl = "girl3" },
    falkenried = { name = "Rennstall Falkenried",   logo = "falkenried", umbrella_girl = "girl4" },
    wexcombe   = { name = "Wexcombe Racing",        logo = "wexcombe",   umbrella_girl = "girl5" },
    montclerc  = { name = "Écurie Montclerc",       logo = "montclerc",  umbrella_girl = "girl6" },

    -- Extreme 600
    low_tide       = { name = "Low Tide",           logo = "low_tide",       umbrella_girl = "girl1" },
    night_ferry    = { name = "Night Ferry",        logo = "night_ferry",    umbrella_girl = "girl2" },
    paper_lanterns = { name = "Paper Lanterns",     logo = "paper_lanterns", umbrella_girl = "girl3" },
    salt_road      = { name = "Salt Road",          logo = "salt_road",      umbrella_girl = "girl4" },
    kilometre_zero = { name = "Kilometre Zero",     logo = "kilometre_zero", umbrella_girl = "girl5" },

    -- Extreme 1000
    copper_mile    = { name = "Copper Mile",        logo = "copper_mile",    umbrella_girl = "girl6" },
    last_tram      = { name = "Last Tram",          logo = "last_tram",      umbrella_girl = "girl1" },
    ring_road      = { name = "Ring Road",          logo = "ring_road",      umbrella_girl = "girl2" },
    tin_roof       = { name = "Tin Roof",           logo = "tin_roof",       umbrella_girl = "girl3" },
    blue_hour      = { name = "Blue Hour",          logo = "blue_hour",      umbrella_girl = "girl4" },

    -- Extreme 1200
    mile_marker    = { name = "Mile Marker",        logo = "mile_marker",    umbrella_girl = "girl5" },
    black_ice      = { name = "Black Ice",          logo = "black_ice",      umbrella_girl = "girl6" },
    quarry_lights  = { name = "Quarry Lights",      logo = "quarry_lights",  umbrella_girl = "girl1" },
    dust_choir     = { name = "Dust Choir",         logo = "dust_choir",     umbrella_girl = "girl2" },
    long_shadow    = { name = "Long Shadow",        logo = "long_shadow",    umbrella_girl = "girl3" },
}
