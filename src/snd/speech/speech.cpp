/*
 * Keeps requests for spoken lines in one queue shared by the channels and hands the recordings of
 * the chosen line to the host's `play`. SPCH_queuePhrase finds the event in a bank and adds a row,
 * or speaks at once; SPCH_service takes the most important row of a channel and has
 * SpchLineBuilder turn it into fragments. A row that is spoken, dropped or found unfit reports its
 * fate through `settled`. The state lives in s_library, which exists from SPCH_init to
 * SPCH_shutdown; without it the other calls are refused or do nothing.
 */
#include "snd/speech/speech.h"

#include "snd/speech/line.h"
#include "system/print.h"

#include <algorithm>
#include <array>
#include <map>

namespace
{

struct Row
{
    SpchRequest request;
    // Points into the bank of the row's channel, so the row must be gone before that bank is.
    const SpchEvent* event = nullptr;
    int channel = 0;
    std::uint32_t start = 0;
};

struct Channel
{
    std::optional<SpchBank> bank;
    int mode = 0;
    // Also points into the bank. choose() prefers its follow-ups, and play() counts its
    // repetitions in `inARow`.
    const SpchEvent* last = nullptr;
    int inARow = 0;
};

struct Library
{
    SpchHost host;
    SpchRandom random{0};
    // `seed` is kept so that records added later are marked like those already there.
    std::uint32_t seed = 0, clockOffset = 0;
    int bytesPer100ms = 1;
    std::array<Channel, kSpchChannels> channels;
    SpchPhrases phrases;
    int nextHandle = 0, nextRequest = 1;
    std::vector<Row> rows; // in the order in which they were asked for
    bool isBusy = false;   // a hook may not queue or serve
};

} // namespace

static std::optional<Library> s_library;

// A second call replaces the whole library: banks, records and waiting rows go, and those rows are
// not settled.
void SPCH_init(SpchHost host, std::uint32_t seed, int bytesPer100ms)
{
    s_library.emplace();
    s_library->host = std::move(host);
    s_library->seed = seed;
    s_library->random = SpchRandom(seed);
    s_library->bytesPer100ms = std::max(bytesPer100ms, 1);
}

void SPCH_shutdown()
{
    s_library.reset();
}

int SPCH_addPhrase(std::span<const std::byte> record)
{
    if (!s_library)
        return -1;
    std::string fault;
    std::optional<SpchPhrase> phrase = SpchPhrase::read(record, fault);
    if (!phrase || s_library->phrases.find(phrase->id, phrase->subId))
        return -1;
    phrase->mark(s_library->seed);
    s_library->phrases.add(s_library->nextHandle, std::move(*phrase));
    // Handles count up and are not given again, so the handle of a removed record cannot reach a
    // later one.
    return s_library->nextHandle++;
}

void SPCH_removePhrase(int handle)
{
    if (s_library)
        s_library->phrases.remove(handle);
}

const SpchPhrase* SPCH_getPhrase(int handle)
{
    return s_library ? s_library->phrases.get(handle) : nullptr;
}

void SPCH_setSeed(std::uint32_t seed)
{
    if (!s_library)
        return;
    s_library->seed = seed;
    s_library->random = SpchRandom(seed);
    s_library->phrases.mark(seed);
}

bool SPCH_addBank(std::span<const std::byte> file, int channel, std::string_view source)
{
    if (!s_library || channel < 0 || channel >= kSpchChannels)
        return false;
    std::string fault;
    std::optional<SpchBank> bank = SpchBank::read(file, fault);
    // The target channel is searched too, so a bank must be removed before one with the same
    // identifier can take its place.
    const auto isSame = [&](const Channel& other)
    { return other.bank && other.bank->first == bank->first && other.bank->second == bank->second; };
    if (bank && std::ranges::any_of(s_library->channels, isSame))
        fault = "a bank with its identifier is there already";
    if (!fault.empty())
    {
        PRINT_message("SPCH_addBank - %s: %s\n", std::string(source).c_str(), fault.c_str());
        return false;
    }
    SPCH_removeBank(channel); // with the rows that refer to its events
    // Mode and last event start afresh with the bank, so a mode set earlier has to be set again.
    s_library->channels[std::size_t(channel)] = {.bank = std::move(bank)};
    return true;
}

static void settle(const Row& row, SpchFate fate)
{
    if (s_library->host.settled)
        s_library->host.settled(row.request, fate);
}

