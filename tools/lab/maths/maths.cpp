// lab maths [--picture FILE]      which way a heading points, and how far the quick distance strays from the
//                                 true one; FILE is a PNG or SVG

#include "geom2d/measure.h"
#include "lab/drawing/board.h"
#include "lab/lab.h"
#include "system/fixed.h"

static constexpr int kSteps = 16;

static bool drawCompass(const std::string& file)
{
    Lab::Board board(500, {-150, 150, 150, -150});
    std::vector<Lab::Point> quick;
    for (int step = 0; step <= 360; ++step)
    {
        const Vector3 point = PLANE_offset({}, 1, float(step) / 360);
        const double distance = 100 / double(PLANE_approxdistance(point, {}).length);
        quick.push_back({point.x * distance, point.z * distance});
    }
    board.circle({0, 0}, 100, Lab::kGrey);
    board.curve(quick, Lab::kRed);
    board.text({0, 22}, "100 away, truly", Lab::kGrey, 13, Lab::Align::centre);
    board.text({0, 12}, "and by PLANE_approxdistance", Lab::kRed, 13, Lab::Align::centre);
    for (int step = -kSteps / 2; step < kSteps / 2; ++step)
    {
        const float heading = float(step) / kSteps;
        const Vector3 inner = PLANE_offset({}, 100, heading), outer = PLANE_offset({}, 108, heading),
                      label = PLANE_offset({}, 125, heading);
        char text[16];
        std::snprintf(text, sizeof text, "%g", double(heading));
        board.line({inner.x, inner.z}, {outer.x, outer.z}, Lab::kBlack);
        board.text({label.x, label.z - 2}, text, Lab::kBlack, 12, Lab::Align::centre);
    }
    board.text({0, 139}, "+z", Lab::kBlue, 15, Lab::Align::centre);
    board.text({146, -2}, "+x", Lab::kBlue, 15, Lab::Align::right);
    return board.save(file);
}

static int show(const Lab::Arguments& arguments)
{
    if (const std::string file = arguments.value("--picture"); !file.empty())
        return drawCompass(file) ? 0 : 1;
    std::printf("A point 100 from the origin, round the compass. The pitch is long in z, wide in x.\n\n"
                "heading  degrees  16 bits        x        z  PLANE_approxdistance\n");
    for (int step = -kSteps / 2; step < kSteps / 2; ++step)
    {
        const float heading = float(step) / kSteps;
        const Vector3 point = PLANE_offset({}, 100, heading);
        std::printf("%7.4f  %7.1f  %7d  %7.2f  %7.2f  %20.2f\n", heading, heading * 360,
                    MATH_iatan2(Fixed(point.x * 65536), Fixed(point.z * 65536)), point.x, point.z,
                    PLANE_approxdistance(point, {}).length);
    }
    return 0;
}

static const Lab::Subject kSubject("maths", "where headings point",
                                   {{"--picture FILE", "draws a compass, as PNG or SVG"}}, show);
