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

struct Kick
{
    PlayerRef kicker;
    float heading;
};
std::vector<Kick> kicks; // by the foot; an event's listener has no state of its own

void noteKick(GameEvent, const EventPayload& payload)
{
    const PlayEvent event = EVENT_read<PlayEvent>(payload);
    if (!(event.subKind & kTouchInAir))
        kicks.push_back({event.player, MATCHMATH_heading({}, match().ball.velocity)});
}

class Person
{
public:
    Person(Trial& trial, int number) : m_trial(trial), m_me(controller().player)
    {
        constexpr std::uint32_t scatter = 2654435761; // neighbouring seeds begin alike
        m_random.seed(std::uint32_t(number) * scatter);
        m_oldWay = m_newWay = PLAYER_getFacing(*m_me);
        m_hasBall = match().ball.possessor == m_me;
        kicks.clear();
        EVENT_register(GameEvent::kickMade, noteKick);
    }

    Attempt play();

private:
    MatchController& controller() const { return match().controllers[int(m_trial.seat.setUp().device)]; }
    int draw(int low, int high) { return low + m_random.next() % (high - low + 1); }
    Hands push(float way, int buttons = 0) const { return {m_trial.sight().stickFor(way), buttons}; }
    std::optional<int>& answer(Answer which) { return m_attempt.answers[std::size_t(which)]; }

    bool isAlone() const;
    void choose();
    bool step(const Hands& hands, int frames = 1);
    bool actBefore();
    void run();
    void kick();
    void takeLooseBall();

    Trial& m_trial;
    Random16 m_random;
    const PlayerRef m_me;
    float m_oldWay, m_newWay; // headings on the pitch
    bool m_hasBall;
    int m_busyFrames = 0; // until his trick has ended
    int m_kicksWithoutPress = 0;
    Attempt m_attempt;
};

bool Person::isAlone() const
{
    constexpr float nearby = 350;
    return std::ranges::none_of(
        match().players, [&](const MatchPlayer& other)
        { return m_me != other && PLAYER_distanceTo(other, PLAYER_getPosition(*m_me)) < nearby; });
}

void Person::choose()
{
    constexpr float shootingRange = 1300;
    constexpr int outfieldPlayers = 10;
    const Vector3 goal = TEAM_attackedGoal(*m_me->team);
    const Press last = !m_hasBall                                       ? Press::arrowBack
                       : PLAYER_distanceTo(*m_me, goal) < shootingRange ? Press::shot
                                                                        : Press::lob;
    // With the second layout, keys have no trick that doesn't clear the ball from one's own half.
    const bool hasTrick = m_hasBall && (m_trial.isClassic() || m_trial.seat.setUp().device == Device::pad);
    m_attempt.before = Before(draw(0, int(hasTrick ? Before::trick : Before::letGo)));
    m_attempt.press = Press(draw(int(Press::arrowAside), int(last)));
    m_attempt.after = After(draw(0, int(After::sprints)));
    const MatchPlayer& receiver =
        Trial::mate((m_me->slot - 1 + draw(1, outfieldPlayers - 1)) % outfieldPlayers + 1);
    if (m_attempt.press >= Press::pass)
        m_newWay = MATCHMATH_heading(PLAYER_getPosition(*m_me),
                                     m_attempt.press == Press::shot ? goal : PLAYER_getPosition(receiver));
    else
    {
        m_attempt.after = draw(0, 1) ? After::holds : After::sprints;
        const int eighths = m_attempt.press == Press::arrowAside ? 2 : draw(3, 4);
        m_newWay += float(draw(0, 1) ? eighths : -eighths) / 8;
    }
}

// Returns false if play has stopped or the ball has changed hands.
bool Person::step(const Hands& hands, int frames)
{
    bool goesOn = true;
    for (int frame = 0; frame < frames; frame++)
    {
        const PlayerRef steered = controller().player;
        const std::size_t kicksBefore = kicks.size();
        m_trial.step(hands);
        for (std::size_t i = kicksBefore; i < kicks.size(); i++)
            m_kicksWithoutPress += kicks[i].kicker == steered;
        goesOn &= match().state.playState == PlayState::open &&
                  (m_hasBall ? match().ball.controlPlayer == m_me : match().ball.possessor != m_me);
    }
    return goesOn;
}

bool Person::actBefore()
{
    constexpr int trickFrames = 45;
    const Hands on = push(m_oldWay);
    switch (m_attempt.before)
    {
    case Before::sprinted:
        return step(push(m_oldWay, Button::R1), 20);
    case Before::turned:
        return step(on, 10) &&
               step(push(m_attempt.press >= Press::pass ? m_newWay : m_oldWay + float(draw(1, 7)) / 8),
                    draw(5, 30));
    case Before::letGo:
        return step(on, 20) && step({}, draw(10, 60));
    case Before::trick:
    {
        Hands trick = trickTo(m_trial, Trial::turned(m_oldWay));
        trick.stick = on.stick;
        const int waits = draw(1, 30);
        m_busyFrames = trickFrames - waits;
        return step(on, 10) && step(trick, Trial::kTapFrames) && step(on, waits);
    }
    default:
        return step(on, 20);
    }
}

