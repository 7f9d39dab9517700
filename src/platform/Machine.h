#pragma once
// What the log says of the machine.

#include <array>
#include <cstdint>
#include <optional>
#include <string>

namespace platform
{
struct SystemFacts
{
    std::string name;    ///< such as "Debian GNU/Linux 12 (bookworm)"
    std::string release; ///< of the kernel
    std::string build;
};
SystemFacts DescribeSystem();

/// The registers eax, ebx, ecx and edx in which the processor answers a question about itself; none when it
/// can't be asked.
std::optional<std::array<uint32_t, 4>> Cpuid(uint32_t leaf);

/// The clock rate, measured over some milliseconds; 0 when the processor does not count its ticks.
float MeasureProcessorMhz();

/// What the system knows of its first processor; 0 and empty where it says nothing.
struct ProcessorFacts
{
    int mhz = 0;
    std::string name;
};
ProcessorFacts DescribeProcessor();

/// In bytes. The total is the physical memory and the swap space.
struct MemoryFacts
{
    uint64_t physical = 0, physicalFree = 0;
    uint64_t total = 0, totalFree = 0;
};
MemoryFacts DescribeMemory();
}
