/*
 * Keeps one movie and one optional position and draws the movie's models there only while both are
 * present; if the movie doesn't load, the window's own cursor is asked for instead.
 */
#include "gui/host/cursor.h"

#include "gui/host/drawing.h"
#include "platform/window.h"

static KivAuxMovieSlot* s_cursorMovie = nullptr;
static std::optional<KivPoint> s_cursorPoint;

void CURSOR_load()
{
    s_cursorMovie = KivAuxLoadMovieNow("pointer");
    WINDOW_showCursor(!s_cursorMovie);
}

void CURSOR_free()
{
    KivAuxUnloadMovie(std::exchange(s_cursorMovie, nullptr));
    CURSOR_hide();
}

void CURSOR_moveTo(KivPoint stagePoint)
{
    s_cursorPoint = stagePoint;
}

void CURSOR_hide()
{
    s_cursorPoint.reset();
}

void CURSOR_draw()
{
    if (!s_cursorMovie || !s_cursorPoint)
        return;
    // Without these two calls the player's last matrix and colour transform would still apply.
    KivAuxSetMatrix({.tx = s_cursorPoint->x, .ty = s_cursorPoint->y});
    KivAuxSetColourTransform({});
    for (const KivAuxModel& model : s_cursorMovie->models)
        KivAuxDrawModel(model);
}
