/*
 * Copies the live state of the ball, the clock and both teams into the PositioningSnapshot held in
 * the match's tactics state, beside numbers read from the settings. TACTICS_loadPositioningTuning
 * replaces that whole object, while TACTICS_snapshotPlayers updates it in place, so the load comes
 * first or the tuning stays at zero. Both go through snapshotPlay, which fills in the ball and its
 * owner and passes each team on to be copied player by player. Some fields are worked out from
 * their own value at the last refresh, so how often the refresh is called affects the result.
 */
#include "ai/team/tactics/snapshot.h"

#include "ai/team/tactics/state.h"
#include "ai/team/tactics/view.h"
#include "match/ball/possession.h"
#include "system/settings.h"

// The two marking shares are stored as whole percentages. They become floats before the division,
// so that 50 gives 0.5 and not an integer 0.
static PositioningTuning readPositioningTuning()
{
    // Each group is filled by position, so these reads must keep the order of the fields in
    // MoveThresholds: face, the three paces, then the three stopping distances.
    return {.marking = {VAR_getint("IDC_POS_MOVE_MARKING_FACE"), VAR_getint("IDC_POS_MOVE_MARKING_SLOW_JOG"),
                        VAR_getint("IDC_POS_MOVE_MARKING_JOG"), VAR_getint("IDC_POS_MOVE_MARKING_SPRINT"),
                        VAR_getint("IDC_POS_MOVE_MARKING_STOP_SLOW_JOG"),
                        VAR_getint("IDC_POS_MOVE_MARKING_STOP_JOG"),
                        VAR_getint("IDC_POS_MOVE_MARKING_STOP_SPRINT")},
            .attack = {VAR_getint("IDC_POS_MOVE_ATTACK_FACE"), VAR_getint("IDC_POS_MOVE_ATTACK_SLOW_JOG"),
                       VAR_getint("IDC_POS_MOVE_ATTACK_JOG"), VAR_getint("IDC_POS_MOVE_ATTACK_SPRINT"),
                       VAR_getint("IDC_POS_MOVE_ATTACK_STOP_SLOW_JOG"),
                       VAR_getint("IDC_POS_MOVE_ATTACK_STOP_JOG"),
                       VAR_getint("IDC_POS_MOVE_ATTACK_STOP_SPRINT")},
            .regular = {VAR_getint("IDC_POS_MOVE_REGULAR_FACE"), VAR_getint("IDC_POS_MOVE_REGULAR_SLOW_JOG"),
                        VAR_getint("IDC_POS_MOVE_REGULAR_JOG"), VAR_getint("IDC_POS_MOVE_REGULAR_SPRINT"),
                        VAR_getint("IDC_POS_MOVE_REGULAR_STOP_SLOW_JOG"),
                        VAR_getint("IDC_POS_MOVE_REGULAR_STOP_JOG"),
                        VAR_getint("IDC_POS_MOVE_REGULAR_STOP_SPRINT")},
            .repulsion = VAR_getint("IDC_POS_FINE_REPULSION"),
            .attackRepulsion = VAR_getint("IDC_POS_FINE_REPULSION_ATTACK"),
            .leastAcceleration = VAR_getint("IDC_POS_FINE_MIN_ACCEL"),
            .feintFrames = VAR_getint("IDC_POS_FINE_DEAK_FRAMES"),
            .timeToClose = VAR_getint("IDC_POS_FINE_TIME_TO_CLOSE"),
            .sniper = VAR_getint("IDC_POS_FINE_SNIPER"),
            .carrierBonus = VAR_getint("IDC_POS_FINE_CARRIER_BONUS"),
            .notUsedPenalty = VAR_getint("IDC_POS_FINE_NOT_USED_PENALTY"),
            .predictionLength = VAR_getint("IDC_POS_FINE_PREDICTER_LENGTH"),
            .alwaysFaceBall = VAR_getint("IDC_POS_FINE_ALWAY_FACE_BALL"),
            .ignoreBehind = VAR_getint("IDC_POS_FINE_BEHIND_IGNORE"),
            .markingDestination = float(VAR_getint("IDC_POSITION_MARKING_DESTINATION")) / 100,
            .markingFormation = float(VAR_getint("IDC_POSITION_MARKING_FORMATION")) / 100,
            .attackers = VAR_getint("IDC_POSITION_NUM_ATTACKERS")};
}

// Folds the difficulty values into one number that stands for them in the state hash and in the
// comparison in TACTICS_snapshotPlayers. A value added to either struct has to be added here to be
// noticed. The defaults give 152 for the defence and 39 for the marking, 191 in all.
int TeamSnapshot::difficultySum() const
{
    return defence.tackleDistance + defence.closeDownRateOwnThird + defence.closeDownRateTheirThird +
           defence.closeDownPerSecondOwnThird + defence.closeDownPerSecondTheirThird +
           defence.badMarkBallPercent + defence.badMarkPlayerPercent + markDistances.half +
           markDistances.third + markDistances.eighteenYards + markDistances.goal;
}

