/*
 * Checks drawing shapes into the current target, which is global: it has to be set before a blit
 * and cleared before its shape goes. The same cases run at five pixel depths.
 */
#include "qvgl/shape/blit.h"
#include "qvgl/shape/shapes.h"

#include <gtest/gtest.h>

TEST(ShapeBlit, scales_mirrors_and_clips)
{
    struct Case
    {
        int x, y, width, height;
        Pixels result;
    };
    // A pixel is taken from the middle of the area it covers: at half size the columns 1 and 3 and
    // the lower row remain, which gives 6 and 8. A negative size mirrors but keeps the left and
    // upper edge, and what falls outside the target is cut off.
    const Case kCases[] = {{0, 0, 4, 2, {1, 2, 3, 4, 5, 6, 7, 8}},
                           {0, 0, -4, 2, {4, 3, 2, 1, 8, 7, 6, 5}},
                           {0, 0, 4, -2, {5, 6, 7, 8, 1, 2, 3, 4}},
                           {1, 1, 2, 1, {0, 0, 0, 0, 0, 6, 8, 0}},
                           {-3, -1, 8, 4, {2, 3, 3, 4, 6, 7, 7, 8}},
                           {3, 0, -4, 9, {0, 0, 0, 4, 0, 0, 0, 4}},
                           {4, 0, 4, 2, Pixels(8)},
                           {-4, 0, 4, 2, Pixels(8)},
                           {0, 0, 0, 2, Pixels(8)}};
    for (const int type : {4, 8, 16, 24, 32})
        for (const Case& test : kCases)
        {
            const OwnedShape target = shapeOf({4, 2, type});
            FONT_setTarget(target.get());
            SHAPE_blitScaled(*shapeOf({4, 2, type}, {1, 2, 3, 4, 5, 6, 7, 8}), test.x, test.y, test.width,
                             test.height);
            EXPECT_EQ(pixelsOf(*target), test.result) << type << " bits, case " << &test - kCases;
        }
    FONT_clearTarget();
}

TEST(ShapeBlit, converts_and_draws_into_the_target_of_the_moment)
{
    const OwnedShape target = shapeOf({2, 1, 4444}), source = shapeOf({1, 1, 32}, {0x10203040});
    source->x = 1;
    FONT_setTarget(target.get());
    const DrawTarget saved = FONT_saveTarget();
    FONT_clearTarget();
    // With no target set this draws nothing, which the 0 in the result shows.
    SHAPE_blitScaled(*source, 0, 0, 1, 1);
    FONT_restoreTarget(saved);
    SHAPE_blit(*source, 1, 1);
    FONT_clearTarget();
    // Each channel keeps its upper four bits.
    EXPECT_EQ(pixelsOf(*target), (Pixels{0, 0x1234}));
}
