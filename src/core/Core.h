#pragma once
// The ground under every subsystem: heap, texts and their formatter, maths and random numbers, settings that
// a person can change by name, and data scripts.
//
// Rules of the house:
// - Texts are zero-terminated UTF-8. Whoever writes into a buffer knows its size; what does not fit is cut
//   at a character boundary.
// - The log, the tweak registry, the scripts and the string pool belong to the main thread.
// - Objects of a level come from the level's heap scope (Heap.h) and end with it.
//   Everything else is ordinary C++.
// - This folder opens no files. Where it needs one (a log, a script), src/files/ fills a hook.
