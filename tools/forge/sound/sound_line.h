// A line of the sound texts: its first word, the name behind it, and what it sets as KEY=VALUE. Each value is
// taken once; what is left over in the end is a mistake.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace Forge
{

class SoundLine
{
public:
    SoundLine(std::string_view text, std::string place);

    std::string written; // the whole line
    std::string kind, name;
    std::vector<std::string> names; // all words without "=", behind the first; `name` is the first of them

    [[noreturn]] void fail(const std::string& what) const; // throws Forge::Error with file and line
    bool has(const std::string& key) const { return m_values.contains(key); }
    std::string take(const std::string& key);
    double number(std::string_view text, double lowest, double highest) const;
    double takeNumber(const std::string& key, double otherwise, double lowest, double highest);
    // "30:80,-1:80" as four numbers.
    std::vector<int> takeList(const std::string& key, int lowest, int highest);
    void finish() const;

private:
    std::string m_place;
    std::map<std::string, std::string> m_values;
};

// Returns the lines that say something. `source` names the text in messages.
std::vector<SoundLine> readSoundLines(std::string_view text, std::string_view source);

// Returns the parts between the separators; the last one only if it isn't empty.
std::vector<std::string> splitAt(std::string_view text, char separator);

} // namespace Forge
