/*
 * Records 200 frames of made-up input to a file, plays them back on fresh devices and compares
 * them one by one. Afterwards the bytes of that file are cut and altered to show what is still
 * accepted. The two TestDevices live one after the other, so the playback cannot borrow its input
 * from the devices that were recorded.
 */
#include "input/recording.h"
#include "file/files.h"
#include "file/folder.h"
#include "input/devices.h"

#include <gtest/gtest.h>

TEST(Recording, playsTheSameFramesAgain)
{
    const TestFolder folder;
    const std::string path = folder.path("session.input");
    std::vector<InputFrame> frames;
    {
        TestDevices devices;
        ASSERT_TRUE(RECORDING_record(path, 0xC0FFEE));
        devices.plug(1);
        for (int i = 0; i < 200; ++i)
        {
            devices.state.keys[30] = i % 7 == 0;
            devices.state.mouse = {i, 0, 640, 480, i % 9 == 0, false};
            devices.state.pads[0].axes[0] = std::int16_t(i * 100);
            INPUTSYS_fetch();
            frames.push_back(INPUTSYS_getframe());
        }
        RECORDING_stop();
        // This fetch comes after the stop and must not be stored: the count below is 200, not 201.
        INPUTSYS_fetch();
    }
    const std::string bytes = FILE_readtext(path).value();
    EXPECT_LT(bytes.size(), 200 * 24u);

    TestDevices devices;
    EXPECT_EQ(RECORDING_play(path), 0xC0FFEEu);
    for (const InputFrame& expected : frames)
    {
        ASSERT_TRUE(INPUTSYS_fetch());
        // This compares padding bytes as well, so they have to come out the same too.
        ASSERT_EQ(std::memcmp(&INPUTSYS_getframe(), &expected, sizeof expected), 0);
    }
    devices.state.keys[31] = 1;
    INPUTSYS_fetch();
    EXPECT_EQ(INPUTSYS_readpad(0), Button::circle); // the player takes over

    const auto countOf = [](const std::string& text)
    {
        const auto recording = InputRecording::open(text, "session.input");
        return recording ? int(recording->frameCount()) : -1;
    };
    EXPECT_EQ(countOf(bytes), 200);
    EXPECT_EQ(countOf(bytes.substr(0, bytes.size() - 1)), 199); // the program was stopped while writing
    std::string damaged = bytes;
    // One changed bit refuses the whole file, while a missing end costs just the frame it cuts.
    damaged[bytes.size() / 2] ^= 1;
    EXPECT_EQ(countOf(damaged), -1);
    EXPECT_EQ(countOf("VornInp0" + bytes.substr(8)), -1);
    EXPECT_EQ(countOf(bytes.substr(0, 11)), -1);
    EXPECT_EQ(RECORDING_play(folder.path("none")), std::nullopt);
    EXPECT_FALSE(RECORDING_record(folder.path("none/session.input"), 0));
}
