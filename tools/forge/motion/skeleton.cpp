/*
 * Reads the body from a table with one bone to a line and refuses it unless it is complete and
 * symmetric. Parents are looked up at once and so must stand above their children, while partners
 * are resolved after the last line, as they may stand below.
 */
#include "forge/motion/skeleton.h"

#include "forge/motion/lines.h"

namespace Motion
{

int findBone(const Body& body, std::string_view name)
{
    const auto at = std::ranges::find(body, name, &Bone::name);
    return at == body.end() ? -1 : int(at - body.begin());
}

// Partners must name each other, have parents that are partners too, and differ only in the sign
// of x. A bone that is its own partner therefore needs x = 0.
static bool mirrors(const Body& body, int index)
{
    const Bone &bone = body[index], &partner = body[bone.mirror];
    const int wanted = bone.parent < 0 ? -1 : body[bone.parent].mirror;
    const Vector3 there = {-bone.joint.x, bone.joint.y, bone.joint.z};
    return partner.mirror == index && partner.parent == wanted && partner.joint == there;
}

Body readBody(std::string_view text, std::string_view file)
{
    Body body;
    std::array<std::string, kBones> partners;
    int count = 0;
    Lines lines(text, file);
    while (lines.next())
    {
        if (count == kBones)
            lines.fail("more than " + std::to_string(kBones) + " bones");
        Bone bone;
        bone.name = lines.word();
        if (findBone(body, bone.name) >= 0)
            lines.fail(bone.name + " is there twice");
        // Only the first bone may write "-" and keep -1 as its parent.
        if (const std::string parent = lines.word(); count > 0 || parent != "-")
            if ((bone.parent = findBone(body, parent)) < 0)
                lines.fail("no bone above is called " + parent);
        partners[count] = lines.word();
        for (float* const value : {&bone.joint.x, &bone.joint.y, &bone.joint.z})
            *value = lines.number();
        body[count++] = bone;
    }
    if (count < kBones)
        lines.fail("only " + std::to_string(count) + " of " + std::to_string(kBones) + " bones");
    for (std::size_t i = 0; i < body.size(); ++i)
        if ((body[i].mirror = findBone(body, partners[i])) < 0)
            lines.fail("no bone is called " + partners[i]);
    for (int i = 0; i < kBones; ++i)
        if (!mirrors(body, i))
            lines.fail(body[i].name + " and " + partners[i] + " do not mirror each other");
    return body;
}

} // namespace Motion
