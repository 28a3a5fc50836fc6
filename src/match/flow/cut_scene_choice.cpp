#include "match/flow/cut_scene_choice.h"

#include "match/core/competition.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/setup.h"
#include "match/flow/flow_state.h"
#include "match/flow/tracker.h"
#include "match/line_up/sheet.h"
#include "match/rules/state.h"
#include "system/random.h"
#include "system/settings.h"
#include "system/text.h"

namespace
{

CompetitionMode competitionMode()
{
    return CompetitionMode(VAR_getint("QUOR_GAME_MODE"));
}

MatchType matchType()
{
    return MatchType(VAR_getint("QUOR_MATCH_TYPE"));
}

int drawBit()
{
    return RAND_next16() & 1;
}

int walkOutKey()
{
    constexpr int kPlain = 0, kCeremonial = 1, kPractice = 3, kChampionshipFinal = 4;
    const CompetitionMode mode = competitionMode();
    if (match().state.isPractice())
        return kPractice;
    if (mode == CompetitionMode::none || mode == CompetitionMode::custom)
        return drawBit() ? kCeremonial : kPlain;
    if (mode == CompetitionMode::quor && matchType() == MatchType::final)
        return kChampionshipFinal;
    return COMPETITION_isFinalTournament(matchType()) ? kCeremonial : kPlain;
}

enum MatchEndKey
{
    kEndHandshakes = 0,
    kEndFirstLegWon = 2,
    kEndFinalLost = 3,
    kEndFirstLegLost = 4,
    kEndWon = 5,
    kEndKnockedOut = 6,
    kEndSemiFinalWon = 7,
    kEndShootoutWonByKicker = 8,
    kEndShootoutWonByKeeper = 9,
    kEndTrophy = 10,
    kEndQualified = 11,
    kEndDrawn = 12
};

MatchEndKey competitionEndKey(int winner, CompetitionMode mode)
{
    const MatchType type = matchType();
    if (mode == CompetitionMode::quor && MATCH_setup.qualifiesByWinning[winner] &&
        (type == MatchType::qualifier || type == MatchType::playOff))
        return kEndQualified;
    if (type == MatchType::final)
        EVENT_post(GameEvent::flowEnded);
    if (type < MatchType::quarterFinal || type > MatchType::final)
        return kEndWon;
    if (!match().teams[winner].humanControllers)
        return type == MatchType::final ? kEndFinalLost : kEndKnockedOut;
    if (type == MatchType::final)
        return kEndTrophy;
    if (match().state.clock.kind == PeriodKind::shootout)
        return match().flow.lastShootoutKickScored ? kEndShootoutWonByKicker : kEndShootoutWonByKeeper;
    return type == MatchType::semiFinal ? kEndSemiFinalWon : kEndWon;
}

// "Won" and "lost" are seen from the side that people play.
MatchEndKey matchEndKey()
{
    constexpr int kFirstLeg = 0;
    const int winner = MATCHTRACK_getWinner();
    const CompetitionMode mode = competitionMode();
    const bool twoLegs = match().state.matchMode == MatchMode::twoLegs;
    const bool firstLeg = VAR_getint("OPTIONS/LEG") == kFirstLeg;
    const bool decidesTournament = matchType() == MatchType::final && !firstLeg;
    if (!twoLegs && mode == CompetitionMode::custom && !decidesTournament)
        return kEndHandshakes;
    if (winner == kNeitherTeam)
        return kEndDrawn;
    if (!twoLegs)
        return mode == CompetitionMode::none ? kEndWon : competitionEndKey(winner, mode);
    const bool peopleWon = match().teams[winner].humanControllers > 0;
    if (firstLeg)
        return peopleWon ? kEndFirstLegWon : kEndFirstLegLost;
    return peopleWon ? kEndWon : kEndKnockedOut;
}

int celebrationKey()
{
    constexpr int kPlain = 0, kStar = 2; // 1 is the wilder celebration
    const PlayerRef scorer = match().state.scorer;
    if (!scorer)
        return kPlain;
    if (MATCHTRACK_isStarsFirstGoal())
        return kStar;
    const auto& teams = match().statistics.teams;
    return teams[0].goals == teams[1].goals || teams[scorer->team->index].goals == 1 ? drawBit() : kPlain;
}

int foulKey()
{
    constexpr int kNoCard = 0, kSentOff = 1, kDisputedCard = 2, kAcceptedCard = 3;
    constexpr int kInjury = 4, kInjuryAndRed = 8; // plus the kind of injury, 0 to 3
    constexpr int kTenseFromSeconds = 46 * 60;
    const FoulRecord& foul = match().foul;
    if (foul.injuredVictim())
        return (foul.card == Card::red ? kInjuryAndRed : kInjury) + STATS_of(*foul.victim).injuryKind;
    if (!foul.card)
        return kNoCard;
    if (foul.card == Card::red) // at once, or by a second yellow card
        return kSentOff;
    const auto& teams = match().statistics.teams;
    const bool tense =
        std::abs(teams[0].goals - teams[1].goals) < 2 && STATS_getMatchClock().seconds >= kTenseFromSeconds;
    return tense || drawBit() ? kDisputedCard : kAcceptedCard;
}

int protestKey()
{
    constexpr int kPlain = 0, kWhileLeading = 1, kBeforeKickOff = 3;
    const PlayerRef player = match().flow.substituted;
    if (match().state.clock.period == kFirstHalf && match().state.clock.flags & kClockHeld)
        return kBeforeKickOff;
    const bool leads = player && MATCHTRACK_getWinner() == player->team->index;
    return leads && (player->team->index == 0 || matchType() == MatchType::final) ? kWhileLeading : kPlain;
}

// One key for each corner flag.
int cornerKey()
{
    const Vector3 out = match().ball.outPoint;
    return (out.z > 0 ? 2 : 0) + (out.x > 0 ? 0 : 1);
}

bool isChosenByKey(CutSceneKind kind)
{
    return kind <= CutSceneKind::substitutionProtest || kind == CutSceneKind::corner ||
           kind == CutSceneKind::substitution;
}

} // namespace

