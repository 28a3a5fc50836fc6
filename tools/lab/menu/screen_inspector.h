// Looks at the screen that shows, for the walker: where the focus is, what can be chosen, and what is wrong
// with its texts. It knows the library's grid and hint by their variables.
#pragma once

#include "lab/menu/menu_session.h"

#include <set>

namespace Lab
{

struct ScreenView
{
    std::string screen, tab;                 // the tab is the number of the chosen one
    std::vector<std::string> focus;          // the path of each open grid's focused cell
    std::set<std::string> controls;          // the cells that may have the focus
    std::set<std::string> hints;             // the keys that the hints name
    std::map<std::string, KivPoint> buttons; // the middle of each area for the pointer
    bool isAsking = false;                   // a question over the screen waits for its answer
    std::string texts;                       // all that is written, to see whether a key has changed it
    int commands = 0; // that the game got since the last look: a film, for example, leads back to its screen
    std::vector<std::string> faults;
};

// While it exists it also collects missing texts, scripts' warnings and requests without a handler. Make it
// after the session, whose callbacks it wraps.
class ScreenInspector
{
public:
    explicit ScreenInspector(MenuSession& session);
    ~ScreenInspector();
    ScreenInspector(const ScreenInspector&) = delete;

    ScreenView look(); // its faults are those since the last look

private:
    MenuSession& m_session;
};

} // namespace Lab
