// A pitch with the game's own settings and a ball on it; nobody plays.
#pragma once

#include "file/config.h"
#include "match/ball/ball.h"
#include "match/core/match.h"
#include "system/settings.h"

#include <gtest/gtest.h>

class PitchAndBall : public testing::Test
{
protected:
    PitchAndBall()
    {
        CONFIG_load({});
        MATCH_reset();
        FIELD_setDimensions(VAR_getfloat("FIELD_WIDTH"), VAR_getfloat("FIELD_LENGTH"));
        BALL_init();
    }
    // Frames go by as in a match.
    void play(int frames)
    {
        for (int i = 0; i < frames; i++)
        {
            match().state.clock.frame++;
            BALL_update(1);
        }
    }
    BallState& ball = match().ball;
};
