#include "pres/replay/highlight_events.h"

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/receive/chances.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/search.h"
#include "match/rules/state.h"
#include "pres/replay/replay_store.h"

#include <numeric>

namespace
{

using enum MomentKind;

constexpr std::array<int, kMomentKinds> kPriorities = {100, 100, 70, 80,  120, 120, 90,  60, 60,
                                                       60,  80,  70, 50,  50,  70,  70,  70, 120,
                                                       120, 120, 80, 100, 100, 90,  100, 50};
constexpr std::uint32_t kKicks = maskOf(groundPass, lob, header, heelKick, shot);
// What belongs to a moment whichever side did it.
constexpr std::uint32_t kOfBothSides = maskOf(ballOut, foul, wildSave, parry, catchOfBall);

HighlightEventList s_history;

// Counts up to the newest recorded step, so that a long celebration doesn't outdate what led to the goal.
bool isFresh(const HighlightEvent& event)
{
    constexpr float kLostPerFrame = 0.3f;
    return float(REPLAY_getNewestFrame() - event.frame) * kLostPerFrame < float(event.priority);
}

void addKind(HighlightEvent& event, MomentKind kind)
{
    event.kinds |= maskOf(kind);
    event.priority += kPriorities[std::size_t(kind)];
}

void note(MomentKind kind, PlayerRef player, PlayerRef opponent = {})
{
    if (!player)
        return;
    if (!opponent)
        opponent = TEAM_findNearestPlayer(1 - player->team->index, PLAYER_getPosition(*player)).player;
    const Vector3 ball = match().ball.position;
    // Goals and near misses count where the ball is.
    const Vector3 at = kind <= woodwork ? ball : PLAYER_getPosition(*player);
    HighlightEvent event{.zones = HIGHLIGHT_zonesAt(at),
                         .frame = match().state.clock.frame,
                         .side = player->team->index,
                         .playerId = player->id,
                         .opponentId = opponent ? opponent->id : 0,
                         .playerPosition = at,
                         .ballPosition = ball};
    addKind(event, kind);
    s_history.append(event);
}

void addToNewest(std::uint32_t onlyTo, MomentKind kind)
{
    if (HighlightEvent* const newest = s_history.newest(); newest && newest->hasAny(onlyTo))
        addKind(*newest, kind);
}

void noteReception(MomentKind kind, PlayerRef player)
{
    constexpr float kMuchGround = 1 / 12.0f; // of the pitch's length
    note(kind, player);
    const HighlightEvent* const pass = s_history.beforeNewest();
    if (!player || !pass || !pass->hasAny(kKicks) || pass->playerId == player->id)
        return;
    const float z = PLAYER_getPosition(*player).z, from = pass->playerPosition.z;
    if (std::fabs(z) > std::fabs(from) && std::fabs(z - from) > match().pitch.length * kMuchGround)
        addKind(*s_history.newest(), passForward);
    if (AI_isInScoringRange(*player))
        addKind(*s_history.newest(), chance);
}

void noteKick(const PlayEvent& kick)
{
    constexpr std::pair<int, MomentKind> kKindsOfBits[] = {{0x2, groundPass}, {0x1, lob},       {0x8, header},
                                                           {0x800, header},   {0x20, heelKick}, {0x4, shot}};
    for (const auto& [bit, kind] : kKindsOfBits)
        if (kick.subKind & bit)
            note(kind, kick.player);
}

void noteSave(const PlayEvent& save)
{
    switch (StopKind(save.subKind))
    {
    case StopKind::tippedOver:
    case StopKind::punched:
    case StopKind::flapped:
        return note(wildSave, save.player);
    case StopKind::caughtHigh:
    case StopKind::caught:
    case StopKind::atTheFeet:
        return note(catchOfBall, save.player);
    case StopKind::parried:
        return note(parry, save.player);
    default:
        return;
    }
}

void noteBallOut()
{
    const BallState& ball = match().ball;
    note(ballOut, ball.lastKicker);
    if (std::fabs(ball.position.x) < PitchModel::kGoalMouthHalfWidth &&
        ball.position.y > PitchModel::kCrossbarHeight)
        addToNewest(maskOf(ballOut), nearGoal);
}

void followMatch(GameEvent event, const EventPayload& payload)
{
    const PlayEvent play = EVENT_read<PlayEvent>(payload);
    const BallState& ball = match().ball;
    switch (event)
    {
    case GameEvent::playStopped:
        return note(offside, play.player);
    case GameEvent::goalScored:
        return note(goal, match().state.scorer ? match().state.scorer : ball.lastKicker);
    case GameEvent::ballOut:
        return noteBallOut();
    case GameEvent::postHit:
    case GameEvent::barHit:
        if (match().state.playState == PlayState::open)
            note(woodwork, ball.possessor ? ball.possessor : ball.lastKicker);
        return;
    case GameEvent::setPieceStruck:
        addToNewest(maskOf(header), headerFromSetPiece);
        addToNewest(maskOf(heelKick), heelKickFromSetPiece);
        return addToNewest(maskOf(shot), shotFromSetPiece);
    case GameEvent::ballReceived:
        return noteReception(receptionInAir, play.player);
    case GameEvent::ballHandled:
        return noteReception(reception, play.player);
    case GameEvent::kickMade:
        return noteKick(play);
    case GameEvent::keeperContest:
        return noteSave(play);
    case GameEvent::penaltyStruck:
        return addToNewest(kKicks, penalty);
    case GameEvent::throwInReleased:
        return note(throwIn, play.player);
    case GameEvent::freeKickDelivered:
        return addToNewest(kKicks, freeKick);
    case GameEvent::setPieceDelivered:
        return addToNewest(kKicks, crossFromSetPiece);
    case GameEvent::foulCalled:
        return note(foul, match().foul.victim, match().foul.offender);
    default:
        return;
    }
}

} // namespace

