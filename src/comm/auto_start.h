// Machines that meet without menus, as the settings of content/settings/network.ini say. With SKIP_FE, the
// program ends after their match.
#pragma once

void COMM_autoStart(); // if nobody is found, the menus follow, or with SKIP_FE the program's end
