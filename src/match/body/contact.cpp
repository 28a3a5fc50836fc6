#include "match/body/contact.h"

// Stand-in: waits for ball reception.
void BESIM_updateFreeBall() {}
