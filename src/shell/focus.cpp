#include "shell/focus.h"

#include "shell/state.h"
#include "system/timer.h"

void APP_reportFocus(bool hasFocus)
{
    if (APP_focusLost == !hasFocus)
        return;
    APP_focusLost = !hasFocus;
    APP_focusLosses.isAway = !hasFocus;
    if (!hasFocus)
    {
        APP_focusLosses.since = TIMER_getticks();
        APP_focusLosses.wasAway = true;
        ++APP_focusLosses.count;
    }
    const std::vector<FocusCallback> callbacks = APP_focusCallbacks; // which may change the list
    for (const FocusCallback callback : callbacks)
        callback(hasFocus);
}
