#include "match/body/contact.h"

void BODY_checkBallContacts() {}

void BESIM_updateFreeBall() {}
