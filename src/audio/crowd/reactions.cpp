#include "audio/crowd/reactions.h"

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/receive/touch.h"
#include "audio/effects/effects.h"
#include "audio/match_kind.h"
#include "audio/position.h"
#include "audio/random.h"
#include "match/ball/kick.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/movement.h"
#include "match/core/presentation_cues.h"
#include "match/flow/excitement.h"
#include "match/flow/tracker.h"
#include "match/officials/signals.h"
#include "match/pitch/conditions.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

struct Reactions
{
    bool ambienceStarted = false;
    // Whether the commentator's next line is about a goal, during which the crowd stays loud.
    bool goalReactionPending = false;
    std::optional<int> lastTurnoverFrame; // on the match clock
    std::uint32_t stepsSinceCall = 0;     // steps of open play since a player last called
};

} // namespace

static Reactions s_reactions;

static int crowdLevel()
{
    return MATCHTRACK_scaleByExcitement(2, 0);
}

static void crowd(AudioEvent event)
{
    AUDIO_playSfx(event, {crowdLevel()});
}

static void playAt(AudioEvent event, Vector3 point, int strength = 0, int more = 0)
{
    const AudioPosition position = AUDIO_positionfromcamera(point);
    AUDIO_playSfx(event, {position.angle, position.distance, strength, more});
}

enum class WhistleSignal
{
    stop,
    matchOver,
    halfOver
};

static void whistle(Vector3 point, WhistleSignal signal = WhistleSignal::stop)
{
    playAt(AudioEvent::whistle, point, int(signal));
}

static int goalsOf(int team)
{
    return match().statistics.teams[team].goals;
}

// Returns whether the crowd applauds its team at the end: if it has won, or was the better one in a draw. In
// a second leg, the score over both legs counts.
static bool isApplauseDue()
{
    if (AUDIO_isKnockoutMatch())
        return true;
    if (const int winner = MATCHTRACK_getWinner(); winner != kNeitherTeam)
        return winner == 0;
    const auto& teams = match().statistics.teams;
    return teams[0].possessionFrames[0] > teams[1].possessionFrames[0];
}

static void onPeriodOver(const SignalEvent& signal)
{
    whistle(signal.position, signal.matchOver ? WhistleSignal::matchOver : WhistleSignal::halfOver);
    if (!isApplauseDue())
        return;
    crowd(AudioEvent::applause);
    if (signal.matchOver)
        crowd(AudioEvent::cheer);
}

static void startAmbience()
{
    if (std::exchange(s_reactions.ambienceStarted, true))
        return;
    if (AUDIO_isPracticeMode() || AUDIO_isPracticeStadium())
        AUDIO_holdSfx(AudioEvent::practicePitch, AUDIO_isPracticeStadium());
    else
    {
        AUDIO_holdSfx(AudioEvent::crowdRamLoop);
        AUDIO_holdSfx(AudioEvent::crowdStreamLoop);
        crowd(AudioEvent::applause);
    }
    if (MATCH_isRaining())
        AUDIO_holdSfx(AudioEvent::rainLoop);
}

// While its team is one or two goals behind, the crowd reacts to each of its passes.
static void answerPass(int team)
{
    constexpr int kManyPasses = 4;
    const int behind = goalsOf(1 - team) - goalsOf(team);
    if (AUDIO_crowdFavours(team) && MATCHTRACK_getReceptionCount() >= kManyPasses &&
        (behind == 1 || behind == 2))
        AUDIO_playSfx(AudioEvent::multiplePasses);
}

static void onKick(const PlayEvent& kick)
{
    constexpr int kHeaderStrength = 50;
    constexpr float kHeadHeight = 72; // pitch units
    if (kick.subKind & kTouchInAir && kick.position.y > kHeadHeight)
        playAt(AudioEvent::head, kick.position, kHeaderStrength, int(match().ball.horizontalSpeed));
    else if (kick.subKind & int(KickKind::groundPass))
    {
        playAt(AudioEvent::pass, kick.position, kick.value);
        answerPass(kick.team);
    }
    else
        playAt(AudioEvent::kick, kick.position, kick.value);
}

// The reaction depends on how far wide of the goal, or over the bar, the shot went.
static void onShotMissed(const ShotMissedEvent& shot)
{
    constexpr int kLeastRange = 3; // in feet
    const int range = std::max(VAR_getint("CROWD_REACT_MAX_SHOTMISSED_DIST"), kLeastRange);
    if (shot.wide < range && shot.over < range)
        crowd(AudioEvent::ohShort);
}

static void onTurnover(const PlayEvent& change)
{
    const int frame = match().state.clock.frame;
    if (!(change.flags & kEventOpenPlay) ||
        !(change.flags & (kEventPlayerInOuterThird | kEventPossessorInOuterThird)) ||
        (s_reactions.lastTurnoverFrame &&
         frame - *s_reactions.lastTurnoverFrame <= VAR_getint("TURNOVER_REACTION_TIME_DELAY")))
        return;
    const bool inOwnThird = change.flags & kEventPlayerInOuterThird;
    crowd(!AUDIO_crowdFavours(change.team) ? AudioEvent::ohLong
          : inOwnThird                     ? AudioEvent::applause
                                           : AudioEvent::cheer);
    s_reactions.lastTurnoverFrame = frame;
}