// Takes the rows for which the condition holds out of the queue.
template<class Condition>
static void dropRows(SpchFate fate, Condition condition)
{
    // The rows are settled after the erasure, so that a hook which queues a new request does not
    // change the vector while erase_if walks it.
    std::vector<Row> dropped;
    std::erase_if(s_library->rows,
                  [&](Row& row)
                  {
                      if (!condition(row))
                          return false;
                      dropped.push_back(row);
                      return true;
                  });
    for (const Row& row : dropped)
        settle(row, fate);
}

void SPCH_removeBank(int channel)
{
    if (!s_library || channel < 0 || channel >= kSpchChannels)
        return;
    // Must come before the channel is cleared, because the rows point to events in its bank.
    dropRows(SpchFate::stopped, [&](const Row& row) { return row.channel == channel; });
    s_library->channels[std::size_t(channel)] = {};
}

void SPCH_stopAll()
{
    if (!s_library)
        return;
    dropRows(SpchFate::stopped, [](const Row&) { return true; });
    // `inARow` can stay as it is: with `last` null the next line counts as a new event, and play()
    // sets the count to 1.
    for (Channel& channel : s_library->channels)
        channel.last = nullptr;
}

void SPCH_stopOlder()
{
    if (s_library)
        dropRows(SpchFate::stopped,
                 [now = s_library->host.clock()](const Row& row) { return row.start != now; });
}

void SPCH_setChannelMode(int channel, int mode)
{
    if (s_library && channel >= 0 && channel < kSpchChannels)
        s_library->channels[std::size_t(channel)].mode = mode;
}

void SPCH_setClockOffset(std::uint32_t units)
{
    if (s_library)
        s_library->clockOffset = units;
}

// A lifetime of 0 means no limit. The unsigned difference stays right when the clock wraps: from
// 0xFFFFFFF0 to 0x10 are 32 units, which a lifetime of 32 still allows.
static bool hasExpired(const Row& row, std::uint32_t now)
{
    return row.event->lifetime > 0 && now - row.start > std::uint32_t(row.event->lifetime);
}

// Frees a place for a line of this priority if all are taken.
static bool makeRoom(int channel, int priority, std::uint32_t now)
{
    if (s_library->rows.size() < std::size_t(kSpchRequests))
        return true;
    // An expired row of any channel goes first. Otherwise the oldest row of the same channel that
    // is not more important gives way; rows of other channels are not pushed out, so the request
    // may be refused.
    auto row = std::ranges::find_if(s_library->rows, [&](const Row& r) { return hasExpired(r, now); });
    const SpchFate fate = row != s_library->rows.end() ? SpchFate::expired : SpchFate::replaced;
    if (row == s_library->rows.end())
        row = std::ranges::find_if(s_library->rows, [&](const Row& r)
                                   { return r.channel == channel && r.event->priority <= priority; });
    if (row == s_library->rows.end())
        return false;
    // Copied because the erasure ends the row that the iterator points to, and settle() still
    // needs it.
    const Row dropped = *row;
    s_library->rows.erase(row);
    settle(dropped, fate);
    return true;
}

// Builds the row's line and plays it.
static bool play(Row& row)
{
    Library& library = *s_library;
    Channel& channel = library.channels[row.channel];
    const bool isRepeated = row.event == channel.last;
    // With a limit of 2, the first line sets the count to 1 and the second to 2; a third is
    // refused until another event has been spoken on the channel. A limit of 0 allows any number.
    if (isRepeated && row.event->mostInARow > 0 && channel.inARow >= row.event->mostInARow)
        return false;
    SpchLineBuilder builder{
        library.phrases, *channel.bank, library.random, library.bytesPer100ms,
        channel.mode == 1 && row.event->has(SpchEventFlag::limitLength) ? channel.bank->longestLine : 0};
    std::optional<SpchLine> line = builder.build(*row.event, row.request, library.host.resolve);
    // `replace` changes the request in place, so the samples and the final report carry the
    // changed one. The event stays that of the row, even if the hook alters the phrase id.
    for (int attempt = 0; !line && library.host.replace && library.host.replace(attempt, row.request);
         ++attempt)
        line = builder.build(*row.event, row.request, library.host.resolve);
    if (!line)
        return false;
    channel.inARow = isRepeated ? channel.inARow + 1 : 1;
    channel.last = row.event;
    bool isFirst = true;
    for (const SpchFragment& fragment : *line)
    {
        SpchPhrase& phrase = *library.phrases.get(fragment.handle);
        const SpchVariant& variant = phrase.variants[std::size_t(fragment.variant)];
        phrase.use(fragment.variant);
        // The recordings for successive argument values lie `phrase.size` bytes apart: with a
        // start of 100, a size of 1000 and set 2, the fragment begins at 2100.
        library.host.play({.phrase = fragment.handle,
                           .offset = variant.start + std::uint32_t(fragment.set) * phrase.size,
                           .size = variant.end - variant.start,
                           .phraseId = row.request.phraseId,
                           .channel = row.channel,
                           .id = phrase.id,
                           .subId = phrase.subId,
                           .recording = variant.recording,
                           .isFirst = isFirst,
                           .atOnce = isFirst && row.event->has(SpchEventFlag::atOnce),
                           .request = row.request.number});
        isFirst = false;
    }
    return true;
}

