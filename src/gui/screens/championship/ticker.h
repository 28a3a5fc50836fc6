// The lines that run along the bottom of the hub.
#pragma once

#include "shell/requests/reply.h"

namespace GUI
{

enum class TickerTopic
{
    groups,
    fixtures, // of the day that comes
    results,
    scorers
};

// Adds the topic's lines as "textString<line>" and counts them on. The results also fill line 0 with the last
// match of people, which is not counted.
void TMFE_addTickerLines(TickerTopic topic, FeReply& reply, int& line);

} // namespace GUI
