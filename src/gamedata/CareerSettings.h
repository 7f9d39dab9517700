#pragma once
// The numbers that shape a career: ratings, simulated qualifying and prize money.

#include "gamedata/RaceClasses.h"

struct CareerSettings
{
    IntTweakVariable initialCurrency{"game/initial_currency", 5500, 0, 100000};

    struct Rewards ///< money for a win, before the difficulty is added
    {
        IntTweakVariable championships[championshipCount] = {{"currency_rewards/gp", 0, 0, 10000},
                                                             {"currency_rewards/ex600", 1000, 0, 10000},
                                                             {"currency_rewards/ex1000", 1250, 0, 10000},
                                                             {"currency_rewards/ex1200", 1500, 0, 10000}};
        IntTweakVariable difficultyAddition{"currency_rewards/difficulty_addition", 500, 0, 1000};
    } rewards;

    struct Elo ///< riders' ratings
    {
        /// The seed of a rider, 100 to 1, over the rating's share of `range`.
        FloatTweakList<21> seed{"game/elo/seed", 1, 100, {100, 95, 90, 85, 80, 75, 70, 65, 60, 55, 50,
                                                          45,  40, 35, 30, 25, 20, 15, 10, 5,  1}};
        FloatTweakVariable range{"game/elo/range", 2500.0f, 0.0f, 10000.0f};
        FloatTweakVariable startingPlayerElo{"game/elo/starting_player_elo", 0.0f, 0.0f, 10000.0f};
        FloatTweakVariable race{"game/elo/race", 25.0f, 0.0f, 10000.0f}; ///< at stake in one race
        FloatTweakVariable diffClamp{"game/elo/diff_clamp", 200.0f, 0.0f, 10000.0f};
    } elo;

    struct Attributes ///< points to spend for each seed that a player climbs, by the seed's band
    {
        IntTweakVariable from99To81{"game/attributes/from_99_to_81", 5, 0, 100};
        IntTweakVariable from80To61{"game/attributes/from_80_to_61", 4, 0, 100};
        IntTweakVariable from60To41{"game/attributes/from_60_to_41", 3, 0, 100};
        IntTweakVariable from40To21{"game/attributes/from_40_to_21", 2, 0, 100};
        IntTweakVariable from20To1{"game/attributes/from_20_to_1", 1, 0, 100};
    } attributes;

    struct Qualifying ///< how a reference lap becomes a rider's simulated time
    {
        FloatTweakVariable offset; ///< ticks
        FloatTweakVariable scale;
        IntTweakVariable randomAmount; ///< ticks
    };
    /// By difficulty, without "off".
    Qualifying qualifying[4] = {{{"game/qualtimes/easy/offset", 0.0f, 0.0f, 1000.0f},
                                 {"game/qualtimes/easy/scale", 1.0f, 0.0f, 10.0f},
                                 {"game/qualtimes/easy/random_amount", 20, 1, 10000}},
                                {{"game/qualtimes/medium/offset", 0.0f, 0.0f, 1000.0f},
                                 {"game/qualtimes/medium/scale", 1.0f, 0.0f, 10.0f},
                                 {"game/qualtimes/medium/random_amount", 20, 1, 10000}},
                                {{"game/qualtimes/hard/offset", 0.0f, 0.0f, 1000.0f},
                                 {"game/qualtimes/hard/scale", 1.0f, 0.0f, 10.0f},
                                 {"game/qualtimes/hard/random_amount", 20, 1, 10000}},
                                {{"game/qualtimes/legend/offset", 0.0f, 0.0f, 1000.0f},
                                 {"game/qualtimes/legend/scale", 1.0f, 0.0f, 10.0f},
                                 {"game/qualtimes/legend/random_amount", 20, 1, 10000}}};
};
inline CareerSettings careerSettings;
