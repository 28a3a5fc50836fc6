// What must be undone when the program ends, in whatever way it ends.
#pragma once

// Up to 64 callbacks; the last registered runs first. A registered function keeps its slot.
int SHUTDOWN_add(void (*callback)());
void SHUTDOWN_remove(void (*callback)());
// Runs the list once and ends the process. A call from within a callback goes on with the rest of the list.
[[noreturn]] void SHUTDOWN_exit(int code);
