/*
 * Reads and writes the shadow settings as lines of a name and a number. One walk fixes names and
 * order for both directions: for each value it visits, the reader takes the next line and the
 * writer adds one. As the position decides which field a line fills, a line missing in the middle
 * shifts all that follow, and where the names then differ the fields stay unchanged.
 */
#include "render/format/shadow_file.h"

#include "render/format/text_lines.h"

#include <algorithm>
#include <cstdlib>

namespace
{

// Calls visit(name, value) for each line, in the file's order.
void forEachShadowValue(ShadowFile& file, auto visit)
{
    visit("Num_Hard_Shadows", file.hardCount);
    visit("Num_Soft_Shadows", file.softCount);
    visit("Draw_Soft_Foot_Shadow", file.footShadows);
    const auto visitRange = [&](const std::string& start, const char* end, ShadowFile::Range& range)
    {
        // The word goes inside the name: "Foot_Shadow_" and "_Distance" give
        // "Foot_Shadow_Min_Distance".
        visit(start + "Min" + end, range.least);
        visit(start + "Max" + end, range.most);
    };
    visitRange("Soft_Shadow_", "_Dist_Alpha", file.softAlpha);
    visitRange("Foot_Shadow_", "_Distance", file.footHeight);
    visitRange("Foot_Shadow_", "_Distance_Alpha", file.footAlpha);
    visitRange("Foot_Shadow_", "_Distance_Size", file.footSize);
    const auto visitLight = [&](const std::string& start, Vector3& light)
    {
        visit(start + "_Pos_x", light.x);
        visit(start + "_Pos_y", light.y);
        visit(start + "_Pos_z", light.z);
    };
    // This covers all of `hard`, not just the first `hardCount`, so the layout does not depend on
    // the counts.
    for (int number = 0; ShadowFile::Hard & hard : file.hard)
    {
        const std::string start = "Hard_Shadow_" + std::to_string(number++);
        visit(start + "_Col_r", hard.colour.x);
        visit(start + "_Col_g", hard.colour.y);
        visit(start + "_Col_b", hard.colour.z);
        visit(start + "_Col_a", hard.colour.w);
        visit(start + "_Toe_a", hard.toeAlpha);
        visit(start + "_Fade", hard.fade);
        visitLight(start, hard.light);
    }
    for (int number = 0; ShadowFile::Soft & soft : file.soft)
    {
        const std::string start = "Soft_Shadow_" + std::to_string(number++);
        visit(start + "_h_mult", soft.widthFactor);
        visit(start + "_v_mult", soft.lengthFactor);
        visit(start + "_adj", soft.strength);
        visitLight(start, soft.light);
    }
}

// A light's number in a name does not count: the line's place in the file says which light is meant.
std::string withoutDigits(std::string name)
{
    // "Hard_Shadow_2_Fade" and "Hard_Shadow_0_Fade" both become "Hard_Shadow__Fade" and so match.
    std::erase_if(name, [](char character) { return character >= '0' && character <= '9'; });
    return name;
}

} // namespace

bool SHADOWFILE_read(std::string_view text, ShadowFile& file)
{
    TextLines lines(text);
    bool complete = true;
    forEachShadowValue(file,
                       [&]<class Value>(const std::string& name, Value& value)
                       {
                           // Below this limit a number fits an int, whose largest value is about
                           // 2.1e9. Infinity and NaN fail the comparison as well.
                           constexpr float kLargest = 1e9f;
                           const std::optional<std::string> line = lines.next();
                           // The walk cannot be stopped, so after the end of the text the
                           // remaining visits just leave their fields as they are.
                           complete &= line.has_value();
                           const std::size_t blank = line ? line->find_first_of(" \t") : std::string::npos;
                           if (blank == std::string::npos ||
                               withoutDigits(line->substr(0, blank)) != withoutDigits(name))
                               return;
                           char* end = nullptr;
                           const float number = std::strtof(line->c_str() + blank, &end);
                           // `end` has not moved if no number follows the name. An integer field
                           // drops the fraction: 2.7 gives 2.
                           if (end != line->c_str() + blank && std::abs(number) < kLargest)
                               value = Value(number);
                       });
    // This also covers counts that the text did not supply. A count of -1 becomes 0.
    for (int* count : {&file.hardCount, &file.softCount})
        *count = std::clamp(*count, 0, ShadowFile::kLights);
    return complete;
}

// Takes a copy, because the walk needs a file that it may change.
std::string SHADOWFILE_write(ShadowFile file)
{
    std::string text;
    forEachShadowValue(file, [&](const std::string& name, auto value)
                       { text += name + " " + std::to_string(value) + "\n"; });
    return text;
}
