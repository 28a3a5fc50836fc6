/*
 * Turns the text of short face and finger clips into an object file of compressed channels.
 * ShapesReader gathers the keys of each clip by bone and frame; the functions after it ease
 * between these keys, sample them at the channels' rate and write each clip as one record of the
 * bank. read() moves its result out, so a reader serves for one call.
 */
#include "forge/motion/faces_and_hands.h"

#include "forge/channels/channels.h"
#include "forge/motion/curve.h"
#include "forge/motion/figure.h"
#include "forge/motion/lines.h"

namespace Motion
{

namespace
{

// The game plays these channels at half the rate of its steps.
constexpr int kStepsPerChannelFrame = 2;

// Each bone's turns by frame, in frames of 1/60 s.
using Shape = std::map<int, std::map<int, Quaternion>>;

class ShapesReader
{
public:
    ShapesReader(const Body& body, std::string_view text, std::string_view file)
        : m_body(body), m_lines(text, file)
    {
    }

    std::map<std::string, Shape> read()
    {
        while (m_lines.next())
        {
            if (!m_lines.indented())
                begin();
            else if (m_name.empty())
                m_lines.fail("belongs to no clip");
            // Without a number the bones of a line belong to the frame last given, which is 0
            // after a clip's name.
            if (m_lines.nextIsNumber())
                readFrame();
            while (m_lines.more())
                readBone();
        }
        return std::move(m_shapes);
    }

private:
    void begin()
    {
        m_name = m_lines.word();
        m_frame = 0;
        if (m_shapes.contains(m_name))
            m_lines.fail(m_name + " is there twice");
        if (!m_lines.take("from"))
            return;
        const auto start = m_shapes.find(m_lines.word());
        if (start == m_shapes.end())
            m_lines.fail("no clip above is called so");
        for (const auto& [bone, turns] : start->second)
            m_shapes[m_name][bone][0] = turns.begin()->second;
    }

    void readFrame()
    {
        constexpr float kLongest = 3600;
        const float frame = m_lines.number();
        // An odd key would fall between two samples. Equal frames pass, so a frame may go on in
        // the next line.
        if (frame < float(m_frame) || frame > kLongest || std::fmod(frame, float(kStepsPerChannelFrame)) != 0)
            m_lines.fail("frames are even numbers in rising order, up to a minute");
        m_frame = int(frame);
    }

    void readBone()
    {
        const std::string name = m_lines.word();
        // A name that is no bone as it stands means the left one; the right follows, mirrored,
        // only in clips whose name ends in _face.
        const bool hasSide = findBone(m_body, name) >= 0;
        const int bone = findBone(m_body, hasSide ? name : "left_" + name);
        if (bone < 0)
            m_lines.fail("no bone is called " + name);
        Quaternion turn;
        // Each new turn goes to the left, so the angles apply about x, then y, then z, all axes of
        // the parent.
        for (const Vector3 axis : {Vector3{1, 0, 0}, Vector3{0, 1, 0}, Vector3{0, 0, 1}})
            turn = turnAbout(axis, m_lines.number()) * turn;
        Shape& shape = m_shapes[m_name];
        shape[bone][m_frame] = turn;
        if (!hasSide && m_name.ends_with("_face"))
            shape[m_body[bone].mirror][m_frame] = {turn.x, -turn.y, -turn.z, turn.w};
    }

    const Body& m_body;
    Lines m_lines;
    std::map<std::string, Shape> m_shapes;
    std::string m_name;
    int m_frame = 0;
};

} // namespace

// A bone eases from key to key. It begins at rest unless it has a key at 0, and keeps its last turn.
static Quaternion turnAt(const std::map<int, Quaternion>& turns, int frame)
{
    const auto next = turns.upper_bound(frame);
    // Before the first key the pair is frame 0 and no turn: with a first key at 10, frame 5 is
    // half way there.
    const auto [from, turn] = next == turns.begin() ? std::pair<const int, Quaternion>() : *std::prev(next);
    if (next == turns.end())
        return turn;
    return QUAT_blend(turn, next->second, eased(float(frame - from) / float(next->first - from)));
}

static Forge::BoneKeys keysOf(const Shape& shape)
{
    // All bones get equally many samples, up to the last key of any: a last key at 12 gives 7, for
    // frames 0 to 12.
    int last = 0;
    for (const auto& [bone, turns] : shape)
        last = std::max(last, turns.rbegin()->first);
    Forge::BoneKeys keys;
    for (const auto& [bone, turns] : shape)
        for (int frame = 0; frame <= last; frame += kStepsPerChannelFrame)
            keys.rotations[bone].push_back(toBone(turnAt(turns, frame)));
    return keys;
}

std::vector<std::byte> encodeFacesAndHands(const Body& body, std::string_view text, std::string_view file)
{
    Forge::ObjectWriter object;
    std::map<std::string, Forge::ObjectWriter::At> records;
    for (const auto& [name, shape] : ShapesReader(body, text, file).read())
        records[name] = Forge::addChannel(object, QVGLAnim::RecordType::packedQuats3, keysOf(shape));
    Forge::addBank(object, "bank", records);
    return object.write();
}

} // namespace Motion
