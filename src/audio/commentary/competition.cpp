#include "audio/commentary/competition.h"

#include "audio/commentary/draws.h"
#include "audio/commentary/fouls.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/sides.h"
#include "audio/commentary/state.h"
#include "match/core/hooks.h"
#include "match/core/presentation_cues.h"
#include "match/core/setup.h"
#include "match/line_up/positions.h"
#include "system/settings.h"

// --- the kind of match

bool COMMENTARY_isChampionship()
{
    constexpr int kChampionship = 5;
    return VAR_getint("OPTIONS/COMPTYPE") == kChampionship;
}

CompetitionStage COMMENTARY_getCompetitionKind()
{
    using enum CompetitionStage;
    const CompetitionForm form = MATCH_hooks.competition.form();
    // In a championship, the setting marks friendlies; in a user's own competition, the matches of a league.
    const bool isMarked = VAR_getint("OPTIONS/QUOR_FRIENDLY") != 0;
    if (COMMENTARY_isChampionship())
        return isMarked ? friendly : knockout;
    if (form == CompetitionForm::custom)
        return isMarked ? league : knockout;
    if (form == CompetitionForm::none)
        return friendly;
    return form != CompetitionForm::tournament && COMMENTARY_getRound() == RoundType::group ? league
                                                                                            : knockout;
}

bool COMMENTARY_isFollowed(int team)
{
    return MATCH_hooks.competition.isUserTeam(TEAMSHEET_get(team).teamId);
}

RoundType COMMENTARY_getRound()
{
    return RoundType(VAR_getint("OPTIONS/ROUNDTYPE"));
}

bool COMMENTARY_isGroupRound()
{
    const RoundType round = COMMENTARY_getRound();
    return round >= RoundType::group && round <= RoundType::thirdGroup;
}

Leg COMMENTARY_getLeg()
{
    return Leg(VAR_getint("OPTIONS/LEG"));
}

static const TeamSheet& focusSheet()
{
    return TEAMSHEET_get(COMMENTARY_getFocusTeam());
}

static int matchesLeft(const TeamSheet& sheet)
{
    return sheet.groupMatches - sheet.groupPlayed;
}

// --- the round

static consteval std::uint32_t roundBit(std::string_view names)
{
    return MASK_of(SpeechMask::championshipRound, names);
}

std::uint32_t COMMENTARY_roundMask()
{
    if (!COMMENTARY_isChampionship() || COMMENTARY_getCompetitionKind() == CompetitionStage::friendly)
        return 0;
    const bool secondLeg = COMMENTARY_getLeg() == Leg::second;
    const int matchesBefore = TEAMSHEET_store().groupWord; // in the group
    switch (COMMENTARY_getRound())
    {
    case RoundType::group:
        if (!VAR_getint("OPTIONS/QUOR_ROUND_16"))
            return secondLeg ? roundBit("laterQualifier") : roundBit("qualifier");
        return matchesBefore < 2   ? roundBit("finalsFirstMatch")
               : matchesBefore < 4 ? roundBit("finalsSecondMatch")
               : matchesBefore < 6 ? roundBit("finalsThirdMatch")
                                   : 0;
    case RoundType::playOffs:
        return secondLeg ? roundBit("playOffSecondLeg") : roundBit("playOffFirstLeg");
    case RoundType::quarterFinal:
        return roundBit("quarterFinal");
    case RoundType::semiFinal:
        return roundBit("semiFinal");
    case RoundType::final:
        return roundBit("final");
    default:
        return 0;
    }
}

static consteval std::uint32_t seasonBit(std::string_view names)
{
    return MASK_of(SpeechMask::season, names);
}

