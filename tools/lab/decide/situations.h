// Stored moments of a match, in which one player has the ball: for `lab decide`, `lab assist`, `lab shots`
// and the benchmarks. Both teams play 4-4-2 with equal skills. Places are as the attackers see them: they
// play towards +z, with their left at +x.
#pragma once

#include "ai/team/decide/state.h"
#include "lab/rules/stage.h"

#include <optional>
#include <span>

namespace Lab
{

// A player's place in his team's list.
enum Role
{
    kKeeper,
    kRightBack,
    kRightStopper,
    kLeftStopper,
    kLeftBack,
    kRightWinger,
    kRightHalf,
    kLeftHalf,
    kLeftWinger,
    kRightStriker,
    kLeftStriker
};

struct Placing
{
    Role role;
    float x, z;
};

// A team stands in three lines, apart from those who are placed singly.
struct TeamPlacing
{
    float defenceZ, midfieldZ, attackZ;
    std::vector<Placing> others;
};

struct Situation
{
    std::string_view name, story;
    Role holder;
    float facing; // the holder's, in turns
    TeamPlacing attackers, defenders;

    // What a footballer would do.
    CpuOptionKind expected;
    std::optional<Role> receiver;
    DribbleKind dribble = DribbleKind::DRIBBLE_PLAIN;

    std::optional<Role> containing; // the defender who faces up to the holder, and can fall for a feint
};

std::span<const Situation> situations();
const Situation* findSituation(std::string_view name); // null if there is none

// A match in open play in which nobody blunders by chance, unless `withBlunders`.
class SituationStage : public Stage
{
public:
    SituationStage(int half, const std::vector<std::string>& settings, bool withBlunders = false);
    // Places everybody, and returns the holder, who has the ball under control.
    MatchPlayer& arrange(const Situation& situation);
    // Stands the player at the place, facing that way (in turns), and takes him out of his task.
    void stand(MatchPlayer& player, Vector3 place, float facing) const;
    float turnedHeading(float heading) const;

private:
    void placeTeam(Side side, const TeamPlacing& placing);
};

} // namespace Lab
