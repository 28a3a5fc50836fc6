// lab rally plays passes, lobs and crosses between players who stand, jog and sprint, and measures whether
// they arrive and whether foot, thigh, chest or head really meets the ball at each touch.

#include "lab/lab.h"
#include "lab/motion/motion_play.h"
#include "lab/rally/rally_pitch.h"

#include <cstdio>

namespace Lab
{

namespace
{

constexpr const char* kKindNames[] = {"to the feet",    "into the run", "into space",      "lob",
                                      "lob into space", "driven low",   "cross",           "cross, overhead",
                                      "shot",           "header duel",  "past an opponent"};
constexpr int kKinds = int(std::size(kKindNames)), kDuel = kKinds - 2, kInterception = kKinds - 1;

RallyPlayer drawPlayer(RallyPitch& pitch, Vector3 position)
{
    return {position, pitch.draw(-0.5f, 0.5f), Pace(int(pitch.draw(0, 3)))};
}

RallyPass drawPass(RallyPitch& pitch, Delivery delivery)
{
    RallyPass pass = {.delivery = delivery, .nextHeading = pitch.draw(-0.5f, 0.5f)};
    if (delivery < Delivery::cross)
    {
        const bool high = delivery == Delivery::lob || delivery == Delivery::lobIntoSpace;
        const float length = !high ? pitch.draw(350, 1400) : pitch.draw(600, 1900);
        const Vector3 half = MATCHMATH_fromHeading(pitch.draw(0, 1), length / 2);
        pass.passer = drawPlayer(pitch, Vector3() - half);
        pass.receiver = drawPlayer(pitch, half);
        pass.firstTime = pitch.draw(0, 1) < 0.3f;
        return pass;
    }
    // From the wing, or from before the goal, to a man who runs into the penalty area.
    const float goalLine = match().pitch.halfLength, side = pitch.draw(-1, 1) < 0 ? -1.0f : 1.0f;
    const bool shoots = delivery == Delivery::shot;
    pass.passer = drawPlayer(pitch, {side * (shoots ? pitch.draw(0, 600) : pitch.draw(900, 1200)), 0,
                                     goalLine - pitch.draw(700, 1000)});
    pass.passer.heading /= shoots ? 1 : 2;
    pass.receiver = {{pitch.draw(-300, 300), 0, goalLine - pitch.draw(800, 1000)},
                     pitch.draw(-0.08f, 0.08f),
                     Pace::jogging};
    pass.firstTime = true;
    return pass;
}

RallyPass drawDuel(RallyPitch& pitch)
{
    RallyPass pass = drawPass(pitch, Delivery::lob);
    pass.challenger = PLANE_offset(pass.receiver.position, pitch.draw(100, 250), pitch.draw(0, 1));
    pass.firstTime = true;
    return pass;
}

// An opponent stands near the second half of a long pass's way.
RallyPass drawInterception(RallyPitch& pitch)
{
    const float heading = pitch.draw(0, 1);
    const Vector3 half = MATCHMATH_fromHeading(heading, pitch.draw(700, 900));
    return {.passer = {Vector3() - half, heading},
            .receiver = {half, heading + 0.5f},
            .challenger = PLANE_offset(half * pitch.draw(0.3f, 0.6f), pitch.draw(-90, 90), heading + 0.25f)};
}

// The passes are numbered: every delivery in turn, then a duel and an interception.
RallyPass drawNumbered(RallyPitch& pitch, int number)
{
    const int kind = number % kKinds;
    return kind == kDuel           ? drawDuel(pitch)
           : kind == kInterception ? drawInterception(pitch)
                                   : drawPass(pitch, Delivery(kind));
}

struct Share
{
    int hits = 0, all = 0;

    void count(bool hit) { hits += hit, all++; }
    double percent() const { return all ? 100.0 * hits / all : 0; }
};

struct Tally
{
    Share reached, kicksMade, kickTouches, trapTouches, pushTouches;
    int framesToKick = 0, passes = 0;
    float widestTrapGap = 0;

