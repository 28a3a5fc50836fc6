/*
 * Puts a boxed line of text over the picture, either to say which machines a linked game waits for
 * or to show a message. Both kinds end in drawNotice(). COMM_showWaiting() makes a frame of its
 * own for its notice, while drawLinkNotices() runs as a step of each picture's notices and lets a
 * stall go before the message. The message waits in one static record that COMM_showMessage()
 * fills and that either the step clears after its time or COMM_takeMessage() empties.
 */
#include "comm/waiting_notice.h"

#include "comm/front_end_link.h"
#include "comm/linked_game.h"
#include "db/texts.h"
#include "input/mapping.h"
#include "pres/hud/button_names.h"
#include "render/frame/font_buffers.h"
#include "render/frame/projection.h"
#include "render/frame/screen_quads.h"
#include "shell/moments.h"
#include "system/print.h"
#include "system/text.h"
#include "system/timer.h"

std::string COMM_listMachines(std::uint8_t machines)
{
    std::string list;
    for (int machine = 0; machine < kMachines; ++machine)
    {
        // The shift binds tighter than the &, so this tests bit `machine`. With machines = 5, bits
        // 0 and 2 are set, and if neither has a name the list reads "machine 1, machine 3".
        if (!(machines >> machine & 1))
            continue;
        const std::u16string name = COMM_readName(FECOMM_names[machine]);
        list += list.empty() ? "" : ", ";
        list += name.empty() ? "machine " + std::to_string(machine + 1) : System::VornString::fromWide(name);
    }
    return list;
}

struct LinkMessage
{
    std::u16string text;
    std::optional<std::uint32_t> since; // ticks at the first picture with it
};
static LinkMessage s_linkMessage;

static void drawNotice(std::u16string_view text)
{
    constexpr std::uint32_t kInk = 0xFF0B1220, kWhite = 0xFFEFF3F5;
    constexpr int kMargin = 12; // pixels
    const int slot = RMFONTBUFFER_getCurrentSlot(), width = RMFONTBUFFER_measureText(slot, text),
              height = RMFONTBUFFER_getFontHeight(slot), x = (SGR_getScreenWidth() - width) / 2,
              y = SGR_getScreenHeight() / 6;
    const bool wasScreenSpace = SGR_isScreenSpace();
    SGR_setScreenSpace(true);
    SGR_setImmediateMatrix({});
    SGR_setDepthTest(false); // menus leave their masks in the depth buffer
    RMSCREENFX_drawFlatQuad(kInk, {x - kMargin, y - kMargin, width + 2 * kMargin, height + 2 * kMargin});
    RMFONTBUFFER_drawText(text, kWhite, x, y);
    SGR_setDepthTest(true);
    SGR_setScreenSpace(wasScreenSpace);
}

static void drawWaiting(const Comm::Waiting& waiting)
{
    constexpr TextId kWaiting{90001900}, kEscapeEnds{90001904};
    constexpr int kEscapeScanCode = 1;
    constexpr DeviceButton kEscape{kKeyboardClass, kEscapeScanCode};
    // Both texts get the same three values in the same order, so a translation can use the same
    // placeholders in either. The cast leaves whole seconds.
    drawNotice(System::VornString::toWide(FEFMT_lang(
        waiting.isEndless() ? kEscapeEnds : kWaiting, std::string_view(COMM_listMachines(waiting.machines)),
        std::int32_t(waiting.ticks / TIMER_getfrequency()), std::string_view(HUD_nameButton(kEscape)))));
}

void COMM_showWaiting(const Comm::Waiting& waiting)
{
    if (!SGR_isInitialised() || SGR_inFrame())
        return;
    SGR_beginFrame(FrameClear::no);
    drawWaiting(waiting);
    SGR_endFrame();
}

void COMM_showMessage(std::string_view text)
{
    PRINT_message("COMM - %.*s\n", int(text.size()), text.data());
    // Replaces the whole record, so an older message is dropped and the time starts anew with the
    // first picture that shows this one, not with this call.
    s_linkMessage = {System::VornString::toWide(text), {}};
}

std::string COMM_takeMessage()
{
    // The exchange leaves an empty record, so a message that was taken is no longer drawn by
    // drawLinkNotices().
    return System::VornString::fromWide(std::exchange(s_linkMessage, {}).text);
}

// While a game waits for its next step, its pictures go on.
static void drawLinkNotices()
{
    constexpr int kShownTicks = 6 * TIMER_getfrequency();
    const auto stall = COMM_isInLinkedGame() ? COMM_get().findStall() : std::nullopt;
    // Waits of up to a second go unmentioned. A longer one hides the message, and one that has not
    // been drawn yet keeps its full time until the stall is over.
    if (stall && stall->ticks > TIMER_getfrequency())
        return drawWaiting(*stall);
    if (s_linkMessage.text.empty())
        return;
    drawNotice(s_linkMessage.text);
    if (!s_linkMessage.since)
        s_linkMessage.since = TIMER_getticks();
    else if (int(TIMER_getticks() - *s_linkMessage.since) > kShownTicks)
        s_linkMessage.text.clear();
}

static const ShellStep kDrawLinkNotices(Picture::notices, "link", drawLinkNotices);
