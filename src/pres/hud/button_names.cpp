#include "pres/hud/button_names.h"

#include "input/mapping.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "platform/devices.h"
#include "pres/hud/text_atlas.h"

std::optional<int> HUD_findLocalController(PlayerRef player)
{
    const ControllerRef controller = player ? player->controller : ControllerRef();
    const int number = controller.number() - kPadsOfMachine * MATCH_hooks.link.localMachine();
    return controller && number >= 0 && number < kPadsOfMachine ? std::optional(number) : std::nullopt;
}

std::string HUD_nameButton(int controller, Button::Mask button)
{
    constexpr int kKeyboard = 0, kEscape = 1; // a scan code
    if (button == Button::start)              // no player can give it another key
        return controller == kKeyboard ? PLATFORM_keyName(kEscape) : "START";
    // By action number, like kMappedButtons.
    constexpr std::array kPadNames = {
        kPadButtonPictures[0],  kPadButtonPictures[1],  kPadButtonPictures[2],
        kPadButtonPictures[3],  std::string_view("L1"), std::string_view("R1"),
        std::string_view("L2"), std::string_view("R2"), std::string_view("SELECT")};
    const auto action = std::size_t(std::ranges::find(kMappedButtons, button) - kMappedButtons.begin());
    return controller == kKeyboard ? PLATFORM_keyName(INPUTSYS_getmapping(int(action)))
                                   : std::string(kPadNames.at(action));
}
