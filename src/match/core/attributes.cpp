/*
 * Works out what a player can do now from his raw skills, and how he tires. PLAYER_getAttribute
 * scales a skill by form, and the grades and the sprint speed build on it; foot and traits are
 * read unscaled. PLAYER_updateConditionFrame picks an effort from the player's movement for
 * PLAYER_updateCondition, which changes energy and stamina and copies stamina to his statistics,
 * where PLAYER_initCondition finds it again.
 */
#include "match/core/attributes.h"

#include "ai/player/tasks/tasks.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/rules/offside.h"
#include "system/settings.h"

// A form from 0 to 100 adds or takes up to a fifth.
static float formFactor(int form)
{
    return form < 16 ? 0.8f : form < 39 ? 0.9f : form < 69 ? 1 : form < 85 ? 1.1f : 1.2f;
}

// The product is cut to a whole number before the clamp: 55 in form 20 is 49.5 and gives 49, and
// 90 in form 90 is 108 and gives 100.
int PLAYER_getAttribute(const MatchPlayer& player, Attribute attribute)
{
    const MatchPlayerAttributes& skills = TEAMSHEET_store().attributes[player.team->index][player.sheetIndex];
    const float value =
        formFactor(skills[std::size_t(Attribute::morale)]) * float(skills[std::size_t(attribute)]);
    return std::clamp(int(value), 1, 100);
}

int PLAYER_getAttributeGrade(const MatchPlayer& player, Attribute attribute)
{
    const int value = PLAYER_getAttribute(player, attribute);
    return value >= VAR_getint("ATTRIBUTE_EX")     ? 3
           : value >= VAR_getint("ATTRIBUTE_GOOD") ? 2
           : value >= VAR_getint("ATTRIBUTE_AVG")  ? 1
                                                   : 0;
}

float PLAYER_getAttributeGradeFraction(const MatchPlayer& player, Attribute attribute)
{
    return float(PLAYER_getAttributeGrade(player, attribute)) * 0.33333334f;
}

bool PLAYER_isLeftFooted(const MatchPlayer& player)
{
    return TEAMSHEET_get(player.team->index).players[player.sheetIndex].leftFooted;
}

bool PLAYER_hasTrait(const MatchPlayer& player, Attribute trait)
{
    // The same edge as in formFactor: from 39 on, form no longer lowers a skill.
    constexpr int poorForm = 38;
    const MatchPlayerAttributes& skills = TEAMSHEET_store().attributes[player.team->index][player.sheetIndex];
    return skills[std::size_t(Attribute::morale)] > poorForm && skills[std::size_t(trait)] != 0;
}

float PLAYER_getSprintSpeed(const MatchPlayer& player)
{
    if (player.flags & kPlayerUnavailable)
        return 4;
    // Pace 50 lies halfway between the two settings. Energy counts only below 0.5: at 0.2 the
    // player loses 0.3 of speed.
    const float slow = VAR_getfloat("SPRINT_SPEED_POOR"), fast = VAR_getfloat("SPRINT_SPEED_EX");
    const float speed = slow + float(PLAYER_getAttribute(player, Attribute::pace)) * (fast - slow) * 0.01f;
    return speed - std::max(0.5f - player.energy, 0.0f);
}

void PLAYER_applyTopSpeed(const MatchPlayer& player)
{
    ACTOR_of(player).setMaxSpeed(PLAYER_getSprintSpeed(player));
}

void PLAYER_initCondition(MatchPlayer& player)
{
    player.stamina = STATS_of(player).fitness;
    player.recoveryRate = (PLAYER_getAttributeGradeFraction(player, Attribute::stamina) + 1) * 0.00025f;
}

// Losses are a share of what is left, so energy 0.5 loses 0.001 in a burst, and at energy 1 the
// effort costs no stamina. The first half's length is a divisor and must be set by then.
void PLAYER_updateCondition(MatchPlayer& player, Effort effort)
{
    // In clock seconds. A match tires the players equally, however long it is set to last.
    const float halfLength = float(match().state.periods[kFirstHalf].length);
    float gain = 0, loss = 0;
    switch (effort)
    {
    case Effort::rest:
        gain = player.stamina * player.recoveryRate;
        break;
    case Effort::run:
        loss = 0.0015f;
        break;
    case Effort::burst:
        loss = 0.002f;
        break;
    case Effort::struggle:
        loss = 0.003f;
        break;
    case Effort::secondGone:
        player.stamina -= 0.08f / halfLength;
        break;
    }
    // While a player loses energy, his stamina falls as well, and faster the less energy he has left.
    if (loss > 0)
        player.stamina -= player.stamina * (0.02f / halfLength) * (1 - player.energy);
    player.stamina = std::clamp(player.stamina, 0.1f, 1.0f);
    player.energy = std::clamp(player.energy + gain - loss * player.energy, 0.0f, 1.0f);
    STATS_of(player).fitness = player.stamina;
}

void TEAM_updateCondition(int team, Effort effort)
{
    for (const PlayerRef player : match().teams[team].onPitch())
        PLAYER_updateCondition(*player, effort);
}

// The first case that fits wins, so a struggle at near top speed is charged as a run. Speeds
// between the cases leave energy alone.
void PLAYER_updateConditionFrame(MatchPlayer& player)
{
    const Animation::VORNActor& actor = ACTOR_of(player);
    if (AITASK_isBurst(player) && actor.getSpeed() > 6)
        PLAYER_updateCondition(player, Effort::burst);
    else if (actor.getSpeed() >= 0.9f * actor.getMaxSpeed())
        PLAYER_updateCondition(player, Effort::run);
    else if (AITASK_isStruggle(player))
        PLAYER_updateCondition(player, Effort::struggle);
    else if (actor.getSpeedRequest() <= 3)
        PLAYER_updateCondition(player, Effort::rest);
    // Forwards who wait behind the last line save their breath.
    const float z = actor.getPosition().z;
    if ((z > 0) == (player.team->defendedEnd == 1))
        return;
    // This comes on top of the rest above: a forward who stands more than 96 beyond the line
    // recovers twice in a frame.
    if (const auto line = TEAM_getOffsideLine(*player.team); line && std::fabs(z) > std::fabs(*line) + 96)
        PLAYER_updateCondition(player, Effort::rest);
}

// Energy 0.7 becomes 1, or 0.95 from extra time on. Stamina stays as it is.
void PLAYER_recoverAtBreak(MatchPlayer& player)
{
    player.energy =
        std::min(player.energy + (match().state.clock.period < kFirstExtraHalf ? 0.5f : 0.25f), 1.0f);
}
