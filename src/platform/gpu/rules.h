// The rules of the picture. Everything above platform/ draws by them; only here are they turned into
// OpenGL's.
//
// 1. A pixel's centre lies at whole coordinates. A rectangle from (10, 20) to (12, 21) covers the pixels
//    (10, 20) and (11, 20): its left and upper edges belong to it, the others do not. To lay a texture over a
//    rectangle texel by pixel, the rectangle begins half a pixel further left and up.
// 2. y grows downwards: on the screen, in memory (the first row is the top one) and in textures (v = 0 is the
//    first row). Before the view port, in clip space, y = 1 is the top.
// 3. Depth runs from 0 (near) to 1 (far): a point is inside when 0 <= z <= w.
// 4. Points are rows: p x M, so in A x B the matrix A acts first, and translations stand in the fourth row.
// 5. Clockwise is as seen on the screen.
//
// OpenGL has pixel centres at halves, y upwards, depth from -1 to 1, and columns. So
//
// - the picture is drawn upside down into a buffer of our own. There OpenGL's lowest row is the first in
//   memory, which is our top row: reading gives rows from the top, and only showing the buffer turns it;
// - the last line of every vertex program is kToScreen;
// - a matrix goes to OpenGL as it lies in memory. It reads our rows as its columns, so what we write as
//   p x M is M * p there;
// - a triangle that we see clockwise runs anticlockwise for OpenGL.
#pragma once

namespace GpuRules
{

// A pixel at whole coordinates must hit OpenGL's pixel centre. But with a shift of exactly half a pixel,
// edges would pass through centres, and drivers differ in which side such a pixel belongs to. A slightly
// smaller shift avoids that: OpenGL guarantees a precision of 1/16 pixel, and today's drivers have at least
// 1/256.
constexpr float kCentre = 0.5f - 1.0f / 128;

// Returns by how much the contents of a view port this many pixels wide (or high) must move, in clip space.
constexpr float centreShift(int pixels)
{
    return pixels ? 2 * kCentre / float(pixels) : 0;
}

// GLSL: converts a position in clip space from our rules to OpenGL's. `centre` holds the two shifts.
constexpr const char* kToScreen = R"(
vec4 toScreen(vec4 clip, vec2 centre)
{
    return vec4(clip.x + centre.x * clip.w, centre.y * clip.w - clip.y, 2.0 * clip.z - clip.w, clip.w);
}
)";

} // namespace GpuRules
