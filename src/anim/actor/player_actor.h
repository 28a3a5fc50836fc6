// The body of a player or an official. Its owner asks for a speed, a target point and a facing; the actor
// walks, runs and turns to meet them, and idles when it has stood for a while. The owner may also start any
// other node on it, after which the requests have no effect until a move-group node plays again.
//
// Angles are turns, times are frames of 1/60 s, speeds are pitch units per frame.
#pragma once

#include "anim/actor/actor.h"
#include "anim/actor/damper.h"
#include "anim/node/clip_nodes.h"
#include "anim/node/move_group_nodes.h"

namespace Animation
{

class VORNActor final : public Actor
{
public:
    // Starts standing at the origin. The match's animation must be loaded (match_animation.h).
    explicit VORNActor(ActorWorld& world);

    // --- Requests

    // With `arrive` the actor slows down over the last 166 units and stops 6 units short of the point.
    void setMoveTarget(Vector3 point, bool arrive);
    Vector3 getMoveTarget() const { return m_moveTarget; }
    void setArriving(bool arrive) { m_arrives = arrive; }
    bool isArriving() const { return m_arrives; }
    // Asks for a speed, up to the maximum speed.
    void setSpeed(float speed) { m_speedRequest = std::min(speed, m_maxSpeed); }
    float getSpeedRequest() const { return m_speedRequest; }
    void setTargetFacing(float heading) { m_targetFacing = heading; }
    void setTargetFacing(Vector3 point) { m_targetFacing = MATCHMATH_heading(getPosition(), point); }
    float getTargetFacing() const { return m_targetFacing; }
    // Turns the head towards a point; must be repeated every frame.
    void lookAt(Vector3 point);

    // Turns the body at once.
    void setFacing(float heading);
    // Slides the root by that offset over that many frames, so that a contact lands exactly.
    void setPositionCorrection(float dx, float dz, float frames);

    // --- Limits and switches

    void setMaxSpeed(float speed) { m_maxSpeed = speed; }
    float getMaxSpeed() const { return m_maxSpeed; }
    void setCruiseSpeed(float speed) { m_cruiseSpeed = speed; } // the speed that a task starts with
    float getCruiseSpeed() const { return m_cruiseSpeed; }
    void setAcceleration(float change) { m_acceleration = change; } // units per frame per frame
    float getAcceleration() const { return m_acceleration; }
    void setLeanDamperGains(Damper::Gains gains) { m_leanDamper.setGains(gains); }
    void setBodyAngleDamperGains(Damper::Gains gains) { m_bodyAngleDamper.setGains(gains); }
    void setMoveAngleDamperGains(Damper::Gains gains) { m_moveAngleDamper.setGains(gains); }
    void resetDampers();
    // When on, a slow runner changes to the walk group, and idles start after standing.
    void setAutoGait(bool on) { m_autoGait = on; }
    bool hasAutoGait() const { return m_autoGait; }
    void setLookEnabled(bool on) { m_lookEnabled = on; }
    bool isLookEnabled() const { return m_lookEnabled; }
    // When on, sharp changes of direction are played as turn sequences.
    void setTransitionsEnabled(bool on) { m_transitionsEnabled = on; }
    bool areTransitionsEnabled() const { return m_transitionsEnabled; }
    // Allows the idles whose flags share a bit with the mask (see locomotion_tables.h).
    void setIdleMask(std::uint32_t mask) { m_idleMask = mask; }

    // --- Playing

    void playSequence(const Sequence& sequence, float facing, float blend, Playback playback = {},
                      FollowUp followUp = {});
    // Changes to a move group, or a list of them, and keeps the present facing, direction, speed and phase.
    void playMoveGroup(const BankItem& group, float blend);
    // Breaks a sequence off and goes back to the move group played last.
    void returnToLocomotion();
    // Makes the next idle start without a wait. With `restart` it also changes to the walk group at once.
    void stopSequence(bool restart);
    // Moves the clock of a sequence that is playing.
    void advanceSequenceTime(float frames);
    // Makes a sequence that is playing lead towards the move target, wherever its clips lead. Must be
    // repeated every frame.
    void steerSequence() { m_steersSequence = true; }
    // Returns a node with an idle drawn by weight from those that the idle mask allows.
    NodeRef<SequenceInstance> makeIdleNode(bool randomStart = false) const;

