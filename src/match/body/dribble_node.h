// The node of a player with the ball at his feet. The ball is never attached to him: he runs after it, and at
// each touch the node kicks it to where he will be at the next one. A touch is a plain push within the run,
// or a sequence (a turn, a trap, a feint, a stop) that is slid onto the ball's predicted path.
//
// The player AI makes the node, sets the wanted speed and direction in every frame, and replaces the node
// when the dribble is over. This file's .cpp holds the interface, dribble_update.cpp the work of a frame and
// the choice of a touch, and dribble_plan.cpp the planning and making of the kick.
//
// Angles are turns, times are frames, speeds are units per frame.
#pragma once

#include "ai/player/receive/feints.h"
#include "anim/node/clip_nodes.h"
#include "anim/node/move_group_nodes.h"
#include "match/body/dribble_tables.h"

namespace Animation
{

class DribbleNode;

// The kick at the coming touch, and the run that follows it.
struct DribblePlan
{
    enum class Kick : std::uint8_t
    {
        ground,
        lifted,   // a high ball is played in an arc
        bouncing, // the same with a bounce on the way
        stop
    };
    Kick kick = Kick::ground;
    bool sprintLift = false; // a ground kick gets a little lift
    Vector3 pushTarget;      // where the ball is to be at the touch after this one
    int nextTouchFrame = 0;  // from this touch to that one
    float pushDistance = 0;

    float exitHeading = 0; // in which the player leaves the touch
    int exitSector = 0;    // of that heading, relative to his facing before the touch
    // The run from the end of the touch sequence back onto the ball's line.
    float afterTouchHeading = 0, afterTouchSpeed = 0;

    bool isAerial() const { return kick == Kick::lifted || kick == Kick::bouncing; }
    void addTo(StateHash& hash) const
    {
        hash.add(kick, sprintLift, pushTarget, nextTouchFrame, pushDistance, exitHeading, exitSector,
                 afterTouchHeading, afterTouchSpeed);
    }
};

// Either may be null.
struct DribbleCallbacks
{
    // Called right after each kick.
    void (*touch)(DribbleNode& node, MatchPlayer& player) = nullptr;
    // Called after each plan. It may put another node into `touchInput`, which is null for a plain push.
    void (*plan)(DribbleNode& node, MatchPlayer& player, const DribblePlan& plan,
                 NodeRef<ClipNode>& touchInput) = nullptr;
};

class DribbleNode final : public AnimNode
{
public:
    static constexpr NodeKind kKind = NodeKind::dribble;

    // Starts in the run, at that speed and phase.
    DribbleNode(const MatchPlayer& player, DribbleCallbacks callbacks, float speed, float targetSpeed,
                float phase);
    // Starts with a first touch. `input` plays it if given, as for a trap mixed from two sequences.
    DribbleNode(const MatchPlayer& player, DribbleCallbacks callbacks, const Sequence& firstTouch,
                NodeRef<ClipNode> input = nullptr);

    // --- Requests

    void setTargetSpeed(float speed);
    // Changes of less than 5 degrees are ignored.
    void setTargetFacing(float heading);
    // Above 0.5 the player keeps closer control. A call within three seconds of the last one is ignored.
    void setBlend(float blend);
    // `side` is where the opponent is: positive for left, negative for right.
    void setJostle(bool on, int side);
    // Asks for a feint or cut at the next touch, from the reference heading to the wanted one. With
    // `useController` a human's stick gives the wanted heading when the move is chosen.
    void requestTurn(float reference, float wanted, bool useController, FeintId kind = FeintId::none);
    // Skill grades from 0 to 3: for how soon a turn is over, and for high balls and first touches.
    void setTurnLevel(int grade) { m_turnLevel = std::clamp(grade, 0, kBestGrade); }
    void setTouchLevel(int grade) { m_touchLevel = std::clamp(grade, 0, kBestGrade); }
    // Plays a sequence at once, slid so that its ball contact meets the ball.
    void startSequence(const Sequence& sequence, float facing, float blend);

    // --- Queries

    // The next touch: whether one is in sight, the frames until it, and where the ball is then.
    bool isTouchFound() const { return m_touchFound; }
    int getFramesLeft() const
    {
        return m_eventCountdown ? int(*m_eventCountdown) : m_touchFrames - int(m_time);
    }
    Vector3 getTouchPoint() const { return m_touchPoint; }
    const DribblePlan& getPlan() const { return m_plan; }
    int getTouchCount() const { return m_touchCount; }
    int getFramesSinceTouch() const { return m_framesSinceTouch; }
    // Returns how fast a person's player runs up to a ball that rolls away, to turn with it or to kick it.
    float getCatchUpSpeed() const;
    bool hasMoveRequest() const { return m_request.active; }
    // Returns the run or, during a touch sequence, that sequence's node.
    NodeRef<> getActiveInput() const { return m_run ? NodeRef<>(m_run) : NodeRef<>(m_touchInput); }
    NodeRef<> copyDominantInput() const override;

    // Searches up to 100 frames ahead for the one in which the running player catches up with the ball.
    void planTouch();

