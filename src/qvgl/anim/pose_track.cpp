// Poses as they are, frame by frame: nothing is packed.

#include "qvgl/anim/channel_types.h"
#include "qvgl/object/debug_print.h"
#include "system/angle.h"

namespace QVGLAnim
{

namespace
{

// A frame's row holds for each bone what the program says, one group a bone: a count, then so many entries.
// The program is there twice, from when one was kept for frames and one for times between them.
struct PoseTrackRecord : Record
{
    enum Entry : std::uint32_t
    {
        rotation,    // x, y, z, w
        angles,      // x, y, z in degrees
        translation, // x, y, z
    };
    // The length of one copy, so both together take twice as many.
    std::uint32_t programLength; // in words
    // In floats. check makes sure that it equals the sum of the program's entries.
    std::uint32_t rowLength;
    std::uint32_t frames;

    const std::uint32_t* program() const { return reinterpret_cast<const std::uint32_t*>(this + 1); }
    const float* row(int frame) const
    {
        // The rows start behind both copies of the program, though only the first copy is read.
        return reinterpret_cast<const float*>(program() + 2 * programLength) + std::size_t(frame) * rowLength;
    }
};
// The program starts right behind the head, so a change of size would shift everything after it.
static_assert(sizeof(PoseTrackRecord) == 16);

class PoseTrackChannel : public Controller
{
public:
    explicit PoseTrackChannel(const Record& record) : m_record(static_cast<const PoseTrackRecord&>(record)) {}

    std::uint16_t GetDataId() const override { return m_record.dataId; }
    std::optional<float> GetLength() const override { return float(m_record.frames); }
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;

private:
    const PoseTrackRecord& m_record;
};

} // namespace

// Turns about x first, then y, then z, the same order as in hingeFrame. A quaternion holds half
// angles, and MATH_sincos takes whole turns: 90 degrees become 90 / 720 = 0.125 turns, so x and w
// are both about 0.707.
static Quaternion fromDegrees(const float* angles)
{
    const auto turn = [&](int axis) { return MATH_sincos(angles[axis] / 720); }; // half of it
    const auto [sx, cx] = turn(0);
    const auto [sy, cy] = turn(1);
    const auto [sz, cz] = turn(2);
    return {sx * cy * cz - cx * sy * sz, cx * sy * cz + sx * cy * sz, cx * cy * sz - sx * sy * cz,
            cx * cy * cz + sx * sy * sz};
}

// Walks the program once, while `a` and `b` move in step through the rows of the frame and its
// successor. Bones that the pose has but the program does not reach keep their values.
bool PoseTrackChannel::EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask)
{
    const int last = int(m_record.frames) - 1;
    const int frame = std::clamp(QVGLANIM_roundTime(time), 0, last);
    // At or before time 0 and from the last frame on, the pose is held. A fraction of 0 also keeps
    // `b` on the same row, so nothing is read behind the last one.
    const float fraction = time > 0 && frame < last ? time - float(frame) : 0;
    const float *a = m_record.row(frame), *b = fraction != 0 ? m_record.row(frame + 1) : a;

    const std::uint32_t *entry = m_record.program(), *end = entry + m_record.programLength;
    for (std::size_t bone = 0; entry < end && bone < pose.size(); ++bone)
        for (std::uint32_t count = *entry++; count > 0; --count)
        {
            const std::uint32_t kind = *entry++;
            const int size = kind == PoseTrackRecord::rotation ? 4 : 3;
            // Both pointers must move on before the mask is tested, or the bones after a masked
            // one would read the wrong floats.
            const float *from = std::exchange(a, a + size), *to = std::exchange(b, b + size);
            if (mask && !mask->test(bone))
                continue;
            if (kind == PoseTrackRecord::translation)
            {
                const Vector3 start = {from[0], from[1], from[2]};
                // With fraction 0 both rows are the same, so this gives `start` and needs no case
                // of its own.
                pose[bone].translation = start + (Vector3{to[0], to[1], to[2]} - start) * fraction;
                continue;
            }
            const auto read = [&](const float* at) {
                return kind == PoseTrackRecord::angles ? fromDegrees(at)
                                                       : Quaternion{at[0], at[1], at[2], at[3]};
            };
            // Angles become quaternions before they are blended, so going from 170 to -170 degrees
            // passes through 180 and not through 0.
            pose[bone].rotation = fraction != 0 ? QUAT_blend(read(from), read(to), fraction) : read(from);
        }
    return true;
}

// Three entries for every bone that a mask can name.
static constexpr std::uint32_t kLongestRow = 256 * 11;

static std::string check(const Record& head, const DynamicLoader& file)
{
    const auto* record = recordAs<PoseTrackRecord>(head, file);
    // The products are taken in 64 bits. In 32, a programLength of 2^31 would double to 0 and
    // pass.
    if (!record || record->frames == 0 || record->rowLength > kLongestRow ||
        !file.holds(record->program(), record->programLength * std::uint64_t(2)) ||
        !file.holds(record->row(0), record->frames * std::uint64_t(record->rowLength)))
        return "has a pose track that does not end";

    const std::uint32_t *entry = record->program(), *end = entry + record->programLength;
    std::uint64_t words = 0;
    while (entry < end)
    {
        const std::uint32_t count = *entry++;
        // Compared with the words that are left, so that `next` below cannot lie beyond the end.
        if (count > std::size_t(end - entry))
            return "has a pose track with a broken program";
        for (const std::uint32_t* next = entry + count; entry < next; ++entry)
        {
            if (*entry > PoseTrackRecord::translation)
            {
                QVGL::DebugPrintf(0, "Bad signature channel type\n");
                return "has a pose track with a broken program";
            }
            // As many floats as EvaluateMasked steps over for this kind; the two must agree.
            words += *entry == PoseTrackRecord::rotation ? 4 : 3;
        }
    }
    // With any other sum, evaluation would run past the end of a row or stop short of it.
    return words == record->rowLength ? "" : "has a pose track whose rows have another length";
}

const ChannelType kPoseTrack = {check, createChannel<PoseTrackChannel>};

} // namespace QVGLAnim
