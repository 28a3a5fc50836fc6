// The store of named settings: every option, tunable and switch of the program. Names are paths with "/"
// between levels ("OPTIONS/HALF_LENGTH"), upper case; they are looked up in any case. Main thread only: other
// threads read plain atomics that the main thread copies.
//
// A setting that no source gives reads as 0, 0.0 or null: the default stands in content/settings/, not here.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

enum class VarType : std::uint32_t
{
    raw,
    string,
    integer,
    floating,
    pointer,
    blob
};

struct VarValue
{
    VarType type = VarType::raw;
    std::int32_t integer = 0; // raw and integer
    float floating = 0;       // floating
    std::string text;         // string and blob
    void* pointer = nullptr;  // pointer

    static VarValue ofInt(std::int32_t value) { return {VarType::integer, value, 0, {}, nullptr}; }
    static VarValue ofFloat(float value) { return {VarType::floating, 0, value, {}, nullptr}; }
    static VarValue ofString(std::string_view value)
    {
        return {VarType::string, 0, 0, std::string(value), nullptr};
    }
    static VarValue ofPointer(void* value) { return {VarType::pointer, 0, 0, {}, value}; }
};

std::string VAR_normalname(std::string_view name); // as the store keeps it: in upper case

// Reading. A float is cut to its whole part where an integer is wanted; a text is no number.
std::int32_t VAR_getint(std::string_view name);
float VAR_getfloat(std::string_view name);
// Null for a number. Stays valid until the program ends; every set gives a new address.
const char* VAR_getstring(std::string_view name);
bool VAR_exists(std::string_view name);
std::string VAR_format(std::string_view name); // "%d", "%.4f" or the text; "" when missing

// Writing: updates the bound globals, then calls the change callback. What a callback sets counts, but it is
// not called again while it runs.
void VAR_set(std::string_view name, const VarValue& value);
void VAR_setint(std::string_view name, std::int32_t value);
void VAR_setfloat(std::string_view name, float value);
void VAR_setstring(std::string_view name, std::string_view value);
void VAR_unset(std::string_view name); // missing again; bound globals get back what they held before
// For a while: popint brings back what was there, missing included.
void VAR_pushint(std::string_view name, std::int32_t value);
void VAR_popint(std::string_view name);

// A global that follows the setting; any number per setting. bindint creates a missing setting as integer 0;
// bind leaves it missing, and the global keeps its value until the first set.
void VAR_bindint(std::string_view name, std::int32_t* global);
void VAR_bind(std::string_view name, std::int32_t* global);
void VAR_bind(std::string_view name, float* global);
void VAR_unbind(const void* global); // before the global goes

// For tables of names that a loop reads or binds: `lab settings --missing` knows the names that code reads by
// the VAR_ call that they stand in.
constexpr std::string_view VAR_name(std::string_view name)
{
    return name;
}

using VarCallback = std::function<void(std::string_view name, const VarValue& value)>;
using VarHook = std::function<std::int32_t(std::string_view name, std::int32_t stored)>;
void VAR_setcallback(std::string_view name, VarCallback callback); // null removes
void VAR_sethook(std::string_view name, VarHook hook);             // what getint answers; null removes

// Functions that a text value can call: NAME(argument, argument). Unknown names stay texts.
using VarFunction = std::function<VarValue(const std::vector<std::string>& arguments)>;
void VAR_setfunction(std::string_view name, VarFunction function);

// The value that a text means: an integer (decimal or 0x), a float, a call, else a string. A quoted text is
// always a string.
VarValue VAR_parsevalue(std::string_view text);

// Ini text: [section], key = value, // comments. Sets PREFIX/SECTION/KEY and returns the number of entries.
// "key =" alone unsets what an earlier source gave; key = "" is an empty text.
// Text with a broken line is refused whole: -1, and one message with the source's name and the line.
// Whoever loads settings after the start calls VAR_applycommandline next.
// If `accepts` is given, the entries for which it returns false are skipped.
struct VarLine;
int VAR_parseini(std::string_view text, std::string_view source, std::string_view prefix = {},
                 const std::function<bool(const VarLine&)>& accepts = {});

// The same text line by line, for tools that also want the comments. The views lie in `text`.
struct VarLine
{
    int number;             // from 1
    std::string name;       // SECTION/KEY
    std::string_view value; // as written, with its quotes
    std::string_view comment;
};
struct VarText
{
    std::vector<VarLine> lines;
    int brokenLine = 0; // where reading stopped; 0 for a sound text
};
VarText VAR_readini(std::string_view text);

// KEY=VALUE or -KEY=VALUE, a lone word is 1, KEY= unsets. Remembered: later loads call VAR_applycommandline
// again, so that a switch given for a test holds.
void VAR_setcommandline(std::vector<std::string> words);
void VAR_applycommandline();
// Splits one such word. The name is empty for a word that names nothing; the value's view lies in `word`.
VarLine VAR_readword(std::string_view word);

// Where values come from, for `lab settings`: names the source of every set until the object goes.
class VarSource
{
public:
    explicit VarSource(std::string_view name);
    ~VarSource();
    VarSource(const VarSource&) = delete;
    VarSource& operator=(const VarSource&) = delete;

private:
    std::uint32_t m_previous;
};
struct VarEntry
{
    std::string name, value, source;
};
std::vector<VarEntry> VAR_list(); // by name
