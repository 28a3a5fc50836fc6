// The shirt: one surface from the hem over the shoulders into the sleeves, and the collars that lie on it.
#pragma once

#include "forge/people/anatomy.h"

namespace People
{

// The share of the sleeve's texture, from its top, that lies on the shoulder and belongs to shirt().
inline constexpr float kShoulderShare = 0.55f;

// Returns the trunk without armholes, with texture coordinates from 0 to 1.
Mesh shirtTrunk(const Anatomy& anatomy, Level level);
// Returns the trunk with both shoulders, placed in the kit page. The sleeves continue it.
Mesh shirt(const Anatomy& anatomy, Level level);

enum class Sleeve
{
    shortOne,
    longOne
};
Mesh leftSleeve(const Anatomy& anatomy, Level level, Sleeve sleeve);
Mesh captainsArmband(const Anatomy& anatomy, Level level);

// Returns the point of the shirt at this height and place around it (see Ring::point), lifted off the cloth.
Vector3 onShirt(const Anatomy& anatomy, float around, float y, float lift);

// The pieces of which collars are made, placed in the kit page.
Mesh neckBand(const Anatomy& anatomy, Level level, float height);
Mesh foldedCollar(const Anatomy& anatomy, float gap); // `gap` is the share of the neck that it leaves open
Mesh placket(const Anatomy& anatomy);
Mesh vNeckBand(const Anatomy& anatomy);
Mesh vNeckSkin(const Anatomy& anatomy); // in the skin page

} // namespace People
