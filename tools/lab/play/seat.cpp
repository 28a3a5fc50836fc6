#include "lab/play/seat.h"

#include "geom2d/geometry.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "input/mapping.h"
#include "input/sides.h"
#include "match/control/controllers.h"
#include "match/control/cues.h"
#include "match/core/commands.h"
#include "match/core/hooks.h"
#include "match/core/movement.h"
#include "pres/camera/camera.h"
#include "system/print.h"
#include "system/settings.h"

namespace Lab
{

void pressKeys(DeviceState& devices, const Hands& hands)
{
    constexpr int upKey = 200, downKey = 208, leftKey = 203, rightKey = 205;
    constexpr float pushed = 0.3827f; // the sine of 22.5 degrees
    devices.keys = {};
    if (hands.stick)
    {
        const auto [up, right] = MATH_sincos(*hands.stick);
        devices.keys[upKey] = up > pushed;
        devices.keys[downKey] = up < -pushed;
        devices.keys[rightKey] = right > pushed;
        devices.keys[leftKey] = right < -pushed;
    }
    int left = hands.buttons;
    for (const KeyBinding& key : INPUTSYS_getmappings().keys)
        if (left & key.button)
        {
            devices.keys[key.scanCode] = 1;
            left &= ~key.button;
        }
}

PadDevice heldPad(int id, const Hands& hands)
{
    constexpr int startButton = 10;
    constexpr float fullPush = 32767;
    PadDevice pad{};
    pad.id = id;
    pad.standard = true;
    const PadClass& layout = INPUTSYS_getmappings().pads[kStandardPadClass];
    for (std::size_t i = 0; i < kMappedButtons.size(); i++)
        if (hands.buttons & kMappedButtons[i] && layout.buttons[i])
            pad.buttons |= 1u << (layout.buttons[i] - 1);
    if (hands.buttons & Button::start)
        pad.buttons |= 1u << (startButton - 1);
    for (std::size_t axis = 0; const std::optional<float> stick : {hands.stick, hands.secondStick})
    {
        pad.axes[axis++] = std::int16_t(stick ? MATH_cos(*stick) * fullPush : 0);
        pad.axes[axis++] = std::int16_t(stick ? -MATH_sin(*stick) * fullPush : 0);
    }
    return pad;
}

float Sight::stickFor(float heading) const
{
    const Vector3 way = MATCHMATH_fromHeading(heading, 1), right = {-intoPicture.z, 0, intoPicture.x};
    return MATH_atan2(AI_dotXZ(way, intoPicture), AI_dotXZ(way, right));
}

float Sight::stickTowards(Vector3 point) const
{
    return stickFor(MATCHMATH_heading(me(), point));
}

std::unique_ptr<Seat> Seat::enter(std::vector<std::string> settings)
{
    settings.insert(settings.begin(), {"HOME_TEAM=1354", "AWAY_TEAM=1354", "OPTIONS/HALF_LENGTH=2"});
    PRINT_enablechannel(PrintChannel::general, false);
    PRINT_enablechannel(PrintChannel::input, false);
    auto seat = std::make_unique<Seat>();
    seat->m_match = HeadlessMatch::enter(settings);
    if (!seat->m_match)
        return nullptr;
    INPUTSYS_loadmappings();
    INPUTSYS_setmode(InputMode::match);
    MATCH_hooks.isPadMissing = INPUTSYS_ismissing;
    return seat;
}

Seat::~Seat()
{
    CONTROLLERS_setdevices(nullptr);
    INPUTSYS_resetsides();
}

void Seat::start(const SeatSetUp& setUp)
{
    m_setUp = setUp;
    m_devices = {};
    m_devices.pads = {heldPad(0, {})};
    cameraHeading = {};
    CONTROLLERS_setdevices([this]() -> const DeviceState& { return m_devices; });
    INPUTSYS_fetch();
    INPUTSYS_resetsides();
    INPUTSYS_assignside(0, InputSide::home, int(setUp.device));
    CAMERA_initForMatch(); // the stick follows the camera, which must not remember the last match
    CONTROLLERS_setcameraheading(0);
    VAR_setint("PAD_STYLE", int(setUp.layout));
    VAR_setint("OPTIONS/DIFFICULTY_LEVEL", setUp.level);
    for (MatchController& controller : match().controllers)
    {
        controller.layout = setUp.layout;
        controller.lockedGroups = {};
    }
    m_match->start(setUp.seed,
                   [&]
                   {
                       match().state.nextPeriod += setUp.period;
                       AICMD_recordSides();
                       AICMD_endFrame();
                   });
    forgetSights();
}

void Seat::step(const Hands& hands)
{
    m_hands = hands;
    if (m_setUp.device == Device::keys)
        pressKeys(m_devices, hands);
    else
        m_devices.pads[0] = heldPad(0, hands);
    step();
}

void Seat::step()
{
    if (cameraHeading)
        CONTROLLERS_setcameraheading(*cameraHeading);
    INPUTSYS_fetch();
    m_match->step();
    m_sights.pop_front();
    m_sights.push_back(look());
    if (observer)
        observer();
}

void Seat::forgetSights()
{
    m_sights.assign(kMemoryFrames + kReactionFrames + 1, look());
}

Sight Seat::look() const
{
    const CameraView* camera = CAMERA_state();
    Sight seen = {.ball = match().ball.position,
                  .steered = controller().player.number(),
                  .holder = match().ball.possessor.number(),
                  .gauge = match().gauges[0].value,
                  .play = match().state.playState,
                  .goal = TEAM_attackedGoal(match().teams[0]),
                  .intoPicture = cameraHeading || !camera
                                     ? MATCHMATH_fromHeading(cameraHeading.value_or(0), -1)
                                     : camera->target - camera->position};
    std::ranges::transform(match().players, seen.players.begin(), PLAYER_getPosition);
    return seen;
}

} // namespace Lab