    // --- Queries

    bool isPlayingSequence() const { return currentNode().getKind() == NodeKind::sequence; }
    bool isPlayingMirrored() const;
    bool isDribbling() const { return currentNode().getKind() == NodeKind::dribble; }
    // Returns true when the current node is a move-group node, so that requests are followed.
    bool isInLocomotion() const { return currentNode().getKind() == NodeKind::moveGroup; }
    bool isIdling() const;
    // Returns the sequence that a sequence node or a speed-set node plays, and else "M_STAND".
    const Sequence& getCurrentSequence() const;
    // Returns true during an idle that has the flag kIdleMarked.
    bool getIdleSequenceFlag() const;
    float getNodeValue() const { return currentNode().getTime(); }           // the current node's time
    float getNodeFacing() const { return currentNode().getMoveDirection(); } // the direction of movement
    float getPhase() const { return m_phase; }
    float getLean() const { return m_lean; }
    Vector3 computeVelocity() const { return MATCHMATH_fromHeading(getNodeFacing(), getSpeed()); }
    // Returns the position after that many frames at the present velocity.
    Vector3 predictPosition(float frames) const { return getPosition() + computeVelocity() * frames; }
    Vector3 getRootMotion() const { return m_rootMotion; } // in the last step
    // Returns the centre of a ball that a hand holds at this moment of the current move.
    std::optional<BonePoint> getBallInHand() const;

    void addTo(StateHash& hash) const;

private:
    void update(float frames, bool handOverStep) override;
    void changeNode(NodeChange change) override;

    void updateWanted();
    void updateGait();
    void updateStanding();
    void updateLook();
    void steer(LocomotionNode& node, float frames);
    void tryTransition();
    float turnSequence(float frames);
    float turnOnStandingFoot(float turn);
    void applyPositionCorrection(float frames);

    void adoptStride(const LocomotionNode& node);
    void adoptVelocity(const Sequence& entry, float facing);
    NodeRef<MoveGroupNode> makeLocomotionNode(const MoveGroup& group) const;
    void switchGait(const MoveGroup& group, float blend);
    void startIdle();
    static void idleNextCallback(Actor& actor, NodeChange& next, int data);
    static void idleRepeatCallback(Actor& actor, NodeChange& next, int data);

    // Requests, and what follows from them in this frame.
    Vector3 m_moveTarget;
    bool m_arrives = false;
    float m_speedRequest = 0, m_targetFacing = 0;
    float m_wantedSpeed = 0, m_wantedFacing = 0, m_wantedDirection = 0;
    float m_cruiseSpeed = 6, m_maxSpeed = 9, m_acceleration = 0.4f;
    bool m_steersSequence = false; // asked for since the last step
    float m_addedTurn = 0;         // to that of the steered sequence, in the last step

    // The stride as of the last frame of locomotion.
    float m_speed = 0, m_bodyFacing = 0, m_moveDirection = 0, m_phase = 0, m_lean = 0;
    Damper m_bodyAngleDamper, m_moveAngleDamper, m_leanDamper;
    const MoveGroup* m_locomotionGroup;
    const MoveGroup* m_runGroup; // what the walk group changes back to
    int m_gaitChangeFrames = 0;  // for how long the other gait has suited the wanted speed better
    bool m_autoGait = true, m_transitionsEnabled = true;

    int m_standingFrames = 0, m_idleWait = 0;
    std::uint32_t m_idleMask = 0;
    bool m_idleMirror = false, m_firstIdle = false;

    float m_lookYawTarget = 0, m_lookPitchTarget = 0; // the yaw as a heading in the world
    bool m_lookRequested = false, m_lookEnabled = true;

    Vector3 m_correction;
    float m_correctionFrames = 0;
    Vector3 m_motionInStep, m_rootMotion; // so far in this step, and in the last whole one
};

} // namespace Animation
