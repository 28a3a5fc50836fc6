// Whose part of the pitch is where: the pitch divided among one side, and among both, with and without the
// keepers. One of the three families is made anew in every step. space.h asks them.
#pragma once

#include "ai/team/space/voronoi.h"
#include "system/state_hash.h"

enum class Partition : std::uint8_t
{
    homeOutfield,
    awayOutfield,
    home,
    away,
    combinedOutfield,
    combined,
    homeUnfinished, // the outfield players, for the combined ones to go on from
    count
};

struct PitchPartitions
{
    std::array<VoronoiDiagram, std::size_t(Partition::count)> diagrams;
    int rebuilds = 0;
    bool rebuildAll = true;
    bool enabled = true;

    void addTo(StateHash& hash) const { hash.add(diagrams, rebuilds, rebuildAll, enabled); }
};

const VoronoiDiagram& AISPACE_diagram(Partition partition);
VoronoiIndex AISPACE_regionOf(Partition partition, const MatchPlayer& player); // none when he is not in it

void AISPACE_create();           // no partition has regions until the next update, which makes them all
void AISPACE_updatePartitions(); // once a step: home, away and combined in turn
void AISPACE_requestRebuild();   // of all, at the next update
void BESIM_setPartitionsEnabled(bool on); // off: they stay as they are; on forgets a request

void AISPACE_buildHomePartition();
void AISPACE_buildAwayPartition();
void AISPACE_buildCombinedPartition(); // the outfield players stand where those two found them
void AISPACE_rebuildAll();
