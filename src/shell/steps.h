// The great moments of the program as tables of named steps. Whoever has something to do at one of them joins
// with a line in a file of his own:
//
//     static const ShellStep kCrowd(MatchStep::crowd, "crowd", [] { CROWD_step(); });
//
// The steps of a moment run in the order of its places, those of one place in the order of their names.
#pragma once

#include <algorithm>
#include <functional>
#include <string_view>
#include <vector>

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
        return a->m_place != b->m_place ? a->m_place < b->m_place : a->m_name < b->m_name;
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
