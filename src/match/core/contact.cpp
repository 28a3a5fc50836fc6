#include "match/core/contact.h"

void BODY_checkBallContacts() {}

void BESIM_updateFreeBall() {}
