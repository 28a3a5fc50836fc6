/*
 * Splits a mesh into draws that respect the limits of 16-bit indices and of the skinning palette,
 * and turns their contents into the data a draw takes. The split decides the order of vertices and
 * mixtures; the skinning entries and the encoded vertices then follow that order, so neither list
 * may be rearranged in between. A vertex refers to its weights by their place in the draw's
 * mixtures.
 */
#include "forge/model/draws.h"

#include "qvgl/model/colour.h"

namespace Forge
{

QVGL::SkinningCounts MeshDraw::skinningCounts() const
{
    // Counts the mixtures with the given number of bones. The results are listed from three bones
    // to one, matching the sorted order of `mixtures`, so each count describes one unbroken run.
    const auto count = [&](std::size_t bones)
    { return std::uint32_t(std::ranges::count(mixtures, bones, &Mixture::size)); };
    return {count(3), count(2), count(1)};
}

std::vector<QVGL::SkinningEntry> MeshDraw::skinningEntries() const
{
    std::vector<QVGL::SkinningEntry> entries;
    for (const Mixture& mixture : mixtures)
    {
        QVGL::SkinningEntry& entry = entries.emplace_back();
        std::size_t index = 0;
        // Weights are held as whole numbers of steps, and dividing by kMixtureSteps turns them
        // back into shares.
        for (const auto& [bone, quarters] : mixture)
            entry.set(index++, bone, float(quarters) / kMixtureSteps);
    }
    return entries;
}

std::vector<std::byte> MeshDraw::encode(const Mesh& variant, const VertexStream& stream) const
{
    std::vector<std::byte> bytes;
    const auto put = [&](const auto& value)
    { std::ranges::copy(std::as_bytes(std::span(&value, 1)), std::back_inserter(bytes)); };
    const auto putElement = [&](const MeshVertex& vertex, VertexElement element)
    {
        // The vertex keeps its fourth component in w, but here it goes first.
        const QVGL::Colour4f colour{vertex.colour.w, vertex.colour.x, vertex.colour.y, vertex.colour.z};
        switch (element)
        {
        case VertexElement::position:
            return put(vertex.position);
        case VertexElement::palette:
        {
            // The vertex stores the place of its mixture as a 32-bit number. The weights are
            // rounded in the same way as in splitIntoDraws, otherwise equal weights would not be
            // found. Without skinning the list is empty and this throws.
            const auto entry = std::ranges::find(mixtures, quantise(vertex.weights));
            if (entry == mixtures.end())
                throw Error("a variant has other weights than its mesh, or the method does not skin");
            return put(std::uint32_t(entry - mixtures.begin()));
        }
        case VertexElement::normal:
            return put(vertex.normal);
        case VertexElement::colour:
            return put(QVGL::PackColour(colour));
        case VertexElement::light:
            return put(QVGL::PackColour(QVGL::ScaleColour(0.5f, colour)));
        case VertexElement::uv:
            return put(vertex.uv);
        case VertexElement::uv2:
            return put(vertex.uv2);
        }
    };
    // `vertices` was made from the original mesh, so a variant has to keep its vertices in the
    // same order.
    for (const std::uint32_t index : vertices)
        for (const VertexElement element : stream.elements)
            putElement(variant.vertices[index], element);
    return bytes;
}

std::vector<MeshDraw> splitIntoDraws(const Mesh& mesh, std::size_t paletteCapacity)
{
    constexpr std::size_t kMostVertices = UINT16_MAX;
    std::vector<Mixture> mixtureOf;
    // With a capacity of 0 this list stays empty and the palette too, so the test below compares 0
    // with 0 and only the vertex limit counts.
    for (std::size_t i = 0; paletteCapacity && i < mesh.vertices.size(); ++i)
        mixtureOf.push_back(quantise(mesh.vertices[i].weights));

    // Each draw takes, in their order, all the remaining triangles that still fit.
    std::vector<MeshDraw> draws;
    for (std::vector<Mesh::Triangle> remaining = mesh.triangles; !remaining.empty();)
    {
        MeshDraw& draw = draws.emplace_back();
        std::map<std::uint32_t, std::uint16_t> indexOf;
        std::set<Mixture> palette;
        for (const Mesh::Triangle& triangle : std::exchange(remaining, {}))
        {
            // A set, so that a mixture shared by corners of the triangle counts once.
            std::set<Mixture> missing;
            for (const std::uint32_t vertex : triangle)
                if (paletteCapacity && !palette.contains(mixtureOf.at(vertex)))
                    missing.insert(mixtureOf[vertex]);
            // Counts three new vertices even if some are already in the draw. A draw thus ends
            // with at most 65535 vertices, and its highest index is 65534.
            if (palette.size() + missing.size() > paletteCapacity || draw.vertices.size() + 3 > kMostVertices)
            {
                remaining.push_back(triangle);
                continue;
            }
            palette.merge(missing);
            for (const std::uint32_t vertex : triangle)
            {
                const auto [entry, isNew] = indexOf.emplace(vertex, draw.vertices.size());
                if (isNew)
                    draw.vertices.push_back(vertex);
                draw.indices.push_back(entry->second);
            }
        }
        // A fresh draw that took nothing means that its first triangle alone needs more mixtures
        // than the palette holds. Without the throw, the loop would never end.
        if (draw.indices.empty())
            throw Error("the method's palette is too small for one triangle");
        draw.mixtures.assign(palette.begin(), palette.end());
        // The set is ordered by content, while skinningCounts needs the mixtures grouped by size,
        // largest first.
        std::ranges::stable_sort(draw.mixtures, std::greater(), &Mixture::size);
    }
    return draws;
}

} // namespace Forge
