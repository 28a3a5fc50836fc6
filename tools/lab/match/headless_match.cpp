#include "lab/match/headless_match.h"

#include "audio/commentary/director.h"
#include "db/database.h"
#include "file/config.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "pres/camera/camera.h"
#include "pres/cut_scene/engine.h"
#include "pres/replay/replay_moments.h"
#include "pres/replay/replay_store.h"
#include "system/settings.h"
#include "tm/bridge/team_sheets.h"

namespace Lab
{

std::unique_ptr<HeadlessMatch> HeadlessMatch::enter(const std::vector<std::string>& settings,
                                                    Presentation presentation)
{
    CONFIG_load(settings);
    DB::LoadFrontEndDatabases();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    TM::buildTeamSheets(VAR_getint("HOME_TEAM"), VAR_getint("AWAY_TEAM"));
    return enterPrepared(presentation);
}

std::unique_ptr<HeadlessMatch> HeadlessMatch::enterPrepared(Presentation presentation)
{
    COMMENTARY_install();
    if (!BESIM_canEnter() || !BESIM_init())
        return nullptr;
    PRES_reloadDataFiles(); // also waits for the files that the match has asked for
    CAMERA_initForMatch();
    if (presentation == Presentation::full)
    {
        REPLAY_openForMatch();
        NIS_createEngine();
    }
    return std::unique_ptr<HeadlessMatch>(new HeadlessMatch(presentation));
}

HeadlessMatch::~HeadlessMatch()
{
    if (m_presentation == Presentation::full)
    {
        NIS_destroyEngine();
        REPLAY_closeForMatch();
    }
    CAMERA_switchOff();
    BESIM_endMatch();
    EVENT_clearAll();
}

void HeadlessMatch::start(std::uint32_t seed, const std::function<void()>& prepare)
{
    m_screenFrames = 0;
    m_sides.applyBeforeStart();
    BE_startmatch(seed);
    m_sides.applyBeforeFirstPeriod();
    prepare();
    BESIM_startHalf();
}

// Nobody is there to answer a screen over the match, so that each closes by itself after a second.
void HeadlessMatch::step()
{
    constexpr int kAnswerFrames = 60;
    BE_step();
    CAMERA_step(kCameraStepTime);
    if (m_presentation == Presentation::full)
        REPLAY_recordStep();
    const auto screen = match().flow.screen;
    m_screenFrames = screen ? m_screenFrames + 1 : 0;
    if (m_screenFrames >= kAnswerFrames && !isOver())
        EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{*screen});
    if (BESIM_isNextPeriodDue())
        BESIM_startHalf();
}

bool HeadlessMatch::isOver() const
{
    return match().flow.screen == MatchScreen::fullTime;
}

} // namespace Lab
