// A display on an adapter that draws nothing: for what the game itself spends.
#pragma once

#include "platform/gpu/fake.h"
#include "qvgl/display/display_manager.h"

struct FakeScreen
{
    FakeScreen()
    {
        WINDOW_useNoScreen();
        if (!manager.Init(std::make_unique<FakeGpuSystem>()))
            std::abort();
        display = manager.CreateDisplay();
        display->SetResolution(640, 480);
        display->SetWindowMode(QVGL::WindowMode::windowed);
        display->Open();
        port = display->CreateViewPort();
        port->SetRect(0, 0, 640, 480, 0, 1);
        port->SetPerspective(45, 4.0f / 3, 1, 1000);
    }
    QVGL::DisplayManager manager;
    QVGL::PCDisplay* display;
    QVGL::ViewPort* port;
};
