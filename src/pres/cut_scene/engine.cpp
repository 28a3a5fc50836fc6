#include "pres/cut_scene/engine.h"

#include "ai/player/move_groups.h"
#include "anim/match_animation.h"
#include "anim/scene/scene_track.h"
#include "geom2d/measure.h"
#include "match/ball/possession.h"
#include "match/core/actors.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/presentation_cues.h"
#include "match/flow/flow_state.h"
#include "match/flow/screens.h"
#include "match/flow/tracker.h"
#include "match/rules/state.h"
#include "pres/cut_scene/casting.h"
#include "pres/cut_scene/conditions.h"
#include "pres/cut_scene/shot_ball.h"
#include "render/match/conditions.h"
#include "render/match/frame_capture.h"
#include "render/match/scene_update.h"
#include "render/scene/match_setup.h"
#include "system/settings.h"

namespace
{

using namespace Animation;

enum class EngineState
{
    idle,
    preparing,
    waiting, // for the match's flow to start it
    playing
};

// What a person does until the next cue.
struct SceneOrder
{
    enum class Kind
    {
        none, // stands, or plays a move
        go,
        join
    };
    Kind kind = Kind::none;
    Vector3 point; // on the pitch; of `join` relative to the other person
    int other = kNoScenePerson;
    float speed = 0;
    std::optional<float> facing;
    int facedPerson = kNoScenePerson, watchedPerson = kNoScenePerson;
    std::optional<int> moveEnd; // frame at which a move that would repeat itself is left
};

struct SceneEngine
{
    ScriptLibrary library;
    EngineState state = EngineState::idle;
    SceneScript* script = nullptr;
    bool hold = false;
    std::vector<const SceneNode*> selection;
    std::size_t nextNode = 0;
    SceneRoles roles;
    int side = 0;
    ScenePlacement placement;

