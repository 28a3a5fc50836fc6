// Each goes through many pairs in turn: of a single one the processor would learn every branch.

#include "allocations.h"
#include "geom2d/shapes.h"
#include "hot_path.h"
#include "lab/geometry/random_shapes.h"

// Draws shapes that the test accepts.
template<class Object>
static void intersectInTurn(benchmark::State& state, bool (*accept)(const Object&))
{
    constexpr std::size_t kShapes = 1024;
    Lab::RandomShapes random(1);
    std::vector<Object> shapes(kShapes);
    // Draws each shape again until it is accepted, so the test must be one that random shapes can
    // pass.
    for (Object& shape : shapes)
        do
            random.draw(shape);
        while (!accept(shape));
    // Two polygons of ten corners have 10 * 10 = 100 pairs of edges, so there is room for one
    // point from each pair.
    std::array<Geom2D::Point, 100> points;
    // Counted only after the shapes are drawn, whose vectors may allocate.
    const std::size_t allocations = countAllocations();
    std::size_t turn = 0;
    for (auto _ : state)
    {
        // Pairs each shape with the next, and the last, 1023, with shape 0, which gives 1,024
        // pairs before they repeat.
        benchmark::DoNotOptimize(shapes[turn % kShapes].intersect(shapes[(turn + 1) % kShapes], points));
        turn++;
    }
    if (countAllocations() > allocations)
        state.SkipWithError("allocates memory");
}

HOT_PATH("geometry: where two segments meet", at_most(50, "ns"))
{
    intersectInTurn<Geom2D::Segment>(state, [](const auto&) { return true; });
}

HOT_PATH("geometry: where two polygons of ten corners meet", at_most(10, "us"))
{
    // A fixed number of corners keeps the work of the pairs comparable.
    intersectInTurn<Geom2D::Polygon>(state, [](const auto& polygon)
                                     { return polygon.isValid() && polygon.getVertexCount() == 10; });
}
