#include "qvgl/anim/channel.h"

#include "qvgl/anim/channel_types.h"
#include "qvgl/object/debug_print.h"

using namespace QVGLAnim;

// Channels come and go all the time while people play. They lie in blocks of the pool; a block that was given
// back waits for the next channel of about its size.
static constexpr std::size_t kPool = 512 << 10, kUnit = 16, kLongest = 4096;

namespace
{

struct alignas(kUnit) Block
{
    std::size_t units; // of what follows
    Block* next;       // among the free ones
};

std::array<std::byte, kPool> s_pool alignas(kUnit);
std::size_t s_used = 0;
std::array<Block*, kLongest / kUnit + 1> s_free{};

} // namespace

void* Controller::operator new(std::size_t size) noexcept
{
    const std::size_t units = (size + kUnit - 1) / kUnit, length = sizeof(Block) + units * kUnit;
    Block* block = units < s_free.size() ? s_free[units] : nullptr;
    if (block)
        s_free[units] = block->next;
    else if (units < s_free.size() && length <= kPool - s_used)
    {
        block = new (&s_pool[s_used]) Block{units, nullptr};
        s_used += length;
    }
    else
        QVGL::DebugPrintf(0, "QVGLAnim - no room for a channel of %d bytes\n", int(size));
    return block ? block + 1 : nullptr;
}

void Controller::operator delete(void* memory)
{
    if (!memory)
        return;
    Block* block = static_cast<Block*>(memory) - 1;
    block->next = std::exchange(s_free[block->units], block);
}

int QVGLANIM_roundTime(float time)
{
    const double exact = time; // a float has no room for the 6 digits
    return int(std::lrint(exact < 0 ? exact + 0.499999 : exact - 0.499999));
}

const ChannelType& QVGLAnim::channelType(const Record& record)
{
    static constexpr const ChannelType* kTypes[24] = {
        /* 0 */ &kPoseTrack,   &kEvents, &kSamples, nullptr, nullptr, nullptr, nullptr,  nullptr,
        /* 8 */ nullptr,       nullptr,  nullptr,   nullptr, nullptr, nullptr, &kAngles, &kClip,
        /* 16 */ &kKeyedFields};
    static const ChannelType kNone;
    const ChannelType* type = record.type < std::size(kTypes) ? kTypes[record.type] : nullptr;
    return type ? *type : kNone;
}

std::unique_ptr<Controller> QVGLANIM_createChannel(const Record& record)
{
    return channelType(record).create(record); // banks hold no other types: see bank.cpp
}
