/*
 * Fetches a font file for each side and registers it once its bytes arrive. Loading only queues
 * requests, so an entry keeps handle 0 until its callback has run.
 */
#include "render/people/team_fonts.h"

#include "file/loader.h"
#include "render/frame/font_set.h"
#include "render/people/appearance.h"

namespace
{

struct TeamFont
{
    void* file = nullptr;
    int handle = 0;
};

struct TeamFonts
{
    std::array<TeamFont, 2> fonts;
    bool shared = false; // the away side uses the home side's
};
TeamFonts s_teamFonts;

void requestTeamFont(std::size_t side, int number)
{
    constexpr int kPriority = 10;
    System::AsynchLoader::get().requestFile(
        "SGSM", RM_kitFontFile(number), kPriority, 0,
        [side, number](void* data, std::size_t size, System::AsynchLoader::Handle)
        {
            s_teamFonts.fonts[side] = {
                data,
                data ? FEFONT_register({static_cast<std::byte*>(data), size}, RM_kitFontFile(number)) : 0};
        });
}

} // namespace

void RMPLAYER_loadTeamFonts()
{
    // Releases the previous pair first, since the callbacks overwrite the entries.
    RMPLAYER_freeTeamFonts();
    const int home = gMatchSetup.kit[std::size_t(SceneKitIndex::home)].font;
    const int away = gMatchSetup.kit[std::size_t(SceneKitIndex::away)].font;
    s_teamFonts.shared = home == away;
    requestTeamFont(0, home);
    if (!s_teamFonts.shared)
        requestTeamFont(1, away);
}

void RMPLAYER_freeTeamFonts()
{
    for (TeamFont& font : s_teamFonts.fonts)
    {
        // The handle goes before the bytes it was registered from.
        FEFONT_unregister(font.handle);
        if (font.file)
            System::AsynchLoader::get().release(font.file);
    }
    s_teamFonts = {};
}

int RMPLAYER_getTeamFont(int side)
{
    // Index 1 is used just for an away side with a font of its own. With a shared font entry 1
    // stays empty, so side 1 reads entry 0.
    const std::size_t index = side == 1 && !s_teamFonts.shared;
    return s_teamFonts.fonts[index].handle;
}
