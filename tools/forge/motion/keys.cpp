/*
 * Turns the text of key poses into motions and samples them. KeysReader walks the lines: one at
 * the margin opens a motion or a pose, and the indented ones below fill it until the next opening
 * or the text's end, when the finished motion is checked. A Posture is treated throughout as a
 * plain row of floats, with one curve for each of them, so parts of the body are no more than
 * ranges of indices. KeyedMotion::at smooths all the curves at one frame and turns the row back
 * into a Posture; mixedWith blends two motions key by key.
 */
#include "forge/motion/keys.h"

#include "forge/motion/lines.h"

namespace Motion
{

namespace
{

// A named range of floats in Posture. The same numbers index m_curves and m_posed, so a part's
// values must lie next to each other in the order in which the text gives them.
struct Part
{
    std::string_view name;
    std::size_t first, count; // figures of a posture
    bool needed = true;       // otherwise, a motion without this key gets 0
};

template<class Member>
constexpr std::size_t figuresIn = sizeof(Member) / sizeof(float);

// Turns an offset in bytes into an index of floats: with floats of 4 bytes, offset 12 is figure 3.
constexpr std::size_t at(std::size_t offset)
{
    return offset / sizeof(float);
}

constexpr Part kParts[] = {
    {"root", at(offsetof(Posture, left)), 3},
    {"height", at(offsetof(Posture, height)), 1},
    {"pelvis", at(offsetof(Posture, pelvis)), figuresIn<Bend>},
    {"back", at(offsetof(Posture, back)), figuresIn<Bend>},
    {"head", at(offsetof(Posture, head)), figuresIn<Bend>},
    {"left_arm", at(offsetof(Posture, arms)), figuresIn<ArmPosture>},
    {"right_arm", at(offsetof(Posture, arms)) + figuresIn<ArmPosture>, figuresIn<ArmPosture>},
    {"left_leg", at(offsetof(Posture, legs)), figuresIn<LegPosture>},
    {"right_leg", at(offsetof(Posture, legs)) + figuresIn<LegPosture>, figuresIn<LegPosture>},
    {"left_hand", at(offsetof(Posture, hands)), figuresIn<HandPosture>, false},
    {"right_hand", at(offsetof(Posture, hands)) + figuresIn<HandPosture>, figuresIn<HandPosture>, false},
};

template<class Value>
struct Word
{
    std::string_view word;
    Value value;
};

constexpr Word<BallPart> kBallParts[] = {
    {"left_foot", BallPart::leftFoot},
    {"right_foot", BallPart::rightFoot},
    {"left_thigh", BallPart::leftThigh},
    {"right_thigh", BallPart::rightThigh},
    {"chest", BallPart::chest},
    {"head", BallPart::head},
    {"left_hand", BallPart::leftHand},
    {"right_hand", BallPart::rightHand},
    {"hip", BallPart::hip},
    {"belly", BallPart::belly},
};
// Spot::middle has no word here; a touch keeps it when the line names no spot.
constexpr Word<Spot> kSpots[] = {
    {"inside", Spot::inside}, {"outside", Spot::outside}, {"instep", Spot::instep},
    {"sole", Spot::sole},     {"heel", Spot::heel},       {"toe", Spot::toe},
};
// The knee is listed without a side, so readHold still has to turn it into the knee on the hand's
// own side.
constexpr Word<int> kHeldBones[] = {{"head", kHead}, {"chest", kChest}, {"pelvis", kPelvis}, {"knee", kKnee}};

} // namespace

class KeysReader
{
public:
    KeysReader(KeyedMotions& all, std::string_view text, std::string_view file)
        : m_all(all), m_lines(text, file)
    {
    }

    void read()
    {
        // The keywords are tried before the names of parts, because readParts takes whatever is
        // left and fails on a name it does not know.
        while (m_lines.next())
        {
            if (!m_lines.indented())
                begin();
            else if (!m_motion)
                m_lines.fail("belongs to no motion");
            else if (m_lines.take("touch"))
                readTouch();
            else if (m_lines.take("stands"))
                readStand();
            else if (m_lines.take("holds"))
                readHold();
            else if (m_lines.take("rests"))
                m_motion->rests.push_back(readSpan());
            else
                readParts();
            // Each branch takes only the words it understands, so a leftover word is an error
            // instead of being dropped silently.
            if (m_lines.more())
                m_lines.fail("does not end with \"" + m_lines.word() + "\"");
        }
        // The last motion has no opening line after it that would cause its check.
        finish();
    }

private:
    void begin()
    {
        // This must come before m_isPose changes, since finish() still needs to know what the
        // previous item was.
        finish();
        m_isPose = m_lines.take("pose");
        if (!m_isPose && !m_lines.take("keys"))
            m_lines.fail("begins nothing: keys NAME, or pose NAME");
        // Motions and poses have separate maps, so one of each may share a name. Map entries stay
        // where they are when others are added, which keeps m_motion and references to other
        // motions valid.
        const auto [place, isNew] = (m_isPose ? m_all.poses : m_all.motions).try_emplace(m_lines.word());
        if (!isNew)
            m_lines.fail("these keys are there twice");
        m_motion = &place->second;
        m_frame = 0;
        m_posed = {};
        if (m_lines.take("mixes"))
            readMix();
    }