int HIGHLIGHT_priorityOf(std::uint32_t kinds)
{
    int sum = 0;
    for (int kind = 0; kind < kMomentKinds; kind++)
        sum += kinds >> kind & 1 ? kPriorities[std::size_t(kind)] : 0;
    return sum;
}

std::uint32_t HIGHLIGHT_zonesAt(Vector3 point)
{
    constexpr float kBeyondLines = 160;
    const float width = match().pitch.halfWidth, length = match().pitch.halfLength;
    const std::array<float, 5> columns = {-width - kBeyondLines, -width / 2, 0, width / 2,
                                          width + kBeyondLines};
    std::array<float, 9> rows;
    for (int row = 0; row < 9; row++)
        rows[row] = length * float(4 - row) / 4;
    rows.front() += kBeyondLines;
    rows.back() -= kBeyondLines;
    std::uint32_t zones = 0;
    for (unsigned row = 0; row < 8; row++)
        for (unsigned column = 0; column < 4; column++)
            if (point.x >= columns[column] && point.x <= columns[column + 1] && point.z <= rows[row] &&
                point.z >= rows[row + 1])
                zones |= 1u << (row * 4 + column);
    return zones;
}

std::uint32_t HIGHLIGHT_mirrorZones(std::uint32_t zones)
{
    std::uint32_t mirrored = 0;
    for (int row = 0; row < 8; row++)
        mirrored |= (zones >> (4 * row) & 0xF) << (4 * (7 - row));
    return mirrored;
}

void HighlightEventList::append(const HighlightEvent& event)
{
    if (m_count == kCapacity)
        std::shift_left(m_events.begin(), m_events.end(), 1);
    else
        m_count++;
    *newest() = event;
}

void HIGHLIGHT_registerEvents()
{
    using enum GameEvent;
    for (const GameEvent event : {playStopped, goalScored, ballOut, postHit, barHit, setPieceStruck,
                                  ballReceived, ballHandled, kickMade, keeperContest, penaltyStruck,
                                  throwInReleased, freeKickDelivered, setPieceDelivered, foulCalled})
        EVENT_register(event, followMatch);
}

void HIGHLIGHT_clearEvents()
{
    s_history.clear();
}

const HighlightEventList& HIGHLIGHT_events()
{
    return s_history;
}

bool HIGHLIGHT_isFresh(std::uint32_t kinds)
{
    const auto events = s_history.events();
    const auto found = std::ranges::find_if(events.rbegin(), events.rend(),
                                            [&](const HighlightEvent& event) { return event.hasAny(kinds); });
    return found != events.rend() && isFresh(*found);
}

HighlightEventList HIGHLIGHT_pickNext(int side, bool attackOnly)
{
    const auto events = s_history.events();
    int cutoff = 0;
    if (attackOnly && side != kNeitherTeam)
    {
        const auto turnover = std::ranges::find_if(
            events.rbegin(), events.rend(),
            [&](const HighlightEvent& event) { return event.side != side && !event.hasAny(kOfBothSides); });
        if (turnover != events.rend())
            cutoff = turnover->frame;
    }
    HighlightEventList picked;
    for (const HighlightEvent& event : events)
        if (isFresh(event) && event.frame >= cutoff &&
            (side == kNeitherTeam || event.side == side || event.hasAny(kOfBothSides)))
            picked.append(event);
    return picked;
}

int HIGHLIGHT_goalValue(int side, bool missed)
{
    constexpr int kMost = 200;
    const auto& teams = match().statistics.teams;
    const int own = teams[side].goals + missed, other = teams[1 - side].goals;
    int value = 10 + 2 * own;
    if (own + other == 1)
        value = 80;
    else if (own == other)
        value = 40 + 2 * own;
    else if (own == other + 1)
        value = 70 + 2 * own;
    else if (own + 1 == other && other > 2)
        value = 50 + 2 * own;
    value += 5 * HIGHLIGHT_isFresh(maskOf(goal, foul)) + 10 * HIGHLIGHT_isFresh(maskOf(ballOut)) +
             5 * HIGHLIGHT_isFresh(maskOf(goal, throwIn)) + 5 * HIGHLIGHT_isFresh(maskOf(ballOut, foul)) +
             5 * HIGHLIGHT_isFresh(maskOf(goal, ballOut, foul));
    return std::min(missed ? value / 2 : value, kMost);
}

bool HIGHLIGHT_followsHighlight(int side)
{
    constexpr int kTwoSeconds = 120;
    const HighlightEventList attack = HIGHLIGHT_pickNext(side, true);
    const auto events = attack.events();
    return events.size() > 1 && events.back().frame - events[events.size() - 2].frame < kTwoSeconds;
}
