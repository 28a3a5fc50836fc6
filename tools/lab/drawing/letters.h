// The letters of lab's pictures, drawn with straight strokes. Also for whoever writes on a picture of his
// own.
#pragma once

#include <span>
#include <string_view>
#include <vector>

namespace Lab
{

struct Letter
{
    // Each a line through points of (x, y): capitals reach from y 0 down to 6, small letters start at 2,
    // tails end at 8.
    std::vector<std::vector<std::pair<int, int>>> strokes;
    int width; // to the next letter
};
// A box for characters that have no drawing.
const Letter& letterOf(char character);

} // namespace Lab
