// What a cut-scene, a replay, a screen over the match or another mode must not leave behind: the one list of
// it, for every check that looks for such faults.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Returns a line for everything that is not as open play needs it: the limits and switches of all 25 bodies,
// the camera, the recorder, and whatever holds the match up. Empty outside open play, and while a screen or a
// replay hides it.
std::vector<std::string> findLeftovers();

// All settings, one line each, in alphabetical order.
std::vector<std::string> listSettings();

// What a match has from the menus and the modes before it, and what holds it up or silences it, one line
// each: its set-up, who plays where, the input's mode, the recorder, the commentator and the marks over
// players.
std::vector<std::string> listMatchState();

// Follows a match and finds what each of its scenes leaves behind.
class LeftoverWatch
{
public:
    // Call after each step. Returns what is left over now and wasn't after the step before.
    std::vector<std::string> afterStep();

private:
    std::vector<std::string> findChangedSettings();

    bool m_sceneIsOn = false;
    std::vector<std::string> m_settings; // as the scene found them
    std::vector<std::string> m_leftovers;
};

} // namespace Lab
