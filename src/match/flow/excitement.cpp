#include "match/flow/excitement.h"

#include "file/loader.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/flow/tracker.h"
#include "shell/clock.h"
#include "system/print.h"
#include "system/settings.h"

#include <cstring>

static float envelopeValue(const ExcitementEnvelope& envelope)
{
    const int elapsed = envelope.length - envelope.remaining;
    float share = 1;
    if (elapsed < envelope.rise)
        share = float(elapsed) / float(envelope.rise);
    else if (envelope.remaining < envelope.fall)
        share = float(envelope.remaining) / float(envelope.fall);
    return envelope.weight * share + (envelope.additive ? 0 : 1 - share);
}

// An envelope that is started again goes on from its present height.
static void startEnvelope(ExcitementEnvelope& envelope)
{
    if (!std::exchange(envelope.active, true))
        envelope.remaining = envelope.length;
    else if (envelope.length - envelope.remaining > envelope.rise)
    {
        const bool falling = envelope.remaining < envelope.fall;
        envelope.remaining =
            envelope.length - (falling ? envelope.remaining * envelope.rise / envelope.fall : envelope.rise);
    }
}

static void MATCHTRACK_onExcitementEvent(GameEvent event, const EventPayload&)
{
    const auto envelopes = match().excitement.envelopes();
    const auto envelope = std::ranges::find(envelopes, int(event), &ExcitementEnvelope::event);
    if (envelope != envelopes.end())
        startEnvelope(*envelope);
}

void MATCHTRACK_readExcitement(std::span<const std::byte> file)
{
    CrowdExcitement& crowd = match().excitement;
    crowd.count = 0;
    for (std::size_t i = 0; i < file.size() / sizeof(ExcitementRecord); i++)
    {
        ExcitementRecord record;
        std::memcpy(&record, &file[i * sizeof record], sizeof record);
        if (crowd.count == kExcitementEnvelopes)
            return PRINT_message("MATCHTRACK_loadExcitement - %s has too many records\n", kExcitementFile);
        if (record.event >= kGameEvents)
        {
            PRINT_message("MATCHTRACK_loadExcitement - %s names the unknown event %d\n", kExcitementFile,
                          record.event);
            continue;
        }
        const int unit = record.inSeconds ? kFramesPerSecond : 1;
        crowd.table[crowd.count++] = {.event = record.event,
                                      .weight = float(record.weightPercent) * 0.01f,
                                      .length = record.length * unit,
                                      .rise = record.rise * unit,
                                      .fall = record.fall * unit,
                                      .additive = record.additive != 0};
        EVENT_register(GameEvent(record.event), MATCHTRACK_onExcitementEvent);
    }
}

void MATCHTRACK_loadExcitement()
{
    auto& loader = System::AsynchLoader::get();
    std::size_t size = 0;
    void* const file =
        loader.fileExists(kExcitementFile) ? loader.loadNow("AI", kExcitementFile, &size) : nullptr;
    MATCHTRACK_readExcitement({static_cast<const std::byte*>(file), file ? size : 0});
    if (file)
        loader.release(file);
}

void MATCHTRACK_resetExcitement()
{
    CrowdExcitement& crowd = match().excitement;
    crowd.level = crowd.excitement = 0;
    for (ExcitementEnvelope& envelope : crowd.envelopes())
    {
        envelope.active = false;
        envelope.remaining = 0;
    }
}

// Returns the level that the crowd tends to: the nearer an attack is to the goal, the higher.
static float crowdLevelTarget()
{
    constexpr float kDanger = 0.8f, kDecidingPeriodGain = 0.2f;
    constexpr float kBigChanceGain = 1.005f, kChanceGain = 1.002f;
    const BallState& ball = match().ball;
    const bool shootout = match().state.clock.kind == PeriodKind::shootout;
    float level = float(VAR_getint("BASE_EXCITEMENT")), gain = 1;
    const PlayerRef holder = ball.possessor;
    if (holder &&
        FIELD_getThird(holder->team->defendedEnd, PLAYER_getPosition(*holder).z) == Third::attacking)
    {
        const float across = ball.position.x / match().pitch.halfWidth;
        const float along = 1 - std::fabs(ball.position.z) / match().pitch.halfLength;
        level += (1 - std::sqrt(across * across + along * along)) * kDanger;
        const GoalImportance chance = MATCHTRACK_getSituationClass(holder->team->index, 1);
        gain = chance == GoalImportance::big      ? kBigChanceGain
               : chance == GoalImportance::normal ? kChanceGain
                                                  : 1;
    }
    else if (holder && shootout)
        level += kDanger;
    return level * (shootout || MATCHTRACK_isExtraTimePeriod() ? gain + kDecidingPeriodGain : gain);
}

void MATCHTRACK_updateExcitement()
{
    constexpr float kRisePerFrame = 0.00333f, kFallPerFrame = 0.005f;
    CrowdExcitement& crowd = match().excitement;
    float sum = 0, factor = 1;
    for (ExcitementEnvelope& envelope : crowd.envelopes())
    {
        envelope.active = envelope.active && envelope.remaining > 0;
        if (!envelope.active)
            continue;
        envelope.remaining--;
        if (envelope.additive)
            sum += envelopeValue(envelope);
        else
            factor *= envelopeValue(envelope);
    }
    crowd.level += crowdLevelTarget() > crowd.level ? kRisePerFrame : -kFallPerFrame;
    crowd.excitement =
        std::clamp((factor * sum + crowd.level) * MATCHTRACK_getAttendanceFactor(), 0.0f, 1.0f);
}

float MATCHTRACK_getExcitement()
{
    return match().excitement.excitement;
}

float MATCHTRACK_getCrowdLevel()
{
    return match().excitement.level;
}

int MATCHTRACK_scaleByExcitement(int high, int low)
{
    const int value = int(float(high - low + 1) * MATCHTRACK_getExcitement() + float(low));
    return value < low ? low : std::min(value, high);
}

bool MATCHTRACK_isCrowdAttendanceLow()
{
    return VAR_getint("ARTIFICIAL_CROWD_ATTENDANCE_IS_LOW");
}

float MATCHTRACK_getAttendanceFactor()
{
    return MATCHTRACK_isCrowdAttendanceLow() ? VAR_getfloat("ARTIFICIAL_LOW_CROWD_ATTENDANCE_PERCENT") * 0.01f
                                             : 1;
}
