/*
 * Reads queued files and memory chunk by chunk into a ring and hands the chunks to read streams.
 * queue() adds an item, startReading() queues a turn on the device's thread, and readTurn() reads
 * one chunk, appends it to the stream that receiver() picks and asks for the next turn. When the
 * ring has no room, reading stops with full set until startReading(), called again as chunks go
 * out and come back, finds that it can go on. One lock guards the buffer's state; a turn opens it
 * around disk work, and working then keeps the first item in place.
 */
#include "file/stream.h"

#include "file/requests.h"
#include "file/storage.h"
#include "system/periodic.h"
#include "system/print.h"

namespace
{

struct ChunkHeader
{
    std::uint32_t tag, size;
};

// In front of every chunk in the ring.
struct Block
{
    enum class State : std::uint32_t
    {
        free,
        reading,
        waiting,
        taken
    };
    Block* next; // the stream's next chunk
    // For a chunk its exact size, for a free block the whole room behind the header, a multiple of
    // 16. neighbour() rounds up, so both lead to the next block.
    std::uint32_t size;
    State state;

    std::byte* chunk() { return reinterpret_cast<std::byte*>(this + 1); }
    Block* neighbour() { return reinterpret_cast<Block*>(chunk() + room(size)); }
    static constexpr std::uint32_t room(std::uint32_t size) { return (size + 15) & ~15u; }
};
static_assert(sizeof(Block) == 16);

// A row of blocks without gaps. Free neighbours are joined when room is looked for, so chunks can come back
// in any order, and one that is held long does not block the room behind it.
class ChunkRing
{
public:
    explicit ChunkRing(std::span<std::byte> memory);

    // The two headers cancel out, so this is the whole memory: a ring of 6144 bytes takes a chunk
    // of up to 6128.
    std::size_t size() const { return std::size_t(m_end->chunk() - m_begin->chunk()); }
    std::size_t largestChunk() const { return size() - sizeof(Block); }
    bool findRoom(std::uint32_t size);
    Block* take(std::uint32_t size); // in the room just found
    void release(Block* block);
    Block* taken(void* chunk) const; // null for what is no chunk that was handed out

private:
    Block *m_begin, *m_end;
    Block* m_cursor; // where the search goes on, so that the ring is used in turn
    // Counts the free blocks with their headers, so joining two of them does not change it.
    std::size_t m_free;
};

// The memory must be a multiple of 16 bytes: neighbour() rounds up, and m_end would otherwise lie
// past its end. No block lies at m_end; it serves for comparing and measuring.
ChunkRing::ChunkRing(std::span<std::byte> memory)
    : m_begin(::new (memory.data())
                  Block{nullptr, std::uint32_t(memory.size() - sizeof(Block)), Block::State::free}),
      m_end(m_begin->neighbour()), m_cursor(m_begin), m_free(memory.size())
{
}

bool ChunkRing::findRoom(std::uint32_t size)
{
    if (m_free < sizeof(Block) + Block::room(size))
        return false;
    // The first pass goes from the cursor to the end, the second over the whole ring, as room may
    // lie before the cursor or begin there and reach across it.
    for (Block* start : {m_cursor, m_begin})
        for (Block* block = start; block != m_end; block = block->neighbour())
        {
            if (block->state != Block::State::free)
                continue;
            for (Block* next; (next = block->neighbour()) != m_end && next->state == Block::State::free;)
            {
                block->size += sizeof(Block) + next->size;
                // next now lies inside block and is no header any more, so the cursor must not
                // stay on it.
                if (m_cursor == next)
                    m_cursor = block;
            }
            if (block->size >= Block::room(size))
            {
                m_cursor = block;
                return true;
            }
        }
    return false;
}

// Must follow a findRoom() that succeeded for the same size, with no other search between, because
// m_cursor is the block it found.
Block* ChunkRing::take(std::uint32_t size)
{
    Block* const block = m_cursor;
    // A multiple of 16, so what is left is either nothing or enough for a header. Taking 100 bytes
    // from a free block of 1008 uses 112, leaves 896 and makes a free block of 880.
    const std::uint32_t rest = block->size - Block::room(size);
    *block = {nullptr, size, Block::State::reading};
    m_cursor = block->neighbour();
    if (rest)
        ::new (m_cursor) Block{nullptr, rest - std::uint32_t(sizeof(Block)), Block::State::free};
    else if (m_cursor == m_end)
        m_cursor = m_begin;
    m_free -= sizeof(Block) + Block::room(size);
    return block;
}

Block* ChunkRing::taken(void* chunk) const
{
    // A pointer before the ring wraps to a huge offset, so one comparison refuses both sides. The
    // state is read last, once the header is known to lie in the ring.
    const std::size_t offset = std::size_t(static_cast<std::byte*>(chunk) - m_begin->chunk());
    Block* const block = static_cast<Block*>(chunk) - 1;
    return offset < size() && offset % sizeof(Block) == 0 && block->state == Block::State::taken ? block
                                                                                                 : nullptr;
}

void ChunkRing::release(Block* block)
{
    *block = {nullptr, Block::room(block->size), Block::State::free};
    // The size is the rounded room by now, so this gives back just what take() took: 16 + 112 for
    // a chunk of 100.
    m_free += sizeof(Block) + block->size;
}

struct Item
{
    std::string name{};                  // empty for chunks in memory
    std::span<const std::byte> memory{}; // these chunks
    std::uint64_t position = 0;          // of the next chunk
    std::uint64_t end = 0;
    std::uint32_t endTag = 0;
    std::optional<StoredFile> file{}; // once it was opened
    bool dropped = false;             // by a flush, while it is being read
};

struct Rule
{
    std::uint32_t mask = 0, id = 0;
    int target = kStreamNoRule;
};

} // namespace

