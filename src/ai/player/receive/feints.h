// Feints: moves in pairs, one for the dribbler and one for the defender who falls for it. The dribble node
// chooses and plays them (match/body/ball_control_moves.h); the defending side reads the dribbler's record.
#pragma once

#include "anim/bank/sequence.h"
#include "match/core/refs.h"

enum class FeintId : std::uint8_t
{
    none,
    fakeLeft,
    fakeRight,
    basicCut2Left,
    basicCut2Right,
    spinLeft,
    spinRight,
    basicCut1Left,
    basicCut1Right,
    nutmegLeft,
    nutmegRight,
    rollCutLeft,
    rollCutRight,
    largeNutmegLeft,
    largeNutmegRight,
    crossLeft,
    crossRight,
    fakeShotLeft,
    fakeShotRight,
};

// An entry of the feint table.
struct Feint
{
    FeintId id = FeintId::none;
    const Animation::Sequence* sequence = nullptr; // the dribbler's move, which has a ball contact
    const Animation::Sequence* partner = nullptr;  // the defender's
    int partnerExitFrame = 0;                      // the time of the defender's first exit link
    // Where the defender's move begins and faces, relative to the dribbler's.
    PlaneHeading partnerOffset = {};
    float partnerTurn = 0;
    float side = 0; // to which the defender is sent, in turns from his facing
    int level = 0;  // the skill that it takes, 0..2
    // How far, in feet along x and z, the defender may stand from where his move begins: to react with that
    // move, and for a fake shot to be played at him.
    float reactRange = 0, actRange = 0;
};

// Fills the table from the bank of moves and the settings. Call it at match entry. A feint whose moves are
// missing is left out.
void AI_loadFeintTuning();
std::vector<Feint>& AI_feintTable();
// Returns the table's entry with this id, or null.
const Feint* ANIM_findMoveEntry(FeintId id);

// The feint that a dribbler is playing against a defender.
struct FeintRecord
{
    bool active;
    FeintId entry;
    int frame; // at which the defender's reaction may end
    int startFrame;
    float direction; // the defender's facing at the start
    PlayerRef defender;
    bool retime;
    bool defenderBeaten;
};

// Fills the dribbler's record. Does nothing unless he is in the reception task, whose plan holds the record.
void AI_scheduleFeintCue(const Feint& feint, MatchPlayer& dribbler, const MatchPlayer& defender,
                         float defenderFacing);
// Tells whether the dribbler's feint has beaten its defender.
bool AI_defenderBeaten(const MatchPlayer& dribbler);
// A human defender is beaten if he pushes his stick to the feint's side within 100 frames of its start.
bool AI_feintFollowedByStick(MatchPlayer& dribbler, ControllerRef defender);
// Marks a computer's defender as beaten, and draws whether the feint has worked on him.
bool AI_feintBeatsDefender(MatchPlayer& dribbler);
