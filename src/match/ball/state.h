// The ball's current state and its path for the next eight seconds. After every kick or deflection the flight
// is simulated ahead into the path, and in each frame the ball steps to the path's next entry. Code that
// plans around the ball reads the path through predict.h.
#pragma once

#include "match/ball/solve.h"
#include "match/core/refs.h"
#include "system/quaternion.h"
#include "system/state_hash.h"

#include <array>
#include <cstdint>

// What happens to the ball in one frame of its path.
enum PathFlag : std::uint32_t
{
    kPathOut = 0x10, // wholly beyond a line
    kPathEnteredGoal = 0x20,
    kPathGround = 0x40,
    kPathInPenaltyArea = 0x80,
    kPathInGoalArea = 0x100,
    kPathFalling = 0x200,
    kPathHeaderHeight = 0x400, // crossed it, up or down
    kPathPost = 0x1000,
    kPathBar = 0x2000,
    kPathPerimeter = 0x4000,
    kPathNetPart1 = 0x10000, // one bit for each of the net's eight parts
    kPathNetParts = 0xFF0000,
    kPathNetHolds = 0x1000000,
    kPathApex = 0x2000000,
    kPathRolling = 0x4000000,
    kPathLeftFromNet = 0x8000000,
    kPathHopStarts = 0x10000000,
    kPathHop = 0x20000000, // off bumpy ground
    kPathAtRest = 0x40000000,

    kPathEvents = 0xFFF000
};

struct BallPathEntry
{
    Vector3 position;
    std::uint32_t flags;

    void addTo(StateHash& hash) const { hash.add(position, flags); }
};
static_assert(sizeof(BallPathEntry) == 16);

// Events that occur at most once on a path. PathMarks holds the frame of each since the launch, or -1.
enum class PathMark : std::uint8_t
{
    perimeter,
    spare,
    atRest,
    firstBounce,
    leftPitch,
    enteredNet,
    postOrBar,
    penaltyArea,
    goalArea,
    rolling,
    count
};

class PathMarks
{
public:
    std::int16_t& operator[](PathMark mark) { return m_frames[std::size_t(mark)]; }
    int operator[](PathMark mark) const { return m_frames[std::size_t(mark)]; }
    void once(PathMark mark, int frame)
    {
        if ((*this)[mark] < 0)
            (*this)[mark] = std::int16_t(frame);
    }
    void clear() { m_frames.fill(-1); }
    void addTo(StateHash& hash) const { hash.add(m_frames); }

private:
    std::array<std::int16_t, std::size_t(PathMark::count)> m_frames{};
};

// The frames of a recurring event such as a bounce, the next one first. At most 20 are kept.
struct PathFrames
{
    std::array<std::int16_t, 20> frames{};
    int count = 0;

    void add(int frame)
    {
        if (count < int(frames.size()))
            frames[count++] = std::int16_t(frame);
    }
    void pop()
    {
        if (count > 0)
            std::move(frames.begin() + 1, frames.begin() + count--, frames.begin());
    }

    void addTo(StateHash& hash) const { hash.add(frames, count); }
};

enum class NetMode : std::uint8_t
{
    free,
    leaving, // for BallPath::netCountdown more frames
    inside
};

struct BallPath
{
    static constexpr int kFrames = 480;

    std::array<BallPathEntry, kFrames> ring{};
    int ringStart = 0; // the next frame the ball steps to
    int ringLast = -1;
    int budget = kFrames; // frames that may still be simulated
    int count = 0;        // frames simulated that the ball has not reached yet

    // The launch.
    int launchFrame = 0; // on the match clock
    Vector3 launchPosition, launchVelocity;
    float launchSpin = 0, launchLift = 0;

    // The state of the simulation at the far end of the path.
    int simFrames = 0; // since the launch
    Vector3 position, previous, velocity;
    float spin = 0, lift = 0;
    bool atRest = false;
    int groundContacts = 0;
    int firstEventFrame = -1;
    PathMarks marks;
    PathFrames crossings, bounces, apexes; // `crossings` are those of header height

    // The ball's contact with a net.
    NetMode netMode = NetMode::free;
    int netCountdown = 0;
    int netPart = 0; // 1..8
    Vector3 netContact, netPrevious;

    void addTo(StateHash& hash) const
    {
        hash.add(ring, ringStart, ringLast, budget, count, launchFrame, launchPosition, launchVelocity,
                 launchSpin, launchLift, simFrames, position, previous, velocity, spin, lift, atRest,
                 groundContacts, firstEventFrame, marks, crossings, bounces, apexes, netMode, netCountdown,
                 netPart, netContact, netPrevious);
    }
};

enum BallFlag : std::uint32_t
{
    kBallOut = 0x1,
    kBallOutFromNet = 0x2,
    kBallInOtherGoal = 0x4, // in the goal of the last kicker's opponents
    kBallReset = 0x10,
    kBallControlled = 0x20, // possession came by a controlled touch
    kBallKeepsLandingPoint = 0x80
};

// Hops off bumpy ground: the bumps lie in a fixed pattern.
struct BumpyGround
{
    float minSpeed = 0, maxRise = 0;
    int spacingX = 2, spacingZ = 2;

    void addTo(StateHash& hash) const { hash.add(minSpeed, maxRise, spacingX, spacingZ); }
};

// The physical constants for the current weather.
struct BallConstants
{
    float dragXZ = 0, dragY = 0, gravity = 0;
    float bounceXZ = 0, rolling = 0;
    float bounceDamping = 0, fastBounceSpeed = 0, slowBounceDamping = 0;
    float maxSpeedXZ = 0, maxSpeedY = 0; // of kicks
    BumpyGround bumps;