class ReadStream
{
public:
    StreamBuffer* buffer;
    Block *first = nullptr, *last = nullptr; // chunks that wait
    std::size_t pending = 0;                 // their bytes
};

// Reads in turns of one chunk on the thread of a device, so that buffers share that thread fairly.
class StreamBuffer
{
public:
    StreamBuffer(int requests, int ruleCount, int readStreams, std::span<std::byte> memory);

    mutable std::mutex lock; // open while the disk works
    std::condition_variable rested;
    ChunkRing ring;
    std::deque<Item> items;
    std::size_t mostItems;
    StreamItem lastItem = 0;
    std::vector<Rule> rules;
    std::vector<ReadStream> streams;

    bool working = false; // a turn is queued or runs; the first item stays in its place meanwhile
    bool full = false;
    std::uint32_t wanted = 0; // size of the chunk that found no room
    std::size_t pending = 0, level, readSize;

    // A dropped item stays in front until its turn ends, but no longer counts, neither against the
    // requests nor as something to read.
    std::size_t itemsToRead() const { return items.size() - (!items.empty() && items.front().dropped); }
    StreamItem queue(Item item);
    void startReading();

private:
    void readTurn();
    bool readChunk(Item& item, std::unique_lock<std::mutex>& guard);
    bool read(const Item& item, std::uint64_t position, std::byte* to, std::size_t size,
              std::unique_lock<std::mutex>& guard);
    static bool refuse(const Item& item, const char* fault, std::unique_lock<std::mutex>& guard);
    ReadStream* receiver(std::uint32_t tag);
};

static constexpr std::size_t kLeastRing = 6144;
static constexpr std::size_t kLongestName = 259;

static std::size_t readSizeFor(std::size_t ring)
{
    return ring < 16 * 1024 ? 2048 : ring < 64 * 1024 ? 4096 : 8192;
}

StreamBuffer::StreamBuffer(int requests, int ruleCount, int readStreams, std::span<std::byte> memory)
    : ring(memory), mostItems(std::size_t(requests)), rules(std::size_t(ruleCount)),
      streams(std::size_t(readStreams), {this}), level(ring.size()), readSize(readSizeFor(ring.size()))
{
}

StreamItem StreamBuffer::queue(Item item)
{
    const std::lock_guard guard(lock);
    if (itemsToRead() == mostItems)
        return 0;
    items.push_back(std::move(item));
    startReading();
    // Skips 0 when the count wraps, since 0 means refused: after 4294967295 comes 1.
    return ++lastItem ? lastItem : ++lastItem;
}

