// Tells a match in lines, from its events: step, match clock, what happened.
#pragma once

namespace Lab
{

void listenAndTell();
void tellHash();
void tellStatistics();

} // namespace Lab
