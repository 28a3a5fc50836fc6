#include "lab/answers/attempt.h"

#include "ai/player/receive/reception.h"
#include "ai/player/receive/touch.h"
#include "geom2d/geometry.h"
#include "geom2d/measure.h"
#include "match/ball/possession.h"
#include "match/control/stick.h"
#include "match/core/events.h"
#include "match/core/movement.h"

namespace Lab
{
namespace
{

constexpr int kLongestWait = 120; // frames

// The kick by the foot in this frame, if any. An event's listener has no state of its own.
struct
{
    PlayerRef kicker;
    float heading = 0;
} lastKick;

void noteKick(GameEvent, const EventPayload& payload)
{
    const PlayEvent event = EVENT_read<PlayEvent>(payload);
    if (!(event.subKind & kTouchInAir))
        lastKick = {event.player, MATCHMATH_heading({}, match().ball.velocity)};
}

// Fingers that stay where they are for that many frames. None or fewer are left out.
struct Hold
{
    Hands hands;
    int frames;
};

// Draws what he does, plays it and takes the time of what comes of it.
class Person
{
public:
    Person(Trial& trial, int number) : m_trial(trial), m_attempt{.number = number}
    {
        constexpr std::uint32_t scatter = 2654435761; // neighbouring seeds begin alike
        m_random.seed(std::uint32_t(number) * scatter);
        EVENT_register(GameEvent::kickMade, noteKick);
    }

    Attempt play()
    {
        constexpr float nearby = 350;
        const auto isNear = [&](const MatchPlayer& other)
        { return m_me != other && PLAYER_distanceTo(other, PLAYER_getPosition(*m_me)) < nearby; };
        if (std::ranges::none_of(match().players, isNear) && draw(0, 1))
            takeLooseBall();
        else
        {
            choose();
            if (actBefore() && m_controller.player == m_me)
                m_attempt.press >= Press::pass ? kick() : run();
        }
        answer(Answer::kicksWithoutPress) = m_kicks;
        return m_attempt;
    }

private:
    int draw(int low, int high) { return low + m_random.next() % (high - low + 1); }

    std::optional<int>& answer(Answer which) { return m_attempt.answers[std::size_t(which)]; }

    Hands push(float way, int buttons = 0) const
    {
        const float stick = m_trial.sight().stickFor(way);
        const bool byKeys = m_trial.seat.setUp().device == Device::keys; // which know eight ways only
        return {byKeys ? std::round(stick * 8) / 8 : stick, buttons};
    }

    Hands handsAfter()
    {
        switch (m_attempt.after)
        {
        case After::letsGo:
            return {};
        case After::turnsAway:
            return push(m_newWay + (draw(0, 1) ? 0.25f : 0.5f));
        default:
            return push(m_newWay, m_attempt.after == After::sprints ? Button::R1 : 0);
        }
    }

    // Plays these fingers until the match has answered. Returns after how many frames, less the uncounted
    // ones before the answer was due, or nothing if play stops or the ball changes hands first.
    template<class Test>
    std::optional<int> follow(std::initializer_list<Hold> holds, int uncounted, Test isAnswered)
    {
        int frame = -uncounted;
        for (const Hold& hold : holds)
            for (int i = 0; i < hold.frames; i++, frame++)
            {
                const PlayerRef steered = m_controller.player;
                lastKick.kicker = nullptr;
                m_trial.step(hold.hands);
                // While he passes, his controller may already steer the receiver.
                m_kicks += lastKick.kicker && (lastKick.kicker == steered || lastKick.kicker == m_me);
                if (isAnswered())
                    return std::max(frame, 0);
                const BallState& ball = match().ball;
                if (match().state.playState != PlayState::open ||
                    (m_hasBall ? ball.controlPlayer != m_me : ball.possessor == m_me))
                    return {};
            }
        return Attempt::kNever;
    }

    void takeLooseBall()
    {
        m_newWay = float(draw(0, 15)) / 16;
        const Vector3 place = PLANE_offset(PLAYER_getPosition(*m_me), float(draw(30, 140)), m_newWay);
        m_attempt.before = Before::looseBall;
        m_attempt.after = After(draw(0, int(After::sprints)));
        if (!FIELD_isOnPitch(place))
            return;
        for (MatchPlayer& player : match().players)
            AI_abortReception(player);
        match().state.expected = {};
        BALL_reset(place, KeepHolder::no);
        match().ball.controlPlayer = nullptr;
        m_hasBall = false;
        const PlayerRef& holder = match().ball.possessor;
        const auto frames = follow({{handsAfter(), kLongestWait}}, 0, [&] { return bool(holder); });
        if (!holder || holder == m_me)
            answer(Answer::looseBall) = frames;
    }

