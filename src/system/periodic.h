// Small tasks that the main thread runs in every loop and during every wait, such as the message pump.
#pragma once

// Calls the task every `period` ticks of 1/100 s, for the first time after `delay` ticks; with period 0, in
// every SYNCTASK_run(). There is room for 16 tasks; one more ends the program. Adding a task again changes
// its times. A task never runs inside itself, but other tasks may run inside it while it waits.
int SYNCTASK_add(void (*task)(), int period, int delay);
void SYNCTASK_remove(void (*task)());
// Calls each task that is due once. Does nothing on other threads.
void SYNCTASK_run();
