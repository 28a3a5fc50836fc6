#include "forge/motion/skeleton.h"

#include <sstream>

namespace Motion
{

int findBone(const Body& body, std::string_view name)
{
    const auto at = std::ranges::find(body, name, &Bone::name);
    return at == body.end() ? -1 : int(at - body.begin());
}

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
    std::array<int, kBones> lines{};
    const auto fail = [&](int line, const std::string& what)
    { throw Forge::Error(std::string(file) + ":" + std::to_string(line) + ": " + what); };

    std::istringstream all{std::string(text)};
    int count = 0, number = 0;
    for (std::string line; std::getline(all, line);)
    {
        ++number;
        std::istringstream words(line.substr(0, line.find("//")));
        Bone bone;
        std::string parent;
        if (!(words >> bone.name))
            continue;
        if (count == kBones)
            fail(number, "more than " + std::to_string(kBones) + " bones");
        Vector3& joint = bone.joint;
        if (!(words >> parent >> partners[count] >> joint.x >> joint.y >> joint.z))
            fail(number, "needs name, parent, mirror partner, x, y and z");
        if (findBone(body, bone.name) >= 0)
            fail(number, bone.name + " is there twice");
        bone.parent = findBone(body, parent);
        if (bone.parent < 0 && (count > 0 || parent != "-"))
            fail(number, "no bone above is called " + parent);
        lines[count] = number;
        body[count++] = bone;
    }
    if (count < kBones)
        fail(number, "only " + std::to_string(count) + " of " + std::to_string(kBones) + " bones");
    for (int i = 0; i < kBones; ++i)
        if ((body[i].mirror = findBone(body, partners[i])) < 0)
            fail(lines[i], "no bone is called " + partners[i]);
    for (int i = 0; i < kBones; ++i)
        if (!mirrors(body, i))
            fail(lines[i], body[i].name + " and " + partners[i] + " do not mirror each other");
    return body;
}

} // namespace Motion
