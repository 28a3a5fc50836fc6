// The layout of replayz.bin, which forge writes and the replay director reads: a header, the scripts (each a
// DirectorScriptHeader, its pattern and kDirectorCommands commands), and the names of the cameras.
#pragma once

#include <array>
#include <cstdint>

inline constexpr std::array<std::uint8_t, 12> kDirectorSignature = {'R', 'E', 5,  0,  8,  14,
                                                                    16,  26,  32, 50, 64, 64};
inline constexpr std::size_t kMostDirectorScripts = 50, kMostPatternElements = 10, kDirectorCommands = 50,
                             kDirectorCameras = 64;

// What a script is for.
enum class DirectorKey : std::uint8_t
{
    foul = 0,
    offside = 1,
    nearMiss = 2,
    save = 3,
    goal = 5,
    reel = 6 // stored highlights
};

struct DirectorScriptHeader
{
    DirectorKey key{};
    std::uint8_t patternLength = 0;
    std::array<std::uint8_t, 2> unused{};
};

// One event of the chain that the script is for. The zones are those of an attack towards +z.
struct DirectorPatternElement
{
    std::uint32_t kinds = 0, zones = 0; // masks (highlight_events.h)
};

enum class DirectorOperation : std::uint32_t
{
    end = 0,
    rewindToEvent = 1,        // (kinds)
    rewind = 2,               // (frames)
    playToEvent = 3,          // (kinds)
    playUntilBeforeEvent = 4, // (kinds, frames)
    playToEnd = 5,
    camera = 6,      // (number of the name, blend in sixths of a tenth of a second; 0 or 1 cuts)
    look = 7,        // (DirectorLook)
    speed = 8,       // (65536 is normal speed)
    changeSpeed = 9, // (speed, frames)
    playFrames = 10, // (frames)
    transition = 11, // (Transition, seconds)
    sketch = 12,     // (frames for each stroke; 0 for the default)
    cue = 13         // (code, value) posts GameEvent::directorCue
};
inline constexpr std::uint32_t kDirectorOperations = 14;

// What the camera looks at. "Waist" and "head" say how high. The player is that of the event which the script
// has gone to last, the opponent the one who was nearest to him.
enum class DirectorLook : std::uint32_t
{
    ball = 0,
    ballOnPitch = 1, // once the ball is out, the spot of the restart
    playerFeet = 2,
    playerHead = 3,
    playerWaist = 4,
    opponentFeet = 5,
    opponentHead = 6,
    opponentWaist = 7,
    keeperFeet = 8, // of the player's opponents
    keeperHead = 9,
    keeperWaist = 10
};
inline constexpr std::uint32_t kDirectorLooks = 11;

struct DirectorCommand
{
    DirectorOperation operation = DirectorOperation::end;
    std::int32_t first = 0, second = 0;
};

using DirectorCameraName = std::array<char, 64>; // ends with a zero
static_assert(sizeof(DirectorScriptHeader) == 4 && sizeof(DirectorCommand) == 12);
