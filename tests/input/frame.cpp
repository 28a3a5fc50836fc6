#include "input/controllers.h"

#include <gtest/gtest.h>

TEST(InputFrame, whateverArrivesIsInRange)
{
    InputFrame frame;
    std::memset(&frame, 0xFF, sizeof frame);
    MachineBlock& first = frame.machines[0];
    first.pointer = 0x3800u << 16 | 0x800u; // x -2048, y 0, change -2
    first.typed = 0xD800;
    first.pads[1].flags = 0xFE; // the pad isn't present
    first.pads[2].cameraHeading = 30000;
    INPUTFRAME_clamp(frame);

    EXPECT_EQ(InputPointer::unpack(first.pointer).x, -2047);
    EXPECT_EQ(InputPointer::unpack(first.pointer).change, InputPointer::none);
    EXPECT_EQ(first.typed, 0u);
    EXPECT_EQ(frame.machines[3].typed, 0u);
    EXPECT_EQ(first.age, 50);
    EXPECT_EQ(first.pads[0].flags, PadBlock::present | PadBlock::analogue | kPadStyleFlag);
    EXPECT_EQ(first.pads[0].buttons, 0x0FFF); // opposite directions cancel each other
    EXPECT_EQ(first.pads[1].buttons, 0);
    EXPECT_EQ(first.pads[2].cameraHeading, 512);
    // What is in range stays as it is.
    const InputFrame clamped = frame;
    INPUTFRAME_clamp(frame);
    EXPECT_EQ(std::memcmp(&clamped, &frame, sizeof frame), 0);
}

TEST(InputFrame, pointerKeepsItsSigns)
{
    const InputPointer pointer =
        InputPointer::unpack(InputPointer{2047, -2047, InputPointer::pressed}.packed());
    EXPECT_EQ(pointer.x, 2047);
    EXPECT_EQ(pointer.y, -2047);
    EXPECT_EQ(pointer.change, InputPointer::pressed);
}
