#include "lab/play/script.h"

#include "geom2d/geometry.h"
#include "geom2d/measure.h"

namespace Lab
{

static constexpr int kTapFrames = 5, kTeamSize = MatchTeam::kPlayers;
static constexpr int kGlanceFrames = 6; // over which speeds are judged
static constexpr float kLateBy = Seat::kReactionFrames;

// Holds the hands like this for that many frames, unless the last press is too recent.
Hands Script::press(Hands hands, int frames, int pauseFrames)
{
    if (m_pauseFrames > 0)
        return {hands.stick};
    m_pressFrames = frames - 1;
    m_pauseFrames = pauseFrames;
    return m_pressed = hands;
}

// Like a person, the script expects whatever moves to go on moving.
Vector3 Script::expected(int player, float frames) const
{
    const Vector3 seen = m_seat.sight().players[player];
    return seen + (seen - m_seat.sight(kGlanceFrames).players[player]) * (frames / kGlanceFrames);
}

Vector3 Script::expectedBall(float frames) const
{
    const Vector3 seen = m_seat.sight().ball;
    return seen + (seen - m_seat.sight(kGlanceFrames).ball) * (frames / kGlanceFrames);
}

// Returns how near to that line the nearest outfield opponent will be after that many frames.
float Script::roomAlong(Vector3 from, Vector3 to, float frames) const
{
    const Vector3 way = AI_diffXZ(to, from);
    float room = std::numeric_limits<float>::max();
    for (int opponent = kTeamSize + 1; opponent < 2 * kTeamSize; opponent++)
    {
        const Vector3 place = expected(opponent, frames);
        const float share = std::clamp(AI_dotXZ(place - from, way) / (AI_dotXZ(way, way) + 1), 0.15f, 1.0f);
        room = std::min(room, MATCHMATH_planarDistance(place, from + way * share));
    }
    return room;
}

bool Script::isOffside(Vector3 place) const
{
    const Sight& sight = m_seat.sight();
    const auto isDeeper = [&](Vector3 opponent) { return (opponent.z - place.z) * sight.goal.z > 0; };
    return std::ranges::count_if(std::span(sight.players).subspan(kTeamSize), isDeeper) < 2;
}

// Returns the place of the team-mate who is nearest to the goal and can be reached safely.
std::optional<Vector3> Script::choosePass() const
{
    constexpr float shortest = 300, longest = 2000, leastRoom = 60, enoughRoom = 350, gainPerRoom = 2;
    const Sight& sight = m_seat.sight();
    const Vector3 from = expected(sight.steered, kLateBy);
    std::optional<Vector3> best;
    float bestGain = std::numeric_limits<float>::lowest();
    for (int mate = 1; mate < kTeamSize; mate++)
    {
        const Vector3 place = expected(mate, kLateBy);
        const float distance = MATCHMATH_planarDistance(from, place), room = roomAlong(from, place, kLateBy);
        const float gain =
            gainPerRoom * std::min(room, enoughRoom) - MATCHMATH_planarDistance(place, sight.goal);
        if (distance > shortest && distance < longest && room > leastRoom && !isOffside(place) &&
            gain > bestGain)
        {
            best = place;
            bestGain = gain;
        }
    }
    return best;
}

// Returns the heading towards the goal, or a little to either side where there is more room.
float Script::chooseRun() const
{
    constexpr float aimBeforeGoal = 0.9f, stride = 400, enoughRoom = 380, roomPerTurn = 600, lineMargin = 100;
    const Sight& sight = m_seat.sight();
    const Vector3 from = expected(sight.steered, kLateBy);
    const float toGoal = MATCHMATH_heading(from, sight.goal * aimBeforeGoal);
    const auto worth = [&](float turn)
    {
        const Vector3 to = PLANE_offset(from, stride, toGoal + turn);
        const float room = AI_isInsidePitch(to, lineMargin) ? roomAlong(from, to, kLateBy) : 0;
        return std::min(room, enoughRoom) - std::fabs(turn) * roomPerTurn;
    };
    return toGoal + std::ranges::max({0.0f, 0.08f, -0.08f, 0.16f, -0.16f}, {}, worth);
}

Hands Script::takeRestart()
{
    constexpr int holdFrames = 20, pauseFrames = 40;
    constexpr float lowRight = -0.1f;
    const Sight& sight = m_seat.sight();
    switch (sight.play)
    {
    case PlayState::kickOff:
    case PlayState::throwIn:
        return press({{}, Button::cross}, kTapFrames, pauseFrames);
    case PlayState::goalKick:
    case PlayState::freeKick:
        return press({{}, Button::cross}, holdFrames, pauseFrames);
    case PlayState::cornerKick:
        return press({{}, Button::circle}, kTapFrames, pauseFrames);
    case PlayState::penaltyKick:
    case PlayState::shootoutKick:
    {
        Hands hands = press({lowRight, Button::circle}, holdFrames, pauseFrames);
        hands.stick = lowRight;
        return hands;
    }
    default:
        return {};
    }
}

Hands Script::attack()
{
    constexpr float shootingRange = 950, shootingWidth = 600, insidePost = 150, lookAhead = 300,
                    pressed = 500, leastGain = 450;
    constexpr int shotFrames = 28, pauseFrames = 25;
    const Sight& sight = m_seat.sight();
    if (sight.steered == 0)
        return press({sight.stickTowards(sight.goal), Button::cross}, kTapFrames, pauseFrames);
    const Vector3 me = expected(sight.steered, kLateBy);
    const float toGoal = MATCHMATH_planarDistance(me, sight.goal);
    if (toGoal < shootingRange && std::fabs(me.x) < shootingWidth)
    {
        const Vector3 nearCorner =
            sight.goal + Vector3{std::copysign(insidePost, sight.players[kTeamSize].x), 0, 0};
        return press({sight.stickFor(MATCHMATH_heading(me, nearCorner)), Button::circle}, shotFrames,
                     kTapFrames);
    }
    const float run = chooseRun();
    if (m_pauseFrames == 0 && roomAlong(me, PLANE_offset(me, lookAhead, run), kLateBy) < pressed)
        if (const auto mate = choosePass();
            mate && MATCHMATH_planarDistance(*mate, sight.goal) < toGoal - leastGain)
            return press({sight.stickFor(MATCHMATH_heading(me, *mate)), Button::cross}, kTapFrames,
                         pauseFrames);
    return {sight.stickFor(run), Button::R1};
}

// The script leaves the choice of defender to the automatic switch, and always calls a second one.
Hands Script::defend()
{
    constexpr float tackleRange = 65, runningSpeed = 8, longestLead = 50;
    constexpr int pauseFrames = 20;
    const Sight& sight = m_seat.sight();
    const Vector3 me = expected(sight.steered, kLateBy);
    const float distance = MATCHMATH_planarDistance(me, expectedBall(kLateBy));
    const float stick = sight.stickFor(
        MATCHMATH_heading(me, expectedBall(kLateBy + std::min(distance / runningSpeed, longestLead))));
    if (sight.holder < kTeamSize)
        return {stick, Button::R1};
    if (distance < tackleRange && m_pauseFrames == 0)
        return press({stick, Button::circle}, kTapFrames, pauseFrames);
    return {stick, Button::R1 | Button::L2};
}

Hands Script::play()
{
    const Sight& sight = m_seat.sight();
    if (sight.holder != Sight::kNobody)
        m_ownBall = sight.holder < kTeamSize;
    if (m_pressFrames > 0)
    {
        m_pressFrames--;
        return m_pressed;
    }
    // The stick stays where it is while the button comes up, because a kick reads it then.
    if (std::exchange(m_pressed.buttons, 0))
        return m_pressed;
    m_pauseFrames = std::max(m_pauseFrames - 1, 0);
    if (sight.steered == Sight::kNobody)
        return {};
    if (sight.play != PlayState::open)
        return takeRestart();
    return m_ownBall ? attack() : defend();
}

} // namespace Lab