    // The motion being read is already in the map, so it has to be excluded by its address;
    // otherwise it could be mixed from itself while still empty.
    const KeyedMotion& readMotionName()
    {
        const std::string name = m_lines.word();
        const auto found = m_all.motions.find(name);
        if (found == m_all.motions.end() || &found->second == m_motion)
            m_lines.fail("no key poses above are called \"" + name + "\"");
        return found->second;
    }

    void readMix()
    {
        const KeyedMotion &from = readMotionName(), &to = readMotionName();
        // The result starts as a copy of the first motion, so its holds come from there; those of
        // the second are not used.
        std::optional<KeyedMotion> mixed = from.mixedWith(to, m_lines.number());
        if (!mixed)
            m_lines.fail("only motions with the same keys, touches, stands and rests can be mixed");
        *m_motion = std::move(*mixed);
    }

    // Checks the motion that has just ended and lets go of it. Poses are exempt, as they may leave
    // parts out. The error carries the line reached by then, hence the words "the motion before".
    void finish()
    {
        const KeyedMotion* const motion = std::exchange(m_motion, nullptr);
        if (!motion || m_isPose)
            return;
        // Looking at a part's first figure is enough, since readFigures sets all figures of a part
        // together.
        for (const Part& part : kParts)
            if (part.needed && motion->m_curves[part.first].empty())
                m_lines.fail("the motion before has no key for " + std::string(part.name));
        for (const KeyedTouch& touch : motion->touches)
            if (touch.first < 0 || touch.last < touch.first || touch.last > motion->m_length)
                m_lines.fail("a touch of the motion before lies outside its frames");
        if (motion->m_length < 1)
            m_lines.fail("the motion before has only one moment");
    }

    // "4 to 9" gives 4 and 9; a lone "4" gives a span that begins and ends at 4.
    Span readSpan()
    {
        const float first = m_lines.number();
        return {first, m_lines.take("to") ? m_lines.number() : first};
    }

    // "left_foot", "right_foot" or "feet", and the same of hands.
    std::vector<int> readSides(const std::string& one, const std::string& both)
    {
        if (m_lines.take("left_" + one))
            return {kLeft};
        if (m_lines.take("right_" + one))
            return {kRight};
        if (!m_lines.take(both))
            m_lines.fail("left_" + one + ", right_" + one + " or " + both + "?");
        return {kLeft, kRight};
    }

    // A place for both sides is the left one's.
    static Vector3 placeFor(Vector3 place, int side, std::span<const int> sides)
    {
        // Only x changes sides: "feet" with x 0.1 puts one foot at 0.1 and the other at -0.1,
        // while a foot named alone keeps its x as written.
        return {sides.size() == 2 ? signOf(side) * place.x : place.x, place.y, place.z};
    }

    void readTouch()
    {
        KeyedTouch touch;
        const Span span = readSpan();
        touch.first = span.first;
        touch.last = span.last;
        const std::string part = m_lines.word();
        const auto found = std::ranges::find(kBallParts, part, &Word<BallPart>::word);
        if (found == std::end(kBallParts))
            m_lines.fail("no part that meets the ball is called \"" + part + "\"");
        touch.part = found->value;
        for (const auto& [word, spot] : kSpots)
            if (m_lines.take(word))
                touch.spot = spot;
        if (m_lines.more())
            touch.height = m_lines.number();
        m_motion->touches.push_back(touch);
    }

    void readStand()
    {
        const Span span = readSpan();
        const std::vector<int> sides = readSides("foot", "feet");
        std::optional<Vector3> place;
        // Two numbers follow, x and z; the height is 0. Braces guarantee that they are read from
        // left to right.
        if (m_lines.more())
            place = Vector3{m_lines.number(), 0, m_lines.number()};
        for (const int side : sides)
            m_motion->stands.push_back(
                {span, side, place ? std::optional(placeFor(*place, side, sides)) : std::nullopt});
    }

