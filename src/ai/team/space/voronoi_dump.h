// A diagram as text, for whoever looks for a fault in one. Each call adds to its file in the working folder.
#pragma once

#include "ai/team/space/voronoi.h"

// "voronoi.txt": the sites, enough to make the diagram again.
void VORONOI_dumpSites(const VoronoiDiagram& diagram);
// "dcel.txt", a number a line: how many half-edges, faces and vertices there are; of each half-edge its end,
// a 0, face, next, origin, previous and twin; of each face and then each vertex a half-edge, x and z.
void VORONOI_dumpDcel(const VoronoiDiagram& diagram);
