// The texts of moves (content/motion/README.md shows the format), line by line. What a line leaves out the
// compiler finds in the clips (bank.h).
#pragma once

#include "anim/bank/sequence.h"
#include "forge/forge.h"

namespace Motion
{

// Still in the text's units: degrees, metres, frames.
struct ClipText
{
    std::string name;
    std::optional<int> from{}, to{}, overlap{};
    bool mirrored = false;
    float turn = 0;
};
struct LinkText
{
    std::string target;
    std::optional<float> speed{}, phase{}, way{};
    int blend = 8, startFrame = 0;
};
struct ExitText
{
    int frame = 0;
    std::vector<std::string> targets;
};
struct ReboundText
{
    Animation::EventKind kind = Animation::EventKind::ballPath;
    float restitution = 0, grip = 0;
};
struct SetText
{
    bool byHeight = false;
    std::vector<std::string> clips; // "NAME*" stands for NAMEa, NAMEb and so on
    bool mirrored = false;
};

struct MoveText
{
    std::string place; // file and line, for complaints
    Animation::ItemType type = Animation::ItemType::sequence;
    std::string name;
    std::string mirrorOf;
    std::optional<int> category;
    std::optional<std::uint32_t> flags;

    // Of a sequence.
    std::vector<ClipText> clips;
    std::optional<LinkText> enter, then;
    bool again = false;
    std::vector<ExitText> exits;
    std::vector<Animation::SequenceEvent> events; // in the game's units
    std::optional<ReboundText> rebound;
    std::vector<Animation::Sequence::Track> tracks;
    std::vector<Animation::Sequence::Correction> slides; // in the game's units
    std::string with;                                    // another move, whose chain it joins
    float left = 0, ahead = 0, turn = 0;

    // Of a group and of a set: names of moves or clips. A set has one row.
    std::vector<SetText> rows;
    float direction = 0, below = 0, above = 0; // turns
    std::vector<std::string> members;          // of a list, beside its sets
};

// Adds to what other files gave. Fails with file and line.
void readMoves(std::vector<MoveText>& moves, std::string_view text, std::string_view file);

} // namespace Motion
