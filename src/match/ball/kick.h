// Everything that changes the ball's flight: passes, shots, headers, touches and deflections. All of them end
// in BALL_launch, which starts a new path; kicks also record the kicker. Velocities are in units a frame,
// headings in turns.
#pragma once

#include "match/ball/state.h"

// Describes a kick for the statistics and the rules.
enum KickFlag : std::uint32_t
{
    kKickPass = 0x2,           // the landing point stays that of the first bounce
    kKickShot = 0x4,           // counts as a shot
    kKickEndsPossession = 0x8, // neither team is in possession afterwards
    kKickAtKeeper = 0x2000
};

// The context of a kick that was a keeper's parry. A goal after it is not his own goal.
inline constexpr int kKickContextParry = 1;

inline constexpr int kLaunchFrames = 180; // the frames of path that a launch simulates at once
// Starts a new path from the ball's position. `facing` is the kicker's heading, which affects only the
// visible rotation.
void BALL_launch(Vector3 velocity, float spin, float lift, int frames = kLaunchFrames,
                 std::optional<float> facing = {});
void BALL_recordKicker(const MatchPlayer& player, std::uint32_t flags);
float BALL_liftFromVelocity(float verticalSpeed, float horizontalSpeed);

// Kicks the ball with a given velocity.
void BALL_kickWithVelocity(Vector3 velocity, const MatchPlayer& player, std::uint32_t flags, float spin,
                           int context);

// These kick the ball so that it reaches the target after this many frames. `player` may be none.
void BALL_kickToTarget(Vector3 target, int frames, PlayerRef player, std::uint32_t flags); // along the ground
void BALL_kickByFlightTime(Vector3 target, int frames, PlayerRef player, float spin, std::uint32_t flags);
struct CurledKick
{
    float spin = 0;
    bool bounces = false;  // the ball bounces once on the way, and has no spin
    bool corrects = false; // the launch is corrected once if the predicted path misses the target
    int context = 0;
};
void BALL_kickWithCurl(Vector3 target, int frames, PlayerRef player, std::uint32_t flags, CurledKick kick);
void BALL_placeAndKick(Vector3 target, float speed, PlayerRef player, float spin, std::uint32_t flags);
// Returns the launch velocity of a lob with this apex height, or nothing if no launch reaches the target.
// With `late` the ball arrives on its way down, otherwise on its way up if that is possible.
std::optional<Vector3> BALL_solveLob(Vector3 from, Vector3 to, float apexHeight, float spin, bool late);
void BALL_kickLob(Vector3 target, float apexHeight, PlayerRef player, float spin, bool late);

// A body part at the moment when it touches the ball.
struct BodyContact
{
    Vector3 normal;   // away from the body
    Vector3 velocity; // of the part
    float restitution = 0, grip = 0;
};
// Adjustments to the body part's motion before the contact is computed. Angles are in turns.
struct Swing
{
    float turn = 0;       // of the part's velocity and normal
    float normalTurn = 0; // of the normal alone
    float power = 1;
    bool mirrored = false;
    std::optional<float> heading; // if set, the ball leaves in this direction whatever the contact gives
};
struct ContactKick
{
    Vector3 velocity;
    float spin;
};
// Computes the ball's velocity and spin after the contact. Returns nothing if ball and body part are moving
// apart.
std::optional<ContactKick> BALL_kickFromContact(const BodyContact& part, const Swing& swing);
bool BALL_kickComputed(const MatchPlayer& player, const BodyContact& part, const Swing& swing);

// An assisted kick retries the contact with the normal turned a little farther to either side, until the ball
// leaves in an acceptable direction.
struct KickAssistance
{
    float accuracy = 0;
    float heading = 0, tolerance = 0;           // the directions to aim for
    float otherHeading = 0, otherTolerance = 0; // the directions to avoid
    float maxRise = 0;
    int percent = 0; // the chance that the assistance applies
};
bool BALL_kickAssisted(const MatchPlayer& player, const BodyContact& part, const Swing& swing,
                       const KickAssistance& help);
bool BALL_kickFromPart(const MatchPlayer& player, Vector3 normal, Vector3 partVelocity, float restitution,
                       int context, const KickAssistance& help);

// Touches.
bool BALL_spinFromContact(Vector3 normal, Vector3 partVelocity); // changes the spin alone
void BALL_deflectOffPart(const MatchPlayer& player, const BodyContact& part, float turn, float power);
void BALL_headerBounce(const MatchPlayer& player, float heading, float speed);
void BALL_bounceOffSurface(const MatchPlayer& player, Vector3 normal, float share, int context);

// Call this after launching a shot. It lets the goalkeeper decide whether he saves, and re-aims the ball at
// the point where his move meets or misses it. `pace` and `skill` are inputs to his decision.
enum class ShotKick
{
    plain,
    lofted // if the contact is near the ground, the ball bounces on its way there
};
void BALL_steerShotToKeeper(const MatchPlayer& shooter, ShotKick kind, float pace, float skill);

void BALL_updateRoll(); // updates the visible rotation; called after every step