    void readHold()
    {
        const Span span = readSpan();
        const std::vector<int> sides = readSides("hand", "hands");
        const std::string what = m_lines.word();
        const auto found = std::ranges::find(kHeldBones, what, &Word<int>::word);
        if (found == std::end(kHeldBones) && what != "pitch")
            m_lines.fail("a hand holds head, chest, pelvis, knee or pitch");
        const Vector3 place{m_lines.number(), m_lines.number(), m_lines.number()};
        const bool leans = m_lines.take("palm");
        for (const int side : sides)
        {
            // The bone stays empty for "pitch", the one accepted word that is not in kHeldBones.
            KeyedHold hold{span, side, std::nullopt, placeFor(place, side, sides), leans};
            if (found != std::end(kHeldBones))
                hold.bone = found->value == kKnee ? leg(kKnee, side) : found->value;
            m_motion->holds.push_back(hold);
        }
    }

    // A figure that a pose has set may be set again in the same moment.
    void addKey(std::size_t figure, float value, bool fromPose)
    {
        std::vector<CurvePoint>& curve = m_motion->m_curves[figure];
        // "pose NAME head ..." thus takes the pose and changes the head. The other way round fails
        // below: a figure set by its own part is not marked as posed, so a later pose in the same
        // moment cannot replace it.
        if (!curve.empty() && curve.back().time == m_frame && m_posed[figure])
            curve.pop_back();
        // Times in a curve must rise strictly. valueAt searches them in order and divides by their
        // differences.
        if (!curve.empty() && curve.back().time >= m_frame)
            m_lines.fail("this moment comes too late, or the part is there twice");
        curve.push_back({m_frame, value});
        m_posed[figure] = fromPose;
    }

    // Copies the pose's figures into the current moment. Figures without a key in the pose are
    // left alone, so several partial poses can be combined; where they overlap, the later one
    // wins.
    void usePose(const std::string& name)
    {
        const auto found = m_all.poses.find(name);
        if (found == m_all.poses.end() || &found->second == m_motion)
            m_lines.fail("no pose is called \"" + name + "\"");
        for (std::size_t i = 0; i < KeyedMotion::kFigures; ++i)
            if (const auto& curve = found->second.m_curves[i]; !curve.empty())
                addKey(i, curve.front().value, true);
    }

    const Part& partCalled(const std::string& name) const
    {
        const auto part = std::ranges::find(kParts, name, &Part::name);
        if (part == std::end(kParts))
            m_lines.fail("no part of the body is called \"" + name + "\"");
        return *part;
    }

    void readParts()
    {
        // Without a number the line adds to the moment of the line before, or to frame 0 at the
        // start of an item.
        if (m_lines.nextIsNumber())
            m_frame = m_lines.number();
        m_motion->m_length = std::max(m_motion->m_length, m_frame);
        while (m_lines.more())
        {
            const std::string name = m_lines.word();
            if (name == "pose")
                usePose(m_lines.word());
            else if (name == "arms" || name == "legs" || name == "hands")
            {
                // "arms" becomes "arm", which gives left_arm and right_arm.
                const std::string limb = name.substr(0, name.size() - 1);
                readFigures({&partCalled("left_" + limb), &partCalled("right_" + limb)});
            }
            else
                readFigures({&partCalled(name)});
        }
    }

    void readFigures(std::initializer_list<const Part*> parts)
    {
        // Each number is read once and written to all given parts unchanged, so both limbs get
        // equal figures. The first part's count serves for both, as left and right have the same
        // layout.
        for (std::size_t i = 0; i < (*parts.begin())->count; ++i)
        {
            const float value = m_lines.number();
            for (const Part* const part : parts)
                addKey(part->first + i, value, false);
        }
    }

