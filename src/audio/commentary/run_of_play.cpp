#include "audio/commentary/run_of_play.h"

#include "ai/player/receive/chances.h"
#include "ai/player/receive/touch.h"
#include "ai/team/decide/shot_kick.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/masks.h"
#include "audio/commentary/passes.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/state.h"
#include "audio/match_kind.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/flow/tracker.h"

// --- who has the ball

void COMMENTARY_clearAttack()
{
    PossessionMemory& possession = commentary().possession;
    possession.sequence = {};
    possession.runner = nullptr;
    possession.ownerZ = 0;
}

static void noteNewOwner(const MatchPlayer& player)
{
    PossessionMemory& possession = commentary().possession;
    const PlayerRef before = possession.owner;
    const bool otherSide = before && before->team != player.team;
    possession.ownerAnnounced = false;
    if (!before || otherSide || player.isKeeper())
        possession.thirdFrames = 0;
    if (otherSide || player.isKeeper())
        possession.streak = possession.passes = 0;
    const bool ranBefore = match().tracker.previousPhase == PlayPhase::longRun;
    possession.passReceiver =
        before && !otherSide && possession.runner == before && ranBefore ? before : PlayerRef();
    possession.owner = player;
    possession.looseBefore = match().tracker.looseGroundFrames;
    possession.ownerZ = std::round(PLAYER_getPosition(player).z);
    possession.runner = nullptr;
    possession.longPass.clear();
    possession.sequence.beatMan.clear();
    possession.sequence.roundedKeeper.clear();
}

static void announceOwner(const MatchPlayer& player)
{
    PossessionMemory& possession = commentary().possession;
    if (std::exchange(possession.ownerAnnounced, true))
        return;
    if (!COMMENTARY_sayBallWon(player))
        COMMENTARY_sayPlayerName(player, false);
    possession.chestControl = false;
    const bool attacking = PLAYER_getThird(player) == Third::attacking;
    for (PlayerRef* const marked : {&possession.robbedKeeper, &possession.wonTackle})
        if (*marked != player || !attacking)
            *marked = nullptr;
}

void COMMENTARY_trackPossession()
{
    constexpr int kHeldLong = 50; // frames
    PossessionMemory& possession = commentary().possession;
    if (match().state.playState != PlayState::open)
    {
        possession.thirdFrames = 0;
        return;
    }
    const PlayerRef player = match().ball.possessor;
    if (!player)
        return;
    const Third third = PLAYER_getThird(*player);
    possession.thirdFrames = std::exchange(possession.third, third) == third
                                 ? possession.thirdFrames + match().state.clock.framesThisStep
                                 : 0;
    if (player != possession.owner)
        return noteNewOwner(*player);
    announceOwner(*player);
    const TrackerState& tracker = match().tracker;
    if (tracker.holdPlayer == player && tracker.holdFrames > kHeldLong)
        COMMENTARY_sayPossessionPlay(*player);
}

// --- the carrier's run