    // The shot that is on.
    const SceneShot* shot = nullptr;
    std::string shotName;
    int frame = 0, lastFrame = 0;
    std::size_t nextCue = 0;
    SceneCast cast;
    std::vector<SceneOrder> orders;
    std::optional<std::size_t> cupHolder;
    ShotBall ball;
    std::vector<int> lastingSounds;
    std::vector<Vector3> followed; // the people's places, smoothed for the camera
    std::optional<CameraView> view;
};
std::unique_ptr<SceneEngine> s_engine;

VORNActor& bodyOf(std::size_t person)
{
    return match().actors->all[std::size_t(s_engine->cast.actors[person])];
}

bool isCast(int person)
{
    return person >= 0 && s_engine->cast.actors[std::size_t(person)] != kNobodyCast;
}

// --- where the scene takes place, and whom it is about

int sideOfScene(CutSceneKind kind)
{
    const FoulRecord& foul = match().foul;
    const auto sideOf = [](PlayerRef player, int otherwise)
    { return player ? player->team->index : otherwise; };
    const int restarting = match().state.restartTeam;
    switch (kind)
    {
    case CutSceneKind::beforePenalty:
    case CutSceneKind::corner:
    case CutSceneKind::freeKick:
        return restarting;
    case CutSceneKind::matchEnd:
    {
        const int winner = MATCHTRACK_getWinner();
        return winner == kNeitherTeam ? 0 : winner;
    }
    case CutSceneKind::goalCelebration:
        return sideOf(NIS_findCast(SceneCasting::charged, 0), 0);
    case CutSceneKind::foul:
    case CutSceneKind::injury:
        return sideOf(foul.offender, 0);
    case CutSceneKind::substitution:
    case CutSceneKind::substitutionProtest:
        return sideOf(match().flow.substituted, 0);
    case CutSceneKind::shootoutGoal:
    case CutSceneKind::shootoutMiss:
        return sideOf(match().state.previousShootoutKicker, 0);
    default:
        return 0;
    }
}

// Scenes that are written for the quarter of +x and +z move to the one that holds the point.
ScenePlacement quarterOf(Vector3 point)
{
    return {.rotation = point.z < 0 ? 0.5f : 0, .mirror = (point.x < 0) != (point.z < 0)};
}

// Scenes that are written around their origin. Their +x side looks to the middle of the pitch, so that the
// camera finds room there.
ScenePlacement around(Vector3 point)
{
    constexpr float kFromLines = 320;
    const Vector3 origin = AI_clampToPitch({point.x, 0, point.z}, kFromLines);
    return {.origin = origin, .rotation = origin.x > 0 ? 0.5f : 0};
}

ScenePlacement placementOf(CutSceneKind kind)
{
    const FoulRecord& foul = match().foul;
    const BallState& ball = match().ball;
    switch (kind)
    {
    case CutSceneKind::beforePenalty:
        return quarterOf({1, 0, ball.restartSpot.z});
    case CutSceneKind::goalCelebration:
    {
        const PlayerRef scorer = NIS_findCast(SceneCasting::charged, 0);
        return quarterOf(scorer ? PLAYER_getPosition(*scorer) : ball.position);
    }
    case CutSceneKind::corner:
        return quarterOf(ball.outPoint);
    case CutSceneKind::foul:
        return around(foul.offender ? PLAYER_getPosition(*foul.offender) : foul.position);
    case CutSceneKind::injury:
    case CutSceneKind::freeKick:
        return around(foul.position);
    default:
        return {};
    }
}

// Returns how much further out than the written lines those of the pitch lie.
Vector3 offsetOf(SceneAnchor anchor)
{
    const bool touchLine = anchor == SceneAnchor::touchLine || anchor == SceneAnchor::corner;
    const bool goalLine = anchor == SceneAnchor::goalLine || anchor == SceneAnchor::corner;
    return {touchLine ? match().pitch.halfWidth - kWrittenHalfPitch[0] : 0, 0,
            goalLine ? match().pitch.halfLength - kWrittenHalfPitch[1] : 0};
}

// The first role that names a player of the scene's side, or of the other one, settles which side that is.
void settleSide(const SceneShot& shot, CutSceneKind kind)
{
    s_engine->side = sideOfScene(kind);
    if (kind == CutSceneKind::matchEnd || kind == CutSceneKind::shootoutGoal ||
        kind == CutSceneKind::shootoutMiss)
        return;
    for (const ScenePerson& person : shot.people)
    {
        const bool own = person.side == SceneSide::own;
        const PlayerRef player = own || person.side == SceneSide::other
                                     ? NIS_findCast(person.casting, own ? s_engine->side : 1 - s_engine->side)
                                     : PlayerRef();
        if (!player)
            continue;
        s_engine->side = own ? player->team->index : 1 - player->team->index;
        return;
    }
}

// --- people

void parkEverybody()
{
    const Sequence& stand = *ANIM_findSequence("M_STAND");
    for (VORNActor& actor : match().actors->all)
    {
        actor.setPosition(kOutOfSight);
        actor.setMoveTarget(kOutOfSight, true);
        actor.setSpeed(0);
        actor.playSequence(stand, actor.getFacing(), 0);
    }
    BALL_reset(kOutOfSight, KeepHolder::no);
    RM_requestCacheDuplicate();
}

float placedFacing(float facing)
{
    const ScenePlacement& placement = s_engine->placement;
    return MATCHMATH_wrapTurn((placement.mirror ? -facing : facing) + placement.rotation);
}

// Puts the person where the shot begins, in full stride if the scene gives him a speed.
void enterPerson(std::size_t person)
{
    constexpr float kFastestWalk = 2;
    const ScenePerson& written = s_engine->shot->people[person];
    VORNActor& actor = bodyOf(person);
    actor.setPosition(s_engine->placement.place({written.x, 0, written.z}));
    actor.setFacing(placedFacing(written.facing));
    const MoveGroup& group =
        *ANIM_findMoveGroup(written.speed > kFastestWalk ? "PHASE_MOVEGROUP" : "PLAYER_WALK_MG");
    const float phase = float(person) * 0.37f; // so that nobody marches in step
    actor.setNode(ANIM_allocNode<MoveGroupNode>(group, Stride{0, written.speed, phase - std::floor(phase)}),
                  placedFacing(written.facing), 0);
    actor.setMoveTarget(actor.getPosition() + MATCHMATH_fromHeading(placedFacing(written.facing), 4000),
                        false);
    actor.setSpeed(written.speed);
    actor.setTargetFacing(placedFacing(written.facing));
    s_engine->followed[person] = actor.getPosition();
    s_engine->orders[person].speed = written.speed;
}

constexpr float kBlend = 10;

void playMove(std::size_t person, const SceneCue& cue)
{
    constexpr int kGestures = 12;
    VORNActor& actor = bodyOf(person);
    std::optional<int>& end = s_engine->orders[person].moveEnd;
    end.reset();
    const Sequence* const move = cue.move.front()
                                     ? ANIM_findSequence(cue.move.data())
                                     : MOVEGROUP_pickRandomSequence(kGestures, std::uint32_t(cue.number));
    if (!move)
        return;
    // Nobody sees how he got there when the shot begins with the move.
    actor.playSequence(*move, actor.getFacing(), cue.frame > 0 ? kBlend : 0,
                       {.mirror = s_engine->placement.mirror});
    if (move->successorLink.kind == ItemLink::Kind::none)
        end = s_engine->frame + int(move->length());
}

void carryBall(std::size_t person, int frame)
{
    bodyOf(person).playMoveGroup(*ANIM_findMoveGroup(kCarryStance), frame > 0 ? kBlend : 0);
}

void placeBall(std::size_t person)
{
    VORNActor& actor = bodyOf(person);
    actor.playSequence(*ANIM_findSequence(kPlaceBallMove), actor.getFacing(), kBlend,
                       {.mirror = s_engine->placement.mirror});
}

// The picture hides the card again when the scene is over.
void showCard(int actor)
{
    ScenePlayer& person = gMatchSetup.player[&RM_getPersonOfActor(actor) - gMatchSetup.player];
    person.bRedCardRight = match().foul.card == Card::red;
    person.bYellowCardRight = !person.bRedCardRight;
}

// The trophy is drawn in place of the ball.
void showCup(std::optional<std::size_t> holder)
{
    constexpr int kTrophyCommand = 4;
    if (s_engine->cupHolder != holder)
        EVENT_post(GameEvent::sceneCommand,
                   SceneCommandEvent{.type = kTrophyCommand, .arguments = {holder.has_value()}});
    s_engine->cupHolder = holder;
}

void carryCup()
{
    constexpr float kBelowHands = 14;
    if (!s_engine->cupHolder)
        return;
    VORNActor& actor = bodyOf(*s_engine->cupHolder);
    const Vector3 hands = (actor.getBoneWorldPosition(kLeftHandBone).position +
                           actor.getBoneWorldPosition(kRightHandBone).position) /
                          2;
    BALL_reset(hands - Vector3{0, kBelowHands, 0}, KeepHolder::no);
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
        s_engine->lastingSounds.push_back(code);
    postSound(code);
}

// Also when somebody skips the scene.
void endLastingSounds()
{
    for (const int code : std::exchange(s_engine->lastingSounds, {}))
        postSound(code + 1);
}

void applyCue(const SceneCue& cue)
{
    if (cue.kind == SceneCueKind::sound)
        return playSound(cue.number);
    if (cue.kind == SceneCueKind::crowd)
        return EVENT_post(GameEvent::crowdCue, CueEvent{.code = cue.number});
    if (!isCast(cue.person))
        return;
    const auto person = std::size_t(cue.person);
    SceneOrder& order = s_engine->orders[person];
    switch (cue.kind)
    {
    case SceneCueKind::go:
    case SceneCueKind::join:
    {
        const bool joins = cue.kind == SceneCueKind::join;
        const Vector3 written{cue.x, 0, cue.z};
        order.kind = joins ? SceneOrder::Kind::join : SceneOrder::Kind::go;
        order.point = joins ? s_engine->placement.turn(written) : s_engine->placement.place(written);
        order.other = cue.other;
        order.speed = cue.speed;
        order.facing.reset();
        order.facedPerson = cue.other;
        bodyOf(person).returnToLocomotion();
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
        return showAward(s_engine->cast.actors[person]);
    case SceneCueKind::card:
        return showCard(s_engine->cast.actors[person]);
    default:
        return;
    }
}

Vector3 destinationOf(const SceneOrder& order, Vector3 here)
{
    if (order.kind == SceneOrder::Kind::go)
        return order.point;
    return isCast(order.other) ? bodyOf(std::size_t(order.other)).getPosition() + order.point : here;
}

void steerPerson(std::size_t person)
{
    constexpr float kBraking = 0.2f, kSlowest = 0.3f, kArrived = 2, kHeadHeight = 92,
                    kSceneAcceleration = 0.25f;
    SceneOrder& order = s_engine->orders[person];
    VORNActor& actor = bodyOf(person);
    if (order.moveEnd && s_engine->frame >= *order.moveEnd)
    {
        order.moveEnd.reset();
        actor.returnToLocomotion();
    }
    const Vector3 here = actor.getPosition();
    if (isCast(order.watchedPerson))
        actor.lookAt(bodyOf(std::size_t(order.watchedPerson)).getPosition() + Vector3{0, kHeadHeight, 0});
    bool arrived = order.kind == SceneOrder::Kind::none;
    if (!arrived)
    {
        const Vector3 target = destinationOf(order, here);
        const float left = MATCHMATH_planarDistance(here, target);
        const float speed = actor.getSpeed(), wayToStop = speed * speed / (2 * kSceneAcceleration);
        arrived = left < std::max(wayToStop, kArrived);
        actor.setMaxSpeed(std::max(order.speed, 1.0f));
        actor.setAcceleration(kSceneAcceleration);
        actor.setMoveTarget(target, false);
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
    if (order.facing)
        actor.setTargetFacing(*order.facing);
    else if (isCast(order.facedPerson))
        actor.setTargetFacing(bodyOf(std::size_t(order.facedPerson)).getPosition());
}

// Whoever runs into the others is pushed aside: gently at first, and without delay where bodies would touch.
void keepPeopleApart()
{
    constexpr float kClosest = 25, kShare = 0.15f, kTouching = 17;
    const std::size_t count = s_engine->shot->people.size();
    for (std::size_t a = 0; a < count; a++)
        for (std::size_t b = 0; b < a; b++)
        {
            if (!isCast(int(a)) || !isCast(int(b)))
                continue;
            const Vector3 from = bodyOf(b).getPosition(), to = bodyOf(a).getPosition();
            const float distance = MATCHMATH_planarDistance(from, to);
            if (distance >= kClosest)
                continue;
            const float heading = distance > 0 ? MATCHMATH_heading(from, to) : 0;
            const float missing = std::max((kClosest - distance) * kShare, (kTouching - distance) / 2);
            const Vector3 push = MATCHMATH_fromHeading(heading, missing);
            bodyOf(a).setPosition(to + push);
            bodyOf(b).setPosition(from - push);
        }
}

// --- the camera

Vector3 scenePoint(const std::array<float, 3>& point, int person)
{
    const Vector3 written{point[0], point[1], point[2]};
    return isCast(person) ? s_engine->followed[std::size_t(person)] + s_engine->placement.turn(written)
                          : s_engine->placement.place(written);
}

CameraView viewOfKey(const SceneCameraKey& key)
{
    CameraView view{.position = scenePoint(key.eye, key.eyeOf),
                    .target = scenePoint(key.target, key.targetOf)};
    const float distance = VEC3_distance(view.position, view.target);
    view.fieldOfView = key.width > 0 ? CAMERA_fieldOfViewFor(key.width, distance) : key.fieldOfView;
    return view;
}

void updateView()
{
    constexpr float kSmoothing = 0.2f, kSceneNear = 16;
    for (std::size_t i = 0; i < s_engine->followed.size(); i++)
        if (isCast(int(i)))
            s_engine->followed[i] += (bodyOf(i).getPosition() - s_engine->followed[i]) * kSmoothing;

    const std::vector<SceneCameraKey>& keys = s_engine->shot->camera;
    std::size_t next = 0;
    while (next < keys.size() && keys[next].frame <= s_engine->frame)
        next++;
    const SceneCameraKey& from = keys[next > 0 ? next - 1 : 0];
    CameraView view = viewOfKey(from);
    if (next > 0 && next < keys.size() && !keys[next].cut)
    {
        const float share = float(s_engine->frame - from.frame) / float(keys[next].frame - from.frame);
        view = CAMERA_blendViews(view, viewOfKey(keys[next]), CAMERA_smoothStep(share));
    }
    if (from.cut && from.frame == s_engine->frame)
        RM_requestCacheDuplicate();
    view.near = kSceneNear;
    view.far = kDefaultFar;
    CAMERA_computeAngles(view);
    s_engine->view = view;
}

// --- the course of a script

void startShot(const SceneNode& node)
{
    s_engine->shotName = s_engine->library.text(node.shot.name);
    s_engine->shot = s_engine->library.findShot(s_engine->shotName);
    if (!s_engine->shot)
        return;
    const SceneShot& shot = *s_engine->shot;
    s_engine->frame = node.shot.startFrame;
    s_engine->lastFrame = node.shot.endFrame;
    s_engine->nextCue = 0;
    s_engine->placement = shot.fixed ? ScenePlacement() : placementOf(s_engine->script->kind);
    s_engine->placement.origin += s_engine->placement.turn(offsetOf(shot.anchor));
    showCup({});
    endLastingSounds();
    parkEverybody();
    s_engine->cast = NIS_castShot(shot, s_engine->side, s_engine->roles);
    s_engine->orders.assign(shot.people.size(), {});
    s_engine->followed.assign(shot.people.size(), {});
    for (std::size_t person = 0; person < shot.people.size(); person++)
        if (isCast(int(person)))
            enterPerson(person);
    if (shot.ball)
        BALL_reset(s_engine->placement.place(*shot.ball), KeepHolder::no);
    s_engine->ball.begin(shot, s_engine->placement, s_engine->cast.actors, s_engine->frame,
                         s_engine->lastFrame);
    MATCH_hooks.camera.setShot({.shot = CameraShot::cutScene});
}

void finishScene()
{
    const bool repeats = s_engine->hold && s_engine->script;
    showCup({});
    endLastingSounds();
    s_engine->shot = nullptr;
    s_engine->view.reset();
    s_engine->state = repeats ? EngineState::preparing : EngineState::idle;
    if (repeats)
        return;
    s_engine->script = nullptr;
    BESIM_unfreeze();
    EVENT_post(GameEvent::cutSceneStopped);
}

void playStep()
{
    while (!s_engine->shot)
    {
        if (s_engine->nextNode == s_engine->selection.size())
            return finishScene();
        const SceneNode& node = *s_engine->selection[s_engine->nextNode++];
        if (node.type == SceneNode::Type::transition)
        {
            MATCH_hooks.startTransition(Transition(node.transition.kind), s_engine->side);
            return;
        }
        startShot(node);
    }
    // A sequence that was queued before the scene may still change the camera.
    if (MATCH_hooks.camera.shot() != CameraShot::cutScene)
        MATCH_hooks.camera.setShot({.shot = CameraShot::cutScene});
    const SceneShot& shot = *s_engine->shot;
    while (s_engine->nextCue < shot.cues.size() && shot.cues[s_engine->nextCue].frame <= s_engine->frame)
        applyCue(shot.cues[s_engine->nextCue++]);
    for (std::size_t person = 0; person < shot.people.size(); person++)
        if (isCast(int(person)))
            steerPerson(person);
    keepPeopleApart();
    s_engine->ball.update();
    carryCup();
    updateView();
    if (++s_engine->frame >= s_engine->lastFrame)
        s_engine->shot = nullptr;
}

// Returns the player by whom a script chooses its shots.
PlayerRef findSubject(CutSceneKind kind, PlayerRef bestPlayer)
{
    switch (kind)
    {
    case CutSceneKind::goalCelebration:
        return NIS_findCast(SceneCasting::charged, 0);
    case CutSceneKind::foul:
        return NIS_findCast(SceneCasting::offender, 0);
    case CutSceneKind::corner:
    case CutSceneKind::freeKick:
        return NIS_findCast(SceneCasting::taker, 0);
    case CutSceneKind::injury:
        return NIS_findCast(SceneCasting::injured, 0);
    default:
        return bestPlayer;
    }
}

void prepare()
{
    const PlayerRef bestPlayer = NIS_findCast(SceneCasting::bestPlayer, 0);
    const SceneContext context{.subject = findSubject(s_engine->script->kind, bestPlayer),
                               .bestPlayer = bestPlayer,
                               .night = Lighting(VAR_getint("LIGHTING")) == Lighting::night};
    s_engine->selection = NIS_selectShots(s_engine->script->roots, context);
    s_engine->nextNode = 0;
    s_engine->roles.clear();
    for (const SceneNode* const node : s_engine->selection)
        if (node->type == SceneNode::Type::shot)
            if (const SceneShot* const shot =
                    s_engine->library.findShot(s_engine->library.text(node->shot.name)))
            {
                settleSide(*shot, s_engine->script->kind);
                break;
            }
    s_engine->state = s_engine->hold ? EngineState::playing : EngineState::waiting;
}

} // namespace

void NIS_createEngine()
{
    s_engine = std::make_unique<SceneEngine>();
    s_engine->library.load();
    MATCH_hooks.cutScenes = {.update = NIS_update,
                             .state = NIS_getState,
                             .library = [] { return s_engine->library.entries(); },
                             .queue = NIS_queueScript,
                             .start = [](bool repeat) { NIS_forceStart(repeat); },
                             .stop = NIS_stop,
                             .restorePlayers = NIS_restorePlayers};
}

void NIS_destroyEngine()
{
    MATCH_hooks.cutScenes = {};
    s_engine.reset();
}

void NIS_update()
{
    if (s_engine->state == EngineState::preparing)
        prepare();
    else if (s_engine->state == EngineState::playing)
        playStep();
}

CutSceneState NIS_getState()
{
    switch (s_engine ? s_engine->state : EngineState::idle)
    {
    case EngineState::preparing:
        return s_engine->hold ? CutSceneState::playing : CutSceneState::loading;
    case EngineState::waiting:
        return CutSceneState::ready;
    case EngineState::playing:
        return CutSceneState::playing;
    default:
        return CutSceneState::idle;
    }
}

bool NIS_queueScript(const CutSceneEntry& entry)
{
    std::vector<SceneScript>& scripts = s_engine->library.scripts();
    const auto found = std::ranges::find(scripts, entry.name, &SceneScript::name);
    if (s_engine->state != EngineState::idle || found == scripts.end())
        return false;
    s_engine->script = &*found;
    s_engine->script->timesShown++;
    s_engine->state = EngineState::preparing;
    return true;
}

bool NIS_forceStart(bool hold)
{
    if (s_engine->state != EngineState::waiting)
        return false;
    BESIM_freeze();
    s_engine->hold = hold;
    s_engine->state = EngineState::playing;
    return true;
}

void NIS_stop()
{
    s_engine->hold = false;
    if (s_engine->state == EngineState::playing || s_engine->state == EngineState::preparing)
        finishScene();
    s_engine->state = EngineState::idle;
    s_engine->script = nullptr;
}

void NIS_restorePlayers()
{
    for (VORNActor& actor : match().actors->all)
        actor.resetDampers();
}

std::optional<CameraView> NIS_cameraView()
{
    return s_engine ? s_engine->view : std::nullopt;
}

SceneMoment NIS_currentMoment()
{
    if (!s_engine || !s_engine->shot || !s_engine->script)
        return {};
    const SceneShot& shot = *s_engine->shot;
    const auto next = std::ranges::find_if(shot.camera, [](const SceneCameraKey& key)
                                           { return key.frame > s_engine->frame; });
    return {.script = s_engine->script->name,
            .shot = s_engine->shotName,
            .frame = s_engine->frame,
            .people = shot.people,
            .cast = s_engine->cast.actors,
            .watched = (next == shot.camera.begin() ? next : std::prev(next))->targetOf,
            .side = s_engine->side};
}
