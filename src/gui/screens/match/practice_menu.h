// The choice of what is practised, as the pause of a practice shows and changes it.
#pragma once

#include "shell/requests/reply.h"

struct FeArgs;

void FE_addPractice(FeReply& reply); // "practice_mode" and what belongs to it

// Takes over what the pause has changed. Returns whether the practice begins again with it.
bool FE_changePractice(const FeArgs& arguments);
