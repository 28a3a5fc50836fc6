// What the manager of each side has decided. The decisions on the ball, the tactics and the formations read
// it; manager.h changes it.
#pragma once

#include "ai/team/tuning.h"
#include "system/state_hash.h"

// Chooses the family of formations.
enum class PlayStyle : std::uint8_t
{
    longBall,
    own, // the formation of the team sheet
    wings
};

enum class DefenceSetting : std::uint8_t
{
    standOff, // lets the opponents come out of their own third, and marks loosely
    normal,
    press // closes the opponents down in their own third, and marks tightly
};

enum class AttackSetting : std::uint8_t
{
    cautious,
    normal,
    bold
};

// What the manager considers when he decides on the mentality.
struct MatchSituation
{
    int lead = 0;  // in goals
    int phase = 0; // counts the moments in the match from which on a side with this lead plays differently

    bool operator==(const MatchSituation&) const = default;
    void addTo(StateHash& hash) const { hash.add(lead, phase); }
};

struct TeamPlan
{
    Mentality mentality = Mentality::normal;
    PlayStyle style = PlayStyle::own;
    // The style whose formation the team has taken up. It differs from `style` from the kick-off, which every
    // team plays in its own formation, until the style changes.
    PlayStyle formationStyle = PlayStyle::own;
    DefenceSetting defenceSetting = DefenceSetting::normal;
    AttackSetting attackSetting = AttackSetting::normal;
    int strength = 0; // of the starting eleven; only its ratio to the opponents' counts
    std::optional<MatchSituation> decidedFor; // the situation to which the mentality is the answer

    void addTo(StateHash& hash) const
    {
        hash.add(mentality, style, formationStyle, defenceSetting, attackSetting, strength, decidedFor);
    }
};

// The menu with which a human changes the plan while the ball is in play.
struct TacticsMenu
{
    enum class Row : std::uint8_t
    {
        style,
        defence,
        mentality
    };
    Row row = Row::style;
    int rowAxis = 0, valueAxis = 0; // the stick in the previous step: -1, 0 or 1

    void addTo(StateHash& hash) const { hash.add(row, rowAxis, valueAxis); }
};

enum class SubstitutionReason : std::uint8_t
{
    likeForLike = 0,
    injury = 2,
    defensive = 3,
    attacking = 4
};

// The substitutions that the computer makes for tactical reasons. Each is made once in a match at most,
// whichever side makes it.
enum class TacticalChange : std::uint8_t
{
    likeForLike,
    midfield,
    defensive,
    attacking,
    count
};

struct TeamManagerState
{
    std::array<TacticsMenu, 2> menus; // by team
    std::array<bool, std::size_t(TacticalChange::count)> changesMade{};
    SubstitutionReason lastReason = SubstitutionReason::likeForLike;

    void addTo(StateHash& hash) const { hash.add(menus, changesMade, lastReason); }
};
