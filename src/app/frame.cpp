#include "app/frame.h"

#include "file/loader.h"
#include "shell/moments.h"
#include "system/periodic.h"

void FRAME_begin()
{
    SYNCTASK_run();
    System::AsynchLoader::get().update();
}

void FRAME_show()
{
    SHELL_run<Picture>();
}

void FRAME_wait(const FrameClock& clock)
{
    // One sleep to the very moment. Whoever sleeps by whole milliseconds is early or late by half of one.
    std::this_thread::sleep_for(std::chrono::nanoseconds(clock.untilNext()));
}
