#include "ai/player/move_groups.h"
#include "ai/player/tackle/tackling.h"
#include "hot_path.h"
#include "lab/tackles/ring.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/body/ball_hits.h"

// The ball is within reach but behind him, so every lunge is fitted and none is found.
HOT_PATH("tackles: the search for a lunge", at_most(8, "us"))
{
    const Lab::Ring ring({});
    const MatchPlayer& defender = match().players[3];
    AI_placeStanding(defender, {0, 0, 0}, 0);
    BALL_reset({0, 0, -70}, KeepHolder::no);
    BALL_kickToTarget({0, 0, -40}, 30, nullptr, 0);
    for (auto _ : state)
        benchmark::DoNotOptimize(AI_startConsTackle(defender, true));
}

// The ball lies beside one player, who is posed anew in every pass.
HOT_PATH("tackles: 22 bodies against the ball, one in reach", at_most(5, "us"))
{
    const Lab::Ring ring({});
    const MatchPlayer& near = match().players[3];
    AI_placeStanding(near, {0, 0, 0}, 0);
    match().ball.possessor = nullptr;
    BALL_reset({0, 0, 44}, KeepHolder::no);
    for (auto _ : state)
    {
        ACTOR_of(near).advance(1);
        benchmark::DoNotOptimize(BODY_checkBallContacts());
    }
}
