/*
 * Builds the Voronoi diagrams kept in the match, with a site for each player, and writes the
 * number of his region back to him. The home and away builds read the players' current positions;
 * the combined build reuses the outfield sites of those two, so both must have run before it. In
 * each build the outfield diagram is copied before it is finished, and the goalkeepers go into the
 * copy. An update runs one build in turn, or all three after a request.
 */
#include "ai/team/space/partition.h"

#include "ai/team/space/regions.h"
#include "match/core/actors.h"
#include "match/core/search.h"

static VoronoiDiagram& diagramOf(Partition partition)
{
    return match().partitions.diagrams[std::size_t(partition)];
}

const VoronoiDiagram& AISPACE_diagram(Partition partition)
{
    return diagramOf(partition);
}

// A player who has left the pitch keeps his old number, but that now belongs to another player.
VoronoiIndex AISPACE_regionOf(Partition partition, const MatchPlayer& player)
{
    // The number alone proves nothing, so the face it names must also still list this player as
    // its owner.
    const VoronoiDiagram& diagram = diagramOf(partition);
    const VoronoiIndex region = player.regions[std::size_t(partition)];
    return region < diagram.faceCount && diagram.faces[region].owner == player ? region : kVoronoiNone;
}

static void addSite(Partition partition, VoronoiPoint site, MatchPlayer& player)
{
    player.regions[std::size_t(partition)] = VORONOI_addSite(diagramOf(partition), site, player);
}

static void addPlayer(Partition partition, MatchPlayer& player)
{
    addSite(partition, AISPACE_toWhole(PLAYER_getPosition(player)), player);
}

// The copy keeps the order of the sites, so each owner's number in the new partition equals his
// number in the old one.
static void copyPartition(Partition from, Partition to)
{
    diagramOf(to) = diagramOf(from);
    for (const VoronoiFace& face : diagramOf(from).sites())
        face.owner->regions[std::size_t(to)] = face.owner->regions[std::size_t(from)];
}

static void AISPACE_addTeamSites(int team, Partition partition)
{
    VORONOI_build(int(match().pitch.width), int(match().pitch.length), diagramOf(partition));
    for (const PlayerRef player : match().teams[team].onPitch())
        if (!player->isKeeper())
            addPlayer(partition, *player);
}

// Makes the partition `all` from `outfield` by adding these teams' goalkeepers, and completes both.
static void finishWithKeepers(Partition outfield, Partition all, std::initializer_list<int> teams)
{
    // The copy has to come before either diagram is finished, because the goalkeepers are still to
    // be added as sites.
    copyPartition(outfield, all);
    for (const int team : teams)
        if (const PlayerRef keeper = TEAM_getGoalkeeper(team))
            addPlayer(all, *keeper);
    VORONOI_finish(diagramOf(outfield));
    VORONOI_finish(diagramOf(all));
}

void AISPACE_buildHomePartition()
{
    AISPACE_addTeamSites(0, Partition::homeOutfield);
    // This copy is taken while the diagram is still open, so that the combined build can later add
    // the away players to it.
    copyPartition(Partition::homeOutfield, Partition::homeUnfinished);
    finishWithKeepers(Partition::homeOutfield, Partition::home, {0});
}

void AISPACE_buildAwayPartition()
{
    AISPACE_addTeamSites(1, Partition::awayOutfield);
    finishWithKeepers(Partition::awayOutfield, Partition::away, {1});
}

// The outfield sites are those stored by the earlier builds, while the goalkeepers are added where
// they stand now. When the builds take turns, the home sites are two steps old here and the away
// sites one.
void AISPACE_buildCombinedPartition()
{
    copyPartition(Partition::homeUnfinished, Partition::combinedOutfield);
    for (const VoronoiFace& face : diagramOf(Partition::awayOutfield).sites())
        addSite(Partition::combinedOutfield, face.site, *face.owner);
    finishWithKeepers(Partition::combinedOutfield, Partition::combined, {0, 1});
}

void AISPACE_rebuildAll()
{
    AISPACE_buildHomePartition();
    AISPACE_buildAwayPartition();
    AISPACE_buildCombinedPartition();
}

void AISPACE_create()
{
    // The defaults also switch updates back on and set the counter to 0.
    match().partitions = {};
}

void AISPACE_updatePartitions()
{
    constexpr void (*inTurn[])() = {AISPACE_buildHomePartition, AISPACE_buildAwayPartition,
                                    AISPACE_buildCombinedPartition};
    PitchPartitions& partitions = match().partitions;
    if (!partitions.enabled)
        return;
    // The counter moves on a full rebuild too. After AISPACE_create the first update makes it 1
    // and rebuilds all; the next gives 2 % 3 = 2, the combined build, then come 0, home, and 1,
    // away. While disabled, neither the counter nor a pending request changes.
    partitions.rebuilds++;
    if (std::exchange(partitions.rebuildAll, false))
        AISPACE_rebuildAll();
    else
        inTurn[partitions.rebuilds % 3]();
}

void AISPACE_requestRebuild()
{
    match().partitions.rebuildAll = true;
}

void BESIM_setPartitionsEnabled(bool on)
{
    match().partitions.enabled = on;
    if (on)
        match().partitions.rebuildAll = false;
}