// Whenever there may be something to read or new room for it.
void StreamBuffer::startReading()
{
    // The lock must be held. While full, both the level and the room for the chunk that did not
    // fit are asked; otherwise the turn itself finds out whether there is room.
    if (working || items.empty() || (full && (pending > level || !ring.findRoom(wanted))))
        return;
    full = false;
    wanted = 0;
    working = true;
    FILE_queueop(kStreamDevice, {[this] { readTurn(); }});
}

void StreamBuffer::readTurn()
{
    std::unique_lock guard(lock);
    // A flush may have come between the queueing of this turn and its start. An item whose chunk
    // found no room stays in front, as readChunk returns true for it.
    if (items.front().dropped || !readChunk(items.front(), guard))
        items.pop_front();
    working = false;
    startReading();
    if (!working)
        rested.notify_all();
}

// Whether the item goes on behind this chunk.
bool StreamBuffer::readChunk(Item& item, std::unique_lock<std::mutex>& guard)
{
    if (!item.name.empty() && !item.file)
    {
        // Other threads may queue and flush now. The reference to the item holds, because a deque
        // leaves its other elements in place when some are added or removed at its end, and
        // STRM_flush spares the first while working is set.
        guard.unlock();
        // Unpacked as a whole, so that positions count unpacked bytes and a read can begin at any
        // of them.
        if (const auto file = StoredFile::open(item.name))
            item.file = file->unpacked();
        item.end = item.file ? item.file->size() : 0;
        guard.lock();
        if (!item.file)
            return refuse(item, "cannot be opened", guard);
    }
    if (item.position == item.end)
        return false;

    ChunkHeader header;
    // The position is compared first because the subtraction is unsigned and would wrap for an
    // offset past the end.
    if (item.position > item.end || item.end - item.position < sizeof header)
        return refuse(item, "is cut", guard);
    if (!read(item, item.position, reinterpret_cast<std::byte*>(&header), sizeof header, guard))
        return refuse(item, "cannot be read", guard);
    // A size below 8 would make the subtraction for the chunk's data wrap.
    if (header.size < sizeof header)
        return refuse(item, "is damaged", guard);
    if (header.size > item.end - item.position)
        return refuse(item, "is cut", guard);

    if (ReadStream* const stream = receiver(header.tag))
    {
        // Such a chunk would never find room, and the buffer would stay full for good.
        if (header.size > ring.largestChunk())
            return refuse(item, "has a chunk larger than the ring", guard);
        if (!ring.findRoom(header.size))
        {
            // The position is not moved, so a later turn reads this header again.
            full = true;
            wanted = header.size;
            return true;
        }
        // The lock opens during the read below. In the state reading the block is neither joined
        // with others nor handed out; it enters the stream's list only when it is whole.
        Block* const block = ring.take(header.size);
        std::memcpy(block->chunk(), &header, sizeof header);
        if (!read(item, item.position + sizeof header, block->chunk() + sizeof header,
                  header.size - sizeof header, guard))
        {
            ring.release(block);
            return refuse(item, "cannot be read", guard);
        }
        block->state = Block::State::waiting;
        (stream->first ? stream->last->next : stream->first) = block;
        stream->last = block;
        stream->pending += header.size;
        pending += header.size;
    }
    // Sizes are rounded up to 4: after a chunk of 10 bytes the next lies 12 further on. The last
    // chunk may lack its padding, hence the limit. The sum has 64 bits, so a size near 4 GB does
    // not wrap to 0.
    item.position =
        std::min(item.position + ((std::uint64_t(header.size) + 3) & ~std::uint64_t(3)), item.end);
    return header.tag != item.endTag && item.position != item.end;
}

bool StreamBuffer::refuse(const Item& item, const char* fault, std::unique_lock<std::mutex>& guard)
{
    // A flush makes read() fail as well, and that is no fault of the file.
    if (item.dropped)
        return false;
    guard.unlock();
    PRINT_message("STRM_openfile - %s %s at byte %llu\n",
                  item.name.empty() ? "a stream in memory" : item.name.c_str(), fault,
                  static_cast<unsigned long long>(item.position));
    guard.lock();
    return false;
}

