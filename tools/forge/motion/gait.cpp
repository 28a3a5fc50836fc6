/*
 * Makes the poses of a walking or running body from tables of figures. readGaits fills three
 * tables per gait, and figuresFor blends them into one set for a speed and a direction. Runner
 * bends trunk and arms by waves over the cycle, asks Step where each ankle belongs and has
 * reachFor bend the legs to it. Its constructor must first find how low the pelvis runs, since
 * every later pose uses that. Stride picks its figures the same way, so that its cycle and
 * standing feet agree with the poses.
 */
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

// Serves both the reader and mixed(): a figure left out here could not be read from the text and
// would keep its default in every mix.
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

// The share is not clamped here, so callers keep it within 0 to 1.
GaitFigures mixed(const GaitFigures& a, const GaitFigures& b, float share)
{
    GaitFigures mix;
    for (const NamedFigure& f : kFigures)
        mix.*f.figure = a.*f.figure + (b.*f.figure - a.*f.figure) * share;
    return mix;
}

GaitFigures atSpeed(const std::vector<GaitFigures>& columns, float speed)
{
    // Starts at 1 so that there is a column before it, and needs the two columns that readGaits
    // insists on. With columns for 2, 4 and 6 m/s, a speed of 5 stops at i = 2 and mixes half of
    // each; beyond either end the clamp holds the outermost column.
    std::size_t i = 1;
    while (i + 1 < columns.size() && columns[i].speed < speed)
        ++i;
    const GaitFigures &a = columns[i - 1], &b = columns[i];
    return mixed(a, b, std::clamp((speed - a.speed) / (b.speed - a.speed), 0.0f, 1.0f));
}

GaitFigures figuresFor(const Gait& gait, float speed, float way)
{
    // 0 is ahead, 1 to the side, 2 straight back: a way of 45 mixes ahead and side by halves, 135
    // gives 1.5 and so half side, half back. The sign is dropped, so left and right share their
    // figures.
    const float part = std::fabs(way) / 90;
    const GaitFigures side = atSpeed(gait.side, speed);
    return part <= 1 ? mixed(atSpeed(gait.ahead, speed), side, part)
                     : mixed(side, atSpeed(gait.back, speed), std::min(part - 1, 1.0f));
}

// Phases count whole turns: 1 at phase 0, when the left foot lands, and -1 at 0.5, when the right
// one does.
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

    // Takes a phase from 0 to 1. The flight starts and ends at places computed by standing(), so
    // there is no jump at either change.
    Foot at(float phase) const
    {
        const float down = m_figures.down;
        // A foot whose heel is up has a negative pitch; the toes bend back by as much and so stay
        // level on the ground.
        if (phase <= down)
            return {standing(phase), std::max(0.0f, -standingPitch(phase)), true};

        // Through the air: begins and ends as fast as it stands on a ground that glides by. It
        // comes down from above, not along the grass.
        const float length = 1 - down, time = (phase - down) / length, tiny = 0.01f;
        // `time` runs from 0 to 1 through the air: with down at 0.6, phase 0.8 is time 0.5. The
        // slopes are measured over a hundredth of a cycle on the ground, and `length` converts
        // them from per cycle to per flight.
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
        // It swings on behind him before it comes, and a little past the place where it lands.
        constexpr float kBehindAt = 0.25f, kPastAt = 0.9f;
        // Follows the slope for a third of that part of the flight, but no farther than `most`. A
        // slope of 1 m per flight over 0.25 gives 0.083 m; a slope of 4 would give 0.33 and is cut
        // to 0.12.
        const auto overshoot = [](Vector3 slope, float part, float most)
        {
            const Vector3 way = slope * (part / 3);
            return VEC3_scaletolength(way, std::min(VEC3_length(way), most));
        };
        const Vector3 behind = from + overshoot(leaving, kBehindAt, 0.12f),
                      past = to - overshoot(landing, 1 - kPastAt, 0.07f);
        const auto swing = [&](float Vector3::*axis)
        {
            const CurvePoint points[] = {
                {0, from.*axis}, {kBehindAt, behind.*axis}, {kPastAt, past.*axis}, {1, to.*axis}};
            return curveAt(points, time, leaving.*axis, landing.*axis);
        };
        // Only the height passes through the gait's own points. Its end slopes take the steeper of
        // two values: with a rise of 0.2 at 0.3 it climbs at 0.67 m per flight or faster, and with
        // a reach of 0.15 it comes down at 1.35 or faster.
        const Vector3 joint = {swing(&Vector3::x),
                               through(from.y, kSole + m_figures.rise, kSole + m_figures.pass,
                                       kSole + m_figures.reach, to.y,
                                       std::max(leaving.y * 1.8f, m_figures.rise / m_figures.riseAt),
                                       std::min(landing.y, -m_figures.reach * 9)),
                               swing(&Vector3::z)};
        // The toes straighten in flight and are flat at time 0.625. After leaving at a pitch of
        // -40 they are still bent by 24 degrees at time 0.25.
        return {{joint, m_facing * turnAbout({1, 0, 0}, -pitch)},
                std::max(0.0f, -pitchFrom * (1 - 1.6f * time)),
                false};
    }

