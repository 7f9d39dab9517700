#pragma once
// What the game knows: its tracks, bikes, riders, teams and liveries from the data scripts, the blocks from
// which a race is set up, and the records that outlive a race.
//
// Tables, which are filled from the scripts once, at start-up:
//     Teams.h, BikeModels.h, Riders.h, Liveries.h, Tracks.h
//     RaceClasses.h      what tells the classes of bikes apart, which is fixed
//     BikeFiles.h        what the files of a bike's shape hold
//
// The next race:
//     RaceSettings.h     its rules and its weather; RaceRules.h resets them for the race after it
//     BikeGameData.h     who rides each bike, and what the players of this machine prefer
//     RaceSetup.h        fills both from a player's choices
//     SessionOptions.h   several races that players ride together
//
// What outlives it:
//     Settings.h         of this machine
//     Profiles.h         who has signed in; PlayerProfile.h is one of them
//     Career.h           with RaceResults.h, Upgrades.h and Unlockables.h
//     GhostFiles.h, ReplayFiles.h
//     KeptRecord.h       a record in memory and its file; StoredValues.h checks what a file says
//
// Rules of the house:
// - Tracks, bike models, built-in riders and bike liveries have fixed numbers: the places of their names in
//   lists of this folder. Saved files and packets hold the numbers, so a list never changes its order.
// - A slot whose script entry is missing stays empty: its key is not set. Loops over a table skip it.
// - A lookup by an unknown name gives 0, the first record. Only FindRiderByName gives -1.
// - What several folders must know about one race is in RaceSettings.h and BikeGameData.h: the menus and the
//   network write there, the race reads.
// - Records that reach a file are images of memory. The compiler checks their sizes and offsets, and their
//   Check() puts what comes from a file into its ranges before anything relies on it.
// - Nothing here draws or makes a sound. Code that does keeps its own tables by the numbers. Only a class has
//   everything in its row, down to the colour of its menus.

/// From the data scripts.
void LoadGameTables();
