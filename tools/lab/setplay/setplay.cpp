// lab setplay: draws the set plays, and checks that every one of them is played through.

#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/set_piece/state.h"
#include "ai/player/tasks/tasks.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/league/sides.h"
#include "lab/setplay/pictures.h"
#include "match/core/attributes.h"
#include "match/restarts/kick_displays.h"
#include "render/frame/renderer.h"

namespace
{

using Lab::expectWithin;

float percentOf(int count, int all)
{
    return 100 * float(count) / float(std::max(all, 1));
}

struct CrossTally
{
    int crosses = 0, met = 0, duels = 0, won = 0, goals = 0, headed = 0;
    float widestTouch = 0;

    void add(const Lab::SetPlayRecord& record)
    {
        crosses++;
        met += record.finished || (record.toucher && record.toucher->isKeeper());
        duels += record.finished;
        won += record.finished && record.toucher && record.toucher->team == record.receiver->team;
        goals += record.goal;
        headed += record.goal && record.headed;
        widestTouch = std::max(widestTouch, record.touchGap);
    }

    bool report(const char* title, float slack) const
    {
        std::printf("%s: %d crosses, %d duels, %d goals (%d headed)\n", title, crosses, duels, goals, headed);
        return expectWithin("  met by the pair or the keeper, percent", percentOf(met, crosses), 70, 100) &
               expectWithin("  duels won by the attacker, percent", percentOf(won, duels), 20 - slack,
                            70 + slack) &
               expectWithin("  widest gap from head or foot to the ball", widestTouch, 0, 8);
    }
};

const char* faultOf(const Lab::SetPlayRecord& record)
{
    return !record.onPitch                                  ? "somebody is off the pitch"
           : record.nearestDefender < 480                   ? "a defender is too near"
           : !record.onside                                 ? "an attacker is offside"
           : record.kickFrame < 0 || record.kickFrame > 900 ? "the kick is not taken in time"
           : record.bootGap > 8                             ? "the taker misses the ball"
           : !record.ended                                  ? "the play does not end"
                                                            : nullptr;
}

// Plays every `stride`th combination of play, quarter and strength, with new sides after every few.
bool checkAllPlays(const std::vector<std::string>& settings, int stride, float slack)
{
    constexpr int kPlaysWithSides = 24;
    const std::vector<int> sides = Lab::sidesByRank();
    std::vector<std::string> withSides;
    auto rehearsal = std::make_unique<Lab::Rehearsal>(settings); // loads the library
    std::array<CrossTally, 2> tallies;
    int faults = 0, plays = 0;
    std::uint32_t number = 0;
    for (const SetPlayEntry& entry : std::vector(SETPLAY_library().entries))
        for (int quarter = 0; quarter < 4; quarter++)
            for (const int men : {11, 10, 8})
            {
                if (number++ % std::uint32_t(stride))
                    continue;
                if (plays++ % kPlaysWithSides == 0)
                {
                    withSides = settings;
                    Lab::drawSides(withSides, sides, number);
                    rehearsal.reset(); // there is one match at a time
                    rehearsal = std::make_unique<Lab::Rehearsal>(withSides);
                }
                rehearsal->setUp({entry, quarter, men, number});
                rehearsal->play();
                const Lab::SetPlayRecord& record = rehearsal->record;
                if (record.receiver)
                    tallies[record.jostled].add(record);
                if (const char* fault = faultOf(record); fault && faults++ < 12)
                    std::printf("FAULT %s --quarter %d --men %d --seed %u %s %s: %s\n",
                                SETPLAY_playName(entry).c_str(), quarter, men, number,
                                withSides.end()[-2].c_str(), withSides.back().c_str(), fault);
            }
    return expectWithin("plays in the library", float(SETPLAY_library().entries.size()), 108, 108) &
           expectWithin("plays with a fault", float(faults), 0, 0) & tallies[0].report("runs", slack) &
           tallies[1].report("jostles", slack) &
           expectWithin("headed goals", float(tallies[0].headed + tallies[1].headed), stride == 1 ? 10 : 0,
                        200);
}

constexpr SetPlayEntry shotFrom(int location)
{
    return {SetPlayKind::directFreeKick, 3, location};
}

bool checkShots(Lab::Rehearsal& rehearsal, int shots, float slack)
{
    int goals = 0, saved = 0, missed = 0, blocked = 0;
    for (int i = 0; i < shots; i++)
    {
        rehearsal.setUp({.play = shotFrom(7 + i % 2), .quarter = i / 2 % 4, .seed = std::uint32_t(i)});
        rehearsal.play();
        const Lab::SetPlayRecord& record = rehearsal.record;
        (record.goal ? goals : record.hitWall ? blocked : record.keeperTouched ? saved : missed)++;
    }
    std::printf("%d shots from before the goal, %d into the wall\n", shots, blocked);
    return expectWithin("  goals, percent", percentOf(goals, shots), 0.5f, 30) &
           expectWithin("  saved, percent", percentOf(saved, shots), 1, 90 + slack) &
           expectWithin("  missed, percent", percentOf(missed, shots), 1, 80);
}

// Takes a free kick with the meter, releasing it at that power. The goal line is at +z.
void shootByMeter(Lab::Rehearsal& rehearsal, float power, float x, float height, float curl)
{
    rehearsal.setUp({.play = shotFrom(8), .humanAttack = true});
    FreeKickAim& aim = match().freeKickAim;
    aim.aimPoint = {x, height, aim.aimPoint.z};
    aim.curlX = PLAYER_isLeftFooted(*match().state.marker.taker) ? -curl : curl;
    aim.curlY = 70;
    rehearsal.play(
        [&](int)
        {
            if (match().state.restartWaiting &&
                (aim.phase == MeterPhase::aiming || (aim.phase == MeterPhase::rising && aim.power >= power) ||
                 (aim.phase == MeterPhase::falling && aim.power < aim.lowMark + aim.sweetWidth)))
                SETPIECE_pressFreeKickButton(*match().state.marker.taker);
        });
}

bool checkPeople(Lab::Rehearsal& rehearsal)
{
    const Lab::SetPlayRecord& record = rehearsal.record;
    shootByMeter(rehearsal, 65, -120, 100, 60);
    bool good = expectWithin("three timed presses: on target", record.goal || record.keeperTouched, 1, 1);
    shootByMeter(rehearsal, 65, 120, 0, 0);
    good &= expectWithin("low at the near post: into the wall", record.hitWall, 1, 1);
    shootByMeter(rehearsal, 200, -120, 100, 60);
    good &= expectWithin("held too long: height at the goal line", record.atGoalLine.value_or(Vector3{}).y,
                         PitchModel::kCrossbarHeight, 1000);

    rehearsal.setUp({.play = {}, .humanAttack = true});
    rehearsal.play([](int) { SETPIECE_pickKickReceiver(2); });
    good &= expectWithin("a person picks the third runner",
                         record.receiver && match().setPiece.positions[record.receiver.number()].kind ==
                                                SpotKind::thirdRunner,
                         1, 1);
    for (const SetPlayEntry& play : {SetPlayEntry{}, SetPlayEntry{.number = 2}, shotFrom(7)})
    {
        rehearsal.setUp({.play = play, .humanAttack = true, .humanDefence = true});
        rehearsal.play();
        good &= expectWithin("nobody presses anything: frames to the kick",
                             record.ended ? float(record.kickFrame) : 0, 1500, 2400);
    }

    rehearsal.setUp({.play = shotFrom(7), .humanAttack = true, .humanDefence = true});
    const PlayerRef man = match().controllers[1].player;
    const Vector3 before = PLAYER_getPosition(*man);
    for (int frame = 0; frame < 600; frame++, rehearsal.step())
        SETPIECE_wallAction(WallAction::stepLeft, *man);
    return good & expectWithin("the wall stops after five steps: units moved",
                               MATCHMATH_planarDistance(before, PLAYER_getPosition(*man)), 55, 75);
}

// Corners that come about in whole matches must find their play.
bool checkMatches(int matches)
{
    int corners = 0, rehearsed = 0;
    for (int seed = 1; seed <= matches; seed++)
    {
        const auto game = Lab::HeadlessMatch::enter({"HALF_SECONDS=300"});
        game->start(std::uint32_t(seed));
        for (PlayState before = PlayState::kickOff; !game->isOver(); game->step())
            if (const PlayState now = match().state.playState;
                std::exchange(before, now) != now && now == PlayState::cornerKick)
            {
                corners++;
                rehearsed += SETPIECE_isActive();
            }
    }
    return expectWithin("corners in whole matches", float(corners), 1, 1000) &
           expectWithin("  not from the library", float(corners - rehearsed), 0, 0);
}

int checkSetPlays(const Lab::Arguments& arguments)
{
    const bool brief = arguments.has("--brief");
    const float slack = brief ? 12 : 0; // percentage points, for the scatter of a small sample
    bool good = brief || checkMatches(10);
    good &= checkAllPlays(arguments.settings(), brief ? 7 : 1, slack);
    Lab::Rehearsal rehearsal(arguments.settings());
    good &= checkShots(rehearsal, brief ? 120 : 1000, slack);
    good &= checkPeople(rehearsal);
    return good ? 0 : 1;
}

constexpr std::string_view kPenalty = "penalty";

Lab::Rehearsal::Start startFrom(const Lab::Arguments& arguments, const SetPlayEntry& play)
{
    return {.play = play,
            .quarter = arguments.number("--quarter", 0),
            .men = std::clamp(arguments.number("--men", 11), 7, 11),
            .seed = std::uint32_t(arguments.number("--seed", 1)),
            .humanAttack = arguments.has("--attack"),
            .humanDefence = arguments.has("--defend"),
            .penalty = !arguments.words().empty() && arguments.words().front() == kPenalty};
}

std::optional<SetPlayEntry> findPlay(const std::string& name)
{
    const std::vector<SetPlayEntry>& entries = SETPLAY_library().entries;
    const auto entry = std::ranges::find(entries, name, SETPLAY_playName);
    return entry == entries.end() ? std::nullopt : std::optional(*entry);
}

int photographSetPlay(const Lab::Arguments& arguments)
{
    const Lab::Photographs wanted = {arguments.number("--every", Lab::Photographs().everyFrames),
                                     arguments.number("--from", 0), arguments.has("--close")};
    if (!Lab::startMatchRenderer(arguments.settings()))
        return 1;
    bool good = false;
    if (auto match = Lab::ShownMatch::enter(arguments.settings()))
    {
        Lab::ShownMatch& shown = *match;
        Lab::Rehearsal rehearsal(std::move(match));
        const auto play = findPlay(arguments.words().empty() ? "" : arguments.words().front());
        const Lab::Rehearsal::Start start = startFrom(arguments, play.value_or(SetPlayEntry{}));
        good = (play || start.penalty) &&
               Lab::photographSetPlay(rehearsal, shown, start, wanted, arguments.value("--png"));
    }
    SGR_shutdown();
    return good ? 0 : 1;
}

int showSetPlay(const Lab::Arguments& arguments)
{
    if (arguments.has("--check"))
        return checkSetPlays(arguments);
    const std::string file = arguments.value("--png");
    if (arguments.has("--shown"))
        return photographSetPlay(arguments);
    Lab::Rehearsal rehearsal(arguments.settings());
    if (arguments.has("--all") && !file.empty())
        return Lab::drawAllSetPlays(rehearsal, file) ? 0 : 1;
    const auto entry = findPlay(arguments.words().empty() ? "" : arguments.words().front());
    if (!entry)
    {
        for (const SetPlayEntry& known : SETPLAY_library().entries)
            std::printf("%s\n", SETPLAY_playName(known).c_str());
        return arguments.words().empty() ? 0 : Lab::kUsageError;
    }
    const Lab::Rehearsal::Start start = startFrom(arguments, *entry);
    if (file.empty())
    {
        rehearsal.setUp(start);
        rehearsal.play();
    }
    else if (!Lab::drawSetPlayFilm(rehearsal, start, file))
        return 1;
    const Lab::SetPlayRecord& record = rehearsal.record;
    std::printf("kicked in frame %d (boot %.1f from the ball), touched in frame %d by player %d%s%s\n",
                record.kickFrame, double(record.bootGap), record.touchFrame, record.toucher.number(),
                record.finished ? ", who won the duel" : "", record.goal ? "; goal" : "");
    return 0;
}

const Lab::Subject kSetPlaySubject(
    "setplay", "rehearsed corners and free kicks",
    {{"PLAY", "the play to run, such as CRNRL0I2; without one they are listed"},
     {"--seed N", "of the random numbers"},
     {"--quarter N", "of the pitch: 1 mirrors x, 2 mirrors z, 3 both"},
     {"--men N", "of each side"},
     {"--png FILE", "draws the play as a film"},
     {"--shown", "with --png: pictures as the game shows them, in place of the film. PLAY may be penalty"},
     {"--every N", "with --shown: frames between two pictures after the kick; 8 otherwise"},
     {"--from N", "with --shown: frames from the kick to the first of them"},
     {"--close", "with --shown: follows the chosen runner from nearby"},
     {"--attack", "a person has the side that takes it"},
     {"--defend", "a person has the other side"},
     {"--all", "with --png: draws every play from above"},
     {"--check", "plays all of them, and fails if one goes wrong"},
     {"--brief", "with --check: a sample of them, and no whole matches"},
     Lab::kSettingsOption},
    showSetPlay);

} // namespace
