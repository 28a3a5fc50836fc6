// What must be undone when the program ends, in whatever way it ends.
#pragma once

// Main thread only. Up to 64 callbacks; the last registered runs first. A registered function keeps its slot.
int SHUTDOWN_add(void (*callback)());
void SHUTDOWN_remove(void (*callback)());

// Runs the list once and ends the process; destructors of static objects do not run, since other threads may
// still use them. A call from within a callback goes on with the rest of the list. The first exit code other
// than 0 counts.
//
// Another thread hands over to the main thread, which ends the program at its next SHUTDOWN_check.
//
// With an exit code other than 0, or from another thread, the process ends two seconds later at the latest:
// the main thread may wait for something that will not come, or a callback join the very thread that waits
// here.
[[noreturn]] void SHUTDOWN_exit(int code);
// Called by the main thread's waits: THREAD_sleep, TIMER_wait and SYNCTASK_run.
void SHUTDOWN_check();
