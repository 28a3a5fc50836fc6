#include "pres/replay/director.h"

#include "file/files.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/search.h"
#include "match/rules/state.h"
#include "pres/camera/camera.h"
#include "pres/camera/sources.h"
#include "pres/hud/sketch_pad.h"
#include "pres/replay/highlights.h"
#include "pres/replay/replay_store.h"
#include "system/byte_reader.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/random.h"

namespace
{

constexpr std::int32_t kNormalSpeed = ReplayPosition::kFrame;

struct DirectorScripts
{
    std::vector<DirectorScript> scripts;
    std::vector<DirectorCameraName> cameras;
};
DirectorScripts s_library;

// The event that the script has gone to last.
struct DirectorCursor
{
    int index = 0; // in the chain
    HighlightEvent event;
};

struct PlannedSketch
{
    SGSM::SketchRequest request;
    int wait = 0; // frames until the next one begins
};

struct Director
{
    const DirectorScript* script = nullptr;
    DirectorMoment moment;
    bool playing = false, lost = false; // `lost`: the script asked for an event that the chain does not have
    std::size_t command = 0;
    int framesInCommand = 0;
    std::int32_t speed = kNormalSpeed, startSpeed = kNormalSpeed;
    std::optional<int> targetFrame;
    std::optional<DirectorCursor> cursor;
    DirectorLook look = DirectorLook::ball;
    std::optional<Vector3> spotAfterOut;
    std::vector<PlannedSketch> sketches;
    std::size_t sketchesDrawn = 0;
    int scriptNumber = -1;
};
Director s_director;

// --- the choice of a script

bool matches(const DirectorPatternElement& element, const HighlightEvent& event, bool towardsPositive)
{
    const std::uint32_t zones = towardsPositive ? element.zones : HIGHLIGHT_mirrorZones(element.zones);
    return event.hasAny(element.kinds) && zones & event.zones;
}

const DirectorScript* chooseScript(const DirectorMoment& moment)
{
    constexpr std::size_t kMostRemembered = 5;
    std::vector<const DirectorScript*> best;
    int bestScore = 1;
    for (const DirectorScript& script : s_library.scripts)
    {
        const int score = script.key == moment.key ? HIGHLIGHT_scoreScript(script, moment) : 0;
        if (score < bestScore)
            continue;
        if (std::exchange(bestScore, score) < score)
            best.clear();
        best.push_back(&script);
        if (best.size() > kMostRemembered)
            best.erase(best.begin());
    }
    if (!best.empty())
        return best[std::size_t(RAND_next16()) % best.size()];
    const auto plain =
        std::ranges::find_if(s_library.scripts, [](const DirectorScript& script)
                             { return script.key == DirectorKey::reel && script.pattern.size() == 1; });
    return plain == s_library.scripts.end() ? nullptr : &*plain;
}

// --- commands

const ReplayPosition& position()
{
    return *REPLAY_position();
}

// Makes the next event with one of the kinds the cursor, searching from the present one. Without such an
// event the script ends.
template<class Fits>
bool findEvent(std::uint32_t kinds, int step, Fits fits)
{
    const auto events = s_director.moment.chain.events();
    int index = s_director.cursor ? s_director.cursor->index + step : step > 0 ? 0 : int(events.size()) - 1;
    for (; index >= 0 && index < int(events.size()); index += step)
        if (events[index].hasAny(kinds) && fits(events[index]))
        {
            s_director.cursor = {index, events[index]};
            return true;
        }
    s_director.lost = true;
    return false;
}

bool rewindToEvent(std::uint32_t kinds)
{
    const int now = position().older().frame;
    if (!findEvent(kinds, -1, [&](const HighlightEvent& event) { return event.frame <= now; }))
        return true;
    // The match clock runs on while the recording is suspended, so its frames don't count the recorded steps.
    while (position().older().frame > s_director.cursor->event.frame && !REPLAY_seek(-ReplayPosition::kFrame))
        ;
    return true;
}

// Plays until `before` frames ahead of the next event with one of the kinds.
bool playToEvent(std::uint32_t kinds, int before)
{
    if (!s_director.targetFrame)
    {
        const int now = position().older().frame;
        if (!findEvent(kinds, 1, [&](const HighlightEvent& event) { return event.frame >= now; }))
            return true;
        s_director.targetFrame = s_director.cursor->event.frame - before;
    }
    return position().frame() > float(*s_director.targetFrame) || REPLAY_seek(s_director.speed);
}

bool changeSpeed(std::int32_t speed, int frames)
{
    frames = std::max(frames, 1);
    if (s_director.framesInCommand == frames)
        return true;
    if (s_director.framesInCommand == 0)
        s_director.startSpeed = s_director.speed;
    const float share = float(s_director.framesInCommand + 1) / float(frames);
    s_director.speed = std::int32_t(std::lerp(float(s_director.startSpeed), float(speed), share));
    return REPLAY_seek(s_director.speed);
}

bool selectCamera(std::size_t number, int blend)
{
    constexpr int kMargin = 320;
    constexpr float kBlendUnit = 0.1666667f;
    const CameraOverride choice{
        SubjectChoice{SubjectMode::director}, TargetChoice{CameraTargetMode::latched, kMargin},
        PlacementChoice{PlacementMode::director, PRES_findEntry(s_library.cameras[number].data()),
                        kNoPresEntry},
        TransitionChoice{TransitionMode::chase}};
    if (blend > 1)
    {
        CAMERA_setParam(CameraParam::blendTime, int(float(blend) * kBlendUnit));
        CAMERA_setParam(CameraParam::blendLinear, 0);
    }
    CAMERA_setOverride(choice, blend > 1 ? ShotChange::blend : ShotChange::cut);
    return true;
}

// --- sketches

int actorOf(PlayerRef player)
{
    return player->team->index * ReplayFrameState::kActorsOfSide + player->slot;
}

Vector3 replayedPosition(PlayerRef player)
{
    const StatePair states = *REPLAY_getPlayback();
    const auto actor = std::size_t(actorOf(player));
    const Vector3 from = states.older.placements[actor].position;
    return from + (states.newer.placements[actor].position - from) * states.fraction;
}

// Returns the index of the last event before `end` with one of the kinds, or -1.
int lastBefore(std::span<const HighlightEvent> events, int end, std::uint32_t kinds)
{
    int index = end - 1;
    while (index >= 0 && !events[index].hasAny(kinds))
        index--;
    return index;
}

// Returns the sketches that explain how the shot came about, the first pass first: a ring around who plays
// the ball, an arrow for the ball's way beside a dashed line from where he stands now, and a dashed line for
// the way that the receiver goes with it.
std::vector<PlannedSketch> planSketches(int frames)
{
    using enum MomentKind;
    using SGSM::SketchKind;
    constexpr std::uint32_t kKicks = maskOf(groundPass, lob, header, heelKick, shot);
    constexpr std::size_t kMostSegments = 5;
    constexpr int kRingFrames = 10, kShortestRun = 30;
    const auto events = s_director.moment.chain.events();
    const auto at = [&](int index) -> const HighlightEvent& { return events[index]; };
    const int now = position().older().frame;
    std::vector<std::vector<PlannedSketch>> segments;
    const int finish = lastBefore(events, int(events.size()), maskOf(goal, ballOut));
    const int strike =
        lastBefore(events, finish, maskOf(shot, headerFromSetPiece, heelKickFromSetPiece, shotFromSetPiece));
    if (finish >= 0 && strike >= 0)
        segments.push_back(
            {{{SketchKind::raisedArrow, frames, false, at(strike).playerPosition, at(finish).playerPosition},
              frames}});
    int end = strike;
    while (segments.size() < kMostSegments - 1)
    {
        const int received = lastBefore(events, end, kKicks | maskOf(reception, receptionInAir));
        const int played = lastBefore(events, received, kKicks);
        if (played < 0)
            break;
        const Vector3 to = at(received).playerPosition;
        if (const HighlightEvent& next = at(received + 1); next.frame - at(received).frame > kShortestRun &&
                                                           next.frame > now &&
                                                           !at(received).hasAny(maskOf(header)))
            segments.push_back({{{SketchKind::dashedLine, frames, false, to, next.playerPosition}, frames}});
        if (at(played).frame >= now)
        {
            const PlayerRef passer = TEAM_findPlayerById(at(played).side, at(played).playerId);
            const Vector3 from = at(played).playerPosition, stands = passer ? replayedPosition(passer) : from;
            segments.push_back(
                {{{SketchKind::ring, kRingFrames, false, stands, {}}, kRingFrames},
                 {{SketchKind::curvedArrow, frames, at(played).hasAny(maskOf(lob)), from, to}, 0},
                 {{SketchKind::dashedLine, frames, false, stands, to}, frames}});
        }
        end = played;
    }
    std::vector<PlannedSketch> sketches;
    for (const auto& segment : segments | std::views::reverse)
        sketches.insert(sketches.end(), segment.begin(), segment.end());
    return sketches;
}

bool sketch(int frames)
{
    // Strokes are projected with the view that is drawn, so the camera must have arrived first.
    constexpr int kDefaultFrames = 60, kFramesForCamera = 20;
    frames = frames ? frames : kDefaultFrames;
    if (s_director.framesInCommand == 0)
    {
        SGSM::gSketchPad.Reset();
        EVENT_post(GameEvent::sketchStarted);
        s_director.sketches = planSketches(frames);
        s_director.sketchesDrawn = 0;
        s_director.targetFrame = kFramesForCamera; // counts the frames until the next stroke
    }
    SGSM::gSketchPad.Update(1);
    if (--*s_director.targetFrame > 0)
        return false;
    if (s_director.sketchesDrawn == s_director.sketches.size())
    {
        SGSM::gSketchPad.Reset();
        return true;
    }
    int wait = 0;
    while (wait == 0 && s_director.sketchesDrawn < s_director.sketches.size())
    {
        const PlannedSketch& next = s_director.sketches[s_director.sketchesDrawn++];
        SGSM::gSketchPad.AddSketch(next.request);
        wait = next.wait;
    }
    s_director.targetFrame = wait + 1;
    return false;
}

// Runs one step of the command, or returns true if the command is complete. The next command then runs in the
// same step. So a command that plays the replay must not complete in a step in which it has moved the replay
// on, or the next one could move it on again, and the picture would leave out a recorded step.
bool runCommand(const DirectorCommand& command)
{
    using enum DirectorOperation;
    switch (command.operation)
    {
    case rewindToEvent:
        return ::rewindToEvent(std::uint32_t(command.first));
    case DirectorOperation::rewind:
        REPLAY_seek(-std::int64_t(command.first) * ReplayPosition::kFrame);
        return true;
    case playToEvent:
        return ::playToEvent(std::uint32_t(command.first), 0);
    case playUntilBeforeEvent:
        return ::playToEvent(std::uint32_t(command.first), command.second);
    case playToEnd:
        return REPLAY_seek(s_director.speed);
    case camera:
        return selectCamera(std::size_t(command.first), command.second);
    case look:
        s_director.look = DirectorLook(command.first);
        return true;
    case speed:
        s_director.speed = command.first;
        return true;
    case changeSpeed:
        return ::changeSpeed(command.first, command.second);
    case playFrames:
        return s_director.framesInCommand >= command.first || REPLAY_seek(s_director.speed);
    case transition:
        SGSM::gSketchPad.Reset();
        MATCH_hooks.startTransition(Transition(command.first), s_director.moment.side);
        return true;
    case DirectorOperation::sketch:
        return ::sketch(command.first);
    case cue:
        EVENT_post(GameEvent::directorCue, CueEvent{.code = command.first, .value = command.second});
        return true;
    default:
        return true;
    }
}

bool readScript(ByteReader& file, DirectorScript& script, std::size_t cameras)
{
    const auto header = file.take<DirectorScriptHeader>();
    script.key = header.key;
    if (header.patternLength > kMostPatternElements)
        return false;
    script.pattern = file.take<DirectorPatternElement>(header.patternLength);
    for (DirectorCommand& command : script.commands)
    {
        command = file.take<DirectorCommand>();
        const auto first = std::uint32_t(command.first);
        if (std::uint32_t(command.operation) >= kDirectorOperations ||
            (command.operation == DirectorOperation::camera && first >= cameras) ||
            (command.operation == DirectorOperation::look && first >= kDirectorLooks))
            return false;
    }
    return file.good();
}

// --- where the camera looks

Vector3 replayedBall()
{
    return CAMERA_replayedBall()->position;
}

Vector3 ballUntilOut()
{
    if (const Vector3 ball = replayedBall(); !s_director.spotAfterOut && FIELD_isOnPitch(ball))
        return ball;
    if (!s_director.spotAfterOut)
        s_director.spotAfterOut = match().ball.restartSpot;
    return *s_director.spotAfterOut;
}

PlayerRef personLookedAt(DirectorLook look)
{
    if (!s_director.cursor)
        return {};
    const HighlightEvent& event = s_director.cursor->event;
    if (look <= DirectorLook::playerWaist)
        return TEAM_findPlayerById(event.side, event.playerId);
    return look <= DirectorLook::opponentWaist ? TEAM_findPlayerById(1 - event.side, event.opponentId)
                                               : TEAM_getGoalkeeper(1 - event.side);
}

} // namespace

