// What a tour can check of the running match.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Lab
{

// home, away       the sides, by their ids
// homekit, awaykit  the kits that are worn: 0 the first, 1 the second
// ground, rain      the ground by its id, and whether it rains
// goals, homegoals, awaygoals, homeyellow, awayred …
// period, minute    from 0; as the clock shows it
// leg, homefirst, awayfirst   1 or 2 in a tie over two legs, and the first leg's goals
// afterlegs         how a tie over two legs goes on that is level (ExtraTime)
// people, awaypeople   how many play for each side
// ownplays, awayownplays   1 if the side has a profile's own set plays
// unplugged         the number of the pad that the pause names
// shared            whether two share the home side by lines
// swapped           how many kickers of the home side don't come in the proposed order
// subsleft, substitutes   how many substitutions the home side has left, and how many of its players came on
// formation, style  the home side's: by its id, and as PlayStyle numbers it
// receiver          whom sniper mode has chosen, from 1; 0 outside it
// Any other name is a setting's.
int factOfMatch(std::string_view name);

// Whom this machine's keyboard and pads lead in the running match: "h.a." is home, nobody, away, nobody.
std::string listSeats();

// Every setting, every change of the database and all that match/leftovers.h lists, one line each, in
// alphabetical order.
std::vector<std::string> listState();
// Returns the lines of the present state that an earlier one lacks.
std::vector<std::string> findChanges(const std::vector<std::string>& before);

} // namespace Lab
