/*
 * Plays a whole match and draws a row of pictures for the fouls called in it, taken from the
 * replay. The event listener only stores the foul; the match loop waits until the last moment to
 * be shown has been played, then seeks through the replay and adds the pictures to the strip. The
 * match runs by itself, or a seat presses the tackle buttons for a person and the shown match
 * follows it step by step.
 */
#include "lab/tackles/match_fouls.h"

#include "geom2d/measure.h"
#include "lab/play/script.h"
#include "lab/replay/strip.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "match/rules/state.h"
#include "pres/replay/replay_store.h"
#include "render/frame/renderer.h"

namespace Lab
{
namespace
{

constexpr int kMoments[] = {-24, -8, 2, 12, 24, 48}; // steps from the contact
constexpr int kLongestMatch = 150000;                // steps

// Set while a foul waits for its last moment to be played.
std::optional<FoulRecord> g_foul;

// Copies the record, because the match's own one may change before the pictures are taken. A call
// without a victim is ignored, and a newer foul replaces one that still waits.
void takeFoul(GameEvent, const EventPayload&)
{
    if (match().foul.victim)
        g_foul = match().foul;
}

// Looks at the two from the side, across the way from one to the other.
FixedView viewOf(const FoulRecord& foul, const ReplayFrameState& state)
{
    constexpr float kDistance = 300, kHeight = 110, kWaist = 45, kDegrees = 42;
    const auto place = [&](PlayerRef player)
    {
        // The placements hold one side's actors after the other's, so the team's index picks the
        // block and the slot the place in it.
        const int actor = player->team->index * ReplayFrameState::kActorsOfSide + player->slot;
        return state.placements[actor].position;
    };
    const Vector3 offender = place(foul.offender), victim = place(foul.victim);
    const Vector3 middle = (offender + victim) * 0.5f;
    // The quarter turn added to the heading puts the camera beside the line between the two, so
    // that neither hides the other.
    return {PLANE_offset(middle, kDistance, MATCHMATH_heading(offender, victim) + 0.25f) +
                Vector3{0, kHeight, 0},
            middle + Vector3{0, kWaist, 0}, kDegrees};
}

void addFoul(Strip& strip, ShownMatch& shown, const FoulRecord& foul)
{
    const auto nameOf = [](PlayerRef player)
    { return TEAMSHEET_findById(player->team->index, player->id).displayName.c_str(); };
    std::printf("frame %d: %s on %s, tackle %d%s%s\n", foul.frame, nameOf(foul.offender), nameOf(foul.victim),
                foul.tackleKind, foul.card ? ", card" : "", foul.penalty ? ", penalty" : "");
    if (!REPLAY_startPlayback())
        return;
    for (const int moment : kMoments)
    {
        // The seek is relative: for a foul at frame 1000 and the moment -24, a replay standing at
        // 1010 has to move by -34 frames.
        const float away = float(foul.frame + moment) - REPLAY_position()->frame();
        REPLAY_seek(std::int64_t(away * float(ReplayPosition::kFrame)));
        strip.add(shown.picture(viewOf(foul, REPLAY_getPlayback()->older)));
    }
    REPLAY_endPlayback();
}

// Presses one of the two buttons that tackle as soon as an opponent with the ball is near.
Hands tackleOrPlay(const Seat& seat, Script& script, int step)
{
    constexpr float kNear = 110;
    constexpr int kInterval = 40, kPress = 5;
    const Sight& sight = seat.sight();
    const bool opponentHasBall = sight.holder >= int(MatchTeam::kPlayers);
    if (sight.play != PlayState::open || sight.steered == Sight::kNobody || !opponentHasBall ||
        MATCHMATH_planarDistance(sight.me(), sight.ball) > kNear)
        return script.play();
    // The buttons take turns, each held for 5 steps and then released so that the next press is a
    // new one: circle in steps 0 to 4, square in 40 to 44, circle again from 80.
    const int button = step / kInterval % 2 ? Button::square : Button::circle;
    return {sight.stickTowards(sight.ball), step % kInterval < kPress ? button : 0};
}

} // namespace

bool drawMatchFouls(const std::string& png, const std::vector<std::string>& settings, std::uint32_t seed,
                    HomeSide home)
{
    std::vector<std::string> all = Strip::settings();
    all.insert(all.end(), settings.begin(), settings.end());
    if (!startMatchRenderer(all))
        return false;
    std::unique_ptr<Seat> seat;
    std::unique_ptr<ShownMatch> shown;
    if (home == HomeSide::computer)
        shown = ShownMatch::enter(all, seed);
    else if ((seat = Seat::enter(all)) && (shown = ShownMatch::show(seed)))
        seat->start({.seed = seed});
    if (!shown)
        return false;

    g_foul = {};
    EVENT_register(GameEvent::foulCalled, takeFoul);
    std::optional<Script> script;
    if (seat)
        script.emplace(*seat);
    Strip strip;
    REPLAY_setSuspended(false); // without cut-scenes nothing else does
    for (int step = 0; step < kLongestMatch && !(seat ? seat->isOver() : shown->isOver()); step++)
    {
        if (seat)
        {
            seat->step(tackleOrPlay(*seat, *script, step));
            shown->takeStep();
        }
        else
            shown->step();
        // A foul at frame 1000 is drawn at 1048, when the replay can hold its last moment. The
        // exchange empties g_foul, so the same foul isn't drawn again in the next step.
        if (g_foul && match().state.clock.frame >= g_foul->frame + kMoments[std::size(kMoments) - 1])
            addFoul(strip, *shown, *std::exchange(g_foul, {}));
    }
    // A match without a drawn foul writes no picture and counts as a failure.
    return !strip.isEmpty() && Forge::writePicture(strip.sheet(), png);
}

} // namespace Lab
