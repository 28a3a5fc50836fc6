#include "match/statistics/statistics.h"

#include "match/ball/kick.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/core/setup.h"
#include "match/line_up/sheet.h"

static TeamStatistics& teamOf(const MatchPlayer& player)
{
    return match().statistics.teams[player.team->index];
}

PlayerStatistics& STATS_of(const MatchPlayer& player)
{
    return teamOf(player).players[player.sheetIndex];
}

static void countFor(const MatchPlayer& player, int PlayCounts::*what)
{
    ++(teamOf(player).*what);
    ++(STATS_of(player).*what);
}

static int secondsWithAddedTime()
{
    const MatchTime time = STATS_getMatchClock();
    return time.seconds + time.added;
}

static bool isShootout()
{
    return match().state.clock.kind == PeriodKind::shootout;
}

void STATS_reset()
{
    match().statistics = {};
    if (MATCH_setup.everybodyFresh)
        return;
    for (std::size_t team = 0; team < 2; team++)
        for (std::size_t i = 0; i < TeamSheet::kPlayers; i++)
            match().statistics.teams[team].players[i].fitness =
                float(TEAMSHEET_store().attributes[team][i][std::size_t(Attribute::freshness)]) * 0.01f;
}

void STATS_markPeriodStart()
{
    match().statistics.periodStartSeconds = STATS_getMatchClock().seconds;
    match().statistics.periodsStarted = match().state.clock.period + 1;
}

MatchTime STATS_getMatchClock()
{
    const MatchState& state = match().state;
    const MatchClock& clock = state.clock;
    int base = 0;
    for (int i = 0; i < clock.period; i++)
        base += 60 * state.periods[i].minutes;
    const int minutes = state.periods[clock.period].minutes;
    // The clock stands still in a shoot-out, which may come in place of extra time.
    if (clock.periodLength == 0 || clock.kind == PeriodKind::shootout)
        return {base, 0};
    const int played = minutes * (clock.periodTime * 60 + clock.framesTowardSecond) / clock.periodLength;
    return {base + std::min(played, 60 * minutes), std::max(played - 60 * minutes, 0)};
}

Vector3 STATS_toFirstHalf(Vector3 position)
{
    return match().state.clock.period % 2 ? Vector3{-position.x, position.y, -position.z} : position;
}

void STATS_countPossessionFrame(PlayerRef player, int team, int frames, float z)
{
    if (match().state.playState != PlayState::open)
        return;
    match().statistics.ballInThird[std::size_t(FIELD_getThird(0, z))] += frames;
    if (team == kNeitherTeam)
        return;
    // The last one is the team's own.
    const std::size_t third = 2 - std::size_t(FIELD_getThird(match().teams[team].defendedEnd, z));
    match().statistics.teams[team].possessionFrames[third] += frames;
    if (player)
        STATS_of(*player).possessionFrames[third] += frames;
}

void STATS_recordShotAt(const MatchPlayer& player, Vector3 position, bool onTarget)
{
    if (match().state.playState == PlayState::shootoutKick)
        return;
    countFor(player, &PlayCounts::shots);
    if (onTarget)
        countFor(player, &PlayCounts::shotsOnTarget);
    match().statistics.shots.add({player.team->index, onTarget ? ShotKind::onTarget : ShotKind::offTarget,
                                  player.id, secondsWithAddedTime(), STATS_toFirstHalf(position)});
}

void STATS_recordShot(const MatchPlayer& player, bool onTarget)
{
    STATS_recordShotAt(player, PLAYER_getPosition(player), onTarget);
}

void STATS_recordPassEvent(const MatchPlayer& player)
{
    countFor(player, &PlayCounts::passEvents);
    match().statistics.shots.add({player.team->index, ShotKind::pass, player.id, secondsWithAddedTime(),
                                  STATS_toFirstHalf(PLAYER_getPosition(player))});
}

void STATS_countBallReceived(const MatchPlayer& player)
{
    countFor(player, &PlayCounts::ballsReceived);
}

void STATS_countCompletedPass(const MatchPlayer& passer, const MatchPlayer& receiver)
{
    countFor(passer, &PlayCounts::passesAttempted);
    countFor(passer, &PlayCounts::passesCompleted);
    match().statistics.passer = passer;
    match().statistics.passReceiver = receiver;
}

void STATS_countFailedPass(const MatchPlayer& passer)
{
    countFor(passer, &PlayCounts::passesAttempted);
    STATS_clearPassMemory();
}

