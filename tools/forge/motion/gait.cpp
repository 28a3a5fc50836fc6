#include "forge/motion/gait.h"

#include "forge/motion/curve.h"
#include "forge/motion/lines.h"
#include "system/angle.h"

namespace Motion
{

namespace
{

struct NamedFigure
{
    std::string_view name;
    float GaitFigures::*figure;
};

constexpr NamedFigure kFigures[] = {
    {"speed", &GaitFigures::speed},      {"cycle", &GaitFigures::cycle},
    {"down", &GaitFigures::down},        {"height", &GaitFigures::height},
    {"bob", &GaitFigures::bob},          {"sway", &GaitFigures::sway},
    {"apart", &GaitFigures::apart},      {"lead", &GaitFigures::lead},
    {"toes_out", &GaitFigures::toesOut}, {"landing", &GaitFigures::landing},
    {"leaving", &GaitFigures::leaving},  {"rise_at", &GaitFigures::riseAt},
    {"rise", &GaitFigures::rise},        {"rise_pitch", &GaitFigures::risePitch},
    {"pass", &GaitFigures::pass},        {"pass_pitch", &GaitFigures::passPitch},
    {"reach", &GaitFigures::reach},      {"reach_pitch", &GaitFigures::reachPitch},
    {"pelvis", &GaitFigures::pelvis},    {"trunk", &GaitFigures::trunk},
    {"head", &GaitFigures::head},        {"hips", &GaitFigures::hips},
    {"drop", &GaitFigures::drop},        {"chest", &GaitFigures::chest},
    {"arms", &GaitFigures::arms},        {"swing", &GaitFigures::swing},
    {"arms_out", &GaitFigures::armsOut}, {"arms_turn", &GaitFigures::armsTurn},
    {"elbows", &GaitFigures::elbows},    {"elbow_swing", &GaitFigures::elbowSwing},
    {"follow", &GaitFigures::follow},
};

GaitFigures mixed(const GaitFigures& a, const GaitFigures& b, float share)
{
    GaitFigures mix;
    for (const NamedFigure& f : kFigures)
        mix.*f.figure = a.*f.figure + (b.*f.figure - a.*f.figure) * share;
    return mix;
}

GaitFigures atSpeed(const std::vector<GaitFigures>& columns, float speed)
{
    std::size_t i = 1;
    while (i + 1 < columns.size() && columns[i].speed < speed)
        ++i;
    const GaitFigures &a = columns[i - 1], &b = columns[i];
    return mixed(a, b, std::clamp((speed - a.speed) / (b.speed - a.speed), 0.0f, 1.0f));
}

GaitFigures figuresFor(const Gait& gait, float speed, float way)
{
    const float part = std::fabs(way) / 90;
    const GaitFigures side = atSpeed(gait.side, speed);
    return part <= 1 ? mixed(atSpeed(gait.ahead, speed), side, part)
                     : mixed(side, atSpeed(gait.back, speed), std::min(part - 1, 1.0f));
}

float wave(float phase)
{
    return MATH_cos(phase);
}

// One foot over a cycle that begins when it lands. The body moves along `way`, a direction of length 1.
class Step
{
public:
    Step(const GaitFigures& figures, Vector3 way, Vector3 place, float yaw)
        : m_figures(figures), m_way(way), m_place(place), m_facing(turnAbout({0, 1, 0}, yaw)),
          m_stride(figures.speed * figures.cycle)
    {
    }

    struct Foot
    {
        Placed ankle;
        float toes; // bent up against the foot
        bool stands;
    };

    Foot at(float phase) const
    {
        const float down = m_figures.down;
        if (phase <= down)
            return {standing(phase), std::max(0.0f, -standingPitch(phase)), true};

        // Through the air: begins and ends as fast as it stands on a ground that glides by.
        const float length = 1 - down, time = (phase - down) / length, tiny = 0.01f;
        const Vector3 from = standing(down).joint, to = standing(0).joint,
                      leaving = (from - standing(down - tiny).joint) / tiny * length,
                      landing = (standing(tiny).joint - to) / tiny * length;
        const auto through = [&](float a, float rise, float pass, float reach, float b, float in, float out)
        {
            const CurvePoint points[] = {
                {0, a}, {m_figures.riseAt, rise}, {0.65f, pass}, {0.84f, reach}, {1, b}};
            return curveAt(points, time, in, out);
        };
        const float pitchFrom = standingPitch(down), pitchTo = standingPitch(0);
        const float pitch = through(pitchFrom, m_figures.risePitch, m_figures.passPitch, m_figures.reachPitch,
                                    pitchTo, (pitchFrom - standingPitch(down - tiny)) / tiny * length,
                                    (standingPitch(tiny) - pitchTo) / tiny * length);
        const Vector3 joint = {cubic(from.x, leaving.x, to.x, landing.x, 1, time),
                               through(from.y, kSole + m_figures.rise, kSole + m_figures.pass,
                                       kSole + m_figures.reach, to.y, leaving.y, landing.y),
                               cubic(from.z, leaving.z, to.z, landing.z, 1, time)};
        return {{joint, pitched(pitch)}, std::max(0.0f, -pitchFrom * (1 - 3 * time)), false};
    }

private:
    Quaternion pitched(float toesUp) const { return m_facing * turnAbout({1, 0, 0}, -toesUp); }

    float standingPitch(float phase) const
    {
        const float part = phase / m_figures.down, settle = std::max(0.0f, 1 - part / 0.2f),
                    rise = std::max(0.0f, (part - 0.45f) / 0.55f);
        return m_figures.landing * settle + m_figures.leaving * rise * rise;
    }

