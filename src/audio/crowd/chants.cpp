#include "audio/crowd/chants.h"

#include "audio/files.h"
#include "audio/match_kind.h"
#include "audio/music/music.h"
#include "audio/random.h"
#include "match/core/competition.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/presentation_cues.h"
#include "match/line_up/sheet.h"
#include "snd/stream/stream.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/settings.h"

using Song = ChantCategory;

namespace
{

constexpr int kHome = 0, kAway = 1;
constexpr std::size_t kCategories = std::size_t(ChantCategory::count);
constexpr std::size_t kMostInCategory = 40;
constexpr int kNearlyDone = 500; // ms

using Chants = std::vector<const ChantRecord*>;

struct PlayersMoment
{
    int playerId = 0, side = kHome;
};

// The state of the chants in this match; cleared at its start.
struct SingingState
{
    bool isFading = false, isPaused = false;
    std::uint32_t stepsSinceChant = 0, stepsSinceAway = 0; // numbers of steps in open play
    bool homeDrownedAway = true;
    bool sangOncePerMatch = false, sangLateLead = false;
    std::optional<PlayersMoment> moment;
    std::optional<int> nextAnthem; // the side whose anthem begins when the other one has faded out
    std::array<int, 2> sung{};
    std::array<const ChantRecord*, 2> latest{}; // each side's last chant, not counting anthems
};

struct Crowd
{
    bool enabled = false;
    std::vector<ChantRecord> records;
    std::array<std::array<Chants, kCategories>, 2> chants;
    AudioStream homeStream;
    int level = 0, anthemLevel = 0;
    bool anthemPlays = false;
    bool isSpokenOver = false; // whether the commentator is speaking
    SingingState singing;
};

} // namespace

static Crowd s_crowd;

void CHANTS_init()
{
    s_crowd = {};
    if (!VAR_getint("CHANTS"))
        return;
    const LoadedFile file = AUDIO_openaudiofile("chants/chants.bin");
    if (!file)
        return;
    s_crowd.records.resize(file.size / sizeof(ChantRecord));
    std::memcpy(s_crowd.records.data(), file.data, s_crowd.records.size() * sizeof(ChantRecord));
    MEM_free(file.data);
    const auto isGood = [](const ChantRecord& record)
    { return record.category >= 0 && record.category < std::int16_t(ChantCategory::count); };
    if (!std::ranges::all_of(s_crowd.records, isGood))
    {
        PRINT_message("CHANTS_init - chants.bin is damaged: nobody sings\n");
        s_crowd.records.clear();
    }
    s_crowd.enabled = !s_crowd.records.empty();
}

static Chants& chantsOf(int side, ChantCategory category)
{
    return s_crowd.chants[side][std::size_t(category)];
}

static void addChant(int side, const ChantRecord& record)
{
    if (Chants& chants = chantsOf(side, ChantCategory(record.category)); chants.size() < kMostInCategory)
        chants.push_back(&record);
}

static auto firstOfPlayers()
{
    return std::ranges::find(s_crowd.records, ChantRecord::ofPlayer, &ChantRecord::kind);
}

// In some categories, a team's own songs replace those of its language group.
static void addTeamChants(const std::array<AudioSide, 2>& sides)
{
    std::array<std::array<bool, kCategories>, 2> hasOwn{};
    for (const ChantRecord& record : std::span(s_crowd.records.begin(), firstOfPlayers()))
        for (const int side : {kHome, kAway})
        {
            const AudioSide& team = sides[side];
            bool& own = hasOwn[side][std::size_t(record.category)];
            const auto category = ChantCategory(record.category);
            const bool isOwn = record.kind == ChantRecord::ofTeam && record.owner == team.teamId;
            const bool isGroups = record.kind == ChantRecord::ofGroup && record.owner == team.languageGroup &&
                                  !(own && (category == Song::leading || category == Song::answerToGoal));
            own |= isOwn;
            if (isOwn || isGroups)
                addChant(side, record);
        }
}

// In the final of the championship, the two anthems are found by these owners.
static void addFinalAnthems()
{
    if (CompetitionMode(VAR_getint("QUOR_GAME_MODE")) != CompetitionMode::quor ||
        MatchType(VAR_getint("QUOR_MATCH_TYPE")) != MatchType::final)
        return;
    for (const ChantRecord& record : s_crowd.records)
        for (const int side : {kHome, kAway})
            if (Chants& anthems = chantsOf(side, Song::anthem); record.owner == -1 - side && !anthems.empty())
                anthems.back() = &record;
}