bool HIGHLIGHT_parseReplayScript(std::span<const std::byte> bytes, std::string_view source)
{
    s_library = {};
    DirectorScripts read;
    ByteReader file(bytes);
    const auto signature = file.take<std::array<std::uint8_t, 12>>();
    const std::size_t count = file.take<std::uint32_t>();
    bool good = signature == kDirectorSignature && count <= kMostDirectorScripts;
    for (std::size_t i = 0; good && i < count; i++)
        good = readScript(file, read.scripts.emplace_back(), kDirectorCameras);
    read.cameras = file.take<DirectorCameraName>(kDirectorCameras);
    for (const DirectorCameraName& name : read.cameras)
        good &= std::ranges::find(name, '\0') != name.end();
    good &= file.good();
    if (good)
        s_library = std::move(read);
    else
        PRINT_message("HIGHLIGHT_loadReplayScript - %s is damaged\n", std::string(source).c_str());
    return good;
}

bool HIGHLIGHT_loadReplayScript(std::string_view path)
{
    const LoadedFile file = APP_loadfile("Pres", path);
    if (!file)
    {
        s_library = {};
        PRINT_message("HIGHLIGHT_loadReplayScript - %s is missing\n", std::string(path).c_str());
        return false;
    }
    const bool good =
        HIGHLIGHT_parseReplayScript({static_cast<const std::byte*>(file.data), file.size}, path);
    MEM_free(file.data);
    return good;
}

