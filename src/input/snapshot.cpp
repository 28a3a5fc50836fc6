#include "input/snapshot.h"

#include "input/controllers.h"

static constexpr Button::Mask kOfActions[] = {Button::triangle, Button::circle, Button::cross, Button::square,
                                              Button::L2,       Button::R1,     Button::L1,    Button::R2};
static constexpr int kFirstButton = 6;
static constexpr std::int16_t kDigitalStyle = 3, kAnalogueStyle = 4;
static constexpr int kSecondStickPushed = 64; // half way: what counts as a push where only -1, 0 and 1 do

static std::int16_t pushed(int deviation)
{
    return std::int16_t((deviation >= kSecondStickPushed) - (deviation <= -kSecondStickPushed));
}

PadSnapshot PADSNAPSHOT_decode(const PadBlock& pad)
{
    PadSnapshot snapshot;
    if (!(pad.flags & PadBlock::present))
        return snapshot;
    auto& values = snapshot.values;
    const auto held = [&](int button) { return std::int16_t((pad.buttons & button) != 0); };
    const auto deviation = [](std::uint8_t axis) { return std::int16_t(axis - kStickCentre); };

    if (pad.flags & PadBlock::analogue)
    {
        std::ranges::transform(std::array{pad.stickX, pad.stickY, pad.secondX, pad.secondY}, values.begin(),
                               deviation);
        values[23] = kAnalogueStyle;
    }
    else
    {
        values[0] = std::int16_t(held(Button::right) - held(Button::left));
        values[1] = std::int16_t(held(Button::up) - held(Button::down));
        values[2] = pushed(deviation(pad.secondX));
        values[3] = pushed(deviation(pad.secondY));
        values[23] = kDigitalStyle;
    }
    std::ranges::transform(kOfActions, values.begin() + kFirstButton, held);
    // Escape is start in a match and triangle in the menus. The press that ends a pause must not play the
    // ball.
    if (held(Button::start))
        values[kFirstButton] = 0;
    values[14] = held(Button::select);
    values[15] = held(Button::L3);
    values[17] = held(Button::R3);
    values[18] = (pad.flags & kPadStyleFlag) != 0;
    // The stick pushed up, a quarter turn, is to lead away from the camera, half a turn from its own heading.
    const int heading = pad.cameraHeading + 256;
    values[22] = std::int16_t(heading > 512 ? heading - 1024 : heading);
    return snapshot;
}
