#include "gui/screens/replays/replay_viewer.h"

#include "gui/host/integration.h"
#include "gui/screens/button_captions.h"
#include "gui/screens/flow.h"
#include "gui/screens/replays/replay_files.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "input/mapping.h"
#include "input/recording.h"
#include "kiv/host/player.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "pres/camera/camera.h"
#include "pres/hud/button_names.h"
#include "pres/replay/replay_store.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"

namespace
{

// The panel knows the modes by these numbers.
enum class ViewerSpeed
{
    fastRewind,
    slowRewind,
    stopped,
    play,
    slowForward,
    fastForward
};

constexpr int kViewerPads = kPadsOfMachine, kFewestFrames = 3;
constexpr int kSaveKey = 60;         // F2, by scan code
constexpr float kPauseShare = 0.99f; // in a pause, the last moment is what people want to see
constexpr std::uint32_t kCameraButton = Button::triangle, kFastForwardButton = Button::circle,
                        kPlayButton = Button::cross, kFastRewindButton = Button::square,
                        kSlowRewindButton = Button::L1, kSlowForwardButton = Button::R1,
                        kExitButton = Button::start, kHideButton = Button::select;

// Slot 0 is the keyboard, which has keys of its own here: by scan code, whatever the player has mapped.
constexpr std::pair<std::size_t, std::uint32_t> kViewerKeys[] = {{16, kFastRewindButton},  // Q
                                                                 {17, kSlowRewindButton},  // W
                                                                 {30, kSlowForwardButton}, // A
                                                                 {31, kFastForwardButton}, // S
                                                                 {32, kPlayButton},        // D
                                                                 {46, kCameraButton},      // C
                                                                 {62, kHideButton},        // F4
                                                                 {1, kExitButton}};        // Escape

struct CameraMove
{
    int turn = 0, lift = 0, zoom = 0; // in 65536ths of a turn
};

struct ReplayViewer
{
    bool active = false;
    ViewerSpeed speed = ViewerSpeed::stopped;
    CameraStyle style{};
    bool panelHidden = false, exitRequested = false;
    bool saveKeyHeld = false;
    bool haltedBefore = false; // the pause menu had opened the viewer
    InputMode inputMode{};
    int zoomMode = 0;      // 1 while the panel's button zooms in, 2 while it zooms out
    CameraMove cameraMove; // of the last step
    std::array<std::uint32_t, kViewerPads> lastButtons{};
};
ReplayViewer s_viewer;

bool isAtEnd()
{
    return REPLAY_position()->share() >= 1;
}

// Moves to another place in the replay. The camera cuts to the ball there, which it would otherwise follow
// across the pitch.
void jump(std::int64_t distance)
{
    REPLAY_seek(distance);
    CAMERA_setShot(CameraShot::openPlay, ShotChange::cut);
}

void jumpToStart()
{
    jump(-std::int64_t(REPLAY_position()->frames()) * ReplayPosition::kFrame);
}

// At the end, the replay begins anew. So it does from the moment at which a pause shows it first, since
// nothing would be seen of the rest.
void playOn()
{
    constexpr float kNearlyOver = kPauseShare - 0.01f;
    if (REPLAY_position()->share() >= kNearlyOver)
        jumpToStart();
    s_viewer.speed = ViewerSpeed::play;
}

std::int32_t rateOf(ViewerSpeed speed)
{
    constexpr std::int32_t kNormal = ReplayPosition::kFrame;
    switch (speed)
    {
    case ViewerSpeed::fastRewind:
        return -4 * kNormal;
    case ViewerSpeed::slowRewind:
        return isAtEnd() ? -kNormal : -kNormal / 4;
    case ViewerSpeed::play:
        return kNormal;
    case ViewerSpeed::slowForward:
        return kNormal / 4;
    case ViewerSpeed::fastForward:
        return 4 * kNormal;
    case ViewerSpeed::stopped:
        break;
    }
    return 0;
}

void setCameraStyle(CameraStyle style)
{
    s_viewer.style = style;
    if (CAMERA_getStyle() != style)
        CAMERA_setStyle(style);
}

void nextCamera()
{
    using enum CameraStyle;
    constexpr std::array kCycle = {action, endToEnd, side, broadcast, tele};
    const auto present = std::ranges::find(kCycle, s_viewer.style);
    setCameraStyle(present == kCycle.end() || present + 1 == kCycle.end() ? kCycle.front() : present[1]);
}

// Linked machines and recorded sessions know of the keyboard only what its player's buttons are mapped to.
bool hasKeysOfItsOwn(int pad)
{
    return pad == 0 && !MATCH_hooks.link.isActive() && !RECORDING_isActive();
}

std::uint32_t readViewerButtons(int pad)
{
    if (!hasKeysOfItsOwn(pad))
        return INPUTSYS_readpad(pad, FE_menuMachine);
    std::uint32_t buttons = 0;
    for (const auto& [scanCode, button] : kViewerKeys)
        buttons |= KEYBOARD_getstate()[scanCode] ? button : 0;
    return buttons;
}

void updatePad(int pad)
{
    const std::uint32_t now = readViewerButtons(pad);
    const std::uint32_t before = std::exchange(s_viewer.lastButtons[pad], now);
    const std::uint32_t pressed = now & ~before, released = before & ~now;
    constexpr std::uint32_t kHeldButtons =
        kFastRewindButton | kSlowRewindButton | kSlowForwardButton | kFastForwardButton;
    const bool playing = s_viewer.speed != ViewerSpeed::stopped;
    if (now & kFastRewindButton)
        s_viewer.speed = ViewerSpeed::fastRewind;
    else if (now & kSlowRewindButton)
        s_viewer.speed = ViewerSpeed::slowRewind;
    else if (now & kSlowForwardButton)
        s_viewer.speed = ViewerSpeed::slowForward;
    else if (now & kFastForwardButton)
        s_viewer.speed = ViewerSpeed::fastForward;
    else if (released & kHeldButtons || (pressed & kPlayButton && playing))
        s_viewer.speed = ViewerSpeed::stopped;
    else if (pressed & kPlayButton)
        playOn();
    if (pressed & kCameraButton)
        nextCamera();
    s_viewer.panelHidden ^= (pressed & kHideButton) != 0;
    s_viewer.exitRequested |= (pressed & kExitButton) != 0;
}

// Dragging with the left button turns the camera, and with the right one it zooms: the faster, the further
// the pointer is from the middle. The panel's strip at the bottom belongs to the panel.
CameraMove readMouse()
{
    constexpr float kPanelShare = 0.22135417f, kDegree = 182.04445f;
    const MouseState& mouse = MOUSE_getstate();
    if (!s_viewer.panelHidden && mouse.y >= mouse.height - int(float(mouse.height) * kPanelShare))
        return {};
    const int dx = mouse.x - mouse.width / 2, dy = 2 * (mouse.y - mouse.height / 2);
    CameraMove move;
    if (mouse.left)
        move = {int(float(-dx) * kDegree / 90), int(float(-2 * dy) * kDegree / 90), 0};
    if (mouse.right)
        move.zoom = int(float(dy / 8) * kDegree / 80);
    return move;
}

CameraMove readKeys()
{
    enum ScanCode
    {
        minus = 12,
        plus = 13,
        keypadMinus = 74,
        keypadPlus = 78,
        up = 200,
        left = 203,
        right = 205,
        down = 208
    };
    constexpr int kStep = 182;
    const auto keys = KEYBOARD_getstate();
    return {2 * kStep * (keys[right] - keys[left]), 2 * kStep * (keys[up] - keys[down]),
            kStep * ((keys[minus] | keys[keypadMinus]) - (keys[plus] | keys[keypadPlus]))};
}

// Mouse, keys, sticks and the panel's zoom buttons take over the camera. Over a linked match, everybody looks
// around for himself, and the machine that has opened the viewer plays the replay.
void updateFreeCamera()
{
    constexpr int kCentre = 127, kDeadZone = 49, kZoomStep = 182;
    constexpr float kTurnRate = 182.04445f * 0.0125f, kZoomRate = 182.04445f * 0.01f;
    enum Axis
    {
        zoomAxis = 1,
        turnAxis = 2,
        liftAxis = 3
    };
    const auto deviation = [](int pad, int axis)
    {
        const int value = INPUTSYS_getpadaxis(pad, axis, MATCH_hooks.link.localMachine()) - kCentre;
        return std::abs(value) > kDeadZone ? float(value) : 0.0f;
    };
    const CameraMove mouse = readMouse(), keys = readKeys();
    int turn = mouse.turn + keys.turn, lift = mouse.lift + keys.lift, zoom = mouse.zoom + keys.zoom;
    if (s_viewer.zoomMode)
        zoom += s_viewer.zoomMode == 1 ? -kZoomStep : kZoomStep;
    for (int pad = 1; pad < kViewerPads; pad++)
    {
        turn += int(deviation(pad, turnAxis) * kTurnRate);
        lift += int(deviation(pad, liftAxis) * kTurnRate);
        zoom += int(deviation(pad, zoomAxis) * kZoomRate);
    }
    s_viewer.cameraMove = {turn, lift, zoom};
    if (!turn && !lift && !zoom)
        return;
    setCameraStyle(CameraStyle::userOrbit);
    CAMERA_adjustUserView(turn, lift, zoom);
}

std::string minutesAndSeconds(int frames)
{
    constexpr int kFramesPerSecond = 60;
    const int seconds = frames / kFramesPerSecond;
    char time[16];
    std::snprintf(time, sizeof time, "%02d:%02d", seconds / 60, seconds % 60);
    return time;
}

FeReply answerReplay(const FeArgs&)
{
    FeReply reply;
    if (!s_viewer.active)
        return reply;
    const ReplayPosition& position = *REPLAY_position();
    FEREPLY_addString(reply, "time", minutesAndSeconds(position.older().frame)); // since the match was loaded
    FEREPLY_addString(reply, "played", minutesAndSeconds(int(position.share() * float(position.frames()))));
    FEREPLY_addFloat(reply, "percent", position.share() * 100);
    FEREPLY_addInt(reply, "zoom", s_viewer.cameraMove.zoom);
    FEREPLY_addInt(reply, "xrot", s_viewer.cameraMove.turn);
    FEREPLY_addInt(reply, "yrot", s_viewer.cameraMove.lift);
    FEREPLY_addInt(reply, "camera", CAMERA_getStyle() ? int(*CAMERA_getStyle()) : -1);
    FEREPLY_addBool(reply, "camera_down",
                    std::ranges::any_of(s_viewer.lastButtons,
                                        [](std::uint32_t buttons) { return buttons & kCameraButton; }));
    FEREPLY_addBool(reply, "save_down", s_viewer.saveKeyHeld);
    FEREPLY_addInt(reply, "replay_speed", int(s_viewer.speed));
    FEREPLY_addBool(reply, "hide_panel", s_viewer.panelHidden);
    FEREPLY_addInt(reply, "save_state", int(FEREPLAY::saveState()));
    FEREPLY_addBool(reply, "can_save", FEREPLAY::canSave());
    return reply;
}

int availableFrames()
{
    const ReplayClip* const file = FEREPLAY::shownFile();
    return file ? file->frames() : REPLAY_getFrameCount();
}

void requestViewer(const FeArgs&)
{
    if (s_viewer.active || availableFrames() < kFewestFrames)
        return;
    EVENT_post(GameEvent::replayViewerMoved);
    EVENT_post(GameEvent::replayViewerOpened);
}

template<ViewerSpeed speed>
void changeSpeed(const FeArgs&)
{
    if (s_viewer.active)
        s_viewer.speed = speed;
}

// Goes to the start and stops there, or goes to `percent` of the replay, which then plays on if it did.
void goTo(const FeArgs& arguments)
{
    if (!s_viewer.active)
        return;
    if (!FEARGS_getString(arguments, "percent"))
    {
        jumpToStart();
        s_viewer.speed = ViewerSpeed::stopped;
        return;
    }
    const float share = float(std::clamp(FEARGS_getInt(arguments, "percent"), 0, 100)) / 100;
    const float frames = (share - REPLAY_position()->share()) * float(REPLAY_position()->frames() - 1);
    jump(std::int64_t(frames * ReplayPosition::kFrame));
}

void chooseCamera(const FeArgs& arguments)
{
    const int style = FEARGS_getIntOr(arguments, "game_replay_camera", 0);
    if (s_viewer.active && style >= 0 && style < kCameraStyles)
        setCameraStyle(CameraStyle(style));
}

const DataHandler kReplayAvailable("game_replay_available",
                                   [](const FeArgs&)
                                   {
                                       FeReply reply;
                                       FEREPLY_addBool(reply, "replay", availableFrames() >= kFewestFrames);
                                       return reply;
                                   });
const DataHandler kReplayActive("replay_active",
                                [](const FeArgs&) { return FeReply(availableFrames() > 5 ? "1" : "0"); });
const DataHandler kSaveEnabled("enable_save_replay",
                               [](const FeArgs&) { return FeReply(FEREPLAY::canSave() ? "1" : "0"); });
// Names what does the same as each of the panel's buttons, on the controller that was used last.
FeReply answerReplayButtons(const FeArgs&)
{
    constexpr std::uint32_t kSave = 0; // only a key saves
    constexpr std::uint32_t kPanel[] = {kFastRewindButton,  kSlowRewindButton,  kPlayButton,   kPlayButton,
                                        kSlowForwardButton, kFastForwardButton, kCameraButton, kSave,
                                        kExitButton};
    const int pad = INPUT_findcontroller(FE_lastControllers[std::size_t(INPUTSYS_thisMachine)]).value_or(0);
    FeReply reply;
    for (int i = 0; i < int(std::size(kPanel)); ++i)
    {
        DeviceButton button;
        if (kPanel[i] == kSave)
            button = {kKeyboardClass, pad == 0 ? kSaveKey : 0};
        else if (hasKeysOfItsOwn(pad))
            button = {kKeyboardClass, int(std::ranges::find(kViewerKeys, kPanel[i],
                                                            &std::pair<std::size_t, std::uint32_t>::second)
                                              ->first)};
        else
            button = HUD_findButton(pad, Button::Mask(kPanel[i]), ButtonUse::play);
        FE_addButtonName(reply, "button", i, HUD_nameButton(button, NameLength::cap));
    }
    return reply;
}

const DataHandler kReplayData("data_replay", answerReplay);
const DataHandler kReplayButtons("data_replay_buttons", answerReplayButtons);
const CommandHandler kEnterViewer("game_replay_enter", requestViewer);
const CommandHandler kSaveReplay("game_replay_save", [](const FeArgs&) { FEREPLAY::saveReplay(); });
const CommandHandler kExitViewer("game_replay_exit", [](const FeArgs&) { FEREPLAY::exitViewer(); });
const CommandHandler kPlay("game_replay_play",
                           [](const FeArgs&)
                           {
                               if (s_viewer.active)
                                   playOn();
                           });
const CommandHandler kStop("game_replay_stop", changeSpeed<ViewerSpeed::stopped>);
const CommandHandler kFastForward("game_replay_fforward", changeSpeed<ViewerSpeed::fastForward>);
const CommandHandler kFastRewind("game_replay_frewind", changeSpeed<ViewerSpeed::fastRewind>);
const CommandHandler kSlowForward("game_replay_sforward", changeSpeed<ViewerSpeed::slowForward>);
const CommandHandler kSlowRewind("game_replay_srewind", changeSpeed<ViewerSpeed::slowRewind>);
const CommandHandler kGoTo("game_replay_reset", goTo);
const CommandHandler kChooseCamera("game_replay_camera", chooseCamera);
const CommandHandler kNextCamera("game_replay_next_cam",
                                 [](const FeArgs&)
                                 {
                                     if (s_viewer.active)
                                         nextCamera();
                                 });
const CommandHandler kZoomIn("game_replay_zoom_in", [](const FeArgs&) { s_viewer.zoomMode = 1; });
const CommandHandler kZoomOut("game_replay_zoom_out", [](const FeArgs&) { s_viewer.zoomMode = 2; });
const CommandHandler kEndZoom("game_replay_end_zoom", [](const FeArgs&) { s_viewer.zoomMode = 0; });
const CommandHandler kHidePanel("game_replay_hide", [](const FeArgs&) { s_viewer.panelHidden = true; });
const CommandHandler kShowPanel("game_replay_show", [](const FeArgs&) { s_viewer.panelHidden = false; });

const ShellStep kOpenForMatch(MatchEntry::replay, "replay viewer",
                              [] { MATCH_hooks.replay.openViewer = FEREPLAY::enterViewer; });
const ShellStep kStepViewer(MatchStep::replayViewer, "replay viewer", FEREPLAY::updatePanel);
const ShellStep kCloseWithMatch(MatchEnd::simulation, "replay viewer", FEREPLAY::exitViewer);

} // namespace

