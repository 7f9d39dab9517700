#pragma once
// What the log opens with: a player's file tells on which machine and with which settings the game ran.

/// The program, who runs it and where, and the machine.
void WriteLogHeader(const char* build);
/// Every setting in force.
void DumpSettings();