int SPCH_queuePhrase(std::uint32_t phraseId, std::span<const std::uint32_t> arguments)
{
    if (!s_library || s_library->isBusy)
        return 0;
    // The top two bytes name the bank and the low 16 bits the event: 0x02050013 is event 19 of
    // bank 2, 5.
    const auto channel = std::ranges::find_if(
        s_library->channels, [&](const Channel& c)
        { return c.bank && c.bank->first == phraseId >> 24 && c.bank->second == (phraseId >> 16 & 255); });
    if (channel == s_library->channels.end())
        return 0;
    const SpchEvent* event = channel->bank->find(int(phraseId & 0xFFFF));
    // The draw lies between 0 and 99, so a chance of 100 always passes.
    if (!event || s_library->random.below(100) > event->chance)
        return 0;
    const int key = int(channel - s_library->channels.begin());
    const std::uint32_t now = s_library->host.clock();
    if (!makeRoom(key, event->priority, now))
        return 0;
    const int number = s_library->nextRequest++;
    Row row{{number, phraseId, {arguments.begin(), arguments.end()}}, event, key, now};
    if (!event->has(SpchEventFlag::atOnce))
    {
        s_library->rows.push_back(std::move(row));
        return number;
    }
    // Hooks called while the line is built and played cannot queue or serve. The flag falls before
    // settle(), so `settled` may queue again here.
    s_library->isBusy = true;
    const bool played = play(row);
    s_library->isBusy = false;
    settle(row, played ? SpchFate::spoken : SpchFate::unfit);
    return played ? number : 0;
}

// The index of the request whose turn it is, or nothing. Among equally important ones it is the oldest.
static std::optional<std::size_t> choose(int key)
{
    const Channel& channel = s_library->channels[key];
    std::optional<std::size_t> best;
    const auto consider = [&](bool followUpsOnly)
    {
        for (std::size_t i = 0; i < s_library->rows.size(); ++i)
        {
            const Row& row = s_library->rows[i];
            // Such a row is passed over but stays in the queue, and can still be chosen if the
            // channel's mode changes before it expires.
            const bool isTooLow = channel.mode == 1 && row.event->has(SpchEventFlag::skipLow) &&
                                  row.event->priority < channel.bank->lowestPriority;
            if (row.channel != key || isTooLow ||
                (followUpsOnly && std::ranges::find(channel.last->followUps, row.event->number) ==
                                      channel.last->followUps.end()))
                continue;
            if (!best || row.event->priority > s_library->rows[*best].event->priority)
                best = i;
        }
    };
    // A waiting follow-up of the last line wins over more important rows: if event 9 names event
    // 7, then 7 with priority 1 is chosen before others with priority 5.
    if (channel.last && !channel.last->followUps.empty())
        consider(true);
    if (!best)
        consider(false);
    return best;
}

bool SPCH_service(int channel)
{
    if (!s_library || s_library->isBusy || channel < 0 || channel >= kSpchChannels)
        return false;
    const std::uint32_t now = s_library->host.clock() + s_library->clockOffset;
    dropRows(SpchFate::expired,
             [&](const Row& row) { return row.channel == channel && hasExpired(row, now); });
    s_library->isBusy = true;
    bool played = false;
    while (!played)
    {
        const std::optional<std::size_t> chosen = choose(channel);
        if (!chosen)
            break;
        // Taken out of the queue before any hook runs. A row that is refused or cannot be built is
        // therefore gone, and the loop ends when no row is left to choose.
        Row row = std::move(s_library->rows[*chosen]);
        s_library->rows.erase(s_library->rows.begin() + std::ptrdiff_t(*chosen));
        played = (!s_library->host.accept || s_library->host.accept(row.request.phraseId)) && play(row);
        settle(row, played ? SpchFate::spoken : SpchFate::unfit);
        // What was asked for before the spoken line is out of date: after request 5, requests 3
        // and 4 of the channel go, unless their events have the `keep` flag, and 6 stays.
        if (played)
            dropRows(SpchFate::replaced,
                     [&](const Row& older)
                     {
                         return older.channel == channel && older.request.number < row.request.number &&
                                !older.event->has(SpchEventFlag::keep);
                     });
    }
    s_library->isBusy = false;
    return played;
}