std::uint32_t COMMENTARY_seasonProgressMask()
{
    constexpr int kLongSeason = 8, kEarly = 5, kLate = 6; // matches
    if (COMMENTARY_getCompetitionKind() != CompetitionStage::league)
        return 0;
    const TeamSheet& sheet = focusSheet();
    if (sheet.groupPlayed == 0)
        return seasonBit("firstMatch");
    if (matchesLeft(sheet) == 1)
        return seasonBit("lastMatch");
    if (sheet.groupMatches > kLongSeason && sheet.groupPlayed <= kEarly)
        return seasonBit("early");
    return sheet.groupMatches > kLongSeason && matchesLeft(sheet) <= kLate ? seasonBit("late")
                                                                           : seasonBit("underway");
}

std::uint32_t COMMENTARY_competitionKindMask()
{
    if (VAR_getint("IS_ONLINE_FLOW") || COMMENTARY_getCompetitionKind() != CompetitionStage::friendly)
        return 0;
    return TEAMSHEET_get(0).teamId == TEAMSHEET_get(1).teamId
               ? MASK_of(SpeechMask::competition, "friendly sameTeamTwice")
               : MASK_of(SpeechMask::competition, "friendly");
}

namespace
{

// The mask bits for one round of a cup: for the first leg, and for the second leg by the result of the first.
struct TieBits
{
    std::uint32_t firstLeg, ahead, behind, oneAll, manyEach, goalless;
};

} // namespace

static std::uint32_t tieBit(const TieBits& bits)
{
    const Leg leg = COMMENTARY_getLeg();
    if (leg != Leg::second)
        return leg == Leg::first ? bits.firstLeg : 0;
    const int team = COMMENTARY_getFocusTeam();
    const int own = TEAMSHEET_get(team).firstLegGoals, other = TEAMSHEET_get(1 - team).firstLegGoals;
    if (own != other)
        return own > other ? bits.ahead : bits.behind;
    return own == 0 ? bits.goalless : own == 1 ? bits.oneAll : bits.manyEach;
}

static consteval std::uint32_t tieOf(std::string_view names)
{
    return MASK_of(SpeechMask::tie, names);
}

std::uint32_t COMMENTARY_tieStatusMask()
{
    constexpr TieBits kQuarterFinal{tieOf("quarterFinalFirstLeg"), tieOf("quarterFinalAhead"),
                                    tieOf("quarterFinalBehind"),   tieOf("quarterFinalOneAll"),
                                    tieOf("quarterFinalManyEach"), tieOf("quarterFinalGoalless")};
    constexpr TieBits kSemiFinal{tieOf("semiFinalFirstLeg"), tieOf("semiFinalAhead"),
                                 tieOf("semiFinalBehind"),   tieOf("semiFinalOneAll"),
                                 tieOf("semiFinalManyEach"), tieOf("semiFinalGoalless")};
    if (COMMENTARY_isChampionship() || COMMENTARY_getCompetitionKind() != CompetitionStage::knockout)
        return 0;
    const RoundType round = COMMENTARY_getRound();
    return round == RoundType::quarterFinal ? tieBit(kQuarterFinal)
           : round == RoundType::semiFinal  ? tieBit(kSemiFinal)
           : round == RoundType::final      ? tieOf("final")
                                            : 0;
}

static consteval std::uint32_t stageBit(std::string_view names)
{
    return MASK_of(SpeechMask::stage, names);
}

static std::uint32_t groupStageBits(bool startsHere)
{
    const TeamSheet& sheet = focusSheet();
    const bool isLast = matchesLeft(sheet) == 1, hasPlayed = sheet.groupPlayed > 0;
    if (COMMENTARY_getRound() == RoundType::secondGroup)
        return isLast      ? stageBit("secondGroupLastMatch")
               : hasPlayed ? stageBit("secondGroupUnderway")
                           : stageBit("secondGroupFirstMatch");
    return isLast       ? stageBit("groupLastMatch")
           : hasPlayed  ? stageBit("groupUnderway groupMatch")
           : startsHere ? stageBit("firstMatch")
                        : stageBit("groupFirstMatch");
}

