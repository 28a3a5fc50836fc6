// Which sequences the flow queues for what happens on the pitch: the start and end of a period, a ball out of
// play, a goal, a foul, a restart. Whenever the rules stop play, one of the sequences queued here must end
// the presentation, or the match waits for ever.
#pragma once

void FLOW_registerStoppageEvents();
