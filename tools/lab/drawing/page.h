// A page that is drawn with the graphics library's own batches and fonts, in pixels from its upper left
// corner.
#pragma once

#include "lab/drawing/screen.h"
#include "qvgl/font/font.h"
#include "qvgl/state/batch.h"
#include "qvgl/state/tar.h"

namespace Lab
{

struct Box
{
    float x, y, width, height;
};

class Page
{
public:
    // Opens a screen and calls `draw` for each frame. Returns the subject's exit code.
    static int show(const Arguments& arguments, std::string_view title, int width, int height,
                    const std::function<void(Page&)>& draw);

    // Blended by alpha, over whatever is there.
    static QVGL::GeoPrimState plain();

    // Each of these covers exactly the box's pixels and is drawn at once. A larger z is nearer.
    void fill(const Box& box, std::uint32_t colour, const QVGL::GeoPrimState& state = plain(), float z = 0);
    void picture(const Box& box, const QVGL::TAR& texture, const QVGL::GeoPrimState& state = plain(),
                 const Box& part = {0, 0, 1, 1});
    void frame(const Box& box, std::uint32_t colour); // the pixels just outside it
    void chequers(const Box& box);                    // to show what is clear

    void label(float x, float y, std::string_view text) const;   // in the default font
    void heading(float x, float y, std::string_view text) const; // in the match's

    QVGL::GouraudBatch colours;
    QVGL::TextureBatch textures;
};

} // namespace Lab