namespace
{

// What the checks of one step want to say about a run.
struct RunReport
{
    std::uint32_t kind = 0, place = 0;
};

// The facts about the player with the ball that these checks use.
struct RunView
{
    const MatchPlayer& player;
    Vector3 position;
    float speed;
    Third third;
    bool pressed; // whether an opponent is close to him
    bool inBox;   // whether he is in a penalty area, his own or the opponents'
    bool ownHalf;
    bool advancing; // whether he runs fast towards either goal line
};

constexpr float kPressingDistance = 96, kAdvancingSpeed = 4, kSlowSpeed = 3;

consteval std::uint32_t kindBit(std::string_view names)
{
    return MASK_of(SpeechMask::runKind, names);
}
consteval std::uint32_t placeBit(std::string_view names)
{
    return MASK_of(SpeechMask::runPlace, names);
}

bool isPressed(const MatchPlayer& player)
{
    const PlayerRef nearest = TEAM_findNearestPlayer(player.team->opponent->index, match().ball.position);
    return nearest && MATCHMATH_octagonalDistance(PLAYER_getPosition(player), PLAYER_getPosition(*nearest)) <=
                          kPressingDistance;
}

bool isCentral(Vector3 position)
{
    return std::fabs(position.x) < match().pitch.halfWidth / 2;
}

void beginRun(const MatchPlayer& player)
{
    Carrier& run = commentary().carrier;
    const bool otherSide = run.player && run.player->team != player.team;
    run = {.player = player,
           .previous = run.player,
           .startZ = int(PLAYER_getPosition(player).z),
           .looseFrames = run.looseFrames,
           .third = run.third,
           .thirdFrames = !run.player || otherSide || player.isKeeper() ? 0 : run.thirdFrames,
           .lastRunner = run.longRunner};
}

// Updates the run. Returns whether the player runs fast towards either goal line.
bool advanceRun(const MatchPlayer& player, int frames)
{
    Carrier& run = commentary().carrier;
    const Vector3 position = PLAYER_getPosition(player);
    const float speed = PLAYER_getSpeed(player);
    run.frames += frames;
    run.slowFrames = speed <= kSlowSpeed ? run.slowFrames + frames : 0;
    if (position.x <= PitchModel::kPenaltyAreaHalfWidth)
        run.wingZ = 0;
    else if (run.wingZ == 0)
        run.wingZ = int(position.z);
    const float before = std::exchange(run.lastZ, position.z);
    return before != 0 && std::fabs(before) < std::fabs(position.z) && speed > kAdvancingSpeed;
}

// --- the style of a side

struct TeamStyle
{
    int teamId;
    std::uint32_t bit;
};
consteval TeamStyle styleOf(int teamId, std::string_view name)
{
    return {teamId, MASK_of(SpeechMask::teamStyle, name)};
}
constexpr TeamStyle kTeamStyles[] = {
    styleOf(1325, "Portugal"),     styleOf(1328, "Nigeria"),    styleOf(1330, "Sweden"),
    styleOf(1331, "Netherlands"),  styleOf(1318, "Germany"),    styleOf(1335, "Morocco"),
    styleOf(1337, "UnitedStates"), styleOf(1338, "Chile"),      styleOf(1355, "Switzerland"),
    styleOf(1343, "Uruguay"),      styleOf(105035, "Colombia"), styleOf(1352, "Belgium"),
    styleOf(1353, "Japan"),        styleOf(1354, "France"),     styleOf(1356, "Spain"),
    styleOf(110082, "Brazil"),     styleOf(1361, "Argentina"),  styleOf(1362, "England"),
    styleOf(1363, "Denmark"),      styleOf(1365, "Croatia")};

std::uint32_t leadMask(int team)
{
    const int lead = COMMENTARY_leadOf(team);
    if (lead == 0)
        return COMMENTARY_goalsOf(team) > 0 ? MASK_of(SpeechMask::lead, "level")
                                            : MASK_of(SpeechMask::lead, "goalless");
    if (std::abs(lead) == 1)
        return lead > 0 ? MASK_of(SpeechMask::lead, "oneAhead") : MASK_of(SpeechMask::lead, "oneBehind");
    return lead > 0 ? MASK_of(SpeechMask::lead, "farAhead") : MASK_of(SpeechMask::lead, "farBehind");
}

void sayTeamStyle(const RunView& view)
{
    constexpr int kCarried = 50, kSinceReminder = 3500; // frames
    constexpr int kFirstMinutes = 600, kLatest = 2640;  // match seconds
    constexpr int kAside = 20;
    StoppageMemory& memory = commentary().stoppages;
    if (commentary().carrier.frames < kCarried || view.third != Third::middle || view.pressed ||
        memory.reminder.isWithin(kSinceReminder) || match().state.clock.period > kSecondHalf ||
        COMMENTARY_matchSeconds() >= kLatest)
        return;
    const int team = view.player.team->index;
    const auto* const style = std::ranges::find(kTeamStyles, TEAMSHEET_get(team).teamId, &TeamStyle::teamId);
    if (style == std::end(kTeamStyles))
        return;
    // Leaves out the part about a goalless score in the first minutes, and the praise of the team's style
    // while it is far behind.
    const std::uint32_t lead = leadMask(team);
    const bool justBegun = COMMENTARY_matchSeconds() < kFirstMinutes;
    const bool isBeaten = lead == MASK_of(SpeechMask::lead, "farBehind");
    COMMENTARY_say(
        SpeechEvent::teamStyle,
        {justBegun && lead == MASK_of(SpeechMask::lead, "goalless") ? 0 : lead, isBeaten ? 0 : style->bit});
    if (lead == MASK_of(SpeechMask::lead, "farAhead") && !commentary().story.saidComfortableLead &&
        COMMENTARY_happens(kAside))
    {
        commentary().story.saidComfortableLead = true;
        COMMENTARY_say("aside.comfortableLead");
    }
    memory.reminderSeconds = COMMENTARY_matchSeconds();
    memory.reminder.set();
}

// --- what a run shows

std::uint32_t checkSkillMove(const RunView& view)
{
    constexpr int kCarried = 100; // frames
    Carrier& run = commentary().carrier;
    const SkillMove move = COMMENTARY_skillMoveKind(view.player);
    if (move == SkillMove::none || view.third != Third::attacking || run.frames <= kCarried ||
        !isCentral(view.position) || run.saidBreak || run.breakPlayer)
        return 0;
    if (move == SkillMove::keeperBeaten || move == SkillMove::keeperBeatenGoalFree)
    {
        run.breakPlayer = view.player;
        if (move == SkillMove::keeperBeaten)
            return kindBit("roundsKeeper");
        run.saidBreak = true;
        return kindBit("roundsKeeper pastDefence");
    }
    if (run.skillPlayer)
        return 0;
    run.skillPlayer = view.player;
    return move == SkillMove::oneMoreAhead  ? kindBit("beatsMan")
           : move == SkillMove::keeperAhead ? kindBit("beatsMan onlyKeeperToBeat")
                                            : kindBit("beatsMan pastDefence");
}

std::uint32_t checkLoneDefender(const RunView& view)
{
    constexpr int kCarried = 50;
    constexpr BallZone kAhead{.feet = 1, .degrees = 50}, kAround{.feet = 8, .degrees = 80};
    Carrier& run = commentary().carrier;
    if (run.saidBeatenMan || run.frames <= kCarried || !isCentral(view.position))
        return 0;
    const int others = view.player.team->opponent->index;
    const PlayerRef keeper = TEAM_getGoalkeeper(others);
    const PlayerRef defender = COMMENTARY_findNearestOpponent(others, {keeper}, kAhead);
    if (!defender || COMMENTARY_findNearestOpponent(others, {defender, keeper}, kAround))
        return 0;
    run.saidBeatenMan = true;
    return kindBit("onlyOneManToBeat");
}

std::uint32_t checkTouchLine(const RunView& view)
{
    constexpr float kAtLine = 48, kInside = 96;
    Carrier& run = commentary().carrier;
    if (view.position.x > match().pitch.halfWidth - kAtLine)
        run.atTouchLine = true;
    if (!run.atTouchLine || view.position.x >= match().pitch.halfWidth - kInside)
        return 0;
    run.atTouchLine = false;
    return kindBit("comesInsideFromWing");
}

void checkDeepRun(const RunView& view)
{
    constexpr int kCarried = 50;
    Carrier& run = commentary().carrier;
    if (run.saidDeepRun || view.third != Third::attacking || run.frames <= kCarried ||
        std::fabs(view.position.z) <= match().pitch.halfLength * 3 / 4 ||
        std::fabs(view.position.x) <= PitchModel::kPenaltyAreaHalfWidth)
        return;
    run.saidDeepRun = true;
    COMMENTARY_say("deepRun.toGoalLine");
}

int countInAttack(const MatchTeam& team)
{
    return int(std::ranges::count_if(team.onPitch(), [](PlayerRef player)
                                     { return PLAYER_getThird(*player) == Third::attacking; }));
}

std::uint32_t checkLongRun(const RunView& view)
{
    constexpr int kCarried = 150, kCarriedLonger = 200; // frames
    constexpr float kLong = 1920, kMedium = 1120;
    constexpr int kManyForward = 7;
    Carrier& run = commentary().carrier;
    if (run.saidLongRun || run.frames < kCarried || view.inBox || view.third != Third::attacking ||
        !view.advancing || run.dribbler || view.pressed)
        return 0;
    const float length = std::fabs(float(int(view.position.z) - run.startZ));
    std::uint32_t kind = 0;
    if (length >= kLong)
    {
        kind = kindBit("longRun");
        run.longRunner = view.player;
    }
    else if (run.wingZ && std::fabs(view.position.z - float(run.wingZ)) >= kMedium)
        kind = kindBit("runAlongWing");
    else if (length >= kMedium && run.frames >= kCarriedLonger)
        kind = kindBit("goodRun");
    if (countInAttack(*view.player.team) >= kManyForward)
        kind |= kindBit("manyMenForward");
    run.saidLongRun = kind != 0;
    return kind;
}

std::uint32_t checkPossession(const RunView& view)
{
    constexpr int kLong = 750, kMoving = 250, kStandingMost = 1000, kStandingAgain = 20, kMidfield = 400;
    Carrier& run = commentary().carrier;
    std::uint32_t kind = 0;
    if (!run.saidLongPossession && run.frames > kLong && view.ownHalf && run.slowFrames < kMoving &&
        !view.pressed)
    {
        run.saidLongPossession = true;
        kind |= kindBit("keepsBallInOwnHalf");
    }
    if (run.slowFrames > kLong && run.slowFrames < kStandingMost)
    {
        run.slowFrames = kStandingAgain;
        run.saidLongPossession = true;
        kind |= kindBit("standsOnBall");
    }
    if (!run.saidMidfieldRun && run.frames >= kMidfield && view.third == Third::middle &&
        run.slowFrames < kMoving && !view.pressed)
    {
        run.saidMidfieldRun = true;
        kind |= kindBit("throughMidfield");
    }
    return kind;
}

std::uint32_t checkUnfitCarrier(const RunView& view)
{
    constexpr int kCarried = 50;
    return view.player.flags & kPlayerUnavailable && commentary().carrier.frames >= kCarried && !view.inBox &&
                   view.third != Third::defensive
               ? kindBit("unfitCarrier")
               : 0;
}

std::uint32_t placeOfRun(const RunView& view)
{
    constexpr int kCarriedFrom = 150, kCarriedTo = 200, kInThirdFrom = 450, kInThirdTo = 600;
    Carrier& run = commentary().carrier;
    if (run.frames <= kCarriedFrom || run.frames >= kCarriedTo || run.thirdFrames < kInThirdFrom ||
        run.thirdFrames >= kInThirdTo || view.pressed)
        return 0;
    if (view.third == Third::attacking)
        return view.inBox ? 0 : placeBit("attackingThird");
    if (view.third == Third::defensive)
        return placeBit("ownThird");
    if (!view.ownHalf)
        return 0;
    run.saidMidfieldRun = true;
    return placeBit("ownHalf");
}

// In a penalty area, speaks about how the ball got there instead of about the run.
void checkBox(const RunView& view, int looseBefore, RunReport& report)
{
    constexpr int kLongLoose = 150, kSettled = 25; // frames
    Carrier& run = commentary().carrier;
    const PlayPhase before = match().tracker.previousPhase;
    if (!view.inBox || view.player.isKeeper() || before == PlayPhase::corner ||
        before == PlayPhase::throwIn || !run.previous || looseBefore > kLongLoose || run.saidPass ||
        run.dribbler)
        return;
    const bool settled = run.frames >= kSettled;
    const bool afterKick = match().tracker.lastKicker == run.previous;
    const auto tellRun = [&](std::uint32_t kind)
    {
        report = {kind, 0};
        run.saidKind = run.saidPlace = 0;
        run.saidPass = true;
    };
    if (view.third == Third::attacking)
    {
        if (settled)
            return tellRun(kindBit("inOtherBox"));
        run.saidPass = COMMENTARY_sayPassLine(*run.previous, view.player);
        if (!run.saidPass && afterKick)
            tellRun(kindBit("inOtherBox"));
    }
    else if (view.third == Third::defensive && !settled && afterKick)
    {
        run.saidPass = COMMENTARY_sayPassLine(*run.previous, view.player);
        if (run.saidPass)
            return;
        if (view.pressed)
            return tellRun(kindBit("pressedInOwnBox"));
        if (run.previous->team != view.player.team)
        {
            run.saidPass = true;
            COMMENTARY_say("defending.wonInOwnBox");
        }
    }
}

// Returns true if a shot is likely, so that nothing else should be said.
bool sayScoringPosition(const RunView& view)
{
    constexpr int kCarried = 50;
    Carrier& run = commentary().carrier;
    if (run.frames <= kCarried || view.third != Third::attacking || view.pressed || run.saidBreak)
        return false;
    if (AI_isInShootingHalf(view.player))
    {
        run.saidBreak = true;
        run.dribbler = view.player;
        COMMENTARY_say(SpeechEvent::run, {kindBit("pastDefence"), 0});
        return true;
    }
    if (run.dribbler || !AI_isInScoringRange(view.player))
        return false;
    run.dribbler = view.player;
    COMMENTARY_say("scoringRun.inRange");
    return true;
}

RunReport watchRun(const RunView& view)
{
    RunReport report;
    sayTeamStyle(view);
    report.kind |= checkSkillMove(view);
    report.kind |= checkLoneDefender(view);
    report.kind |= checkTouchLine(view);
    checkDeepRun(view);
    report.kind |= checkLongRun(view);
    report.kind |= checkPossession(view);
    report.kind |= checkUnfitCarrier(view);
    report.place = placeOfRun(view);
    return report;
}

void countThird(Third third, int frames)
{
    constexpr int kForgetRunner = 200;
    Carrier& run = commentary().carrier;
    if (run.frames > kForgetRunner)
        run.lastRunner = nullptr;
    run.thirdFrames = std::exchange(run.third, third) == third ? run.thirdFrames + frames : 0;
}

} // namespace