std::uint32_t COMMENTARY_stageMask()
{
    struct Bits
    {
        std::uint32_t single, first, second, third;
    };
    constexpr Bits kLastSixteen{stageBit("lastSixteen"), stageBit("lastSixteenFirstLeg"),
                                stageBit("lastSixteenSecondLeg"), stageBit("lastSixteen")};
    constexpr Bits kQuarterFinal{stageBit("quarterFinal"), stageBit("quarterFinalFirstLeg"),
                                 stageBit("quarterFinalSecondLeg"), stageBit("quarterFinal")};
    constexpr Bits kSemiFinal{stageBit("semiFinal"), stageBit("semiFinalFirstLeg"),
                              stageBit("semiFinalSecondLeg"), stageBit("semiFinal")};
    constexpr Bits kFinal{stageBit("final"), stageBit("finalFirstLeg"), stageBit("finalSecondLeg"),
                          stageBit("finalThirdMatch")};
    constexpr Bits kOther{stageBit("round"), stageBit("roundFirstLeg"), stageBit("roundSecondLeg"),
                          stageBit("round")};
    if (COMMENTARY_getCompetitionKind() != CompetitionStage::knockout)
        return 0;
    const RoundType round = COMMENTARY_getRound();
    const Leg leg = COMMENTARY_getLeg();
    const bool startsHere = VAR_getint("OPTIONS/STARTROUNDTYPE") == int(round);
    if (startsHere && round != RoundType::final && leg != Leg::second)
        return stageBit("firstMatch");
    if (COMMENTARY_isGroupRound())
        return groupStageBits(startsHere);
    const Bits& bits = round == RoundType::lastSixteen    ? kLastSixteen
                       : round == RoundType::quarterFinal ? kQuarterFinal
                       : round == RoundType::semiFinal    ? kSemiFinal
                       : round == RoundType::final        ? kFinal
                                                          : kOther;
    return leg == Leg::first    ? bits.first
           : leg == Leg::second ? bits.second
           : leg == Leg::third  ? bits.third
                                : bits.single;
}

// --- the sides

std::uint32_t COMMENTARY_formationMask()
{
    std::array<int, kPositionGroups> counts{};
    for (const PlayerRef player : match().teams[COMMENTARY_getFocusTeam()].onPitch())
        counts[std::size_t(LINEUP_groupOf(player->positionCode))]++;
    const std::array<char, 3> name = {char('0' + counts[std::size_t(PositionGroup::defence)]), '-',
                                      char('0' + counts[std::size_t(PositionGroup::midfield)])};
    for (const MaskBit& entry : MaskNames::kMaskBits)
        if (entry.mask == SpeechMask::formation && entry.name == std::string_view(name.data(), name.size()))
            return entry.bit;
    return 0;
}

static consteval std::uint32_t lastMatchBit(std::string_view names)
{
    return MASK_of(SpeechMask::lastGroupMatch, names);
}

std::uint32_t COMMENTARY_lastGroupMatchMask()
{
    const TeamSheet& sheet = focusSheet();
    if (COMMENTARY_getCompetitionKind() != CompetitionStage::league || matchesLeft(sheet) != 1)
        return 0;
    const GroupOutlook places = COMMENTARY_outlookOf(COMMENTARY_getFocusTeam());
    const int last = sheet.groupSize - 1;
    return places.bestIfLoss == 0      ? lastMatchBit("canAffordToLose")
           : places.bestIfWin == 0     ? lastMatchBit("canStillWin")
           : places.worstIfLoss == 1   ? lastMatchBit("secondAtLeast")
           : places.bestIfWin == 1     ? lastMatchBit("canStillBeSecond")
           : places.bestIfWin == last  ? lastMatchBit("lastWhateverHappens")
           : places.bestIfLoss == last ? lastMatchBit("lastIfBeaten")
                                       : lastMatchBit("open");
}

static consteval std::uint32_t runBit(std::string_view names)
{
    return MASK_of(SpeechMask::run, names);
}

