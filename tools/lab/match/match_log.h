// Tells a match in lines, from its events: step, match clock, what happened.
#pragma once

#include <array>
#include <string>

namespace Lab
{

void listenAndTell();
void tellHash();

// Tells when a side's mentality or formation has changed.
class PlanTeller
{
public:
    void update(); // after each step

private:
    std::array<std::string, 2> m_told; // by team
};

void tellStatistics();

} // namespace Lab