void COMMENTARY_updatePlay()
{
    Carrier& run = commentary().carrier;
    const int frames = match().state.clock.framesThisStep;
    if (match().state.playState != PlayState::open)
    {
        run.thirdFrames = 0;
        return;
    }
    const PlayerRef holder = match().ball.possessor;
    if (!holder)
    {
        run.looseFrames += frames;
        return;
    }
    const int looseBefore = std::exchange(run.looseFrames, 0);
    const Third third = PLAYER_getThird(*holder);
    if (holder != run.player)
    {
        beginRun(*holder);
        return countThird(third, frames);
    }
    const Vector3 position = PLAYER_getPosition(*holder);
    RunView view{.player = *holder,
                 .position = position,
                 .speed = PLAYER_getSpeed(*holder),
                 .third = third,
                 .pressed = isPressed(*holder),
                 .inBox = FIELD_isInAnyPenaltyArea(position),
                 .ownHalf = PLAYER_isInOwnHalf(*holder),
                 .advancing = false};
    RunReport report;
    if (!holder->isKeeper())
    {
        view.advancing = advanceRun(*holder, frames);
        report = watchRun(view);
    }
    checkBox(view, looseBefore, report);
    countThird(third, frames);
    if (sayScoringPosition(view) || (!report.kind && !report.place) ||
        (report.kind == run.saidKind && report.place == run.saidPlace))
        return;
    COMMENTARY_say(SpeechEvent::run, {report.kind, report.place});
    run.saidKind = report.kind;
    run.saidPlace = report.place;
}

