// The syntax of the paint language: a statement a line, and blocks that close with "end".
#pragma once

#include "forge/forge.h"

namespace Forge
{

struct PaintStatement
{
    std::string file;
    int line = 0;
    std::string command;
    std::vector<std::string> arguments; // a text in double quotes is one argument, without its quotes
    std::vector<PaintStatement> body;   // of a block; for "use", the statements of that file
};

// Reads a source and the files that it uses.
std::vector<PaintStatement> readPaintStatements(const Place& place, const std::string& source);

// A statement's arguments, taken from the front. Each call throws if what it needs is not there.
class PaintArguments
{
public:
    explicit PaintArguments(std::span<const std::string> words) : m_words(words) {}

    bool empty() const { return m_words.empty(); }
    bool numberFollows() const;
    const std::string& word();
    double number();
    double positiveNumber();
    int wholeNumber(int lowest, int highest);
    // Takes the next word only if it is this keyword.
    bool keyword(std::string_view name);
    void expectEnd() const;

private:
    std::span<const std::string> m_words;
};

} // namespace Forge
