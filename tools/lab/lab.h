// lab shows and measures one subject without the rest of the game. One file here a subject; it registers
// itself:
//
//     static int show(const Lab::Arguments& arguments) { … return 0; }
//     static const Lab::Subject kSubject("memory", "arenas at work: fills, empties and checks them", show);
//
// What a subject draws goes on a Lab::Board (board.h).
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace Lab
{

// The words behind the subject's name: --name, --name VALUE, and plain words.
class Arguments
{
public:
    explicit Arguments(std::vector<std::string> words) : m_words(std::move(words)) {}

    bool has(std::string_view option) const;                                           // "--hash"
    std::string value(std::string_view option, std::string_view otherwise = {}) const; // "--png" FILE
    int number(std::string_view option, int otherwise) const;
    const std::vector<std::string>& words() const { return m_words; }
    std::vector<std::string> settings() const; // the words SETTING=VALUE

private:
    std::vector<std::string> m_words;
};

using Show = std::function<int(const Arguments&)>; // the process's exit code

struct Subject
{
    Subject(std::string name, std::string summary, Show show);
    std::string name, summary;
    Show show;
};
std::vector<const Subject*>& subjects();

} // namespace Lab