// --- kicks

void COMMENTARY_sayLongShot(const PlayEvent& kick)
{
    constexpr float kNearGoalLine = 400, kFarOut = 2160;
    KickMemory& kicks = commentary().kicks;
    kicks.lastShot = 0;
    if (match().tracker.phase == PlayPhase::freeKick || commentary().challenges.foulCalled ||
        kick.player->isKeeper() || kick.subKind != int(KickKind::shot) ||
        std::fabs(BALL_getFirstListedPathEntry().position.z) < match().pitch.halfLength - kNearGoalLine)
        return;
    kicks.lastShot = kick.flags;
    if (FIELD_isInAnyPenaltyArea(match().ball.position))
        return;
    std::uint32_t mask = MASK_of(SpeechMask::longShot, "plain");
    const auto add = [&](std::uint32_t flag, std::uint32_t bits) { mask |= kick.flags & flag ? bits : 0; };
    add(kShotLessSpin, MASK_of(SpeechMask::longShot, "lessSpin"));
    add(kShotEventOffFrame, MASK_of(SpeechMask::longShot, "offTarget"));
    add(kShotEventFarWide, MASK_of(SpeechMask::longShot, "farWide"));
    if (COMMENTARY_distanceToGoal(*kick.player) >= kFarOut)
        mask = MASK_of(SpeechMask::longShot, "fromFarOut");
    COMMENTARY_say(SpeechEvent::longShot, {mask});
}