    KeyedMotions& m_all;
    Lines m_lines;
    KeyedMotion* m_motion = nullptr;
    bool m_isPose = false;
    float m_frame = 0;
    std::array<bool, KeyedMotion::kFigures> m_posed = {}; // the figure's last key came from a pose
};

void readKeys(KeyedMotions& all, std::string_view text, std::string_view file)
{
    KeysReader(all, text, file).read();
}

// Works on a copy and gives it up if any list differs in length. Keys are paired by position, not
// by time: with a share of 0.25, keys at frames 8 and 12 meet at frame 9.
std::optional<KeyedMotion> KeyedMotion::mixedWith(const KeyedMotion& other, float share) const
{
    const auto mix = [&](auto& ours, const auto& theirs) { ours = ours + (theirs - ours) * share; };
    const auto mixSpan = [&](auto& ours, const auto& theirs)
    {
        mix(ours.first, theirs.first);
        mix(ours.last, theirs.last);
    };
    bool alike = true;
    const auto mixEach = [&](auto& ours, const auto& theirs, const auto& mixOne)
    {
        // Once false, this stays false, and the loop's condition then keeps later lists from being
        // indexed beyond their end.
        alike &= ours.size() == theirs.size();
        for (std::size_t i = 0; alike && i < ours.size(); ++i)
            mixOne(ours[i], theirs[i]);
    };
    KeyedMotion mixed = *this;
    mix(mixed.m_length, other.m_length);
    for (std::size_t i = 0; i < kFigures; ++i)
        mixEach(mixed.m_curves[i], other.m_curves[i],
                [&](CurvePoint& ours, CurvePoint theirs)
                {
                    mix(ours.time, theirs.time);
                    mix(ours.value, theirs.value);
                });
    // Only the times of a touch are mixed; its part, spot and height remain those of this motion.
    mixEach(mixed.touches, other.touches, mixSpan);
    mixEach(mixed.rests, other.rests, mixSpan);
    mixEach(mixed.stands, other.stands,
            [&](KeyedStand& ours, const KeyedStand& theirs)
            {
                mixSpan(ours.span, theirs.span);
                // A place that only one of the two has cannot be mixed, so this motion's own
                // place, or its lack of one, stays.
                if (ours.place && theirs.place)
                    mix(*ours.place, *theirs.place);
            });
    return alike ? std::optional(std::move(mixed)) : std::nullopt;
}

// The value of one curve without smoothing. No keys give 0, and a single key holds for the whole
// motion.
static float valueAt(std::span<const CurvePoint> curve, float time)
{
    if (curve.size() < 2)
        return curve.empty() ? 0 : curve[0].value;
    // Two equal keys hold the figure still between them; a smooth line would bulge there.
    const auto next = std::ranges::upper_bound(curve, time, {}, &CurvePoint::time);
    // Tells whether the stretch that ends at this key is level, that is, whether the key before
    // has exactly the same value.
    const auto isHeld = [&](auto key)
    { return key != curve.begin() && key != curve.end() && (key - 1)->value == key->value; };
    if (next == curve.begin() || next == curve.end())
        return curveAt(curve, time);
    if (isHeld(next))
        return next->value;
    // The slope is the one between the neighbouring keys: with 0, 2 and 6 at frames 0, 10 and 20,
    // it is 6 / 20 = 0.3 at frame 10. The first and last keys use their only neighbour. Beside a
    // level stretch it is 0, so the line arrives there without overshooting.
    const auto slopeAt = [&](auto key)
    {
        if (isHeld(key) || isHeld(key + 1))
            return 0.0f;
        const auto before = key == curve.begin() ? key : key - 1,
                   after = key + 1 == curve.end() ? key : key + 1;
        return (after->value - before->value) / (after->time - before->time);
    };
    const auto key = next - 1;
    const float length = next->time - key->time;
    return cubic(key->value, slopeAt(key), next->value, slopeAt(next), length, (time - key->time) / length);
}

// Keys a frame apart would throw a limb from one pose to the next; flesh and blood take a few frames.
static float softValueAt(std::span<const CurvePoint> curve, float time, float length)
{
    // The weights 1, 4, 6, 4, 1 add up to 16. The samples lie up to 2.4 frames to either side, and
    // being symmetrical they leave a straight line as it is and only round its corners.
    constexpr float kWeights[] = {6, 4, 1}, kApart = 1.2f; // frames
    float sum = 0;
    for (int i = -2; i <= 2; ++i)
    {
        // Before the first and after the last key, the motion continues with the same speed.
        const float at = time + float(i) * kApart, inside = std::clamp(at, 0.0f, length),
                    value = at == inside ? valueAt(curve, at)
                                         : 2 * valueAt(curve, inside) - valueAt(curve, 2 * inside - at);
        sum += kWeights[std::abs(i)] * value;
    }
    return sum / 16;
}

Posture KeyedMotion::at(float frame) const
{
    // The array has the layout of Posture, float for float, which bit_cast relies on. Hands
    // without keys come out as 0.
    std::array<float, kFigures> figures;
    for (std::size_t i = 0; i < kFigures; ++i)
        figures[i] = softValueAt(m_curves[i], frame, m_length);
    return std::bit_cast<Posture>(figures);
}

} // namespace Motion
