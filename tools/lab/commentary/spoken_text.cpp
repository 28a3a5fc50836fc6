/*
 * Loads the text of each recording into a map once, so that later lookups need no file; a missing
 * file leaves the map empty.
 */
#include "lab/commentary/spoken_text.h"

#include "file/files.h"

#include <sstream>

namespace Lab
{

SpokenTexts::SpokenTexts()
{
    std::istringstream lines(FILE_readtext("data/locale/lines_eng.txt").value_or(""));
    int id, subId, recording;
    for (std::string text; lines >> id >> subId >> recording >> std::ws && std::getline(lines, text);)
        m_texts[{id, subId, recording}] = text;
}

const std::string& SpokenTexts::of(const SpchSample& fragment) const
{
    // Static, because a reference to it is returned.
    static const std::string kUnknown = "?";
    const auto found = m_texts.find({fragment.id, fragment.subId, fragment.recording});
    return found == m_texts.end() ? kUnknown : found->second;
}

} // namespace Lab
