-- The racing teams: one for each bike of the "bikes" script. Riders name their team by its key here.
--
-- logo           the team's logo in the menus
-- umbrella_girl  who holds the umbrella on the grid
-- colours        of the bikes (assets/bikes/liveries/), the main one first

teams = {
    -- Grand Prix
    hayatori   = { name = "Hayatori Racing",        logo = "hayatori",   umbrella_girl = "girl1", colours = "e3301a f2efe8 1b2140" },
    polder     = { name = "Polder Hayatori",        logo = "polder",     umbrella_girl = "girl2", colours = "f26a17 f4f1ea 15233f" },
    okamitsu   = { name = "Okamitsu Factory Team",  logo = "okamitsu",   umbrella_girl = "girl3", colours = "17181b ffc60a 17181b" },
    solano     = { name = "Solano Okamitsu",        logo = "solano",     umbrella_girl = "girl4", colours = "ffd23f 0fa3b1 f4f1ea" },
    corvanti   = { name = "Corvanti Corse",         logo = "corvanti",   umbrella_girl = "girl5", colours = "b50d1b f1ece0 141518" },
    valmora    = { name = "Scuderia Valmora",       logo = "valmora",    umbrella_girl = "girl6", colours = "0b5d47 f3efe2 ff8a1f" },
    shiranami  = { name = "Shiranami Racing",       logo = "shiranami",  umbrella_girl = "girl1", colours = "1b5ce0 f4f6f7 ffd51e" },
    talavero   = { name = "Talavero Competición",   logo = "talavero",   umbrella_girl = "girl2", colours = "4a1f93 c8f03a 2a1257" },
    redgum     = { name = "Redgum Talavero",        logo = "redgum",     umbrella_girl = "girl3", colours = "a63c16 d4e8d2 5b2410" },
    falkenried = { name = "Rennstall Falkenried",   logo = "falkenried", umbrella_girl = "girl4", colours = "c6cbd1 d01b22 17181b" },
    wexcombe   = { name = "Wexcombe Racing",        logo = "wexcombe",   umbrella_girl = "girl5", colours = "17181b 7fdc1f f4f1ea" },
    montclerc  = { name = "Écurie Montclerc",       logo = "montclerc",  umbrella_girl = "girl6", colours = "e63d78 f4f1ea 241a45" },

    -- Extreme 600
    low_tide       = { name = "Low Tide",           logo = "low_tide",       umbrella_girl = "girl1", colours = "1c2b57 f3efe4 cf4a2a" },
    night_ferry    = { name = "Night Ferry",        logo = "night_ferry",    umbrella_girl = "girl2", colours = "ffd60a f4f1ea 3b2f7f" },
    paper_lanterns = { name = "Paper Lanterns",     logo = "paper_lanterns", umbrella_girl = "girl3", colours = "d93a26 f4e8cf 7a1220" },
    salt_road      = { name = "Salt Road",          logo = "salt_road",      umbrella_girl = "girl4", colours = "e2869b efe6d4 3d8f96" },
    kilometre_zero = { name = "Kilometre Zero",     logo = "kilometre_zero", umbrella_girl = "girl5", colours = "cf1820 f4f1ea 17181b" },

    -- Extreme 1000
    copper_mile    = { name = "Copper Mile",        logo = "copper_mile",    umbrella_girl = "girl6", colours = "d8ef1c f2f1ea 23262b" },
    last_tram      = { name = "Last Tram",          logo = "last_tram",      umbrella_girl = "girl1", colours = "d8a531 f2e7c9 16503f" },
    ring_road      = { name = "Ring Road",          logo = "ring_road",      umbrella_girl = "girl2", colours = "2b2f35 f07816 f4f1ea" },
    tin_roof       = { name = "Tin Roof",           logo = "tin_roof",       umbrella_girl = "girl3", colours = "17181b f2f0e8 e7ad45" },
    blue_hour      = { name = "Blue Hour",          logo = "blue_hour",      umbrella_girl = "girl4", colours = "ffd98a d8698a 16245c" },

    -- Extreme 1200
    mile_marker    = { name = "Mile Marker",        logo = "mile_marker",    umbrella_girl = "girl5", colours = "6c1420 f1e4c8 c99a3a" },
    black_ice      = { name = "Black Ice",          logo = "black_ice",      umbrella_girl = "girl6", colours = "25dccb 0f1116 6a4cff" },
    quarry_lights  = { name = "Quarry Lights",      logo = "quarry_lights",  umbrella_girl = "girl1", colours = "ffb311 f4f1ea 39424c" },
    dust_choir     = { name = "Dust Choir",         logo = "dust_choir",     umbrella_girl = "girl2", colours = "c98738 f3e3c3 3a2417" },
    long_shadow    = { name = "Long Shadow",        logo = "long_shadow",    umbrella_girl = "girl3", colours = "202c55 efb23c 141c38" },
}
