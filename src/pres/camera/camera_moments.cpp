// The camera's part in start-up and in the game's match.

#include "file/loader.h"
#include "pres/camera/camera.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/shutdown.h"

static void CAMERA_loadData()
{
    PRES_loadDataFiles();
    // Registered here so that the data files are freed at shutdown, not at the end of a match.
    SHUTDOWN_add(PRES_freeDataFiles);
}

static void enterCamera()
{
    if (BE_exitReason != ExitReason::none)
        return; // the match was refused
    // CAMERA_initForMatch selects a shot at once, so loading still under way is finished first.
    if (PRES_isLoading())
        System::AsynchLoader::get().loadAll();
    CAMERA_initForMatch();
}

static const ShellStep kLoadCameras(StartUp::presentation, "cameras", CAMERA_loadData);
static const ShellStep kEnterCamera(MatchEntry::choreography, "camera", enterCamera);
// A fixed sixtieth of a second, whatever the frame took.
static const ShellStep kStepCamera(MatchStep::camera, "camera", [] { CAMERA_step(kCameraStepTime); });
static const ShellStep kLeaveCamera(MatchEnd::simulation, "camera", CAMERA_switchOff);