    void add(const RallyPass& pass, const RallyResult& result)
    {
        constexpr float touching = 8;
        passes++;
        framesToKick += result.framesToKick;
        if (pass.delivery != Delivery::shot && !pass.challenger)
            reached.count(result.nextToTouch == RallyPitch::receiver());
        for (int kick = 0; kick < result.kicksPlanned; kick++)
            kicksMade.count(kick < result.kicksMade);
        for (const RallyTouch& touch : result.touches)
        {
            if (touch.isFirst && !touch.isKick && touch.move->type == Animation::ItemType::sequence)
                widestTrapGap = std::max(widestTrapGap, touch.gap);
            (touch.isKick    ? kickTouches
             : touch.isFirst ? trapTouches
                             : pushTouches)
                .count(touch.gap <= touching);
        }
    }
    void print(const char* name) const
    {
        std::printf("%-16s %6d %8.1f %8.1f %8.1f %8.1f %8.1f %8.1f\n", name, passes, reached.percent(),
                    kicksMade.percent(), kickTouches.percent(), trapTouches.percent(), pushTouches.percent(),
                    double(framesToKick) / passes);
    }
};

// The kinds of trap and kick that the passes must bring about.
struct Technique
{
    const char* name;
    bool (*matches)(const RallyTouch& touch);
};

template<int lowest, int highest>
bool isTrapBetween(const RallyTouch& touch)
{
    return touch.isFirst && !touch.isKick && touch.height >= lowest && touch.height < highest;
}

bool isOverheadKick(const RallyTouch& touch)
{
    return touch.move->name == "S_SHOT_FOOTHH_180";
}

// The ball's heights at which one part of the body takes over from the one below it.
constexpr int kThighFrom = 36, kChestFrom = 47, kHeadFrom = 76, kOutOfReach = 120;

constexpr Technique kTechniques[] = {
    {"traps with the foot", isTrapBetween<0, kThighFrom>},
    {"traps with the thigh", isTrapBetween<kThighFrom, kChestFrom>},
    {"traps with the chest", isTrapBetween<kChestFrom, kHeadFrom>},
    {"traps with the head", isTrapBetween<kHeadFrom, kOutOfReach>},
    {"first-time kicks of a low ball",
     [](const RallyTouch& touch) { return touch.isKick && touch.isFirst && touch.height < kThighFrom; }},
    {"headers", [](const RallyTouch& touch)
     { return touch.isKick && touch.height >= kHeadFrom && !isOverheadKick(touch); }},
    {"diving headers", [](const RallyTouch& touch) { return touch.move->name == "DIVE_HEADER"; }},
    {"overhead kicks", isOverheadKick}};

bool playMany(RallyPitch& pitch, int count, bool listsFaults)
{
    std::array<Tally, kKinds> kinds;
    Tally all;
    Share cutOut, duelsLost;
    std::uint32_t steps = 0;
    std::array<long, std::size(kTechniques)> techniques{};
    for (int number = 0; number < count; number++)
    {
        const RallyPass pass = drawNumbered(pitch, number);
        const RallyResult result = pitch.play(pass);
        kinds[number % kinds.size()].add(pass, result);
        all.add(pass, result);
        steps |= result.steps;
        for (std::size_t i = 0; i < techniques.size(); i++)
            techniques[i] += std::ranges::count_if(result.touches, kTechniques[i].matches);
        if (pass.challenger)
            (number % kKinds == kDuel ? duelsLost : cutOut)
                .count(result.nextToTouch == RallyPitch::challenger());
        Tally one;
        one.add(pass, result);
        const auto missed = [](const Share& share) { return share.hits < share.all; };
        if (listsFaults &&
            std::ranges::any_of(std::array{one.reached, one.kicksMade, one.kickTouches, one.trapTouches},
                                missed))
            std::printf("pass %d, %s:%s%s%s%s\n", number, kKindNames[number % kKinds],
                        missed(one.reached) ? " astray" : "",
                        !missed(one.kicksMade) ? ""
                        : result.kicksMade     ? " not played on"
                                               : " not kicked",
                        missed(one.kickTouches) ? " kicked from afar" : "",
                        missed(one.trapTouches) ? " trapped from afar" : "");
    }
    std::printf("%-16s %6s %8s %8s %26s %8s\n%-16s %6s %8s %8s %8s %8s %8s %8s\n", "", "", "% that",
                "% of the", "% of touches within 8 units", "frames", "", "passes", "arrive", "kicks", "kicks",
                "traps", "pushes", "to kick");
    for (int kind = 0; kind < kKinds; kind++)
        kinds[kind].print(kKindNames[kind]);
    all.print("all");

    Findings findings(false);
    findings.atLeast("% of unopposed passes that reach the man meant", all.reached.percent(), 90);
    const Share touches = {all.kickTouches.hits + all.trapTouches.hits,
                           all.kickTouches.all + all.trapTouches.all};
    findings.atLeast("% of kicks and traps with the body at the ball", touches.percent(), 95);
    findings.atMost("widest gap between body and ball at a trap, units", all.widestTrapGap, 12);
    // A dribbler pushes the ball when it is near his body. His steps are timed for that, but if the foot is
    // late, the push doesn't wait for it.
    findings.atLeast("% of all touches with the body at the ball, pushes too",
                     Share{touches.hits + all.pushTouches.hits, touches.all + all.pushTouches.all}.percent(),
                     92);
    findings.atLeast("% of passes cut out by an opponent near their way", cutOut.percent(), 50);
    findings.atLeast("% of header duels won by the challenger", duelsLost.percent(), 15);
    findings.atMost("% of planned kicks given up", 100 - all.kicksMade.percent(), 5);
    findings.atLeast("steps of the reception task that occur", std::popcount(steps),
                     int(ReceiveStep::headerChosen) + 1);
    for (std::size_t i = 0; i < techniques.size(); i++)
        findings.atLeast(kTechniques[i].name, double(techniques[i]), 1);
    return findings.passed();
}

// --- One pass in detail

void tellFrame(int frame)
{
    std::printf("%3d ball %6.0f %4.0f %6.0f", frame, match().ball.position.x, match().ball.position.y,
                match().ball.position.z);
    for (const MatchPlayer* player :
         {&RallyPitch::passer(), &RallyPitch::receiver(), &RallyPitch::challenger()})
        if (const Animation::VORNActor& actor = ACTOR_of(*player); FIELD_isOnPitch(actor.getPosition() / 2))
            std::printf(" | task %2d.%d %6.0f %6.0f %4.0f° %4.1f %-22s", int(player->task), player->subState,
                        actor.getPosition().x, actor.getPosition().z, actor.getFacing() * 360,
                        actor.getSpeed(),
                        Animation::ANIM_getItem(actor.currentNode().getItemId())->name.c_str());
    std::printf("\n");
}

void tellPass(RallyPitch& pitch, int wanted)
{
    for (int number = 0; number < wanted; number++)
        pitch.play(drawNumbered(pitch, number));
    int frame = 0;
    for (const RallyTouch& touch :
         pitch.play(drawNumbered(pitch, wanted), [&] { tellFrame(++frame); }).touches)
        std::printf("%s by player %d in %s, %.0f high, %.1f units from his body\n",
                    touch.isKick ? "kick" : "touch", touch.player.number(), touch.move->name.c_str(),
                    touch.height, touch.gap);
}

// --- Film strips

// Returns the body as seen from the origin, and turned so that what faced that way faces ahead.
BodyShot turnedAhead(Animation::VORNActor& actor, Vector3 origin, float facing)
{
    Matrix44 turn;
    turn.SetTranslation(-origin.x, 0, -origin.z);
    MAT4_rotatey(turn, -facing);
    Animation::WorldBones bones = actor.getPoseMatrices();
    for (Matrix44& bone : bones)
        bone = MAT4_multiply(bone, turn);
    BodyShot shot = shotOfBones(bones, Animation::ANIM_getPoseEngine().defaultPose,
                                MAT4_transformpoint(actor.getPosition(), turn));
    shot.ball =
        MAT4_transformpoint(match().ball.position + Vector3{0, BallState::kRadius, 0}, turn) * kMetres;
    return shot;
}

constexpr int kShotsInStrip = 10;

// Adds a row for each of these players, around the first touch after the pass.
void addStrips(MotionSheet& sheet, RallyPitch& pitch, const RallyPass& pass,
               std::initializer_list<std::pair<const char*, MatchPlayer*>> rows)
{
    constexpr int framesApart = 4, shotsBefore = 5;
    std::map<const MatchPlayer*, std::vector<BodyShot>> films;
    int kickCount = 0, touchFrame = 0, frame = 0;
    const float facing = MATCHMATH_heading(pass.receiver.position, pass.passer.position);
    pitch.play(pass,
               [&]
               {
                   const BallState& ball = match().ball;
                   if (std::exchange(kickCount, ball.kickCount) != ball.kickCount && !touchFrame &&
                       ball.lastKicker && ball.lastKicker != RallyPitch::passer())
                       touchFrame = frame;
                   for (const auto& [title, player] : rows)
                       films[player].push_back(
                           turnedAhead(ACTOR_of(*player), pass.receiver.position, facing));
                   frame++;
               });
    for (const auto& [title, player] : rows)
    {
        std::vector<BodyShot> shots;
        std::vector<Vector3> path;
        for (int i = -shotsBefore; i < kShotsInStrip - shotsBefore; i++)
        {
            shots.push_back(films[player][std::clamp(touchFrame + i * framesApart, 0, frame - 1)]);
            shots.back().time = float(i * framesApart);
            path.push_back(shots.back().root);
        }
        sheet.addRow(title, shots, path);
    }
}

bool saveStrips(RallyPitch& pitch, const std::string& file)
{
    MatchPlayer *receiver = &RallyPitch::receiver(), *challenger = &RallyPitch::challenger();
    const RallyPass ground = {
        .passer = {{0, 0, -500}, 0, Pace::jogging}, .receiver = {{0, 0, 500}, 0.5f}, .nextHeading = -0.25f};
    RallyPass lob = ground, firstTime = ground;
    lob.delivery = Delivery::lob;
    lob.nextHeading = 0.5f;
    firstTime.firstTime = true;
    RallyPass duel = lob;
    duel.firstTime = true;
    duel.challenger = {-100, 0, 450}; // near enough to jump, too
    MotionSheet sheet(kShotsInStrip, 5);
    addStrips(sheet, pitch, ground, {{"a ground pass is taken to the left", receiver}});
    addStrips(sheet, pitch, lob, {{"a lob is trapped", receiver}});
    addStrips(sheet, pitch, firstTime, {{"a first-time pass", receiver}});
    addStrips(sheet, pitch, duel,
              {{"a header duel: the receiver", receiver}, {"and his challenger", challenger}});
    return sheet.save(file);
}

int show(const Arguments& arguments)
{
    // Eight of eleven passes are unopposed ones to a team-mate.
    constexpr int usualCount = 2750;
    const auto pitch = RallyPitch::enter(arguments.settings());
    if (!pitch)
        return 1;
    if (arguments.has("--png"))
        return saveStrips(*pitch, arguments.value("--png")) ? 0 : 1;
    if (arguments.has("--pass"))
        return tellPass(*pitch, arguments.number("--pass", 0)), 0;
    const bool passed = playMany(*pitch, arguments.number("--count", usualCount), arguments.has("--faults"));
    return passed || !arguments.has("--check") ? 0 : 1;
}

const Subject kSubject("rally", "passes, lobs and crosses between players who stand, jog and sprint",
                       {{"--count COUNT", "how many passes to play"},
                        {"--faults", "lists the passes that went wrong"},
                        {"--pass N", "tells the pass of that number frame by frame"},
                        {"--png FILE", "film strips of traps, a first-time pass and a header duel"},
                        {"--check", "fails if too many passes go astray, touches miss or kicks are given up"},
                        kSettingsOption},
                       show);

} // namespace

} // namespace Lab
