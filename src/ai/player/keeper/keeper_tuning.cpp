/*
 * Fills one record from the named settings, in four passes by subject, so that whoever asks for it
 * afterwards gets converted values without a look-up by name. GOALIE_readTuning must run before
 * the first question. Until then the record holds the zeros of its defaults, with which a keeper
 * has neither a distance from his line nor a box to charge in. The pitch must be known by then
 * too, because one angle is derived from its width. The two questions about a keeper's character
 * set the record against his attributes.
 */
#include "ai/player/keeper/keeper_tuning.h"

#include "geom2d/measure.h"
#include "match/core/attributes.h"
#include "match/core/game_speed.h"
#include "match/core/match.h"
#include "system/settings.h"

static KeeperTuning g_keeperTuning;

static float unitsOfSetting(std::string_view name)
{
    // Distances are given in feet, so a setting that is already in units must not be read through
    // here.
    return MATCHMATH_feetToUnits(VAR_getfloat(name));
}

// Keeps three cases apart: a missing setting gives nothing, 0 gives false and any other number
// true. A plain int would make "not set" look like "switched off".
static std::optional<bool> optionalSwitch(std::string_view name)
{
    return VAR_exists(name) ? std::optional(VAR_getint(name) != 0) : std::nullopt;
}

static void readPositioningTuning(KeeperTuning& tuning)
{
    tuning.nearThirdDistance = unitsOfSetting(VAR_name("NEARTHIRD_LINEDISTANCE"));
    tuning.middleThirdDistance = unitsOfSetting(VAR_name("MIDDLETHIRD_LINEDISTANCE"));
    tuning.farThirdDistance = unitsOfSetting(VAR_name("FARTHIRD_LINEDISTANCE"));
    tuning.deadZoneX = unitsOfSetting(VAR_name("DEADZONE_X"));
    // The depth is turned into the angle at the goal's centre of a point that far from the goal
    // line on the touchline. A depth equal to half the pitch's width would give 0.125, an eighth
    // of a turn.
    tuning.deadZoneAngle = MATH_atan2(unitsOfSetting(VAR_name("DEADZONE_Z")), match().pitch.halfWidth);
    // Halved because the anchor moves to either side of the goal's centre by at most this much.
    tuning.anchorHalfWidth = unitsOfSetting(VAR_name("ANCHOR_WIDTH")) / 2;
    tuning.anchorBallAngle = MATCHMATH_degreesToTurns(VAR_getfloat("ANCHOR_MAX_BALL_ANGLE"));
    tuning.anchorAnticipation = VAR_getfloat("ANCHOR_ANTICIPATION") * 0.01f;
    tuning.targetAnticipation = VAR_getfloat("TARGET_ANTICIPATION") * 0.01f;
    tuning.predictRange = unitsOfSetting(VAR_name("BALL_PREDICT_RANGE"));
    tuning.predictFrames = VAR_getfloat("MAX_BALL_PREDICT_TIME");
    tuning.idleTeams = VAR_getint("STUPID_GOALIE");
}

static void readChargeTuning(KeeperTuning& tuning)
{
    constexpr float chargeScaleStep = 0.0075f;
    tuning.userAutoCharge = VAR_getint("USER_GOALIE_AUTO_CHARGE");
    // A setting of 100 gives 0.75, and about 133 leaves the charging boxes at their full size.
    tuning.userChargeScale = VAR_getfloat("USER_GOALIE_CHARGE_SCALE") * chargeScaleStep;
    tuning.alwaysBox = {unitsOfSetting(VAR_name("CHARGE_ALWAYS_BOX_WIDTH")),
                        unitsOfSetting(VAR_name("CHARGE_ALWAYS_BOX_LENGTH"))};
    tuning.maxBox = {unitsOfSetting(VAR_name("CHARGE_MAX_BOX_WIDTH")),
                     unitsOfSetting(VAR_name("CHARGE_MAX_BOX_LENGTH"))};
    tuning.stripBox = {unitsOfSetting(VAR_name("CHARGE_STRIP_BOX_WIDTH")),
                       unitsOfSetting(VAR_name("CHARGE_STRIP_BOX_LENGTH"))};
    tuning.chargeRange = unitsOfSetting(VAR_name("CHARGE_FACEAT_RANGE"));
    tuning.stopRange = unitsOfSetting(VAR_name("CHARGE_STOP_RANGE"));
    tuning.stripRange = unitsOfSetting(VAR_name("CHARGE_STRIP_RANGE"));
    tuning.commitFrames = VAR_getint("CHARGE_COMMIT_TIME");
    tuning.amnestyFrames = VAR_getint("KEEPER_INTERCEPTION_AMNESTY_FRAMES");
    // Capped at a quarter turn: 120 degrees would be 0.33 and is stored as 0.25.
    tuning.stripAngle = std::min(MATCHMATH_degreesToTurns(VAR_getfloat("CHARGE_STRIP_ANGLE")), 0.25f);
    // The setting is the whole angle, and half of it lies on either side: 60 degrees become 30, or
    // 0.083 of a turn.
    tuning.tackleHalfAngle = MATCHMATH_degreesToTurns(VAR_getfloat("CHARGE_TACKLE_ANGLE")) / 2;
    tuning.threatWidth = unitsOfSetting(VAR_name("THREAT_WIDTH"));
    tuning.primaryThreatWidth = unitsOfSetting(VAR_name("PRIMARY_THREAT_WIDTH"));
    tuning.secondaryThreatWidth = unitsOfSetting(VAR_name("SECONDARY_THREAT_WIDTH"));
}