std::span<const DirectorScript> HIGHLIGHT_scripts()
{
    return s_library.scripts;
}

DirectorMoment HIGHLIGHT_liveMoment()
{
    const MatchState& state = match().state;
    const FoulRecord& foul = match().foul;
    DirectorMoment moment;
    if (state.playState == PlayState::afterGoal)
        moment = {.key = DirectorKey::goal, .side = match().referee.scoringTeam == 1};
    else if (state.playState == PlayState::offsideCalled && foul.offender)
        moment = {.key = DirectorKey::offside, .side = foul.offender->team->index};
    else if (state.playState == PlayState::foulCalled && foul.offender)
        moment = {.key = DirectorKey::foul, .side = 1 - foul.offender->team->index};
    else if (state.restartKind == PlayState::cornerKick)
        moment = {.key = DirectorKey::save, .side = state.restartTeam};
    else
        moment = {.key = DirectorKey::nearMiss, .side = 1 - state.restartTeam};
    moment.towardsPositive = match().teams[moment.side].defendedEnd == 0;
    moment.chain = HIGHLIGHT_pickNext(moment.side, true);
    return moment;
}

int HIGHLIGHT_scoreScript(const DirectorScript& script, const DirectorMoment& moment)
{
    int score = 0;
    std::size_t left = script.pattern.size();
    for (const HighlightEvent& event : moment.chain.events() | std::views::reverse)
        if (left > 0 && matches(script.pattern[left - 1], event, moment.towardsPositive))
            score += HIGHLIGHT_priorityOf(event.kinds & script.pattern[--left].kinds);
    return left == 0 ? score : 0;
}

