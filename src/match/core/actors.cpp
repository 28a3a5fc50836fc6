#include "match/core/actors.h"

std::array<std::unique_ptr<Animation::VORNActor>, 22> ACTOR_all;
