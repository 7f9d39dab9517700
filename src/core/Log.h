#pragma once
// The log, "tarvex.log" beside the program, and the ways in which the program gives up.

#include "core/Format.h"

/// Whether this is the thread that runs the game; all others only mix sound, send packets or read ahead.
bool OnMainThread();

/// Appends text to the log. src/files/ opens the file; without it, and from threads other than the main one, the text
/// goes to standard error.
void LogText(const char* text);

template <class... Values>
void LogPrintf(const char* format, const Values&... values)
{
    LogText(FormatText(format, values...).c_str());
}

/// Receives every text of the log; null sends them to standard error.
extern void (*LogSink)(const char* text);

/// Keeps the log's file open between lines, for a long run of them such as a report.
struct LogBlock
{
    LogBlock();
    ~LogBlock();
    static inline int depth = 0;
};

// The program's last steps before a fatal box: silence, no window. Filled by src/app/.
extern void (*PrepareFatalBox)();

/// Logs the message, shows it in a box and ends the program with code 1. `detail` names the cause below it.
[[noreturn]] void FatalError(const char* message, const char* detail = nullptr);
/// Ends the program because a file that it can't do without was not read; `error` is a ChannelError.
[[noreturn]] void ReadErrorAbort(int error, const std::string& path);
[[noreturn]] void ShowAlreadyRunning();
[[noreturn]] void ShowLauncherStillRunning();
