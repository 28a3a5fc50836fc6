/*
 * Stages duels inside a real match. The constructor plays the kick-off until play is open and
 * keeps a copy of that state; begin() restores it, sets the attacker running with the ball and
 * clears the record; placeDefender() then adds the opponent, and play() steps just these two and
 * the ball. Events from the match reach the record through g_ring, and observe() adds what can be
 * read from the players after each step. The callers therefore go through begin(), placeDefender()
 * and play() in that order, and read the record afterwards.
 */
#include "lab/tackles/ring.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/move_groups.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/space/partition.h"
#include "ai/team/tactics/state.h"
#include "match/ball/ball.h"
#include "match/ball/possession.h"
#include "match/body/ball_hits.h"
#include "match/body/dribble_tables.h"
#include "match/core/attributes.h"
#include "match/core/movement.h"
#include "match/core/player_frame.h"
#include "match/core/search.h"
#include "match/rules/fouls.h"
#include "system/print.h"

namespace Lab
{

static Ring* g_ring = nullptr; // for the event listener; there is one match at a time

Ring::Ring(const std::vector<std::string>& settings) : m_match(HeadlessMatch::enter(settings))
{
    constexpr int kLongestKickOff = 3000;
    if (!m_match)
        ERROR_report("lab tackles - the match cannot be entered\n");
    g_ring = this;
    using enum GameEvent;
    // The listeners are in place before the match starts. What they count during the kick-off
    // doesn't matter, since begin() clears the record.
    for (const GameEvent event : {tackleWon, tackleMade, tackleFoulOutcome, foulContact, playedOn,
                                  keeperContest, bodyContact, deflected, foulCalled})
        EVENT_register(event, onEvent);
    m_match->start(1);
    playMatchUntil([] { return match().state.playState == PlayState::open; }, kLongestKickOff);
    // The team that defends end 0, on the side of negative z, plays towards +z, which is the
    // direction all headings here are measured from.
    m_attackers = match().teams[0].defendedEnd == 0 ? 0 : 1;
    m_state = match().state;
    m_referee = match().referee;
    m_teams = match().teams;
    m_flow = match().flow;
    m_statistics = match().statistics;
}

// The distance is taken while the event is being reported, because the bodies move on afterwards.
// A second contact in the same duel overwrites the first.
void Ring::onEvent(GameEvent event, const EventPayload&)
{
    DuelRecord& record = g_ring->record;
    record.events[std::size_t(event)]++;
    if (event == GameEvent::foulContact)
        record.foulDistance = PLAYER_distanceToPlayer(g_ring->attacker(), g_ring->defender());
}

// Writes to the shared team sheets, which begin() doesn't restore from a copy. It sets both
// players' skills anew for each duel instead.
static void setSkills(const MatchPlayer& player, int skill)
{
    MatchPlayerAttributes& skills = TEAMSHEET_store().attributes[player.team->index][player.sheetIndex];
    for (const Attribute attribute :
         {Attribute::dribbling, Attribute::ballControl, Attribute::tackling, Attribute::strength})
        skills[std::size_t(attribute)] = std::uint8_t(skill);
}

void Ring::begin(const Start& start)
{
    constexpr int kPauseBetweenDuels = 1000, kRunUpFrames = 40, kAttackerPlace = 9, kDefenderPlace = 3;
    constexpr float kBallAhead = 28;
    // The clock runs on although the rest of the state goes back: a duel that ends at frame 5000
    // is followed by one that starts at 6000. Frame numbers noted during the last duel thus stay
    // in the past.
    const int frame = match().state.clock.frame + kPauseBetweenDuels;
    match().state = m_state;
    match().state.clock.frame = frame;
    match().state.expected = {};
    match().referee = m_referee;
    match().teams = m_teams;
    match().flow = m_flow;
    match().ball.ballFlags = 0;
    match().ball.lastToucher = {};
    match().statistics = m_statistics;
    match().controllers = {};
    match().keepers = {};
    RULES_resetFouls();
    for (MatchPlayer& player : match().players)
    {
        player.controller = nullptr;
        player.flags = 0;
        player.stamina = 1;
        // In the first call m_attacker is still empty, so all players are sent far away from the
        // duel. Later calls only send away the two of the last duel, as step() moves nobody else.
        if (PlayerRef(player) == m_attacker || PlayerRef(player) == m_defender || !m_attacker)
            PLAYER_resetForSituation(player, {-1500, 0, player.team->defendedEnd ? 1500.0f : -1500.0f});
    }
    const MatchTeam& attackers = match().teams[m_attackers];
    m_attacker = attackers.players[kAttackerPlace];
    m_defender =
        start.keeper ? TEAM_getGoalkeeper(1 - m_attackers) : attackers.opponent->players[kDefenderPlace];
    match().tactics.attackingTeam = m_attackers;
    setSkills(attacker(), start.attackerSkill);
    setSkills(defender(), start.defenderSkill);

    heading = 0;
    speed = start.speed;
    // He starts short of the wanted place by the length of his run-up: at a speed of 5 that is 5 *
    // 40 = 200 units. At 0 he stands on the place itself and there is no run-up.
    const Vector3 place = start.place - Vector3{0, 0, start.speed * kRunUpFrames};
    AI_placeStanding(attacker(), place, 0);
    BALL_reset(place + Vector3{0, 0, kBallAhead}, KeepHolder::no);
    if (start.speed > 0)
        AI_startDribble(attacker(), start.speed, 0, false);
    BALL_setPossessor(attacker(), Touch::plain);
    // The run-up isn't part of the duel, so the film is detached while it is played and the record
    // is cleared after it.
    std::vector<DuelShot>* const kept = std::exchange(film, nullptr);
    play(start.speed > 0 ? kRunUpFrames : 0);
    film = kept;
    record = {};
}

// Sets the defender running without the help of his task: the animation, the target 1000 units
// ahead and the speed all have to agree with the heading. It also empties the film, so it must
// come before anything sets record.climax, which is an index into it.
void Ring::placeDefender(float bearing, float distance, float runHeading, float runSpeed)
{
    Animation::VORNActor& actor = ACTOR_of(defender());
    const Vector3 place = PLANE_offset(PLAYER_getPosition(attacker()), distance, bearing);
    AI_placeStanding(defender(), place, runHeading);
    actor.setNode(Animation::ANIM_allocNode<Animation::MoveGroupNode>(
                      *Animation::ANIM_findMoveGroup(kRunGroup), Animation::Stride{.speed = runSpeed}),
                  runHeading, 0);
    actor.setMoveTarget(PLANE_offset(place, 1000, runHeading), false);
    actor.setSpeed(runSpeed);
    if (film)
        film->clear();
}

// Links the player and the pad in both directions. The link lasts until the next begin(), which
// clears the controllers and the players' pointers to them.
MatchController& Ring::control(MatchPlayer& player)
{
    MatchController& pad = match().controllers[player.team->index];
    pad.player = player;
    player.controller = pad;
    player.team->humanControllers = 1;
    return pad;
}

// step() wipes the snapshots once they have been used, so a button that is to stay down must be
// pressed again before each step, as from a script given to play().
void Ring::press(MatchController& pad, PadAction button)
{
    constexpr int kKeysStyle = 3;
    auto& values = pad.snapshots[pad.current].values;
    values[std::size_t(PadAction::style)] = kKeysStyle;
    values[std::size_t(button)] = 1;
}

// The reception task would let the computer pass or shoot, so it only runs when the dribble is over.
void Ring::stepAttacker()
{
    ReceivePlan* const plan = AI_receivePlan(attacker());
    // He is steered only while the plan still belongs to the present kick of the ball, no kick is
    // planned and he is dribbling. Otherwise his task runs, except in open play, where nothing is
    // run for him.
    if (!plan || plan->kick.planned || plan->kickCount != match().ball.kickCount ||
        !ACTOR_of(attacker()).isDribbling())
        return attacker().task == Task::openPlay ? void() : PLAYER_runCallbacks(attacker());
    plan->wantedFacing = heading;
    plan->wantedSpeed = speed;
    AI_steerDribble(attacker());
}

void Ring::observe()
{
    const BallState& ball = match().ball;
    const bool down = AITASK_isOutOfPlay(attacker().task);
    record.tasks.set(std::size_t(attacker().task)).set(std::size_t(defender().task));
    record.brokenOut |= attacker().task == Task::tackle;
    // Breaking out of the tackle cancels a ball that was won. Because this is settled before
    // manFirst, a defender who plays the ball in the very frame the attacker goes down hasn't
    // taken the man first.
    record.ballWon = !record.brokenOut && (record.ballWon || ball.possessor == defender() ||
                                           ball.lastToucher[1 - m_attackers] == defender());
    record.manFirst |= down && !record.ballWon;
    // Worked out anew in each step, because play may be waved on after the contact: one contact
    // and no wave is a foul, one of each is not.
    record.foul = record.count(GameEvent::foulContact) > record.count(GameEvent::playedOn);
    record.card |= record.foul && match().foul.card.has_value();
    record.injury |= bool(match().foul.injured);
    const bool fooled = ACTOR_of(defender()).getCurrentSequence().category == Animation::kCategoryFeint;
    // Only the first such frame counts. The size is read before this frame's shot is added, so it
    // is that shot's index.
    if (film && record.climax < 0 &&
        (record.ballWon || down || fooled || AITASK_isOutOfPlay(defender().task)))
        record.climax = int(film->size());
    if (film)
        film->push_back(
            {ACTOR_of(attacker()).getPoseMatrices(), ACTOR_of(defender()).getPoseMatrices(), ball.position});
}

// Bodies, clock and ball move first, then the tasks react to the new positions. The pads are wiped
// after the tasks have read them, and observe() comes last to see the finished frame.
void Ring::step()
{
    const std::array both = {m_attacker, m_defender};
    for (const PlayerRef player : both)
        ACTOR_of(*player).advance(1);
    match().state.clock.frame++;
    BALL_update(1);
    for (const PlayerRef player : both)
    {
        PLAYER_updatePhysics(*player);
        player->subStateFrames++;
        player->injuryLockFrames = std::max(player->injuryLockFrames - 1, 0);
    }
    if (attacker().task == Task::shield) // he finds his opponent in the partitions
        AISPACE_updatePartitions();
    stepAttacker();
    // Until he is in a duel or on the ground his task isn't run, so he keeps the run that
    // placeDefender() gave him.
    if (defender().task >= Task::tackleContact || AITASK_isOutOfPlay(defender().task))
        PLAYER_runCallbacks(defender());
    if (!BALL_stepHeld())
        BODY_checkBallContacts();
    for (MatchController& pad : std::span(match().controllers).first(2))
        pad.snapshots = {};
    observe();
}

void Ring::play(int frames, const std::function<bool(int)>& script)
{
    for (int frame = 0; frame < frames && (!script || script(frame)); frame++)
        step();
}

// The condition is tested before the first step and once more after the last, so one that comes
// true in the final frame still counts.
bool Ring::playMatchUntil(const std::function<bool()>& done, int frames)
{
    for (int frame = 0; frame < frames && !done(); frame++)
        m_match->step();
    return done();
}

bool Ring::isDuelling() const
{
    const auto duels = [](Task task)
    {
        return task == Task::tackleContact || (task >= Task::organicDefence && task <= Task::jostleTest) ||
               AITASK_isOutOfPlay(task);
    };
    return duels(attacker().task) || duels(defender().task);
}

} // namespace Lab
