#pragma once
// The sound device, and the mix of everything that plays.

#include "platform/SoundDevice.h"

/// Opens the device as the settings want it. False when there is none.
bool OpenOutput();
void CloseOutput();
/// Once a step: reopens a lost device, so that the game is heard again after the sound server has restarted.
void KeepOutput();
/// Whether anything can be heard at all.
bool SoundIsOn();

/// The settings as they were when the device was opened: files may change them while a race loads.
const platform::SoundFormat& OutputFormat();
/// Fades everything out or in within a block.
void SetOutputActive(bool active);

/// One block of everything: as many frames as the bus holds, left and right alternating, in the units of 16-bit
/// samples. The device's thread calls it.
void MixBlock(std::span<float> bus);
/// Converts it to the device's format, and clips what is too loud for that.
void WriteBlock(std::span<const float> bus, const platform::SoundFormat& format, std::span<std::byte> block);
