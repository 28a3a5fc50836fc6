#include "app/display.h"

#include "render/fake_renderer.h"
#include "system/periodic.h"
#include "system/settings.h"

using DisplayOptions = FakeRenderer;

TEST_F(DisplayOptions, AreFollowedThereAndBack)
{
    constexpr std::pair<const char*, int> kMode[] = {
        {"DISPLAY/WIDTH", 640}, {"DISPLAY/HEIGHT", 480}, {"DISPLAY/WINDOWED", 1}, {"DISPLAY/GAMMA", 1}};
    for (const auto& [name, value] : kMode)
        VAR_pushint(name, value);
    APP_followdisplaysettings();
    for (const int width : {800, 640})
    {
        VAR_setint("DISPLAY/WIDTH", width);
        SYNCTASK_run();
        EXPECT_EQ(SGR_getScreenWidth(), width);
    }
    for (const auto& [name, value] : kMode)
    {
        VAR_setcallback(name, {}); // removes the callbacks, because the other tests have no display
        VAR_popint(name);
    }
}
