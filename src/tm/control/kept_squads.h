// The players' own squads while a competition changes them: they come back at its end.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

namespace TM
{

class KeptSquads
{
public:
    void keep();    // as they are now
    void restore(); // once; does nothing when none are kept

private:
    static constexpr std::size_t kTables = 3;
    std::array<std::vector<std::byte>, kTables> m_tables;
};

} // namespace TM
