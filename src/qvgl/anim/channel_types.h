// The kinds of records that a bank may hold. Each is a file of its own; a bank's loading and the making of
// channels go through this table.
#pragma once

#include "qvgl/anim/channel.h"
#include "qvgl/object/loader.h"

namespace QVGLAnim
{

struct ChannelType
{
    // What is wrong with a record, whose first four bytes are known to be there.
    std::string (*check)(const Record& record, const DynamicLoader& file) = nullptr;
    std::unique_ptr<Controller> (*create)(const Record& record) = nullptr;
};

template<class Channel>
std::unique_ptr<Controller> createChannel(const Record& record)
{
    return std::unique_ptr<Controller>(new Channel(record));
}

// The record as what its type says; null when it does not lie in the file whole.
template<class T>
const T* recordAs(const Record& record, const DynamicLoader& file)
{
    const T* whole = static_cast<const T*>(&record);
    return file.holds(whole) ? whole : nullptr;
}

// What is wrong with a record of any type, wherever it is said to lie.
std::string checkRecord(const Record* record, const DynamicLoader& file);

extern const ChannelType kPoseTrack, kEvents, kSamples, kAngles, kClip, kKeyedFields;
// By the record's type; without operations for those that no channel plays.
const ChannelType& channelType(const Record& record);

} // namespace QVGLAnim
