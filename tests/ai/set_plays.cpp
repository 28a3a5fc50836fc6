// The library of set plays and the choice from it. `lab setplay --check` plays them.

#include "ai/player/set_piece/play_choice.h"
#include "ai/player/set_piece/set_pieces.h"
#include "file/archive.h"
#include "forge/setplays/setplays.h"
#include "lab/setplay/rehearsal.h"
#include "match/core/play_state.h"
#include "match/rules/state.h"
#include "system/pack.h"

#include <gtest/gtest.h>

TEST(SetPlays, damageIsRefused)
{
    Lab::Rehearsal rehearsal;
    std::vector<std::byte> member(4096);
    member.resize(PACK_decode(BIG_getdata(SETPLAY_library().archive, "CRNRL0I0.FKS"), member));
    AI::SetPlayLibrary library;
    ASSERT_TRUE(SETPLAY_parsePlay(library, member));
    EXPECT_FALSE(SETPLAY_parsePlay(library, std::span(member).first(member.size() - 1)));

    constexpr std::size_t spot = sizeof(SetPlayHead), element = spot + sizeof(SetPlaySpotRecord);
    const struct
    {
        const char* what;
        std::size_t offset, bytes;
        int value;
    } damages[] = {{"kind", 0, 1, 3},
                   {"spot count", offsetof(SetPlayHead, spots), 1, 100},
                   {"element count", spot + offsetof(SetPlaySpotRecord, elements), 4, 0xFF},
                   {"place", spot + offsetof(SetPlaySpotRecord, x), 4, 0xFF},
                   {"eleven defenders", element, 1, 1},
                   {"name without an end", element + offsetof(SetPlayElementRecord, move), 32, 'A'}};
    for (const auto& damage : damages)
    {
        std::vector damaged = member;
        std::fill_n(damaged.data() + damage.offset, damage.bytes, std::byte(damage.value));
        EXPECT_FALSE(SETPLAY_parsePlay(library, damaged)) << damage.what;
    }
    const std::array<std::int32_t, 4> cutIndex = {2, 0, 0, 0};
    EXPECT_FALSE(SETPLAY_buildIndex(library, std::as_bytes(std::span(cutIndex)), SETPLAY_library().archive));
}

TEST(SetPlays, aMissingPlayFallsBack)
{
    Lab::Rehearsal rehearsal;
    rehearsal.setUp({.play = {}, .humanAttack = true});
    MATCH_setup.setPlayChoices[rehearsal.attackers().index] = SetPlayChoices{{{9, 4, 0}}};
    for (const auto& [slot, number] : {std::pair{1, 2}, {2, 4}}) // there is no corner 9
    {
        match().state.setPlaySlot = slot;
        EXPECT_EQ(SETPIECE_choosePlay()->entry.number, number);
    }
    MATCH_setup.setPlayChoices = {};

    SETPLAY_library().entries.clear();
    TEAM_setUpForPlayState(rehearsal.attackers());
    EXPECT_EQ(match().state.marker.taker->task, Task::shortFreeKick);
    EXPECT_FALSE(SETPIECE_isActive());
}

TEST(SetPlays, aLabelMeansTheSamePlayOnBothWings)
{
    constexpr int kNearPostRun = 12079;
    Lab::Rehearsal rehearsal;
    for (const int quarter : {0, 1})
    {
        rehearsal.setUp(
            {.play = {SetPlayKind::indirectFreeKick, 0, 2}, .quarter = quarter, .humanAttack = true});
        match().referee.setPlay = true;
        match().state.setPlaySlot = 2;
        EXPECT_EQ(SETPIECE_offeredPlayTexts()[2], kNearPostRun);
        EXPECT_EQ(SETPIECE_choosePlay()->entry.number, 4);
    }
}

TEST(SetPlays, forgeRefusesWhatCannotBePlayed)
{
    const auto compile = [](const std::string& lines, int attackers)
    {
        std::string text = lines;
        for (int i = 0; i < 10; i++)
            text += i < attackers ? "\ndefender goal 0 9\nattacker goal 0 30" : "\ndefender goal 0 9";
        Forge::compileSetPlays("a.play",
                               {{4300, 6400}, {"KICK", "CORNER_KICK_STAND"}, [&](auto&) { return text; }});
    };
    EXPECT_NO_THROW(compile("play direct 0\ntaker KICK", 9));
    EXPECT_THROW(compile("play direct 0\ntaker KICK", 8), Forge::Error);
    EXPECT_THROW(compile("play direct 0\ntaker KIKC", 9), Forge::Error);
    EXPECT_THROW(compile("play direct 0", 10), Forge::Error);
    EXPECT_THROW(compile("play corner 0\ntaker KICK", 9), Forge::Error); // no runners
}