void STATS_clearPassMemory()
{
    match().statistics.passer = match().statistics.passReceiver = nullptr;
}

// A touch at the very spot of the last one is that touch.
void STATS_recordBallTouch(const MatchPlayer& player, std::uint32_t kickFlags)
{
    auto& touches = match().statistics.touches;
    const Vector3 position = PLAYER_getPosition(player);
    if (const TouchEntry* last = touches.newest();
        !last || last->position.x != position.x || last->position.z != position.z)
        touches.add({player, kickFlags, position});
}

void STATS_recordTackle(const MatchPlayer& player, bool won)
{
    countFor(player, &PlayCounts::tackles);
    match().statistics.tackles.add({player.team->index, won ? TackleKind::won : TackleKind::lost,
                                    player.sheetIndex, 0, secondsWithAddedTime(),
                                    STATS_toFirstHalf(PLAYER_getPosition(player))});
}

void STATS_countPlayerTackle(const MatchPlayer& player)
{
    STATS_of(player).countedTackles++;
}

void STATS_recordFoul(const MatchPlayer& offender, const MatchPlayer& victim, int kind, Vector3 position)
{
    teamOf(offender).fouls++;
    STATS_of(offender).foulsCommitted++;
    STATS_of(victim).foulsSuffered++;
    match().statistics.tackles.add({offender.team->index, TackleKind::foul, offender.sheetIndex, kind,
                                    secondsWithAddedTime(), STATS_toFirstHalf(position)});
}

void STATS_countOffside(const MatchPlayer& player)
{
    countFor(player, &PlayCounts::offsides);
}

void STATS_recordInjury(const MatchPlayer& player, int value)
{
    match().statistics.injuries.add({player.team->index, player.slot, value, secondsWithAddedTime()});
}

void STATS_recordSubstitution(bool flag, int outId, int inId)
{
    match().statistics.substitutions.add({STATS_getMatchClock().seconds, flag, outId, inId});
}

void STATS_recordBooking(const MatchPlayer& player, bool red, bool secondYellow)
{
    teamOf(player).bookings++;
    match().statistics.bookings.add({player.team->index, red, secondYellow, player.id,
                                     STATS_getMatchClock().seconds,
                                     STATS_toFirstHalf(PLAYER_getPosition(player))});
}

void STATS_setCard(const MatchPlayer& player, Card card)
{
    std::uint8_t& cards = STATS_of(player).cards;
    if (card == Card::yellow && !(cards & kCardBooked))
    {
        cards = std::uint8_t((cards | kCardBooked) & ~kCardSecondBooking);
        return;
    }
    if (card == Card::yellow)
        cards &= std::uint8_t(~kCardBooked);
    cards |= kCardSentOff;
    match().statistics.cardToShow = true;
}

bool STATS_hasCard(const MatchPlayer& player)
{
    return STATS_of(player).cards & (kCardBooked | kCardSecondBooking);
}

bool STATS_isSentOff(const MatchPlayer& player)
{
    return STATS_of(player).cards & kCardSentOff;
}

void STATS_markCardShown()
{
    MatchStatistics& statistics = match().statistics;
    statistics.cardToShow = false;
    const BookingEntry* booking = statistics.bookings.newest();
    for (const MatchPlayer& player : match().players)
        if (booking && player.team && player.team->index == booking->team && player.id == booking->playerId)
        {
            STATS_of(player).cards |= kCardShown;
            STATS_of(player).cardFrame = match().state.clock.frame;
        }
}

void STATS_countGoal(const MatchPlayer& scorer)
{
    countFor(scorer, &PlayCounts::goals);
}

// Returns the newest touch by the player, or null if it isn't among the last few. Somebody else may have
// deflected the ball since.
static const TouchEntry* findLastTouch(const MatchPlayer& player)
{
    const auto& touches = match().statistics.touches;
    for (int i = touches.count - 1; i >= 0; i--)
        if (touches.entries[i].player == player)
            return &touches.entries[i];
    return nullptr;
}

