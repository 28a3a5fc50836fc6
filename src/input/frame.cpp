#include "input/frame.h"

#include "input/controllers.h"

std::string BUTTONS_name(std::uint16_t buttons)
{
    // In the order of their bits.
    static constexpr const char* kNames[] = {" triangle", " circle", " cross", " square", " L1", " R1",
                                             " L2",       " R2",     " start", " select", " L3", " R3",
                                             " up",       " down",   " right", " left"};
    std::string text;
    for (std::size_t i = 0; i < std::size(kNames); ++i)
        text += buttons >> i & 1 ? kNames[i] : "";
    return text;
}

static constexpr int kPointerEnd = 2047;

static int signedBits(std::uint32_t word, int first, int count)
{
    return std::int32_t(word << (32 - first - count)) >> (32 - count);
}

std::uint32_t InputPointer::packed() const
{
    return (std::uint32_t(x) & 0xFFF) | (std::uint32_t(y) & 0xFFF) << 12 | std::uint32_t(change) << 26;
}

InputPointer InputPointer::unpack(std::uint32_t word)
{
    const int change = signedBits(word, 26, 4);
    return {std::clamp(signedBits(word, 0, 12), -kPointerEnd, kPointerEnd),
            std::clamp(signedBits(word, 12, 12), -kPointerEnd, kPointerEnd),
            change == released || change == pressed ? Change(change) : none};
}

// Two keys can be pressed in opposite directions at once, which a stick or direction pad can't. Such a pair
// is removed.
static std::uint16_t withoutOpposites(std::uint16_t buttons)
{
    for (const int pair : {Button::up | Button::down, Button::left | Button::right})
        if ((buttons & pair) == pair)
            buttons = std::uint16_t(buttons & ~pair);
    return buttons;
}

static PadBlock clamped(PadBlock pad)
{
    if (!(pad.flags & PadBlock::present))
        return {};
    pad.flags &= PadBlock::present | PadBlock::analogue | kPadStyleFlag;
    pad.unused = 0;
    pad.buttons = withoutOpposites(pad.buttons);
    pad.ownButtons = withoutOpposites(pad.ownButtons);
    pad.cameraHeading = std::clamp<std::int16_t>(pad.cameraHeading, -511, 512);
    return pad;
}

void INPUTFRAME_clamp(InputFrame& frame)
{
    // In match frames. Over the slowest link that can still be played over, records are this old. One that
    // was read before the match began would seem much older.
    constexpr std::uint16_t oldest = 50;
    for (MachineBlock& machine : frame.machines)
    {
        machine.pointer = InputPointer::unpack(machine.pointer).packed();
        if (const std::uint32_t sign = machine.typed; sign > 0x10FFFF || (sign >= 0xD800 && sign <= 0xDFFF))
            machine.typed = 0;
        machine.age = std::min(machine.age, oldest);
        std::ranges::transform(machine.pads, machine.pads.begin(), clamped);
    }
}
