// What a name in a script means: a local of a function, a constant, or a variable of the clip.
//
// The player knows one set of locals for a function and all functions inside it, does not mind the case of a
// name, and looks among the locals even for a method. So every local gets a name of its own that no script
// can write: "count@3".
#pragma once

#include "forge/movie/constants.h"

namespace Forge::Movie
{

// The names that one clip's scripts and elements share. Refuses two that the player would take for one.
class ClipNames
{
public:
    void addVariable(const std::string& name, const Where& where) { add(name, false, where); }
    void addElement(const std::string& name, const Where& where) { add(name, true, where); }

    void addLabel(const std::string& label, const Where& where);
    void useLabel(const std::string& label, const Where& where) { m_usedLabels.emplace_back(label, where); }
    void checkLabels() const; // when all frames are known

private:
    struct Known
    {
        std::string name;
        bool isElement;
    };
    void add(const std::string& name, bool isElement, const Where& where);

    std::vector<Known> m_known;
    std::vector<std::string> m_labels;
    std::vector<std::pair<std::string, Where>> m_usedLabels;
};

class Scopes
{
public:
    Scopes(const Constants& constants, ClipNames& clip) : m_constants(constants), m_clip(clip) {}

    struct Locals
    {
        std::vector<std::string> parameters, others; // as the player knows them
    };
    Locals enter(const Node& function);
    void leave() { m_functions.pop_back(); }

    const std::string* local(const Node& name) const; // null when it is none
    const Constant* constant(const Node& name) const;
    bool isFree(const Node& node, std::string_view name) const; // this name, and neither of those

    std::string toRead(const Node& name) const { return local(name) ? *local(name) : name.text; }
    std::string toWrite(const Node& name);
    ClipNames& clip() { return m_clip; }

private:
    struct Function
    {
        std::string name;
        std::map<std::string, std::string> locals;
    };

    const Constants& m_constants;
    ClipNames& m_clip;
    std::vector<Function> m_functions; // the outermost first
    int m_count = 0;
};

} // namespace Forge::Movie
