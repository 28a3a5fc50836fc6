// A display for subjects that draw with the graphics library: a window until it is closed, or off the screen
//
//     --png FILE    into a picture
//     --like FILE   to be compared with one; the subject fails where they differ
#pragma once

#include "lab/lab.h"
#include "qvgl/display/display_manager.h"

namespace Lab
{

class Screen
{
public:
    Screen(const Arguments& arguments, std::string_view title, int width, int height);
    QVGL::PCDisplay* display() const { return m_display; } // null, with a message, when none can be opened

    // Calls `draw` for each frame, with the seconds since the first. Returns the subject's exit code.
    int show(const std::function<void(float seconds)>& draw);

private:
    const std::string m_file, m_model;
    QVGL::DisplayManager m_manager;
    QVGL::PCDisplay* m_display = nullptr;
};

} // namespace Lab
