/*
 * Keeps arrays of corners, three to a triangle, that are refilled between begin and end. Creation
 * allocates them and works out the texture rectangle of each sprite code; adding a sprite turns
 * its placement into four corners and writes them as two triangles. The count in triangles is the
 * shared state: begin sets it to 0, adding raises it up to the capacity, and end passes it on as
 * the number to draw.
 */
#include "render/modules/sprite_array.h"

#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "system/angle.h"
#include "system/memory.h"

namespace
{

constexpr std::size_t kCornersOfTriangle = 3;

template<class Value>
std::span<Value> allocateCorners(std::string_view tag, std::size_t triangles, Value initial)
{
    const std::size_t count = triangles * kCornersOfTriangle;
    auto* const first = static_cast<Value*>(MEM_alloc(tag, count * sizeof(Value)));
    // If the allocation fails the span is empty, which is how RMDA_createArrays notices it.
    const std::span<Value> values(first, first ? count : 0);
    std::ranges::fill(values, initial);
    return values;
}

// A code that the page lacks gives a sprite without a size.
SpriteArray::Sprite cutSprite(const SGRTEX::Texture& page, TextureCode code)
{
    const std::optional<SubImage> rect = SGRTEX_getSubImage(page, code);
    if (!rect)
        return {};
    const float width = page.shape->width, height = page.shape->height;
    // The size in texture coordinates is one texel short, so that the far edge falls on the
    // sprite's last column and row. On a page 256 wide, a sprite at x 128 with width 64 gets left
    // 0.5 and uSize 63 / 256.
    return {rect->width,
            rect->height,
            float(rect->x) / width,
            float(rect->y) / height,
            float(rect->width - 1) / width,
            float(rect->height - 1) / height};
}

// Returns the corners in the order top left, top right, bottom left, bottom right, which mapSprite
// and the caller's colours share.
QuadCorners<Vector4> placeSprite(const SpriteArray::Sprite& sprite, const SpritePlacement& placement)
{
    const float width = placement.width != 0 ? placement.width : float(sprite.width);
    const float height = placement.height != 0 ? placement.height : float(sprite.height);
    // A rotated sprite turns about its centre, so rotation implies centring.
    const bool rotated = placement.turns != 0, centred = placement.centred || rotated;
    const SineCosine angle = rotated ? MATH_sincos(placement.turns) : SineCosine{.sine = 0, .cosine = 1};
    const auto corner = [&](float x, float y)
    {
        // With y growing downwards this turns clockwise: a quarter turn has sine 1 and cosine 0
        // and moves the offset (10, 0) to (0, 10).
        return Vector4{placement.x + x * angle.cosine - y * angle.sine,
                       placement.y + x * angle.sine + y * angle.cosine, 1, 1};
    };
    const float left = centred ? -width / 2 : 0, top = centred ? -height / 2 : 0;
    return {corner(left, top), corner(left + width, top), corner(left, top + height),
            corner(left + width, top + height)};
}

QuadCorners<Vector4> mapSprite(const SpriteArray::Sprite& sprite, const SpritePlacement& placement)
{
    // The right and bottom edges stay fixed while the fraction moves the others. With left 0.5,
    // uSize 0.2 and a fraction of 0.5, the part runs from 0.6 to 0.7. The size on the screen does
    // not follow, so the owner sets a smaller width if the part is not to be stretched.
    float right = sprite.left + sprite.uSize, left = right - placement.uFraction * sprite.uSize;
    float bottom = sprite.top + sprite.vSize, top = bottom - placement.vFraction * sprite.vSize;
    // Swapping after the cut mirrors the part that is shown, without choosing another one.
    if (placement.mirrorU)
        std::swap(left, right);
    if (placement.mirrorV)
        std::swap(top, bottom);
    return {{{left, top, 1, 1}, {right, top, 1, 1}, {left, bottom, 1, 1}, {right, bottom, 1, 1}}};
}

// Returns the index of the first new corner.
std::size_t takeTriangles(SpriteArray& array, std::size_t triangles)
{
    // The caller must have checked the capacity. With 5 triangles present, the new corners start
    // at 5 * 3 = 15.
    const std::size_t first = std::exchange(array.count, array.count + triangles);
    array.highestCount = std::max(array.highestCount, array.count);
    return first * kCornersOfTriangle;
}

} // namespace

