// Tells versions of the game apart that can't play a match together.
#pragma once

#include <string>

std::string COMM_getNetVersion(); // at most 32 letters and digits