static bool isShootout()
{
    return match().state.clock.kind == PeriodKind::shootout;
}

static void onGoal(const GoalEvent& goal)
{
    const bool isFavoured = goal.byTeam0 || AUDIO_isKnockoutMatch();
    if (goal.ownGoal && isFavoured)
    {
        crowd(AudioEvent::ohShort);
        crowd(AudioEvent::boos);
    }
    else if (!goal.ownGoal && !isFavoured)
    {
        crowd(AudioEvent::ohLong);
        crowd(AudioEvent::cheer);
    }
    else if (isShootout() && !goal.ownGoal)
    {
        crowd(AudioEvent::cheer);
        crowd(AudioEvent::applause);
    }
    else
        AUDIO_holdSfx(AudioEvent::homeGoal, crowdLevel());
    s_reactions.goalReactionPending = true;
}

static void playStop(const PlayEvent& save)
{
    constexpr int kFirm = 50;
    const int speed = int(save.speed);
    switch (StopKind(save.subKind))
    {
    case StopKind::tippedOver:
    case StopKind::punched:
    case StopKind::flapped:
    case StopKind::parried:
        return playAt(AudioEvent::punch, save.position, kFirm, speed);
    case StopKind::caughtHigh:
    case StopKind::caught:
        return playAt(AudioEvent::catchBall, save.position, speed);
    case StopKind::withLeg:
        return playAt(AudioEvent::kick, save.position, kFirm);
    case StopKind::missed:
        return;
    default:
        return playAt(AudioEvent::trap, save.position, speed);
    }
}

static void onAttemptStopped(const PlayEvent& save)
{
    constexpr std::uint32_t kOfPenalty = 0x2000;
    if (save.value != 0 || save.flags & kOfPenalty)
    {
        if (!AUDIO_crowdFavours(save.team))
            crowd(AudioEvent::ohShort);
        else if (isShootout())
            AUDIO_holdSfx(AudioEvent::homeGoal, crowdLevel());
        else
        {
            crowd(AudioEvent::cheer);
            crowd(AudioEvent::applause);
        }
    }
    playStop(save);
}

static void onTransition(int kind)
{
    constexpr int kSilentKind = 6;
    if (!AUDIO_isHeld(AudioEvent::pause) && !AUDIO_isPracticeMode() && kind != kSilentKind)
        AUDIO_playSfx(AudioEvent::transition, {kind});
}

static void onCutSceneSound(int code)
{
    // Each reaction has four codes: start and end for the smaller group of fans, then start and end for the
    // larger one.
    constexpr AudioEvent kHeld[] = {AudioEvent::sceneCrowdCheer, AudioEvent::sceneCrowdMad,
                                    AudioEvent::scenePlayersArgue, AudioEvent::scenePlayersCelebrate};
    if (code == kCheerCue)
        AUDIO_playSfx(AudioEvent::cheer, {1});
    else if (code == kBoosCue)
        crowd(AudioEvent::boos);
    else if (code == kTunnelCue)
        AUDIO_holdSfx(AudioEvent::tunnelAmbience);
    else if (code == kTunnelCue + 1)
        AUDIO_releaseSfx(AudioEvent::tunnelAmbience);
    else if (code >= kCheeringCue && code < kTunnelCue)
    {
        const AudioEvent event = kHeld[(code - kCheeringCue) / 4];
        if (code % 2 == 0)
            AUDIO_holdSfx(event, (code - kCheeringCue) / 2 % 2);
        else
            AUDIO_releaseSfx(event);
    }
}

// Plays the referee's whistle. If a home player was fouled, the crowd also reacts.
static void onFoulCalled(const CardEvent& foul)
{
    whistle(REFEREE_getPosition());
    if (foul.card == CardShown::none && foul.team == 1)
        crowd(AudioEvent::applause);
}

static void onSpeechStarted()
{
    if (!std::exchange(s_reactions.goalReactionPending, false))
        AUDIO_holdSfx(AudioEvent::ducker);
}

