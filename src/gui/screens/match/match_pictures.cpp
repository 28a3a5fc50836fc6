// Pictures of the match that a movie shows in its own elements: the sides' logos, and a second view of the
// scene.

#include "pres/transition/transition.h"
#include "render/frame/screen_quads.h"
#include "shell/requests/handlers.h"

namespace
{

struct LogoView
{
    bool isActive = false;
    std::array<SHAPE*, 2> logos{}; // null until the match has loaded them
};
LogoView s_view;

void updateLogos(const FeArgs&)
{
    for (int side = 0; side < 2 && s_view.isActive; ++side)
        if (SHAPE*& logo = s_view.logos[side]; !logo)
            logo = TRANSITION_getTeamLogo(side);
}

void beginLogos(const FeArgs& arguments)
{
    s_view = {.isActive = true};
    updateLogos(arguments);
}

void drawLogo(int side, ScreenRect place)
{
    // The match that has loaded a logo may be over.
    SHAPE* const logo = s_view.logos[side];
    if (s_view.isActive && logo && logo == TRANSITION_getTeamLogo(side))
        RMSCREENFX_drawFlatQuad(0xFFFFFFFF, place, logo);
}

ScreenRect rectOf(float left, float top, float right, float bottom)
{
    return {int(left), int(top), int(right - left), int(bottom - top)};
}

const CommandHandler kBegin("teamlogo_init", beginLogos);
const CommandHandler kUpdate("teamlogo_update", updateLogos);
const CommandHandler kEnd("teamlogo_shutdown", [](const FeArgs&) { s_view = {}; });
const DrawHandler kHome("teamlogo_home", [](float left, float top, float right, float bottom)
                        { drawLogo(0, rectOf(left, top, right, bottom)); });
const DrawHandler kAway("teamlogo_away", [](float left, float top, float right, float bottom)
                        { drawLogo(1, rectOf(left, top, right, bottom)); });
const DrawHandler kSecondView("3d_picinpic",
                              [](float left, float top, float right, float bottom)
                              {
                                  constexpr int kViewPort = 1;
                                  if (SGR_isInitialised())
                                      SGR_setViewPortRect(kViewPort, rectOf(left, top, right, bottom));
                              });

} // namespace
