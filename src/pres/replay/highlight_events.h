// The notable events of the last seconds: who passed, shot, saved or fouled, and where. The replay director
// (director.h) picks from them the chain that explains a moment, and shows it.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"
#include "system/vector.h"

#include <array>
#include <cstdint>
#include <span>

// Scripts name the kinds by these numbers. An event can have several.
enum class MomentKind : std::uint8_t
{
    goal = 0,
    ballOut = 1,
    woodwork = 2,
    throwIn = 3,
    foul = 4, // its player is the victim
    offside = 5,
    groundPass = 7,
    lob = 8,
    header = 9, // or volley
    heelKick = 10,
    shot = 11,
    reception = 12,
    receptionInAir = 13,
    wildSave = 14, // punched, flapped at or tipped over
    parry = 15,
    catchOfBall = 16,
    crossFromSetPiece = 17,
    freeKick = 18,
    penalty = 19,
    headerFromSetPiece = 20,
    heelKickFromSetPiece = 21,
    shotFromSetPiece = 22,
    passForward = 23, // the receiver of a pass that gained much ground
    chance = 24,      // the receiver of a pass was through on goal
    nearGoal = 25     // the ball went out over the bar
};
inline constexpr int kMomentKinds = 26;

constexpr std::uint32_t maskOf(auto... kinds)
{
    return ((1u << unsigned(kinds)) | ... | 0u);
}
// Returns the sum of the priorities of the kinds in the mask.
int HIGHLIGHT_priorityOf(std::uint32_t kinds);

// A grid of 4 columns from -x to +x by 8 rows from +z to -z; a bit for each zone, row by row. A point on an
// edge lies in both zones.
std::uint32_t HIGHLIGHT_zonesAt(Vector3 point);
std::uint32_t HIGHLIGHT_mirrorZones(std::uint32_t zones); // exchanges the ends

struct HighlightEvent
{
    std::uint32_t kinds = 0; // a bit for each MomentKind
    std::uint32_t zones = 0;
    int priority = 0;
    int frame = 0; // of the match clock
    int side = 0;
    int playerId = 0, opponentId = 0; // in the database; the opponent is the nearest one
    Vector3 playerPosition, ballPosition;

    bool hasAny(std::uint32_t mask) const { return kinds & mask; }
    void addTo(StateHash& hash) const
    {
        hash.add(kinds, zones, priority, frame, side, playerId, opponentId, playerPosition, ballPosition);
    }
};

// The events in their order. When it is full, the oldest one is dropped.
class HighlightEventList
{
public:
    static constexpr int kCapacity = 20;

    void clear() { m_count = 0; }
    void append(const HighlightEvent& event);
    std::span<const HighlightEvent> events() const { return std::span(m_events).first(std::size_t(m_count)); }
    HighlightEvent* newest() { return m_count ? &m_events[m_count - 1] : nullptr; }
    HighlightEvent* beforeNewest() { return m_count > 1 ? &m_events[m_count - 2] : nullptr; }

private:
    std::array<HighlightEvent, kCapacity> m_events;
    int m_count = 0;
};

// Begins to listen to the match. Call at match entry.
void HIGHLIGHT_registerEvents();
void HIGHLIGHT_clearEvents();
const HighlightEventList& HIGHLIGHT_events();

// An event stays fresh the longer, the higher its priority. Returns whether the newest event that has one of
// the kinds is fresh.
bool HIGHLIGHT_isFresh(std::uint32_t kinds);
// Returns the fresh events that led to the side's moment: from its last uninterrupted attack, if `attackOnly`
// is set. kNeitherTeam gives the fresh events of both sides.
HighlightEventList HIGHLIGHT_pickNext(int side, bool attackOnly);
// Returns the worth of a goal of that side, 0 to 200. With `missed` it is one that nearly fell.
int HIGHLIGHT_goalValue(int side, bool missed);
// Tells whether the last two events of the side's attack, usually a shot and its save, were less than two
// seconds apart.
bool HIGHLIGHT_followsHighlight(int side);