// False also when the item was dropped meanwhile. Goes piece by piece, so that a dropped one ends soon.
bool StreamBuffer::read(const Item& item, std::uint64_t position, std::byte* to, std::size_t size,
                        std::unique_lock<std::mutex>& guard)
{
    if (!item.file)
    {
        // Under the lock: once an item was dropped, its memory may go.
        std::memcpy(to, item.memory.data() + position, size);
        return true;
    }
    for (std::size_t done = 0; done < size && !item.dropped;)
    {
        // With a readSize of 4096, 10000 bytes come as 4096, 4096 and 1808, and dropped is looked
        // at after each.
        const std::size_t piece = std::min(size - done, readSize);
        guard.unlock();
        const bool whole = item.file->readStored(position + done, {to + done, piece}) == piece;
        guard.lock();
        if (!whole)
            return false;
        done += piece;
    }
    return !item.dropped;
}

// Null when nobody wants the chunk.
ReadStream* StreamBuffer::receiver(std::uint32_t tag)
{
    for (const Rule& rule : rules)
        if (rule.target != kStreamNoRule && (tag & rule.mask) == rule.id)
            return rule.target == kStreamDrop ? nullptr : &streams[rule.target - 1];
    return &streams.front();
}

StreamBuffer* STRM_create(int requests, int streams, int readStreams, std::span<std::byte> memory)
{
    if (requests < 2 || requests > 256 || streams < 1 || streams > 16 || readStreams < 1 ||
        readStreams > streams)
        return nullptr;
    const std::size_t headerSize = STRM_headersize(requests, streams, readStreams);
    if (memory.size() < headerSize + kLeastRing)
        return nullptr;

    static_assert(sizeof(StreamBuffer) + alignof(StreamBuffer) <= STRM_headersize(2, 1, 1));
    void *self = memory.data(), *ring = memory.data() + headerSize;
    std::size_t selfRoom = headerSize, ringSize = memory.size() - headerSize;
    std::align(alignof(StreamBuffer), sizeof(StreamBuffer), self, selfRoom);
    // The start moves up to a multiple of 16 and the size below goes down to one, as ChunkRing
    // needs.
    std::align(sizeof(Block), sizeof(Block), ring, ringSize);
    return ::new (self)
        StreamBuffer(requests, streams, readStreams,
                     {static_cast<std::byte*>(ring), ringSize / sizeof(Block) * sizeof(Block)});
}

void STRM_destroy(StreamBuffer* buffer)
{
    if (!buffer)
        return;
    STRM_flush(buffer);
    {
        std::unique_lock guard(buffer->lock);
        while (buffer->working)
        {
            // SYNCTASK_run is called without the lock, and the wait below lasts 1 ms at most, so
            // that it is called again and again until the turn has ended.
            guard.unlock();
            SYNCTASK_run();
            guard.lock();
            buffer->rested.wait_for(guard, std::chrono::milliseconds(1), [&] { return !buffer->working; });
        }
    }
    // Runs the destructor alone, as the memory is the caller's. The guard must be gone by now,
    // because its mutex is destroyed here.
    std::destroy_at(buffer);
}

void STRM_flush(StreamBuffer* buffer)
{
    if (!buffer)
        return;
    const std::lock_guard guard(buffer->lock);
    // The item that is being read goes when the disk has answered.
    buffer->items.erase(buffer->items.begin() + buffer->working, buffer->items.end());
    if (buffer->working)
        buffer->items.front().dropped = true;
    for (ReadStream& stream : buffer->streams)
    {
        // Only chunks that wait are in these lists. One that is being read is released by its own
        // turn, and those handed out stay with their holders.
        while (Block* const block = stream.first)
        {
            stream.first = block->next;
            buffer->ring.release(block);
        }
        stream.pending = 0;
    }
    buffer->pending = 0;
    buffer->full = false;
}

// The streams are made once, in the constructor, and their number does not change, so these
// pointers hold until STRM_destroy.
ReadStream* STRM_getstream(StreamBuffer* buffer, int number)
{
    return buffer && number >= 1 && std::size_t(number) <= buffer->streams.size()
               ? &buffer->streams[number - 1]
               : nullptr;
}

