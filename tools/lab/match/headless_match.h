// A match without a picture, driven through the calls that the game itself uses. It answers the screens over
// the match as a person would, and starts each period when the last one has ended.
#pragma once

#include "lab/match/side_setup.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace Lab
{

// Whether goals are celebrated and replayed as in the game. Most subjects have no use for it, and it takes
// time.
enum class Presentation
{
    none,
    full
};

class HeadlessMatch
{
public:
    // Loads the settings (SETTING=VALUE overrides them) and the sheets of HOME_TEAM and AWAY_TEAM, and enters
    // the match. Returns null, and prints why, if the game would refuse it. One match can be entered at a
    // time.
    static std::unique_ptr<HeadlessMatch> enter(const std::vector<std::string>& settings,
                                                Presentation presentation = Presentation::none);
    // The same with the settings and team sheets as they are.
    static std::unique_ptr<HeadlessMatch> enterPrepared(Presentation presentation = Presentation::none);
    // Leaves the match. All event listeners are forgotten.
    ~HeadlessMatch();

    // What the sides are given of their own when the match starts.
    void setUpSides(const SideSetup& sides) { m_sides = sides; }
    // Starts the match and its first period. `prepare` runs in between, when controllers can be assigned.
    void start(
        std::uint32_t seed, const std::function<void()>& prepare = [] {});
    void step();
    // Tells whether the final screen has been reached.
    bool isOver() const;

private:
    explicit HeadlessMatch(Presentation presentation) : m_presentation(presentation) {}

    Presentation m_presentation;
    SideSetup m_sides;
    int m_screenFrames = 0; // for which the present screen has been open
};

} // namespace Lab