static void onEvent(GameEvent event, const EventPayload& payload)
{
    const BallState& ball = match().ball;
    const auto play = [&] { return EVENT_read<PlayEvent>(payload); };
    using enum GameEvent;
    switch (event)
    {
    case playStopped:
        return whistle(play().position);
    case throwInSignal:
    case goalKickSignal:
        return whistle(EVENT_read<SignalEvent>(payload).position);
    case cornerSignal:
        whistle(EVENT_read<SignalEvent>(payload).position);
        return AUDIO_holdSfx(AudioEvent::cornerKickPre);
    case timeIsUp:
        return onPeriodOver(EVENT_read<SignalEvent>(payload));
    case substitution:
        return crowd(AudioEvent::applause);
    case shotMissed:
        return onShotMissed(EVENT_read<ShotMissedEvent>(payload));
    case tackleMade:
        if (const PlayerRef fallen = play().player)
            playAt(AudioEvent::collision, PLAYER_getPosition(*fallen));
        return;
    case periodStarted:
        return startAmbience();
    case postHit:
    case barHit:
        playAt(AudioEvent::post, ball.position, int(VEC3_length(ball.velocity)));
        return crowd(AudioEvent::ohShort);
    case ballBounced:
        if (!EVENT_read<BallEvent>(payload).possessed)
            playAt(AudioEvent::bounce, ball.position, std::abs(int(ball.velocity.y)));
        return;
    case netBulges:
        return playAt(AudioEvent::net, ball.position, int(VEC3_length(ball.velocity)));
    case ballReceived:
        return playAt(AudioEvent::chest, play().position, int(play().speed));
    case ballHandled:
        return playAt(AudioEvent::trap, play().position, int(play().speed));
    case kickMade:
        return onKick(play());
    case keeperContest:
        return onAttemptStopped(play());
    case penaltyRunUp:
        return crowd(AUDIO_crowdFavours(play().team) ? AudioEvent::cheer : AudioEvent::boos);
    case possessionChangedSides:
        return onTurnover(play());
    case setPieceDelivered:
        AUDIO_releaseSfx(AudioEvent::cornerKickPre);
        return AUDIO_playSfx(AudioEvent::cornerKickPost);
    case restartWhistle:
        AUDIO_releaseSfx(AudioEvent::homeGoal);
        return whistle(EVENT_read<SignalEvent>(payload).position);
    case scoringRangeReached:
        return crowd(AUDIO_crowdFavours(play().team) ? AudioEvent::cheer : AudioEvent::ohLong);
    case foulCalled:
        return onFoulCalled(EVENT_read<CardEvent>(payload));
    case playedOn:
        if (const PlayerRef offender = EVENT_read<ContactEvent>(payload).offender)
            crowd(AUDIO_crowdFavours(offender->team->index) ? AudioEvent::applause : AudioEvent::boos);
        return;
    case tackleFoul:
        if (EVENT_read<ContactEvent>(payload).outcome != 0)
            crowd(AudioEvent::ohShort);
        return;
    case tackleMissed:
        if (const PlayerRef tackler = EVENT_read<ContactEvent>(payload).offender)
            playAt(AudioEvent::slide, PLAYER_getPosition(*tackler));
        return;
    case goalDetails:
        return onGoal(EVENT_read<GoalEvent>(payload));
    case deflected:
        return crowd(AudioEvent::ohShort);
    case transitionStarted:
        return onTransition(EVENT_read<CueEvent>(payload).code);
    case presentationCue:
        return onCutSceneSound(EVENT_read<CueEvent>(payload).code);
    case speechStarted:
        return onSpeechStarted();
    case speechEnded:
        return AUDIO_releaseSfx(AudioEvent::ducker);
    default:
        return;
    }
}

void REACTIONS_enterMatch()
{
    using enum GameEvent;
    s_reactions = {};
    if (!AUDIO_hasEffects())
        return;
    for (const GameEvent event :
         {periodStarted, kickMade,          ballBounced,         ballReceived,
          ballHandled,   keeperContest,     netBulges,           postHit,
          barHit,        restartWhistle,    tackleMade,          throwInSignal,
          cornerSignal,  goalKickSignal,    tackleMissed,        transitionStarted,
          goalDetails,   shotMissed,        deflected,           possessionChangedSides,
          timeIsUp,      setPieceDelivered, scoringRangeReached, playedOn,
          foulCalled,    playStopped,       penaltyRunUp,        tackleFoul,
          substitution,  presentationCue,   speechStarted,       speechEnded})
        if (!EVENT_register(event, onEvent))
            PRINT_message("REACTIONS_enterMatch - event %d has too many listeners: the crowd misses it\n",
                          int(event));
}

void REACTIONS_reset()
{
    s_reactions = {};
    // The last match may have been left before the event that ends these sounds.
    for (const AudioEvent event : {AudioEvent::cornerKickPre, AudioEvent::homeGoal, AudioEvent::ducker})
        AUDIO_releaseSfx(event);
}

static void callForBall()
{
    const MatchState& state = match().state;
    const PlayerRef holder = match().ball.possessor;
    if (state.playState != PlayState::open ||
        ++s_reactions.stepsSinceCall <= std::uint32_t(VAR_getint("PLAYER_CALLS_FREQUENCY")) ||
        !AUDIO_happens(50) || !holder)
        return;
    playAt(AudioEvent::playerCalls, PLAYER_getPosition(*holder),
           AUDIO_sideOf(holder->team->index).languageGroup);
    s_reactions.stepsSinceCall = 0;
}

void REACTIONS_update()
{
    if (!AUDIO_hasEffects() || AUDIO_isHeld(AudioEvent::pause))
        return;
    callForBall();
    AUDIO_setVariable(AudioVariable::crowdIntensity,
                      std::clamp(int(MATCHTRACK_getExcitement() * 101), 0, 100));
}