// The recent results of the team that the commentary follows. If it has no run of results, that is mentioned
// only now and then.
std::uint32_t COMMENTARY_runMask()
{
    constexpr int kMostWins = 7, kMostUnbeaten = 10, kMention = 20;
    if (COMMENTARY_getCompetitionKind() == CompetitionStage::friendly)
        return 0;
    const RecentForm form = MATCH_setup.form[COMMENTARY_getFocusTeam()];
    const int won = std::min(form.won, kMostWins), unbeaten = std::min(form.unbeaten, kMostUnbeaten);
    std::uint32_t bits = 0;
    if (won)
        bits |= runBit("won1") << (won - 1);
    else if (COMMENTARY_happens(kMention))
        bits |= runBit("noWinningRun");
    if (unbeaten)
        bits |= runBit("unbeaten1") << (unbeaten - 1);
    else if (COMMENTARY_happens(kMention))
        bits |= runBit("noUnbeatenRun");
    return won && unbeaten ? bits | runBit("bothRuns") : bits;
}

static consteval std::uint32_t tableBit(std::string_view names)
{
    return MASK_of(SpeechMask::table, names);
}

static bool isTitleAtStake(int team)
{
    const GroupOutlook places = COMMENTARY_outlookOf(team);
    return places.worstIfLoss != 0 && (places.bestIfWin == 0 || places.bestIfDraw == 0);
}

static std::uint32_t placeOf(const TeamSheet& sheet)
{
    const int place = sheet.groupPosition, third = sheet.groupSize / 3;
    return place == 1                 ? tableBit("first")
           : place == sheet.groupSize ? tableBit("last")
           : place - 1 > third * 2    ? tableBit("lowerThird")
           : place - 1 > third        ? tableBit("middle")
                                      : tableBit("upperThird");
}

std::uint32_t COMMENTARY_tableMask()
{
    constexpr int kSmallestTable = 3, kMatches = 3, kNeighbours = 3;
    const int team = COMMENTARY_getFocusTeam();
    const TeamSheet &own = TEAMSHEET_get(team), &other = TEAMSHEET_get(1 - team);
    if (COMMENTARY_getCompetitionKind() != CompetitionStage::league || own.groupSize <= kSmallestTable ||
        own.groupPlayed <= kMatches)
        return 0;
    if (COMMENTARY_outlookOf(team).worstIfLoss == 0)
        return tableBit("champion");
    const int lead = other.groupPosition - own.groupPosition;
    std::uint32_t relation = 0;
    if (isTitleAtStake(0) || isTitleAtStake(1))
        relation = tableBit("titleAtStake");
    else if (lead == 0)
        relation = tableBit("samePlace");
    else if (std::abs(lead) <= kNeighbours)
        relation = tableBit("neighbours");
    else if (std::abs(lead) > own.groupSize / 2)
        relation = lead > 0 ? tableBit("farAboveOther") : tableBit("farBelowOther");
    else if (lead > 0)
        relation = tableBit("aboveOther");
    return placeOf(own) | relation;
}

// --- what the score means

std::optional<int> COMMENTARY_getGoalsToWinTie(int team)
{
    return COMMENTARY_getGoalsToWinTie(team, COMMENTARY_goalsOf(1 - team));
}

std::optional<int> COMMENTARY_getGoalsToWinTie(int team, int otherGoals)
{
    const Leg leg = COMMENTARY_getLeg();
    if (COMMENTARY_getCompetitionKind() != CompetitionStage::knockout ||
        COMMENTARY_getRound() == RoundType::final || (leg != Leg::second && leg != Leg::single))
        return {};
    if (leg == Leg::single)
        return otherGoals + 1;
    const std::array<int, 2> firstLeg = {TEAMSHEET_get(0).firstLegGoals, TEAMSHEET_get(1).firstLegGoals};
    const int toDraw = otherGoals + firstLeg[1 - team] - firstLeg[team];
    if (toDraw < 0)
        return 0;
    // The home side had its away goals in the first leg. The side with more away goals needs only a draw.
    const int homesAwayGoals = firstLeg[0];
    const bool doAwayGoalsCount =
        VAR_getint("OPTIONS/AWAY_GOAL_RULE") == 1 && match().state.clock.period <= kSecondHalf;
    const bool drawIsEnough =
        doAwayGoalsCount && (team == 0 ? homesAwayGoals > otherGoals : toDraw > homesAwayGoals);
    return drawIsEnough ? toDraw : toDraw + 1;
}

