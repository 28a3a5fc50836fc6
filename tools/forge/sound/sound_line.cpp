#include "forge/sound/sound_line.h"

#include "forge/forge.h"
#include "forge/text/words.h"
#include "system/number.h"

namespace Forge
{

SoundLine::SoundLine(std::string_view line, std::string place) : written(line), m_place(std::move(place))
{
    for (const std::string& word : splitWords(line))
        if (const std::size_t equals = word.find('='); equals != word.npos)
            m_values.emplace(word.substr(0, equals), word.substr(equals + 1));
        else if (kind.empty())
            kind = word;
        else
            names.push_back(word);
    if (!names.empty())
        name = names[0];
}

void SoundLine::fail(const std::string& what) const
{
    throw Error(m_place + ": " + what);
}

std::string SoundLine::take(const std::string& key)
{
    const auto node = m_values.extract(key);
    return node ? node.mapped() : "";
}

double SoundLine::number(std::string_view text, double lowest, double highest) const
{
    const auto value = NUMBER_read<double>(text);
    if (!value || !(*value >= lowest && *value <= highest))
        fail("\"" + std::string(text) + "\" is no number from " + std::to_string(int(lowest)) + " to " +
             std::to_string(int(highest)));
    return *value;
}

double SoundLine::takeNumber(const std::string& key, double otherwise, double lowest, double highest)
{
    const std::string text = take(key);
    return text.empty() ? otherwise : number(text, lowest, highest);
}

std::vector<int> SoundLine::takeList(const std::string& key, int lowest, int highest)
{
    std::vector<int> numbers;
    const std::string text = take(key);
    for (std::string_view rest = text; !rest.empty();)
    {
        const std::size_t end = std::min(rest.find_first_of(",:"), rest.size());
        numbers.push_back(int(number(rest.substr(0, end), lowest, highest)));
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return numbers;
}

void SoundLine::finish() const
{
    if (!m_values.empty())
        fail("\"" + m_values.begin()->first + "\" means nothing to a " + kind);
}

std::vector<std::string> splitAt(std::string_view text, char separator)
{
    std::vector<std::string> parts;
    while (!text.empty())
    {
        const std::size_t end = std::min(text.find(separator), text.size());
        parts.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

std::vector<SoundLine> readSoundLines(std::string_view text, std::string_view source)
{
    std::vector<SoundLine> lines;
    for (int number = 1; !text.empty(); ++number)
    {
        const std::size_t end = std::min(text.find('\n'), text.size());
        lines.emplace_back(text.substr(0, end), std::string(source) + ":" + std::to_string(number));
        if (lines.back().kind.empty())
            lines.pop_back();
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

} // namespace Forge
