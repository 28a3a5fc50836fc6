/*
 * Splits a formation's name into the key by which the pool is searched, going by its last one or
 * two characters. The base name is a view into the caller's text, which must outlive the key.
 */
#include "ai/team/formation/formation_file.h"

FormationKey FORMATION_parseName(std::string_view name)
{
    const auto without = [&](std::size_t letters) { return name.substr(0, name.size() - letters); };
    const auto endsIn = [](std::string_view text, std::string_view letters)
    { return !text.empty() && letters.find(text.back()) != letters.npos; };

    // This must come before the test for N, which would make it a normal formation of ten.
    if (name == "4_2_0N")
        return {without(1), FormationKind::reduced, 6};
    if (endsIn(name, "Aa"))
        return {without(1), FormationKind::attacking};
    if (endsIn(name, "Nn"))
        return {without(1), FormationKind::normal};
    if (endsIn(name, "Dd"))
        return {without(1), FormationKind::defensive};
    if (endsIn(without(1), "Mm"))
        return {without(2), FormationKind::reduced, FormationData::kOutfield - (name.back() - '0')};
    return {name};
}