static consteval std::uint32_t standingBit(std::string_view names)
{
    return MASK_of(SpeechMask::standing, names);
}

namespace
{

// The places in the table that are compared for leagues and groups.
struct Prospects
{
    GroupOutlook places;
    int lead;
    bool level, oneAhead;

    explicit Prospects(int team)
        : places(COMMENTARY_outlookOf(team)), lead(COMMENTARY_leadOf(team)),
          level(lead == 0 && !COMMENTARY_isShootout()), oneAhead(lead == 1)
    {
    }

    // Returns whether the present result secures one of the places up to `last`, and a result with one goal
    // less wouldn't.
    bool secures(int last) const
    {
        return (oneAhead && places.worstIfWin <= last && places.worstIfDraw > last) ||
               (level && places.worstIfDraw <= last && places.worstIfLoss > last);
    }
    // Returns whether the present result keeps one of the places up to `last` possible, and one with a goal
    // less wouldn't.
    bool keepsInReach(int last) const
    {
        return (oneAhead && places.bestIfWin <= last && places.bestIfDraw > last) ||
               (level && places.bestIfDraw <= last && places.bestIfLoss > last);
    }
};

} // namespace

static std::uint32_t qualifyingBits(int team)
{
    constexpr int kNobody = 99;
    const int through = VAR_getint("OPTIONS/TEAMSTOGOTHROUGH"), last = through - 1;
    const Prospects now(team);
    if (through == kNobody)
        return 0;
    return now.places.worstIfLoss <= last ? standingBit("groupAlreadyThrough")
           : now.places.bestIfWin > last  ? standingBit("groupAlreadyOut")
           : now.secures(last)            ? standingBit("groupGoingThrough")
           : now.keepsInReach(last)       ? standingBit("groupGoingOut")
                                          : 0;
}

static std::uint32_t tieInFirstHalfBits(int team)
{
    const int own = TEAMSHEET_get(team).firstLegGoals, other = TEAMSHEET_get(1 - team).firstLegGoals;
    const bool opener = COMMENTARY_goalsOf(team) == 1 && COMMENTARY_goalsOf(1 - team) == 0;
    if (opener && own < other)
        return standingBit("tieOpenerAfterDefeat");
    if (COMMENTARY_goalsOf(team) >= COMMENTARY_goalsOf(1 - team) && own > other)
        return standingBit("tieAheadOfFirstLeg");
    return opener ? standingBit("tieOpener") : 0;
}

static std::uint32_t tieBits(int team)
{
    const std::optional<int> needed = COMMENTARY_getGoalsToWinTie(team);
    if (!needed)
        return 0;
    const int goals = COMMENTARY_goalsOf(team), lead = COMMENTARY_leadOf(team);
    std::uint32_t bits = 0;
    if (goals == *needed - 1)
        bits = standingBit("tieOneGoalShort");
    else if (goals == *needed)
        bits = standingBit("tieGoingThrough");
    else if (!COMMENTARY_isLateInMatch() && *needed >= 2 && goals <= *needed - 2 && lead >= 0)
        bits = standingBit("tieFarAway");
    const std::array<int, 2> scores = COMMENTARY_getTieScores();
    if (COMMENTARY_getLeg() == Leg::second && scores[0] == scores[1])
        bits |= standingBit("tieDeadLevel");
    return bits;
}

