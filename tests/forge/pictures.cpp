/*
 * Gives the shape and font formats a small folder of sources with one faulty line and compares the
 * complaint. complaintOf() writes the source and a tiny picture, runs the format by its name and
 * returns the message, or an empty string if the build succeeds. A separate test calls makeShape()
 * directly, because a picture at the size limit is quicker to make in memory than as a file.
 */
#include "file/folder.h"
#include "forge/forge.h"
#include "forge/shape/shape.h"

#include <gtest/gtest.h>

// What the format says of a folder of sources that holds this one and a picture of 17 x 1 colours.
static std::string complaintOf(std::string_view format, const std::string& source, const std::string& text)
{
    const TestFolder folder;
    folder.write(source, text);
    std::vector<std::uint32_t> pixels(17);
    // Each pixel has a colour of its own, so the picture holds 17, one more than a format with 16
    // colours can take.
    for (std::uint32_t i = 0; i < pixels.size(); ++i)
        pixels[i] = 0xFF000000 | i;
    png_image image = {.version = PNG_IMAGE_VERSION, .width = 17, .height = 1, .format = PNG_FORMAT_BGRA};
    // The empty write creates the folder and gives the path, and the PNG then replaces the empty
    // file.
    png_image_write_to_file(&image, folder.write("content/shapes/a.png", "").c_str(), 0, pixels.data(), 0,
                            nullptr);
    try
    {
        (*std::ranges::find(Forge::formats(), format, &Forge::Format::name))
            ->build({folder.path(""), folder.path("")});
        return "";
    }
    catch (const Forge::Error& error)
    {
        return error.what();
    }
}

TEST(ForgeShape, says_what_is_wrong_and_where)
{
    const std::pair<const char*, const char*> kCases[] = {
        {"flags a.png p8", "a name of up to four letters, a picture, a format"},
        {"good a.png p8", "good is there already"},
        {"flag a.png p9", "p9 is no format"},
        {"flag a.png p8 small", "small is no option"},
        {"x a.png r5g6b5 layer page 64 64 at 63 0", "the layer reaches beyond its page"},
        {"flag b.png p8", "b.png cannot be read as a PNG"},
        {"flag a.png p4", "the picture has 17 colours, the format 16"},
        {"flag a.png dxt1", "DXT needs sides that are multiples of 4"}};
    for (const auto& [line, why] : kCases)
        EXPECT_EQ(complaintOf("shape", "content/shapes/x.txt", std::string("good a.png p8 mips\n") + line),
                  std::string("content/shapes/x.txt:2: ") + why);
}

TEST(ForgeShape, takes_a_very_large_picture_only_compressed)
{
    const Forge::Picture picture = {2048, 2048, std::vector<std::uint32_t>(2048 * 2048)};
    // Without options this picture is refused.
    EXPECT_THROW(makeShape(picture, {}), Forge::Error);
    // DXT1 needs half a byte for a pixel, so 2048 x 2048 pixels take 2048 * 1024 bytes. The rest
    // is what surrounds them.
    EXPECT_EQ(makeShape(picture, {ShapeCode::dxt1}).size(), 16 + 2048 * 1024 + 80u);
}

TEST(ForgeFont, says_what_is_wrong_and_where)
{
    const std::pair<const char*, const char*> kCases[] = {
        {"size 999", ":5: 999 is no number from 4 to 64"},
        {"characters 65-", ":5:  is no number from 32 to 65534"},
        {"bold", ":5: this line is not understood"},
        {"width 100", ": it needs a typeface, a size, a line and a width that is a power of two"},
        {"", ": ../shapes/a.png is no TrueType font"}};
    for (const auto& [line, why] : kCases)
        EXPECT_EQ(complaintOf("font", "content/fonts/x.txt",
                              std::string("typeface ../shapes/a.png\nsize 9\nline 8 2\nwidth 64\n") + line),
                  std::string("content/fonts/x.txt") + why);
}
