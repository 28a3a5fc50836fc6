// lab viewer: draws the players whom the menus can show beside their texts.

#include "app/display.h"
#include "db/database.h"
#include "lab/lab.h"
#include "lab/render/checks.h"
#include "lab/view/shown_match.h"
#include "match/line_up/sheet.h"
#include "render/frame/renderer.h"
#include "render/match/kits.h"
#include "render/people/player_viewer.h"
#include "system/settings.h"
#include "system/timer.h"
#include "tm/bridge/team_sheets.h"

namespace Lab
{
namespace
{

Forge::Picture cut(const Forge::Picture& screen, ScreenRect place)
{
    Forge::Picture part{place.width, place.height, {}};
    for (int y = 0; y < place.height; y++)
        std::copy_n(screen.pixels.begin() + (place.y + y) * screen.width + place.x, place.width,
                    std::back_inserter(part.pixels));
    return part;
}

// Each row shows one player, in pictures that are `apart` hundredths of a second from one another.
bool drawViewedPlayers(const Arguments& arguments)
{
    constexpr int kPictures = 8;
    constexpr ViewedPlayer kShown[] = {{0, 9}, {1, 0}, {1, 10}};
    if (!startMatchRenderer(arguments.settings()))
        return false;
    DB::LoadFrontEndDatabases();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    RM_loadColourTable();
    TM::buildTeamSheets(VAR_getint("HOME_TEAM"), VAR_getint("AWAY_TEAM"));
    if (!FEVIEW_init(kShown) || !FEVIEW_loadScene())
        return false;
    SGR_setClearColour(0.16f, 0.22f, 0.3f);
    const ScreenRect place = FEVIEW_getPlaceOnScreen();
    Forge::Picture sheet{kPictures * place.width, int(std::size(kShown)) * place.height, {}};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    const auto apart = std::uint32_t(arguments.number("--apart", 80));
    for (int player = 0; player < int(std::size(kShown)); player++)
    {
        FEVIEW_showOnly(player);
        for (int tile = 0; tile < kPictures; tile++)
        {
            for (const std::uint32_t start = TIMER_getticks(); TIMER_getticks() - start < apart;)
                captureFrame(FEVIEW_render);
            Forge::pastePicture(sheet, cut(captureFrame(FEVIEW_render), place), tile * place.width,
                                player * place.height);
        }
    }
    FEVIEW_shutdown();
    return Forge::writePicture(sheet, arguments.value("--png"));
}

int showViewer(const Arguments& arguments)
{
    if (!arguments.has("--png"))
        return std::puts("lab viewer: say --png FILE"), kUsageError;
    const bool drawn = drawViewedPlayers(arguments);
    SGR_shutdown();
    return drawn ? 0 : 1;
}

const Subject kSubject("viewer", "players whom the menus can show",
                       {{"--png FILE", "draws each as a row of pictures"},
                        {"--apart N", "hundredths of a second between two pictures"},
                        kSettingsOption},
                       showViewer);

} // namespace
} // namespace Lab