static std::uint32_t leagueBits(int team)
{
    const TeamSheet& sheet = TEAMSHEET_get(team);
    const Prospects now(team);
    const int size = TEAMSHEET_get(0).groupSize, relegated = VAR_getint("OPTIONS/NUMRELEGATED");
    if (now.places.worstIfLoss == 0)
        return standingBit("leagueChampionAnyway");
    if (now.places.worstIfLoss == 1 && now.places.bestIfWin == 1)
        return standingBit("leagueSecondAnyway");
    if (now.places.bestIfWin + 1 == size)
        return standingBit("leagueLastAnyway");
    if (now.secures(0))
        return standingBit("leagueSecuresTop");
    if (now.secures(1))
        return standingBit("leagueSecuresTopTwo");
    if (sheet.groupPosition - 1 <= size / 3)
    {
        if (now.keepsInReach(0))
            return standingBit("leagueTopInReach");
        if (now.keepsInReach(1))
            return standingBit("leagueTopTwoInReach");
    }
    const int lastSafe = size - relegated - 1; // counted from 0
    return relegated && sheet.groupPosition - 1 > size / 2 && now.secures(lastSafe)
               ? standingBit("leagueStaysUp")
               : 0;
}

std::uint32_t COMMENTARY_standingMask(int team)
{
    const CompetitionStage kind = COMMENTARY_getCompetitionKind();
    if (kind == CompetitionStage::league)
        return leagueBits(team);
    if (kind != CompetitionStage::knockout)
        return 0;
    if (COMMENTARY_isGroupRound())
        return qualifyingBits(team);
    return match().state.clock.period == kFirstHalf && COMMENTARY_getLeg() == Leg::second
               ? tieInFirstHalfBits(team)
               : tieBits(team);
}

// --- the introduction

MaskSet COMMENTARY_buildIntroContext()
{
    MaskSet context;
    context[SpeechMask::season] = COMMENTARY_seasonProgressMask();
    if (const std::uint32_t last = COMMENTARY_lastGroupMatchMask())
    {
        context[SpeechMask::lastGroupMatch] = last;
        if (last & lastMatchBit("open"))
            context[SpeechMask::table] = COMMENTARY_tableMask();
        return context;
    }
    context[SpeechMask::stage] = COMMENTARY_stageMask();
    context[SpeechMask::tie] = COMMENTARY_tieStatusMask();
    if (context[SpeechMask::tie])
        return context;
    context[SpeechMask::table] = COMMENTARY_tableMask();
    context[SpeechMask::run] = COMMENTARY_runMask();
    context[SpeechMask::competition] = COMMENTARY_competitionKindMask();
    context[SpeechMask::championshipRound] = COMMENTARY_roundMask();
    context[SpeechMask::stadium] = COMMENTARY_stadiumMask();
    context[SpeechMask::matchUp] = COMMENTARY_matchUpMask();
    context[SpeechMask::lighting] = COMMENTARY_lightingMask();
    context[SpeechMask::weather] = COMMENTARY_weatherMask();
    context[SpeechMask::formation] = COMMENTARY_formationMask();
    return context;
}

static void sayIntroduction()
{
    if (match().state.clock.period != kFirstHalf)
        return;
    const bool isChampionship =
        COMMENTARY_isChampionship() && COMMENTARY_getCompetitionKind() != CompetitionStage::friendly;
    COMMENTARY_buildIntroContext().say(isChampionship ? SpeechEvent::championshipIntroduction
                                                      : SpeechEvent::introduction);
    COMMENTARY_sayFixture();
    commentary().story.saidIntroduction = true;
}

void COMMENTARY_onIntroEvent(int code)
{
    if (code == kIntroductionCue)
        sayIntroduction();
    else if (code == kYellowCardCue)
        COMMENTARY_sayCardLine();
    else if (code == kRedCardCue)
        COMMENTARY_sayRedCardLine();
    else if (code == kTrophyCue)
        COMMENTARY_say(SpeechEvent::stageResult, {MASK_of(SpeechMask::resultStage, "trophy"),
                                                  MASK_of(SpeechMask::resultLost, "trophyLifted"), 0, 0});
    else if (code >= kFirstRemarkCue && code <= kLastRemarkCue)
        COMMENTARY_say(SpeechEvent::scene, {1u << (code - kFirstRemarkCue)});
}
