#include "audio/commentary/speech.h"

#include "audio/files.h"
#include "audio/match_kind.h"
#include "audio/stream.h"
#include "file/main_index.h"
#include "file/paths.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "snd/stream/stream.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/settings.h"

#include <set>
#include <sstream>

namespace
{

// Speech events that need special treatment in this file.
enum SpokenEvent
{
    kMoveEvent = 1,
    kRefereeEvent = 2,
    kMissEvent = 10,
    kSaveEvent = 21,
    kNameEvent = 83,
    kIntroductionEvent = 94
};

struct Speech
{
    bool isOn = false;
    bool hasBanks = false;
    std::uint32_t seed = 0;
    std::uint32_t steps = 0; // number of steps in this match, by which waiting lines age
    AudioStream stream;
    int level = 0;           // 0..127
    bool isSpeaking = false; // whether the end of a line still has to be reported
    bool isPaused = false;
    std::string dataFile;                // the recordings
    std::map<int, std::uint32_t> dataOf; // by phrase record: the offset of its recordings
    std::uint32_t silence = 0;           // the pause between fragments
    std::uint8_t firstId = 0, secondId = 0;
    void (*nameListener)() = nullptr;
    std::function<void(const SpeechReport&)> observer;
    int spoken = 0; // number of the line that was last handed to the stream
};

} // namespace

static Speech s_speech;
static constexpr int kChannel = 0;

static void report(int line, SpeechFate fate, const SpchSample* fragment = nullptr)
{
    if (s_speech.observer)
        s_speech.observer({line, fate, fragment});
}

static void settled(const SpchRequest& request, SpchFate fate)
{
    report(request.number, fate == SpchFate::spoken    ? SpeechFate::heard
                           : fate == SpchFate::expired ? SpeechFate::tooLate
                           : fate == SpchFate::unfit   ? SpeechFate::noRecording
                                                       : SpeechFate::dropped);
}

static void queueSilence()
{
    AUDIO_queueStreamFile(s_speech.stream, s_speech.dataFile, s_speech.silence);
}

static void playFragment(const SpchSample& sample)
{
    const auto data = s_speech.dataOf.find(sample.phrase);
    if (data == s_speech.dataOf.end())
        return;
    const int event = int(sample.phraseId & 0xFFFF);
    if (event == kNameEvent && sample.isFirst)
    {
        queueSilence();
        if (s_speech.nameListener)
            s_speech.nameListener();
    }
    AUDIO_queueStreamFile(s_speech.stream, s_speech.dataFile, data->second + sample.offset);
    if (event != kIntroductionEvent)
        queueSilence();
    s_speech.spoken = sample.request;
    report(sample.request, SpeechFate::fragment, &sample);
    s_speech.isSpeaking = true;
    if (AUDIO_streamStatus(s_speech.stream) > 0)
        EVENT_post(GameEvent::speechStarted);
}

void SPEECH_init()
{
    s_speech = {.nameListener = s_speech.nameListener}; // who stays registered
    if (!VAR_getint("SPEECH"))
        return;
    // The recordings' data rate: the number of bytes for a tenth of a second.
    constexpr int kBytesPer100ms = 640;
    SPCH_init({.play = playFragment, .clock = [] { return s_speech.steps; }, .settled = settled}, 0,
              kBytesPer100ms);
    s_speech.isOn = true;
}

void SPEECH_shutdown()
{
    SPEECH_freeBanks();
    if (std::exchange(s_speech.isOn, false))
        SPCH_shutdown();
}

// Returns the languages to try, beginning with the selected one.
static std::vector<std::string> languages()
{
    std::vector<std::string> codes;
    std::istringstream wanted(VAR_format("OPTIONS/TEXT_LANGUAGE") + "," + VAR_format("AVAILABLE_LANGS") +
                              ",eng");
    for (std::string code; std::getline(wanted, code, ',');)
        if (!code.empty() && std::ranges::find(codes, code) == codes.end())
            codes.push_back(code);
    return codes;
}

static bool loadEvents(const std::string& language)
{
    const std::string name = "pbp_" + language + ".evt";
    const LoadedFile file = AUDIO_openlocalefile(name);
    if (!file)
        return false;
    const std::span<const std::byte> bytes(static_cast<const std::byte*>(file.data), file.size);
    const bool isGood = SPCH_addBank(bytes, kChannel, name);
    if (isGood)
    {
        s_speech.firstId = std::uint8_t(bytes[8]);
        s_speech.secondId = std::uint8_t(bytes[9]);
    }
    MEM_free(file.data);
    return isGood;
}

