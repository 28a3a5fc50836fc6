#include "lab/match/leftovers.h"

#include "ai/player/steering.h"
#include "audio/commentary/speech.h"
#include "audio/control.h"
#include "audio/crowd/chants.h"
#include "gui/host/pad_input.h"
#include "gui/screens/replays/replay_viewer.h"
#include "input/input_system.h"
#include "input/sides.h"
#include "match/core/attributes.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/setup.h"
#include "match/flow/flow_state.h"
#include "pres/camera/camera.h"
#include "pres/cut_scene/shot_ball.h"
#include "render/scene/match_setup.h"
#include "save/profiles.h"
#include "system/settings.h"
#include "tm/control/control.h"

#include <cstdarg>

namespace Lab
{
namespace
{

class Leftovers
{
public:
    std::vector<std::string> lines;

    [[gnu::format(printf, 3, 4)]] void expect(bool good, const char* format, ...)
    {
        if (good)
            return;
        char line[160];
        std::va_list values;
        va_start(values, format);
        std::vsnprintf(line, sizeof line, format, values);
        va_end(values);
        lines.emplace_back(line);
    }
};

bool isInOpenPlay()
{
    const MatchState& state = match().state;
    return state.playState == PlayState::open && !(state.flags & kMatchHalted) && !match().flow.screen;
}

// A tired player's top speed is up to half a unit lower, but only from the next time on that it is set.
bool isOwnTopSpeed(const MatchPlayer& player)
{
    constexpr float kSlowestKeeper = 7.5f, kTired = 0.51f;
    const float top = ACTOR_of(player).getMaxSpeed();
    return std::fabs(top - PLAYER_getSprintSpeed(player)) < kTired ||
           (player.isKeeper() && top >= kSlowestKeeper);
}

bool hasCarryStance(const Animation::VORNActor& body)
{
    return body.isInLocomotion() && body.currentNode().getItem()->name == Animation::kCarryStance;
}

// A player's acceleration, gait and idles are set anew in every step.
void checkPlayers(Leftovers& leftovers)
{
    const bool looks = !VAR_getint("DISABLE_HEAD_TRACKING");
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
        {
            const Animation::VORNActor& body = ACTOR_of(*player);
            const int number = player.number();
            leftovers.expect(isOwnTopSpeed(*player), "player %d runs at most %.1f, not %.1f", number,
                             double(body.getMaxSpeed()), double(PLAYER_getSprintSpeed(*player)));
            leftovers.expect(body.isLookEnabled() == looks, "player %d %s his head", number,
                             looks ? "does not turn" : "still turns");
            leftovers.expect(player->isKeeper() || !hasCarryStance(body),
                             "player %d walks as if he carried a ball", number);
        }
}

// Nothing but their own movement sets anything on the officials, and of that only the top speed.
void checkOfficials(Leftovers& leftovers)
{
    constexpr float kJog = 4;
    for (int official = MatchActors::kReferee; official < MatchActors::kCount; official++)
    {
        const Animation::VORNActor& body = match().actors->all[std::size_t(official)];
        leftovers.expect(body.getMaxSpeed() >= kJog, "official %d runs at most %.1f", official,
                         double(body.getMaxSpeed()));
        leftovers.expect(body.getAcceleration() == kUsualAcceleration, "official %d accelerates by %.2f",
                         official, double(body.getAcceleration()));
        leftovers.expect(body.hasAutoGait() && body.areTransitionsEnabled() && body.isLookEnabled(),
                         "official %d has lost a switch", official);
        leftovers.expect(!hasCarryStance(body), "official %d walks as if he carried a ball", official);
    }
}

// A restart's shot may last into open play. Sniper mode has one of its own.
bool isShotOfPlay(CameraShot shot)
{
    return shot < CameraShot::closeUp || shot == CameraShot::kickOff || shot == CameraShot::walk;
}

void checkCamera(Leftovers& leftovers, CameraShot shot, CameraStyle style)
{
    leftovers.expect(isShotOfPlay(shot), "the camera shows shot %d", int(shot));
    leftovers.expect(VAR_exists("CAMERA_SCHEME") || int(style) == VAR_getint("OPTIONS/CAMERA"),
                     "the camera has style %d", int(style));
    leftovers.expect(CAMERA_getStateDepth() == 0, "%d cameras are still saved", CAMERA_getStateDepth());
}

void checkFlow(Leftovers& leftovers)
{
    const FlowState& flow = match().flow;
    const CutSceneState scene = MATCH_hooks.cutScenes.state();
    leftovers.expect(scene == CutSceneState::idle, "a cut-scene is in state %d", int(scene));
    leftovers.expect(!MATCH_hooks.replay.isRecordingSuspended(), "nothing is recorded");
    leftovers.expect(!flow.playHeld && !(match().state.flags & kMatchFrozen), "the match is held up");
    leftovers.expect(!flow.sceneHidden, "the match is hidden");
    leftovers.expect(!gMatchSetup.trophy.bRender, "the cup is shown in place of the ball");
}

// Returns the lines that only `now` has.
std::vector<std::string> newLines(const std::vector<std::string>& now, const std::vector<std::string>& before)
{
    std::vector<std::string> lines;
    std::ranges::set_difference(now, before, std::back_inserter(lines));
    return lines;
}

} // namespace

std::vector<std::string> findLeftovers()
{
    Leftovers leftovers;
    if (isInOpenPlay() && !match().flow.highlightPlays)
    {
        checkPlayers(leftovers);
        checkOfficials(leftovers);
        if (const auto shot = CAMERA_getShot())
            checkCamera(leftovers, *shot, *CAMERA_getStyle());
        checkFlow(leftovers);
    }
    std::ranges::sort(leftovers.lines);
    return std::move(leftovers.lines);
}

std::vector<std::string> listSettings()
{
    std::vector<std::string> lines;
    for (const VarEntry& entry : VAR_list())
        lines.push_back(entry.name + " = " + entry.value);
    std::ranges::sort(lines);
    return lines;
}

std::vector<std::string> listMatchState()
{
    std::vector<std::string> lines;
    const auto add = [&](const std::string& name, int value)
    { lines.push_back(name + " = " + std::to_string(value)); };
    const MatchState& state = match().state;
    const ScenePresentation& presentation = gMatchSetup.presentation;
    add("competition mode", int(TM::CompetitionControl::get().mode()));
    add("sides are being chosen", FE_choosingSides);
    add("input mode", int(INPUTSYS_getmode()));
    add("match halted", (state.flags & kMatchHalted) != 0);
    add("match frozen", (state.flags & kMatchFrozen) != 0);
    add("recording suspended", MATCH_hooks.replay.isRecordingSuspended());
    add("commentator paused", SPEECH_isPaused());
    add("sound paused", AUDIO_isPaused());
    add("songs of the fans paused", CHANTS_isPaused());
    add("marks over players", presentation.indicatorsAllowed);
    add("clock shown", presentation.timeShown);
    add("replay state", presentation.replayState);

    add("after two legs", int(MATCH_setup.afterTwoLegs));
    add("everybody fresh", MATCH_setup.everybodyFresh);
    add("yellow card limit", MATCH_setup.yellowCardLimit);
    add("suspensions waived", MATCH_setup.suspensionsWaived);
    add("competition popup", MATCH_setup.competitionPopup.has_value());
    for (const std::size_t side : {0, 1})
    {
        const std::string name = side == 0 ? "home: " : "away: ";
        add(name + "people", INPUTSYS_countside(InputSide(side)));
        add(name + "pauses used", match().flow.pausesUsed[side]);
        add(name + "qualifies by winning", MATCH_setup.qualifiesByWinning[side]);
        add(name + "matches won in a row", MATCH_setup.form[side].won);
        add(name + "matches unbeaten in a row", MATCH_setup.form[side].unbeaten);
        unsigned sum = 0; // of no choices
        if (const auto& choices = MATCH_setup.setPlayChoices[side])
            for (const auto& situation : *choices)
                for (const std::uint16_t choice : situation)
                    sum = sum * 31 + choice;
        add(name + "set plays, sum", int(sum));
    }
    for (std::size_t controller = 0; controller < MATCH_setup.lockedGroups.size(); ++controller)
        add("controller " + std::to_string(controller) + ": locked groups",
            int(std::ranges::count(MATCH_setup.lockedGroups[controller], true)));
    for (const GUI::UserProfile& profile : GUI::ProfileManager::Get().Profiles())
        add("side of profile " + std::to_string(profile.id), profile.controllerSide);
    std::ranges::sort(lines);
    return lines;
}

std::vector<std::string> LeftoverWatch::findChangedSettings()
{
    const bool wasOn = std::exchange(m_sceneIsOn, MATCH_hooks.cutScenes.state() != CutSceneState::idle);
    if (m_sceneIsOn && !wasOn)
        m_settings = listSettings();
    // People may change settings in a menu, and the replay viewer hides the score while it is open.
    if (match().flow.screen || FEREPLAY::isActive())
        m_settings.clear();
    if (m_sceneIsOn || !wasOn || m_settings.empty())
        return {};
    std::vector<std::string> changed = newLines(listSettings(), m_settings);
    std::erase_if(changed, [](const std::string& line)
                  { return line.starts_with("CROWD_ATTENDANCE_PERCENT"); }); // spectators also leave then
    return changed;
}

std::vector<std::string> LeftoverWatch::afterStep()
{
    std::vector<std::string> leftovers = findLeftovers();
    std::vector<std::string> found = newLines(leftovers, std::exchange(m_leftovers, leftovers));
    for (const std::string& setting : findChangedSettings())
        found.push_back("a cut-scene has changed " + setting);
    return found;
}

} // namespace Lab
