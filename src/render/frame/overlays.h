// Debugging aids that the renderer draws over the finished frame: texts at given places, the message log with
// its console input line, and wire-frame boxes.
#pragma once

#include "system/vector.h"

#include <cstdarg>
#include <string_view>

// Where the frame rate and the statistics stand, in pixels from the screen's right and top edges.
inline constexpr int kFigureColumnWidth = 155, kFigureColumnTop = 30;

// Queues a text of up to 80 characters for this frame, at pixels from the top left. A frame shows 32 at most.
void SGR_printAt(int x, int y, const char* format, ...) __attribute__((format(printf, 3, 4)));

// Adds a message to the on-screen log, which keeps 16 lines of 80 characters, and to the program's own log.
void SGR_print(const char* format, ...) __attribute__((format(printf, 1, 2)));
void SGR_printHook(const char* format, va_list arguments); // the same, for the graphics library
std::string_view SGR_getLogLine(int age);                  // 0 is the newest; empty beyond the oldest
void SGR_resetMessageLog();                                // also empties the text queue and the console

enum class MessageMode
{
    hidden = 0,
    shown = 1,
    shownAtOnce = 3 // a message outside a frame presents a frame of its own
};
void SGR_setMessageMode(MessageMode mode);
MessageMode SGR_getLogFlags();

// Edits the console's input line, which holds 80 characters. Backspace deletes, and a tab becomes a space.
void SGR_consoleKey(char character);
void SGR_consoleClear();
std::string_view SGR_getConsoleLine();

// Queue an axis-aligned box for this frame. A frame shows 64 at most.
void SGR_debugBox(Vector3 minimum, Vector3 maximum);
void SGR_debugBoxAround(Vector3 centre, float halfSize);

// Draws all of the above and empties the queues. SGR_endFrame calls it.
void SGR_drawOverlays();
