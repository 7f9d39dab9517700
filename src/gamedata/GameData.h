#pragma once
// What the game knows: its tracks, bikes, riders, teams and liveries out of the data scripts, the blocks from
// which a race is set up, and the records that outlive a race.
//
// Start-up fills the tables once: teams (Teams.h), bikes (BikeModels.h), riders (Riders.h), liveries (Liveries.h) and
// tracks (Tracks.h). What tells the classes of bikes apart is fixed (RaceClasses.h).
//
// Then the settings are loaded (Settings.h), players sign in with their profiles (Profiles.h), and their
// choices become races (RaceSetup.h), whose results go into tables and careers (RaceResults.h, Career.h).
//
// Rules of the house:
// - Tracks, bike models, built-in riders and bike liveries have fixed numbers: the places of their names in
//   lists of this folder. Saved files and packets hold the numbers, so a list never changes its order.
// - A slot whose script entry is missing stays empty: its key is not set. Walks over a table step over it.
// - A lookup by an unknown name gives 0, the first record. Only FindRiderByName gives -1.
// - What several folders must know of one race stands in RaceSettings.h and BikeGameData.h: the menus and the
//   network write there, the race reads.
// - Records that reach a file are images of memory. The compiler checks their sizes and offsets, and their
//   Check() puts what comes from a file into its ranges before anything relies on it.
// - Nothing here draws or makes a sound. Whoever does keeps tables of their own by the numbers; only of a class everything
//   stands in its row, down to the colour of its menus.

/// Out of the data scripts.
void LoadGameTables();
