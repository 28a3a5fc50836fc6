// The ball against bodies, and who may reach it first.
#pragma once

void BESIM_updateFreeBall();
