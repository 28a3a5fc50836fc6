// One of the two sides on the pitch.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"

#include <array>
#include <span>

// The skill with which the computer plays a team; the values are those of OPTIONS/DIFFICULTY_LEVEL.
enum class ControlMode : std::uint8_t
{
    weakest,
    weak,
    even,
    strong
};

struct MatchTeam
{
    static constexpr int kPlayers = 11;

    int index = 0;
    int defendedEnd = 0; // 1 the goal at +z
    TeamRef opponent;
    std::array<PlayerRef, kPlayers> players; // in the sheet's order; those beyond playerCount have left
    int playerCount = 0;
    std::span<const PlayerRef> onPitch() const { return std::span(players).first(playerCount); }

    PlayerRef focusPlayer; // the holder, or the player best placed to get the ball
    PlayerRef deepestOutfield, mostAdvancedOutfield;
    PlayerRef nearestToTarget; // to where the ball is heading
    PlayerRef settledChaser;   // the chaser with hysteresis: replaced only by a clearly nearer player
    PlayerRef bestChaser;
    PlayerRef designatedReceiver; // of the team's last pass, throw or kick
    PlayerRef sheetGoalkeeper;

    ControlMode controlMode = ControlMode::weakest;
    int humanControllers = 0;
    int restartController = 0; // the controller that is given the taker of a set piece
    int seriousInjuries = 0;

    bool possession = false; // the team has gained the ball
    bool attacking = false;
    bool offsideRegistered = false; // by the rules, until the ball is played
    bool offsidePosition = false;   // the most advanced player stands in one

    void addTo(StateHash& hash) const
    {
        hash.add(index, defendedEnd, opponent, players, playerCount, focusPlayer, deepestOutfield,
                 mostAdvancedOutfield, nearestToTarget, settledChaser, bestChaser, designatedReceiver,
                 sheetGoalkeeper, controlMode, humanControllers, restartController, seriousInjuries,
                 possession, attacking, offsideRegistered, offsidePosition);
    }
};
