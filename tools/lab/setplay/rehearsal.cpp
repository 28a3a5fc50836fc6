#include "lab/setplay/rehearsal.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/set_piece/state.h"
#include "ai/team/formation/slots.h"
#include "match/ball/possession.h"
#include "match/body/body_parts.h"
#include "match/control/handover.h"
#include "match/core/player_frame.h"
#include "match/officials/referee.h"
#include "match/pitch/zones.h"
#include "match/rules/fouls.h"
#include "system/print.h"
#include "system/random.h"

namespace Lab
{

static Rehearsal* g_rehearsal = nullptr; // for the event listener; there is one match at a time

// Returns the distance from the ball's centre to the surface of the nearest of these parts.
static float gapToBall(const MatchPlayer& player, Vector3 ball, std::initializer_list<BodyPart> parts)
{
    const Animation::WorldBones& pose = ACTOR_of(player).getPoseMatrices();
    const Vector3 centre = ball + Vector3{0, BallState::kRadius, 0};
    float least = std::numeric_limits<float>::max();
    for (const BodyPart part : parts)
    {
        const BodyPartDef& def = BODY_partDef(part);
        const float squared = BODY_segmentDistanceSq(BODY_bonePosition(pose, def.boneA),
                                                     BODY_bonePosition(pose, def.boneB), centre, centre);
        least = std::min(least, std::sqrt(squared) - def.radius);
    }
    return least;
}

Rehearsal::Rehearsal(const std::vector<std::string>& settings) : m_match(HeadlessMatch::enter(settings))
{
    if (!m_match)
        ERROR_report("lab setplay - the match cannot be entered\n");
    m_match->start(1);
    keepOpenPlay();
}

Rehearsal::Rehearsal(std::unique_ptr<ShownMatch> match) : m_shownMatch(std::move(match))
{
    keepOpenPlay();
}

void Rehearsal::stepMatch()
{
    if (m_match)
        m_match->step();
    else
        m_shownMatch->step();
}

void Rehearsal::keepOpenPlay()
{
    constexpr int kLongestKickOff = 3000;
    g_rehearsal = this;
    using enum GameEvent;
    for (const GameEvent event : {freeKickDelivered, setPieceDelivered, setPieceStruck, goalScored})
        EVENT_register(event, onEvent);
    for (int frame = 0; frame < kLongestKickOff && match().state.playState != PlayState::open; frame++)
        stepMatch();
    m_state = match().state;
    m_referee = match().referee;
    m_teams = match().teams;
    m_players = match().players;
    m_statistics = match().statistics;
    m_flow = match().flow;
}

void Rehearsal::onEvent(GameEvent event, const EventPayload& payload)
{
    using enum BodyPart;
    SetPlayRecord& record = g_rehearsal->record;
    if (event == GameEvent::goalScored)
    {
        record.goal = true;
        return;
    }
    const PlayEvent touch = EVENT_read<PlayEvent>(payload);
    const float gap =
        gapToBall(*touch.player, touch.position, {head, leftFoot, leftToe, rightFoot, rightToe});
    if (event == GameEvent::setPieceStruck)
    {
        constexpr float kHeadHeight = 64;
        record.finished = true;
        record.headed = touch.position.y > kHeadHeight;
        record.touchGap = gap;
    }
    else if (record.kickFrame < 0)
    {
        record.kickFrame = g_rehearsal->m_frame;
        record.bootGap = gap;
        record.receiver = SETPIECE_receiverTarget();
        record.jostled = record.receiver && !SETPIECE_runOf(*record.receiver).moves;
    }
}

void Rehearsal::restoreOpenPlay(int men)
{
    constexpr int kPause = 1000;
    const int frame = match().state.clock.frame + kPause;
    if (const PlayerRef possessor = match().ball.possessor)
        BALL_clearPossessor(*possessor);
    match().state = m_state;
    match().state.clock.frame = frame;
    match().state.expected = {};
    match().referee = m_referee;
    match().teams = m_teams;
    match().players = m_players;
    match().statistics = m_statistics;
    match().flow = m_flow;
    match().ball.ballFlags = 0;
    match().ball.held = false;
    match().controllers = {};
    match().keepers = {};
    RULES_resetFouls();
    for (MatchPlayer& player : match().players)
    {
        PLAYER_resetForSituation(player, FORMATION_slotPosition(player));
        player.team->playerCount = men;
        if (player.slot >= men)
            PLAYER_parkOffPitch(player);
    }
}

void Rehearsal::setUp(const Start& start)
{
    constexpr int kSetUpFrames = 4;
    restoreOpenPlay(start.men);
    RAND_seed16(start.seed);
    const bool corner = start.play.kind == SetPlayKind::corner;
    const PitchZone zone = AI_pitchZones()[start.play.location];
    const Vector3 spot = {(zone.outerX - zone.width / 2) * (start.quarter & 1 ? -1 : 1), 0,
                          (zone.outerZ - zone.depth / 2) * (start.quarter & 2 ? -1 : 1)};
    m_attackers = match().teams[0].defendedEnd == (spot.z < 0) ? 0 : 1;
    if (start.humanAttack)
        CONTROL_assignController(0, m_attackers);
    if (start.humanDefence)
        CONTROL_assignController(1, 1 - m_attackers);
    MatchState& state = match().state;
    state.playState = PlayState::stoppage;
    state.restartTeam = m_attackers;
    state.restartKind = start.penalty ? PlayState::penaltyKick
                        : corner      ? PlayState::cornerKick
                                      : PlayState::freeKick;
    match().foul.position = match().ball.outPoint = spot;
    REFEREE_setBehaviour(RefereeBehaviour::setUpRestart);
    stepMatch();
    record = {};
    m_frame = 0;
    if (start.penalty)
        return;

    // The referee's set-up has chosen a play of its own, which this one replaces.
    for (MatchPlayer& player : match().players)
        AITASK_reset(player);
    const SetPlay* const play = SETPLAY_loadEntry(SETPLAY_library(), start.play);
    if (!play || !SETPIECE_startPlay(*play, attackers()))
        ERROR_report("lab setplay - %s cannot be set up\n", SETPLAY_playName(start.play).c_str());
    while (m_frame < kSetUpFrames)
        step();
    inspectSetUp();
}

void Rehearsal::inspectSetUp()
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
        {
            if (SETPIECE_positionOf(*player).kind == SpotKind::takers)
                continue;
            record.onPitch = record.onPitch && FIELD_isOnPitch(PLAYER_getPosition(*player));
            if (team.index != m_attackers)
                record.nearestDefender =
                    std::min(record.nearestDefender, PLAYER_distanceTo(*player, match().ball.position));
            else if (match().state.playState == PlayState::freeKick && PLAYER_offsideDepth(*player) > 0)
                record.onside = false;
        }
}

