// Makes up the players' figures for a simulated match: who scored, who was booked or injured, and how long
// each of them played. They agree with the score and depend on the players' skills and positions.
#pragma once

namespace TM
{

struct Fixture;

void recordSimulatedMatch(const Fixture& fixture); // adds them to the database's statistics

} // namespace TM
