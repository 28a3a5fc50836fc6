#include "forge/motion/keys.h"

#include "forge/motion/lines.h"

namespace Motion
{

namespace
{

struct Part
{
    std::string_view name;
    std::size_t first, count; // figures of a posture
};

template<class Member>
constexpr std::size_t figuresIn = sizeof(Member) / sizeof(float);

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
};

template<class Value>
struct Word
{
    std::string_view word;
    Value value;
};

constexpr Word<BallPart> kBallParts[] = {
    {"left_foot", BallPart::leftFoot},   {"right_foot", BallPart::rightFoot},
    {"left_thigh", BallPart::leftThigh}, {"right_thigh", BallPart::rightThigh},
    {"chest", BallPart::chest},          {"head", BallPart::head},
    {"left_hand", BallPart::leftHand},   {"right_hand", BallPart::rightHand},
};
constexpr Word<Spot> kSpots[] = {
    {"inside", Spot::inside}, {"outside", Spot::outside}, {"instep", Spot::instep},
    {"sole", Spot::sole},     {"heel", Spot::heel},       {"toe", Spot::toe},
};

} // namespace

class KeysReader
{
public:
    KeysReader(KeyedMotions& motions, std::string_view text, std::string_view file)
        : m_motions(motions), m_lines(text, file)
    {
    }

    void read()
    {
        while (m_lines.next())
        {
            if (!m_lines.indented())
                begin();
            else if (!m_motion)
                m_lines.fail("belongs to no motion");
            else if (m_lines.take("touch"))
                readTouch();
            else
                readParts();
        }
        finish();
    }

private:
    void begin()
    {
        finish();
        if (!m_lines.take("keys"))
            m_lines.fail("begins nothing: keys NAME");
        const auto [place, isNew] = m_motions.try_emplace(m_lines.word());
        if (!isNew)
            m_lines.fail("these keys are there twice");
        m_motion = &place->second;
        m_frame = 0;
    }

    void finish()
    {
        if (!m_motion)
            return;
        for (const Part& part : kParts)
            if (m_motion->m_curves[part.first].empty())
                m_lines.fail("the motion before has no key for " + std::string(part.name));
        if (m_motion->m_length < 1)
            m_lines.fail("the motion before has only one moment");
        m_motion = nullptr;
    }

    void readTouch()
    {
        KeyedTouch touch;
        touch.first = touch.last = m_lines.number();
        if (m_lines.take("to"))
            touch.last = m_lines.number();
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
        m_motion->m_touches.push_back(touch);
    }

    void readParts()
    {
        if (m_lines.nextIsNumber())
            m_frame = m_lines.number();
        m_motion->m_length = std::max(m_motion->m_length, m_frame);
        while (m_lines.more())
        {
            const std::string name = m_lines.word();
            const auto part = std::ranges::find(kParts, name, &Part::name);
            if (part == std::end(kParts))
                m_lines.fail("no part of the body is called \"" + name + "\"");
            for (std::size_t i = part->first; i < part->first + part->count; ++i)
            {
                std::vector<CurvePoint>& curve = m_motion->m_curves[i];
                if (!curve.empty() && curve.back().time >= m_frame)
                    m_lines.fail("this moment comes too late, or the part is there twice");
                curve.push_back({m_frame, m_lines.number()});
            }
        }
    }

    KeyedMotions& m_motions;
    Lines m_lines;
    KeyedMotion* m_motion = nullptr;
    float m_frame = 0;
};

void readKeys(KeyedMotions& motions, std::string_view text, std::string_view file)
{
    KeysReader(motions, text, file).read();
}

static float valueAt(std::span<const CurvePoint> curve, float time)
{
    return curve.size() == 1 ? curve[0].value : curveAt(curve, time);
}

// Keys a frame apart would throw a limb from one pose to the next; flesh and blood take a few frames.
static float softValueAt(std::span<const CurvePoint> curve, float time, float length)
{
    constexpr float kWeights[] = {6, 4, 1}, kApart = 1.2f; // frames
    float sum = 0;
    for (int i = -2; i <= 2; ++i)
    {
        // Beyond the ends the motion goes on as it came.
        const float at = time + float(i) * kApart, inside = std::clamp(at, 0.0f, length),
                    value = at == inside ? valueAt(curve, at)
                                         : 2 * valueAt(curve, inside) - valueAt(curve, 2 * inside - at);
        sum += kWeights[std::abs(i)] * value;
    }
    return sum / 16;
}

Posture KeyedMotion::at(float frame) const
{
    std::array<float, kFigures> figures;
    for (std::size_t i = 0; i < kFigures; ++i)
        figures[i] = softValueAt(m_curves[i], frame, m_length);
    return std::bit_cast<Posture>(figures);
}

} // namespace Motion
