// What the players of a match make use of: tasks, the kinds of option that the computer decides for, and
// families of moves. Also how often a kick or a save that was decided on found no move.
#pragma once

#include "ai/team/decide/state.h"
#include "match/core/player.h"

#include <array>
#include <string>

namespace Lab
{

inline constexpr std::size_t kOptionKinds = 7, kDribbleKinds = 4, kMoveFamilies = 46;
inline constexpr std::size_t kUses = kTasks + kOptionKinds + kDribbleKinds + kMoveFamilies;

// The names in the order of UseCounts::entries, such as "task-shield", "option-cross" and "moves-feints".
const std::array<std::string, kUses>& useNames();

struct UseCounts
{
    std::array<int, kUses> entries{};
    int plannedKicks = 0, kicksWithoutMove = 0;
    int decidedSaves = 0, savesWithoutMove = 0;
};

class UseWatch
{
public:
    void onShot(UseCounts& counts);
    void afterStep(UseCounts& counts);

private:
    struct Seen
    {
        Task task{};
        const void* move = nullptr;
        bool awaitsMove = false; // a kick is planned, and no move has been found for it yet
    };
    void watchKickPlan(const MatchPlayer& player, Seen& seen, UseCounts& counts) const;

    std::array<Seen, 22> m_seen{};
    DecisionPhase m_phase{};
    int m_kickCount = 0;
};

} // namespace Lab
