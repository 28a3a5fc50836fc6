#include "audio/commentary/sides.h"

#include "audio/commentary/masks.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "match/line_up/sheet.h"

static std::uint32_t numberOf(int team)
{
    return SPEECH_sideNumber(TEAMSHEET_get(team).teamId);
}

void COMMENTARY_sayFixture()
{
    COMMENTARY_say(SpeechEvent::fixture, {numberOf(0), numberOf(1)});
}

// Returns whether the score is a draw with so many goals that there is no phrase for it.
static bool isUnlistedDraw(const ScoreHighLow& score)
{
    constexpr int kMostListed = 6;
    return score.isLevel() && score.high > kMostListed;
}

void COMMENTARY_sayScoreAfterGoal(int scoringTeam)
{
    if (isUnlistedDraw(COMMENTARY_getScoreHighLow()))
        return;
    const int named = COMMENTARY_leadOf(scoringTeam) >= 0 ? scoringTeam : 1 - scoringTeam;
    COMMENTARY_say(SpeechEvent::goalScore, {numberOf(named), numberOf(1 - named), COMMENTARY_scoreMask()});
}

void COMMENTARY_sayWhoLeadsAtHalfTime()
{
    if (const int leader = COMMENTARY_getLeader(); leader != kNeitherTeam)
        COMMENTARY_say(SpeechEvent::halfTimeLeader, {numberOf(leader), numberOf(1 - leader)});
    else
        COMMENTARY_say(SpeechEvent::halfTimeLevel, {numberOf(0), numberOf(1)});
}

void COMMENTARY_sayWinner(bool toldScore)
{
    if (COMMENTARY_hasOtherTieLeader())
    {
        const int winner = COMMENTARY_getTieLeader();
        if (!isUnlistedDraw(COMMENTARY_getScoreHighLow()))
            COMMENTARY_say(SpeechEvent::tieWinner,
                           {numberOf(winner), numberOf(1 - winner), COMMENTARY_scoreMask()});
        return;
    }
    // The winner isn't always the side with more goals: the match may have been abandoned, or decided by a
    // shoot-out, for which the match's score gives its winner a goal that nobody has seen.
    const int leader = COMMENTARY_getLeader(), named = leader == kNeitherTeam ? 0 : leader;
    const bool wonByScore =
        leader != kNeitherTeam && !COMMENTARY_isShootout() && COMMENTARY_leadOf(leader) > 0;
    if (leader != kNeitherTeam && (toldScore || !wonByScore))
        COMMENTARY_say(SpeechEvent::winner, {numberOf(leader), numberOf(1 - leader)});
    else if (!isUnlistedDraw(COMMENTARY_getScoreHighLow()))
        COMMENTARY_say(SpeechEvent::finalScore,
                       {numberOf(named), numberOf(1 - named), COMMENTARY_scoreMask()});
}
