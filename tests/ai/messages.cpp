#include "ai/team/messages.h"
#include "match/two_teams.h"

using Messages = TwoTeams;
using enum AiMessageType;

static std::vector<float> readAll()
{
    std::vector<float> values;
    AIMSG_rewind();
    while (const AiMessage* message = AIMSG_nextActive())
        values.push_back(message->p1);
    return values;
}

TEST_F(Messages, liveTheirTimeUnlessCancelled)
{
    begin();
    AIMSG_post(player(1, 2), 5, aimLine, 1);
    AIMSG_post(nullptr, 1, aimLine, 2);
    AIMSG_post(player(1, 2), 1000000, aimLine, 3);
    EXPECT_TRUE(AIMSG_hasMessage(13, aimLine));
    EXPECT_FALSE(AIMSG_cancel(player(0, 2), aimLine));
    EXPECT_TRUE(AIMSG_cancel(player(1, 2), aimLine));
    AIMSG_post(nullptr, 2, aimPoint, 4);
    EXPECT_EQ(readAll(), (std::vector<float>{4, 2, 3}));
    AIMSG_tick();
    EXPECT_EQ(readAll(), (std::vector<float>{4, 3}));
    for (int step = 1; step < 16959; step++)
        AIMSG_tick();
    EXPECT_EQ(readAll(), std::vector<float>{3});
    AIMSG_tick();
    EXPECT_TRUE(readAll().empty());
}

TEST_F(Messages, whatIsHandledIsHiddenUntilTheNextStep)
{
    AIMSG_post(nullptr, 5, aimPoint, 1);
    AIMSG_markHandled(*AIMSG_nextActive());
    EXPECT_FALSE(AIMSG_hasMessage(-1, aimPoint));
    EXPECT_TRUE(AIMSG_cancel(nullptr, aimPoint));
    AIMSG_post(nullptr, 5, aimPoint, 2);
    EXPECT_TRUE(readAll().empty());
    AIMSG_tick();
    EXPECT_EQ(readAll(), std::vector<float>{2});
}

TEST_F(Messages, thereIsRoomForSeventy)
{
    AIMSG_post(nullptr, 40000, aimPoint); // too long for the timer: it must not block its slot
    for (int i = 0; i <= 70; i++)
        EXPECT_EQ(AIMSG_post(nullptr, 1, aimPoint), i < 70);
}