private:
    // A foot that never leaves the ground lies flat on it.
    float standingPitch(float phase) const
    {
        // The landing pitch fades over the first fifth of the stand, and the leaving pitch grows
        // from 45 percent on, squared so that the heel comes up gently. Between them the foot is
        // flat. `rolls` is full for a down of up to 0.85, half at 0.925 and 0 at 1.
        const float part = phase / m_figures.down, settle = std::max(0.0f, 1 - part / 0.2f),
                    rise = std::max(0.0f, (part - 0.45f) / 0.55f),
                    rolls = std::min((1 - m_figures.down) / 0.15f, 1.0f);
        return rolls * (m_figures.landing * settle + m_figures.leaving * rise * rise);
    }

    // On the heel, flat, or on the ball of the foot.
    Placed standing(float phase) const
    {
        // Seen from the root, a planted foot glides backwards at the body's speed. With a stride
        // of 2 m and down at 0.6 it goes from 0.6 m before its mean place to 0.6 m behind it.
        const Vector3 ball = m_place + m_way * (m_figures.lead + m_stride * (m_figures.down / 2 - phase));
        return standingAnkle(ball, m_facing, standingPitch(phase) / 360);
    }

    // Only referred to, so the figures must outlive the step.
    const GaitFigures& m_figures;
    Vector3 m_way, m_place;
    Quaternion m_facing;
    // Metres that the body covers in one cycle.
    float m_stride;
};

// To the side the hips turn where the legs run, the faster the more. Straight back they cannot.
float hipsFor(const Gait& gait, float speed, float way)
{
    // Before the share of `follow`, a way of 60 allows 60 degrees, 90 allows 90, 150 only 54 by
    // the last limit, and 180 none.
    const float aside = std::fabs(way),
                most = std::min({aside, 90 - (aside - 90) * 0.25f, (180 - aside) * 1.8f});
    return std::copysign(most * atSpeed(gait.side, speed).follow, way);
}

// A limp hurries over the step on the hurt leg and lingers on the other. Returns the phase that the body
// shows at an evenly running one.
float limpingPhase(const Gait& gait, const GaitFigures& figures, float phase)
{
    constexpr float kHurry = 0.055f; // cycles
    // The shift is 0 in the middle of the left foot's stand, where the phase runs fastest: about
    // 1.35 times the even pace at a limp of 1, and 0.65 times half a cycle later. So it never runs
    // backwards for limps of 0 to 1.
    return phase + gait.limp * kHurry * MATH_sin(phase - figures.down / 2);
}

// A body in its stride.
class Runner
{
public:
    Runner(const Body& body, const Stride& stride)
        : m_body(body), m_gait(*stride.gait), m_way(stride.way), m_hips(hipsFor(m_gait, stride.speed, m_way)),
          m_figures(figuresFor(m_gait, stride.speed, m_way - m_hips))
    {
        // The mix holds a speed clamped to the table. The feet must glide at the real one, or they
        // would slide over the ground.
        m_figures.speed = stride.speed;
        sink();
    }

    ClipFrame at(float phase) const
    {
        const float shown = limpingPhase(m_gait, m_figures, phase);
        // The legs come second, because they reach from the pelvis that upright() has placed.
        ClipFrame frame = upright(shown);
        stepOn(frame, shown);
        // The root moves evenly, so a body that hurries is ahead of it.
        const SineCosine along = MATH_sincos(m_way / 360);
        frame.pelvis +=
            Vector3{along.sine, 0, along.cosine} * ((shown - phase) * m_figures.speed * m_figures.cycle);
        return frame;
    }

private:
    // So much of its length a leg gets in a stride; the knee is soft when the foot leaves.
    static constexpr float kStretched = 0.993f;
    // The ball of a foot on which he stands at ease.
    static constexpr float kBeforeHips = 0.05f;