    // On the heel, flat, or on the ball of the foot.
    Placed standing(float phase) const
    {
        const float pitch = standingPitch(phase);
        const Vector3 ball = m_place + m_way * (m_figures.lead + m_stride * (m_figures.down / 2 - phase));
        const Quaternion turn = pitched(pitch);
        if (pitch <= 0)
            return {ball + rotated({0, kSole, -kBallOfFoot}, turn), turn};
        const Vector3 heel = ball - rotated({0, 0, kHeel + kBallOfFoot}, m_facing);
        return {heel + rotated({0, kSole, kHeel}, turn), turn};
    }

    const GaitFigures& m_figures;
    Vector3 m_way, m_place;
    Quaternion m_facing;
    float m_stride;
};

// To the side the hips turn where the legs run, the faster the more; straight back they cannot.
float hipsFor(const Gait& gait, float speed, float way)
{
    const float most = std::fabs(way) <= 90 ? std::fabs(way) : 90 - (std::fabs(way) - 90) * 0.25f;
    const float share = std::fabs(way) > 170 ? 0 : atSpeed(gait.side, speed).follow;
    return std::copysign(most * share, way);
}

} // namespace

float Stride::cycle() const
{
    return figuresFor(*gait, speed, way - hipsFor(*gait, speed, way)).cycle;
}

std::array<bool, 2> Stride::standing(float phase) const
{
    const float down = figuresFor(*gait, speed, way - hipsFor(*gait, speed, way)).down;
    const auto isDown = [&](float own) { return own - std::floor(own) <= down; };
    return {isDown(phase), isDown(phase + 0.5f)};
}

ClipFrame Stride::at(const Body& body, float phase) const
{
    const float hips = hipsFor(*gait, speed, way), legs = way - hips;
    GaitFigures f = figuresFor(*gait, speed, legs);
    f.speed = speed;
    const float over = wave(phase - f.down / 2), step = wave(phase);

    Posture posture;
    posture.height = f.height + f.bob * wave(2 * (phase - f.down / 2));
    posture.pelvis = {f.pelvis, f.drop * over, hips - f.hips * step};
    posture.back = {f.trunk, -f.drop * over * 0.8f, f.chest * step - hips * 0.55f};
    posture.head = {f.head, 0, (f.hips - f.chest) * step - hips * 0.45f};
    for (const int side : {kLeft, kRight})
    {
        const float sign = side == kLeft ? 1.0f : -1.0f;
        posture.arms[side] = {f.arms - sign * f.swing * step, f.armsOut, f.armsTurn,
                              f.elbows - sign * f.elbowSwing * step};
    }
    ClipFrame frame = frameOf(posture);
    frame.pelvis.x = f.sway * over;

    const SineCosine along = MATH_sincos(way / 360);
    const auto stepOf = [&](int side)
    {
        const float sign = side == kLeft ? 1.0f : -1.0f;
        const float yaw = hips + std::clamp(legs, -40.0f, 40.0f) * 0.25f + sign * f.toesOut;
        const Vector3 place = rotated({sign * f.apart, 0, 0}, turnAbout({0, 1, 0}, hips));
        const float own = phase + (side == kLeft ? 0.0f : 0.5f);
        return std::pair(Step(f, {along.sine, 0, along.cosine}, place, yaw).at(own - std::floor(own)), yaw);
    };
    const std::array feet = {stepOf(kLeft), stepOf(kRight)};
    // The knees point where the feet do. A standing leg that is too short pulls the hips down.
    for (int pass = 0; pass < 2; ++pass)
    {
        float missing = 0;
        for (const int side : {kLeft, kRight})
        {
            const auto& [foot, yaw] = feet[side];
            frame.rotations[leg(kHip, side)] =
                inverse(frame.rotations[kPelvis]) * turnAbout({0, 1, 0}, yaw) * turnAbout({1, 0, 0}, -30);
            const float tooShort = reachFor(body, frame, side, foot.ankle);
            if (foot.stands)
                missing = std::max(missing, tooShort);
            frame.rotations[leg(kToes, side)] = turnAbout({1, 0, 0}, -std::min(foot.toes, 55.0f));
        }
        frame.pelvis.y -= missing;
    }
    return frame;
}

Gaits readGaits(std::string_view text, std::string_view file)
{
    Gaits gaits;
    Gait* gait = nullptr;
    std::vector<GaitFigures>* columns = nullptr;
    for (Lines lines(text, file); lines.next();)
    {
        const std::string word = lines.word();
        if (word == "gait")
        {
            const std::string name = lines.word();
            Gait start;
            if (lines.take("like"))
            {
                const auto model = gaits.find(lines.word());
                if (model == gaits.end())
                    lines.fail("no gait above is called so");
                start = model->second;
            }
            gait = &(gaits[name] = start);
            columns = nullptr;
            continue;
        }
        if (!gait)
            lines.fail("belongs to no gait");
        if (word == "ahead" || word == "side" || word == "back")
            columns = word == "ahead" ? &gait->ahead : word == "side" ? &gait->side : &gait->back;
        else
        {
            const auto figure = std::ranges::find(kFigures, word, &NamedFigure::name);
            if (figure == std::end(kFigures) || !columns)
                lines.fail("no figure is called \"" + word + "\"");
            std::vector<float> row;
            while (lines.more())
                row.push_back(lines.number());
            if (word == "speed" && columns->empty())
                columns->resize(row.size());
            if (row.size() != columns->size() || row.size() < 2)
                lines.fail("needs as many figures as there are speeds, and at least two");
            for (std::size_t i = 0; i < row.size(); ++i)
                (*columns)[i].*figure->figure = row[i];
        }
    }
    return gaits;
}

} // namespace Motion