StreamBuffer* STRM_getbuffer(ReadStream* stream)
{
    return stream ? stream->buffer : nullptr;
}

bool STRM_setchunk(StreamBuffer* buffer, int rule, std::uint32_t mask, std::uint32_t id, int target)
{
    const std::lock_guard guard(buffer->lock);
    if (buffer->itemsToRead() || rule < 1 || std::size_t(rule) > buffer->rules.size() || target == 0 ||
        target < kStreamNoRule || target > int(buffer->streams.size()))
        return false;
    buffer->rules[rule - 1] = {mask, id, target};
    return true;
}

void STRM_setreadsizes(StreamBuffer*, int, int) {}

StreamItem STRM_openfile(StreamBuffer* buffer, std::string_view name, std::uint64_t offset,
                         std::uint32_t endTag)
{
    if (name.empty() || name.size() > kLongestName)
    {
        PRINT_message("STRM_openfile - a name of %zu characters is refused\n", name.size());
        return 0;
    }
    // The name is only noted here. A file that cannot be opened still gets a number, and the
    // message comes from its turn.
    return buffer->queue({.name = std::string(name), .position = offset, .endTag = endTag});
}

StreamItem STRM_openindexed(StreamBuffer* buffer, std::span<const std::byte> chunks, std::uint32_t endTag)
{
    return buffer->queue({.memory = chunks, .end = chunks.size(), .endTag = endTag});
}

std::span<std::byte> STRM_nextblock(ReadStream* stream)
{
    if (!stream)
        return {};
    StreamBuffer& buffer = *stream->buffer;
    const std::lock_guard guard(buffer.lock);
    Block* const block = stream->first;
    if (!block)
        return {};
    stream->first = block->next;
    stream->pending -= block->size;
    buffer.pending -= block->size;
    block->state = Block::State::taken;
    // Room comes back only with STRM_releaseblock, but fewer bytes wait now, which may bring them
    // within the level.
    if (buffer.full)
        buffer.startReading();
    return {block->chunk(), block->size};
}

void STRM_releaseblock(ReadStream* stream, void* chunk)
{
    if (!stream || !chunk)
        return;
    StreamBuffer& buffer = *stream->buffer;
    const std::lock_guard guard(buffer.lock);
    // The stream only leads to the buffer, so any stream of the same buffer will do. A chunk given
    // back twice in a row is found free and refused.
    Block* const block = buffer.ring.taken(chunk);
    if (!block)
    {
        PRINT_message("STRM_releaseblock - %p is not a chunk that was handed out\n", chunk);
        return;
    }
    buffer.ring.release(block);
    if (buffer.full)
        buffer.startReading();
}

StreamState STRM_getstate(const StreamBuffer* buffer)
{
    if (!buffer)
        return StreamState::idle;
    const std::lock_guard guard(buffer->lock);
    // full is cleared when a turn is queued, so together with items to read it means that reading
    // rests.
    return !buffer->itemsToRead() ? StreamState::idle
           : buffer->full         ? StreamState::full
                                  : StreamState::reading;
}

bool STRM_isidle(const ReadStream* stream)
{
    if (!stream)
        return true;
    const std::lock_guard guard(stream->buffer->lock);
    return !stream->buffer->itemsToRead() && !stream->first;
}

std::size_t STRM_getpending(const ReadStream* stream)
{
    if (!stream)
        return 0;
    const std::lock_guard guard(stream->buffer->lock);
    return stream->pending;
}

std::size_t STRM_getbuffered(const StreamBuffer* buffer)
{
    // Needs no lock, as the ring's size is fixed once it is built.
    return buffer ? buffer->ring.size() : 0;
}

bool STRM_setlevel(StreamBuffer* buffer, std::size_t bytes)
{
    if (!buffer)
        return false;
    const std::lock_guard guard(buffer->lock);
    buffer->level = bytes;
    // More bytes waiting than the new level allows count as full, even if no chunk lacked room:
    // with 5000 waiting and a level of 3000, reading rests until 2000 have been handed out.
    buffer->full |= buffer->pending > bytes;
    buffer->startReading();
    return true;
}
