// Follows the course of play from the match's events, for the commentary, the crowd and the flow: the phase
// of play, who held and kicked the ball, and how much a goal or a foul matters.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"
#include "system/vector.h"

#include <array>

// What the present passage of play began with. The commentary sets those that no event names.
enum class PlayPhase : std::uint8_t
{
    openPlay = 0,
    header = 1,
    corner = 2,
    freeKick = 3,
    penalty = 4,
    throwIn = 5,
    longRun = 6,      // with the ball
    cleared = 7,      // out of the defence
    shortRestart = 8, // a goal kick or a short free kick
    keeperDistribution = 9,
    crossPlayed = 10, // from the wing into the middle
    crossReceived = 11
};

// What last happened to the ball since it was kicked or changed hands.
enum class BallIncident : std::uint8_t
{
    none,
    hitPost,
    hitBar,
    hitKeeper,
    blocked // by a player in his own defensive third
};

// Who stood in the wall when the last free kick was taken, until somebody stops the ball or kicks it again.
struct Involvement
{
    bool active = false;
    int count = 0;
    std::array<std::array<bool, 22>, 2> players{}; // by team and place in the team sheet

    void addTo(StateHash& hash) const { hash.add(active, count, players); }
};

struct TrackerState
{
    PlayPhase phase = PlayPhase::openPlay, previousPhase = PlayPhase::openPlay;
    PlayerRef lastKicker;
    int kickSubKind = 0;
    PlayerRef holder, previousHolder, lastHolder;
    BallIncident ballIncident = BallIncident::none;
    int looseGroundFrames = 0; // in which nobody has held the ball and it has stayed on the ground
    int holdFrames = 0;        // in which holdPlayer has held the ball
    PlayerRef holdPlayer;
    int receptionCount = 0, receptionValue = 0; // since the ball changed sides
    bool setPiece = false;                      // the last kick was a set piece's
    Involvement involvement;

    void addTo(StateHash& hash) const
    {
        hash.add(phase, previousPhase, lastKicker, kickSubKind, holder, previousHolder, lastHolder,
                 ballIncident, looseGroundFrames, holdFrames, holdPlayer, receptionCount, receptionValue,
                 setPiece, involvement);
    }
};

// At match entry. Also loads the crowd's excitement table.
void MATCHTRACK_registerEvents();
// At match start. Also clears the players' points and the crowd's excitement.
void MATCHTRACK_reset();
void MATCHTRACK_update(); // once a step

void MATCHTRACK_setPhase(PlayPhase phase);
void MATCHTRACK_setBallEventState(BallIncident incident);
void MATCHTRACK_setSetPieceFlag();
void MATCHTRACK_clearInvolvement();

int MATCHTRACK_getReceptionCount();
bool MATCHTRACK_isPlayerInvolved(const MatchPlayer& player);
// Tells whether a kick from `crossPoint` to `target` is a cross from the wing into the middle of the box.
bool MATCHTRACK_isCrossIntoBox(PlayerRef crosser, Vector3 crossPoint, PlayerRef target);
bool MATCHTRACK_isExtraTimePeriod();
bool MATCHTRACK_isLateSecondHalf();
// Returns the team that leads the match, the shoot-out or the tie over two legs, or kNeitherTeam.
int MATCHTRACK_getWinner();

enum class GoalImportance
{
    small = 1,
    normal = 2,
    big = 3
};
// Returns how much the last goal matters, or how much `addedGoals` further goals of the team would.
GoalImportance MATCHTRACK_getSituationClass(int team, int addedGoals);

enum class FoulClass
{
    plain,
    booking,
    serious // a penalty without a card, a sending-off or an injury
};
FoulClass MATCHTRACK_getFoulCardClass();
// Tells whether the match's last scorer is a star player who has just scored for the first time.
bool MATCHTRACK_isStarsFirstGoal();
