#include "system/cpu.h"

#include <cstdlib>

const CpuFeatures& CPU_detect()
{
    const auto feature = [](const char* variable, bool present)
    {
        const char* value = std::getenv(variable);
        return value ? std::atoi(value) != 0 : present;
    };
    // Every 64-bit x86 processor has all of these but k3d, which none has any more.
#ifdef __SSE2__
    constexpr bool kPresent = true;
#else
    constexpr bool kPresent = false;
#endif
    static const CpuFeatures features = {feature("ISMMX", kPresent), feature("ISK3D", false),
                                         feature("ISSSE", kPresent), feature("ISSSE2", kPresent),
                                         feature("ISMOVNT", kPresent)};
    return features;
}
