/*
 * Reads the statements that set render state and turns their words into numbers. Tables pair a
 * member's name with its offset in GeoPrimState and with the words it accepts, and a word's place
 * in its list gives the number. One function returns an offset and a value for the caller to
 * store, while the other writes straight into a block of texture stages that can take several
 * statements in turn. Unknown value words and stages out of range end in an Error.
 */
#include "forge/method/states.h"

#include "forge/text/words.h"
#include "qvgl/state/prim_state.h"

namespace Forge
{

namespace
{

using QVGL::GeoPrimState;

// The words for consecutive values from `first` on.
struct ValueNames
{
    std::uint32_t first;
    std::string_view words;

    // Adds the word's place in the list to `first`: "less" stands at place 1 of kCompare, so its
    // value is 1 + 1 = 2. The order of the words is therefore part of the data, and a word
    // inserted in the middle would shift the values of those after it.
    std::uint32_t valueOf(const std::string& word) const
    {
        const std::vector<std::string> all = splitWords(words);
        const auto found = std::ranges::find(all, word);
        if (found == all.end())
            throw Error("'" + word + "' is none of: " + std::string(words));
        return first + std::uint32_t(found - all.begin());
    }
};

constexpr ValueNames kSwitch{0, "off on"};
constexpr ValueNames kCompare{1, "never less equal less_or_equal greater not_equal greater_or_equal always"};
constexpr ValueNames kBlend{1,
                            "zero one source_colour 1-source_colour source_alpha 1-source_alpha "
                            "destination_alpha 1-destination_alpha destination_colour 1-destination_colour"};
constexpr ValueNames kOperation{
    1, "disable first second modulate modulate2x modulate4x add add_signed add_signed2x "
       "subtract add_smooth blend_diffuse_alpha blend_texture_alpha blend_factor_alpha"};
constexpr ValueNames kArgument{0, "diffuse current texture factor specular temporary"};

struct StateMember
{
    std::string_view name;
    std::uint32_t offset;
    ValueNames values; // no words: a number
};
constexpr StateMember kStateMembers[] = {
    {"cull", offsetof(GeoPrimState, cullEnable), kSwitch},
    {"cull_direction", offsetof(GeoPrimState, cullDirection), {0, "clockwise counterclockwise"}},
    {"depth_test", offsetof(GeoPrimState, depthTestMethod), kCompare},
    {"depth_write", offsetof(GeoPrimState, zWrites), kSwitch},
    {"alpha_test", offsetof(GeoPrimState, alphaTestEnable), kSwitch},
    {"alpha_compare", offsetof(GeoPrimState, alphaTestMethod), kCompare},
    {"alpha_reference", offsetof(GeoPrimState, alphaCompareValue)},
    {"textures", offsetof(GeoPrimState, textureEnable), kSwitch},
    {"blend", offsetof(GeoPrimState, transparencyMethod), kSwitch},
    {"blend_operation", offsetof(GeoPrimState, blendOperation), {1, "add subtract reverse_subtract min max"}},
    {"source_blend", offsetof(GeoPrimState, sourceBlend), kBlend},
    {"destination_blend", offsetof(GeoPrimState, destinationBlend), kBlend}};

} // namespace

StateWord readStateWord(const MethodStatement& statement)
{
    // The keyword counts as a word too, so the member is word 1 and its value is word 2.
    statement.expectWords(3);
    const StateMember& member = lookUpNamed(kStateMembers, statement.word(1), "member of the state");
    return {member.offset, member.values.words.empty() ? statement.number<std::uint32_t>(2)
                                                       : member.values.valueOf(statement.word(2))};
}

void readStage(const MethodStatement& statement, QVGL::TextureStageBlock& block)
{
    using enum GpuStageState;
    const auto stage = statement.number<std::uint32_t>(1);
    if (stage >= kGpuStages)
        throw Error("there are only " + std::to_string(kGpuStages) + " stages");
    // Stages may come in any order, so the highest one is only ever raised. A uv statement counts
    // as well.
    block.highestStage = std::max(block.highestStage, int(stage));
    const auto set = [&](GpuStageState state, std::uint32_t value)
    { block.rows[std::size_t(state)][stage] = value; };

    const std::string& subject = statement.word(2);
    if (subject == "uv")
    {
        constexpr std::uint32_t kTwoCoordinates = 2;
        set(coordinates, statement.number<std::uint32_t>(3));
        set(coordinateTransform, statement.words.back() == "moved" ? kTwoCoordinates : 0);
        return;
    }
    // Keyword, stage, subject, operation and two arguments make six words. The shorter uv form has
    // returned by now.
    statement.expectWords(6);
    // Place 0 or 1 in the list becomes false or true, and another subject throws an Error that
    // names both words.
    const bool isAlpha = ValueNames{0, "colour alpha"}.valueOf(subject);
    set(isAlpha ? alphaOperation : colourOperation, kOperation.valueOf(statement.word(3)));
    set(isAlpha ? alphaArgument1 : colourArgument1, kArgument.valueOf(statement.word(4)));
    set(isAlpha ? alphaArgument2 : colourArgument2, kArgument.valueOf(statement.word(5)));
}

} // namespace Forge
