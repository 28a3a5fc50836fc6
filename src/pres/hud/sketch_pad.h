// Chalk-board marks over a replay: rings, curved arrows and dashed lines that draw themselves stroke by
// stroke. The highlight director adds and advances them; the on-field indicators draw them.
#pragma once

#include "system/vector.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace SGSM
{

enum class SketchKind
{
    curvedArrow,
    ring,
    raisedArrow, // bent upwards on the screen
    dashedLine,
    arrowHead // `from` is its tip and `to` its direction, both on the screen
};

struct SketchRequest
{
    SketchKind kind = SketchKind::ring;
    int frames = 0;      // that the drawing takes
    bool lofted = false; // a curved arrow rises instead of bending sideways
    Vector3 from, to;    // on the pitch; heights are ignored
};

// Points on the screen have y from -1 to 1, pointing up, and z is 0. x has the same range on a 4:3 screen,
// and a larger one on wider screens, so that shapes look the same on all.
struct SketchStroke
{
    struct Sample
    {
        Vector3 point;
        float widthFactor = 1;
    };

    std::function<Sample(float)> shape; // from 0 to 1
    std::uint32_t colour = 0xFFFFFF;    // 0xRRGGBB
    int segments = 0;
    bool dashed = false;             // such a line ends with an arrowhead
    float duration = 0, elapsed = 0; // frames
    int segmentsDone = 0;
};

class SketchPad
{
public:
    static constexpr std::size_t kMostStrokes = 32;

    // Projects the request with the renderer's present view. It is dropped if it lies behind the camera, if
    // an arrow would be too short, or if the pad is full.
    void AddSketch(const SketchRequest& request);
    void Update(int frames);
    void Draw() const;
    void Reset() { m_strokes.clear(); }

private:
    std::vector<SketchStroke> m_strokes;
};

inline SketchPad gSketchPad;

} // namespace SGSM
