// Prints a competition as a newspaper would.
#pragma once

#include "lab/season/championship.h"

namespace Lab
{

std::string teamName(int teamId);
// Fills up with blanks to a number of characters, which printf counts in bytes.
std::string padded(std::string text, std::size_t width);

void printTables(int competition); // of all leagues and groups
void printKnockouts(int competition);
void printTopScorers(std::size_t count);
void printFollowedMatches(const CompetitionRun& run, int team);
void printNews(int team);

} // namespace Lab
