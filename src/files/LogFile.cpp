#include "files/LogFile.h"

#include "core/Log.h"
#include "files/Channels.h"

#include <cstring>

static bool logStarted;

static void WriteToLogFile(const char* text)
{
    static Saver& file = *new Saver; // static objects may still log when they end
    // A log that can't be written is no reason to stop.
    if (!file.IsOpen())
        file.Open(logStarted ? "stdio(a,noassert)|tarvex.log" : "stdio(noassert)|tarvex.log");
    logStarted = true;
    file.Write(text, std::strlen(text));
    if (LogBlock::depth == 0)
        file.Close();
}

void StartLogFile()
{
    logStarted = false;
    LogSink = WriteToLogFile;
}
