// The layout of the cut-scenes' files, which forge writes from content/scenes.
//
// script.bin is the library. It says which scripts there are, for which occasion, and from which tree the
// shots of each are chosen: a ScriptFileHeader, the scripts (each a ScriptFileEntry and its tree) and the
// texts, each ended by a zero.
//
// script.big is an archive with a member for each shot, named like the shot: a ShotFileHeader, then the
// people, the cues in the order of their frames, and the camera's keys.
#pragma once

#include <array>
#include <cstdint>

struct ScriptFileHeader
{
    std::int16_t unused = 0, scripts = 0, texts = 0, reserved = 0;
};

struct ScriptFileEntry
{
    std::int16_t name = 0; // index of a text, here and below
    std::int16_t spare = 0;
    std::int16_t kind = 0; // a CutSceneKind
    std::int16_t key = 0;
    std::int16_t roots = 0;
    std::int16_t bodyBytes = 0; // of the tree that follows
};

// The tree is written node by node, each node before its children. It begins with one of these codes.
enum class SceneNodeCode : std::uint32_t
{
    transition = 0,   // then a SceneTransitionNode
    shot = 1,         // then a SceneShotNode
    firstChoice = 100 // plus the SceneChoice; then a SceneChoiceNode and its children
};
enum class SceneChoice : std::uint8_t
{
    sequence,
    shuffle,
    weighted,
    stadium,
    starPlayer,
    dayOrNight,
    side,
    result,
    homeTeam,
    awayTeam
};
inline constexpr std::uint32_t kSceneChoices = 10;

struct SceneTransitionNode
{
    std::uint16_t kind = 0, frames = 0, weight = 0, unused = 0;
};
struct SceneShotNode
{
    std::uint16_t name = 0, startFrame = 0, endFrame = 0, weight = 0;
};
struct SceneChoiceNode
{
    std::uint16_t value = 0, children = 0;
};

// --- shots. Lengths are in units, angles in turns and speeds in units a frame.

using SceneText = std::array<char, 32>; // ends with a zero

enum class SceneSide : std::uint8_t
{
    random,
    home,
    away,
    own, // the side that the scene is about
    other
};

enum class SceneCasting : std::uint8_t
{
    anyone,
    charged, // the scorer, or whoever else caused the stoppage
    goalkeeper,
    referee,
    offender,
    fouled,
    captain,
    taker, // of the restart
    firstLinesman,
    secondLinesman,
    secondTaker,
    bestPlayer,
    substituted,
    substitutedToo,
    injured
};
inline constexpr std::uint8_t kSceneCastings = 15;

struct ScenePerson
{
    SceneText role{}; // keeps the same person in all shots of a script
    SceneSide side{};
    SceneCasting casting{};
    std::uint16_t unused = 0;
    float x = 0, z = 0, facing = 0, speed = 0;
};

inline constexpr std::int16_t kNoScenePerson = -1;

enum class SceneCueKind : std::uint16_t
{
    go,     // to x, z with `speed`, and stop there
    join,   // the other person, x to his left and z ahead of him, with `speed`
    face,   // the angle x
    turnTo, // towards the other person
    play,   // the move with this name or, without one, a gesture with the flags in `number`
    lookAt, // the head turns to the other person
    card,   // the right hand holds the card of the last foul
    cup,    // he lifts the trophy, and holds it until the shot ends
    award,  // a panel names him as the player of the match, if he is
    carry,  // he has the ball in his hands until the next cue for the ball
    place,  // he puts the ball from his hands in front of his feet
    kick,   // the move meets the ball, which is at x, z so many frames later: `number`; lobbed with a `speed`
    sound,  // posts GameEvent::presentationCue with the number, a PresentationCue
    crowd   // posts GameEvent::crowdCue with the number
};
inline constexpr std::uint16_t kSceneCueKinds = 14;

struct SceneCue
{
    std::int16_t frame = 0, person = 0;
    SceneCueKind kind{};
    std::int16_t other = kNoScenePerson;
    float x = 0, z = 0, speed = 0;
    std::int32_t number = 0;
    SceneText move{};
};

// The camera moves evenly from key to key. A point with a person is relative to where he is.
struct SceneCameraKey
{
    std::int16_t frame = 0;
    std::int16_t eyeOf = kNoScenePerson, targetOf = kNoScenePerson;
    std::uint16_t cut = 0; // jumps here instead of moving
    std::array<float, 3> eye{}, target{};
    float width = 0;       // what the picture shows at the target's distance; 0: `fieldOfView` counts
    float fieldOfView = 0; // radians
};

// Scenes are written for a pitch of this size. On another one a shot keeps its distance to one of the lines
// on the sides of +x and +z, or to both.
inline constexpr std::array<float, 2> kWrittenHalfPitch = {1785, 2756}; // 34 and 52.5 metres
enum class SceneAnchor : std::uint8_t
{
    centre,
    touchLine,
    goalLine,
    corner
};
inline constexpr std::uint8_t kSceneAnchors = 4;

struct ShotFileHeader
{
    std::array<char, 4> signature = kSignature;
    std::uint16_t people = 0, cues = 0, cameraKeys = 0;
    std::uint8_t fixed = 0; // the shot takes place where it is written, not where the match stopped
    SceneAnchor anchor{};
    std::array<float, 2> ball{};
    std::uint16_t hasBall = 0;
    std::uint16_t sameHeight = 0; // everybody is drawn equally tall, so that hands meet

    static constexpr std::array<char, 4> kSignature = {'S', 'H', 'O', 'T'};
};
inline constexpr std::size_t kMostScenePeople = 25;