    // Without legs.
    ClipFrame upright(float phase) const
    {
        const GaitFigures& f = m_figures;
        // `over` is 1 in the middle of the left foot's stand and -1 half a cycle later; `step` is
        // 1 when the left foot lands. The bob runs at twice the pace, so it peaks over both feet.
        const float over = wave(phase - f.down / 2), step = wave(phase);
        Posture posture;
        posture.height = f.height + f.bob * wave(2 * (phase - f.down / 2)) - m_sunk;
        posture.pelvis = {f.pelvis, f.drop * over, m_hips - f.hips * step};
        posture.back = {f.trunk + m_gait.lean.forward, -f.drop * over * 0.8f + m_gait.lean.right,
                        f.chest * step - m_hips * 0.55f + m_gait.lean.left};
        // The turns of pelvis, back and head add up to 0 apart from the lean: 0.55 and 0.45 take
        // back the turned hips, and the swinging parts cancel. So he keeps looking ahead while his
        // hips turn.
        posture.head = {f.head, 0, (f.hips - f.chest) * step - m_hips * 0.45f};
        limp(posture, over);
        for (const int side : {kLeft, kRight})
        {
            const float sign = signOf(side), share = m_gait.held[side];
            // An arm is farthest back when the foot of its own side lands, hence the minus; the
            // sign turns this round for the right arm.
            const ArmPosture swings = {f.arms - sign * f.swing * step, f.armsOut, f.armsTurn,
                                       f.elbows - sign * f.elbowSwing * step},
                             held = m_gait.heldArms[side];
            const auto mix = [&](float a, float b) { return a + (b - a) * share; };
            posture.arms[side] = {mix(swings.forward, held.forward), mix(swings.out, held.out),
                                  mix(swings.turn, held.turn), mix(swings.elbow, held.elbow)};
            posture.hands[side].turn = m_gait.palms;
        }
        ClipFrame frame = frameOf(posture);
        frame.pelvis.x = f.sway * over;
        return frame;
    }

    // Over the hurt leg (`over` is 1 there, -1 over the other) he sinks, and throws the trunk onto it.
    void limp(Posture& posture, float over) const
    {
        constexpr float kSinks = 0.035f, kBows = 9, kLeans = 8; // metres, degrees
        // Fades out below 1 m/s. A limp of 0.5 at 0.5 m/s gives 0.25 over the left leg, which
        // sinks him by not quite 1 cm, and 0 over the right.
        const float hurt = m_gait.limp * std::min(m_figures.speed, 1.0f) * (1 + over) / 2;
        posture.height -= kSinks * hurt;
        posture.back.forward += kBows * hurt;
        posture.back.right -= kLeans * hurt;
    }

    // Answers how much too short a standing leg is.
    float stepOn(ClipFrame& frame, float phase) const
    {
        const SineCosine along = MATH_sincos(m_way / 360);
        const float legs = m_way - m_hips;
        float missing = 0;
        for (const int side : {kLeft, kRight})
        {
            const float sign = signOf(side);
            // The feet point with the hips and take a quarter of the remaining turn, at most 10
            // degrees, so that they do not face fully sideways.
            const float yaw = m_hips + std::clamp(legs, -40.0f, 40.0f) * 0.25f + sign * m_figures.toesOut;
            const Vector3 place =
                rotated({sign * m_figures.apart, 0, kBeforeHips}, turnAbout({0, 1, 0}, m_hips));
            // The right foot is half a cycle on, and the floor wraps it: phase 0.8 becomes 0.3.
            const float own = phase + (side == kLeft ? 0.0f : 0.5f);
            const Step::Foot foot =
                Step(m_figures, {along.sine, 0, along.cosine}, place, yaw).at(own - std::floor(own));
            // The knees point where the feet do.
            frame.rotations[leg(kHip, side)] =
                inverse(frame.rotations[kPelvis]) * turnAbout({0, 1, 0}, yaw) * turnAbout({1, 0, 0}, -30);
            const float tooShort = reachFor(m_body, frame, side, foot.ankle, kStretched);
            // A foot in the air may fall short; only one on the ground has to lower the body.
            if (foot.stands)
                missing = std::max(missing, tooShort);
            frame.rotations[leg(kToes, side)] = turnAbout({1, 0, 0}, -std::min(foot.toes, 75.0f));
        }
        return missing;
    }