void RMDA_createArrays(const SGRTEX::Texture* page, SpriteArray& array, std::size_t capacity,
                       std::span<const TextureCode> spriteCodes)
{
    // Frees what an earlier creation left, so the array must be either new or filled by this
    // function.
    RMDA_freeArrays(array);
    array.coordinates = allocateCorners("SGSM::RMDA COORD array", capacity, Vector4{0, 0, 1, 1});
    array.colours = allocateCorners<std::uint32_t>("SGSM::RMDA colour array", capacity, 0xFFFFFFFF);
    if (page)
        array.uvs = allocateCorners("SGSM::RMDA uv array", capacity, Vector4{0, 0, 1, 1});
    if (array.coordinates.empty() || array.colours.empty() || (page && array.uvs.empty()))
        SGR_print("RMDA_createArrays - there is no memory for %zu triangles\n", capacity);
    else
        array.drawArray = page ? SGRDA_createTextured(page, array.uvs, array.coordinates, array.colours)
                               : SGRDA_createGouraud(array.coordinates, array.colours);
    // This also releases the arrays that were allocated before another one failed. The capacity is
    // then 0, so adding does nothing.
    if (!array.drawArray)
        return RMDA_freeArrays(array);

    SGRDA_setDepthTest(*array.drawArray, false);
    SGRDA_setAlphaTest(*array.drawArray, false);
    array.capacity = capacity;
    // Without a page each code still gets an entry, so the indices stay valid; such a sprite needs
    // a width and height in its placement.
    for (const TextureCode code : spriteCodes)
        array.sprites.push_back(page ? cutSprite(*page, code) : SpriteArray::Sprite());
}

void RMDA_freeArrays(SpriteArray& array)
{
    MEM_free(array.coordinates.data());
    MEM_free(array.uvs.data());
    MEM_free(array.colours.data());
    array = {};
}

void RMDA_begin(SpriteArray& array)
{
    array.count = 0;
    if (array.drawArray)
        SGRDA_beginBind(*array.drawArray);
}

void RMDA_end(SpriteArray& array)
{
    if (!array.drawArray)
        return;
    SGRDA_endBind(*array.drawArray);
    SGRDA_setPrimCount(*array.drawArray, array.count);
}

void RMDA_endScreen(SpriteArray& array)
{
    // The previous mode is restored, so that drawing in screen space does not affect what the
    // caller draws next.
    const bool wasScreenSpace = SGR_isScreenSpace();
    SGR_setScreenSpace(true);
    RMDA_end(array);
    SGR_setScreenSpace(wasScreenSpace);
}

void RMDA_addTriangle(SpriteArray& array, const std::array<Vector3, 3>& corners)
{
    if (array.count >= array.capacity)
        return;
    for (std::size_t at = takeTriangles(array, 1); const Vector3& corner : corners)
        array.coordinates[at++] = {corner.x, corner.y, 1, 1};
}

void RMDA_addSprite(SpriteArray& array, const SpritePlacement& placement,
                    const QuadCorners<std::uint32_t>& colours)
{
    // A sprite needs two places and is left out whole if only one remains: with a capacity of 200
    // and a count of 199 nothing is added.
    if (array.count + 2 > array.capacity)
        return;
    // An index beyond the codes gives a sprite of size 0, which shows nothing unless the placement
    // sets a size.
    const SpriteArray::Sprite sprite =
        placement.sprite < array.sprites.size() ? array.sprites[placement.sprite] : SpriteArray::Sprite();
    const QuadCorners<Vector4> positions = placeSprite(sprite, placement), uvs = mapSprite(sprite, placement);
    std::size_t at = takeTriangles(array, 2);
    // Two triangles share the diagonal from top left to bottom right, and both run clockwise on
    // the screen.
    for (const std::size_t corner : {0, 3, 2, 0, 1, 3})
    {
        if (!array.uvs.empty())
            array.uvs[at] = uvs[corner];
        array.colours[at] = colours[corner];
        // The index moves on here, so this must remain the last of the three writes.
        array.coordinates[at++] = positions[corner];
    }
}
