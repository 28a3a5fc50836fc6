// What each popup says.

#include "db/texts.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/online.h"
#include "match/flow/player_points.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "match/rules/result.h"
#include "match/rules/shootout.h"
#include "match/rules/state.h"
#include "pres/popups/popups.h"
#include "shell/requests/reply.h"
#include "system/settings.h"

namespace
{

struct PopupContent
{
    std::string title, first, second;
    std::array<std::string, 2> sides{"none", "none"};
};

int minuteOf(int seconds)
{
    constexpr int kMinute = 60;
    return (seconds + kMinute / 2) / kMinute;
}

std::array<std::string, 2> bothTeams()
{
    return {std::to_string(TEAMSHEET_get(0).teamId), std::to_string(TEAMSHEET_get(1).teamId)};
}

std::array<std::string, 2> oneSide(int team, const std::string& sign = "none")
{
    return team == 0 ? std::array<std::string, 2>{"1", sign} : std::array<std::string, 2>{sign, "1"};
}

const std::string& playerName(int team, int playerId)
{
    return TEAMSHEET_findById(team, playerId).displayName;
}

// --- before the match

PopupContent describeCommentators()
{
    constexpr TextId kTitle{8644}, kFirstName{8645}, kSecondName{8646};
    if (VAR_format("OPTIONS/TEXT_LANGUAGE") != "eng")
        return {}; // they speak English only
    return {DB::GetLocalizedText(kTitle), DB::GetLocalizedText(kFirstName),
            DB::GetLocalizedText(kSecondName)};
}

PopupContent describeLastMeeting()
{
    constexpr TextId kTitle{8671};
    return {DB::GetLocalizedText(kTitle), "3 - 1", "July 12, 2002", bothTeams()};
}

// The round of a match that a league or a cup has arranged between two players.
std::optional<TextId> agreedRound()
{
    constexpr TextId kFinal{8636}, kSemiFinal{10281}, kQuarterFinal{10280}, kRoundOf16{6201};
    switch (VAR_getint("OPTIONS/QVSO_GAME_TYPE"))
    {
    case 11:
    case 21:
        return kFinal;
    case 12:
    case 22:
        return kSemiFinal;
    case 13:
    case 23:
        return kQuarterFinal;
    case 14:
    case 24:
        return kRoundOf16;
    default:
        return std::nullopt;
    }
}

PopupContent describeIntroduction()
{
    constexpr TextId kTodaysMatch{8647}, kFriendly{8679};
    const bool friendly = !MATCH_hooks.isPartOfSeason() && !FLOW_isOnline();
    const std::optional<TextId> round = FLOW_isOnline() ? agreedRound() : std::nullopt;
    return {DB::GetLocalizedText(round      ? *round
                                 : friendly ? kFriendly
                                            : kTodaysMatch),
            TEAMSHEET_get(0).name15, TEAMSHEET_get(1).name15, bothTeams()};
}

std::string standingOf(const TeamSheet& sheet)
{
    constexpr TextId kRecord{5037}, kPoints{8678};
    const auto& [won, drawn, lost, points] = sheet.standing;
    return std::to_string(sheet.groupPosition) + ". " + sheet.name15 + " " +
           FEFMT_langInt3(kRecord, won, drawn, lost) + "  " + FEFMT_langInt(kPoints, points);
}

PopupContent describeStandings()
{
    constexpr TextId kTitle{10086};
    return {DB::GetLocalizedText(kTitle), standingOf(TEAMSHEET_get(0)), standingOf(TEAMSHEET_get(1)),
            bothTeams()};
}

TextId cupRoundTitle()
{
    constexpr TextId kGroupStage{10279}, kPlayOffs{6221}, kFirstRound{2016}, kRoundOf16{6201},
        kQuarterFinal{10280}, kSemiFinal{10281}, kFinal{8636}, kTwoLegs{12069};
    enum // the values of OPTIONS/ROUNDTYPE for knock-out rounds
    {
        playOffs = 4, // in a user's tournament: the first round of 32 teams
        lastSixteen = 5,
        quarterFinal = 6,
        semiFinal = 7,
        final = 8
    };
    if (match().state.matchMode == MatchMode::twoLegs)
        return kTwoLegs;
    switch (VAR_getint("OPTIONS/ROUNDTYPE"))
    {
    case playOffs:
        return MATCH_hooks.competition.form() == CompetitionForm::custom ? kFirstRound : kPlayOffs;
    case lastSixteen:
        return kRoundOf16;
    case quarterFinal:
        return kQuarterFinal;
    case semiFinal:
        return kSemiFinal;
    case final:
        return kFinal;
    default:
        return kGroupStage;
    }
}

PopupContent describeCupRound()
{
    constexpr TextId kFirstLeg{2015}, kSecondLeg{2019}, kFirstLegResult{10282};
    const TeamSheet &home = TEAMSHEET_get(0), &away = TEAMSHEET_get(1);
    PopupContent content{DB::GetLocalizedText(cupRoundTitle()), home.name15, away.name15, bothTeams()};
    const int leg = VAR_getint("OPTIONS/LEG");
    if (leg == 0)
    {
        content.first = DB::GetLocalizedText(kFirstLeg);
        content.second.clear();
    }
    else if (leg == 1)
    {
        content.first = DB::GetLocalizedText(kSecondLeg);
        content.second = DB::GetLocalizedText(kFirstLegResult) +
                         FEFMT_formatIntInt(" {0} - {1}", home.firstLegGoals, away.firstLegGoals);
    }
    return content;
}

// --- events of play

std::string twoDigits(int number)
{
    return (number < 10 ? "0" : "") + std::to_string(number);
}

PopupContent describeScore()
{
    constexpr TextId kScore{1190};
    constexpr int kMinute = 60;
    const int seconds = STATS_getMatchClock().seconds;
    const auto& [home, away] = match().statistics.teams;
    return {twoDigits(seconds / kMinute) + ":" + twoDigits(seconds % kMinute),
            FEFMT_langIntInt(kScore, home.goals, away.goals), "", bothTeams()};
}

PopupContent describeGoal()
{
    constexpr TextId kOwnGoal{6416}, kGoldenGoal{6}, kHatTrick{7300}, kGoal{6405}, kMinute{9553},
        kPenalty{5335};
    constexpr int kGoalsOfHatTrick = 3;
    // The state's scorer may be gone by now.
    const GoalEntry* const goal = match().statistics.goals.newest();
    if (!goal)
        return {};
    const int team = goal->ownGoal ? 1 - goal->team : goal->team;
    const std::size_t place = std::size_t(TEAMSHEET_findIndexById(team, goal->scorerId));
    const PeriodKind period = match().state.clock.kind;
    const bool hatTrick = match().statistics.teams[team].players[place].goals == kGoalsOfHatTrick &&
                          period != PeriodKind::shootout;
    const TextId title = goal->ownGoal                      ? kOwnGoal
                         : period == PeriodKind::goldenGoal ? kGoldenGoal
                         : hatTrick                         ? kHatTrick
                                                            : kGoal;
    return {DB::GetLocalizedText(title), playerName(team, goal->scorerId),
            FEFMT_langInt(kMinute, minuteOf(goal->seconds)) +
                (goal->penalty ? " / " + DB::GetLocalizedText(kPenalty) : std::string()),
            oneSide(team)};
}

PopupContent describeCard()
{
    constexpr TextId kMinute{9553}, kYellowCard{8711}, kRedCard{6423};
    const BookingEntry* const booking = match().statistics.bookings.newest();
    if (!booking)
        return {"Card", "can't disply popup"};
    return {DB::GetLocalizedText(booking->red ? kRedCard : kYellowCard),
            playerName(booking->team, booking->playerId), FEFMT_langInt(kMinute, minuteOf(booking->seconds)),
            oneSide(booking->team, booking->red ? "red" : "yellow")};
}

constexpr TextId kStillOnPitch{90000716};

// The computer replaces its injured players while it has substitutes left. People decide for themselves.
bool willBeReplaced(const PopupSubject& subject)
{
    const SwapRecord* const swap = SUBST_findSwap(subject.team, subject.playerId);
    return (swap && swap->outId == subject.playerId) ||
           (match().teams[subject.team].humanControllers == 0 && SUBST_getRemaining(subject.team) > 0);
}

PopupContent describeInjury(const PopupSubject& subject)
{
    constexpr TextId kSubstitution{6397};
    constexpr TextId kTitles[] = {TextId{10293}, TextId{10294}, TextId{10295}, TextId{10296}}; // by severity
    if (!subject.playerId)
        return {"Injury", "There's no injury", " "};
    const int place = TEAMSHEET_findIndexById(subject.team, subject.playerId);
    const int severity = std::clamp(match().statistics.teams[subject.team].players[place].injuryDays, 0, 3);
    return {DB::GetLocalizedText(kTitles[severity]), playerName(subject.team, subject.playerId),
            severity == 0 ? std::string() // he soon recovers
                          : DB::GetLocalizedText(willBeReplaced(subject) ? kSubstitution : kStillOnPitch),
            oneSide(subject.team, "injury")};
}

PopupContent describeSubstitution(const PopupSubject& subject, TextId direction)
{
    constexpr TextId kTitle{6397};
    return {DB::GetLocalizedText(kTitle), playerName(subject.team, subject.playerId),
            DB::GetLocalizedText(direction)};
}

PopupContent describeShootoutKicker()
{
    constexpr TextId kTitle{10299}, kNextToKick{10300};
    const PlayerRef kicker = match().state.shootoutKicker;
    if (!kicker)
        return {"Penaltyshot", "can't disply popup"};
    const int team = kicker->team->index;
    return {DB::GetLocalizedText(kTitle), DB::GetLocalizedText(kNextToKick), TEAMSHEET_get(team).name15,
            oneSide(team)};
}

PopupContent describeKeeper(int team, TextId title)
{
    constexpr TextId kSaves{7312};
    const auto players = TEAMSHEET_get(team).listed();
    const auto keeper = std::ranges::find(players, 0, &TeamSheetPlayer::position);
    return {DB::GetLocalizedText(title), keeper == players.end() ? std::string() : keeper->displayName,
            FEFMT_langInt(kSaves, match().statistics.teams[team].saves), oneSide(team)};
}

// --- figures of both sides

std::string compare(std::string_view format, int home, TextId what, int away)
{
    return FEFMT_formatInt2(format, home, DB::GetLocalizedText(what), away);
}

PopupContent describeFacts(const std::string& first, const std::string& second = {})
{
    constexpr TextId kMatchFacts{8712};
    return {DB::GetLocalizedText(kMatchFacts), first, second, bothTeams()};
}

PopupContent describeShots()
{
    constexpr TextId kShots{1128}, kOnTarget{1127};
    constexpr std::string_view kFormat = "{0}   {1}    {2}";
    const auto& [home, away] = match().statistics.teams;
    return describeFacts(compare(kFormat, home.shots, kShots, away.shots),
                         compare(kFormat, home.shotsOnTarget, kOnTarget, away.shotsOnTarget));
}

PopupContent describeCorners()
{
    constexpr TextId kCorners{6400};
    const auto& [home, away] = match().statistics.teams;
    return describeFacts(compare("{0}    {1}    {2}", home.corners, kCorners, away.corners));
}

PopupContent describePercents(int (*figure)(int team), TextId what)
{
    return describeFacts(compare("{0}%    {1}    {2}%", figure(0), what, figure(1)));
}

// --- the end of a period or of the match

PopupContent describeAbandonment()
{
    constexpr TextId kTitle{8942}, kWinner{7314};
    return {DB::GetLocalizedText(kTitle),
            FEFMT_langString(kWinner, TEAMSHEET_get(RULES_isTeamOut(0) ? 1 : 0).name15)};
}

PopupContent describeBestPlayer()
{
    constexpr TextId kTitle{6420};
    const SheetPlace best = MATCHTRACK_getBestPlayer();
    return {DB::GetLocalizedText(kTitle), TEAMSHEET_get(best.team).players[best.index].displayName, "",
            oneSide(best.team)};
}

PopupContent describeFinalScore()
{
    constexpr TextId kFullTime{6369}, kOverBothLegs{12417}, kPenalties{90000870};
    const bool overBothLegs = RULES_isTieOverTwoLegs();
    // Plain sums: the rules' own score counts some away goals twice.
    const auto goalsOf = [&](std::size_t team)
    { return RULES_getGoalsInPlay()[team] + (overBothLegs ? TEAMSHEET_get(int(team)).firstLegGoals : 0); };
    const auto& kicks = match().shootout.goals;
    if (match().state.matchMode == MatchMode::shootoutOnly)
        return {DB::GetLocalizedText(kFullTime), FEFMT_formatIntInt("{0} - {1}", kicks[0], kicks[1]), "",
                bothTeams()};
    return {DB::GetLocalizedText(overBothLegs ? kOverBothLegs : kFullTime),
            FEFMT_formatIntInt("{0} - {1}", goalsOf(0), goalsOf(1)),
            match().shootout.decided ? FEFMT_langIntInt(kPenalties, kicks[0], kicks[1]) : std::string(),
            bothTeams()};
}

PopupContent describe(Popup popup, const PopupSubject& subject)
{
    constexpr TextId kComingOff{5740}, kComingOn{5742}, kMatchFacts{8712}, kGoalkeeper{6421},
        kPossession{6392}, kPassing{8669}, kHalfTime{6391};
    const MatchState& state = match().state;
    switch (popup)
    {
    case Popup::commentators:
        return describeCommentators();
    case Popup::lastMeeting:
        return describeLastMeeting();
    case Popup::matchIntroduction:
        return describeIntroduction();
    case Popup::standings:
        return describeStandings();
    case Popup::cupRound:
        return describeCupRound();
    case Popup::score:
        return describeScore();
    case Popup::goal:
        return describeGoal();
    case Popup::card:
        return describeCard();
    case Popup::injury:
        return describeInjury(subject);
    case Popup::playerOff:
        // Who has protested plays on until the next stoppage.
        return describeSubstitution(subject, SUBST_findSwap(subject.team, subject.playerId) ? kStillOnPitch
                                                                                            : kComingOff);
    case Popup::playerOn:
        return describeSubstitution(subject, kComingOn);
    case Popup::shootoutKicker:
        return describeShootoutKicker();
    case Popup::saves:
        // Before a corner the keeper of the other side has just saved.
        return describeKeeper(state.restartTeam == (state.playState == PlayState::cornerKick ? 0 : 1),
                              kMatchFacts);
    case Popup::shots:
        return describeShots();
    case Popup::corners:
        return describeCorners();
    case Popup::possession:
        return describePercents(STATS_getPossessionPercent, kPossession);
    case Popup::abandoned:
        return describeAbandonment();
    case Popup::homeKeeper:
        return describeKeeper(0, kGoalkeeper);
    case Popup::awayKeeper:
        return describeKeeper(1, kGoalkeeper);
    case Popup::bestPlayer:
        return describeBestPlayer();
    case Popup::passing:
        return describePercents(STATS_getPassCompletion, kPassing);
    case Popup::halfTime:
        return {DB::GetLocalizedText(kHalfTime)};
    case Popup::finalScore:
        return describeFinalScore();
    }
    return {};
}

} // namespace

std::string POPUP_buildText(Popup popup, const PopupSubject& subject)
{
    const PopupContent content = describe(popup, subject);
    if (content.title.empty())
        return {};
    FeReply reply;
    FEREPLY_addInt(reply, "level", popup <= Popup::standings && MATCH_hooks.isPartOfSeason());
    FEREPLY_addString(reply, "title1", content.title);
    FEREPLY_addString(reply, "text1", content.first);
    FEREPLY_addString(reply, "text2", content.second);
    FEREPLY_addString(reply, "side1", content.sides[0]);
    FEREPLY_addString(reply, "side2", content.sides[1]);
    return reply;
}