bool HIGHLIGHT_startReplay(ReplaySource source)
{
    const int last = s_director.scriptNumber;
    s_director = {.scriptNumber = last};
    const StoredHighlight* const stored =
        source == ReplaySource::storedHighlight ? REPLAY_currentHighlight() : nullptr;
    if (source == ReplaySource::storedHighlight && !stored)
        return false;
    s_director.moment = stored ? DirectorMoment{.key = DirectorKey::reel,
                                                .side = stored->team,
                                                .towardsPositive = stored->towardsPositive,
                                                .chain = stored->events}
                               : HIGHLIGHT_liveMoment();
    s_director.script = chooseScript(s_director.moment);
    if (!s_director.script || !(stored ? REPLAY_startPlayback(stored->clip) : REPLAY_startPlayback()))
        return false;
    s_director.playing = true;
    s_director.scriptNumber = int(s_director.script - s_library.scripts.data());
    CAMERA_setParam(CameraParam::replayPlaying, 1);
    EVENT_post(GameEvent::highlightShown);
    return true;
}

bool HIGHLIGHT_stepScript()
{
    if (!s_director.playing || !REPLAY_isPlaying())
        return true;
    while (!s_director.lost && s_director.command < kDirectorCommands)
    {
        const DirectorCommand& command = s_director.script->commands[s_director.command];
        if (command.operation == DirectorOperation::end)
            return true;
        if (!runCommand(command))
        {
            s_director.framesInCommand++;
            return false;
        }
        // A command that plays for a certain time may have passed any number of events.
        if (command.operation == DirectorOperation::playFrames ||
            command.operation == DirectorOperation::playToEnd ||
            command.operation == DirectorOperation::changeSpeed)
            s_director.cursor.reset();
        s_director.command++;
        s_director.framesInCommand = 0;
        s_director.targetFrame.reset();
    }
    return true;
}

void HIGHLIGHT_reset()
{
    if (!std::exchange(s_director.playing, false))
        return;
    SGSM::gSketchPad.Reset();
    CAMERA_setParam(CameraParam::replayPlaying, 0);
    REPLAY_endPlayback();
    EVENT_post(GameEvent::highlightDone);
}

int HIGHLIGHT_currentScript()
{
    return s_director.scriptNumber;
}

Vector3 HIGHLIGHT_replayTarget()
{
    constexpr float kWaist = 48, kHead = 96;
    using enum DirectorLook;
    if (!REPLAY_isPlaying())
        return match().ball.position;
    const DirectorLook look = s_director.look;
    if (look == ballOnPitch)
        return ballUntilOut();
    const PlayerRef person = look == ball ? PlayerRef() : personLookedAt(look);
    if (!person)
        return replayedBall();
    const bool head = look == playerHead || look == opponentHead || look == keeperHead;
    const bool feet = look == playerFeet || look == opponentFeet || look == keeperFeet;
    return replayedPosition(person) + Vector3{0, head ? kHead : feet ? 0 : kWaist, 0};
}

bool HIGHLIGHT_followsKeeper()
{
    return REPLAY_isPlaying() && s_director.look >= DirectorLook::keeperFeet;
}
