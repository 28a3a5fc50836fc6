// What the movies show where they name a key or a button.
#pragma once

#include "shell/requests/reply.h"

// Adds a name from HUD_nameButton() under the prefix and the number. Menus draw a pad's pictures themselves:
// then the name is empty, and the prefix with "Picture" and the number gives the picture, from 1
// (MenuKey::triangle) to 4 (MenuKey::square); otherwise it is 0.
void FE_addButtonName(FeReply& reply, std::string_view prefix, int number, std::string_view name);
