// The processor's abilities. Functions that exist in several versions choose by them; all versions give the
// same results.
#pragma once

struct CpuFeatures
{
    bool mmx, k3d, sse, sse2, movnt;
};

// Tests can switch an ability off with the environment variables ISMMX, ISK3D, ISSSE, ISSSE2 and ISMOVNT:
// ISSSE=0 selects the versions without SSE.
const CpuFeatures& CPU_detect();
