#include "app/SystemReport.h"

#include "core/Log.h"
#include "core/Strings.h"
#include "core/TweakVariables.h"
#include "files/Mount.h"
#include "platform/Machine.h"
#include "platform/Process.h"

#include <algorithm>
#include <cstring>
#include <ctime>

static void ReportProcessor()
{
    const auto bits = [](uint32_t value, int first, int count)
    { return value >> first & ((1u << count) - 1); };
    const auto limits = platform::Cpuid(0);
    if (!limits)
        LogPrintf("CPUID not supported, \n");
    else
    {
        const auto [highestLeaf, ebx, ecx, edx] = *limits;
        char vendor[13] = {};
        std::memcpy(vendor, &ebx, 4);
        std::memcpy(vendor + 4, &edx, 4);
        std::memcpy(vendor + 8, &ecx, 4);
        LogText(vendor);
    }
    if (const auto answer = platform::Cpuid(1))
    {
        const uint32_t version = (*answer)[0], features = (*answer)[3];
        // A field that is full goes on in a second one.
        const struct
        {
            const char* name;
            int first, extensionFirst, extensionCount;
        } fields[] = {{"family", 8, 20, 8}, {"model", 4, 16, 4}, {"stepping", 0, 0, 0}};
        for (const auto& field : fields)
        {
            const uint32_t value = bits(version, field.first, 4);
            LogPrintf(", %s %d", field.name, value);
            if (value == 15 && field.extensionCount)
                LogPrintf(" (%d)", bits(version, field.extensionFirst, field.extensionCount));
        }
        const struct
        {
            int bit;
            const char* name;
        } sets[] = {{23, "mmx"}, {25, "sse"}, {26, "sse2"}};
        for (const auto& set : sets)
            if (bits(features, set.bit, 1))
                LogPrintf(", %s", set.name);
        LogPrintf(", ");
    }
    LogPrintf("~%d mhz\n\n", platform::MeasureProcessorMhz());

    const platform::ProcessorFacts facts = platform::DescribeProcessor();
    LogPrintf("Processor 0:\n");
    if (facts.mhz)
        LogPrintf("\t%d mhz\n", facts.mhz);
    if (!facts.name.empty())
        LogPrintf("\t%s\n", facts.name);
}

static void ReportMemory()
{
    const auto megabytes = [](uint64_t bytes) { return (bytes / 1024 + 1023) / 1024; };
    const platform::MemoryFacts memory = platform::DescribeMemory();
    LogPrintf("Physical memory: %d meg (%d free)\n", megabytes(memory.physical),
              megabytes(memory.physicalFree));
    LogPrintf("Virtual memory: %d meg (%d free)\n", megabytes(memory.total), megabytes(memory.totalFree));
}

void WriteLogHeader(const char* build)
{
    const LogBlock block;
    char time[64];
    const std::time_t now = std::time(nullptr);
    std::strftime(time, sizeof time, "%a %b %e %H:%M:%S %Y", std::localtime(&now));
    LogPrintf("Tarvex (%s)\n", build);
    LogPrintf("Run by %s on %s\n\n", platform::UserName(), time);

    const GameFolders& folders = Folders();
    LogPrintf("Base path:  %s\n", folders.base);
    LogPrintf("Data path:  %s\n", folders.data);
    LogPrintf("Music path: %s\n", folders.music);
    LogPrintf("Video path: %s\n", folders.video);
    LogPrintf("Save path:  %s\n\n", folders.save);

    const platform::SystemFacts system = platform::DescribeSystem();
    LogPrintf("%s, version %s, build %s\n\n", system.name, system.release, system.build);
    ReportProcessor();
    LogPrintf("\n");
    ReportMemory();
    LogPrintf("\n");
}

void DumpSettings()
{
    constexpr int rangeColumn = 48; // from the key, in characters
    const LogBlock block;
    LogPrintf("Config settings:\n");
    for (const TweakVariable* variable : AllTweakVariables())
    {
        const std::string value = variable->GetValueText(), range = variable->GetRangeText();
        if (range.empty())
            LogPrintf("\t%s = %s\n", variable->key, value);
        else
            LogPrintf("\t%s = %-*s %s\n", variable->key, std::max(0, rangeColumn - Utf8Length(variable->key)),
                      value, range);
    }
    LogPrintf("\n");
}
