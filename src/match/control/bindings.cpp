#include "match/control/bindings.h"

// Stand-in: waits for the control contexts.
void ASSIST_updateControlContext(MatchPlayer&) {}

// Stand-in: waits for the button bindings.
ButtonBinding CONTROL_dispatchBinding(ControlContext, ButtonKey, MatchPlayer&)
{
    return {};
}

// Stand-in: waits for the button bindings.
void ASSIST_stickFlick(MatchPlayer&) {}
