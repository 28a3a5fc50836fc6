// The rooms are still empty: menus and match show their colour and their name, say what is pressed, and end
// when they are asked to.

#include "input/inputsys.h"
#include "platform/window.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"

static int pressed()
{
    int buttons = 0;
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
        buttons |= INPUTSYS_getcontrol(0, pad).buttons;
    return buttons;
}

static const ShellStep kMenu(FrontEndStep::menus, "empty room",
                             []
                             {
                                 if (pressed() & kTriangle)
                                     APP_quitGame();
                                 else if (pressed() & (kCross | kStart))
                                     FE_inFrontEnd = false;
                             });

static const ShellStep kMatch(MatchStep::period, "empty room",
                              []
                              {
                                  if (pressed() & kStart)
                                      VAR_getint("SKIP_FE") ? APP_quitGame()
                                                            : void(BE_exitReason = ExitReason::frontEnd);
                              });

static std::string nameButtons()
{
    static constexpr const char* kNames[] = {"triangle", "circle", "cross", "square", "L1", "R1",
                                             "L2",       "R2",     "start", "select", "L3", "R3",
                                             "up",       "down",   "right", "left"};
    std::string text;
    for (std::size_t i = 0; i < std::size(kNames); ++i)
        if (INPUTSYS_anybutton() >> i & 1)
            text += std::string(" ") + kNames[i];
    return text;
}

static const ShellStep kPicture(Picture::menus, "empty room",
                                []
                                {
                                    static std::string shown;
                                    const std::string title =
                                        (INPUTSYS_getmode() == InputMode::menu
                                             ? "Front end: Enter starts a match, Escape leaves"
                                             : "Match: Escape leaves") +
                                        nameButtons();
                                    if (Window* window = getmainwindow(); window && title != shown)
                                        window->setTitle(title);
                                    shown = title;
                                });
