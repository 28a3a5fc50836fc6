// lab shows and measures one subject without the rest of the game. Each subject has a folder here and
// registers itself, with the options that it takes:
//
//     static int show(const Lab::Arguments& arguments) { … return 0; }
//     static const Lab::Subject kSubject("memory", "arenas at work: fills, empties and checks them",
//                                        {{"--steps N", "how many blocks to allocate or free"},
//                                         {"--check", "fails if a block is damaged"}},
//                                        show);
//
// Anything else on the command line ends lab with exit code 2, and --help prints the options. Words that name
// checks, drills or the like go through Lab::chooseByName (choice.h), which refuses unknown ones. A subject
// writes no file unless an option names it. Diagrams are drawn on a Lab::Board (drawing/board.h).
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace Lab
{

struct Option
{
    // How it is typed. "--hash" is a switch, and each further word stands for a value: "--png FILE". A value
    // called N must be a whole number, and one called COUNT a whole number from 1 on. Without the dashes it
    // stands for plain words: "FORMATION" for one, "NAME ..." for any number.
    std::string_view form;
    std::string_view help;
};

// For subjects that pass Arguments::settings() on to the game.
inline constexpr Option kSettingsOption{"SETTING=VALUE ...", "overrides the game's settings"};

// The words behind the subject's name, checked against its options.
class Arguments
{
public:
    // Returns nothing, and prints why, if the words do not fit the options.
    static std::optional<Arguments> parse(std::span<const Option> options,
                                          std::span<const std::string> words);

    bool has(std::string_view option) const { return m_options.contains(option); }
    // Return the option's first value, or `otherwise` if the option was not given.
    std::string value(std::string_view option, std::string_view otherwise = {}) const;
    int number(std::string_view option, int otherwise) const;
    // Returns all values of an option that takes several or was given more than once, in their order.
    std::vector<std::string> values(std::string_view option) const;
    // Returns the plain words: those that are no option, no option's value and no setting.
    const std::vector<std::string>& words() const { return m_words; }
    // Returns the words of the form SETTING=VALUE.
    std::vector<std::string> settings() const { return m_settings; }

private:
    std::map<std::string, std::vector<std::string>, std::less<>> m_options;
    std::vector<std::string> m_words, m_settings;
};

// Runs a subject and returns the process's exit code.
using Show = std::function<int(const Arguments&)>;

inline constexpr int kUsageError = 2; // the exit code for a command line that makes no sense
// A subject throws this to end lab with that exit code and a message.
struct UsageError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

struct Subject
{
    Subject(std::string name, std::string summary, std::vector<Option> options, Show show);
    std::string name, summary;
    std::vector<Option> options;
    Show show;
};
std::vector<const Subject*>& subjects();

} // namespace Lab
