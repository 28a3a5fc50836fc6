// lab db --check: whether the game's world hangs together. Of the databases that are loaded; a line is
// printed for each fault.
#pragma once

int countFaultsOfWorld();

// Its parts.
class WorldFaults
{
public:
    [[gnu::format(printf, 2, 3)]] void report(const char* format, ...);
    int count() const { return m_count; }

private:
    int m_count = 0;
};
void checkLinks(WorldFaults& faults); // between tables, and from tables to texts
void checkSides(WorldFaults& faults); // squads, kits and ranks
