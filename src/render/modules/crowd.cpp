#include "render/modules/crowd.h"

#include "match/core/events.h"
#include "render/format/texture_layer.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/scene/match_setup.h"
#include "system/settings.h"

namespace
{

// Runs through its frames and back again.
struct CrowdAnimation
{
    static constexpr std::size_t kPhases = 4;

    std::string_view prefix; // of the frames' texture codes, which end in one digit
    int frames;
    std::array<float, kPhases> speeds; // in frames per step
    std::array<float, kPhases> positions;

    int length() const { return 2 * frames - 2; }
    void advance(float steps)
    {
        for (std::size_t phase = 0; phase < kPhases; ++phase)
        {
            const float position = positions[phase] + steps * speeds[phase];
            positions[phase] = position - std::floor(position / float(length())) * float(length());
        }
    }
    void show(SceneCrowd::Group& group) const
    {
        for (std::size_t phase = 0; phase < kPhases; ++phase)
        {
            const int position = int(positions[phase]);
            group.nAnimationFrame[phase] =
                std::int32_t(SGRTEX_code(prefix)) + '0' + std::min(position, length() - position);
        }
    }
};

struct CrowdState
{
    CrowdAnimation calm = {"lo0", 4, {0.10f, 0.09f, 0.12f, 0.11f}, {0, 1, 2, 3}};
    CrowdAnimation cheering = {"hi0", 10, {0.09f, 0.17f, 0.14f, 0.167f}, {0, 2, 5, 8}};
    std::array<float, 2> cheerSteps{}; // by side: the time for which it goes on cheering, in steps
    std::array<bool, 2> excited{};
    std::optional<int> lastFrame;
};
CrowdState s_crowd;

void onCrowdEvent(GameEvent event, const EventPayload& payload)
{
    constexpr float kUntilTheWhistle = 1e9f, kGoalSteps = 1000, kChanceSteps = 500, kCalmingSteps = 200,
                    kCueSteps = 300;
    for (std::size_t side = 0; side < 2; ++side)
    {
        float& steps = s_crowd.cheerSteps[side];
        const GameEvent ownGoalScored = side == 0 ? GameEvent::goalByTeam0 : GameEvent::goalByTeam1;
        switch (event)
        {
        case GameEvent::periodStarted:
            steps = kUntilTheWhistle;
            break;
        case GameEvent::restartWhistle:
            steps = std::min(steps, kCalmingSteps);
            break;
        case GameEvent::goalByTeam0:
        case GameEvent::goalByTeam1:
            steps = event == ownGoalScored ? std::max(steps, kGoalSteps) : std::min(steps, kCalmingSteps);
            break;
        case GameEvent::crowdCue: // a cut-scene keeps those who cheer on their feet, or calms them
            if (const int cue = EVENT_read<CueEvent>(payload).code; cue == 0)
                steps = std::min(steps, kCalmingSteps);
            else if (steps > 0)
                steps = std::max(steps, kCueSteps * float(cue));
            break;
        case GameEvent::tackleFoul:
            if (EVENT_read<ContactEvent>(payload).outcome == 0) // nobody was knocked down
                break;
            [[fallthrough]];
        default:
            steps = std::max(steps, kChanceSteps);
        }
    }
}

void updateCrowdExcitement(const ReplayFrameState& state, float steps)
{
    if (gPicture.replay)
    {
        s_crowd.excited = state.crowdExcited;
        return;
    }
    for (std::size_t side = 0; side < 2; ++side)
    {
        float& left = s_crowd.cheerSteps[side];
        s_crowd.excited[side] = gCrowdExcitementOverride.value_or(left > 0);
        left = std::max(left - std::max(steps, 0.0f), 0.0f);
    }
}

} // namespace

void RM_initCrowd(const CrowdLook& look)
{
    constexpr int kFullAttendance = 2;
    s_crowd = {};
    gCrowdExcitementOverride.reset();
    for (std::size_t side = 0; side < 2; ++side)
    {
        SceneCrowd::Group& group = gMatchSetup.crowd.group[side];
        group = {.nSeatColour = 1};
        if (!look.empty)
            group = {look.colours[side], 1, look.warm, kFullAttendance};
        s_crowd.calm.show(group);
    }
    using enum GameEvent;
    for (const GameEvent event : {periodStarted, restartWhistle, goalByTeam0, goalByTeam1, postHit, barHit,
                                  tackleFoul, deflected, crowdCue})
        EVENT_register(event, onCrowdEvent);
}

void RM_updateCrowd()
{
    const ReplayFrameState& state = RM_chooseStates().newer;
    const auto steps =
        float(state.frame - std::exchange(s_crowd.lastFrame, state.frame).value_or(state.frame));
    if (!VAR_getint("RMCONFIG_DATA/CROWD_ANIMATION"))
        return;
    updateCrowdExcitement(state, steps);
    s_crowd.calm.advance(steps);
    s_crowd.cheering.advance(steps);
    for (std::size_t side = 0; side < 2; ++side)
        (s_crowd.excited[side] ? s_crowd.cheering : s_crowd.calm).show(gMatchSetup.crowd.group[side]);
}

bool RM_isCrowdExcited(int side)
{
    return s_crowd.excited[side];
}
