// The scene renderer at 640 x 480 on an adapter that draws nothing.
#pragma once

#include "platform/gpu/fake.h"
#include "render/frame/renderer.h"

#include <gtest/gtest.h>

class FakeRenderer : public testing::Test
{
protected:
    void SetUp() override
    {
        WINDOW_useNoScreen();
        auto owned = std::make_unique<FakeGpuSystem>();
        system = owned.get();
        ASSERT_TRUE(SGR_detectAdapter(std::move(owned)));
        SGR_setDisplayMode({.colourBits = 32, .windowed = true});
        ASSERT_TRUE(SGR_init("test"));
    }
    void TearDown() override { SGR_shutdown(); }

    FakeGpuSystem* system = nullptr;
};
