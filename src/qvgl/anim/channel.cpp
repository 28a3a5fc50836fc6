/*
 * Finds the channel type for a record and creates its channel, in memory from the animation pool.
 * The load-time check and the creation share one table, so a type that passes the check has an
 * entry here.
 */
#include "qvgl/anim/channel.h"

#include "qvgl/anim/channel_types.h"
#include "qvgl/anim/pool.h"

using namespace QVGLAnim;

// Being noexcept lets a new expression yield null without running the constructor when Alloc
// returns null.
void* Controller::operator new(std::size_t size) noexcept
{
    return Alloc(size);
}

void Controller::operator delete(void* block)
{
    Free(block);
}

int QVGLANIM_roundTime(float time)
{
    const double exact = time; // a float is too coarse for the sum below
    // Rounding to nearest after a shift of almost half truncates towards zero: 2.9 becomes
    // 2.400001 and gives 2, 3 becomes 2.500001 and gives 3, and -2.9 gives -2.
    return int(std::lrint(exact < 0 ? exact + 0.499999 : exact - 0.499999));
}

const ChannelType& QVGLAnim::channelType(const Record& record)
{
    using enum RecordType;
    static constexpr std::pair<RecordType, const ChannelType*> kTypes[] = {
        {poseTrack, &kPoseTrack},
        {events, &kEvents},
        {samples, &kSamples},
        {stream, &kFloatStream},
        {quatStream, &kQuatStream},
        {keyedStream, &kFloatStream},
        {keyedQuatStream, &kQuatStream},
        {angles, &kAngles},
        {clip, &kClip},
        {keyedFields, &kKeyedFields},
        {packedQuats3, &kPackedQuats3},
        {packedQuats, &kPackedQuats},
        {packedHinges, &kPackedHinges},
        {packedVectors, &kPackedVectors},
        {packedFloats, &kPackedFloats},
        {halfQuats, &kHalfQuats},
        {fixedVectors, &kFixedVectors},
    };
    static const ChannelType kNone;
    for (const auto& [type, entry] : kTypes)
        if (type == record.type)
            return *entry;
    return kNone;
}

std::unique_ptr<Controller> QVGLANIM_createChannel(const Record& record)
{
    return channelType(record).create(record); // banks with unknown types are refused at load
}
