/*
 * Checks that keys and pad buttons can be remapped and that the result outlasts saving, packing
 * and loading. The first test changes a map of its own. The next two work on the map shared by the
 * INPUTSYS calls, whose files lie in the folder named by SAVE_FOLDER, so they set that variable
 * before loading and unset it at the end. The last one hands text straight to the parser of pad
 * descriptions.
 */
#include "input/mapping.h"
#include "file/folder.h"
#include "input/devices.h"
#include "system/settings.h"

#include <gtest/gtest.h>

static constexpr std::uint8_t kEnter = 28, kD = 32, kL = 38, kW = 17;

TEST(ButtonMap, aKeyDoesOneThingAndEnterStays)
{
    const auto keysOf = [](const ButtonMap& map, std::uint16_t button)
    {
        std::vector<int> keys;
        // Entries with scan code 0 are left out, and the rest keep the order of the map.
        for (const KeyBinding& key : map.keys)
            if (key.button == button && key.scanCode)
                keys.push_back(key.scanCode);
        return keys;
    };
    ButtonMap map;
    MAPPING_setkey(map, kW, Button::cross); // this key belonged to square
    EXPECT_TRUE(map.changed);
    EXPECT_EQ(keysOf(map, Button::cross), (std::vector<int>{kW, kEnter}));
    EXPECT_EQ(keysOf(map, Button::square), std::vector<int>{48});
    // A new key replaces the button's others: 48 goes when L comes, whereas cross kept Enter
    // above.
    MAPPING_setkey(map, kL, Button::square);
    EXPECT_EQ(keysOf(map, Button::square), std::vector<int>{kL});
    MAPPING_setkey(map, kEnter, Button::square); // this key can't be mapped
    EXPECT_EQ(keysOf(map, Button::square), std::vector<int>{kL});
    MAPPING_setkey(map, kL, Button::cross); // this was square's only key, so the two buttons swap keys
    EXPECT_EQ(keysOf(map, Button::cross), (std::vector<int>{kL, kEnter}));
    EXPECT_EQ(keysOf(map, Button::square), std::vector<int>{kW});

    PadClass pad{"", {1, 2, 3, 4, 5, 6, 7, 8, 9}, {}};
    // Puts 3 at index 0 and moves the 1 from there to index 2, where 3 stood, so no number is lost
    // or doubled.
    MAPPING_swappad(pad, 3, 0);
    EXPECT_EQ(pad.buttons, (std::array<std::uint16_t, 9>{3, 2, 1, 4, 5, 6, 7, 8, 9}));
}

TEST(ButtonMap, lastsInTheSaveFolder)
{
    const TestFolder folder;
    VAR_setstring("SAVE_FOLDER", folder.path(""));
    INPUTSYS_loadmappings();
    EXPECT_EQ(INPUTSYS_getmapping(2), kD);
    INPUTSYS_setmapping(kL, Button::cross);
    INPUTSYS_swappadmapping(1, 2, kStandardPadClass);
    ASSERT_TRUE(INPUTSYS_savemappings());
    const InputMappingBlock saved = MAPPING_pack(INPUTSYS_getmappings());

    // Without this the comparison below would pass even if the load did nothing.
    INPUTSYS_restorekeys();
    INPUTSYS_loadmappings();
    EXPECT_EQ(MAPPING_pack(INPUTSYS_getmappings()), saved);
    TestDevices devices;
    INPUTSYS_loadmappings();
    devices.state.keys[kL] = 1;
    INPUTSYS_fetch();
    EXPECT_EQ(INPUTSYS_readpad(0), Button::cross);

    // A file that is none of ours leaves the game's own map.
    for (const std::string& other : {std::string(), std::string(1351, '\0'), std::string(1351, '\x01')})
    {
        // The changed map is in force at first, so a refused file has to bring the defaults back:
        // index 2 of the standard pad, swapped above, is 3 again.
        folder.write("user/mappings.dat", other);
        INPUTSYS_loadmappings();
        EXPECT_EQ(INPUTSYS_getmappings().keys, kDefaultKeys);
        EXPECT_EQ(INPUTSYS_getmappings().pads[kStandardPadClass].buttons[2], 3);
    }

    // A pad that the player has described.
    folder.write("user/config.csv", std::string("5, Grey Stick, 4,3,2,1, 5,6,7,8, 9, 1,-2, 0,0\r\n"));
    INPUTSYS_loadmappings();
    PadDevice pad{};
    pad.name = "usb grey stick 2";
    // The described name matches as a part of the device's name, whatever the case of its letters,
    // and the class is the line's first number.
    EXPECT_EQ(INPUTSYS_findclass(pad), 5);
    VAR_unset("SAVE_FOLDER");
}

