/*
 * Runs short paint scripts and examines the pixels of the pictures. Each script goes through
 * paint(), which writes it to a temporary folder and has it painted from there. Shapes are judged
 * by the sum of their coverage, so no picture has to be stored for comparison, and faults by the
 * message of the Forge::Error.
 */
#include "file/folder.h"
#include "forge/paint/script.h"

#include <fstream>
#include <gtest/gtest.h>

static Forge::Picture paint(const std::string& text)
{
    const TestFolder folder;
    std::ofstream(folder.path("a.paint")) << text;
    return Forge::paintSource(Forge::Place(folder.path(""), ""), "a.paint");
}

TEST(Paint, shapesCoverTheirArea)
{
    // The areas follow from geometry: the arc is a quarter of a ring, (100 - 25) * pi / 4 = 58.9,
    // and the half-transparent triangle is 50 * 128 / 255 = 25.1. In the group a 3 x 2 rectangle
    // is four times as large at scale 2 and painted four times, which gives 96. The last case
    // needs the named font on the machine.
    const struct
    {
        const char* lines;
        // In pixels. Text gets a wider limit, because its area depends on the outlines of the
        // font.
        double area, tolerance = 1;
    } cases[] = {
        {"rect 1.25 2.5 10.5 7 white", 73.5},
        {"disc 20 20 10 white", 314.1},
        {"arc 20 20 5 10 0 90 white", 58.9},
        {"star 20 20 10 white", 112.3},
        {"polygon 0 0 10 0 0 10 #FFFFFF80", 25.1},
        // The overlapping part of a line is painted only once.
        {"line 10 10 30 10 10 10 width 4 white", 92, 1.5},
        {"clip rect 0 0 20 40\n disc 20 20 10 white\n end", 157.1},
        {"group move 20 20 scale 2\n repeat 4 turn 90\n rect 1 1 3 2 white\n end\n end", 96},
        {"gradient fade 0 0 40 0 white #FFFFFF00\n fill fade", 800},
        {"typeface /usr/share/fonts/truetype/dejavu/DejaVuSans.ttf\n text \"l l\" 40 35 40 right white", 219,
         15},
    };
    for (const auto& [lines, area, tolerance] : cases)
    {
        double sum = 0;
        // The top byte is the opacity, so a pixel covered by half adds 0.5 to the area.
        for (const std::uint32_t pixel : paint("size 40 40\n" + std::string(lines)).pixels)
            sum += (pixel >> 24) / 255.0;
        EXPECT_NEAR(sum, area, tolerance) << lines;
    }
}

TEST(Paint, stripesMeetWithoutASeamAndNoiseStaysWithinItsStrength)
{
    // The two columns meet in the middle of the second pixel. It must be an even mixture and fully
    // opaque: two halves laid over each other would let the background through.
    EXPECT_EQ(paint("size 3 1\n columns #FF0000 #0000FF").pixels,
              (std::vector{0xFFFF0000, 0xFF800080, 0xFF0000FF}));

    // The strength is relative to the colour: 0x64 is 100, so 0.1 allows 90 to 110, and the noise
    // comes close to both ends.
    const auto [darkest, brightest] =
        std::ranges::minmax(paint("size 64 64\n fill #000064\n noise 4 0.1").pixels);
    EXPECT_NEAR(darkest & 0xFF, 91, 1);
    EXPECT_NEAR(brightest & 0xFF, 109, 1);
}

TEST(Paint, faultsNameTheirLine)
{
    // "nan" needs a case of its own, since common number readers accept it. A script that uses
    // itself must be stopped, or reading would not end.
    const std::pair<const char*, const char*> cases[] = {
        {"fill white", "a.paint:1: \"size\" must come before"},
        {"size 4 4\n group\n disc 1 1 1 mauve\n end", "a.paint:3: mauve is neither"},
        {"size 4 4\n disc 1 1 nan white", "a.paint:2: nan: a number"},
        {"size 4 4\n fill white black", "a.paint:2: black is not expected"},
        {"size 4 4\n repeat 2", "a.paint:2: this block has no end"},
        {"use a.paint", "a.paint uses itself"},
    };
    for (const auto& [text, message] : cases)
        try
        {
            paint(text);
            ADD_FAILURE() << text;
        }
        catch (const Forge::Error& error)
        {
            // The piece may stand anywhere in the message, as the table leaves out the rest of the
            // text.
            EXPECT_NE(std::string(error.what()).find(message), std::string::npos) << error.what();
        }
}