int FLOW_cutSceneKey(CutSceneKind kind)
{
    constexpr int kShootoutKick = 3;
    const FlowState& flow = match().flow;
    switch (kind)
    {
    case CutSceneKind::walkOut:
        return walkOutKey();
    case CutSceneKind::beforePenalty:
        return match().state.playState == PlayState::shootoutKick ? kShootoutKick : 0;
    case CutSceneKind::matchEnd:
        return matchEndKey();
    case CutSceneKind::goalCelebration:
        return celebrationKey();
    case CutSceneKind::foul:
        return foulKey();
    case CutSceneKind::substitutionProtest:
        return protestKey();
    case CutSceneKind::corner:
        return cornerKey();
    case CutSceneKind::injury:
        return flow.injuryCount ? flow.injuries[flow.injuryCount - 1].subject.injuryKind : 0;
    default:
        return 0;
    }
}

const CutSceneEntry* NIS_chooseCutScene(CutSceneKind kind, int key)
{
    constexpr int kStreaker = 1;
    if (VAR_getint("DISABLE_NIS"))
        return nullptr;
    const auto fits = [&](const CutSceneEntry& entry)
    {
        const bool barred =
            kind == CutSceneKind::pitchInvasion && entry.key == kStreaker && VAR_getint("NO_STREAKER");
        return entry.kind == kind && (entry.key == key || !isChosenByKey(kind)) && !barred;
    };
    auto fitting = MATCH_hooks.cutScenes.library() | std::views::filter(fits);
    if (fitting.empty())
        return nullptr;
    const int lowest = std::ranges::min_element(fitting, {}, &CutSceneEntry::priority)->priority;
    auto best =
        fitting | std::views::filter([&](const CutSceneEntry& entry) { return entry.priority == lowest; });
    return &*std::ranges::next(best.begin(), RAND_next16() % std::ranges::distance(best));
}

const CutSceneEntry* FLOW_findCutScene(CutSceneKind kind)
{
    return NIS_chooseCutScene(kind, FLOW_cutSceneKey(kind));
}

const CutSceneEntry* NIS_findCutSceneByName(std::string_view name)
{
    for (const CutSceneEntry& entry : MATCH_hooks.cutScenes.library())
        if (std::ranges::equal(entry.name, name, {}, System::lowerCase, System::lowerCase))
            return &entry;
    return nullptr;
}