bool COMMENTARY_sayPassLine(const MatchPlayer& passer, const MatchPlayer& receiver)
{
    constexpr float kMiddle = PitchModel::kGoalAreaHalfWidth + 288, kShortest = 320;
    const Vector3 from = PLAYER_getPosition(passer), to = PLAYER_getPosition(receiver);
    const PlayPhase before = match().tracker.previousPhase;
    if (PLAYER_getThird(passer) != Third::attacking || !FIELD_isInAnyPenaltyArea(to) ||
        std::fabs(from.x) <= PitchModel::kPenaltyAreaHalfWidth || std::fabs(to.x) >= kMiddle ||
        passer.isKeeper() || receiver.isKeeper() || MATCHMATH_planarDistance(from, to) < kShortest ||
        before == PlayPhase::corner || before == PlayPhase::freeKick || before == PlayPhase::throwIn)
        return false;
    if (passer.team != receiver.team || PLAYER_getThird(receiver) != Third::attacking)
    {
        COMMENTARY_say("defending.crossCutOut");
        return true;
    }
    const int kind = match().tracker.kickSubKind;
    const std::uint32_t height = kind & int(KickKind::lofted) ? MASK_of(SpeechMask::crossHeight, "lofted")
                                 : kind & int(KickKind::groundPass) ? MASK_of(SpeechMask::crossHeight, "low")
                                                                    : 0;
    const std::uint32_t side = AUDIO_isKnockoutMatch()   ? 0
                               : passer.team->index == 0 ? MASK_of(SpeechMask::crossSide, "home")
                                                         : MASK_of(SpeechMask::crossSide, "away");
    const bool right = from.x * TEAM_forwardSign(*passer.team) < 0;
    COMMENTARY_say(
        SpeechEvent::cross,
        {height, side, right ? MASK_of(SpeechMask::wing, "right") : MASK_of(SpeechMask::wing, "left")});
    return true;
}