static void addPlayerChants()
{
    for (const ChantRecord& record : std::span(firstOfPlayers(), s_crowd.records.end()))
        for (const int side : {kHome, kAway})
            if (std::ranges::any_of(TEAMSHEET_get(side).listed(), [&](const TeamSheetPlayer& player)
                                    { return player.playerId == record.owner; }))
                if (Chants& chants = chantsOf(side, Song::ofPlayer); chants.size() < kMostInCategory)
                    chants.push_back(&record);
}

static bool isPractice()
{
    return AUDIO_isPracticeMode() || AUDIO_isPracticeStadium();
}

static bool isSilent()
{
    return !s_crowd.enabled || MUSIC_ownsSharedStream() || isPractice();
}

static AudioStream& streamOf(int side)
{
    return side == kHome ? s_crowd.homeStream : MUSIC_sharedStream();
}

static bool canSing(int side)
{
    return side == kHome || !MUSIC_ownsSharedStream();
}

static void setVolume(int side, int level, int milliseconds)
{
    // In per cent; the rest of the crowd is reduced by the same amount (crowdloops.txt).
    constexpr int kSpokenOver = 32;
    const char* const percent = side == kHome ? "CHANTS_HOME_VOLUME" : "CHANTS_AWAY_VOLUME";
    const int volume = VAR_getint(percent) * level / 100;
    AUDIO_setStreamVolume(streamOf(side), s_crowd.isSpokenOver ? volume * kSpokenOver / 100 : volume,
                          milliseconds);
}

static void setVolumes(int level, int milliseconds)
{
    for (const int side : {kHome, kAway})
        if (canSing(side))
            setVolume(side, level, milliseconds);
}

static void stopStreams()
{
    for (const int side : {kHome, kAway})
        if (canSing(side))
            SND_stopStream(streamOf(side).handle);
    s_crowd.singing.isFading = false;
}

static void fadeOut()
{
    setVolumes(0, VAR_getint("CHANT_STREAM_FADE_OUT"));
    s_crowd.singing.isFading = true;
    s_crowd.singing.nextAnthem.reset();
}

// Reduces the chants' volume while the commentator speaks, as for the rest of the crowd.
static void setSpokenOver(bool isSpokenOver)
{
    constexpr int kSink = 250, kRise = 900; // fading times in ms
    s_crowd.isSpokenOver = isSpokenOver;
    if (!s_crowd.singing.isFading)
        setVolumes(s_crowd.anthemPlays ? s_crowd.anthemLevel : s_crowd.level, isSpokenOver ? kSink : kRise);
}

static bool areDone(int milliseconds)
{
    return AUDIO_streamFinished(streamOf(kHome), milliseconds) &&
           AUDIO_streamFinished(streamOf(kAway), milliseconds);
}

static void sing(int side, const ChantRecord& record)
{
    const std::string name(record.file, strnlen(record.file, sizeof record.file));
    const bool isAnthem = record.category == std::int16_t(Song::anthem);
    const int level = isAnthem ? s_crowd.anthemLevel : s_crowd.level;
    setVolume(side, level, 0);
    AUDIO_queueStreamFile(streamOf(side), "data/audio/chants/" + name + ".asf");
    SingingState& singing = s_crowd.singing;
    singing.stepsSinceChant = 0;
    if (side == kAway)
    {
        singing.stepsSinceAway = 0;
        singing.homeDrownedAway = false;
    }
    singing.sangOncePerMatch |= record.category == std::int16_t(Song::oncePerMatch);
    ++singing.sung[side];
    if (!isAnthem) // two teams may have the same one
        singing.latest[side] = &record;
}

enum class When
{
    ifQuiet, // only if neither side is singing
    always
};

// Returns a random chant of the category, or null if it has none that differs from the last ones of both
// sides.
static const ChantRecord* drawChant(int side, ChantCategory category)
{
    const auto isLatest = [](const ChantRecord* chant)
    { return std::ranges::find(s_crowd.singing.latest, chant) != s_crowd.singing.latest.end(); };
    const Chants& chants = chantsOf(side, category);
    const auto count = int(chants.size() - std::ranges::count_if(chants, isLatest));
    if (count == 0)
        return nullptr;
    auto others = chants | std::views::filter(std::not_fn(isLatest));
    return *std::ranges::next(others.begin(), AUDIO_randomBelow(count));
}

// Starts a chant from the first of these categories that has one to offer. Returns false if it starts none.
static bool start(int side, std::initializer_list<ChantCategory> categories, When when)
{
    if (MUSIC_ownsSharedStream() || (when == When::ifQuiet && !areDone(kNearlyDone)))
        return false;
    for (const ChantCategory category : categories)
        if (const ChantRecord* const chant = drawChant(side, category))
        {
            sing(side, *chant);
            return true;
        }
    return false;
}

