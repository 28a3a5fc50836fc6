// lab commentary --say: speaks one call, as it would be heard in a silent stadium.
#pragma once

#include "lab/lab.h"

namespace Lab
{

inline constexpr Option kSayOption{"--say CALL",
                                   "speaks one: miss.justWide, goal time=lastMinutes, playerName id=20011"};

int sayCall(const Arguments& arguments);

} // namespace Lab
