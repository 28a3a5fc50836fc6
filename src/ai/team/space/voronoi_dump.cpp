/*
 * Appends a diagram to a text file in the working folder, either its sites alone or its whole
 * half-edge structure. The loops go by record counts and never follow a ring, so a broken diagram
 * cannot trap them. The links back from an edge or a vertex are worked out first by BackLinks.
 */
#include "ai/team/space/voronoi_dump.h"

#include "file/files.h"

#include <filesystem>

namespace
{

// What a diagram does not keep. No ring is followed for it: those of a failed one may never close.
struct BackLinks
{
    std::array<VoronoiIndex, kVoronoiNone + 1> previous, edgeOfVertex;

    explicit BackLinks(const VoronoiDiagram& diagram)
    {
        previous.fill(kVoronoiNone);
        edgeOfVertex.fill(kVoronoiNone);
        for (VoronoiIndex index = 0; index < diagram.edgeCount; index++)
        {
            const VoronoiHalfEdge& edge = diagram.edges[index];
            // The next of a free record links the free list, so it would name a false predecessor.
            if (edge.face == kVoronoiNone || edge.next == kVoronoiNone)
                continue;
            // Later records overwrite earlier ones: a vertex keeps the last edge that starts or
            // ends there.
            edgeOfVertex[edge.origin] = edgeOfVertex[edge.end] = index;
            // One that was cut off still leads into its ring.
            if (previous[edge.next] == kVoronoiNone || diagram.edges[edge.next].origin == edge.end)
                previous[edge.next] = index;
        }
    }
};

// A bare name would be made in the install folder.
FileHandle* appendTo(const char* name)
{
    std::error_code error;
    // With an error code passed in, a failed lookup of the folder does not throw.
    return FILE_open(std::filesystem::absolute(name, error).string(), FileMode::append);
}

} // namespace

void VORONOI_dumpSites(const VoronoiDiagram& diagram)
{
    FileHandle* const file = appendTo("voronoi.txt");
    if (!file)
        return;
    FILE_print(file, "-------------------\n");
    // Runs over both coordinates, so site 3 gives input[6] and input[7], while numinput counts
    // sites.
    int number = 0;
    for (const VoronoiFace& face : diagram.sites())
        for (const int coordinate : {face.site.x, face.site.z})
            FILE_print(file, "input[%d]=%d;\n", number++, coordinate);
    FILE_print(file, "numinput=%d;\n-------------------\n", diagram.faceCount);
    FILE_close(file);
}

void VORONOI_dumpDcel(const VoronoiDiagram& diagram)
{
    FileHandle* const file = appendTo("dcel.txt");
    if (!file)
        return;
    const auto print = [file](auto... numbers) { (FILE_print(file, "%d\n", int(numbers)), ...); };
    const BackLinks links(diagram);
    // Freed half-edges are counted and written too, which keeps each position equal to its index.
    print(diagram.edgeCount, diagram.faceCount, diagram.vertexCount);
    for (VoronoiIndex index = 0; index < diagram.edgeCount; index++)
    {
        const VoronoiHalfEdge& edge = diagram.edges[index];
        print(edge.end, 0, edge.face, edge.next, edge.origin, links.previous[index], edge.twin);
    }
    for (const VoronoiFace& face : diagram.sites())
        print(face.edge, face.site.x, face.site.z);
    for (VoronoiIndex index = 0; index < diagram.vertexCount; index++)
        print(links.edgeOfVertex[index], diagram.vertices[index].whole().x,
              diagram.vertices[index].whole().z);
    FILE_close(file);
}
