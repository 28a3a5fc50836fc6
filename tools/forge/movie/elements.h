// What a timeline or button can show: texts, shapes, clips, buttons and symbols. Each becomes a character of
// the movie. A new kind of element is one more case in `elementOf`.
#pragma once

#include "forge/movie/attributes.h"
#include "forge/movie/names.h"
#include "forge/movie/parts.h"

#include <functional>

namespace Forge::Movie
{

struct Symbol
{
    std::int32_t character;
    Style parameters; // with their defaults
};

// What the items of one file share.
struct Workshop
{
    Parts parts;
    Styles styles;
    std::map<std::string, Symbol> symbols;
    std::map<std::string, std::int32_t> fonts;
    PictureReader readPicture;
};

// Where an element stands and how it is tinted.
struct Look
{
    float x = 0, y = 0;
    float xScale = 100, yScale = 100, rotation = 0, alpha = 100; // per cent and degrees, as scripts see them
    std::array<float, 3> tint = {255, 255, 255};

    void take(Attributes& attributes); // what they do not give stays
    Look towards(const Look& goal, float share) const;
    KivMatrix matrix() const;
    std::uint32_t multiplier() const; // 0xAARRGGBB
};

struct Element
{
    std::int32_t character;
    std::string name;
    Look look;
    Code parameters;        // runs on it when it is placed
    std::int32_t masks = 0; // the number of following elements that show only through it
};

// Fails for an item that is no element. Scripts and variables in it are those of the clip.
Element elementOf(const Item& item, const Constants& constants, ClipNames& clip, Workshop& workshop);

// Goes through the items with every `const` known and every `repeat` unrolled.
void forEachItem(std::span<const Item> items, Constants constants,
                 const std::function<void(const Item&, const Constants&)>& visit);
void declareConstant(const Item& item, Constants& constants);

} // namespace Forge::Movie
