// Writes bone animation into an object file as compressed records of an animation bank, which the game plays
// with QVGLANIM_createChannel (src/qvgl/anim/):
//
//     BoneKeys blink;
//     blink.rotations[eyelid] = {open, shut, open};
//     blink.frames = {0, 4, 10};
//     ObjectWriter file;
//     addBank(file, "bank", {{"BLINK_face", addChannel(file, RecordType::packedQuats3, blink)}});
#pragma once

#include "forge/object/object_writer.h"
#include "qvgl/anim/bank.h"
#include "system/quaternion.h"

namespace Forge
{

// The keys of some bones, by bone index. All lists have the same length.
struct BoneKeys
{
    std::map<int, std::vector<Quaternion>> rotations;
    std::map<int, std::vector<Vector3>> translations;
    // The frame of each key, ascending from 0. Empty for one key a frame, which `stream` and `quatStream`
    // require.
    std::vector<int> frames;
};

struct ChannelOptions
{
    int blockShift = 3;      // packed types: every 2^shift-th key is stored whole
    int codeBits = 8;        // stream types: 4, 8 or 16 bits for a delta
    int framesPerSecond = 0; // halfQuats and fixedVectors: the rate for times in seconds, 0 for none
};

// Adds a record and returns its place. Throws if the keys do not fit the type. Each type stores what it can:
//
//     rotations and translations    stream, keyedStream, packedFloats, halfQuats
//     rotations                     quatStream, keyedQuatStream, packedQuats, packedQuats3
//     rotations about one axis      packedHinges
//     translations                  packedVectors, fixedVectors
ObjectWriter::At addChannel(ObjectWriter& file, QVGLAnim::RecordType type, const BoneKeys& keys,
                            const ChannelOptions& options = {});

// Adds an AnimationBank of these records, by their names.
void addBank(ObjectWriter& file, std::string_view name,
             const std::map<std::string, ObjectWriter::At>& records);

} // namespace Forge
