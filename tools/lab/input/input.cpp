// lab input              a window that shows what keys, mouse and pads become, until Escape is pressed
// lab input --steps N    the same for N steps with a script in place of the devices
//
// A line for every change: what the devices say, what of it goes into the input frame, and what a match
// controller gets.

#include "file/config.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "input/mapping.h"
#include "lab/lab.h"
#include "platform/window.h"
#include "system/settings.h"
#include "system/threads.h"

namespace
{

// Index of the Escape key in the array that KEYBOARD_getstate returns; the loop of the window
// looks it up there.
constexpr std::uint8_t kEscape = 1;

// Cuts the text at 127 characters, since snprintf stays within the buffer and ends the text
// itself. The values pass through C varargs, so hand over plain numbers and char pointers, not a
// std::string.
std::string format(const char* form, auto... values)
{
    char text[128];
    std::snprintf(text, sizeof text, form, values...);
    return text;
}

std::string describeKeys()
{
    std::string text;
    const auto keys = KEYBOARD_getstate();
    for (int i = 0; i < int(keys.size()); ++i)
        if (keys[i])
            text += (text.empty() ? "" : " + ") + PLATFORM_keyName(i);
    return text.empty() ? "keyboard" : text;
}

std::string describePad(const PadBlock& pad)
{
    std::string text = BUTTONS_name(pad.buttons);
    if (pad.flags & PadBlock::analogue)
        text += format(" stick %d %d, %d %d", pad.stickX, pad.stickY, pad.secondX, pad.secondY);
    return text;
}

// Reads the decoded values by index: 0 to 3 are the two sticks, 6 to 17 the actions, 22 the
// heading and 23 the style. The rest is not printed. Each action becomes one character, which is a
// digit only while its value is from 0 to 9.
std::string describeSnapshot(const PadSnapshot& snapshot)
{
    const auto& v = snapshot.values;
    std::string text = format("%4d %4d %4d %4d  ", v[0], v[1], v[2], v[3]);
    for (int i = 6; i < 18; ++i)
        text += char('0' + v[i]);
    return text + format("  %d, style %d", v[22], v[23]);
}

// Compares the present frame of machine 0 with `before`, which has to be a copy taken ahead of
// INPUTSYS_fetch. Device names and mouse position are read live, so call this straight after the
// fetch.
void showChanges(int step, const InputFrame& before)
{
    const MachineBlock &now = INPUTSYS_getframe().machines[0], &then = before.machines[0];
    if (now.pointer != then.pointer)
    {
        const InputPointer pointer = InputPointer::unpack(now.pointer);
        const MouseState& mouse = MOUSE_getstate();
        // Indexed by pointer.change, so the order of the texts must follow its values 0, 1 and 2.
        static constexpr const char* kChanges[] = {"", ", released", ", pressed"};
        std::printf("%6d  %-34s %-40s\n", step, format("mouse %d, %d", mouse.x, mouse.y).c_str(),
                    format("pointer %d, %d%s", pointer.x, pointer.y, kChanges[pointer.change]).c_str());
    }
    // Not compared with the frame before: the same character typed in two steps running has to
    // give two lines.
    if (now.typed)
        std::printf("%6d  %-34s typed %u\n", step, "", unsigned(now.typed));
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
    {
        const PadBlock &block = now.pads[pad], &old = then.pads[pad];
        if (std::memcmp(&block, &old, sizeof block) == 0)
            continue;
        // The first pad is labelled with the keys held down, the others with the name of their
        // device.
        const std::string device = pad == 0 ? describeKeys() : INPUT_getstate(pad).name;
        std::printf("%6d  %d %-32s %-40s %s\n", step, pad + 1, device.c_str(),
                    block.flags & PadBlock::present ? describePad(block).c_str() : "not there",
                    describeSnapshot(PADSNAPSHOT_decode(block)).c_str());
    }
}

// Two hands on the keys, a click, and a pad that comes, plays and goes.
DeviceState scripted(int step)
{
    static constexpr std::uint8_t kUpArrow = 200, kRightArrow = 205, kD = 32;
    DeviceState state;
    // The script repeats every 60 steps, so step 75 plays the same part as step 15, apart from the
    // id of the pad.
    const int turn = step % 60;
    state.keys[kUpArrow] = turn >= 2 && turn < 12;
    state.keys[kRightArrow] = turn >= 6 && turn < 12;
    state.keys[kD] = turn >= 8 && turn < 10;
    if (turn == 8)
        state.typed = U"d";
    state.mouse = {320, turn < 14 ? 240 : 120, 640, 480, turn >= 16 && turn < 18, false};
    if (turn >= 20 && turn < 50)
    {
        // The id grows with each round, so the pad of step 20 has id 1 and that of step 80 comes
        // as another device with id 2.
        PadDevice pad{.id = 1 + step / 60,
                      .name = "scripted pad",
                      .standard = true,
                      .buttons = turn >= 30 && turn < 34 ? 0b0100u : 0,
                      .up = false,
                      .down = turn >= 40 && turn < 44,
                      .left = false,
                      .right = false,
                      .axes = {}};
        // The first axis climbs from 0 at turn 24 to 11 * 2900 = 31900 at turn 35, which still
        // fits 16 bits. A longer ramp or a steeper one would overflow.
        if (turn >= 24 && turn < 36)
            pad.axes = {std::int16_t((turn - 24) * 2900), -32768};
        state.pads.push_back(pad);
    }
    return state;
}

void runSteps(int steps)
{
    DeviceState state;
    // The callback hands out a reference to the local `state`, so each new script step is seen by
    // the next fetch without setting it again.
    CONTROLLERS_setdevices([&]() -> const DeviceState& { return state; });
    for (int step = 0; step < steps; ++step)
    {
        state = scripted(step);
        const InputFrame before = INPUTSYS_getframe();
        INPUTSYS_fetch();
        showChanges(step, before);
    }
    // Must happen before `state` goes out of scope, or the input system would keep a callback into
    // a dead variable.
    CONTROLLERS_setdevices(nullptr);
}

int runWindow()
{
    const auto window = WINDOW_open("Keys, mouse and pads: Escape ends", 640, 480, WindowStyle::framed);
    if (!window || !WINDOW_hasScreen())
    {
        std::printf("There is no screen, so nothing can be pressed: --steps 60 plays a script.\n");
        return 1;
    }
    setmainwindow(window.get());
    bool open = true;
    // Only a close message is answered with true: the assignment yields false, and the negation
    // turns that into true while `open` ends the loop.
    setwindowhandler([&](const WindowMessage& message)
                     { return message.kind == WindowMessage::close && !(open = false); });
    for (int step = 0; open && !KEYBOARD_getstate()[kEscape]; ++step)
    {
        WINDOW_pump();
        const InputFrame before = INPUTSYS_getframe();
        INPUTSYS_fetch();
        showChanges(step, before);
        THREAD_sleep(10);
    }
    // The handler refers to the local `open`, so it is taken away before the function returns.
    setwindowhandler(nullptr);
    return 0;
}

int input(const Lab::Arguments& arguments)
{
    CONFIG_load({});
    INPUTSYS_init();
    std::printf("%6s  %-34s %-40s %s\n", "step", "device", "input frame",
                "stick, second stick, actions 6 to 17, heading");
    if (!arguments.has("--steps"))
        return runWindow();
    runSteps(arguments.number("--steps", 60));
    return 0;
}

const Lab::Subject kSubject("input", "keys, mouse and pads side by side with what the match gets of them",
                            {{"--steps N", "runs that many steps with a script in place of the devices"}},
                            input);

} // namespace
