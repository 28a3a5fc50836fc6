/*
 * Checks that a shape file written by Forge opens with its names and pictures intact, and that a
 * damaged one is refused with a message naming the file and the reason. The tests start from the
 * same three shapes: one with a palette, one compressed, one packed. The last test damages files
 * at random and then converts or unpacks whatever was still accepted, so a check missing at
 * opening shows up in later use.
 */
#include "qvgl/shape/shape_file.h"
#include "forge/shape/shape.h"
#include "qvgl/object/image.h"
#include "qvgl/shape/convert.h"
#include "qvgl/shape/shapes.h"
#include "system/byte_order.h"

#include <gtest/gtest.h>
#include <random>

static const Forge::Picture kPicture = {4, 4, Pixels(16, 0x80FF0000)};

// The first shape begins at 48, its palette at 96, its name at 1136.
static std::vector<std::byte> threeShapes()
{
    const Forge::NamedShape shapes[] = {{"pal", makeShape(kPicture, {ShapeCode::p8, true})},
                                        {"dxt5", makeShape(kPicture, {ShapeCode::dxt5, true})},
                                        {"pack", makeShape(kPicture, {.packed = true})}};
    return Forge::writeShapeFile(shapes);
}

TEST(ShapeFile, gives_back_what_forge_wrote)
{
    std::vector<std::byte> image = threeShapes();
    ShapeFile* file = SHAPE_openFile(image, "three");
    ASSERT_TRUE(file);
    EXPECT_EQ(SHAPE_getEntryName(*file, 0), "pal");
    // Index 3 is one past the last entry and gives an empty name.
    EXPECT_EQ(SHAPE_getEntryName(*file, 3), "");
    EXPECT_FALSE(SHAPE_findEntry(*file, "none"));
    // Compression to dxt5 loses some colour, so the red comes back as 0x80FC0204 with its alpha
    // kept.
    for (const auto& [name, colour] :
         {std::pair("pal", 0x80FF0000), {"dxt5", 0x80FC0204}, {"pack", 0x80FF0000}})
    {
        SHAPE* shape = SHAPE_findEntry(*file, name);
        EXPECT_EQ(pixelsOf(*SHAPE_convertToBits(shape, 32)), Pixels(16, colour)) << name;
        EXPECT_EQ(SHAPE_findNameText(*shape).size(), 64u);
    }
}

TEST(ShapeFile, is_refused_by_name_when_damaged)
{
    // Entries of 8 bytes begin at 16, each with its offset in the second word, so the third offset
    // is at 16 + 2 * 8 + 4 = 36.
    const std::size_t packed = BYTES_readLittle<std::uint32_t>(&threeShapes()[36]);
    // Each case overwrites one byte. 0x20 at 11 makes the count 0x20000003, which times 8 would
    // wrap to 24 in 32 bits. 0x30 at 48 + 15 claims three levels below 4 x 4, where only 2 x 2 and
    // 1 x 1 exist.
    const std::tuple<std::size_t, std::uint8_t, const char*> kCases[] = {
        {0, 'X', "is no file of pictures"},
        {6, 1, "is cut short"},
        {11, 0x20, "is cut short"},
        {22, 1, "has a picture outside itself"},
        {1136 + 4, 200, "has a picture that is cut short"}, // the name attachment overlaps the next shape
        {48, 0x7c, "has a picture of an unknown format"},
        {48 + 2, 0x40, "has a picture that is cut short"},
        {48 + 4, 40, "has a picture that is cut short"},
        {48 + 5, 0x80, "has a picture of an impossible size"},
        {48 + 15, 0x30, "has a picture of an impossible size"},
        {96 + 5, 2, "has a picture that is cut short"},
        {packed + 16 + 7, 9, "has damaged packed pixels"}};
    for (const auto& [at, value, why] : kCases)
    {
        const ObjectLog log;
        std::vector<std::byte> image = threeShapes();
        image[at] = std::byte(value);
        EXPECT_FALSE(SHAPE_openFile(image, "kits.fsh")) << at;
        EXPECT_EQ(log.text, "SHAPE_openFile - kits.fsh " + std::string(why) + ": refused\n") << at;
    }
    const ObjectLog log;
    EXPECT_FALSE(SHAPE_loadFile("data/none.fsh"));
    EXPECT_NE(log.text.find("data/none.fsh cannot be read"), log.text.npos);
}

TEST(ShapeFile, lets_nothing_in_that_leads_outside_it)
{
    const ObjectLog log;
    const std::vector<std::byte> sound = threeShapes();
    std::mt19937 random(7);
    for (int round = 0; round < 3000; ++round)
    {
        std::vector<std::byte> image = sound;
        // The first part picks a multiple of 16, the second an offset that leans towards 0: draws
        // of 13 and 4 give 13 % (1 + 4) = 3. The outer remainder keeps the place inside the image.
        for (int i = 0; i < 4; ++i) // near the beginnings of headers
            image[(random() % image.size() / 16 * 16 + random() % 16 % (1 + random() % 16)) % image.size()] =
                std::byte(random());
        // Refusal is a fine outcome here; only an accepted file has to keep its promise.
        ShapeFile* file = SHAPE_openFile(image, "damaged");
        for (std::size_t i = 0; file && i < file->count; ++i)
            if (const SHAPE* shape = SHAPE_getEntry(*file, i); SHAPE_converterClass(shape->code))
                EXPECT_TRUE(SHAPE_converttype(shape, ShapeCode::dxt3, ShapeSwizzle::never, ShapeMips::all));
            else
                EXPECT_TRUE(SHAPE_unpack(*shape));
    }
    EXPECT_TRUE(MEM_checkall());
}