// Counts a ball that was saved or went in as a shot on target. A kick with kKickShot was counted when it was
// struck, but perhaps as going wide: the ball may have been deflected since, and keepers also reach balls
// that would have passed just beside the post.
static void countAsOnTarget(const MatchPlayer& shooter, std::uint32_t kickFlags, Vector3 place)
{
    if (!(kickFlags & kKickShot))
        return STATS_recordShotAt(shooter, place, true);
    auto& log = match().statistics.shots;
    const auto newestFirst = std::span(log.entries).first(std::size_t(log.count)) | std::views::reverse;
    const auto shot =
        std::ranges::find_if(newestFirst, [&](const ShotEntry& entry)
                             { return entry.playerId == shooter.id && entry.kind != ShotKind::pass; });
    if (shot == newestFirst.end() || shot->kind == ShotKind::onTarget)
        return;
    shot->kind = ShotKind::onTarget;
    countFor(shooter, &PlayCounts::shotsOnTarget);
}

void STATS_countSave(const MatchPlayer& keeper, const MatchPlayer& sender, std::uint32_t kickFlags)
{
    if (isShootout())
        return;
    countFor(keeper, &PlayCounts::saves);
    countAsOnTarget(sender, kickFlags, PLAYER_getPosition(sender));
}

static void creditGoal(const MatchPlayer& scorer, PlayerRef ownGoalPlayer)
{
    const MatchStatistics& statistics = match().statistics;
    if (ownGoalPlayer)
        STATS_of(*ownGoalPlayer).ownGoals++;
    if (ownGoalPlayer != scorer)
        STATS_of(scorer).goals++;
    if (!ownGoalPlayer && statistics.passReceiver == scorer && statistics.passer &&
        statistics.passer != scorer)
        STATS_of(*statistics.passer).assists++;
}

void STATS_recordGoal(int team, const MatchPlayer& scorer, bool ownGoal, bool penalty)
{
    const MatchState& state = match().state;
    MatchStatistics& statistics = match().statistics;
    const PlayerRef ownGoalPlayer = ownGoal ? state.ownGoalPlayer : PlayerRef();
    const bool shootout = isShootout();
    if (!shootout && state.gameMode != GameMode::penaltyPractice)
        statistics.teams[team].goals++;
    const TouchEntry* touch = findLastTouch(scorer);
    const Vector3 place = touch ? touch->position : PLAYER_getPosition(scorer);
    if (!ownGoal && !shootout)
        countAsOnTarget(scorer, touch ? touch->kickFlags : 0, place);
    statistics.goals.add({.team = team,
                          .ownGoal = ownGoal,
                          .penalty = penalty,
                          .shootout = shootout,
                          .scorerId = ownGoalPlayer ? ownGoalPlayer->id : scorer.id,
                          .seconds = STATS_getMatchClock().seconds,
                          .score = {statistics.teams[0].goals, statistics.teams[1].goals},
                          .position = STATS_toFirstHalf(place)});
    if (const PlayerRef keeper = match().teams[1 - team].sheetGoalkeeper;
        keeper && state.matchMode != MatchMode::situation)
        STATS_of(*keeper).goalsConceded++;
    creditGoal(scorer, ownGoalPlayer);
}

void STATS_awardForfeit(int team)
{
    MatchStatistics& statistics = match().statistics;
    statistics.goals = {};
    for (TeamStatistics& side : statistics.teams)
        for (PlayerStatistics& player : side.players)
            player.goals = player.ownGoals = 0;
    statistics.teams[team].goals = 0;
    statistics.teams[team].abandoned = true;
    statistics.teams[1 - team].goals = 2;
}

int STATS_getPossessionPercent(int team)
{
    const auto frames = [](int side)
    {
        const auto& thirds = match().statistics.teams[side].possessionFrames;
        return std::int64_t(thirds[0]) + thirds[1] + thirds[2];
    };
    const std::int64_t all = frames(0) + frames(1);
    if (all == 0)
        return 0;
    const int away = int(frames(1) * 100 / all);
    return team == 1 ? away : 100 - away;
}

int STATS_getBallInThirdPercent(int third)
{
    const auto& thirds = match().statistics.ballInThird;
    const std::int64_t all = std::int64_t(thirds[0]) + thirds[1] + thirds[2];
    return all ? int(std::int64_t(thirds[third]) * 100 / all) : 0;
}

int STATS_getPassCompletion(int team)
{
    const TeamStatistics& side = match().statistics.teams[team];
    return side.passesAttempted ? side.passesCompleted * 100 / side.passesAttempted : 0;
}

bool STATS_isTeamReduced(int team)
{
    return match().statistics.teams[team].abandoned || match().teams[team].playerCount < 7;
}