    // Legs are farthest apart when a foot lands or leaves. He runs low enough for that all the time.
    void sink()
    {
        // Lowering by the missing length does not shorten a slanting reach by just as much, so
        // each pass measures what is still missing and adds it.
        for (int pass = 0; pass < 4; ++pass)
        {
            float missing = 0;
            for (const float phase : {0.0f, m_figures.down, 0.5f, m_figures.down + 0.5f})
            {
                ClipFrame frame = upright(phase);
                missing = std::max(missing, stepOn(frame, phase));
            }
            m_sunk += missing;
        }
    }

    const Body& m_body;
    const Gait& m_gait;
    // Keep this order: the constructor works out the hips from the way, and the figures from both.
    float m_way, m_hips, m_sunk = 0;
    GaitFigures m_figures;
};

} // namespace

float Stride::cycle() const
{
    // Must choose as Runner's constructor does, with the way taken from the hips.
    return figuresFor(*gait, speed, way - hipsFor(*gait, speed, way)).cycle;
}

std::array<bool, 2> Stride::standing(float phase) const
{
    const GaitFigures figures = figuresFor(*gait, speed, way - hipsFor(*gait, speed, way));
    // Counts the very end of the stand as down, just as Step::at does.
    const auto isDown = [&](float own) { return own - std::floor(own) <= figures.down; };
    phase = limpingPhase(*gait, figures, phase);
    return {isDown(phase), isDown(phase + 0.5f)};
}

std::vector<ClipFrame> Stride::poses(const Body& body, float firstPhase, float phaseStep, int count) const
{
    // One runner serves all poses, as its constructor has to pose the body many times to find its
    // height.
    const Runner runner(body, *this);
    std::vector<ClipFrame> frames;
    for (int i = 0; i < count; ++i)
        frames.push_back(runner.at(firstPhase + phaseStep * float(i)));
    return frames;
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
            // A map's entries stay where they are when others are added, so the pointer holds. The
            // columns are forgotten, or figures would land in the gait before.
            gait = &(gaits[name] = start);
            columns = nullptr;
            continue;
        }
        if (!gait)
            lines.fail("belongs to no gait");
        // Numbers in braces are read from left to right, so the text gives forward, right, left.
        if (word == "lean")
            gait->lean = {lines.number(), lines.number(), lines.number()};
        else if (word == "limp")
            gait->limp = lines.number();
        else if (word == "palms")
            gait->palms = lines.number();
        else if (word == "hold")
        {
            const int side = lines.take("left_arm") ? kLeft : kRight;
            if (side == kRight && !lines.take("right_arm"))
                lines.fail("hold left_arm or right_arm, with its four figures and a share of 0 to 1");
            gait->heldArms[side] = {lines.number(), lines.number(), lines.number(), lines.number()};
            gait->held[side] = lines.number();
        }
        else if (word == "ahead" || word == "side" || word == "back")
            columns = word == "ahead" ? &gait->ahead : word == "side" ? &gait->side : &gait->back;
        else
        {
            const auto figure = std::ranges::find(kFigures, word, &NamedFigure::name);
            if (figure == std::end(kFigures) || !columns)
                lines.fail("no figure is called \"" + word + "\"");
            std::vector<float> row;
            while (lines.more())
                row.push_back(lines.number());
            // The first row of a new table must be the speeds, because it sets the number of
            // columns. A table copied by "like" already has its columns, and new rows must match
            // their number.
            if (word == "speed" && columns->empty())
                columns->resize(row.size());
            if (row.size() != columns->size() || row.size() < 2)
                lines.fail("needs as many figures as there are speeds, and at least two");
            for (std::size_t i = 0; i < row.size(); ++i)
                (*columns)[i].*figure->figure = row[i];
        }
    }
    // Checked only at the end, when each gait has all its rows, whether its own or copied from a
    // model.
    for (const auto& [name, read] : gaits)
        if (read.ahead.empty() || read.side.empty() || read.back.empty())
            throw Forge::Error(std::string(file) + ": gait " + name +
                               " needs figures for ahead, side and back");
    return gaits;
}

} // namespace Motion
