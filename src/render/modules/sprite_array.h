// A sprite array is a list of triangles that its owner refills in every frame, mostly with sprites cut from
// one texture page. The HUD, the indicators and the soft shadows draw this way:
//
//     RMDA_createArrays(page, array, 200, codes); // in the module's init; RMDA_freeArrays in its purge
//     RMDA_begin(array);
//     RMDA_addFlatSprite(array, {.sprite = 0, .x = 40, .y = 30}, 0xFFFFFFFF);
//     RMDA_endScreen(array);                      // draws
#pragma once

#include "render/scene/draw_arrays.h"

struct SpriteArray
{
    struct Sprite
    {
        int width = 0, height = 0;                     // texels
        float left = 0, top = 0, uSize = 0, vSize = 0; // texture coordinates
    };

    std::size_t capacity = 0, count = 0, highestCount = 0; // triangles
    SGRDA::DrawArray* drawArray = nullptr;                 // null if the array could not be created
    std::vector<Sprite> sprites;

    // Three of each for a triangle. Owners may also write them, and the count, between begin and end.
    std::span<Vector4> coordinates, uvs; // `uvs` is empty without a page
    std::span<std::uint32_t> colours;    // 0xAARRGGBB, white at first
};

struct SpritePlacement
{
    std::size_t sprite = 0;      // index into the codes that the array was created with
    float x = 0, y = 0;          // of the top left corner; of the centre if it is centred or rotated
    float width = 0, height = 0; // 0 for the sprite's own
    bool centred = false;
    float turns = 0; // clockwise on the screen
    bool mirrorU = false, mirrorV = false;
    float uFraction = 1, vFraction = 1; // less than 1 shows only the sprite's right or bottom part
};

// The array blends by alpha, without depth test and alpha test. Without a page it is untextured. If there is
// no memory, that is reported and the array draws nothing.
void RMDA_createArrays(const SGRTEX::Texture* page, SpriteArray& array, std::size_t capacity,
                       std::span<const TextureCode> spriteCodes = {});
void RMDA_freeArrays(SpriteArray& array);

void RMDA_begin(SpriteArray& array);
void RMDA_end(SpriteArray& array);       // draws in the current projection
void RMDA_endScreen(SpriteArray& array); // draws in screen space

// These do nothing once the array is full. A triangle keeps the colours that its place in the array has.
void RMDA_addTriangle(SpriteArray& array, const std::array<Vector3, 3>& corners); // z is ignored
void RMDA_addSprite(SpriteArray& array, const SpritePlacement& placement,
                    const QuadCorners<std::uint32_t>& colours);
inline void RMDA_addFlatSprite(SpriteArray& array, const SpritePlacement& placement, std::uint32_t colour)
{
    RMDA_addSprite(array, placement, {colour, colour, colour, colour});
}
