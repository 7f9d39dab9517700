#include "platform/Machine.h"

#include "platform/Clock.h"

#include <sys/utsname.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <map>

#if defined(__x86_64__) || defined(__i386__)
#include <cpuid.h>
#include <x86intrin.h>
#endif

namespace platform
{
/// The first value of every name in a file of lines such as "MemTotal:   12345 kB" or "NAME="value"".
static std::map<std::string, std::string> ReadFacts(const char* path, char separator)
{
    constexpr const char* blanks = " \t\"";
    std::map<std::string, std::string> facts;
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
    {
        const size_t middle = line.find(separator);
        if (middle == std::string::npos)
            continue;
        const size_t nameEnd = line.find_last_not_of(blanks, middle - 1);
        const size_t valueStart = line.find_first_not_of(blanks, middle + 1);
        if (valueStart != std::string::npos)
            facts.emplace(line.substr(0, nameEnd + 1),
                          line.substr(valueStart, line.find_last_not_of(blanks) + 1 - valueStart));
    }
    return facts;
}

SystemFacts DescribeSystem()
{
    SystemFacts facts;
    facts.name = ReadFacts("/etc/os-release", '=')["PRETTY_NAME"];
    if (utsname kernel; uname(&kernel) == 0)
    {
        if (facts.name.empty())
            facts.name = kernel.sysname;
        facts.release = kernel.release;
        facts.build = kernel.version;
    }
    return facts;
}

std::optional<std::array<uint32_t, 4>> Cpuid(uint32_t leaf)
{
#if defined(__x86_64__) || defined(__i386__)
    std::array<uint32_t, 4> registers;
    if (__get_cpuid(leaf, &registers[0], &registers[1], &registers[2], &registers[3]))
        return registers;
#else
    (void)leaf;
#endif
    return {};
}

float MeasureProcessorMhz()
{
#if defined(__x86_64__) || defined(__i386__)
    const auto waitFor = [](int64_t ticks)
    {
        const int64_t start = Ticks();
        while (Ticks() - start < ticks)
            ;
        return Ticks();
    };
    // Another process may get between two readings: three results must agree.
    constexpr int64_t period = 10'000; // ticks
    float results[3] = {};
    for (int tries = 1; tries <= 20; ++tries)
    {
        const int64_t start = waitFor(50);
        const uint64_t startCount = __rdtsc();
        const int64_t end = waitFor(period);
        const uint64_t count = __rdtsc() - startCount;
        results[tries % 3] = std::round(float(count) / (float(end - start) * 1e6f / TicksPerSecond));

        const float mean = (results[0] + results[1] + results[2]) / 3;
        if (tries >= 3 && std::all_of(results, std::end(results),
                                      [&](float result) { return std::fabs(result - mean) < 4.0f / 3; }))
            break;
    }
    return std::round((results[0] + results[1] + results[2]) / 3);
#else
    return 0;
#endif
}

ProcessorFacts DescribeProcessor()
{
    std::map<std::string, std::string> facts = ReadFacts("/proc/cpuinfo", ':');
    return {std::atoi(facts["cpu MHz"].c_str()), facts["model name"]};
}

MemoryFacts DescribeMemory()
{
    std::map<std::string, std::string> facts = ReadFacts("/proc/meminfo", ':');
    const auto bytes = [&](const char* name)
    { return std::strtoull(facts[name].c_str(), nullptr, 10) * 1024; };
    MemoryFacts memory;
    memory.physical = bytes("MemTotal");
    memory.physicalFree = bytes("MemAvailable");
    memory.total = memory.physical + bytes("SwapTotal");
    memory.totalFree = memory.physicalFree + bytes("SwapFree");
    return memory;
}
}