static bool isNameOfPlayer(std::string_view name)
{
    constexpr std::size_t kEnding = 4, kFewestDigits = 5, kMostDigits = 6; // ".hdr"
    return name.size() >= kFewestDigits + kEnding && name.size() <= kMostDigits + kEnding &&
           std::ranges::all_of(name.substr(0, name.size() - kEnding),
                               [](char c) { return c >= '0' && c <= '9'; });
}

// Registers a phrase record: `header` is its description in the header archive, `data` the member of the data
// archive with its recordings.
static bool addPhrase(std::span<const std::byte> headers, const ArchiveMember& header,
                      const ArchiveMember& data)
{
    const int handle = SPCH_addPhrase(headers.subspan(header.offset, header.size));
    if (handle < 0)
    {
        PRINT_message("SPEECH_loadBanks - the record %s is damaged\n", std::string(header.name).c_str());
        return false;
    }
    s_speech.dataOf[handle] = data.offset;
    if (FILE_comparenames(data.name, "silence.dat") == 0)
        s_speech.silence = data.offset;
    return true;
}

static bool addPhrases(std::span<const std::byte> headers, const Archive& headerList, const Archive& dataList)
{
    for (std::uint32_t i = 0; i < headerList.count() && !isNameOfPlayer(headerList.member(i).name); ++i)
        if (i >= dataList.count() || !addPhrase(headers, headerList.member(i), dataList.member(i)))
            return false;
    std::set<int> done;
    for (const int side : {0, 1})
        for (const TeamSheetPlayer& player : TEAMSHEET_get(side).players)
        {
            if (player.playerId < 0 || !done.insert(player.playerId).second)
                continue;
            char name[16];
            std::snprintf(name, sizeof name, "%05d", player.playerId);
            const auto header = headerList.find(name + std::string(".hdr"));
            const auto data = dataList.find(name + std::string(".dat"));
            if (header && data && !addPhrase(headers, headerList.member(*header), dataList.member(*data)))
                return false;
        }
    return true;
}

static bool loadRecordings(const std::string& language)
{
    const std::string name = "hdr_" + language + ".big";
    s_speech.dataFile = "data/locale/dat_" + language + ".big";
    const LoadedFile file = AUDIO_openlocalefile(name);
    if (!file)
        return false;
    const std::span<const std::byte> headers(static_cast<const std::byte*>(file.data), file.size);
    const std::optional<Archive> headerList = Archive::open(headers, name);
    const std::shared_ptr<const StoredArchive> data = StoredArchive::open(s_speech.dataFile);
    const bool isGood = headerList && data && addPhrases(headers, *headerList, data->directory());
    MEM_free(file.data);
    return isGood;
}

void SPEECH_loadBanks()
{
    if (!s_speech.isOn)
        return;
    SPEECH_freeBanks();
    constexpr int kBlocks = 64, kPieces = 300;
    constexpr std::size_t kBuffer = 204'800;
    if (!AUDIO_openStream(s_speech.stream, "PBP Stream", kBlocks, kBuffer, kPieces))
        return;
    const std::vector<std::string> codes = languages();
    const auto language = std::ranges::find_if(codes, loadEvents);
    s_speech.hasBanks = language != codes.end() && loadRecordings(*language);
    if (!s_speech.hasBanks)
    {
        PRINT_message("SPEECH_loadBanks - the match is played without a commentator\n");
        SPEECH_freeBanks();
    }
}

void SPEECH_freeBanks()
{
    if (!s_speech.isOn)
        return;
    s_speech.hasBanks = false;
    s_speech.isPaused = false; // the match may have been left while the window lacked the focus
    for (const auto& [phrase, offset] : std::exchange(s_speech.dataOf, {}))
        SPCH_removePhrase(phrase);
    SPCH_removeBank(kChannel);
    AUDIO_closeStream(s_speech.stream);
}

static void stopStream()
{
    if (s_speech.isSpeaking && !AUDIO_streamIdle(s_speech.stream))
        report(s_speech.spoken, SpeechFate::cut);
    SND_stopStream(s_speech.stream.handle);
}