    void addTo(StateHash& hash) const
    {
        hash.add(dragXZ, dragY, gravity, bounceXZ, rolling, bounceDamping, fastBounceSpeed, slowBounceDamping,
                 maxSpeedXZ, maxSpeedY, bumps);
    }
};

// A kick whose aim is corrected at its first bounce, so that the ball is at the target in the given frame.
struct AimedBounce
{
    Vector3 target;
    int frame = 0;
    int kickCount = 0; // BallState::kickCount of that kick; 0 for none

    void addTo(StateHash& hash) const { hash.add(target, frame, kickCount); }
};

// Replaces drag and gravity for one kick, until the ball first touches something.
struct DragOverride
{
    float dragXZ = 0, dragY = 0, gravity = 0;
    bool requested = false;
    bool active = false; // the override is in effect

    void addTo(StateHash& hash) const { hash.add(dragXZ, dragY, gravity, requested, active); }
};

// Scales curl or gravity by a factor during a range of match frames.
struct FlightWindow
{
    int start = 0, length = 0;
    float factor = 1;

    float at(int frame) const { return frame >= start && frame < start + length ? factor : 1; }

    void addTo(StateHash& hash) const { hash.add(start, length, factor); }
};

// A measured lofted kick, launched along x at 12 units a frame: its vertical speed, and where the ball is
// after `frame` frames.
struct KickRecord
{
    std::int32_t frame = -1; // -1: no such kick
    float verticalSpeed = 0;
    float reach = 0;                           // without spin
    float curlDistance = 0, curlDirection = 0; // with the spin kCurlSpin; the direction in turns
};
static_assert(sizeof(KickRecord) == 20);

// Look-up tables for kicks that are aimed at a point (tables.h), indexed by the frames of flight. The file
// has this same layout.
struct BallTables
{
    static constexpr int kFrames = 480, kKicks = 600;

    // In 1/65536: the horizontal launch speed for each unit of distance, and the change of heading for each
    // unit of spin.
    std::array<std::uint16_t, kFrames> speed{}, curl{};
    std::array<KickRecord, kKicks> kicks{};
};
static_assert(sizeof(BallTables) == 13920);

enum class NetContact : std::uint8_t
{
    none,
    touched,
    held
};

struct BallState
{
    static constexpr float kRadius = 6.4f;
    static constexpr float kHeaderHeight = 120;

    Vector3 position, previousPosition, velocity;
    Vector3 previousVelocity; // in the step before this one
    float horizontalSpeed = 0;
    float heading = 0; // of the velocity, in turns
    float spin = 0, lift = 0;
    Quaternion orientation, spinRotation;
    std::uint32_t currentFlags = 0; // the PathFlag bits of the current path entry
    std::uint32_t ballFlags = 0;    // BallFlag

    BallPath path;
    int pathBase = 0;  // the next frame of the path, counted from the launch
    int kickCount = 0; // incremented by every launch, so that a saved copy detects a new flight
    int bouncesConsumed = 0;

    // The current flight's first apex, landing and descent through header height. Frames are -1 until they
    // are known.
    float apexHeight = 0;
    int landingFrame = -1, headerFrame = -1;
    Vector3 landingPoint, headerPoint;
    Vector3 landingOffset; // from the ball to its first bounce: x is the distance, y and z the ground offsets

    Vector3 resetPoint, restartSpot;
    Vector3 outPoint; // where it last left the pitch

    // The current and earlier possessors.
    PlayerRef possessor, previousPossessor, olderPossessor;
    PlayerRef controlPlayer; // the possessor, or the last one
    PlayerRef holder;        // the player who has the ball in his hands
    int lastPossessionTeam = -1;
    int possessionChangeFrame = 0;
    int lastTurnFrame = 0; // in which a dribbler last planned a touch that turns him

    // The last kick.
    PlayerRef lastKicker;
    std::array<PlayerRef, 2> lastToucher; // by team
    std::uint32_t kickFlags = 0;
    int kickContext = 0;
    int lastUnaimedLoftKick = 0; // kickCount when a high ball to nobody in particular was last planned
    int deflectionKind = 0;
    std::uint32_t deflectionFlags = 0;

    bool held = false; // moved by a hand in this frame
    PlayerRef heldBy;  // the player whose hand moves it while `held` is set
    NetContact netState = NetContact::none;
    int netContactPart = 0;
    int frameHitFrame = 0; // in which the ball last touched a post or the bar; 0 if never

    AimedBounce aimedBounce;

    BallConstants constants;
    BallSolver solver; // follows the constants
    DragOverride dragOverride;
    FlightWindow curlWindow, gravityWindow;
    bool drivenFromOutside = false; // launches do not clear the two windows
    bool collisionsFrozen = false;  // the ball passes through the ground and all obstacles
    BallTables tables;

    // The solver and the tables are derived from the constants.
    void addTo(StateHash& hash) const
    {
        hash.add(position, previousPosition, velocity, previousVelocity, horizontalSpeed, heading, spin, lift,
                 orientation, spinRotation, currentFlags, ballFlags, path, pathBase, kickCount,
                 bouncesConsumed, apexHeight, landingFrame, headerFrame, landingPoint, headerPoint,
                 landingOffset, resetPoint, restartSpot, outPoint, possessor, previousPossessor,
                 olderPossessor, controlPlayer, holder, lastPossessionTeam, possessionChangeFrame,
                 lastTurnFrame, lastKicker, lastToucher, kickFlags, kickContext, deflectionKind,
                 deflectionFlags, held, heldBy, netState, netContactPart, frameHitFrame, aimedBounce,
                 constants, dragOverride, curlWindow, gravityWindow, drivenFromOutside, collisionsFrozen,
                 lastUnaimedLoftKick);
    }
};
