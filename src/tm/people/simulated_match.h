// Invents what the players have done in a match that nobody played: who scored, who was booked or hurt, how
// long each was on the pitch. It fits the score, and follows from the players' abilities and positions.
#pragma once

namespace TM
{

struct Fixture;

void recordSimulatedMatch(const Fixture& fixture); // writes it into the database's statistics

} // namespace TM
