#include "audio/commentary/woodwork.h"

#include "audio/commentary/missed_chance.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary/tallies.h"
#include "match/ball/predict.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/rules/state.h"

namespace
{

// The phrases for the post or the bar, depending on whether the ball goes out afterwards or stays in play.
struct FramePhrases
{
    PhraseName out, inPlay;
    PhraseName shootoutOut, shootoutInPlay;
    PhraseName penaltyOut, penaltyInPlay;
};

} // namespace

// Returns the player whose kick hit the frame; none if he hit that of his own goal.
static PlayerRef findShooter()
{
    const BallState& ball = match().ball;
    PlayerRef& lastKicker = commentary().kicks.lastKicker;
    if (!lastKicker)
        lastKicker = ball.lastKicker;
    const bool isOwnGoal = lastKicker && lastKicker->team->defendedEnd == int(ball.position.z > 0);
    return isOwnGoal ? PlayerRef() : lastKicker;
}

// Returns whether the ball goes out before anybody can reach it.
static bool goesStraightOut()
{
    constexpr int kFrames = 75;
    const BallState& ball = match().ball;
    return BALL_isFirstPathMarkValid() && ball.path.marks[PathMark::leftPitch] - ball.pathBase <= kFrames;
}

static void sayFrameHit(FrameMark& mark, const FramePhrases& phrases)
{
    constexpr int kJustNow = 51, kLately = 350;
    CommentaryState& state = commentary();
    PossessionMemory& possession = state.possession;
    state.chances.missStreak = 0;
    const PlayState play = match().state.playState;
    if ((play != PlayState::open && play != PlayState::shootoutKickInPlay) || match().ball.possessor)
        return;
    const bool justNow = possession.lastAttempt.isWithin(kJustNow) || possession.barHit.isWithin(kJustNow) ||
                         possession.postHit.isWithin(kJustNow);
    const bool lately = possession.barHit.isWithin(kLately) || possession.postHit.isWithin(kLately);
    mark.set();
    const bool goesIn = BALL_isSecondPathMarkValid(), goesOut = goesStraightOut();
    if (goesIn || justNow)
        return;
    COMMENTARY_clearSlots();
    if (COMMENTARY_isShootout())
    {
        if (match().shootout.decided && state.story.decider == Decider::none)
            state.story.decider = Decider::miss;
        if (match().shootout.decided)
            return;
        COMMENTARY_addCandidate(1, goesOut ? phrases.shootoutOut : phrases.shootoutInPlay);
        COMMENTARY_addCandidate(2, goesOut ? PhraseName("penaltyRemark.frameAndOut")
                                           : PhraseName("penaltyRemark.frame"));
        COMMENTARY_flush();
        return;
    }
    const PlayerRef shooter = findShooter();
    if (!shooter || match().tracker.phase == PlayPhase::throwIn)
        return;
    MATCHTRACK_addPoints(*shooter, {.attack = 2});
    COMMENTARY_countPlayerB(*shooter);
    if (match().tracker.phase == PlayPhase::penalty)
        COMMENTARY_addCandidate(1, goesOut ? phrases.penaltyOut : phrases.penaltyInPlay);
    else if (lately)
        COMMENTARY_addCandidate(1, goesOut ? PhraseName("miss.frameAgainAndOut")
                                           : PhraseName("miss.frameAgain"));
    else
        COMMENTARY_addCandidate(1, goesOut ? phrases.out : phrases.inPlay);
    if (goesOut && match().tracker.phase != PlayPhase::penalty)
    {
        COMMENTARY_offerAttack(*shooter, MissClass::near);
        COMMENTARY_offerMissConsequences(*shooter, MissClass::near);
    }
    COMMENTARY_flush();
    COMMENTARY_clearAttack();
    state.kicks.previousKicker = std::exchange(state.kicks.lastKicker, nullptr);
}

void COMMENTARY_onBarHit()
{
    static constexpr FramePhrases kBar = {"miss.barAndOut",      "miss.bar",          "penalty.barAndOut",
                                          "penalty.shootoutBar", "penalty.barAndOut", "penalty.bar"};
    sayFrameHit(commentary().possession.barHit, kBar);
}

void COMMENTARY_onPostHit()
{
    static constexpr FramePhrases kPost = {"miss.postAndOut",      "miss.post",          "penalty.postAndOut",
                                           "penalty.shootoutPost", "penalty.postAndOut", "penalty.post"};
    sayFrameHit(commentary().possession.postHit, kPost);
}
