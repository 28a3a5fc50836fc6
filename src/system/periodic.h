// Small tasks of the main thread that go on in every loop and every wait (the message pump is one).
#pragma once

// Called every `period` ticks of 1/100 s, first after `delay`; 0 is every time. 16 tasks; one more ends the
// program. A task that is on the list already takes the new times.
// A task never runs inside itself; others may run inside it when it waits.
int SYNCTASK_add(void (*task)(), int period, int delay);
void SYNCTASK_remove(void (*task)());
// Runs the tasks that are due, each once. Does nothing on other threads.
void SYNCTASK_run();
