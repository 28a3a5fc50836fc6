// The handlers of the controls screen, which shows and changes the key or button of eight actions for each
// controller. "controllerIndex" counts the active controllers from 0.

#include "gui/host/pad_input.h"
#include "gui/screens/button_captions.h"
#include "input/input_system.h"
#include "input/mapping.h"
#include "pres/hud/button_names.h"
#include "shell/requests/handlers.h"

namespace
{

constexpr int kMappedActions = 8;
constexpr std::array<int, kMappedActions> kReplyNumberOfAction = {3, 1, 2, 6, 4, 5, 7, 8};
constexpr std::array<int, kMappedActions> kActionOfRequestIndex = {1, 2, 0, 3, 5, 6, 4, 7};

bool s_waitForRelease = false; // the key that starts a capture must not be captured itself
bool s_mappingsUnsaved = false;

std::optional<int> requestedController(const FeArgs& arguments)
{
    return INPUT_findcontroller(FEARGS_getInt(arguments, "controllerIndex"));
}

bool captureKey(int action)
{
    const auto keys = KEYBOARD_getstate();
    const auto held = std::ranges::find_if(kMappableKeys, [&](int scanCode) { return keys[scanCode] != 0; });
    if (held == kMappableKeys.end())
        s_waitForRelease = false;
    if (held == kMappableKeys.end() || s_waitForRelease)
        return false;
    INPUTSYS_setmapping(*held, kMappedButtons[action]);
    return true;
}

// In the menus a pad's button counts only in the frame in which it goes down.
bool captureButton(int slot, int deviceClass, int action)
{
    const std::uint16_t pressed = slot < kPadsOfMachine ? INPUTSYS_getcontrol(0, slot).ownButtons : 0;
    const auto& allowed = INPUTSYS_getmappings().pads[deviceClass].buttons;
    for (int number = 1; number <= kMappedActions; ++number)
        if (pressed & kMappedButtons[number - 1] && std::ranges::count(allowed, number))
        {
            INPUTSYS_swappadmapping(number, action, deviceClass);
            return true;
        }
    return false;
}

FeReply answerControllers(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "num_controllers", FE_listControllers().count);
    for (int slot = 0, number = 1; slot < kControllers; ++slot)
        if (const ControllerInfo controller = INPUT_getstate(slot); controller.active)
            FEREPLY_addIndexedString(reply, "controller", number++, controller.name);
    FEREPLY_addBool(reply, "save_failed", s_mappingsUnsaved); // at the last "controlmap_save"
    return reply;
}

FeReply answerMappings(const FeArgs& arguments)
{
    FE_mappingScreen = s_waitForRelease = true;
    const std::optional<int> slot = requestedController(arguments);
    FeReply reply;
    FEREPLY_addInt(reply, "num_mappings", slot ? kMappedActions : 0);
    FEREPLY_addBool(reply, "hasSecondLayout", INPUT_hassecondlayout());
    for (int action = 0; slot && action < kMappedActions; ++action)
        FE_addButtonName(reply, "mapping", kReplyNumberOfAction[action],
                         HUD_nameButton(*slot, kMappedButtons[action]));
    return reply;
}

FeReply answerCapture(const FeArgs& arguments)
{
    const std::optional<int> slot = requestedController(arguments);
    const auto index = std::size_t(FEARGS_getInt(arguments, "index"));
    bool done = false;
    if (slot && index < kActionOfRequestIndex.size())
    {
        const int deviceClass = INPUT_getstate(*slot).deviceClass, action = kActionOfRequestIndex[index];
        done = deviceClass == kKeyboardClass ? captureKey(action) : captureButton(*slot, deviceClass, action);
    }
    FeReply reply;
    FEREPLY_addBool(reply, "done", done);
    return reply;
}

void restoreMappings(const FeArgs& arguments)
{
    const std::optional<int> slot = requestedController(arguments);
    if (!slot)
        return;
    const int deviceClass = INPUT_getstate(*slot).deviceClass;
    deviceClass == kKeyboardClass ? INPUTSYS_restorekeys() : SYSDEVICE_readconfig(deviceClass);
}

void saveMappings(const FeArgs&)
{
    s_mappingsUnsaved = !INPUTSYS_savemappings();
    FE_mappingScreen = false;
}

const DataHandler kControllerNames("controlmap_controllerlist", answerControllers);
const DataHandler kMappings("controlmap_mappings", answerMappings);
const DataHandler kCapture("controlmap_waiting", answerCapture);
const CommandHandler kRestoreMappings("controlmap_restore", restoreMappings);
const CommandHandler kSaveMappings("controlmap_save", saveMappings);

} // namespace
