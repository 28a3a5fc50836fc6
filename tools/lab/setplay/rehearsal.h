// Plays one set play after another in a real match, each from the same state of open play, and records what
// happens.
#pragma once

#include "ai/player/set_piece/library.h"
#include "lab/match/headless_match.h"
#include "lab/view/shown_match.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/flow/flow_state.h"
#include "match/rules/state.h"

namespace Lab
{

struct SetPlayRecord
{
    // At the set-up.
    bool onPitch = true, onside = true;
    float nearestDefender = 1e9f;

    int kickFrame = -1;  // counted from the set-up, like the next
    int touchFrame = -1; // in which the delivery was first touched
    float bootGap = 0;   // between the taker's foot and the ball's centre
    PlayerRef receiver, toucher;
    bool jostled = false;
    bool finished = false; // the receiver or his marker has played the ball
    bool headed = false;   // with his head
    float touchGap = 0;    // from his head or foot to the ball
    bool hitWall = false, keeperTouched = false, goal = false;
    std::optional<Vector3> atGoalLine; // where the delivery crossed it
    bool ended = false;                // nobody is in a set-piece task any more
};

struct SetPlayFrame
{
    std::array<Animation::WorldBones, MatchActors::kPlayers> bodies;
    Vector3 ball;
};

class Rehearsal
{
public:
    explicit Rehearsal(const std::vector<std::string>& settings = {});
    // In a match that has been started already.
    explicit Rehearsal(std::unique_ptr<ShownMatch> match);

    struct Start
    {
        SetPlayEntry play;
        int quarter = 0; // bit 0: the ball is at -x; bit 1: at -z
        int men = 11;    // of each side
        std::uint32_t seed = 1;
        bool humanAttack = false, humanDefence = false;
        bool penalty = false; // in place of the play
    };
    // Lets the referee set the restart up, with this play.
    void setUp(const Start& start);
    // Plays until the set play is over and the ball's fate is known. `script` runs before each step.
    void play(const std::function<void(int frame)>& script = {});
    void step();

    MatchTeam& attackers() const { return match().teams[m_attackers]; }

    SetPlayRecord record;
    std::vector<SetPlayFrame>* film = nullptr; // gets every frame

private:
    void keepOpenPlay();
    void stepMatch();
    static void onEvent(GameEvent event, const EventPayload& payload);
    void restoreOpenPlay(int men);
    void inspectSetUp();
    void observe();

    std::unique_ptr<HeadlessMatch> m_match; // one of the two
    std::unique_ptr<ShownMatch> m_shownMatch;
    int m_attackers = 0, m_frame = 0;

    MatchState m_state;
    RefereeState m_referee;
    std::array<MatchTeam, 2> m_teams;
    std::array<MatchPlayer, MatchActors::kPlayers> m_players;
    MatchStatistics m_statistics;
    FlowState m_flow;
};

} // namespace Lab
