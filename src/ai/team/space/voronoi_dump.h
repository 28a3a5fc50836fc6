// Debugging aids that write a diagram as text. Each call appends to its file in the working folder.
#pragma once

#include "ai/team/space/voronoi.h"

// Writes the sites to "voronoi.txt", which is enough to rebuild the diagram.
void VORONOI_dumpSites(const VoronoiDiagram& diagram);
// Writes the edge structure to "dcel.txt", one number a line: the counts of half-edges, faces and vertices;
// for each half-edge its end, a 0, its face, next, origin, previous and twin; then for each face and each
// vertex one half-edge, x and z.
void VORONOI_dumpDcel(const VoronoiDiagram& diagram);
