// How each type of record is checked at load time and which channel plays it. Private to this folder.
#pragma once

#include "qvgl/anim/channel.h"
#include "qvgl/object/loader.h"

namespace QVGLAnim
{

struct ChannelType
{
    // Returns what is wrong with a record, or an empty text. Its first four bytes are known to be in the
    // file.
    std::string (*check)(const Record& record, const DynamicLoader& file) = nullptr;
    std::unique_ptr<Controller> (*create)(const Record& record) = nullptr;
};

template<class Channel>
std::unique_ptr<Controller> createChannel(const Record& record)
{
    return std::unique_ptr<Controller>(new Channel(record));
}

// The same for a channel with decode buffers, which the pool may have had no room for.
template<class Channel>
std::unique_ptr<Controller> createBufferedChannel(const Record& record)
{
    std::unique_ptr<Channel> channel(new Channel(record));
    return channel && channel->hasMemory() ? std::move(channel) : nullptr;
}

// Returns the record as a T, or null if a T there would reach beyond the file.
template<class T>
const T* recordAs(const Record& record, const DynamicLoader& file)
{
    const T* whole = static_cast<const T*>(&record);
    return file.holds(whole) ? whole : nullptr;
}

// Returns what is wrong with a record of any type, or an empty text. The pointer is not trusted.
std::string checkRecord(const Record* record, const DynamicLoader& file);

// Returns whether a property table is absent or lies in the file.
bool holdsProperties(const PropertyTable* table, const DynamicLoader& file);
// Returns the table's frame rate. Without one it returns 1, so that times go on counting frames.
float framesPerSecond(const PropertyTable* table);

extern const ChannelType kPoseTrack, kEvents, kSamples, kAngles, kClip, kKeyedFields, kFloatStream,
    kQuatStream, kPackedQuats3, kPackedQuats, kPackedHinges, kPackedVectors, kPackedFloats, kHalfQuats,
    kFixedVectors;
// Returns the entry for the record's type. Its functions are null if no channel plays that type.
const ChannelType& channelType(const Record& record);

} // namespace QVGLAnim