TEST(ButtonMap, leavesPadsToTheFilesUntilSomebodyChangesThem)
{
    constexpr int kNamedClass = 4;
    constexpr std::uint8_t kVersionWithAllPads = 1; // as older games have saved it
    constexpr PadButtons kDescribed = {4, 3, 2, 1, 5, 6, 7, 8, 9};
    const TestFolder folder;
    VAR_setstring("SAVE_FOLDER", folder.path(""));
    INPUTSYS_loadmappings();
    INPUTSYS_swappadmapping(1, 2, kOtherPadClass);
    const PadButtons changed = INPUTSYS_getmappings().pads[kOtherPadClass].buttons;
    InputMappingBlock older = MAPPING_pack(INPUTSYS_getmappings());
    older[1] = std::byte(kVersionWithAllPads);

    // Both blocks are made before the loop starts, so neither has seen config.csv.
    for (const InputMappingBlock& kept : {INPUTSYS_packmappings(), older})
    {
        folder.write("user/config.csv", std::string("2, known, 4,3,2,1, 5,6,7,8, 9, 1,-2, 3,-4\n"
                                                    "3, other, 4,3,2,1, 5,6,7,8, 9, 1,-2, 3,-4\n"
                                                    "4, stick, 4,3,2,1, 5,6,7,8, 9, 1,-2, 3,-4\n"));
        // The file is read first, since unpacking lays the kept changes over it. The older block
        // holds the untouched pads too, and these must not hide the file's buttons.
        INPUTSYS_loadmappings();
        ASSERT_TRUE(INPUTSYS_unpackmappings(kept));
        EXPECT_EQ(INPUTSYS_getmappings().pads[kStandardPadClass].buttons, kDescribed);
        EXPECT_EQ(INPUTSYS_getmappings().pads[kNamedClass].buttons, kDescribed);
        EXPECT_EQ(INPUTSYS_getmappings().pads[kOtherPadClass].buttons, changed);
    }
    VAR_unset("SAVE_FOLDER");
}

TEST(ButtonMap, leavesOutWrongLinesAlone)
{
    const std::string first = "4, first, 1,2,3,4,5,6,7,8,9, 1,-2,3,-4\n",
                      last = "5, last, 1,2,3,4,5,6,7,8,9, 1,-2,3,-4\n";
    for (const char* const wrong :
         {"6, pad, 1,2,3,4,5,6,7,8,9, 1,-2,3", "6, pad, 1,2,3,4,5,6,7,8,9, 1,-2,3,-4, 5",
          "1, keyboard, 1,2,3,4,5,6,7,8,9, 1,-2,3,-4", "14, pad, 1,2,3,4,5,6,7,8,9, 1,-2,3,-4",
          "6, pad, 1,2,3,4,5,6,7,8,33, 1,-2,3,-4", "6, pad, 1,2,3,4,5,6,7,8,9, 1,-2,3,-9", "6"})
    {
        const PadClasses read = MAPPING_readclasses("# pads\n\n" + first + wrong + "\n" + last + wrong);
        EXPECT_EQ(read.badLines, (std::vector<int>{4, 6})) << wrong;
        std::vector<std::string> names;
        for (const PadClass& pad : read.classes)
            if (!pad.name.empty())
                names.push_back(pad.name);
        EXPECT_EQ(names, (std::vector<std::string>{"first", "last"})) << wrong;
    }
}
