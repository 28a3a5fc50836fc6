#include "ai/player/keeper/keeper_moves.h"
#include "match/line_up/line_up.h"
#include "match/two_teams.h"
#include "pres/replay/clip.h"
#include "pres/replay/director.h"
#include "pres/replay/highlights.h"
#include "pres/replay/replay_store.h"
#include "system/random.h"

#include <gtest/gtest.h>

namespace
{

// Frames of a made-up match, in which about every tenth word changes from one to the next.
std::vector<PackedFrame> inventFrames(int count)
{
    Random32 random;
    random.seed(1);
    std::vector<PackedFrame> frames(1);
    while (int(frames.size()) < count)
    {
        auto words = std::bit_cast<std::array<std::uint32_t, kPackedWords>>(frames.back());
        for (std::uint32_t& word : words)
            if (random.next() % 10 == 0)
                word += (random.next() >> random.next() % 32) * (random.next() % 2 ? 1u : -1u);
        frames.push_back(std::bit_cast<PackedFrame>(words));
        frames.back().frame = int(frames.size());
    }
    return frames;
}

bool isSame(const PackedFrame& a, const PackedFrame& b)
{
    return std::memcmp(&a, &b, sizeof a) == 0;
}

TEST(Replay, SeeksThroughAWrappedRecordingWithoutDrift)
{
    const std::vector<PackedFrame> frames = inventFrames(1500);
    ReplayRing ring;
    ReplayClip clip;
    for (const PackedFrame& frame : frames)
        ring.append(frame);
    ring.copyRecent(ring.records(), clip);
    ASSERT_GT(clip.records, 100);
    ASSERT_LT(clip.records, 1400) << "the ring must have wrapped";
    EXPECT_TRUE(REPLAY_checkClip(clip));

    ReplayPosition position(clip);
    EXPECT_TRUE(position.seek(0x10000)) << "the end is reached";
    EXPECT_EQ(position.newer().frame, 1500);
    EXPECT_FALSE(position.seek(-std::int64_t(0x10000) * 50 - 0x8000));
    EXPECT_EQ(position.older().frame, 1449);
    EXPECT_EQ(position.fraction(), 0x8000);
    EXPECT_TRUE(position.seek(-std::int64_t(0x10000) * 5000));
    EXPECT_EQ(position.older().frame, 1500 - clip.records);
    EXPECT_TRUE(position.seek(std::int64_t(0x10000) * 5000));
    EXPECT_TRUE(
        isSame(REPLAY_packFrame(position.newer()), REPLAY_packFrame(REPLAY_unpackFrame(frames.back()))));
}

TEST(Replay, RefusesDamagedRecords)
{
    const std::vector<PackedFrame> frames = inventFrames(2);
    std::vector<std::byte> record(kLongestDelta);
    const std::size_t size = REPLAY_encodeDelta(frames[0], frames[1], record);
    ASSERT_EQ(REPLAY_checkDelta(record), size);
    EXPECT_EQ(REPLAY_checkDelta(std::span(record).first(size - 4)), 0u) << "cut short";
    for (const std::size_t place : {std::size_t(0), std::size_t(3), size - 1})
    {
        std::vector<std::byte> damaged = record;
        damaged[place] ^= std::byte{0x40};
        EXPECT_EQ(REPLAY_checkDelta(damaged), 0u) << place;
    }
}

TEST(Replay, PlayersOffThePitchAreNotRecordedOnIt)
{
    ReplayFrameState state;
    state.placements[3].position = {14000, 0, 14000};
    EXPECT_GT(REPLAY_unpackFrame(REPLAY_packFrame(state)).placements[3].position.x, 8000);
}

TEST(ReplayDirector, ScriptsMatchTheEventsInTheirOrder)
{
    using enum MomentKind;
    constexpr std::uint32_t kGoalArea = 0x6, kAnywhere = 0xFFFFFFFF;
    DirectorMoment moment{.key = DirectorKey::goal, .towardsPositive = true};
    moment.chain.append({.kinds = maskOf(lob), .zones = 0x8});
    moment.chain.append({.kinds = maskOf(reception), .zones = 0x4});
    moment.chain.append({.kinds = maskOf(header), .zones = 0x4});
    moment.chain.append({.kinds = maskOf(goal), .zones = 0x2});
    const auto score = [&](std::vector<DirectorPatternElement> pattern)
    { return HIGHLIGHT_scoreScript({.key = DirectorKey::goal, .pattern = std::move(pattern)}, moment); };
    EXPECT_EQ(score({{maskOf(header), kGoalArea}, {maskOf(goal), kAnywhere}}), 160);
    EXPECT_EQ(score({{maskOf(lob), 0x8}, {maskOf(header), kGoalArea}, {maskOf(goal), kAnywhere}}), 220);
    EXPECT_EQ(score({{maskOf(header), kGoalArea}, {maskOf(lob), 0x8}, {maskOf(goal), kAnywhere}}), 0);
    moment.towardsPositive = false;
    EXPECT_EQ(score({{maskOf(header), kGoalArea}, {maskOf(goal), kAnywhere}}), 0) << "that is the other end";
}

TEST(ReplayDirector, RefusesADamagedFile)
{
    std::vector<std::byte> file(16 + kDirectorCameras * sizeof(DirectorCameraName));
    std::memcpy(file.data(), kDirectorSignature.data(), kDirectorSignature.size());
    EXPECT_TRUE(HIGHLIGHT_parseReplayScript(file, "test"));
    for (const auto& [place, value] : {std::pair(0, 'x'), std::pair(12, '\x7F'), std::pair(12, '\x01')})
    {
        std::vector<std::byte> damaged = file;
        damaged[place] = std::byte(value);
        EXPECT_FALSE(HIGHLIGHT_parseReplayScript(damaged, "test"));
    }
}

using ReplayHighlights = TwoTeams;

// A dismissal moves the players behind the one who goes up by a slot.
TEST_F(ReplayHighlights, showAGoalWithItsPlayersAfterADismissal)
{
    constexpr int offender = 4, scorer = 9, steps = 10;
    begin();
    REPLAY_resetBuffers();
    REPLAY_setSuspended(false);
    for (int step = 0; step < steps; step++)
    {
        place(0, scorer, float(100 * step), 400);
        place(0, offender, 0, float(-100 * step));
        REPLAY_recordStep();
    }
    REPLAY_clearHighlights();
    ASSERT_TRUE(REPLAY_captureHighlight({.frames = steps, .value = 80, .kind = HighlightKind::goal}));
    StoredHighlight goal = REPLAY_highlights().back();
    goal.events.append({.kinds = maskOf(MomentKind::groundPass), .playerId = player(0, offender).id});
    goal.events.append({.kinds = maskOf(MomentKind::goal), .playerId = player(0, scorer).id});

    LINEUP_removePlayer(match().teams[0], player(0, offender));
    EXPECT_TRUE(REPLAY_isHighlightValid(goal));
    const auto expectPlaces = [](const ReplayFrameState& shown, int step)
    {
        EXPECT_EQ(shown.placements[scorer - 1].position.x, float(100 * step));
        EXPECT_EQ(shown.placements[MatchTeam::kPlayers - 1].position.z, float(-100 * step))
            << "he still played then";
    };
    ASSERT_TRUE(REPLAY_startPlayback(goal.clip));
    expectPlaces(REPLAY_getPlayback()->older, steps - 2);
    expectPlaces(REPLAY_getPlayback()->newer, steps - 1);
    REPLAY_endPlayback();

    REPLAY_recordStep(); // the last seconds hold both orders then
    ASSERT_TRUE(REPLAY_startPlayback());
    expectPlaces(REPLAY_getPlayback()->older, steps - 1);
    EXPECT_FALSE(REPLAY_getPlayback()->newer.isPresent(MatchTeam::kPlayers - 1));
    REPLAY_endPlayback();
    for (const MatchPlayer& player : match().players) // as the renderer follows the line-ups
    {
        ScenePlayer& person = gMatchSetup.player[PlayerRef(player).number()];
        person.side = player.team->index;
        person.indexInSide = player.slot;
    }
    gMatchSetup.player[scorer].kitDirt[0] = kHighestStain;
    const ReplayClip file = REPLAY_copyForFile();
    gMatchSetup.player[scorer].kitDirt[0] = 0;
    ASSERT_EQ(file.frames(), steps + 1);
    expectPlaces(ReplayPosition(file).older(), steps - 1);
    EXPECT_EQ(file.dirt[scorer - 1][0], kHighestStain);

    LINEUP_removePlayer(match().teams[0], player(0, scorer));
    EXPECT_FALSE(REPLAY_isHighlightValid(goal));
}

// A saved ball often takes longer to roll out than the moment was to show.
TEST_F(ReplayHighlights, showASaveWithItsShot)
{
    constexpr int beforeShot = 150, beforeSave = 30, afterSave = 170;
    begin();
    HIGHLIGHT_registerEvents();
    HIGHLIGHT_clearEvents();
    REPLAY_resetBuffers();
    REPLAY_setSuspended(false);
    REPLAY_clearHighlights();
    const auto record = [&](int steps)
    {
        for (; steps > 0; steps--)
        {
            state.clock.frame++;
            REPLAY_recordStep();
        }
    };
    EVENT_post(GameEvent::ballHandled, PlayEvent{.player = player(0, 9)});
    record(beforeShot);
    EVENT_post(GameEvent::kickMade, PlayEvent{.player = player(0, 9), .subKind = 4});
    record(beforeSave);
    EXPECT_FALSE(HIGHLIGHT_followsHighlight(0));
    EVENT_post(GameEvent::keeperContest,
               PlayEvent{.player = player(1, 0), .subKind = int(StopKind::parried)});
    EXPECT_TRUE(HIGHLIGHT_followsHighlight(0));
    record(afterSave);
    ASSERT_TRUE(REPLAY_captureHighlight({.frames = 120, .value = 50, .kind = HighlightKind::save}));
    EXPECT_GT(REPLAY_highlights().back().clip.frames(), beforeSave + afterSave);
    HIGHLIGHT_clearEvents();
}

TEST_F(ReplayHighlights, keepEveryGoalAndThenTheBestChances)
{
    begin();
    REPLAY_resetBuffers();
    REPLAY_setSuspended(false);
    REPLAY_clearHighlights();
    const auto capture = [&](HighlightKind kind, int value)
    {
        constexpr int steps = 10;
        for (int step = 0; step < steps; step++)
        {
            state.clock.frame++;
            REPLAY_recordStep();
        }
        return REPLAY_captureHighlight({.frames = steps, .value = value, .kind = kind});
    };
    for (std::size_t i = 0; i < kMostHighlights - 1; i++)
        EXPECT_TRUE(capture(HighlightKind::goal, 12));
    EXPECT_TRUE(capture(HighlightKind::save, 50));
    EXPECT_TRUE(capture(HighlightKind::woodwork, 70)); // in the place of the save
    EXPECT_FALSE(capture(HighlightKind::save, 50));
    EXPECT_TRUE(capture(HighlightKind::goal, 12));
    EXPECT_FALSE(capture(HighlightKind::woodwork, 70));
    EXPECT_EQ(std::ranges::count(REPLAY_highlights(), HighlightKind::goal, &StoredHighlight::kind),
              kMostHighlights);
}

} // namespace
