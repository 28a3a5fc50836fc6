// How excited the crowd is, 0..1, for the crowd's sound and animation. A level follows the danger of the
// attack, and events add envelopes to it: a roar for a goal, a gasp for a shot against the post.
#pragma once

#include "system/state_hash.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

inline constexpr const char* kExcitementFile = "c_excite.bin";
inline constexpr int kExcitementEnvelopes = 50; // at most

// The file is a list of these.
struct ExcitementRecord
{
    std::uint8_t event;         // the GameEvent that starts the envelope
    std::uint8_t weightPercent; // its height
    std::uint8_t length, rise, fall;
    std::uint8_t additive;  // 0: it multiplies the sum of the additive envelopes
    std::uint8_t inSeconds; // 0: the three times are frames
    std::uint8_t reserved = 0;
};
static_assert(sizeof(ExcitementRecord) == 8);

struct ExcitementEnvelope
{
    int event = 0;
    float weight = 0;
    int length = 0, rise = 0, fall = 0; // in frames
    bool additive = false;
    bool active = false;
    int remaining = 0; // frames

    void addTo(StateHash& hash) const { hash.add(active, remaining); }
};

struct CrowdExcitement
{
    std::array<ExcitementEnvelope, kExcitementEnvelopes> table{};
    int count = 0;
    float level = 0;
    float excitement = 0;

    std::span<ExcitementEnvelope> envelopes() { return std::span(table).first(count); }

    void addTo(StateHash& hash) const { hash.add(table, count, level, excitement); }
};

// Fills the table and listens to its events. Without the file the table is empty.
void MATCHTRACK_loadExcitement();
// The same from a file's contents. Invalid and surplus records are skipped, with a message.
void MATCHTRACK_readExcitement(std::span<const std::byte> file);
void MATCHTRACK_resetExcitement();
void MATCHTRACK_updateExcitement(); // once a step, also while the match stands still

float MATCHTRACK_getExcitement();
float MATCHTRACK_getCrowdLevel(); // without the envelopes
// Returns a value from `low` for a calm crowd to `high` for a wild one.
int MATCHTRACK_scaleByExcitement(int high, int low);
bool MATCHTRACK_isCrowdAttendanceLow();
float MATCHTRACK_getAttendanceFactor(); // 1 for a full stadium