void Rehearsal::observe()
{
    const BallState& ball = match().ball;
    if (record.kickFrame < 0)
        return;
    const PlayerRef last = ball.possessor ? ball.possessor : ball.lastKicker;
    if (record.touchFrame < 0 && last && (ball.possessor || ball.kickCount != match().setPiece.kickCount))
    {
        record.touchFrame = m_frame;
        record.toucher = last;
        record.hitWall = SETPIECE_positionOf(*last).kind == SpotKind::wall;
    }
    record.keeperTouched = record.keeperTouched || (last && last->isKeeper());
    if (!record.atGoalLine && std::fabs(ball.position.z) >= match().pitch.halfLength)
        record.atGoalLine = ball.position;
}

void Rehearsal::step()
{
    stepMatch();
    observe();
    m_frame++;
    if (!film)
        return;
    SetPlayFrame& frame = film->emplace_back();
    frame.ball = match().ball.position;
    for (const MatchPlayer& player : match().players)
        frame.bodies[PlayerRef(player).number()] = ACTOR_of(player).getPoseMatrices();
}

void Rehearsal::play(const std::function<void(int frame)>& script)
{
    constexpr int kLongestWait = 2600, kLongestPlay = 600, kAfterTouch = 45;
    while (m_frame < (record.kickFrame < 0 ? kLongestWait : record.kickFrame + kLongestPlay))
    {
        if (script)
            script(m_frame);
        step();
        record.ended = record.ended || !SETPIECE_isActive();
        const bool settled = match().state.playState != PlayState::open ||
                             (record.touchFrame >= 0 && m_frame > record.touchFrame + kAfterTouch);
        if (record.ended && settled)
            return;
    }
}

} // namespace Lab
