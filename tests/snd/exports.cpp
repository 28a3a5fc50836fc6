/*
 * Tests how names bind to entries of export tables and how listeners hear what happens to them.
 * Table builds a small image by hand and relocates it, so that the bind calls can find its
 * entries; Ear turns each signal into a string that the tests compare. Tables and callbacks are
 * registered with the library as a whole, so Table and Ear take theirs out again when they are
 * destroyed.
 */
#include "snd/core/events.h"
#include "system/byte_order.h"
#include "system/memory.h"

#include <gtest/gtest.h>

namespace
{

// An export table with one message, one event and one variable, each with the id 7.
class Table
{
public:
    // A smaller size only shortens the span that is relocated. The block keeps its 100 bytes, so
    // the fixed offsets below stay inside it.
    explicit Table(std::int16_t group, std::size_t size = 100)
    {
        m_image = static_cast<std::byte*>(MEM_alloc("Test::Exports", 100));
        MEM_clear(m_image, 100);
        // Writing the low byte is enough here and for the offsets and ids below, as the image is
        // cleared first and its numbers are little endian.
        for (const std::size_t count : {10, 12, 14})
            m_image[count] = std::byte(1);
        BYTES_writeLittle<std::uint16_t>(m_image + 16, std::uint16_t(group));
        for (const std::size_t name : {44, 56, 72})
            m_image[name] = std::byte(80);
        for (const std::size_t id : {48, 60, 76})
            m_image[id] = std::byte(7);
        std::memcpy(m_image + 80, "crowd", 6);
        result = SND_relocateExports({m_image, size}, "test table");
    }
    ~Table()
    {
        // Only a table that was accepted is unlinked, and this has to happen before its memory is
        // freed.
        if (result == SND_OK)
            SND_unlinkExports(reinterpret_cast<SndExportTable*>(m_image));
        MEM_free(m_image);
    }
    bool holds(const SndHandle& handle) const
    {
        return handle.object.get() >= m_image && handle.object.get() < m_image + 100;
    }
    int result;

private:
    std::byte* m_image;
};

class Allocator : public SndAllocator
{
public:
    void* alloc(std::size_t size, std::size_t alignment, std::uint32_t) override
    {
        ++blocks;
        return MEM_allocaligned("Test::Instance", size, alignment);
    }
    void free(void* block) override
    {
        --blocks;
        MEM_free(block);
    }
    // The blocks still out, by which the test can tell when an instance is really freed.
    int blocks = 0;
};

// Notes what it hears: a name and the first value.
class Ear
{
public:
    Ear(std::vector<std::string>& heard, std::string name)
        : m_number(SND_addCallback(
              [&heard, name](const SndSignal& signal, std::uint32_t)
              { heard.push_back(name + (signal.values.empty() ? "" : std::to_string(signal.values[0]))); })),
          listener(MEM_new<SndListener>("Test::Listener", 0, SndListener{{}, {}, m_number, 0}))
    {
    }
    ~Ear()
    {
        SND_removeCallback(m_number);
        MEM_delete(listener);
    }
    // A copy would remove the same callback and delete the same listener a second time.
    Ear(const Ear&) = delete;

private:
    // Has to be declared before listener: members are initialised in that order, and the listener
    // is built with this number.
    const std::uint32_t m_number;

public:
    SndListener* const listener;
};

} // namespace

static const SndName kCrowd{"crowd", 3, 7};

TEST(SoundNames, bind_to_the_own_group_first_and_go_stale)
{
    SndHandle handle, never{{}, 0};
    EXPECT_EQ(SND_postMessage(handle, {}), SND_ERR_STALE);
    EXPECT_EQ(SND_postMessage(never, {}), SND_ERR_UNBOUND);
    {
        const Table own(3), other(4);
        // The id 7 is there, but the name differs in its capital, and that is enough to fail.
        EXPECT_EQ(SND_bindMessage(handle, {"Crowd", 3, 7}), SND_ERR_NOTFOUND);
        EXPECT_EQ(SND_bindMessage(handle, kCrowd), SND_OK);
        EXPECT_TRUE(own.holds(handle));
        EXPECT_EQ(SND_bindMessage(handle, {"crowd", 9, 7}), SND_OK); // no such group: any will do
        EXPECT_TRUE(other.holds(handle));
        EXPECT_EQ(SND_postMessage(handle, {}), SND_ERR_NOLISTENER);
    }
    const Table again(3);
    // The new table has the same contents and may even lie at the old address, yet the handle has
    // to be bound again.
    EXPECT_EQ(SND_postMessage(handle, {}), SND_ERR_STALE);
    EXPECT_EQ(handle.generation, SND_ERR_STALE);
    EXPECT_EQ(SND_bindMessage(handle, kCrowd), SND_OK);

    // The name's closing zero byte is at offset 85, so a table of 85 bytes is short by just that.
    for (const std::size_t cut : {0, 39, 79, 85})
        EXPECT_EQ(Table(3, cut).result, SND_ERR_FAILED) << cut;
}

TEST(SoundNames, tell_listeners_what_happens)
{
    const Table table(3);
    Allocator allocator;
    SND_setAllocator(&allocator);
    std::vector<std::string> heard;
    const auto take = [&] { return std::exchange(heard, {}); };
    using Heard = std::vector<std::string>;
    const std::int32_t five[] = {5}, six[] = {6};

    SndHandle message, variable, event;
    SND_bindMessage(message, kCrowd);
    const Ear first(heard, "first"), second(heard, "second");
    SND_addMessageListener(message, *first.listener);
    SND_addMessageListener(message, *second.listener);
    EXPECT_EQ(SND_postMessage(message, five), SND_OK);
    SND_removeMessageListener(message, *first.listener);
    SND_postMessage(message, six);
    // The listener added last hears first. Once first is removed, only second hears the 6.
    EXPECT_EQ(take(), (Heard{"second5", "first5", "second6"}));

    SND_bindVariable(variable, kCrowd);
    SND_addVariableListener(variable, *first.listener);
    SND_setVariable(variable, 0);
    SND_setVariable(variable, 8);
    EXPECT_EQ(take(), (Heard{"first0", "first8"}));

    // A creator attaches what follows the instance; the instance stays as long as that does.
    SND_bindEvent(event, kCrowd);
    const Ear start(heard, "start"), end(heard, "end");
    // Runs within SND_startEvent, early enough for the start listener to hear the 5 that the event
    // starts with.
    const std::uint32_t creating = SND_addCallback(
        [&](const SndSignal& signal, std::uint32_t)
        {
            SND_addStartListener(signal.instance, *start.listener);
            SND_addReleaseListener(signal.instance, *end.listener);
        });
    auto* const creator = MEM_new<SndListener>("Test::Listener", 0, SndListener{{}, {}, creating, 0});
    SND_addEventCreator(event, *creator);
    const SndStarted started = SND_startEvent(event, five);
    ASSERT_EQ(started.result, SND_OK);
    SND_updateInstance(started.instance, six);
    SND_releaseInstance(started.instance);
    // An update reaches the start listener too, and the release carries no values, hence the bare
    // "end".
    EXPECT_EQ(take(), (Heard{"start5", "start6", "end"}));
    // The instance is released, but its two listeners still hold the block; removing both frees
    // it.
    EXPECT_EQ(allocator.blocks, 1);
    SND_removeStartListener(started.instance, *start.listener);
    SND_removeReleaseListener(started.instance, *end.listener);
    EXPECT_EQ(allocator.blocks, 0);
    MEM_delete(creator);
    SND_removeCallback(creating);
    // The allocator is a local, so the library must not keep its address after the test.
    SND_setAllocator(nullptr);
}
