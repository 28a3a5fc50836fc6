// A display of 640 x 480 on an adapter that draws nothing.
#pragma once

#include "platform/gpu/fake.h"
#include "qvgl/display/display_manager.h"

#include <gtest/gtest.h>

class FakeDisplay : public testing::Test
{
protected:
    void SetUp() override
    {
        WINDOW_useNoScreen();
        auto owned = std::make_unique<FakeGpuSystem>();
        // The manager takes over the system below; this pointer stays so that tests can change how
        // the adapter answers.
        system = owned.get();
        ASSERT_TRUE(manager.Init(std::move(owned)));
        display = manager.CreateDisplay();
        // The display is set up but left closed, so tests can change settings before the first
        // Open.
        display->SetResolution(640, 480);
        display->SetColourDepth(32);
        display->SetWindowMode(QVGL::WindowMode::windowed);
    }
    // Needs an open display, since it asks the current device.
    const GpuCounts& counts() const { return QVGL::GetDevice()->counts(); }

    QVGL::DisplayManager manager;
    FakeGpuSystem* system = nullptr;
    QVGL::PCDisplay* display = nullptr;
};

// The same, open.
class OpenFakeDisplay : public FakeDisplay
{
protected:
    void SetUp() override
    {
        FakeDisplay::SetUp();
        ASSERT_TRUE(display->Open());
    }
    const GpuSettings& settings() const { return QVGL::GetDevice()->settings(); }
    // Starts from notReset and not from lost, so Flip can reset without waiting first.
    void loseDevice()
    {
        system->status = GpuStatus::notReset;
        display->Flip();
    }
};
