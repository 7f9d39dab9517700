#pragma once
// The machine: everything that the game asks of Linux and of the libraries around it.
//
//     Window.h           the window, its keys, characters and mouse
//     Devices.h, Keys.h  keyboards, mice and pads as a player's devices
//     Graphics.h         the graphics card; GraphicsAdapter.h tells what it can do
//     Video.h            frames out of video files
//     SoundDevice.h      the loudspeaker; SoundFile.h reads music and speech
//     Udp.h              the network
//     Files.h            files, folders and their names
//     Clock.h            time, and sleeping until it comes
//     Process.h          who runs the game, message boxes, names that one process can hold
//     Machine.h          facts for the log
//
// Rules of the house:
// - Only this folder includes headers of SDL, OpenGL, Theora, Vorbis or the system.
// - Names say what something is for the game, not which call of the system stands behind it.
// - Nothing is offered that nobody asks for.
