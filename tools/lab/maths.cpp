// Which way a heading points, and how far the quick distance strays from the true one.

#include "lab/lab.h"
#include "system/fixed.h"
#include "system/plane.h"

static int show(const Lab::Arguments&)
{
    std::printf("A point 100 from the origin, round the compass. The pitch is long in z, wide in x.\n\n"
                "heading  degrees  16 bits        x        z  PLANE_approxdistance\n");
    for (int step = -8; step < 8; ++step)
    {
        const float heading = float(step) / 16;
        const Vector3 point = PLANE_offset({}, 100, heading);
        std::printf("%7.4f  %7.1f  %7d  %7.2f  %7.2f  %20.2f\n", heading, heading * 360,
                    MATH_iatan2(Fixed(point.x * 65536), Fixed(point.z * 65536)), point.x, point.z,
                    PLANE_approxdistance(point, {}).length);
    }
    return 0;
}

static const Lab::Subject kSubject("maths", "where headings point", show);
