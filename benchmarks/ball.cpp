/*
 * Measures the computation of one ball path and of the kicking tables. Both start with prepare(),
 * which loads the configuration first because the field's dimensions are read from it.
 */
#include "match/ball/ball.h"
#include "file/config.h"
#include "hot_path.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/tables.h"
#include "match/core/match.h"
#include "system/settings.h"

static void prepare()
{
    CONFIG_load({});
    FIELD_setDimensions(VAR_getfloat("FIELD_WIDTH"), VAR_getfloat("FIELD_LENGTH"));
    BALL_init();
}

HOT_PATH("ball: a path of 480 frames", at_most(10, "us"))
{
    prepare();
    for (auto _ : state)
    {
        // Puts the ball back, so that each launch starts from the same place.
        BALL_reset({100, 0, -1500}, KeepHolder::no);
        BALL_launch({2, 8, 24}, 0.02f, 0.2f, BallPath::kFrames);
    }
}

HOT_PATH("ball: the kicking tables", at_most(20, "ms"))
{
    prepare();
    for (auto _ : state)
        BALL_computeTables();
}