    void choose()
    {
        constexpr float shootingRange = 1300;
        constexpr int outfieldPlayers = 10;
        const Vector3 me = PLAYER_getPosition(*m_me), goal = TEAM_attackedGoal(*m_me->team);
        const Press last = !m_hasBall                                           ? Press::arrowBack
                           : MATCHMATH_planarDistance(me, goal) < shootingRange ? Press::shot
                                                                                : Press::lob;
        // With the second layout, keys have no trick that doesn't clear the ball from one's own half.
        const bool hasTrick =
            m_hasBall && (m_trial.isClassic() || m_trial.seat.setUp().device == Device::pad);
        m_attempt.before = Before(draw(0, int(hasTrick ? Before::trick : Before::letGo)));
        m_attempt.press = Press(draw(int(Press::arrowAside), int(last)));
        if (m_attempt.press < Press::pass)
        {
            m_attempt.after = draw(0, 1) ? After::holds : After::sprints;
            const int eighths = m_attempt.press == Press::arrowAside ? 2 : draw(3, 4);
            m_newWay += float(draw(0, 1) ? eighths : -eighths) / 8;
            return;
        }
        m_attempt.after = After(draw(0, int(After::sprints)));
        const int mate = (m_me->slot - 1 + draw(1, outfieldPlayers - 1)) % outfieldPlayers + 1;
        m_newWay = MATCHMATH_heading(
            me, m_attempt.press == Press::shot ? goal : PLAYER_getPosition(Trial::mate(mate)));
    }

    // Returns false if the match prevents it.
    bool actBefore()
    {
        constexpr int trickFrames = 45;
        const auto follows = [&](std::initializer_list<Hold> holds)
        { return follow(holds, 0, [&] { return m_kicks > 0; }) == Attempt::kNever; };
        const Hands on = push(m_oldWay);
        switch (m_attempt.before)
        {
        case Before::sprinted:
            return follows({{push(m_oldWay, Button::R1), 20}});
        case Before::turned:
        {
            const float way = m_attempt.press >= Press::pass ? m_newWay : m_oldWay + float(draw(1, 7)) / 8;
            return follows({{on, 10}, {push(way), draw(5, 30)}});
        }
        case Before::letGo:
            return follows({{on, 20}, {{}, draw(10, 60)}});
        case Before::trick:
        {
            Hands trick = trickTo(m_trial, Trial::turned(m_oldWay));
            trick.stick = on.stick; // he runs on
            const int wait = draw(1, 30);
            m_trickFrames = trickFrames - wait;
            return follows({{on, 10}, {trick, Trial::kTapFrames}, {on, wait}});
        }
        default:
            return follows({{on, 20}});
        }
    }

    void run()
    {
        constexpr float running = 2, tolerance = 30.0f / 360;
        constexpr int steadyFrames = 4;
        int steady = 0;
        Vector3 from = PLAYER_getPosition(*m_me);
        const auto obeys = [&]
        {
            const Vector3 way = PLAYER_getPosition(*m_me) - from;
            from += way;
            const float off = MATCHMATH_heading({}, way) - m_controller.stickDirection;
            steady = VEC3_length(way) > running && MATCHMATH_absWrapTurn(off) < tolerance ? steady + 1 : 0;
            return m_controller.player != m_me || steady == steadyFrames;
        };
        const auto frames = follow({{handsAfter(), kLongestWait}}, steadyFrames + m_trickFrames, obeys);
        if (m_controller.player == m_me)
            answer(!m_hasBall                          ? Answer::runWithoutBall
                   : m_attempt.before == Before::letGo ? Answer::runAfterPause
                                                       : Answer::runWithBall) = frames;
    }

    void kick()
    {
        const int cross = m_attempt.press != Press::throughBall ? Button::cross
                          : m_trial.isClassic()                 ? Button::cross | Button::L1
                                                                : Button::cross | Button::L2;
        const int buttons = m_attempt.press == Press::lob    ? Button::square
                            : m_attempt.press == Press::shot ? Button::circle
                                                             : cross;
        const int held = m_attempt.press == Press::pass || draw(0, 1) ? draw(3, 6) : draw(9, 18);
        // Fingers that let go of both come up a little apart.
        const int arrowLag = m_attempt.after == After::letsGo      ? draw(-2, 3)
                             : m_attempt.after == After::turnsAway ? draw(1, 10)
                                                                   : 0;
        const int together = held + std::min(arrowLag, 0);
        const Hands arrow = push(m_newWay), after = handsAfter();
        answer(Answer::kick) = follow({{push(m_newWay, buttons), together},
                                       {{{}, buttons}, held - together},
                                       {arrow, arrowLag},
                                       {after, kLongestWait}},
                                      held + m_trickFrames, [&] { return m_kicks > 0; });
        if (m_kicks == 0)
            return;
        const float aim = CONTROL_cameraRelativeAngle(m_controller, *arrow.stick);
        answer(Answer::aim) = int(360 * MATCHMATH_absWrapTurn(lastKick.heading - aim));
        m_kicks = 0; // until now, this kick was the only one
        m_hasBall = false;
        follow({{after, kLongestWait / 2}}, 0, [] { return false; });
    }

    Trial& m_trial;
    const MatchController& m_controller = m_trial.seat.controller();
    const PlayerRef m_me = m_controller.player;
    bool m_hasBall = match().ball.possessor == m_me;
    float m_oldWay = PLAYER_getFacing(*m_me), m_newWay = m_oldWay; // headings on the pitch
    Random16 m_random;
    int m_trickFrames = 0; // that his trick still takes
    int m_kicks = 0;       // by him or whoever else was steered
    Attempt m_attempt;
};

} // namespace

Attempt playAttempt(Trial& trial, int number)
{
    return Person(trial, number).play();
}

} // namespace Lab
