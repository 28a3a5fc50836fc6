/*
 * Opens windows without a screen and checks how a fixed picture is fitted into them and how their
 * messages arrive. Resizing moves the picture's place, through which pointer positions are
 * converted back. Requests wait in a queue until WINDOW_pump hands them to the handler.
 */
#include "platform/window.h"

#include <gtest/gtest.h>

TEST(Window, pictureKeepsItsProportions)
{
    WINDOW_useNoScreen();
    const auto window = WINDOW_open("test", 640, 480, WindowStyle::framed);
    ASSERT_TRUE(window);
    EXPECT_EQ(window->picturePlace(), (WindowPlace{0, 0, 640, 480}));
    setmainwindow(window.get());
    setpointerlimits(0, 0, 640, 480);

    // The smaller of 1920 / 640 = 3 and 960 / 480 = 2 is the scale, so the picture is 1280 wide
    // and 640 / 2 = 320 remains on each side.
    window->resize(1920, 960); // bars at the sides
    EXPECT_EQ(window->picturePlace(), (WindowPlace{320, 0, 1280, 960}));
    const auto isAt = [](int x, int y, PointerPosition expected)
    {
        const PointerPosition position = WINDOW_toPicture(x, y);
        EXPECT_EQ(std::pair(position.x, position.y), std::pair(expected.x, expected.y)) << x << ", " << y;
    };
    isAt(320, 0, {0, 0});
    isAt(960, 480, {320, 240});
    // (0 - 320) / 2 is left of the picture and is held at 0, while y is 500 / 2 = 250.
    isAt(0, 500, {0, 250}); // on a bar
    isAt(1919, 959, {639, 479});

    window->resize(640, 960); // above and below
    EXPECT_EQ(window->picturePlace(), (WindowPlace{0, 240, 640, 480}));
}

TEST(Window, messagesReachTheShell)
{
    WINDOW_useNoScreen();
    auto window = WINDOW_open("test", 320, 240, WindowStyle::framed);
    ASSERT_TRUE(window);
    WINDOW_pump(); // what opening it caused
    std::vector<WindowMessage::Kind> kinds;
    setwindowhandler(
        [&](const WindowMessage& message)
        {
            EXPECT_EQ(message.window, window.get());
            kinds.push_back(message.kind);
            return true;
        });
    window->requestClose();
    window->resize(400, 300);
    WINDOW_pump();
    EXPECT_EQ(kinds, (std::vector{WindowMessage::close, WindowMessage::resized}));

    window->requestClose();
    setmainwindow(window.get());
    window.reset();
    WINDOW_pump(); // nothing comes for a window that is gone
    EXPECT_EQ(kinds.size(), 2u);
    EXPECT_EQ(getmainwindow(), nullptr);
    // The handler refers to locals of this test, so it must not outlive them.
    setwindowhandler(nullptr);
}
