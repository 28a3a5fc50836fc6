#include "match/control/pad_actions.h"

namespace
{

using MappingTable = std::array<ActionKind, 24>;

// One digit an action, the value of its ActionKind; blanks only group them.
constexpr MappingTable parseMapping(std::string_view digits)
{
    MappingTable table{};
    std::size_t next = 0;
    for (const char digit : digits)
        if (digit != ' ')
            table[next++] = ActionKind(digit - '0');
    return table;
}

// The groups: both sticks, the alternative stick, the eight buttons, further buttons, the camera's heading.
constexpr std::array kMappingTables = {
    parseMapping("1111 22 33333333 44440000 5"), parseMapping("1111 22 44444444 44440000 5"),
    parseMapping("2200 22 44444444 44440000 5"), parseMapping("2222 00 44444444 00440000 5"),
    parseMapping("1111 00 44444444 00440000 5"), parseMapping("1111 22 44444444 44440000 5"),
    parseMapping("2222 00 44444444 00400000 5"), parseMapping("1111 22 44444433 44440000 5")};

constexpr int kAnalogueScale = 128;

int valueIn(const PadSnapshot& snapshot, PadAction action)
{
    return snapshot.values[std::size_t(action)];
}

ActionKind kindOf(const MatchController& controller, PadAction action)
{
    const auto table = CONTROL_getMappingTable(valueIn(controller.now(), PadAction::style));
    return table.empty() ? ActionKind::unbound : table[std::size_t(action)];
}

bool isButton(ActionKind kind)
{
    return kind == ActionKind::digital || kind == ActionKind::analogueButton;
}

StickVector readStick(const MatchController& controller, PadAction x, PadAction y)
{
    if (!CONTROL_isActionBound(controller, x))
        return {};
    const int scale = CONTROL_isAnalogueAction(controller, x) ? kAnalogueScale : 1;
    return {valueIn(controller.now(), x) * scale, valueIn(controller.now(), y) * scale};
}

} // namespace

std::span<const ActionKind> CONTROL_getMappingTable(int style)
{
    if (style < 0 || style >= int(kMappingTables.size()))
        return {};
    return kMappingTables[style];
}

bool CONTROL_isActionBound(const MatchController& controller, PadAction action)
{
    return kindOf(controller, action) != ActionKind::unbound;
}

bool CONTROL_isAnalogueAction(const MatchController& controller, PadAction action)
{
    const ActionKind kind = kindOf(controller, action);
    return kind == ActionKind::analogue || kind == ActionKind::analogueButton;
}

bool CONTROL_isDigitalAction(const MatchController& controller, PadAction action)
{
    return CONTROL_isActionBound(controller, action) && !CONTROL_isAnalogueAction(controller, action);
}

int CONTROL_getActionValue(const MatchController& controller, PadAction action)
{
    const int value = valueIn(controller.now(), action);
    switch (kindOf(controller, action))
    {
    case ActionKind::signedDigital:
        return (value > 0) - (value < 0);
    case ActionKind::digital:
        return value > 0;
    case ActionKind::analogue:
    case ActionKind::analogueButton:
        return value;
    case ActionKind::highByte:
        return value >> 8;
    case ActionKind::unbound:
        break;
    }
    return 0;
}

int CONTROL_getActionRaw(const MatchController& controller, PadAction action)
{
    return CONTROL_isActionBound(controller, action) ? valueIn(controller.now(), action) : 0;
}

bool CONTROL_isActionPressed(const MatchController& controller, PadAction action)
{
    return isButton(kindOf(controller, action)) && !valueIn(controller.before(), action) &&
           valueIn(controller.now(), action);
}

bool CONTROL_isActionReleased(const MatchController& controller, PadAction action)
{
    return isButton(kindOf(controller, action)) && valueIn(controller.before(), action) &&
           !valueIn(controller.now(), action);
}

StickVector CONTROL_getStickVector(const MatchController& controller)
{
    if (CONTROL_isAnalogueAction(controller, PadAction::alternativeX))
        if (const StickVector stick = readStick(controller, PadAction::alternativeX, PadAction::alternativeY);
            stick.x || stick.y)
            return stick;
    return readStick(controller, PadAction::stickX, PadAction::stickY);
}

StickVector CONTROL_getActionPair(const MatchController& controller)
{
    return readStick(controller, PadAction::secondStickX, PadAction::secondStickY);
}
