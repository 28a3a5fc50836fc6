// The menus' mouse pointer. It is drawn from the shapes of the movie "pointer", whose origin is the tip.
#pragma once

#include "kiv/image/geometry.h"

void CURSOR_load();
void CURSOR_free();
void CURSOR_moveTo(KivPoint stagePoint); // also shows it
void CURSOR_hide();                      // until the mouse moves again
void CURSOR_draw();                      // after KivAuxBeginDrawing
