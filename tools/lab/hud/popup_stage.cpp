#include "lab/hud/popup_stage.h"

#include "gui/host/integration.h"
#include "gui/host/language.h"
#include "match/core/match.h"
#include "match/rules/state.h"
#include "pres/popups/popups.h"
#include "shell/state.h"
#include "system/settings.h"

namespace Lab
{
namespace
{

// Gives each popup something to tell.
PopupSubject stageEvents()
{
    Match& live = match();
    const PlayerRef scorer = live.teams[0].players[9], booked = live.teams[1].players[4],
                    hurt = live.teams[0].players[6];
    live.state.scorer = live.state.shootoutKicker = scorer;
    live.statistics.goals.add({.penalty = true, .scorerId = scorer->id, .seconds = 1400});
    live.foul.offender = booked;
    live.foul.card = Card::yellow;
    STATS_recordBooking(*booked, false, false);
    STATS_of(*hurt).injuryDays = 1;
    return {0, hurt->id};
}

// Returns the part of a picture in which popups lie.
Forge::Picture cutLowerThird(const Forge::Picture& picture)
{
    const int left = picture.width / 4, top = picture.height * 7 / 10;
    Forge::Picture part{picture.width / 2, picture.height * 17 / 100, {}};
    for (int y = top; y < top + part.height; y++)
    {
        const auto row = picture.pixels.begin() + y * picture.width + left;
        part.pixels.insert(part.pixels.end(), row, row + part.width);
    }
    return part;
}

} // namespace

PopupStage::PopupStage()
{
    VAR_setint("NO_KIV_ASYNCH", 1);
    GUI::Language::get().reset();
    const std::string language = VAR_format("OPTIONS/TEXT_LANGUAGE");
    FE_switchLanguage(language.empty() ? "eng" : language);
    FE_inFrontEnd = false;
    KIVINTEGRATION_init();
    POPUP_enterMatch();
}

PopupStage::~PopupStage()
{
    POPUP_leaveMatch();
    KIVINTEGRATION_shutdown();
}

void PopupStage::step(int steps)
{
    for (int i = 0; i < steps; i++)
        KIVINTEGRATION_update();
}

Forge::Picture drawPopups(ShownMatch& shown, int sheetWidth)
{
    constexpr int kStepsToArrive = 30;
    PopupStage stage;
    const PopupSubject subject = stageEvents();
    Forge::Picture sheet{sheetWidth, 0, {}};
    for (int popup = 0, left = 0; popup < kPopups; popup++)
    {
        POPUP_reset();
        POPUP_enqueue(Popup(popup), subject);
        stage.step(kStepsToArrive);
        const Forge::Picture part = cutLowerThird(shown.picture());
        if (left + part.width > sheetWidth || popup == 0)
        {
            left = 0;
            sheet.height += part.height;
            sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
        }
        Forge::pastePicture(sheet, part, left, sheet.height - part.height);
        left += part.width;
    }
    return sheet;
}

} // namespace Lab