// --- names

static bool isNameWelcome(const MatchPlayer& player)
{
    constexpr int kSinceChallenge = 100, kFirstSeconds = 5;
    const CommentaryState& state = commentary();
    return state.kicks.lastKicker && state.kicks.lastKicker != player && !state.challenges.foulCalled &&
           !state.challenges.lastChallenge.isWithin(kSinceChallenge) && !state.stoppages.scoreSummaryFrame &&
           !player.isKeeper() && COMMENTARY_matchSeconds() >= kFirstSeconds &&
           !FIELD_isInAnyPenaltyArea(PLAYER_getPosition(player));
}

// Returns whether the name should be spoken excitedly: near the goal.
static bool isNameExciting(const MatchPlayer& player, bool force)
{
    constexpr float kNearGoal = 1440;
    return PLAYER_getThird(player) == Third::attacking &&
           (force || commentary().names.current == player || COMMENTARY_distanceToGoal(player) < kNearGoal ||
            COMMENTARY_isRunOfPlayRole(player) ||
            COMMENTARY_wasLast({"defending.wonUpfield", "pass.upfield", "pass.intoSpaceUpfield",
                                "tackle.wonUpfield", "tackle.wonInOtherBox", "save.doubleSave",
                                "miss.frameAgain", "miss.post", "miss.bar"}));
}