    void start(Vector3 position, float facing) override;
    void update(float frames) override;
    void evaluatePose(PoseList& pose, AnimHandleCache& handles, bool withTracks) const override;
    void writeRecord(RecordWriter& records) const override { m_blend.writeRecord(records); }
    const BankItem* getItem() const override { return m_blend.primary() ? m_blend.getItem() : m_group; }
    std::uint32_t getItemId() const override { return m_blend.getItemId(); }
    bool usesBank(const SequenceBank& bank) const override { return m_blend.usesBank(bank); }
    float getSpeed() const override { return m_blend.getSpeed(); }
    float getMoveDirection() const override { return m_blend.getMoveDirection(); }
    float getTime() const override { return m_blend.getTime(); }
    void setPosition(Vector3 position) override;
    void addTo(StateHash& hash) const override;

private:
    static constexpr int kBestGrade = 3;
    static constexpr float kAcceleration = 0.4f;
    static constexpr float kJogSpeed = 5.5f;
    static constexpr float kOnGround = 8; // a ball below this height can be played as a rolling one
    static constexpr int kStraightOn = 0, kAboutTurn = 4; // direction sectors

    // The distances and the look-ahead with which a class of dribbler chooses a touch.
    struct Reach
    {
        float near; // within this a plain push is made
        float far;  // within this a turn may start; also how far ahead the ball is pushed
        int lookAhead;
    };
    static Reach reachOf(DribbleClass pace, bool highBall);
    static bool meetsBallOnGround(const Sequence& move);

    struct MoveRequest
    {
        bool active = false, choicePending = false, useController = false;
        FeintId kind = FeintId::none;
        float reference = 0, wanted = 0;
        int deadline = 0;
        const Sequence* move = nullptr; // once chosen
    };

    // What the choice of a touch has come to in one frame.
    struct TouchChoice
    {
        bool decided = false;
        int framesToPush = 0;                // if the touch is no sequence
        const Sequence* requested = nullptr; // the requested move, if it was taken
    };

    DribbleNode(const MatchPlayer& player, DribbleCallbacks callbacks, const ItemLink& stride);
    const MoveGroup& chooseMoveGroup() const;
    void followMoveGroup();
    bool playRun(float turn, float fadeFrames);
    bool playTouch(NodeRef<ClipNode> input, float facing, float fadeFrames);
    Vector3 slideOnto(const SequenceEvent& contact) const;

    void fadeOut(float frames);
    void countDown(float frames);
    void startTrap();
    void returnToRun();
    bool isSteered() const;
    bool isHeldByStop() const;
    void leaveStop();
    bool wantsToTurn() const;
    bool isTurnedByPerson() const;
    bool hurriesToTurn() const;
    void updateRun(float frames);
    float chaseSpeed() const;
    float phaseStep(float stride) const;
    void advanceRun();
    void updateClass();
    TouchChoice chooseTouch(float ballDistance, const Reach& reach);
    void takeRequestedMove(TouchChoice& choice);
    const Sequence* findTurnFromStand(float turn) const;
    bool isBetweenSteps(const Sequence& turn) const;
    void chooseTurn(float turn, TouchChoice& choice);
    bool chooseSlowToStand(bool ballIsNear);
    void startTouch(const TouchChoice& choice);
    void updateTouchSequence(float frames);

    void planNext(bool first);
    void planPush(float push, int lookAhead);
    void planSequence(bool first, float push, int lookAhead);
    float planHighBall(float duration);
    void planTrap(const Sequence* trap);
    void planRunAfterSequence(const Sequence& sequence, float runFrames, float push);
    bool isFeintChosen() const;
    int delayFrames() const;
    void stopBall();
    void turnPushWithStick();
    void touchBall();
    void pushBall();

    PlayerRef m_player;
    DribbleCallbacks m_callbacks;

    // The blend node's primary input is one of these two; the other is null.
    BlendNode m_blend;
    NodeRef<HeldMoveGroupNode> m_run;
    NodeRef<ClipNode> m_touchInput;
    const MoveGroup* m_group;

    // What the AI wants.
    float m_targetSpeed, m_targetFacing = 0.5f;
    bool m_closeControl = false, m_jostling = false;
    int m_blendFrame = -1000, m_jostleSide = 0;
    int m_turnLevel = 2, m_touchLevel = 2;
    MoveRequest m_request;

    // The run.
    float m_speed, m_phase, m_minimumSpeed;
    DribbleClass m_class;
    bool m_inAfterTouchRun = false;

    // The next touch, as reported to the AI.
    bool m_needsPlan = true, m_touchFound = false;
    float m_time = 0; // since planTouch()
    int m_touchFrames = 0;
    Vector3 m_touchPoint;

    // The touch that has been chosen.
    DribblePlan m_plan;
    bool m_highBall = false; // the touch after the planned one meets a bouncing ball
    const Sequence *m_touchSequence = nullptr, *m_trapSequence = nullptr;
    Vector3 m_slide;     // added to the position in every frame up to the contact
    int m_countdown = 0; // until the next touch may be chosen
    // The frames until the kick, until the first touch of a move with two, and until a planned trap starts.
    std::optional<float> m_eventCountdown, m_stopCountdown, m_trapCountdown;
    int m_touchCount = 0, m_framesSinceTouch = 0;
};

} // namespace Animation