void SPEECH_reset(std::uint32_t seed)
{
    if (!s_speech.hasBanks)
        return;
    constexpr std::uint32_t kStep = 337;
    s_speech.isSpeaking = false;
    s_speech.steps = 0;
    stopStream();
    SPCH_stopAll();
    s_speech.seed = seed + kStep;
    SPCH_setSeed(s_speech.seed);
}

// Returns whether a line of this event interrupts the line that is being spoken.
static bool cutsIn(int event, std::uint32_t first, std::uint32_t second)
{
    // These events interrupt, unless the present line has nearly ended. Events outside the range below always
    // do.
    constexpr int kInterrupting[] = {2, 6, 10, 16, 21, 68, 69, 71, 84, 88, 96, 101, 111};
    constexpr int kFirstListed = 2, kLastListed = 111, kNearlyDone = 1100; // ms
    bool cuts = false;
    if (event >= kFirstListed && event <= kLastListed && std::ranges::count(kInterrupting, event))
    {
        if (AUDIO_streamNearlyDone(s_speech.stream, kNearlyDone))
            SPCH_stopOlder();
        else
            cuts = true;
    }
    // Exceptions for single lines: blocked shots interrupt. The penalty taker's run-up, a save whose line
    // continues, and a shot off the frame of the goal wait.
    constexpr std::uint32_t kMissesThatWait = 0x1F81E;
    switch (event)
    {
    case kMoveEvent:
        return cuts || (first == 1 && (second == 0x1000 || second == 0x2000));
    case kRefereeEvent:
        return cuts && !(first == 0x100 && second == 0x800000);
    case kSaveEvent:
        return cuts && !(first == 1 && second == 0x40);
    case kMissEvent:
        return cuts && !(std::has_single_bit(first) && first & kMissesThatWait);
    default:
        return cuts;
    }
}

int SPEECH_say(int event, std::span<const std::uint32_t> arguments)
{
    if (!s_speech.hasBanks || VAR_getint("OPTIONS/GAMEMODE") == 1 || AUDIO_isPracticeMode() ||
        AUDIO_isPracticeStadium())
        return 0;
    const auto argument = [&](std::size_t i) { return i < arguments.size() ? arguments[i] : 0; };
    if (cutsIn(event, argument(0), argument(1)))
    {
        stopStream();
        SPCH_stopOlder(); // keeps the lines of one step together
    }
    return SPCH_queuePhrase(SPCH_makePhraseId(s_speech.firstId, s_speech.secondId, event), arguments);
}

void SPEECH_update()
{
    if (!s_speech.hasBanks)
        return;
    ++s_speech.steps;
    constexpr int kLead = 500; // time before a line's end at which the next one is read from the disk, in ms
    if (AUDIO_streamFinished(s_speech.stream, kLead))
        SPCH_service(kChannel);
    if (s_speech.isSpeaking && AUDIO_streamFinished(s_speech.stream, 0))
    {
        // The stream has ended and no other line has begun.
        s_speech.isSpeaking = false;
        EVENT_post(GameEvent::speechEnded);
    }
    if (!s_speech.isPaused)
        AUDIO_setStreamVolume(s_speech.stream, s_speech.level, 0);
    else if (s_speech.isSpeaking && AUDIO_streamStatus(s_speech.stream) == 0)
        SND_stopStream(s_speech.stream.handle);
}

bool SPEECH_isSpeaking()
{
    return s_speech.isSpeaking;
}

void SPEECH_setLevel(int level)
{
    s_speech.level = std::min(VAR_getint("SPEECH_VOLUME") * level / 100, 127);
}

void SPEECH_pause()
{
    if (!s_speech.hasBanks)
        return;
    constexpr int kFade = 2000; // ms
    AUDIO_setStreamVolume(s_speech.stream, 0, kFade);
    SPCH_stopAll();
    EVENT_post(GameEvent::speechEnded);
    s_speech.isPaused = true;
}

void SPEECH_restoreVolume()
{
    if (!s_speech.hasBanks)
        return;
    if (!(match().state.flags & kMatchRefereeBusy))
        stopStream();
    SPCH_stopAll();
    AUDIO_setStreamVolume(s_speech.stream, s_speech.level, 0);
    s_speech.isPaused = false;
}

bool SPEECH_isPaused()
{
    return s_speech.isPaused;
}

void SPEECH_setNameListener(void (*nameQueued)())
{
    s_speech.nameListener = nameQueued;
}

void SPEECH_setObserver(std::function<void(const SpeechReport&)> observer)
{
    s_speech.observer = std::move(observer);
}
