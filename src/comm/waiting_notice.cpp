#include "comm/waiting_notice.h"

#include "comm/front_end_link.h"
#include "comm/linked_game.h"
#include "db/texts.h"
#include "render/frame/font_buffers.h"
#include "render/frame/projection.h"
#include "render/frame/screen_quads.h"
#include "shell/moments.h"
#include "system/text.h"
#include "system/timer.h"

std::string COMM_listMachines(std::uint8_t machines)
{
    std::string list;
    for (int machine = 0; machine < kMachines; ++machine)
    {
        if (!(machines >> machine & 1))
            continue;
        const std::u16string name = COMM_readName(FECOMM_names[std::size_t(machine)]);
        list += list.empty() ? "" : ", ";
        list += name.empty() ? "machine " + std::to_string(machine + 1) : System::VornString::fromWide(name);
    }
    return list;
}

static void drawNotice(const Comm::Waiting& waiting)
{
    constexpr TextId kText{90001900};
    constexpr std::uint32_t kInk = 0xFF0B1220, kWhite = 0xFFEFF3F5;
    constexpr int kMargin = 12; // pixels
    const std::u16string text =
        System::VornString::toWide(FEFMT_lang(kText, std::string_view(COMM_listMachines(waiting.machines)),
                                              std::int32_t(waiting.ticks / TIMER_getfrequency())));
    const int slot = RMFONTBUFFER_getCurrentSlot(), width = RMFONTBUFFER_measureText(slot, text),
              height = RMFONTBUFFER_getFontHeight(slot), x = (SGR_getScreenWidth() - width) / 2,
              y = SGR_getScreenHeight() / 6;
    const bool wasScreenSpace = SGR_isScreenSpace();
    SGR_setScreenSpace(true);
    SGR_setImmediateMatrix({});
    RMSCREENFX_drawFlatQuad(kInk, {x - kMargin, y - kMargin, width + 2 * kMargin, height + 2 * kMargin});
    RMFONTBUFFER_drawText(text, kWhite, x, y);
    SGR_setScreenSpace(wasScreenSpace);
}

void COMM_showWaiting(const Comm::Waiting& waiting)
{
    if (!SGR_isInitialised() || SGR_inFrame())
        return;
    SGR_beginFrame(FrameClear::no);
    drawNotice(waiting);
    SGR_endFrame();
}

// While a game waits for its next step, its pictures go on.
static void drawStall()
{
    if (!COMM_isInLinkedGame())
        return;
    if (const auto stall = COMM_get().findStall(); stall && stall->ticks > TIMER_getfrequency())
        drawNotice(*stall);
}

static const ShellStep kDrawStall(Picture::overlays, "link", drawStall);
