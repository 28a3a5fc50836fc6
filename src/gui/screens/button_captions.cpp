#include "gui/screens/button_captions.h"

#include "gui/host/pad_input.h"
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
// "play", they stand for the buttons of a match, which players can choose.
FeReply answerButtonNames(const FeArgs& arguments)
{
    const int controller = INPUT_findcontroller(FEARGS_getInt(arguments, "controllerIndex")).value_or(0);
    const ButtonUse use = FEARGS_getInt(arguments, "play") ? ButtonUse::play : ButtonUse::menu;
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
