#include "ai/player/tackle/tackling.h"

#include "ai/player/defence/organic.h"
#include "ai/player/tackle/jostle.h"
#include "ai/player/tackle/shield.h"
#include "ai/player/tackle/side_jostle.h"
#include "ai/player/tackle/slide.h"
#include "ai/player/tackle/tackle_events.h"
#include "ai/player/tackle/tactical_foul.h"
#include "match/ball/possession.h"
#include "match/body/ball_hits.h"

// Stand-in: waits for the tackles. This holds for every function in this file.
// clang-format off
bool AI_keeperInPossession(const MatchPlayer&) { return !BALL_isInKeepersHands(); }
void AI_resetTackleTables() {}
TackleProspect AI_tryTackle(const MatchPlayer&, PlayerRef, TackleTable, bool) { return TackleProspect::none; }
bool AI_startConsTackle(const MatchPlayer&, bool) { return false; }
void AI_resolveTackle(MatchPlayer&) {}
bool AI_startTackleAttempt(MatchPlayer&, TackleAttempt) { return false; }
PlayerRef AI_opponentBallHolder(PlayerRef) { return {}; }
bool CPUAI_tryTacticalFoul() { return false; }
void AITASK_startTackleJostle(MatchPlayer&, MatchPlayer&) {}
void AI_startContestFall(MatchPlayer&, const Animation::Sequence&) {}
void AI_startShield(MatchPlayer&, ShieldMode) {}
bool AI_isShieldHolder(const MatchPlayer&) { return false; }
void AI_shieldTurnFromStick(MatchPlayer&) {}
Vector3 AI_getShieldTrapPoint(const MatchPlayer&) { return {}; }
bool AI_startShieldPass(MatchPlayer&, Vector3, int, PlayerRef) { return false; }
bool AI_isLockedInJostle(const MatchPlayer&) { return false; }
void AI_startShieldTrap(MatchPlayer&, int) {}
void AI_endContact(MatchPlayer&) {}
void AI_organicDefenceLeave(MatchPlayer&) {}
PlayerRef AI_organicDefenderOf(const MatchTeam&) { return {}; }
void AI_organicDefenceSetGuard(Vector3, int) {}
void AI_organicDefenceClearGuard() {}
void AI_organicDefenceReact(MatchPlayer&, const Animation::Sequence&, const MatchPlayer&, float, float, bool) {}
bool BODY_ballHitsPlayer(MatchPlayer&, const KickAssistance&, float) { return false; }
bool BODY_checkBallContacts() { return false; }
void AI_postKeeperCatch(const MatchPlayer&) {}
// clang-format on
