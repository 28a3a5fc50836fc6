// The run of a player who is to receive the ball. In every frame the node predicts where he can meet the
// ball, paces and steers him there with his body turned to the ball, and ends in a trap as soon as one fits.
// The reception task starts it and reads the predicted meeting.
//
// Angles are turns, times are frames, speeds are units per frame. The node's facing is the direction in which
// the player runs.
#pragma once

#include "anim/bank/move_group.h"
#include "anim/node/node.h"
#include "anim/node/shown_stride.h"
#include "match/core/refs.h"

namespace Animation
{

class MarkingNode final : public AnimNode
{
public:
    static constexpr NodeKind kKind = NodeKind::marking;

    // No trap is chosen in the first `notBefore` frames.
    MarkingNode(const MatchPlayer& player, float speed, float phase, float notBefore = 0);

    void setSpeedLimit(float speed);
    void setNotBefore(float frames) { m_notBefore = frames; }

    // The frames until the trap starts (kEndless before the first update), and where it meets the ball.
    float getMeetTime() const { return m_meetTime; }
    Vector3 getMeetPoint() const { return m_meetPoint; }
    // Returns the ball contact of the trap for a ball on the ground, with which the meeting is predicted.
    const SequenceEvent& getContactEvent() const { return m_contact; }

    void start(Vector3 position, float facing) override;
    // Always takes one frame's step.
    void update(float frames) override;
    float getTimeLeft() const override { return m_followUp ? 0 : kEndless; }
    NodeRef<> makeSuccessor() const override;
    float getBlendOutTime() const override;
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const override;
    void writeRecord(RecordWriter& records) const override;
    const BankItem* getItem() const override { return &m_group; }
    float getSpeed() const override { return m_speed; }
    float getMoveDirection() const override { return m_facing; }
    std::optional<float> getSteeredPhase() const override { return m_phase; }
    const ShownStride* getShownStride() const override { return &m_shown; }
    void continueStride(const ShownStride& shown) override { m_shown = shown; }
    void addTo(StateHash& hash) const override;

private:
    struct Meeting
    {
        float time;              // until the trap starts
        float distance, heading; // to where it starts
        Vector3 point;           // of the ball at the contact
    };

    float turnTowards(Vector3 point) const;
    float rampTime(float speed, float distance) const;
    float timeToReach(const Meeting& meeting) const;
    float turnCircleRadius(const Meeting& meeting) const;
    Meeting predictMeeting(float time) const;
    Meeting findEarliestMeeting() const;
    std::optional<Meeting> findAerialMeeting(float time);

    float steer(const Meeting& meeting, bool waitsForAerialBall);
    void pursue(const Meeting& meeting, Vector3 point);
    void pace(const Meeting& meeting);
    void setSpeedCap(float speed);
    void move(float turn);
    void faceBall();
    const BankItem* chooseTrap();

    const MoveGroup& m_group;
    const SequenceEvent& m_contact;
    const BankItem* m_followUp = nullptr; // the list of traps or the close foot trap, once chosen
    PlayerRef m_player;

    float m_speed, m_phase;
    float m_speedCap = 9, m_speedLimit = 9; // the pace of the moment, and its upper bound
    float m_bodyFacing = 0;
    float m_lookOffset = 0; // the body's facing relative to the direction of the run
    float m_elapsed = 0, m_notBefore;
    float m_meetTime = kEndless, m_trapHeight = 0;
    Vector3 m_meetPoint;
    ShownStride m_shown;
    float m_poseSpeed; // follows the speed, which may drop from one frame to the next
};

} // namespace Animation
