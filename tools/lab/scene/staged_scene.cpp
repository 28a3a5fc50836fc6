/*
 * Puts the match into the situation that a cut-scene is about, then starts its script.
 * stageScene() picks two people, writes them into the match's state, foul and flow, and only then
 * queues the script. stagedMoment() hands out the pair that was picked last, so a caller can
 * compare who appears with who should.
 */
#include "lab/scene/staged_scene.h"

#include "match/core/actors.h"
#include "match/core/hooks.h"
#include "match/flow/cut_scene_choice.h"
#include "match/flow/flow_state.h"
#include "match/rules/state.h"

namespace Lab
{

static StagedMoment s_staged;

StagedMoment stagedMoment()
{
    return s_staged;
}

bool stageScene(std::string_view name, int side, int end)
{
    const CutSceneEntry* const script = NIS_findCutSceneByName(name);
    if (!script)
        return false;
    const float towards = end ? 1 : -1;
    MatchState& state = match().state;
    const auto& team = match().teams[side];
    // A side of 11 gives index 8 and a side of 7 gives index 6, so the side needs at least one
    // player.
    const PlayerRef subject = team.players[std::min(team.playerCount, 9) - 1];
    const PlayerRef opponent = team.opponent->players[3];
    // Kept before anything can fail in the queue, so the pair is known even when false is returned
    // there.
    s_staged = {subject, opponent};
    const Vector3 spot{side ? 700.0f : -900.0f, 0, towards * 1700};
    ACTOR_of(*subject).setPosition(spot);
    state.playState = PlayState::foulCalled; // nobody runs for the ball
    state.scorer = state.previousShootoutKicker = state.shootoutKicker = subject;
    state.ownGoalPlayer = nullptr;
    state.restartTeam = side;
    state.marker.taker = subject;
    match().foul = {.card = script->name.find("red") == script->name.npos ? Card::yellow : Card::red,
                    .position = spot,
                    .offender = subject,
                    .victim = opponent,
                    .injured = opponent};
    match().flow.substituted = subject;
    match().ball.outPoint = {side ? match().pitch.halfWidth : -match().pitch.halfWidth, 0,
                             towards * match().pitch.halfLength};
    match().ball.restartSpot = spot;
    match().flow.channels = {}; // what was queued before would move the people
    if (!MATCH_hooks.cutScenes.queue(*script))
        return false;
    NIS_update();
    MATCH_hooks.cutScenes.start(false);
    return true;
}

} // namespace Lab