static int leadOf(int side)
{
    const auto& teams = match().statistics.teams;
    return teams[side].goals - teams[1 - side].goals;
}

// Starts the anthem after everything that is still being sung, such as the other side's anthem, has faded
// out.
static void singAnthem(int side)
{
    s_crowd.anthemPlays = true;
    if (areDone(0))
    {
        start(side, {Song::anthem}, When::always);
        return;
    }
    fadeOut();
    s_crowd.singing.nextAnthem = side;
}

static void onAnthemCue(int code)
{
    if (code < kHomeAnthemCue || code > kLastCue)
        return;
    if (code % 2 == 1)
        return fadeOut();
    if (code != kOneAnthemCue)
        return singAnthem(code == kHomeAnthemCue ? kHome : kAway);
    const int side = AUDIO_randomBelow(2);
    singAnthem(chantsOf(side, Song::anthem).empty() ? 1 - side : side);
}

// At the kick-off after a goal, the home fans celebrate their side's first goals, and the away fans answer.
static void onKickOff(const CueEvent& kickOff)
{
    const int goals = match().statistics.teams[kHome].goals;
    if (kickOff.code == kHome && match().statistics.teams[kAway].goals == 0 && goals >= 1 && goals <= 3)
        start(kHome, {ChantCategory(int(Song::firstGoal) + goals - 1)}, When::always);
    if (match().state.clock.frame > 0 && goals + match().statistics.teams[kAway].goals > 0)
        start(kAway, {Song::answerToGoal}, When::always);
}

static void onChantEvent(GameEvent event, const EventPayload& payload)
{
    if (event == GameEvent::speechStarted || event == GameEvent::speechEnded)
        return setSpokenOver(event == GameEvent::speechStarted);
    if (isSilent())
        return;
    switch (event)
    {
    case GameEvent::playStopped:
        start(EVENT_read<PlayEvent>(payload).team == 1 ? kAway : kHome, {Song::incident}, When::ifQuiet);
        break;
    case GameEvent::periodWhistle:
        fadeOut();
        break;
    case GameEvent::kickOffTaken:
        onKickOff(EVENT_read<CueEvent>(payload));
        break;
    case GameEvent::foulCalled:
        start(EVENT_read<CardEvent>(payload).team == 1 ? kAway : kHome,
              {Song::incident, Song::general, Song::general2}, When::ifQuiet);
        break;
    case GameEvent::goalDetails:
    {
        const auto goal = EVENT_read<GoalEvent>(payload);
        fadeOut();
        if (!goal.ownGoal)
            s_crowd.singing.moment = PlayersMoment{goal.scorerId, goal.byTeam0 ? kHome : kAway};
        break;
    }
    case GameEvent::presentationCue:
        onAnthemCue(EVENT_read<CueEvent>(payload).code);
        break;
    default:
        break;
    }
}

void CHANTS_enterMatch(const std::array<AudioSide, 2>& sides)
{
    if (!s_crowd.enabled)
        return;
    constexpr int kBlocks = 5, kPieces = 75;
    constexpr std::size_t kBuffer = 131'072;
    if (s_crowd.homeStream.handle < 0)
        AUDIO_openStream(s_crowd.homeStream, "Home Chants Stream", kBlocks, kBuffer, kPieces);
    s_crowd.chants = {};
    s_crowd.anthemPlays = s_crowd.isSpokenOver = false;
    if (isPractice())
        return;
    addTeamChants(sides);
    addFinalAnthems();
    addPlayerChants();
    CHANTS_reset();
    for (const GameEvent event : {GameEvent::playStopped, GameEvent::periodWhistle, GameEvent::kickOffTaken,
                                  GameEvent::foulCalled, GameEvent::goalDetails, GameEvent::presentationCue,
                                  GameEvent::speechStarted, GameEvent::speechEnded})
        if (!EVENT_register(event, onChantEvent))
            PRINT_message("CHANTS_enterMatch - event %d has too many listeners\n", int(event));
}

void CHANTS_reset()
{
    if (!s_crowd.enabled)
        return;
    stopStreams();
    s_crowd.singing = {};
}

void CHANTS_leaveMatch()
{
    if (!s_crowd.enabled)
        return;
    s_crowd.chants = {};
    stopStreams();
    AUDIO_closeStream(s_crowd.homeStream);
}

void CHANTS_pause()
{
    if (!s_crowd.enabled)
        return;
    fadeOut();
    s_crowd.singing.isPaused = true;
}

void CHANTS_resume()
{
    s_crowd.singing.isPaused = false;
}

bool CHANTS_isPaused()
{
    return s_crowd.singing.isPaused;
}

