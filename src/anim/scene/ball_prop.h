// The ball of a cut-scene, moved by a ball script (BankItem2): placed at keys, flown between them, carried by
// a sequence or a hand, kicked and deflected. The cut-scene engine updates it once a frame.
#pragma once

#include "anim/scene/prop_path.h"
#include "anim/scene/scene_track.h"

namespace Animation
{

class Actor;

class BallProp
{
public:
    struct Staging
    {
        ScenePlacement keys;  // of the script's keys and contacts; its mirror flag holds for the whole script
        Vector3 heldBase;     // where the sequence that carries the ball begins
        float heldFacing = 0; // and with which facing, in turns
        float time = 0;       // the frame of the script at which to begin
    };

    // Starts the script with the ball at rest at the origin of its keys. The script must outlive the prop.
    void begin(const BankItem2& script, const Staging& staging, const PropDragConstants& constants);
    // Puts the ball at a point and lets it go from rest.
    void placeAt(Vector3 point);
    // Plays that many frames. The actor is the one whose hands may hold the ball.
    void update(float frames, const Actor& actor);

    Vector3 position() const { return m_position; } // of the ball's lowest point

private:
    enum class Mode
    {
        free,
        heldBySequence,
        heldByHand
    };

    void runScript(float from, float to);
    void goToKey(const BankItem2::Key& key);
    void hold(Mode mode, const SequenceEvent& event, float now);
    void meetBody(const SequenceEvent& event);

    const BankItem2* m_script = nullptr;
    Staging m_staging;
    float m_time = 0;
    Mode m_mode = Mode::free;
    HandHold m_hand{};
    float m_releaseDelay = 0; // frames for which the ball stays held, and the script is not read
    Vector3 m_position;
    PropPath m_path;
};

} // namespace Animation
