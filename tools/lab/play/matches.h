// Whole matches of `lab play`. Each function prints what it found and returns whether all was well.
#pragma once

#include "lab/play/seat.h"

namespace Lab
{

// The script plays that many matches at each level, and so does a pad that lies still at level 0.
bool playLevels(Seat& seat, int matches);
// The script plays a minute, and its input frames, played again, must give the same match. No seat may exist
// meanwhile.
bool replaysTheSame(const std::vector<std::string>& settings);
// Four controllers press at random, change sides and are unplugged.
bool survivesMashing(Seat& seat, int matches);

} // namespace Lab