void FEREPLAY::enterViewer()
{
    const ReplayClip* const file = shownFile();
    if (s_viewer.active || availableFrames() < kFewestFrames ||
        !(file ? REPLAY_startPlayback(*file) : REPLAY_startPlayback()))
        return;
    // The match may go on behind the viewer, and a new period forgets what was recorded.
    EVENT_register(GameEvent::replayEnded, [](GameEvent, const EventPayload&) { exitViewer(); });
    forgetSaveState();
    std::uint32_t& flags = match().state.flags;
    s_viewer = {.active = true,
                .style = CAMERA_getStyle().value_or(CameraStyle::action),
                .haltedBefore = (flags & kMatchHalted) != 0,
                .inputMode = INPUTSYS_getmode()};
    flags |= kMatchHalted;
    MATCH_hooks.popups.reset();
    INPUTSYS_setmode(InputMode::menu);
    // The button that has chosen "Replay" may still be held, and is not for the viewer.
    for (int pad = 0; pad < kViewerPads; pad++)
        s_viewer.lastButtons[pad] = readViewerButtons(pad);
    VAR_pushint("OPTIONS/VISUALINDICATORS", 0);
    if (KIVINTEGRATION_isRunning())
    {
        FE_setUiOverMatch(true);
        KivLoadMovieInto("pause/b12", "_level0");
    }
    CAMERA_setParam(CameraParam::replayPlaying, 1);
    CAMERA_setShot(CameraShot::openPlay, ShotChange::cut);
    if (file)
        return playOn();
    REPLAY_seek(
        std::int64_t(float(REPLAY_position()->frames()) * (kPauseShare - 1) * ReplayPosition::kFrame));
}

