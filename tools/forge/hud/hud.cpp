/*
 * Turns the text of the HUD's layout into the bytes of a tree. The compiler goes through the text
 * once, line by line, and looks up colours and model groups among those already read, so a
 * definition must come before its use. Its groups then become children of the root, each with a
 * name, an anchor and its primitives. The registration ties this to the source text and the
 * written file.
 */
#include "forge/hud/hud.h"

#include "forge/motion/lines.h"
#include "forge/tree/tree_writer.h"
#include "pres/hud/layout_file.h"

#include <map>

namespace Forge
{
namespace
{

struct HudGroup
{
    std::string name;
    std::array<float, 2> anchor{};
    std::vector<HudPrimitive> primitives;
};

class HudCompiler
{
public:
    HudCompiler(std::string_view text, std::string_view source) : m_lines(text, source) {}

    std::vector<HudGroup> read()
    {
        while (m_lines.next())
        {
            if (m_lines.take("colour"))
            {
                const std::string name = m_lines.word();
                m_colours[name] = readColour();
            }
            else if (m_lines.take("group"))
                readGroup();
            else
                readPrimitives();
            if (m_lines.more())
                m_lines.fail("\"" + m_lines.word() + "\" does not belong here");
        }
        return m_groups;
    }

private:
    std::uint32_t readColour()
    {
        const std::string word = m_lines.word();
        if (m_colours.contains(word))
            return m_colours[word];
        const auto number = NUMBER_read<std::uint32_t>(word, 16);
        // The length is checked too, since a short word such as FF is also a valid hexadecimal
        // number.
        if (!number || word.size() != 8)
            m_lines.fail("\"" + word + "\" is neither a colour's name nor RRGGBBAA");
        return *number;
    }

    void readGroup()
    {
        HudGroup group{m_lines.word()};
        // The text counts from the top left, the result from the middle with y up: were the
        // reference 1280 by 720, 100 50 would become -540, 310. Braces keep the two reads in
        // order.
        group.anchor = {m_lines.number() - kHudReferenceWidth / 2,
                        kHudReferenceHeight / 2 - m_lines.number()};
        if (const bool mirrored = m_lines.take("mirrors"); mirrored || m_lines.take("like"))
        {
            const auto model = std::ranges::find(m_groups, m_lines.word(), &HudGroup::name);
            if (model == m_groups.end())
                m_lines.fail("that group is not defined above");
            // This is a copy, so quads and texts added to the new group leave its model alone.
            group.primitives = model->primitives;
            if (mirrored)
                std::ranges::for_each(group.primitives, mirror);
        }
        m_groups.push_back(group);
    }

    static void mirror(HudPrimitive& primitive)
    {
        // As x is the primitive's middle, negating it is enough: a span from 20 to 40 has x = 30
        // and becomes -40 to -20.
        primitive.x = -primitive.x;
        if (primitive.align != HudAlign::centre)
            primitive.align = primitive.align == HudAlign::left ? HudAlign::right : HudAlign::left;
    }

    void readQuad(HudPrimitive& quad)
    {
        const std::string sprite = m_lines.word();
        if (sprite.size() != quad.textureCode.size())
            m_lines.fail("a sprite's name has four letters");
        std::ranges::copy(sprite, quad.textureCode.begin());
        quad.colours.fill(readColour());
        if (m_lines.take("to"))
            quad.colours[1] = quad.colours[3] = readColour();
        else if (m_lines.take("down"))
            quad.colours[2] = quad.colours[3] = readColour();
        if (m_lines.take("flipped"))
            quad.flags |= kHudMirrorX;
    }

    void readText(HudPrimitive& text)
    {
        text.pointSize = 1;
        text.align = m_lines.take("centre")  ? HudAlign::centre
                     : m_lines.take("right") ? HudAlign::right
                                             : HudAlign::left;
        text.colours.fill(readColour());
        // Red is in the highest byte, so the shifts are 24, 16, 8 and 0: FF8000FF gives 1, 0.502,
        // 0 and 1.
        for (std::size_t channel = 0; channel < text.textColour.size(); channel++)
            text.textColour[channel] = float(text.colours[0] >> (24 - 8 * channel) & 0xFF) / 255;
    }

    void readPrimitives()
    {
        const bool isText = m_lines.take("text");
        if (m_groups.empty() || (!isText && !m_lines.take("quad")))
            m_lines.fail("expected colour, group or, within a group, quad or text");
        HudPrimitive primitive;
        primitive.id = int(m_lines.number());
        const float left = m_lines.number(), top = m_lines.number();
        primitive.width = m_lines.number();
        primitive.height = m_lines.number();
        // Moves from the top left corner to the middle and turns y upwards: 10 20 100 40 gives x =
        // 60, y = -40.
        primitive.x = left + primitive.width / 2;
        primitive.y = -top - primitive.height / 2;
        isText ? readText(primitive) : readQuad(primitive);

        const int count = m_lines.take("times") ? int(m_lines.number()) : 1;
        const float shift = m_lines.take("across") ? m_lines.number() : 0;
        const float narrowing = m_lines.take("narrower") ? m_lines.number() : 0;
        for (int i = 0; i < count; i++)
        {
            if (m_groups.back().primitives.size() == kMostHudPrimitives)
                m_lines.fail("the group has too many primitives");
            m_groups.back().primitives.push_back(primitive);
            primitive.id++;
            // Half the narrowing comes off x so that the left edge moves by shift alone. With x =
            // 60, width 100, shift 0 and narrowing 20, the next has x = 50 and width 80, and its
            // left edge stays at 10.
            primitive.x += shift - narrowing / 2;
            primitive.width -= narrowing;
        }
    }

    Motion::Lines m_lines;
    std::map<std::string, std::uint32_t> m_colours;
    std::vector<HudGroup> m_groups;
};

constexpr const char* kHudSource = "content/hud/hud.txt";

const Registration kRegistered({.name = "hud",
                                .summary = "the layout of the match's HUD",
                                .sources = {kHudSource},
                                .build = [](const Place& place) {
                                    place.write(kHudFile, compileHud(place.readText(kHudSource), kHudSource));
                                }});

} // namespace

std::vector<std::byte> compileHud(std::string_view text, std::string_view source)
{
    TreeGroup root{UGROUP_id("HUD ")};
    // The groups come back by value, so the loop's list outlives the temporary compiler.
    for (const HudGroup& group : HudCompiler(text, source).read())
    {
        TreeGroup& written = root.groups.emplace_back(kHudGroupId);
        written.add<char>(kHudNameId, {group.name.c_str(), group.name.size() + 1});
        written.add<float>(kHudAnchorId, group.anchor);
        // These ids count the primitives in the order of the text and are separate from the id
        // that each primitive carries.
        for (std::uint32_t id = kHudPrimitiveId; const HudPrimitive& primitive : group.primitives)
            written.add<HudPrimitive>(id++, {&primitive, 1});
    }
    return writeTree(root);
}

} // namespace Forge
