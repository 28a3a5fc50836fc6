#include "pres/replay/highlights.h"

#include "match/core/match.h"
#include "match/core/search.h"
#include "pres/replay/replay_store.h"

static std::vector<StoredHighlight> s_highlights;
static std::size_t s_currentHighlight = 0;

// Returns what to compare moments by: every goal is worth more than any chance. Between two goals, or two
// chances, the value decides.
static std::pair<bool, int> worthOf(const auto& moment)
{
    return {moment.kind == HighlightKind::goal, moment.value};
}

// Makes room for the next moment. Returns false if all that are stored are worth as much.
static bool evictHighlight(const Highlight& next)
{
    auto victim = std::ranges::find_if_not(s_highlights, REPLAY_isHighlightValid);
    if (victim == s_highlights.end())
        victim = std::ranges::min_element(s_highlights, {},
                                          [](const StoredHighlight& stored) { return worthOf(stored); });
    if (REPLAY_isHighlightValid(*victim) && worthOf(*victim) >= worthOf(next))
        return false;
    s_highlights.erase(victim);
    return true;
}

// Tells whether more than half of the moment is in the last stored one as well.
static bool repeatsLast(const Highlight& highlight)
{
    if (s_highlights.empty())
        return false;
    const ReplayClip& last = s_highlights.back().clip;
    const int shared = last.newest.frame - (REPLAY_getNewestFrame() - highlight.frames);
    return shared > std::min(last.frames(), highlight.frames) / 2;
}

// Returns how many of the newest steps show the side's last chance, from a second before the shot on. If
// there was no shot, as when the keeper cuts out a cross, the steps count from a second before the save.
// Returns 0 if that was more than five seconds ago.
static int framesOfChance(int side)
{
    using enum MomentKind;
    const auto framesSince = [](int bySide, std::uint32_t kinds)
    {
        constexpr int kLeadIn = 60, kLongest = 300;
        const auto events = HIGHLIGHT_events().events();
        const auto last = std::find_if(events.rbegin(), events.rend(),
                                       [&](const HighlightEvent& event)
                                       { return event.side == bySide && event.hasAny(kinds); });
        const int frames = last == events.rend() ? 0 : REPLAY_getNewestFrame() - last->frame + kLeadIn;
        return frames <= kLongest ? frames : 0;
    };
    const int sinceShot = framesSince(side, maskOf(shot, header));
    return sinceShot ? sinceShot : framesSince(1 - side, maskOf(wildSave, parry, catchOfBall));
}

bool REPLAY_captureHighlight(Highlight highlight)
{
    if (REPLAY_isPlaying() || REPLAY_getFrameCount() < 2)
        return false;
    // A ball that was saved can take three seconds to roll out.
    if (highlight.kind != HighlightKind::goal)
        highlight.frames = std::max(highlight.frames, framesOfChance(highlight.team));
    if (repeatsLast(highlight))
    {
        if (s_highlights.back().kind == HighlightKind::goal)
            return false;
        s_highlights.pop_back();
    }
    if (s_highlights.size() == kMostHighlights && !evictHighlight(highlight))
        return false;
    const auto& teams = match().statistics.teams;
    StoredHighlight& stored = s_highlights.emplace_back(
        StoredHighlight{.kind = highlight.kind,
                        .value = highlight.value,
                        .team = highlight.team,
                        .towardsPositive = match().teams[highlight.team].defendedEnd == 0,
                        .goals = {teams[0].goals, teams[1].goals},
                        .matchTime = match().state.clock.matchTime,
                        .events = HIGHLIGHT_pickNext(highlight.team, true)});
    REPLAY_copyRecent(highlight.frames, stored.clip);
    return true;
}

void REPLAY_clearHighlights()
{
    s_highlights.clear();
}

const std::vector<StoredHighlight>& REPLAY_highlights()
{
    return s_highlights;
}

bool REPLAY_isHighlightValid(const StoredHighlight& highlight)
{
    const bool isGoal = highlight.kind == HighlightKind::goal;
    return std::ranges::all_of(highlight.events.events(),
                               [&](const HighlightEvent& event)
                               {
                                   if (isGoal)
                                       return !event.hasAny(maskOf(MomentKind::goal)) ||
                                              TEAM_findPlayerById(event.side, event.playerId);
                                   return TEAM_findPlayerById(event.side, event.playerId) &&
                                          (event.opponentId == 0 ||
                                           TEAM_findPlayerById(1 - event.side, event.opponentId));
                               });
}

bool REPLAY_firstHighlight()
{
    s_currentHighlight = 0;
    return REPLAY_currentHighlight() &&
           (REPLAY_isHighlightValid(*REPLAY_currentHighlight()) || REPLAY_nextHighlight());
}

bool REPLAY_nextHighlight()
{
    do
        s_currentHighlight++;
    while (REPLAY_currentHighlight() && !REPLAY_isHighlightValid(*REPLAY_currentHighlight()));
    return REPLAY_currentHighlight() != nullptr;
}

const StoredHighlight* REPLAY_currentHighlight()
{
    return s_currentHighlight < s_highlights.size() ? &s_highlights[s_currentHighlight] : nullptr;
}
