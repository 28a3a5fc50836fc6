/*
 * Plays one scripted scene in a headless match and records what the rules made of it. The
 * constructor enters the match and registers the listener; the scene then places players and sends
 * the ball, and its waits advance the match through step(). Events come back through onEvent(),
 * which fills the counters, the last card and the last restart that the waits and the judging
 * methods read. Places pass through turned() on their way in and out, so that one scene fits
 * either team and either end.
 */
#include "lab/rules/stage.h"

#include "ai/player/receive/reception.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/body/ball_hits.h"
#include "match/core/actors.h"
#include "match/core/commands.h"
#include "system/print.h"

namespace Lab
{

static Stage* g_stage = nullptr; // for the event listener; there is one match at a time

// A keeper would collect the balls that a scene sends into his goal.
static std::vector<std::string> withIdleKeepers(std::vector<std::string> settings)
{
    settings.emplace_back("STUPID_GOALIE=3");
    return settings;
}

Stage::Stage(Variant variant, const std::vector<std::string>& settings)
    : m_variant(variant), m_match(HeadlessMatch::enter(withIdleKeepers(settings)))
{
    if (!m_match)
        ERROR_report("lab rules - the match cannot be entered\n");
    // Set before the listener is registered, because onEvent() uses the pointer without testing
    // it.
    g_stage = this;
    using enum GameEvent;
    for (const GameEvent event : {playResumed, foulCalled, goalAnnounced, throwInIntoGoal, playedOn,
                                  foulCallDoneWithInjury, addedTimeBegins})
        EVENT_register(event, onEvent);
    // The four variants get different numbers: team 0 and period 0 give 1, team 1 and period 1
    // give 4.
    m_match->start(1 + variant.attackers + 2 * variant.period,
                   [variant]
                   {
                       match().state.nextPeriod += variant.period;
                       if (match().state.isPractice())
                           AICMD_record(CMD_CONTROLLER_SELECT, ControllerSelect{0, variant.attackers});
                       AICMD_endFrame();
                   });
}

MatchTeam& Stage::team(Side side) const
{
    return match().teams[side == Side::attackers ? m_variant.attackers : 1 - m_variant.attackers];
}

Vector3 Stage::turned(Vector3 point) const
{
    // A half turn about the vertical axis, which undoes itself: (10, 0, 40) becomes (-10, 0, -40)
    // and back again.
    return team(Side::attackers).defendedEnd == 0 ? point : Vector3{-point.x, point.y, -point.z};
}

void Stage::onEvent(GameEvent event, const EventPayload& payload)
{
    Stage& stage = *g_stage;
    const MatchState& state = match().state;
    stage.m_counts[std::size_t(event)]++;
    if (event == GameEvent::foulCalled)
        stage.m_card = EVENT_read<CardEvent>(payload).card;
    if (event != GameEvent::playResumed)
        return;
    stage.m_restart = {state.previousPlayState,
                       state.restartTeam == stage.m_variant.attackers ? Side::attackers : Side::defenders,
                       stage.turned(match().ball.restartSpot)};
    if (stage.onRestart)
        stage.onRestart();
}

void Stage::hold(MatchPlayer& player, Vector3 place)
{
    // A player has one place at most, so holding him again moves him. Places are stored as pitch
    // coordinates, already turned.
    std::erase_if(m_held, [&](const auto& held) { return held.first == player; });
    m_held.emplace_back(player, turned(place));
    ACTOR_of(player).setPosition(turned(place));
}

void Stage::give(MatchPlayer& player, Vector3 place)
{
    hold(player, place);
    BALL_reset(turned(place), KeepHolder::no);
    BALL_setPossessor(player, Touch::plain);
}

static void sendBall(Vector3 to, int frames, const MatchPlayer& player, std::uint32_t flags)
{
    BALL_kickWithCurl(to, frames, player, flags, {.corrects = true});
}

void Stage::kick(MatchPlayer& player, Vector3 from, Vector3 to, int frames)
{
    // He has the ball when he strikes it and loses it at once, but stays held at `from`.
    give(player, from);
    sendBall(turned(to), frames, player, kKickPass);
    BALL_clearPossessor(player);
}

void Stage::deflect(MatchPlayer& player, Vector3 to, int frames)
{
    sendBall(turned(to), frames, player, 0);
}

// The ball is loose beside the two.
void Stage::contact(MatchPlayer& offender, MatchPlayer& victim, Vector3 place, Challenge challenge)
{
    // The offender is not moved. The rules learn of the meeting from the event, not from the
    // bodies.
    give(victim, place);
    BALL_clearPossessor(victim);
    const float facing = PLAYER_getFacing(victim);
    EVENT_post(GameEvent::foulContact, ContactEvent{.offender = offender,
                                                    .victim = victim,
                                                    .victimFacing = facing,
                                                    .offenderFacing = facing + challenge.angle,
                                                    .tackleKind = challenge.tackle});
}

void Stage::step()
{
    // Held players are released before they are placed again, or they could not walk to their
    // places for the restart. The comparison relies on the order of PlayState.
    if (match().state.playState > PlayState::open || match().state.playState == PlayState::stoppage)
        m_held.clear();
    for (const auto& [player, place] : m_held)
        ACTOR_of(*player).setPosition(place);
    // Only the scene plays the ball: nobody deflects, receives or tackles it.
    BODY_setNoStrikeFrames(2);
    m_match->step();
    for (MatchPlayer& player : match().players)
    {
        AI_abortReception(player);
        player.tackle.lastLungeFrame = match().state.clock.frame;
    }
}

void Stage::play(int frames)
{
    for (int frame = 0; frame < frames; frame++)
        step();
}

void Stage::playUntil(const char* what, const std::function<bool()>& done, int limit)
{
    // Once a failure is recorded, later waits play no more frames. The condition is tested again
    // below, so it may come true in the last frame.
    for (int frame = 0; frame < limit && !done() && m_failures.empty(); frame++)
        step();
    require(done(), what);
}

TakenRestart Stage::playUntilRestart()
{
    // Forgets the previous restart, which would end the wait at once. If the wait runs out, the
    // kind returned is `open`.
    m_restart = {};
    playUntil("a restart", [this] { return m_restart.kind != PlayState::open; });
    return m_restart;
}

void Stage::playUntilFinalScreen()
{
    playUntil(
        "the final screen", [this] { return m_match->isOver(); }, kLongWait);
}

void Stage::require(bool condition, const std::string& what)
{
    if (!condition)
        m_failures.push_back(what);
}

} // namespace Lab
