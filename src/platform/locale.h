// The user's language, as the system names it.
#pragma once

#include <string>

std::string PLATFORM_userLocale(); // such as "de_AT.UTF-8"; empty if none is set
