// Hair and beards: shells over the head, whose textures give them strands and a ragged outline.
#pragma once

#include "forge/people/head.h"

namespace People
{

enum class HairCut
{
    combed,
    parted,
    curly,
    hanging,
    tied,
    spiked,
    receding,
    braided
};

// content/people/hair.txt explains the fields of these two.
struct HairStyle
{
    HairCut cut;
    float top, sides, middle, temples, cover;
};
struct BeardStyle
{
    float thickness, lip, chin, cheeks;
};

// Each by its number in the database.
struct HairCatalogue
{
    std::map<int, Vector3> colours;
    std::map<int, HairStyle> styles;
    std::map<int, BeardStyle> beards;
};
HairCatalogue readHair(const Forge::Place& place);

Mesh hairShell(const Anatomy& anatomy, const HairStyle& style, Level level); // fits every face
Mesh beardShell(const Anatomy& anatomy, const Face& face, const BeardStyle& style, Level level);

// Both return a picture for each colour.
std::vector<Forge::Picture> paintHair(const Anatomy& anatomy, const HairStyle& style,
                                      std::span<const Vector3> colours);
std::vector<Forge::Picture> paintBeard(const Anatomy& anatomy, const BeardStyle& style,
                                       std::span<const Vector3> colours);

} // namespace People
