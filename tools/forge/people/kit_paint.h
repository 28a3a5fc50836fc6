// Paints the layers of the kit page. Folds, seams and shadows are the same for all kits and worked out once.
#pragma once

#include "forge/people/anatomy.h"
#include "forge/people/shading.h"

namespace People
{

enum class Pattern
{
    plain,
    stripes,
    pinstripes,
    hoops,
    halves,
    sash,
    chestBand,
    checks,
    sleeves, // in the second colour
    yoke,    // the shoulders in the second colour
    panels   // down the sides
};

struct Kit
{
    Vector3 shirt, trim, shorts, shortsTrim, socks, socksTrim;
    Pattern pattern = Pattern::plain;
    float strength = 0;                    // 1 weaves the pattern in the trim's colour, 0 tone on tone
    int cut = 0;                           // chooses among the ways to trim sleeves, shorts and socks
    const Forge::Picture* badge = nullptr; // a flag
};

class KitPainter
{
public:
    explicit KitPainter(const Anatomy& anatomy);

    Forge::Picture shirt(const Kit& kit) const;
    Forge::Picture trimmings(const Kit& kit) const;
    Forge::Picture shorts(const Kit& kit) const;
    Forge::Picture socks(const Kit& kit) const;
    Forge::Picture boots(Vector3 upper, Vector3 stripe) const;

private:
    struct Cloth
    {
        Cloth(SurfaceMap surface, float (*lightAt)(const SurfacePoint&));
        Forge::Picture dye(const std::function<Vector3(const SurfacePoint&)>& colourAt) const;

        SurfaceMap map;
        std::vector<float> light; // of each texel; 1 on flat cloth
    };
    Cloth m_shirt, m_sleeve, m_longSleeve, m_shorts, m_socks, m_boots;
};

} // namespace People