static void readSaveTuning(KeeperTuning& tuning)
{
    tuning.perfect = VAR_getint("ABSOLUTELY_PERFECT_GOALIES");
    tuning.allowBackPassPickUp = VAR_getint("ALLOW_BACKPASS_PICKUP");
    // The order must match team->index, by which GOALIE_isBad and GOALIE_isFlamboyant pick the
    // entry.
    tuning.bad = {optionalSwitch(VAR_name("HOME_GOALIE_BAD")), optionalSwitch(VAR_name("AWAY_GOALIE_BAD"))};
    tuning.flamboyant = {optionalSwitch(VAR_name("HOME_GOALIE_FLAMBOYANT")),
                         optionalSwitch(VAR_name("AWAY_GOALIE_FLAMBOYANT"))};
    tuning.badReflexes = VAR_getint("BAD_SKILLS_THRESHOLD");
    tuning.flamboyantAggression = VAR_getint("FLAMBOYANT_AGGRESSION_THRESHOLD");
}

static void readDistributionTuning(KeeperTuning& tuning)
{
    tuning.cpuHoldFrames = VAR_getint("GOALIE_TIME_BEFORE_CPU_KICK");
    // The factor is taken at the time of reading. If it changes later, the limit stays as it is
    // until the settings are read again.
    tuning.longestHoldFrames = VAR_getint("GOALIE_SECONDS_BEFORE_USER_KICK") * MATCH_getAdjustedLevel();
    tuning.runForward = VAR_getfloat("GOALIE_RUN_FORWARD_WITH_BALL");
    tuning.runSideways = VAR_getfloat("GOALIE_RUN_SIDEWAYS_WITH_BALL");
    tuning.throwThreshold = unitsOfSetting(VAR_name("GOALIE_THROW_THRESHOLD"));
    tuning.lowThrow = {VAR_getfloat("GOALIE_THROW_SPEED"), VAR_getfloat("GOALIE_THROW_YV")};
    // Takes its speed from the low throw, which must therefore be read first.
    tuning.overheadThrow = {tuning.lowThrow.speed, VAR_getfloat("GOALIE_OVERHEAD_THROW_YV")};
    tuning.roll = {VAR_getfloat("GOALIE_ROLL_SPEED"), 0};
    tuning.dropKick = {VAR_getfloat("GOALIE_DROP_KICK_SPEED"), VAR_getfloat("GOALIE_DROP_KICK_YV")};
    tuning.punt = {VAR_getfloat("GOALIE_PUNT_SPEED"), VAR_getfloat("GOALIE_PUNT_YV")};
}

void GOALIE_readTuning()
{
    readPositioningTuning(g_keeperTuning);
    readChargeTuning(g_keeperTuning);
    readSaveTuning(g_keeperTuning);
    readDistributionTuning(g_keeperTuning);
}

const KeeperTuning& GOALIE_tuning()
{
    return g_keeperTuning;
}

// A switch set for the team decides alone, in either direction. Otherwise the threshold itself is
// still good enough: with 50, reflexes of 49 are bad and 50 are not.
bool GOALIE_isBad(const MatchPlayer& keeper)
{
    return g_keeperTuning.bad[keeper.team->index].value_or(PLAYER_getAttribute(keeper, Attribute::reflexes) <
                                                           g_keeperTuning.badReflexes);
}

// Here the threshold belongs to the upper side: with 50, an aggression of 50 is already
// flamboyant.
bool GOALIE_isFlamboyant(const MatchPlayer& keeper)
{
    return g_keeperTuning.flamboyant[keeper.team->index].value_or(
        PLAYER_getAttribute(keeper, Attribute::aggression) >= g_keeperTuning.flamboyantAggression);
}
