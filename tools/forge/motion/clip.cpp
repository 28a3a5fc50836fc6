/*
 * Writes clips in the game's pose format, as a head followed by frames of 16-bit words, and packs
 * them into one archive. encodeClips checks for repeated names and encodeClip does the work for
 * one clip, with Words scaling and rounding each value. Poses here are relative to a root with a
 * heading; the file wants places and the pelvis turned by it.
 */
#include "forge/motion/clip.h"

#include "anim/pose/pose_clip.h"
#include "file/archive.h"
#include "forge/motion/figure.h"

namespace Motion
{

using namespace Animation;

namespace
{

// A frame's words, one after the other.
class Words
{
public:
    explicit Words(const std::string& clip) : m_clip(clip) {}

    void add(float value, float scale)
    {
        const float word = std::round(value / scale);
        // Written as a negation so that NaN fails too, since it compares false with everything.
        if (!(std::fabs(word) < 32768))
            throw Forge::Error("clip " + m_clip + ": it goes too far for its file");
        m_words.push_back(std::int16_t(word));
    }
    void addPlace(Vector3 metres)
    {
        for (const float value : {metres.x, metres.y, metres.z})
            add(value * kUnitsPerMetre, kLengthScale);
    }
    void addRotation(Quaternion q)
    {
        for (const float value : {q.x, q.y, q.z, q.w})
            add(value, kRotationScale);
    }
    std::span<const std::byte> bytes() const { return std::as_bytes(std::span(m_words)); }

private:
    const std::string& m_clip;
    std::vector<std::int16_t> m_words;
};

} // namespace

static void checkName(const std::string& name)
{
    if (name.empty() || name.size() > 9 || name.find('.') != name.npos || name[0] == '!')
        throw Forge::Error("clip \"" + name + "\": a name has up to 9 characters, no dot, no \"!\" first");
}

std::vector<std::byte> encodeClip(const Clip& clip)
{
    checkName(clip.name);
    if (clip.frames.empty() || clip.frames.size() > 65535)
        throw Forge::Error("clip " + clip.name + ": it has " + std::to_string(clip.frames.size()) +
                           " frames");

    // Must equal what the loop below adds: four single words, three places of three words and four
    // words for each bone.
    constexpr int kWords = PoseWord::bones + 3 + 4 * kClipBones;
    PoseClipHead head{};
    head.firstFrame = sizeof head;
    head.frames = std::uint16_t(clip.frames.size());
    head.flags = PoseClipHead::kWholeFrames;
    head.words = kWords - 1;
    head.translations = 1;
    head.rotations = (1u << kClipBones) - 1;
    std::vector<std::byte> file(sizeof head);
    std::memcpy(file.data(), &head, sizeof head);

    // The game turns a clip's body back by where its last frame looks.
    const float ahead = std::round(clip.frames.back().heading / kFacingScale) * kFacingScale;
    std::array<Quaternion, kClipBones> before;
    for (const ClipFrame& frame : clip.frames)
    {
        const Vector3 root = {frame.rootX, 0, frame.rootZ};
        Words words(clip.name);
        words.add(kWords * 2, 1);
        words.add(0, 1);
        words.add(frame.heading, kFacingScale);
        words.add(0, 1);
        words.addPlace(root);
        words.addPlace(root + turned(frame.ball, frame.heading));
        // Pelvis and first bone are turned by the last heading as well, to cancel the game's
        // turning back. Ball and root are not. The heading was rounded to the file's step, so both
        // turns are equal.
        words.addPlace(turned(frame.pelvis, frame.heading + ahead));
        for (std::size_t i = 0; i < before.size(); ++i)
        {
            Quaternion q = frame.rotations[i];
            q = i > 0 ? toBone(q) : QUAT_rotation({0, 1, 0}, frame.heading + ahead) * q * kPelvisAtRest;
            // Numbers are mixed one by one between frames: of q and -q, the same rotation, take the nearer.
            const Quaternion b = before[i];
            // A negative product means that q is the farther of the two: against b = (0, 0, 0, 1),
            // a q with w = -0.9 is negated.
            if (q.x * b.x + q.y * b.y + q.z * b.z + q.w * b.w < 0)
                q = {-q.x, -q.y, -q.z, -q.w};
            // Keeps the sign as written, so that the next frame is compared with what the file
            // holds.
            words.addRotation(before[i] = q);
        }
        file.insert(file.end(), words.bytes().begin(), words.bytes().end());
    }
    return file;
}

std::vector<std::byte> encodeClips(const Body& body, std::span<const Clip> clips)
{
    // The archive starts with a clip of one standing frame. Its name is taken from the outset, so
    // a clip called the same fails as a double.
    ClipFrame standing;
    standing.pelvis = body[0].joint;
    const Clip rest{.name = "AAAAAA", .frames = {standing}};
    std::vector<ArchiveSource> members = {{rest.name, encodeClip(rest)}};
    std::set<std::string> names = {rest.name};
    for (const Clip& clip : clips)
    {
        if (!names.insert(clip.name).second)
            throw Forge::Error("clip " + clip.name + ": there are two");
        members.push_back({clip.name, encodeClip(clip)});
    }
    return BIG_build(members);
}

} // namespace Motion
