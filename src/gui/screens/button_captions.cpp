#include "gui/screens/button_captions.h"

#include "gui/host/pad_input.h"
#include "gui/screens/network/session.h"
#include "input/machines.h"
#include "pres/hud/button_names.h"
#include "pres/hud/text_atlas.h"
#include "shell/requests/handlers.h"

void FE_addButtonName(FeReply& reply, std::string_view prefix, int number, std::string_view name)
{
    const auto picture = std::ranges::find(kPadButtonPictures, name);
    const bool isPicture = picture != kPadButtonPictures.end();
    FEREPLY_addPlainText(reply, std::string(prefix) + std::to_string(number), isPicture ? "" : name);
    FEREPLY_addIndexedInt(reply, std::string(prefix) + "Picture", number,
                          isPicture ? int(picture - kPadButtonPictures.begin()) + 1 : 0);
}

namespace
{

// Answers for a controller ("controllerIndex"), a menu key ("key1") and perhaps another one ("key2"). With
// "play", they stand for the buttons of a match, which players can choose. Linked machines all show the menus
// of one of them, but each names the buttons by which its own people play.
FeReply answerButtonNames(const FeArgs& arguments)
{
    const ButtonUse use = FEARGS_getInt(arguments, "play") ? ButtonUse::play : ButtonUse::menu;
    const int device = use == ButtonUse::play && GUI::NETWORK_isGameShared()
                           ? FE_lastControllers[std::size_t(INPUTSYS_thisMachine)]
                           : FEARGS_getInt(arguments, "controllerIndex");
    const int controller = INPUT_findcontroller(device).value_or(0);
    FeReply reply;
    for (const int number : {1, 2})
    {
        const Button::Mask button =
            FE_buttonOf(MenuKey(FEARGS_getInt(arguments, "key" + std::to_string(number))));
        FE_addButtonName(reply, "button", number,
                         button ? HUD_nameButton(HUD_findButton(controller, button, use), NameLength::cap)
                                : std::string());
    }
    return reply;
}

const DataHandler kButtonNames("data_button_names", answerButtonNames);

} // namespace
