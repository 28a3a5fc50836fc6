#include "match/body/contact.h"

// Stand-in: waits for collisions of the ball with bodies.
void BODY_checkBallContacts() {}

// Stand-in: waits for ball reception.
void BESIM_updateFreeBall() {}