void FEREPLAY::updatePanel()
{
    // A match that only shows a file has nothing else to do.
    if (shownFile() && BE_exitReason == ExitReason::none)
        enterViewer();
    if (!s_viewer.active)
        return;
    for (int pad = 0; pad < kViewerPads; pad++)
        updatePad(pad);
    if (s_viewer.exitRequested)
        return exitViewer();
    if (!std::exchange(s_viewer.saveKeyHeld, CONTROLLERS_iskeyheld(kSaveKey)) && s_viewer.saveKeyHeld)
        saveReplay();
    updateFreeCamera();
    if (const std::int32_t rate = rateOf(s_viewer.speed); rate != 0 && REPLAY_seek(rate))
        s_viewer.speed = ViewerSpeed::stopped;
}

void FEREPLAY::exitViewer()
{
    if (!std::exchange(s_viewer.active, false))
        return;
    REPLAY_endPlayback(); // the flow then restores the camera
    INPUTSYS_setmode(s_viewer.inputMode);
    VAR_popint("OPTIONS/VISUALINDICATORS");
    if (KIVINTEGRATION_isRunning())
    {
        KivLoadMovieInto("", "_level0");
        FE_setUiOverMatch(s_viewer.haltedBefore);
    }
    if (shownFile())
    {
        if (BE_exitReason == ExitReason::none) // the program may be ending
            BE_exitReason = ExitReason::frontEnd;
        return;
    }
    if (!s_viewer.haltedBefore)
    {
        match().state.flags &= ~kMatchHalted;
        return;
    }
    if (KIVINTEGRATION_isRunning())
    {
        FE_nextScreen = "pause/B1_pause";
        FE_loadGlobalMovie();
    }
    EVENT_post(GameEvent::replayViewerClosed);
}

bool FEREPLAY::isActive()
{
    return s_viewer.active;
}
