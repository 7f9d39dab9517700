#pragma once
// What the log opens with: a player's file tells on which machine and with which settings the game ran.

extern const char* buildLabel; ///< which version it is
/// The program, who runs it and where, and the machine.
void WriteLogHeader();
/// Every setting in force.
void DumpSettings();
