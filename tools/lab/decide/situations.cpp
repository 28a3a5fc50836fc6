/*
 * Keeps a table of moments with the answer expected in each, and sets them up on the pitch one
 * after another. The constructor comes first: it plays up to a restart and makes both teams equal.
 * After that arrange can be called again and again on the same stage. It places the teams, gives
 * the holder the ball, clears what the last moment left behind and renews what the computer
 * derives from the places. The table is written from the attackers' side and stand turns it, so
 * one entry serves both ends of the pitch.
 */
#include "lab/decide/situations.h"

#include "ai/player/defence/organic.h"
#include "ai/player/move_groups.h"
#include "ai/player/receive/dribbling.h"
#include "ai/player/receive/reception.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/levels.h"
#include "ai/team/space/partition.h"
#include "ai/team/tactics/attack.h"
#include "ai/team/tactics/state.h"
#include "match/ball/possession.h"
#include "match/core/movement.h"
#include "match/core/team_state.h"
#include "match/line_up/sheet.h"

namespace Lab
{

// The table is built at the first call and lives until the program ends, so spans and pointers
// into it stay valid.
std::span<const Situation> situations()
{
    using enum CpuOptionKind;
    using enum DribbleKind;
    // The three numbers of a team are the z of its defence, midfield and attack, followed by the
    // men placed singly. In "open-goal" the defenders' back line is at 2300, nearer to the
    // attacked goal than their midfield at 1500. An empty {} before the kind of dribble means that
    // no receiver is named.
    static const Situation all[] = {
        {"open-goal",
         "the keeper is beaten",
         kRightStriker,
         0,
         {0, 1200, 2200, {{kRightStriker, -200, 2600}}},
         {2300, 1500, 200, {{kKeeper, 700, 2450}}},
         OPTION_SHOT},
        {"one-on-one",
         "alone before the keeper",
         kLeftStriker,
         0,
         {0, 1200, 2000, {{kLeftStriker, 100, 2600}}},
         {2250, 1500, 200, {{kKeeper, 20, 2970}}},
         OPTION_SHOT},
        {"edge-of-box",
         "a yard of room at the edge of the penalty area",
         kLeftStriker,
         0,
         {0, 1300, 2200, {{kLeftStriker, 0, 2350}, {kRightStriker, -520, 2450}}},
         {2560, 1700, 200},
         OPTION_SHOT},
        {"breakaway",
         "through on goal from forty yards",
         kLeftStriker,
         0,
         {-1500, -400, 400, {{kLeftStriker, 200, 1200}}},
         {800, -200, -1200},
         OPTION_DRIBBLE,
         {},
         DRIBBLE_SPRINT},
        {"free-mate",
         "closed down, with one team-mate free and one covered",
         kRightHalf,
         0,
         {-1500,
          -500,
          900,
          {{kRightHalf, 0, -300},
           {kLeftHalf, 650, 300},
           {kRightWinger, -650, 300},
           {kLeftWinger, 1800, -300}}},
         {1000,
          500,
          -1000,
          {{kLeftHalf, 0, -100}, {kLeftWinger, -480, 150}, {kRightHalf, -100, 600}, {kRightWinger, 1700, 0}}},
         OPTION_GROUND_PASS,
         kLeftHalf},
        {"out-of-defence",
         "a stopper is chased and his full back is free",
         kLeftStopper,
         0.1f,
         {-1900,
          -500,
          600,
          {{kLeftStopper, 400, -1900}, {kLeftBack, 1450, -1600}, {kRightStopper, -500, -1750}}},
         {800, -600, -1500, {{kRightStriker, 380, -1480}, {kLeftStriker, -300, -1600}}},
         OPTION_GROUND_PASS,
         kLeftBack},
        {"winger",
         "at the byline, with a man in the box",
         kLeftWinger,
         0,
         {0, 1500, 2000, {{kLeftWinger, 1600, 2750}, {kRightStriker, -100, 2700}}},
         {2750, 1900, 300, {{kRightBack, 1380, 2860}}},
         OPTION_CROSS,
         kRightStriker},
        {"early-winger",
         "at the byline before anybody has come up",
         kRightWinger,
         0,
         {-600, 700, 1300, {{kRightWinger, -1650, 2650}}},
         {2700, 1500, 0, {{kLeftBack, -1400, 2800}}},
         OPTION_DRIBBLE,
         {},
         DRIBBLE_HOLD},
        {"own-area",
         "pressed in his own penalty area",
         kRightStopper,
         0,
         {-2600, -1700, -300, {{kRightStopper, -300, -2750}}},
         {0,
          -1850,
          -2550,
          {{kLeftStriker, -330, -2620}, {kRightStriker, 250, -2620}, {kLeftWinger, -900, -2300}}},
         OPTION_CLEARANCE},
        {"run-behind",
         "a striker is level with a high line",
         kLeftHalf,
         0,
         {-900, 200, 1150, {{kLeftHalf, 200, 600}, {kLeftStriker, 0, 1450}, {kRightStriker, -900, 1300}}},
         {1500, 450, -500, {{kRightStopper, 620, 1500}, {kLeftStopper, -750, 1500}, {kRightHalf, 380, 780}}},
         OPTION_THROUGH_BALL,
         kLeftStriker},
        {"long-ball",
         "every short pass is covered and the strikers wait upfield",
         kRightHalf,
         0,
         {-2000, -1000, 1300, {{kRightHalf, -300, -1000}}},
         {1450, -900, -1750, {{kLeftHalf, -300, -750}, {kRightHalf, 200, -980}, {kLeftWinger, -1100, -980}}},
         OPTION_LOB_PASS},
        {"room-ahead",
         "nobody near, and every team-mate marked",
         kLeftHalf,
         0,
         {-1700, -100, 850, {{kLeftHalf, 200, -500}, {kRightHalf, -900, -100}}},
         {950,
          -150,
          -1500,
          {{kRightHalf, 1150, -200},
           {kLeftHalf, -700, -180},
           {kRightStopper, 380, 700},
           {kLeftStopper, -300, 700}}},
         OPTION_DRIBBLE,
         {},
         DRIBBLE_SPRINT},
        {"turning",
         "facing the touch line, with room ahead and every team-mate marked",
         kLeftHalf,
         0.2f,
         {-1700, -100, 850, {{kLeftHalf, 200, -500}, {kRightHalf, -900, -100}}},
         {950,
          -150,
          -1500,
          {{kRightHalf, 1150, -200},
           {kLeftHalf, -700, -180},
           {kRightStopper, 380, 700},
           {kLeftStopper, -300, 700}}},
         OPTION_DRIBBLE},
        {"take-on",
         "a full back stands square in front of the winger",
         kLeftWinger,
         0,
         {-900, 500, 1500, {{kLeftWinger, 1400, 1500}}},
         {1900, 700, -500, {{kRightBack, 1400, 1650}}},
         OPTION_DRIBBLE,
         {},
         DRIBBLE_KNOCK,
         kRightBack},
        {"keeper",
         "a back pass at the keeper's feet, with a striker closing",
         kKeeper,
         0,
         {-2100, -900, 300, {{kKeeper, 0, -2900}}},
         {500, -800, -2000, {{kLeftStriker, -100, -2600}}},
         OPTION_CLEARANCE},
    };
    return all;
}

const Situation* findSituation(std::string_view name)
{
    // Both calls of situations() give a view of the same table, so the iterators can be compared,
    // and the one found outlives the temporary span. The names must differ, since the first match
    // is returned.
    const auto found = std::ranges::find(situations(), name, &Situation::name);
    return found == situations().end() ? nullptr : &*found;
}

// Gives both teams the same men, so that a decision depends on the places and not on who plays.
static void makeTeamOrdinary(MatchTeam& team)
{
    constexpr int positionCodes[] = {0, 3, 4, 6, 7, 15, 16, 18, 19, 29, 31};
    constexpr int skill = 70, usualForm = 50, noStyle = -1;
    for (const PlayerRef player : team.onPitch())
    {
        // The codes go by slot, which must be from 0 to 10, while the attributes below are found
        // by the player's index on the team sheet.
        player->positionCode = positionCodes[player->slot];
        MatchPlayerAttributes& attributes = TEAMSHEET_store().attributes[team.index][player->sheetIndex];
        attributes.fill(0);
        // Fills the attributes before fatigue with 70 and leaves fatigue and those after it at 0.
        // Morale is set last, so that neither fill can overwrite it.
        std::fill_n(attributes.begin(), int(Attribute::fatigue), skill);
        attributes[std::size_t(Attribute::morale)] = usualForm;
    }
    TEAMSHEET_get(team.index).settings.attack = noStyle;
    CPUAI_loadTeamOptions(team.index);
    // The whole plan is replaced: apart from strength, its fields go back to their defaults.
    match().tactics.plans[team.index] = {.strength = 1};
}

SituationStage::SituationStage(int half, const std::vector<std::string>& settings, bool withBlunders)
    : Stage({.period = half}, settings)
{
    playUntilRestart();
    for (MatchTeam& each : match().teams)
        makeTeamOrdinary(each);
    // With withBlunders the loop ends at once and the table of difficulties stays as it is.
    // Otherwise both percentages become 0 in every row, so the level of the match makes no
    // difference.
    for (int row = 0; row < DIFFICULTY_getRowCount() && !withBlunders; row++)
        for (const auto column :
             {DifficultyColumn::cpuBadDribblePercent, DifficultyColumn::cpuBadPassPercent})
            DIFFICULTY_setValue(row, column, 0);
}

float SituationStage::turnedHeading(float heading) const
{
    // A man who faces 0.5 in a team that attacks towards 0.5 comes to a full turn, which wraps to
    // the same direction as 0.
    return MATCHMATH_wrapTurn(heading + TEAM_attackHeading(team(Side::attackers)));
}

// Place and facing are both turned here, so callers give them as the attackers see them.
void SituationStage::stand(MatchPlayer& player, Vector3 place, float facing) const
{
    AITASK_start(player, Task::openPlay);
    AI_placeStanding(player, turned(place), turnedHeading(facing));
}

void SituationStage::placeTeam(Side side, const TeamPlacing& placing)
{
    // One list serves both teams, as forward mirrors it: the right back stands at -1300 for the
    // attackers and at 1300 for the defenders, who face the other way. The z of the lines is not
    // mirrored, because the table already gives it from the attackers' side.
    constexpr float acrossByRole[] = {0, -1300, -420, 420, 1300, -1450, -450, 450, 1450, -380, 380};
    constexpr float keeperOffLine = 100;
    const float forward = side == Side::attackers ? 1 : -1;
    for (const PlayerRef player : team(side).onPitch())
    {
        const int role = player->slot;
        // Relies on the order of Role, in which the strikers come last and the wingers and halves
        // just before them.
        Vector3 place{acrossByRole[role] * forward, 0,
                      role >= kRightStriker  ? placing.attackZ
                      : role >= kRightWinger ? placing.midfieldZ
                                             : placing.defenceZ};
        // The keeper has slot 0 and would otherwise stand in the defence line. He goes 100 before
        // his own goal line, at negative z for the attackers and positive z for the defenders.
        if (role == kKeeper)
            place.z = (keeperOffLine - match().pitch.halfLength) * forward;
        // Comes after the lines and the keeper, so that a single place overrides both. It is used
        // as written, without mirroring, and the first entry counts if a role is listed twice.
        if (const auto single = std::ranges::find(placing.others, Role(role), &Placing::role);
            single != placing.others.end())
            place = {single->x, 0, single->z};
        stand(*player, place, side == Side::attackers ? 0 : 0.5f);
    }
}

MatchPlayer& SituationStage::arrange(const Situation& situation)
{
    constexpr float ballAhead = 24, jog = 4;
    constexpr int onTheBallFor = 60;
    placeTeam(Side::attackers, situation.attackers);
    placeTeam(Side::defenders, situation.defenders);
    MatchPlayer& holder = attacker(situation.holder);
    const Vector3 position = PLAYER_getPosition(holder);
    // placeTeam made the holder face straight ahead, so he is stood again with his own facing. His
    // position is already one on the pitch, and turned takes it back to the attackers' view that
    // stand expects.
    stand(holder, turned(position), situation.facing);
    // The ball goes in front of him along his new facing, so this has to follow stand.
    BALL_reset(PLANE_offset(position, ballAhead, PLAYER_getFacing(holder)), KeepHolder::no);
    BALL_setPossessor(holder, Touch::plain);
    AI_startDribble(holder, jog, 0, false);

    // The same match is used for one situation after another, so earlier possessors, expectations
    // and decisions are wiped here.
    match().ball.previousPossessor = match().ball.olderPossessor = nullptr;
    match().state.expected = {};
    // Moves the clock 60 frames past the moment he got the ball without playing them, so everybody
    // stays in place.
    match().state.clock.frame += onTheBallFor;
    match().decision = {};
    if (situation.containing)
        AI_organicDefenceCheck(defender(*situation.containing));
    // These work from the places of the men and the ball, so they follow all the moves; run
    // earlier, they would describe the situation before. The snapshot comes last.
    AISPACE_rebuildAll();
    TEAM_updateDeepestDefenders();
    TACTICS_countBeyondBall(*holder.team);
    CPUAI_takeSnapshot(holder);
    return holder;
}

} // namespace Lab
