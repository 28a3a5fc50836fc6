#include "shell/focus.h"

#include "shell/state.h"
#include "system/timer.h"

void APP_reportFocus(bool hasFocus)
{
    if (APP_focusLost == !hasFocus)
        return;
    APP_focusLost = !hasFocus;
    if (!hasFocus)
    {
        APP_focusLosses.since = TIMER_getticks();
        APP_focusLosses.wasAway = true;
        ++APP_focusLosses.count;
    }
    APP_focusLosses.isAway = !hasFocus; // last: the time and the count must belong to this absence
    const std::vector<FocusCallback> callbacks = APP_focusCallbacks; // which may change the list
    for (const FocusCallback callback : callbacks)
        callback(hasFocus);
}
