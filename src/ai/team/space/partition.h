// Voronoi partitions of the pitch, which give each player the region that is nearest to him: among the home
// team, the away team and both, each with and without the goalkeepers. Each step rebuilds one of these three
// pairs. space.h has the queries.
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
    homeUnfinished, // the home outfield players, unfinished so that more sites can be added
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
VoronoiIndex AISPACE_regionOf(Partition partition, const MatchPlayer& player); // kVoronoiNone if he has none

void AISPACE_create();           // empties all partitions; the next update builds them all
void AISPACE_updatePartitions(); // once a step: home, away and combined in turn
void AISPACE_requestRebuild();   // makes the next update rebuild all partitions
// Disabling freezes the partitions. Enabling discards a pending request to rebuild.
void BESIM_setPartitionsEnabled(bool on);

void AISPACE_buildHomePartition();
void AISPACE_buildAwayPartition();
// Uses the outfield players' positions from the last home and away builds.
void AISPACE_buildCombinedPartition();
void AISPACE_rebuildAll();
