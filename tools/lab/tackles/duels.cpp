#include "lab/tackles/duels.h"

#include "ai/player/defence/organic.h"
#include "ai/player/receive/kick_starters.h"
#include "ai/player/tackle/jostle.h"
#include "ai/player/tackle/shield.h"
#include "ai/player/tackle/side_jostle.h"
#include "ai/player/tackle/slide.h"
#include "ai/player/tackle/table_tackle.h"
#include "ai/player/tackle/tackling.h"
#include "ai/player/tackle/tactical_foul.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/tactics/orders.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/control/stick.h"
#include "match/core/movement.h"

namespace Lab
{

namespace
{

constexpr Vector3 kMidfield = {0, 0, 300};
constexpr int kLongestDuel = 600, kFilmedAfterwards = 45; // frames

Ring::Start drawStart(Random16& dice, Vector3 place = kMidfield)
{
    return {.place = place,
            .speed = between(dice, 3, 6.5f),
            .attackerSkill = int(between(dice, 45, 95)),
            .defenderSkill = int(between(dice, 45, 95))};
}

float eitherSide(Random16& dice, float leastDegrees, float mostDegrees)
{
    const float turn = between(dice, leastDegrees, mostDegrees) / 360;
    return dice.next() & 1 ? turn : -turn;
}

void orderToPress(Ring& ring, bool engaged)
{
    TacticalOrders& orders = TACTICS_ordersOf(ring.defender());
    orders = {};
    orders.tackleChance = true;
    orders.engaged = engaged;
    orders.pace = kPaceFast;
    orders.targetOffset = {0, 0, 130};
}

// A defender who has not challenged by then is called off.
void playOut(Ring& ring, int patience, const std::function<void(int frame)>& script = {})
{
    ring.play(kLongestDuel,
              [&](int frame)
              {
                  if (frame >= patience)
                      TACTICS_ordersOf(ring.defender()).tackleChance = false;
                  else if (script)
                      script(frame);
                  return ring.isDuelling();
              });
    if (ring.film)
        ring.play(kFilmedAfterwards);
}

void contain(Ring& ring, float bearing, bool engaged)
{
    ring.placeDefender(bearing, 220, bearing + 0.5f, 1);
    orderToPress(ring, engaged);
    AI_organicDefenceCheck(ring.defender());
}

void standingFromFront(Ring& ring, Random16& dice)
{
    ring.begin(drawStart(dice));
    contain(ring, eitherSide(dice, 0, 25), true);
    // Half of the attackers try to go round him.
    const float swerve = dice.next() & 1 ? eitherSide(dice, 35, 60) : 0;
    const int swerveFrame = int(between(dice, 0, 25));
    playOut(ring, 150, [&](int frame) { ring.heading = frame >= swerveFrame ? swerve : 0; });
}

void standingFromSide(Ring& ring, Random16& dice)
{
    ring.begin(drawStart(dice));
    contain(ring, eitherSide(dice, 30, 100), true);
    playOut(ring, 200);
}

// A lunge at a ball that lies beyond its holder. He stands: who runs keeps on his feet.
void lungeFromBehind(Ring& ring, Random16& dice)
{
    Ring::Start start = drawStart(dice);
    start.speed = 0;
    ring.begin(start);
    ring.placeDefender(eitherSide(dice, 150, 180), between(dice, 40, 60), 0, 2);
    AI_resolveTackle(ring.defender());
    playOut(ring, 0);
}

void slideFrom(Ring& ring, float bearing, float distance, TackleAttempt kind)
{
    const Vector3 ball = match().ball.position;
    const PlaneHeading place =
        PLANE_distanceheading(PLANE_offset(ball, distance, bearing), PLAYER_getPosition(ring.attacker()));
    ring.placeDefender(place.heading, place.distance, bearing + 0.5f, 6);
    AI_startTackleAttempt(ring.defender(), kind);
}

void slide(Ring& ring, Random16& dice)
{
    ring.begin(drawStart(dice));
    ring.play(int(between(dice, 0, 30)));
    slideFrom(ring, eitherSide(dice, 0, 180), between(dice, 100, 200), TackleAttempt::slide);
    playOut(ring, 0);
}

Ring::Start drawKeeperStart(Random16& dice)
{
    Ring::Start start = drawStart(dice, {0, 0, match().pitch.halfLength - 700});
    start.keeper = true;
    return start;
}

void strip(Ring& ring, Random16& dice)
{
    ring.begin(drawKeeperStart(dice));
    ring.play(int(between(dice, 0, 30)));
    slideFrom(ring, eitherSide(dice, 0, 100), between(dice, 100, 220), TackleAttempt::strip);
    playOut(ring, 0);
}

void runAlongside(Ring& ring, Random16& dice)
{
    Ring::Start start = drawStart(dice);
    start.speed = between(dice, 4, 5.5f);
    ring.begin(start);
    ring.placeDefender(eitherSide(dice, 80, 110), between(dice, 32, 50), 0, start.speed);
    orderToPress(ring, false);
}

void shoulderDuel(Ring& ring, Random16& dice)
{
    runAlongside(ring, dice);
    AITASK_startTackleJostle(ring.defender(), ring.attacker());
    playOut(ring, 200);
}

// A human runs into the dribbler and presses one of the two tackle buttons.
void shoulderTackle(Ring& ring, Random16& dice)
{
    runAlongside(ring, dice);
    MatchController& pad = ring.control(ring.defender());
    const PadAction button = dice.next() & 1 ? PadAction::circle : PadAction::square;
    const int pressFrame = int(between(dice, 15, 60));
    const auto steer = [&](int frame)
    {
        CONTROL_forceDirection(pad, 0, 2);
        if (frame == pressFrame)
            Ring::press(pad, button);
    };
    steer(0);
    AITASK_startTackleJostle(ring.defender(), ring.attacker());
    playOut(ring, 200, steer);
}

void tableTackle(Ring& ring, Random16& dice)
{
    ring.begin(drawStart(dice));
    ring.heading = dice.next() % 4 ? 0 : eitherSide(dice, 45, 90); // a tackler waits for the touch of a turn
    ring.play(int(between(dice, 0, 30)));
    const float bearing = eitherSide(dice, 0, 180);
    ring.placeDefender(bearing, between(dice, 70, 200), bearing + 0.5f, 3);
    AI_startJostleTackle(ring.defender(), ring.attacker(),
                         AI_selectTackleMove(ring.defender(), ring.attacker(), TackleTable::aggressive),
                         TackleAttempt::hard);
    playOut(ring, 0);
}

// A human shields the ball. He holds on, passes, or turns away.
void shielding(Ring& ring, Random16& dice)
{
    Ring::Start start = drawStart(dice, {0, 0, 0});
    start.speed = 0;
    ring.begin(start);
    ring.speed = 4;
    // His back is to the goal that he attacks.
    ACTOR_of(ring.attacker()).setFacing(0.5f);
    BALL_reset({0, 0, -32}, KeepHolder::no);
    MatchController& pad = ring.control(ring.attacker());
    AI_startShield(ring.attacker(), ShieldMode::holder);
    const float bearing = eitherSide(dice, 0, 40);
    ring.placeDefender(bearing, 70, bearing + 0.5f, 1);
    orderToPress(ring, false);
    AI_organicDefenceCheck(ring.defender());
    const int plan = dice.next() % 4, actFrame = int(between(dice, 5, 150));
    const float direction = between(dice, -0.5f, 0.5f);
    playOut(ring, 450,
            [&](int frame)
            {
                ring.heading = direction;
                if (frame == actFrame && plan == 1)
                    AI_startGroundPass(ring.attacker(), PLANE_offset(match().ball.position, 600, direction),
                                       60);
                if (frame >= actFrame && frame < actFrame + 60 && plan >= 2)
                    CONTROL_forceDirection(pad, direction, 2);
                if (frame == actFrame && plan == 3)
                    AI_shieldTurnFromStick(ring.attacker());
            });
}

// The attacker is locked with his marker when a team-mate plays the ball to his feet.
void passIntoJostle(Ring& ring, Random16& dice)
{
    constexpr int kPassFrames = 50, kLocked = 20;
    Ring::Start start = drawStart(dice, {0, 0, 0});
    start.speed = 0;
    ring.begin(start);
    MatchPlayer& passer = *ring.attacker().team->players[5];
    ACTOR_of(ring.attacker()).setFacing(0.5f);
    BALL_reset({between(dice, -100, 100), 0, -600}, KeepHolder::no);
    BALL_setPossessor(passer, Touch::plain);
    ring.placeDefender(eitherSide(dice, 0, 30), 70, 0.5f, 1);
    AI_startJostleTest(ring.attacker(), ring.defender());
    playOut(ring, 300,
            [&](int frame)
            {
                if (frame != kLocked || !AI_isLockedInJostle(ring.attacker()))
                    return;
                BALL_kickToTarget(AI_getShieldTrapPoint(ring.attacker()), kPassFrames, passer, kKickPass);
                BALL_clearPossessor(passer);
                AI_startShieldTrap(ring.attacker(), kPassFrames);
                ring.control(ring.attacker());
            });
}

void feint(Ring& ring, Random16& dice)
{
    Ring::Start start = drawStart(dice);
    start.speed = 4.5f;
    start.attackerSkill = int(between(dice, 60, 99));
    ring.begin(start);
    contain(ring, 0, false);
    const float direction = dice.next() % 3 ? eitherSide(dice, 40, 50) : 0;
    const int feintFrame = int(between(dice, 10, 40));
    playOut(ring, 120,
            [&](int frame)
            {
                if (frame != feintFrame)
                    return;
                AI_requestDribbleTurn(ring.attacker(), direction);
                ring.heading = direction;
            });
}

void block(Ring& ring, Random16& dice)
{
    Ring::Start start = drawStart(dice);
    start.speed = 3;
    ring.begin(start);
    contain(ring, 0, false);
    const float direction = eitherSide(dice, 0, 30);
    playOut(ring, 100,
            [&](int frame)
            {
                if (frame == 20)
                    AI_startGroundPass(ring.attacker(), PLANE_offset(match().ball.position, 900, direction),
                                       70);
            });
}

// Late in the match an attacker runs at a defence that has nobody else behind the ball.
void tacticalFoul(Ring& ring, Random16& dice)
{
    Ring::Start start = drawStart(dice, {0, 0, -300});
    ring.begin(start);
    match().state.clock.matchTime = match().state.periods[0].length * 3 / 2;
    for (MatchPlayer& player : match().players)
        if (!player.isKeeper() && PlayerRef(player) != ring.attacker())
            ACTOR_of(player).setPosition({1200, 0, player.team == ring.attacker().team ? 1000.0f : -1500.0f});
    ACTOR_of(*ring.defender().team->players[2]).setPosition({0, 0, match().pitch.halfLength - 600});
    ring.placeDefender(eitherSide(dice, 10, 40), 300, 0.5f, 0);
    ring.play(90, [](int) { return !CPUAI_tryTacticalFoul(); });
    ring.play(1);
    playOut(ring, 0);
}

constexpr DuelKind kDuelKinds[] = {{"standing, front", standingFromFront},
                                   {"standing, side", standingFromSide},
                                   {"lunge from behind", lungeFromBehind},
                                   {"slide", slide},
                                   {"keeper's strip", strip},
                                   {"shoulder duel", shoulderDuel},
                                   {"shoulder tackle", shoulderTackle},
                                   {"table tackle", tableTackle},
                                   {"shielding", shielding},
                                   {"pass into a jostle", passIntoJostle},
                                   {"feint", feint},
                                   {"block", block},
                                   {"tactical foul", tacticalFoul}};

} // namespace

std::span<const DuelKind> duelKinds()
{
    return kDuelKinds;
}

void playKeeperSlide(Ring& ring, Random16& dice)
{
    ring.begin(drawKeeperStart(dice));
    slideFrom(ring, eitherSide(dice, 100, 170), 110, TackleAttempt::slide);
    ring.play(kLongestDuel, [&](int) { return ring.isDuelling() && !ring.record.foul; });
}

} // namespace Lab
