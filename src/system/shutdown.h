// Callbacks that clean up when the program ends, in whatever way it ends.
#pragma once

// Main thread only. There is room for 64 callbacks; the last one added runs first. Adding a function again
// doesn't change its place.
int SHUTDOWN_add(void (*callback)());
void SHUTDOWN_remove(void (*callback)());

// Runs the callbacks once and ends the process. Destructors of static objects don't run, since other threads
// may still use these objects. If a callback calls this function, the remaining callbacks run, too. The
// process's exit code is the first one that isn't 0.
//
// On another thread, the call waits while the main thread ends the program at its next SHUTDOWN_check().
//
// With an exit code other than 0, or if another thread called it, the process ends after two seconds at the
// latest: the main thread may be waiting for something that never comes, or a callback may wait for the
// thread that waits here.
[[noreturn]] void SHUTDOWN_exit(int code);
// Ends the program if another thread has asked for it. Called in the main thread's waits: THREAD_sleep,
// TIMER_wait and SYNCTASK_run.
void SHUTDOWN_check();
