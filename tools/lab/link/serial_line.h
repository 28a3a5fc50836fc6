// A serial line as it is in real life: slow, and not quite reliable.
#pragma once

#include "lab/link/delayed.h"
#include "lab/link/pseudo_terminal.h"

namespace Lab
{

// Carries bytes in one direction.
class SerialLine
{
public:
    // The two directions of a line, 0 and 1, have their faults at different places.
    SerialLine(const LineFaults& faults, int direction);

    // Carries as much as the line could since the last call. Returns false if no program has `from` open.
    bool carry(PseudoTerminal& from, PseudoTerminal& to);

private:
    const LineFaults m_faults;
    DelayedData m_underWay;
    std::uint64_t m_lastTime = 0; // ns
    double m_allowance = 0;       // bytes
};

} // namespace Lab
