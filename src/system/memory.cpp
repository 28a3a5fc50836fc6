#include "system/memory.h"

#include "platform/region.h"
#include "system/arena.h"
#include "system/memory_tags.h"
#include "system/print.h"
#include "system/ref.h"

static constexpr std::uint64_t kRegionSize = std::uint64_t(1) << 32;
// Unused bytes before the first block, so that no reference is 0.
static constexpr std::uint64_t kGuard = 64 * 1024;
#ifdef __SANITIZE_ADDRESS__
static constexpr std::uint64_t kMainSize = 64 << 20; // smaller, because the sanitizers process all of it
#else
static constexpr std::uint64_t kMainSize = 512 << 20;
#endif

std::byte* MEM_region = nullptr;

// Static objects allocate before main() and free after it. So these variables are initialised at compile time
// and never destroyed.
static constinit std::array<MemArena, kMemArena + 1> s_arenas;
static constinit std::atomic<bool> s_started = false;
static constinit std::atomic<std::uint32_t> s_defaultFlags = 0;
static constinit std::atomic<MemOutOfMemory> s_outOfMemory = nullptr;

// If the working folder contains a file "DO_MEM", every allocation and free is written to "MEMORY_LOG.csv".
static std::FILE* s_log = nullptr;

static void openLog()
{
    if (std::FILE* wish = std::fopen("DO_MEM", "r"))
    {
        std::fclose(wish);
        s_log = std::fopen("MEMORY_LOG.csv", "w");
    }
    if (s_log)
    {
        // Line-buffered, so that the log is complete after a crash.
        std::setvbuf(s_log, nullptr, _IOLBF, BUFSIZ);
        std::fputs("operation,offset,size,arena,flags,tag\n", s_log);
    }
}

static void start()
{
    static constinit std::mutex lock;
    std::unique_lock guard(lock);
    if (s_started)
        return;
    MEM_region = PLATFORM_reserve(kRegionSize, kGuard);
    if (!MEM_region)
    {
        guard.unlock();
        ERROR_report("MEM_alloc - the system refuses 4 GB of address space\n");
    }
    openLog();
    s_arenas[0].open(0, MEMTAG_number("main"), kGuard, kMainSize, kRegionSize, {});
    s_started.store(true, std::memory_order_release);
}

static MemArena& arena(std::uint32_t flags)
{
    if (!s_started.load(std::memory_order_acquire))
        start();
    return s_arenas[flags & kMemArena];
}

std::uint32_t MEM_setdefaultflags(std::uint32_t flags)
{
    return s_defaultFlags.exchange(flags);
}

void MEM_setoutofmemory(MemOutOfMemory callback)
{
    s_outOfMemory = callback;
}

// A function of its own that is never inlined, so that the code of successful allocations stays short and
// fast.
__attribute__((noinline)) static void* reportNoRoom(std::string_view tag, std::size_t size,
                                                    std::uint32_t flags)
{
    PRINT_message("MEM_alloc - no room for %zu bytes of \"%.*s\" in arena %u\n", size, int(tag.size()),
                  tag.data(), flags & kMemArena);
    if (const MemOutOfMemory callback = s_outOfMemory)
        callback(tag, size, flags);
    return nullptr;
}

void* MEM_alloc(std::string_view tag, std::size_t size, std::uint32_t flags)
{
    return MEM_allocaligned(tag, size, 0, 0, flags);
}

void* MEM_allocaligned(std::string_view tag, std::size_t size, std::size_t alignment, std::size_t offset,
                       std::uint32_t flags)
{
    if ((alignment & (alignment - 1)) != 0 || offset % 16 != 0)
        ERROR_report("MEM_allocaligned - %.*s: no alignment of %zu at %zu\n", int(tag.size()), tag.data(),
                     alignment, offset);
    if (flags == 0)
        flags = s_defaultFlags.load(std::memory_order_relaxed);

    MemArena& from = arena(flags);
    std::uint32_t block = 0;
    if (size < kRegionSize && alignment < kRegionSize)
        block = from.take({size, alignment, offset % kRegionSize, flags, MEMTAG_number(tag)});
    if (!block)
        return reportNoRoom(tag, size, flags);
    if (s_log)
        std::fprintf(s_log, "alloc,%u,%zu,%u,0x%X,\"%.*s\"\n", block, size, flags & kMemArena, flags,
                     int(tag.size()), tag.data());
    return MEM_region + block;
}

void* MEM_allocscoped(std::string_view scope, std::string_view name, std::size_t size, std::uint32_t flags,
                      std::size_t alignment, std::size_t offset)
{
    if (scope.empty())
        return MEM_allocaligned(name, size, alignment, offset, flags);
    return MEM_allocaligned(std::string(scope).append("::").append(name), size, alignment, offset, flags);
}

static void report(const char* function, const MemArena& in, const MemFault& fault)
{
    std::string owner;
    if (fault.tag)
        owner.append(" (").append(MEMTAG_text(fault.tag)).append(", arena ").append(MEMTAG_text(in.name())) +=
            ")";
    PRINT_message("%s - %p%s %s\n", function, static_cast<void*>(MEM_region + fault.block), owner.c_str(),
                  fault.what);
}

