// The great moments of the program as tables of named steps. Whoever has something to do at one of them joins
// with a line in a file of his own:
//
//     static const ShellStep kCrowd(MatchStep::crowd, "crowd", [] { CROWD_step(); });
//
// The steps of a moment run in the order of its places. Those of one place may not depend on each other: a
// step that needs another one before it gets a place of its own (moments.h). They run in the order of their
// names, so that every build does the same; VORN_REVERSE_STEPS=1 in the environment of the sanitized build
// turns that order round and brings out what depends on it.
#pragma once

#include <algorithm>
#include <functional>
#include <string_view>
#include <vector>

bool SHELL_isOrderReversed(); // within each place

template<class Place>
class ShellStep
{
public:
    ShellStep(Place place, std::string_view name, std::function<void()> run)
        : m_place(place), m_name(name), m_run(std::move(run))
    {
        auto& steps = table();
        steps.insert(std::upper_bound(steps.begin(), steps.end(), this, isBefore), this);
    }
    ~ShellStep() { std::erase(table(), this); }
    ShellStep(const ShellStep&) = delete;
    ShellStep& operator=(const ShellStep&) = delete;

    static const std::vector<const ShellStep*>& all() { return table(); }
    // Tests of the flow alone set the game's own steps aside.
    static void exchange(std::vector<const ShellStep*>& others) { table().swap(others); }

    Place place() const { return m_place; }
    std::string_view name() const { return m_name; }
    void run() const { m_run(); }

private:
    // Steps join before main begins, in any order of files.
    static std::vector<const ShellStep*>& table()
    {
        static auto* const steps = new std::vector<const ShellStep*>;
        return *steps;
    }
    static bool isBefore(const ShellStep* a, const ShellStep* b)
    {
        if (a->m_place != b->m_place)
            return a->m_place < b->m_place;
        return SHELL_isOrderReversed() ? b->m_name < a->m_name : a->m_name < b->m_name;
    }

    Place m_place;
    std::string_view m_name;
    std::function<void()> m_run;
};

template<class Place>
void SHELL_run()
{
    for (const ShellStep<Place>* step : ShellStep<Place>::all())
        step->run();
}
