// How players recover between matches.
#pragma once

namespace TM
{

// So many days pass for everybody: injuries heal, and legs get fresh again.
void restPlayers(int days);

} // namespace TM