// Returns the block's offset, or 0, with a message, if the pointer can't belong to a block.
static std::uint32_t blockAt(const char* function, const void* pointer)
{
    const auto offset = std::uint64_t(static_cast<const std::byte*>(pointer) - MEM_region);
    if (MEM_contains(pointer) && offset > kGuard && offset % 16 == 0)
        return std::uint32_t(offset);
    PRINT_message("%s - %p is no allocated block\n", function, pointer);
    return 0;
}

void MEM_free(void* pointer)
{
    const std::uint32_t block = pointer ? blockAt("MEM_free", pointer) : 0;
    if (!block)
        return;
    if (s_log)
        std::fprintf(s_log, "free,%u,%zu,,,\n", block, MemArena::sizeOf(block));
    MemArena& owner = s_arenas[MemArena::numberOf(block)];
    if (const std::optional<MemFault> fault = owner.give(block))
        report("MEM_free", owner, *fault);
}

std::size_t MEM_getsize(const void* pointer)
{
    const std::uint32_t block = pointer ? blockAt("MEM_getsize", pointer) : 0;
    return block ? MemArena::sizeOf(block) : 0;
}

std::uint32_t MEM_offsetof(const void* address)
{
    if (!MEM_contains(address))
        ERROR_report("MEM_offsetof - %p is not in the memory region\n", address);
    return std::uint32_t(static_cast<const std::byte*>(address) - MEM_region);
}

bool MEM_createarena(int number, std::string_view name, void* base, std::size_t size, MemArenaOptions options)
{
    const char* wrong = nullptr;
    const auto begin = std::uint64_t(static_cast<std::byte*>(base) - MEM_region);
    if (number < 1 || number > int(kMemArena))
        wrong = "the number is not 1 to 63";
    else if (!MEM_contains(base, size) || begin < kGuard)
        wrong = "the range is not in the memory region";
    else if (!std::has_single_bit(options.alignment) || !std::has_single_bit(options.secondAlignment))
        wrong = "an alignment is no power of two";
    else if (!s_arenas[number].open(number, MEMTAG_number(name), begin, begin + size, begin + size, options))
        wrong = "the number is taken or the range too small";
    if (wrong)
        PRINT_message("MEM_createarena - %d \"%.*s\": %s\n", number, int(name.size()), name.data(), wrong);
    return !wrong;
}

void MEM_destroyarena(int number)
{
    if (number > 0 && number <= int(kMemArena))
        s_arenas[number].close();
}

int MEM_findfreearena()
{
    for (int number = 2; number <= int(kMemArena); number++)
        if (!s_arenas[number].isOpen())
            return number;
    return -1;
}

std::size_t MEM_largestfree(std::uint32_t flags)
{
    return arena(flags).largestFree();
}

std::size_t MEM_totalfree(std::uint32_t flags)
{
    return arena(flags).totalFree();
}

bool MEM_checkall()
{
    for (MemArena& each : s_arenas)
        if (const std::optional<MemFault> fault = each.check())
        {
            report("MEM_checkall", each, *fault);
            return false;
        }
    return true;
}

std::vector<MemUse> MEM_uses()
{
    std::vector<MemArena::Use> blocks;
    for (MemArena& each : s_arenas)
        each.addUses(blocks);

    std::map<std::uint32_t, MemUse> byTag;
    for (const MemArena::Use& block : blocks)
    {
        MemUse& use = byTag[block.tag];
        use.blocks++;
        use.bytes += block.size;
    }
    std::vector<MemUse> uses;
    for (auto& [tag, use] : byTag)
        uses.push_back({std::string(MEMTAG_text(tag)), use.blocks, use.bytes});
    std::sort(uses.begin(), uses.end(),
              [](const MemUse& a, const MemUse& b)
              { return std::tie(b.bytes, a.tag) < std::tie(a.bytes, b.tag); });
    return uses;
}

std::size_t MEM_reportleaks()
{
    std::size_t blocks = 0;
    for (const MemUse& use : MEM_uses())
    {
        PRINT_message("MEM_reportleaks - %10zu bytes in %5zu blocks of \"%s\"\n", use.bytes, use.blocks,
                      use.tag.c_str());
        blocks += use.blocks;
    }
    return blocks;
}

void MEM_clear(void* destination, std::size_t bytes)
{
    std::memset(destination, 0, bytes);
}

void MEM_fillbytes(void* destination, std::uint8_t value, std::size_t bytes)
{
    std::memset(destination, value, bytes);
}

void MEM_fill(void* destination, std::uint32_t value, std::size_t bytes)
{
    auto* at = static_cast<std::byte*>(destination);
    const auto put = [&](std::size_t size)
    {
        if (size > bytes)
            return;
        std::memcpy(at, &value, size);
        at += size;
        bytes -= size;
    };
    const auto isOdd = [&](std::size_t step) { return (reinterpret_cast<std::uintptr_t>(at) & step) != 0; };
    if (isOdd(1))
        put(1);
    if (isOdd(2))
        put(2);
    std::fill_n(reinterpret_cast<std::uint32_t*>(at), bytes / 4, value);
    at += bytes / 4 * 4;
    bytes %= 4;
    put(2);
    put(1);
}

void MEM_copy(void* destination, const void* source, std::size_t bytes)
{
    std::memcpy(destination, source, bytes);
}

void MEM_move(void* destination, const void* source, std::size_t bytes)
{
    std::memmove(destination, source, bytes);
}

void System::copyBytesBackward(const std::byte* first, const std::byte* last, std::byte* destinationEnd)
{
    std::copy_backward(first, last, destinationEnd);
}
