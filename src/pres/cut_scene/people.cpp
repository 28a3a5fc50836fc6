// The people of a cut-scene: how they enter, what its cues make them do, and how they walk.

#include "ai/player/move_groups.h"
#include "anim/match_animation.h"
#include "geom2d/measure.h"
#include "match/ball/possession.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/presentation_cues.h"
#include "match/flow/screens.h"
#include "match/rules/state.h"
#include "pres/cut_scene/scene_state.h"
#include "render/match/frame_capture.h"
#include "render/match/scene_update.h"

namespace Animation
{

namespace
{

// Sends every actor of the match out of sight, not only those of the shot. enterPerson() then
// brings back the ones who are cast, so whoever has no role stays unseen.
void parkEverybody()
{
    const Sequence& stand = *ANIM_findSequence("M_STAND");
    for (VORNActor& actor : match().actors->all)
    {
        actor.setPosition(kOutOfSight);
        // The old target and speed go too, or an actor would walk on from where an earlier order
        // had sent him.
        actor.setMoveTarget(kOutOfSight, true);
        actor.setSpeed(0);
        actor.playSequence(stand, actor.getFacing(), 0);
    }
    BALL_reset(kOutOfSight, KeepHolder::no);
    RM_requestCacheDuplicate();
}

float placedFacing(float facing)
{
    const ScenePlacement& placement = g_scene->placement;
    return MATCHMATH_wrapTurn((placement.mirror ? -facing : facing) + placement.rotation);
}

// Puts the person where the shot begins, in full stride if the scene gives him a speed.
void enterPerson(std::size_t person)
{
    constexpr float kFastestWalk = 2;
    const ScenePerson& written = g_scene->shot->people[person];
    VORNActor& actor = NIS_bodyOf(person);
    actor.setPosition(g_scene->placement.place({written.x, 0, written.z}));
    actor.setFacing(placedFacing(written.facing));
    const MoveGroup& group =
        *ANIM_findMoveGroup(written.speed > kFastestWalk ? "PHASE_MOVEGROUP" : "PLAYER_WALK_MG");
    // Only the fraction counts as phase: person 3 gets 1.11 - 1 = 0.11 of a stride.
    const float phase = float(person) * 0.37f; // so that nobody marches in step
    actor.setNode(ANIM_allocNode<MoveGroupNode>(group, Stride{0, written.speed, phase - std::floor(phase)}),
                  placedFacing(written.facing), 0);
    // The target lies far ahead so that he walks straight on. Without a go or join cue
    // steerPerson() leaves it as it is and only repeats the speed.
    actor.setMoveTarget(actor.getPosition() + MATCHMATH_fromHeading(placedFacing(written.facing), 4000),
                        false);
    actor.setSpeed(written.speed);
    actor.setTargetFacing(placedFacing(written.facing));
    // The camera's smoothed place starts at the real one, or the view would glide in from the
    // origin.
    g_scene->followed[person] = actor.getPosition();
    // steerPerson() sets this speed in each step until a go or join replaces it; left at 0, it
    // would stop him at once.
    g_scene->orders[person].speed = written.speed;
}

constexpr float kBlend = 10;

// Plays the named move or, if the name is empty, a random gesture that fits the flags in `number`.
// The end noted for an earlier move is dropped first, as it would cut the new one short.
void playMove(std::size_t person, const SceneCue& cue)
{
    constexpr int kGestures = 12;
    VORNActor& actor = NIS_bodyOf(person);
    std::optional<int>& end = g_scene->orders[person].moveEnd;
    end.reset();
    const Sequence* const move = cue.move.front()
                                     ? ANIM_findSequence(cue.move.data())
                                     : MOVEGROUP_pickRandomSequence(kGestures, std::uint32_t(cue.number));
    if (!move)
        return;
    // A shot that begins with the move shows it from its first frame, without a cross-fade.
    actor.playSequence(*move, actor.getFacing(), cue.frame > 0 ? kBlend : 0,
                       {.mirror = g_scene->placement.mirror});
    // Without a successor the move would repeat itself, so steerPerson() leaves it at this frame.
    // Begun at frame 30 with a length of 45.8, it ends at 30 + 45 = 75.
    if (move->successorLink.kind == ItemLink::Kind::none)
        end = g_scene->frame + int(move->length());
}

void carryBall(std::size_t person, int frame)
{
    NIS_bodyOf(person).playMoveGroup(*ANIM_findMoveGroup(kCarryStance), frame > 0 ? kBlend : 0);
}

void placeBall(std::size_t person)
{
    VORNActor& actor = NIS_bodyOf(person);
    actor.playSequence(*ANIM_findSequence(kPlaceBallMove), actor.getFacing(), kBlend,
                       {.mirror = g_scene->placement.mirror});
}

// The picture hides the card again when the scene is over.
void showCard(int actor)
{
    // The difference of the two addresses is the person's index, so the reference has to point
    // into this same array.
    ScenePlayer& person = gMatchSetup.player[&RM_getPersonOfActor(actor) - gMatchSetup.player];
    person.bRedCardRight = match().foul.card == Card::red;
    person.bYellowCardRight = !person.bRedCardRight;
}

// The trophy is drawn in place of the ball.
void showCup(std::optional<std::size_t> holder)
{
    constexpr int kTrophyCommand = 4;
    // Posts only when the holder changes, so that NIS_endShot() can call this with nobody even if
    // there was no cup.
    if (g_scene->cupHolder != holder)
        EVENT_post(GameEvent::sceneCommand,
                   SceneCommandEvent{.type = kTrophyCommand, .arguments = {holder.has_value()}});
    g_scene->cupHolder = holder;
}

// The player of the match may have left the pitch, so that somebody else plays his part.
void showAward(int actor)
{
    const PlayerRef best = NIS_findCast(SceneCasting::bestPlayer, 0);
    if (best && best.number() == actor)
        FLOW_showPopup(Popup::bestPlayer);
}

void postSound(int code)
{
    EVENT_post(GameEvent::presentationCue, CueEvent{.code = code});
}

// Lasting sounds end with the shot.
void playSound(int code)
{
    if (code >= kFirstLastingCue)
        g_scene->lastingSounds.push_back(code);
    postSound(code);
}

void endLastingSounds()
{
    // Each lasting sound is ended by the code after its own. The list is emptied in the same go,
    // so a second call posts nothing.
    for (const int code : std::exchange(g_scene->lastingSounds, {}))
        postSound(code + 1);
}

// For `join` this is worked out anew in each step, so that he follows a partner who moves. If
// nobody plays the partner, he is already where he should be.
Vector3 destinationOf(const SceneOrder& order, Vector3 here)
{
    if (order.kind == SceneOrder::Kind::go)
        return order.point;
    return NIS_isCast(order.other) ? NIS_bodyOf(std::size_t(order.other)).getPosition() + order.point : here;
}

// Only asks the body for a speed and a way. Its limits and switches belong to the match, which would go on
// with whatever the scene had set.
void steerPerson(std::size_t person)
{
    constexpr float kBraking = 0.2f, kSlowest = 0.3f, kArrived = 2, kHeadHeight = 92;
    SceneOrder& order = g_scene->orders[person];
    VORNActor& actor = NIS_bodyOf(person);
    if (order.moveEnd && g_scene->frame >= *order.moveEnd)
    {
        order.moveEnd.reset();
        actor.returnToLocomotion();
    }
    const Vector3 here = actor.getPosition();
    if (NIS_isCast(order.watchedPerson))
        actor.lookAt(NIS_bodyOf(std::size_t(order.watchedPerson)).getPosition() + Vector3{0, kHeadHeight, 0});
    // Somebody without a way to go counts as arrived, so that the orders about facing below reach
    // him too.
    bool arrived = order.kind == SceneOrder::Kind::none;
    if (!arrived)
    {
        const Vector3 target = destinationOf(order, here);
        const float left = MATCHMATH_planarDistance(here, target);
        // He counts as arrived once the way he needs to stop covers what is left, so that he does
        // not overrun the point. This is tested in each step: if the partner of a `join` walks
        // away, he sets off again.
        const float speed = actor.getSpeed(), wayToStop = speed * speed / (2 * actor.getAcceleration());
        arrived = left < std::max(wayToStop, kArrived);
        actor.setMoveTarget(target, false);
        // The nearer he is, the slower he goes: with 10 units left at most sqrt(2 * 0.2 * 10) = 2.
        // The lower limit keeps him from creeping at the end.
        actor.setSpeed(arrived ? 0
                               : std::min(std::max(std::sqrt(2 * kBraking * left), kSlowest), order.speed));
        if (!arrived)
            actor.setTargetFacing(target);
    }
    if (!arrived)
        return;
    // Repeated in each step, because a player's own task can still begin during a scene and send him off.
    if (order.kind == SceneOrder::Kind::none)
        actor.setSpeed(order.speed);
    // Reached only after arrival; on the way he faces his target. A written angle goes before a
    // person to face.
    if (order.facing)
        actor.setTargetFacing(*order.facing);
    else if (NIS_isCast(order.facedPerson))
        actor.setTargetFacing(NIS_bodyOf(std::size_t(order.facedPerson)).getPosition());
}

// Whoever runs into the others is pushed aside: gently at first, and without delay where bodies would touch.
void keepPeopleApart()
{
    constexpr float kClosest = 25, kShare = 0.15f, kTouching = 17;
    const std::size_t count = g_scene->shot->people.size();
    // Visits each pair once. Positions are read afresh for each pair, so that earlier pushes
    // count.
    for (std::size_t a = 0; a < count; a++)
        for (std::size_t b = 0; b < a; b++)
        {
            if (!NIS_isCast(int(a)) || !NIS_isCast(int(b)))
                continue;
            const Vector3 from = NIS_bodyOf(b).getPosition(), to = NIS_bodyOf(a).getPosition();
            const float distance = MATCHMATH_planarDistance(from, to);
            if (distance >= kClosest)
                continue;
            // Two people on the same spot have no direction between them, so one is chosen.
            const float heading = distance > 0 ? MATCHMATH_heading(from, to) : 0;
            // Each of the two moves by this much. At a distance of 21 it is 4 * 0.15 = 0.6; at 9
            // it is (17 - 9) / 2 = 4, which brings them to 17 at once.
            const float missing = std::max((kClosest - distance) * kShare, (kTouching - distance) / 2);
            const Vector3 push = MATCHMATH_fromHeading(heading, missing);
            NIS_bodyOf(a).setPosition(to + push);
            NIS_bodyOf(b).setPosition(from - push);
        }
}

} // namespace

// Shot, side and placement must be settled before, since casting and enterPerson() read them. The
// cast comes before the loop, because NIS_isCast() and NIS_bodyOf() look people up in it.
void NIS_enterPeople(const SceneShot& shot)
{
    parkEverybody();
    g_scene->cast = NIS_castShot(shot, g_scene->side, g_scene->roles);
    g_scene->orders.assign(shot.people.size(), {});
    g_scene->followed.assign(shot.people.size(), {});
    for (std::size_t person = 0; person < shot.people.size(); person++)
        if (NIS_isCast(int(person)))
            enterPerson(person);
}

void NIS_applyCue(const SceneCue& cue)
{
    if (cue.kind == SceneCueKind::sound)
        return playSound(cue.number);
    if (cue.kind == SceneCueKind::crowd)
        return EVENT_post(GameEvent::crowdCue, CueEvent{.code = cue.number});
    // The cues below need a body, so those for a role that nobody plays are skipped. Sounds and
    // the crowd have been dealt with above, as they need none.
    if (!NIS_isCast(cue.person))
        return;
    const auto person = std::size_t(cue.person);
    SceneOrder& order = g_scene->orders[person];
    switch (cue.kind)
    {
    case SceneCueKind::go:
    case SceneCueKind::join:
    {
        const bool joins = cue.kind == SceneCueKind::join;
        const Vector3 written{cue.x, 0, cue.z};
        order.kind = joins ? SceneOrder::Kind::join : SceneOrder::Kind::go;
        // The point of a `join` is an offset from the partner, so it is only turned; that of a
        // `go` is a place, and is moved with the scene as well.
        order.point = joins ? g_scene->placement.turn(written) : g_scene->placement.place(written);
        order.other = cue.other;
        order.speed = cue.speed;
        // An angle from an earlier cue would otherwise win over the person whom he is to face on
        // arrival.
        order.facing.reset();
        order.facedPerson = cue.other;
        NIS_bodyOf(person).returnToLocomotion();
        return;
    }
    case SceneCueKind::face:
        order.facing = placedFacing(cue.x);
        order.facedPerson = kNoScenePerson;
        return;
    case SceneCueKind::turnTo:
        order.facing.reset();
        order.facedPerson = cue.other;
        return;
    case SceneCueKind::lookAt:
        order.watchedPerson = cue.other;
        return;
    case SceneCueKind::cup:
        return showCup(person);
    case SceneCueKind::play:
    case SceneCueKind::kick:
        return playMove(person, cue);
    case SceneCueKind::carry:
        return carryBall(person, cue.frame);
    case SceneCueKind::place:
        return placeBall(person);
    case SceneCueKind::award:
        return showAward(g_scene->cast.actors[person]);
    case SceneCueKind::card:
        return showCard(g_scene->cast.actors[person]);
    default:
        return;
    }
}

// Steering only asks for speeds and directions, while keeping apart shifts the positions
// themselves, once everybody has his orders.
void NIS_movePeople()
{
    for (std::size_t person = 0; person < g_scene->shot->people.size(); person++)
        if (NIS_isCast(int(person)))
            steerPerson(person);
    keepPeopleApart();
}

void NIS_carryCup()
{
    constexpr float kBelowHands = 14;
    if (!g_scene->cupHolder)
        return;
    VORNActor& actor = NIS_bodyOf(*g_scene->cupHolder);
    // The ball, in whose place the trophy is drawn, is set midway between the hands and a little
    // lower in each call.
    const Vector3 hands = (actor.getBoneWorldPosition(kLeftHandBone).position +
                           actor.getBoneWorldPosition(kRightHandBone).position) /
                          2;
    BALL_reset(hands - Vector3{0, kBelowHands, 0}, KeepHolder::no);
}

void NIS_endShot()
{
    showCup({});
    endLastingSounds();
}

} // namespace Animation
