// Enters the result of a match that people have played into its competition.
#pragma once

namespace TM
{

void returnToCompetition();

} // namespace TM
