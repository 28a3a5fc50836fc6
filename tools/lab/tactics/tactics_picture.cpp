/*
 * Draws one moment of the match from above, with each player as a dot in the colour of what he has
 * been told to do. drawTactics puts the title together and adds a drawing with the offside line
 * and the players on the pitch; drawOrders draws one player and takes his colour from roleColour.
 * The roles, targets and owner are read from the running match, so a picture shows the state
 * between two steps. printTacticsLegend puts the same colours into words and has to change
 * together with roleColour.
 */
#include "lab/tactics/tactics_picture.h"

#include "ai/team/formation/formation.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/support.h"
#include "ai/team/tactics/view.h"

namespace Lab
{

namespace
{

constexpr Colour kTeal{0, 160, 170}, kBrown{150, 100, 60};

// The first test that fits decides, so the order is part of the meaning. An attacker on a run is
// green even if his target mode is a support point, and a second defender who is closing down is
// orange, not red.
Colour roleColour(const MatchPlayer& player)
{
    if (player.isKeeper())
        return kGrey;
    if (player.team->index == match().tactics.attackingTeam)
    {
        const TargetMode mode = TACTICS_getTargetMode(player);
        if (player.task == Task::runToPoint)
            return kGreen;
        const bool supports = player.task == Task::supportRun || mode == TargetMode::supportPoint ||
                              mode == TargetMode::returnPoint;
        // The ball's owner stays blue even when his task or target mode is one of support.
        return supports && TACTICS_ballOwner() != player ? kTeal : kBlue;
    }
    if (TACTICS_isSecondDefender(player))
        return kOrange;
    if (TACTICS_isOnBall(player) || TACTICS_getTargetMode(player) == TargetMode::closeDown)
        return kRed;
    return TACTICS_isMarking(player) ? kPurple : kBrown;
}

void drawArrow(ShapePicture& picture, Vector3 from, Vector3 to, Colour colour)
{
    constexpr float headLength = 90, headAngle = 0.06f;
    picture.board().line(picture.at(from), picture.at(to), colour, 1.3);
    // An arrow of 60 units stays a plain line, since its head would be longer than the arrow
    // itself. Otherwise two strokes run back from the tip, turned a little to either side of the
    // way to the start.
    if (MATCHMATH_planarDistance(from, to) > headLength)
        for (const float turn : {-headAngle, headAngle})
            picture.board().line(picture.at(to),
                                 picture.at(PLANE_offset(to, headLength, MATCHMATH_heading(to, from) + turn)),
                                 colour, 1.3);
}

void drawOrders(ShapePicture& picture, const MatchPlayer& player)
{
    constexpr double ringRadius = 115;
    const Vector3 position = PLAYER_getPosition(player);
    const Colour colour = roleColour(player);
    // The arrow leads to where the actor is now moving, which is read from the actor and not from
    // the tactical orders. Keepers and a player who is playing the ball get none.
    if (!player.isKeeper() && !TACTICS_isPlayingBall(player))
        drawArrow(picture, position, ACTOR_of(player).getMoveTarget(), colour);
    // A thin line ties a marker to his man, but not during a stoppage.
    if (TACTICS_isMarking(player) && match().state.playState == PlayState::open)
        picture.board().line(picture.at(position),
                             picture.at(PLAYER_getPosition(*TACTICS_roleOf(player).attacker)), kGrey, 0.7);
    // Drawn after the lines, so that the dot covers their ends.
    picture.board().dot(picture.at(position), colour, 6);
    if (TACTICS_ballOwner() == player)
        picture.board().circle(picture.at(position), ringRadius, kBlack, 1);
}

std::string describePlan(const MatchTeam& team)
{
    return FORMATION_displayName(FORMATION_currentIndices()[team.index]) + " setting " +
           std::to_string(int(match().tactics.plans[team.index].defenceSetting));
}

} // namespace

void drawTactics(ShapePicture& picture)
{
    const MatchState& state = match().state;
    const MatchTeam& attackers = TACTICS_attackers();
    // A title reads like "1200  attack to the right against", then the defenders' formation and
    // setting. A stoppage takes the place of the direction, and a side that defends end 0 attacks
    // to the right.
    const std::string title = std::to_string(state.clock.frame) + "  " +
                              (state.playState != PlayState::open ? "stoppage"
                               : attackers.defendedEnd == 0       ? "attack to the right"
                                                                  : "attack to the left") +
                              " against " + describePlan(TACTICS_defenders());
    picture.addDrawn(title,
                     [&]
                     {
                         // The line runs across the full width of the pitch at the depth that the
                         // tactics hold as the offside line.
                         const float x = match().pitch.halfWidth, z = match().tactics.offsideLine;
                         picture.board().line(picture.at({-x, 0, z}), picture.at({x, 0, z}), kOrange, 1);
                         for (const MatchTeam& team : match().teams)
                             for (const PlayerRef player : team.onPitch())
                                 drawOrders(picture, *player);
                     });
}

void printTacticsLegend()
{
    std::printf(
        "attackers: blue in formation, teal supporting, green on a run; a ring marks the ball's owner\n"
        "defenders: red pressing, orange second defender, purple marking, brown in formation\n"
        "the orange line is the offside line\n");
}

} // namespace Lab