void Person::run()
{
    constexpr float running = 2, tolerance = 30.0f / 360;
    constexpr int steadyFrames = 4;
    std::optional<int>& frames = answer(!m_hasBall                          ? Answer::runWithoutBall
                                        : m_attempt.before == Before::letGo ? Answer::runAfterPause
                                                                            : Answer::runWithBall);
    const Hands hands = push(m_newWay, m_attempt.after == After::sprints ? Button::R1 : 0);
    int steady = 0;
    for (int frame = 0; frame < kLongestWait; frame++)
    {
        const Vector3 from = PLAYER_getPosition(*m_me);
        if (!step(hands) || controller().player != m_me)
            return;
        const Vector3 to = PLAYER_getPosition(*m_me);
        const float off = MATCHMATH_heading(from, to) - controller().stickDirection;
        const bool obeys =
            MATCHMATH_planarDistance(from, to) > running && MATCHMATH_absWrapTurn(off) < tolerance;
        steady = obeys ? steady + 1 : 0;
        if (steady == steadyFrames)
        {
            frames = std::max(frame - steadyFrames - m_busyFrames, 0);
            return;
        }
    }
    frames = Attempt::kNever;
}

void Person::kick()
{
    const int modifier = m_attempt.press != Press::throughBall ? 0
                         : m_trial.isClassic()                 ? Button::L1
                                                               : Button::L2;
    const int button = m_attempt.press == Press::lob    ? Button::square
                       : m_attempt.press == Press::shot ? Button::circle
                                                        : Button::cross;
    const int held = m_attempt.press == Press::pass || draw(0, 1) ? draw(3, 6) : draw(9, 18);
    // Fingers that let go come up a little before or after the button.
    const int arrowHeld = m_attempt.after == After::letsGo      ? std::max(held + draw(-3, 3), 1)
                          : m_attempt.after == After::turnsAway ? held + draw(1, 10)
                                                                : held + kLongestWait;
    const float otherWay = m_newWay + (draw(0, 1) ? 0.25f : 0.5f);
    if (modifier && !step(push(m_newWay, modifier), 3))
        return;
    float aim = m_newWay;
    for (int frame = 0; frame < held + kLongestWait; frame++)
    {
        Hands hands = frame < arrowHeld                     ? push(m_newWay)
                      : m_attempt.after == After::turnsAway ? push(otherWay)
                                                            : Hands{};
        hands.buttons = frame < held ? button | modifier : m_attempt.after == After::sprints ? Button::R1 : 0;
        const bool goesOn = step(hands);
        if (frame < std::min(held, arrowHeld))
            aim = controller().stickDirection; // keys know eight ways only
        if (!kicks.empty() && kicks.front().kicker == m_me)
        {
            answer(Answer::kick) = std::max(frame - held - m_busyFrames, 0);
            answer(Answer::aim) = int(360 * MATCHMATH_absWrapTurn(kicks.front().heading - aim));
            m_kicksWithoutPress = 0; // until now, this kick was the only one
            hands.buttons = 0;
            step(hands, kLongestWait / 2);
            return;
        }
        if (!goesOn)
            return;
    }
    answer(Answer::kick) = Attempt::kNever;
}

void Person::takeLooseBall()
{
    m_attempt.before = Before::looseBall;
    m_attempt.after = After(draw(0, int(After::sprints)));
    const float way = float(draw(0, 15)) / 16;
    const Vector3 place = PLANE_offset(PLAYER_getPosition(*m_me), float(draw(30, 140)), way);
    if (!FIELD_isOnPitch(place))
        return;
    for (MatchPlayer& player : match().players)
        AI_abortReception(player);
    match().state.expected = {};
    BALL_reset(place, KeepHolder::no);
    match().ball.controlPlayer = nullptr;
    m_hasBall = false;
    const Hands hands = m_attempt.after == After::letsGo      ? Hands{}
                        : m_attempt.after == After::turnsAway ? push(way + 0.5f)
                        : m_attempt.after == After::sprints   ? push(way, Button::R1)
                                                              : push(way);
    int frame = 0;
    while (frame < kLongestWait && step(hands) && !match().ball.possessor)
        frame++;
    if (!match().ball.possessor || match().ball.possessor == m_me)
        answer(Answer::looseBall) = frame < kLongestWait ? frame : Attempt::kNever;
}

Attempt Person::play()
{
    if (isAlone() && draw(0, 1))
        takeLooseBall();
    else
    {
        choose();
        if (actBefore() && controller().player == m_me)
            m_attempt.press >= Press::pass ? kick() : run();
    }
    answer(Answer::kicksWithoutPress) = m_kicksWithoutPress;
    return m_attempt;
}

} // namespace

bool canAttempt(const Seat& seat)
{
    const PlayerRef me = match().controllers[int(seat.setUp().device)].player,
                    holder = match().ball.possessor;
    return match().state.playState == PlayState::open && me && !me->isKeeper() && holder &&
           (holder == me || holder->team != me->team);
}

Attempt playAttempt(Trial& trial, int number)
{
    return Person(trial, number).play();
}

} // namespace Lab
