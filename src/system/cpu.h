// What the processor can do. Kernels that exist in several forms choose by it; all forms give the same
// results.
#pragma once

struct CpuFeatures
{
    bool mmx, k3d, sse, sse2, movnt;
};

// The environment variables ISMMX, ISK3D, ISSSE, ISSSE2 and ISMOVNT overrule it: ISSSE=0 tries the plain
// forms.
const CpuFeatures& CPU_detect();
