// Everything that changes the ball's flight: passes, shots, headers, touches, deflections. All end in
// BALL_launch, which starts a new path. A kick also notes who made it.
#pragma once

#include "match/ball/state.h"

// What a kicker's caller says about the kick; the statistics and the rules read it.
enum KickFlag : std::uint32_t
{
    kKickPass = 0x2,           // keeps its landing point at the first bounce
    kKickShot = 0x4,           // counted as one when it was made
    kKickEndsPossession = 0x8, // of both teams
    kKickAtKeeper = 0x2000
};

inline constexpr int kLaunchFrames = 180; // of path that a launch simulates at once
// `facing` is the kicker's heading: the ball's visible spin depends on it.
void BALL_launch(Vector3 velocity, float spin, float lift, int frames = kLaunchFrames,
                 std::optional<float> facing = {});
void BALL_recordKicker(const MatchPlayer& player, std::uint32_t flags);
float BALL_liftFromVelocity(float verticalSpeed, float horizontalSpeed);

// Kicks with a known launch.
void BALL_kickWithVelocity(Vector3 velocity, const MatchPlayer& player, std::uint32_t flags, float spin,
                           int context);

// Kicks to a point. Without a player the ball goes there by itself.
void BALL_kickToTarget(Vector3 target, int frames, PlayerRef player, std::uint32_t flags); // along the ground
void BALL_kickByFlightTime(Vector3 target, int frames, PlayerRef player, float spin, std::uint32_t flags);
struct CurledKick
{
    float spin = 0;
    bool bounces = false;  // once on the way
    bool corrects = false; // kicks again when the prediction misses
    int context = 0;
};
void BALL_kickWithCurl(Vector3 target, int frames, PlayerRef player, std::uint32_t flags, CurledKick kick);
void BALL_placeAndKick(Vector3 target, float speed, PlayerRef player, float spin, std::uint32_t flags);
// Over an apex; `late` takes the way down to the target, else the way up where there is one. Nothing when no
// launch gets there.
std::optional<Vector3> BALL_solveLob(Vector3 from, Vector3 to, float apexHeight, float spin, bool late);
void BALL_kickLob(Vector3 target, float apexHeight, PlayerRef player, float spin, bool late);

// A body part that meets the ball.
struct BodyContact
{
    Vector3 normal;   // away from the body
    Vector3 velocity; // of the part
    float restitution = 0, grip = 0;
};
// How the swing is turned before it meets the ball.
struct Swing
{
    float turn = 0;       // of the part's velocity and normal
    float normalTurn = 0; // of the normal alone
    float power = 1;
    bool mirrored = false;
    std::optional<float> heading; // the ball is sent there, whatever the contact says
};
struct ContactKick
{
    Vector3 velocity;
    float spin;
};
// Nothing when the ball and the part move apart.
std::optional<ContactKick> BALL_kickFromContact(const BodyContact& part, const Swing& swing);
bool BALL_kickComputed(const MatchPlayer& player, const BodyContact& part, const Swing& swing);

// Tries the contact with the normal turned a little to either side, until the ball goes where it should.
struct KickAssistance
{
    float accuracy = 0;
    float heading = 0, tolerance = 0;           // it should go there
    float otherHeading = 0, otherTolerance = 0; // and not there
    float maxRise = 0;
    int percent = 0; // how often the kicker is helped at all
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

// After a shot was launched towards a goal: its keeper makes up his mind, and the ball is sent to where he
// meets it, or misses it. The two values are for his decision.
enum class ShotKick
{
    plain,
    lofted // comes in by its time of flight when he meets it low
};
void BALL_steerShotToKeeper(const MatchPlayer& shooter, ShotKick kind, float pace, float skill);

void BALL_updateRoll(); // the visible turning, after every step
