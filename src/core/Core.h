#pragma once
// The ground under every subsystem: heap, texts and their formatter, maths and random numbers, settings that
// a person can change by name, and data scripts.
//
//     GameState.h        what the program is doing, and who steps and draws it
//     Heap.h             memory of a level, given back at once; FreeList.h below it
//     TweakVariables.h   settings by name; SettingsLines.h reads their text, Cheats.h are some of them
//     Scripts.h          data out of Lua files; Records.h fills records with it, StringPool.h keeps the texts
//     Format.h           numbers and names put into texts; Strings.h knows UTF-8
//     Texts.h            what players read; Language.h says in which language
//     Log.h              the log, and how the program gives up
//     Maths.h, Random.h, Colour.h
//
// Rules of the house:
// - Texts are zero-terminated UTF-8. Whoever writes into a buffer knows its size; what does not fit is cut
//   at a character boundary.
// - The log, the tweak registry, the scripts and the string pool belong to the main thread.
// - Objects of a level come from the level's heap scope (Heap.h) and end with it.
//   Everything else is ordinary C++.
// - This folder opens no files: src/files/ brings the texts of scripts and settings, and writes the log (LogSink).
