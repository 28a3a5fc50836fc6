// Adapters that promise more than they keep, by their numbers on the bus.

#include "qvgl/display/device_caps.h"

namespace QVGL
{

namespace
{

// Bits that a row can combine. Each one makes ApplyAdapterQuirks overwrite a single ability.
enum : std::uint32_t
{
    kSingleTexture = 1,
    kNoTableFog = 2,
    kNoDepthFog = 4,
    kNoGuardBand = 8
};

// A range of adapter ids with both ends included; a single adapter has the same number twice. Ids
// are compared as whole numbers, so both ends of a range need the same vendor half.
struct Quirk
{
    std::uint32_t first, last, faults;
};

// The first row that holds a number counts.
constexpr Quirk kQuirks[] = {
    {0x003D00D1, 0x003D00D1, kSingleTexture},
    {0x10024742, 0x10024742, kSingleTexture | kNoDepthFog},
    {0x10024744, 0x10024744, kSingleTexture | kNoDepthFog},
    {0x10024749, 0x10024749, kSingleTexture | kNoDepthFog},
    {0x1002474D, 0x10024751, kSingleTexture | kNoDepthFog},
    {0x10024C42, 0x10024C42, kSingleTexture | kNoDepthFog},
    {0x10024C44, 0x10024C44, kSingleTexture | kNoDepthFog},
    {0x10024C47, 0x10024C47, kSingleTexture | kNoDepthFog},
    {0x10024C49, 0x10024C53, kSingleTexture | kNoDepthFog},
    {0x10025144, 0x10025144, kNoTableFog | kNoDepthFog},
    {0x10025157, 0x10025157, kNoTableFog | kNoDepthFog},
    {0x10025041, 0x100250FE, kNoDepthFog},
    {0x10025241, 0x100252FE, kNoDepthFog},
    {0x10025341, 0x100253FE, kNoDepthFog},
    {0x1033002A, 0x1033002A, kSingleTexture},
    {0x10330046, 0x10330046, kSingleTexture},
    {0x104C3D07, 0x104C3D07, kSingleTexture | kNoDepthFog},
    {0x110B0004, 0x110B0004, kSingleTexture},
    {0x121A0001, 0x121A0001, kSingleTexture},
    {0x12D20018, 0x12D20019, kSingleTexture | kNoDepthFog},
    {0x3D3D0009, 0x3D3D0009, kSingleTexture | kNoDepthFog},
    {0x53335631, 0x53335631, kSingleTexture},
    {0x5333883D, 0x5333883D, kSingleTexture},
    {0x53338A01, 0x53338A01, kSingleTexture},
    {0x53339102, 0x53339102, kNoGuardBand},
    {0x80867800, 0x80867800, kSingleTexture},
};

} // namespace

// Needs adapterId and the reported abilities to be filled in already. Running it again changes
// nothing more.
void ApplyAdapterQuirks(DeviceCaps& caps)
{
    // Set for every adapter, before the table can end the function early. 0x10DE0171 gives true,
    // as 0x0171 is at least 0x0100; any other vendor half gives false.
    caps.negatesFog = caps.adapterId >> 16 == 0x10DE && (caps.adapterId & 0xFFFF) >= 0x0100;
    // For example, 0x1002474F lies between 0x1002474D and 0x10024751, so that adapter is left with
    // one texture and no depth fog.
    const auto* quirk = std::find_if(std::begin(kQuirks), std::end(kQuirks),
                                     [&](const Quirk& row)
                                     { return row.first <= caps.adapterId && caps.adapterId <= row.last; });
    // An adapter without a row keeps the abilities it reported.
    if (quirk == std::end(kQuirks))
        return;
    if (quirk->faults & kSingleTexture)
        caps.abilities.textures = 1;
    if (quirk->faults & kNoTableFog)
        caps.abilities.tableFog = false;
    if (quirk->faults & kNoDepthFog)
        caps.abilities.depthFog = false;
    if (quirk->faults & kNoGuardBand)
        for (float& side : caps.abilities.guardBand)
            side = 0;
}

} // namespace QVGL
