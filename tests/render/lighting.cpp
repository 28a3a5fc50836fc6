#include "file/folder.h"
#include "file/loader.h"
#include "forge/shape/shape.h"
#include "render/scene/match_setup.h"
#include "render/scene/stadium_lighting.h"

#include <gtest/gtest.h>

TEST(StadiumLighting, BlendsZonesShadeAndCameraHeight)
{
    LightingRecord record;
    for (float red = 1; IrradianceBlock & block : record.zoneBlocks)
        block = {{{red++, 0, 0, 0}}};
    record.baseBlock[0].w = 1;
    record.irradMultiplierHigh = 3; // the camera is off, which counts as a height of 10
    record.irradMultiplierHighPos = 20;
    const std::pair<Vector3, float> kBlends[] = {
        {{0, 0, 0}, 3.5f}, {{-2200, 0, -9000}, 1}, {{9000, 0, 9000}, 6}, {{-9000, 0, 1500}, 2.5f}};
    for (const auto& [position, red] : kBlends)
        EXPECT_FLOAT_EQ(LIGHTS_applyToModel(record, position)[0].x, 2 * red);

    // The corner of the map at -x and +z is dark.
    gMatchSetup.cornerFlags[0].position = {1700, 0, 2700, 1};
    record.coverage = {2, 2, {50, 150, 250, 250}, 50, 250};
    record.shadowToneDown = 0.75f;
    record.shadowScale = {1, 0, 0};
    record.rimShadowBias = 0.5f;
    EXPECT_FLOAT_EQ(LIGHTS_getCoverage({-10, 0, -10}, record), 0.5f);
    EXPECT_FLOAT_EQ(LIGHTS_getCoverage({10, 0, 10}, record), 0);
    const Vector4 shaded = LIGHTS_applyToModel(record, {-9000, 0, 9000})[0];
    EXPECT_FLOAT_EQ(shaded.x, 2 * (0.25f * 3 + 0.75f));
    EXPECT_FLOAT_EQ(shaded.w, 0.5f);

    record.coverage = {1, 1, {90}, 90, 90};
    EXPECT_EQ(LIGHTS_getCoverage({}, record), 0);
    IRRAD_setBlock({{{7, 0, 0, 0}}}, record);
    EXPECT_EQ(IRRAD_getBlock(record)[0].x, 7);
    gMatchSetup = {};
}

TEST(StadiumLighting, FilesAreReadAsWrittenAndKeepWhatTheyLack)
{
    IrradianceFile written = {.z2 = 77, .shadowScale = {0, 0.5f, 0}}, read;
    written.zoneBlocks[5][9] = {1, -2, 3, 0};
    written.baseBlock[9].w = 0.25f;
    const std::string text = IRRAD_writeFile(written);
    EXPECT_EQ(std::ranges::count(text, '\n'), 92);
    EXPECT_FALSE(IRRAD_readFile(std::string_view(text).substr(0, text.size() - 1), read));
    EXPECT_EQ(read.zoneBlocks[5][9].y, -2);
    EXPECT_TRUE(IRRAD_readFile(text, read));
    EXPECT_EQ(IRRAD_writeFile(read), text);
    EXPECT_FALSE(IRRAD_readFile("irradMultiplierLow nan\nirradMultiplierHigh 4 rest\n", read));
    EXPECT_EQ(read.irradMultiplierLow, 1);
    EXPECT_EQ(read.irradMultiplierHigh, 4);

    StadiumLightSets sets = LightingRecord().lightSets, copy = {};
    LIGHTS_readSets("[LIGHTS]\nCOL_1_3_2 = 0.75\nDIR_0_1_1 = 5\n", sets);
    LIGHTS_readSets(LIGHTS_writeSets(sets), copy);
    EXPECT_EQ(copy[1].colours[3], (Vector3{0.1f, 0.1f, 0.75f}));
    EXPECT_EQ(copy[0].directions[1], (Vector3{0, 1, 0}));
}

TEST(StadiumLighting, LoadsTheStadiumsOwnFilesBeforeTheCommonOnes)
{
    const TestFolder folder;
    const Forge::NamedShape map = {"covr", Forge::makeShape({2, 1, {0xFF202020, 0xFFE0E0E0}}, {})};
    const std::vector<std::byte> bytes = Forge::writeShapeFile({&map, 1});
    folder.write("covmap07.fsh", std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
    folder.write("i_7_3.irr", IRRAD_writeFile({.irradianceScale = 7}));
    folder.write("i_xx_3.irr", IRRAD_writeFile({.irradianceScale = 3}));
    folder.write("direct_cn.ini", "[LIGHTS]\nCOL_1_0_0 = 0.25\n");
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path(""));

    LightingRecord record;
    gMatchSetup.lightCode = LightCode::night;
    for (const int stadium : {7, 8})
    {
        gMatchSetup.stadium.nWhichStadium = stadium;
        LIGHTS_loadStadiumLighting(record);
        System::AsynchLoader::get().loadAll();
        EXPECT_EQ(record.irradianceScale, stadium == 7 ? 7 : 3);
        EXPECT_EQ(record.coverage.pixels,
                  (stadium == 7 ? std::vector<std::uint8_t>{0x20, 0xE0} : std::vector<std::uint8_t>()));
        EXPECT_EQ(record.lightSets[1].colours[0].x, 0.25f);
    }
    std::filesystem::current_path(before);
    gMatchSetup = {};
}
