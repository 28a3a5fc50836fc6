/*
 * Checks how a place on the pitch becomes a position class and how a class turns a player's skills
 * into one overall rating. The expected lists are indexed by place or class number, so their order
 * is part of the test.
 */
#include "db/rating.h"

#include <gtest/gtest.h>

using DB::PositionClass, DB::RatedSkills;

TEST(Rating, places_belong_to_classes)
{
    // Places 0 to 32 fall into classes 0 to 11. The last five, 33 to 37, belong to no class and
    // give -1, as a negative place does.
    const std::vector<int> expected = {0, 1, 2, 2, 3, 3, 3, 4, 4, 5, 5,  5,  5,  5,  6,  6,  7,  7,  7,
                                       8, 8, 9, 9, 9, 9, 9, 9, 9, 9, 10, 10, 10, 11, -1, -1, -1, -1, -1};
    for (int place = 0; place < int(expected.size()); place++)
        EXPECT_EQ(int(DB::PositionClassOf(place)), expected[place]) << place;
    EXPECT_EQ(DB::PositionClassOf(-1), PositionClass::none);
}

TEST(Rating, every_place_asks_for_other_skills)
{
    // No two alike, so that a wrong skill or share shows.
    const RatedSkills player = {.ballControl = 71,
                                .dribbling = 64,
                                .handling = 12,
                                .heading = 83,
                                .longBalls = 57,
                                .marking = 38,
                                .passing = 90,
                                .reflexes = 25,
                                .rushing = 44,
                                .shotAccuracy = 79,
                                .shotPower = 95,
                                .tackling = 50};
    // Class 11 is a class of its own, reached from place 32, yet it has no rating and gives -1
    // like none.
    const std::vector<int> expected = {24, 58, 59, 59, 59, 72, 72, 72, 72, 76, 82, -1};
    for (int place = 0; place < int(expected.size()); place++)
        EXPECT_EQ(DB::OverallRating(player, PositionClass(place)), expected[place]) << place;
    EXPECT_EQ(DB::OverallRating(player, PositionClass::none), -1);
}

TEST(Rating, halves_are_rounded_up)
{
    // Cutting off the fraction instead of rounding would show here: 58.5 in the second case would
    // become 58, not 59.
    EXPECT_EQ(DB::OverallRating({.handling = 70, .reflexes = 80, .rushing = 60}, PositionClass::keeper), 72);
    // 58.5
    EXPECT_EQ(
        DB::OverallRating({.ballControl = 50, .heading = 50, .marking = 65, .passing = 60, .tackling = 60},
                          PositionClass::centreBack),
        59);
}
