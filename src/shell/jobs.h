// Long work that a menu asks for. It runs between two frames of the front end, so that nothing of the menus
// moves underneath it, and whoever leaves the front end from within a job does so when all have ended.
#pragma once

#include <functional>

using FEJobHandle = std::function<void()>;

// False, with a message, when ten wait already.
bool FEJOBS_push(FEJobHandle job);
// Runs what waits and what is queued meanwhile.
void FEJOBS_runAll();
bool FEJOBS_isRunning();
