// The ball against bodies, and who may reach it first.
#pragma once

void BODY_checkBallContacts();
void BESIM_updateFreeBall();