static bool isReturnPass(const MatchPlayer& player)
{
    constexpr int kSinceName = 250;
    const NamedPlayers& names = commentary().names;
    const BallState& ball = match().ball;
    return names.lastName.isWithin(kSinceName) && names.previous == player && names.current &&
           names.current->team == player.team && commentary().kicks.lastKicker == names.current &&
           ball.previousPossessor == names.current && ball.olderPossessor == player;
}

void COMMENTARY_sayPlayerName(const MatchPlayer& player, bool force)
{
    constexpr int kSameNameAgain = 1000, kBetweenNames = 75, kSamePlayer = 100; // frames
    constexpr int kWaiting = 48; // frames for which a name waits its turn before it is dropped
    constexpr int kChance = 50;
    NamedPlayers& names = commentary().names;
    if (!isNameWelcome(player))
        return;
    const bool excited = isNameExciting(player, force);
    const bool same = names.current == player;
    if ((same && excited == names.currentExcited && names.lastName.isWithin(kSameNameAgain)) ||
        (!excited && names.lastName.isWithin(kBetweenNames)) ||
        (same && names.lastName.isWithin(kSamePlayer)) ||
        (names.queued == player && names.queuedExcited == excited && names.lastRequest.isWithin(kWaiting)))
        return;
    // Whether a name was spoken recently depends on the sound, which differs between linked machines. Counted
    // phrases must be the same on all of them, so neither of these two is counted.
    if (isReturnPass(player))
        return COMMENTARY_sayUncounted("pass.returned");
    if (COMMENTARY_nameHappens(kChance))
        return;
    names.queued = player;
    names.queuedExcited = excited;
    names.lastRequest.set();
    const bool isDreamMatch = match().state.matchMode == MatchMode::dreamMatch;
    COMMENTARY_say(SpeechEvent::playerName, {std::uint32_t(player.id),
                                             excited ? MASK_of(SpeechMask::emphasis, "excited")
                                                     : MASK_of(SpeechMask::emphasis, "calm"),
                                             isDreamMatch ? MASK_of(SpeechMask::nameUse, "dreamMatch")
                                                          : MASK_of(SpeechMask::nameUse, "ordinary")});
}

void COMMENTARY_onNameQueued()
{
    NamedPlayers& names = commentary().names;
    names.previous = names.current;
    names.current = names.queued;
    names.currentExcited = names.queuedExcited;
    names.lastName.set();
}

namespace
{

struct StarLine
{
    Attribute attribute;
    PhraseName remark, strength;
};

} // namespace

bool COMMENTARY_sayStarAttribute(StarAttribute attribute, const MatchPlayer& player)
{
    constexpr int kFrom = 301, kTo = 2399; // in match seconds
    constexpr int kBetween = 500, kAside = 20, kStrength = 50, kBest = 100;
    constexpr StarLine kLines[] = {{Attribute::shotPower, "playerRemark.shotPower", "starStrength.shotPower"},
                                   {Attribute::tackling, "playerRemark.tackling", "starStrength.tackling"},
                                   {Attribute::passing, "playerRemark.passing", "starStrength.passing"},
                                   {Attribute::heading, "playerRemark.heading", "starStrength.heading"},
                                   {Attribute::pace, "playerRemark.pace", "starStrength.pace"}};
    const StarLine& line = kLines[std::size_t(attribute)];
    CommentaryState& state = commentary();
    const int seconds = COMMENTARY_matchSeconds();
    const auto& attributes = TEAMSHEET_store().attributes[player.team->index];
    if (seconds < kFrom || seconds > kTo || state.story.starRemark.isWithin(kBetween) ||
        attributes[player.sheetIndex][std::size_t(line.attribute)] != kBest)
        return false;
    state.story.starRemark.set();
    if (attribute == StarAttribute::passing && !state.story.saidStarPasser && COMMENTARY_happens(kAside))
    {
        state.story.saidStarPasser = true;
        COMMENTARY_say("aside.starPasser");
        return true;
    }
    COMMENTARY_say(line.remark);
    if (COMMENTARY_happens(kStrength))
    {
        COMMENTARY_say("starLeadIn.leadIn");
        COMMENTARY_say(line.strength);
    }
    return true;
}