void CHANTS_setLevel(int level, int milliseconds)
{
    s_crowd.level = level;
    if (!s_crowd.anthemPlays && !s_crowd.singing.isFading)
        setVolumes(level, milliseconds);
}

void CHANTS_setAnthemLevel(int level)
{
    s_crowd.anthemLevel = level;
    if (s_crowd.anthemPlays)
        setVolumes(level, 0);
}

std::array<int, 2> CHANTS_countSung()
{
    return s_crowd.singing.sung;
}

// Lets the fans of both sides begin to sing when the anthems are over.
static void startCrowd()
{
    s_crowd.anthemPlays = false;
    start(kHome, {Song::leading, Song::general, Song::general2}, When::always);
    start(kAway, {Song::general, Song::general2}, When::always);
    for (int i = 0; i < 2; ++i)
        for (const int side : {kHome, kAway})
            start(side, {Song::general, Song::general2}, When::always);
}

static void singForPlayer(const PlayersMoment& moment)
{
    Chants own;
    std::ranges::copy_if(chantsOf(moment.side, Song::ofPlayer), std::back_inserter(own),
                         [&](const ChantRecord* record) { return record->owner == moment.playerId; });
    if (!own.empty())
        sing(moment.side, *own[AUDIO_randomBelow(int(own.size()))]);
    start(moment.side, {Song::playersMoment, Song::general, Song::general2}, When::always);
}

static ChantCategory chooseCategory(int side)
{
    const auto chance = [](const char* percent) { return AUDIO_happens(VAR_getint(percent)); };
    const MatchState& state = match().state;
    const int lead = leadOf(side);
    if (-lead >= std::max(VAR_getint("CHANTS_MOTIVATIONAL_SPREAD"), 1) && chance("CHANTS_MOTIV_PERCENTAGE"))
        return Song::motivating;
    const bool isLate =
        state.clock.period == kSecondHalf && state.clock.periodTime * 2 >= state.clock.periodLength;
    if (isLate && lead > 2 && chance("CHANTS_GLOAT_PERCENTAGE"))
        return Song::gloating;
    if (lead >= 0 && lead <= 2 && chance("CHANTS_TIED_OR_WINNING_PERCENTAGE"))
        return Song::winning;
    if (!s_crowd.singing.sangOncePerMatch && chance("CHANTS_ONCE_PER_MATCH_PERCENTAGE"))
        return Song::oncePerMatch;
    if (side == kAway && TEAMSHEET_get(kHome).leagueId == TEAMSHEET_get(kAway).leagueId &&
        chance("CHANTS_AWAY_CROWD_PERCENTAGE"))
        return Song::awayCrowd;
    return AUDIO_happens(50) ? Song::general : Song::general2;
}

static void singNext()
{
    constexpr int kLateMinutes = 85 * 60 + 1;
    SingingState& singing = s_crowd.singing;
    if (STATS_getMatchClock().seconds >= kLateMinutes && !singing.sangLateLead && leadOf(kHome) > 0)
    {
        singing.sangLateLead = true;
        if (AUDIO_happens(75))
            start(kHome, {Song::leading}, When::always);
        return;
    }
    const int side = AUDIO_happens(VAR_getint("CHANTS_HOME_PERCENTAGE")) ? kHome : kAway;
    start(side, {chooseCategory(side)}, When::ifQuiet);
}

void CHANTS_update()
{
    if (isSilent())
        return;
    SingingState& singing = s_crowd.singing;
    if (singing.isFading)
    {
        if (AUDIO_streamStatus(streamOf(kHome)) == 0 && AUDIO_streamStatus(streamOf(kAway)) == 0)
        {
            stopStreams();
            if (const auto side = std::exchange(singing.nextAnthem, std::nullopt))
                start(*side, {Song::anthem}, When::always);
        }
        return;
    }
    if (s_crowd.anthemPlays)
    {
        if (areDone(kNearlyDone))
            startCrowd();
        return;
    }
    if (singing.isPaused)
        return;
    if (const auto moment = std::exchange(singing.moment, std::nullopt))
        return singForPlayer(*moment);
    if (match().state.playState != PlayState::open)
        return;
    ++singing.stepsSinceChant;
    ++singing.stepsSinceAway;
    if (singing.stepsSinceChant > std::uint32_t(VAR_getint("CHANTS_TIME_BETWEEN_CHANTS")))
        singNext();
    constexpr std::uint32_t kAwayAlone = 301; // in steps
    if (singing.stepsSinceAway >= kAwayAlone && !std::exchange(singing.homeDrownedAway, true) &&
        AUDIO_happens(VAR_getint("CHANTS_HOME_DROWNS_AWAY_PERCENTAGE")))
        start(kHome, {Song::general}, When::always);
}