// The entry is input as well as output: the place without the ball and the cycle come from the
// previous refresh.
static void snapshotPlayer(PlayerSnapshot& snapshot, const MatchPlayer& player)
{
    // A cycle of 49 goes to (49 + 1) % 50 = 0. An entry that was empty starts from 0 and so shows
    // 1 after its first refresh.
    constexpr int cycleLength = 50;
    const bool ownsBall = TACTICS_ballOwner() == player;
    const Vector3 position = PLAYER_getPosition(player);
    // The new record is built completely before it is assigned, so the reads of `snapshot` inside
    // the braces still see the old values.
    snapshot = {.player = player,
                .position = position,
                .positionWithoutBall = ownsBall ? snapshot.positionWithoutBall : position,
                .speed = PLAYER_getSpeed(player),
                .facing = PLAYER_getFacing(player),
                .controlled = bool(player.controller),
                .keeper = player.isKeeper(),
                .inOpenPlayTask = player.task == Task::openPlay,
                .ownsBall = ownsBall,
                .cycle = (snapshot.cycle + 1) % cycleLength};
}

static void snapshotTeam(TeamSnapshot& snapshot, const MatchTeam& team)
{
    snapshot.hasHuman = team.humanControllers > 0;
    // Entries are addressed by the player's slot and not by loop order, so a player meets his own
    // earlier record again.
    for (const PlayerRef player : team.onPitch())
        snapshotPlayer(snapshot.players[player->slot], *player);
    // Clears the entries from playerCount up, so that nobody who has left the team lingers there.
    // It must follow the loop, and it relies on the slots of the players on the pitch being below
    // playerCount.
    std::fill(snapshot.players.begin() + team.playerCount, snapshot.players.end(), PlayerSnapshot{});
}

static void snapshotPlay(PositioningSnapshot& snapshot)
{
    constexpr float secondsPerFrame = 0.02f;
    const MatchClock& clock = match().state.clock;
    const PlayerRef owner = snapshot.owner = TACTICS_ballOwner();
    snapshot.previousPossessor = match().ball.previousPossessor;
    snapshot.ball = match().ball.position;
    // A matchTime of 61 with 25 frames towards the next second gives 61 + 0.02 * 25 = 61.5.
    snapshot.time = float(clock.matchTime) + secondsPerFrame * float(clock.framesTowardSecond);
    // While nobody owns the ball, the team that the tactics regard as attacking is used.
    snapshot.attackingTeam = owner ? owner->team->index : match().tactics.attackingTeam;
    // With two teams, 1 - index is the opponent, and the end that he defends is the one under
    // attack.
    snapshot.attackedEnd = match().teams[1 - snapshot.attackingTeam].defendedEnd;
    // The test for an owner comes first because the rest dereferences him.
    snapshot.ownerInPlay = owner && !(owner->isKeeper() && BALL_isInKeepersHands());
    // Without an owner in play the team and the count are left alone, so a loose ball between two
    // team-mates does not restart the count.
    if (snapshot.ownerInPlay)
    {
        // The exchange stores the new team and returns the old one, so one expression both updates
        // and compares. The initial kNeitherTeam matches no team, so owners from teams 0, 0, 1
        // give counts of 0, 1, 0.
        const bool sameTeam = std::exchange(snapshot.owningTeam, owner->team->index) == owner->team->index;
        snapshot.sameTeamRefreshes = sameTeam ? snapshot.sameTeamRefreshes + 1 : 0;
    }
    for (const MatchTeam& team : match().teams)
        snapshotTeam(snapshot.teams[team.index], team);
}

void TACTICS_loadPositioningTuning()
{
    // Assigning a fresh object resets the counters, the owning team and the player entries. The
    // difficulty values also return to their defaults and stay there until TACTICS_snapshotPlayers
    // reads them.
    PositioningSnapshot& snapshot = match().tactics.snapshot = {.tuning = readPositioningTuning()};
    snapshotPlay(snapshot);
}

void TACTICS_snapshotPlayers()
{
    PositioningSnapshot& snapshot = match().tactics.snapshot;
    snapshotPlay(snapshot);
    // Both directions of a pairing are cleared for all players together, so no marker is left
    // pointing at a man who no longer points back.
    for (MatchPlayer& player : match().players)
        player.marker = player.markingTarget = nullptr;
    const auto sum = [&] { return snapshot.teams[0].difficultySum() + snapshot.teams[1].difficultySum(); };
    // Must be taken before the loop overwrites the values. On the first refresh after loading it
    // is the sum of the defaults, 2 * 191 = 382.
    const int before = sum();
    for (const int team : {0, 1})
    {
        snapshot.teams[team].defence = DIFFICULTY_defenceValues(team);
        snapshot.teams[team].markDistances = DIFFICULTY_markDistances(team);
    }
    snapshot.difficultyChanged = sum() != before;
}
