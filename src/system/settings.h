// Named settings: all options, tunables and switches of the program. Names are paths with "/" between levels
// ("OPTIONS/HALF_LENGTH"). They are stored in upper case, but found in any case. Main thread only; for other
// threads, the main thread copies values into atomics.
//
// A setting that nobody has set reads as 0, 0.0 or null: defaults belong in content/settings/, not in the
// code.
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
    std::int32_t integer = 0; // for the types raw and integer
    float floating = 0;       // for the type floating
    std::string text;         // for the types string and blob
    void* pointer = nullptr;  // for the type pointer

    static VarValue ofInt(std::int32_t value) { return {VarType::integer, value, 0, {}, nullptr}; }
    static VarValue ofFloat(float value) { return {VarType::floating, 0, value, {}, nullptr}; }
    static VarValue ofString(std::string_view value)
    {
        return {VarType::string, 0, 0, std::string(value), nullptr};
    }
    static VarValue ofPointer(void* value) { return {VarType::pointer, 0, 0, {}, value}; }
};

std::string VAR_normalname(std::string_view name); // the name in upper case, as it is stored

// Reading. A float read as an integer is truncated; a text reads as 0.
std::int32_t VAR_getint(std::string_view name);
float VAR_getfloat(std::string_view name);
// Returns null for a number. The text stays valid until the program ends; setting a new value gives it a new
// address.
const char* VAR_getstring(std::string_view name);
bool VAR_exists(std::string_view name);
// Formats with "%d", "%.4f", or as the text; "" if it isn't set.
std::string VAR_format(std::string_view name);

// Writing. Updates the bound globals, then calls the change callback. If the callback sets the same setting,
// that value counts, but the callback isn't called again.
void VAR_set(std::string_view name, const VarValue& value);
void VAR_setint(std::string_view name, std::int32_t value);
void VAR_setfloat(std::string_view name, float value);
void VAR_setstring(std::string_view name, std::string_view value);
void VAR_unset(std::string_view name); // removes the value; bound globals get back what they held before
// Sets a value temporarily: VAR_popint() restores the previous state, even if there was no value.
void VAR_pushint(std::string_view name, std::int32_t value);
void VAR_popint(std::string_view name);

// Binds a global variable, so that it always has the setting's value. A setting can have any number of them.
// If the setting has no value, VAR_bindint() sets it to 0, while VAR_bind() leaves the global unchanged until
// a value is set.
void VAR_bindint(std::string_view name, std::int32_t* global);
void VAR_bind(std::string_view name, std::int32_t* global);
void VAR_bind(std::string_view name, float* global);
void VAR_unbind(const void* global); // must be called before the global is destroyed

// Marks a name in a table, if a loop reads or binds the table's settings. `lab settings --missing` finds the
// names that the code uses by the VAR_ calls around them.
constexpr std::string_view VAR_name(std::string_view name)
{
    return name;
}

using VarCallback = std::function<void(std::string_view name, const VarValue& value)>;
using VarHook = std::function<std::int32_t(std::string_view name, std::int32_t stored)>;
void VAR_setcallback(std::string_view name, VarCallback callback); // null removes it
// VAR_getint() returns the hook's result; null removes it.
void VAR_sethook(std::string_view name, VarHook hook);

// Functions that a setting's text can call: NAME(argument, argument). A call of an unknown function stays a
// text.
using VarFunction = std::function<VarValue(const std::vector<std::string>& arguments)>;
void VAR_setfunction(std::string_view name, VarFunction function);

// Converts a text to a value: an integer (decimal or 0x), a float, the result of a function call, or else a
// string. A quoted text is always a string.
VarValue VAR_parsevalue(std::string_view text);

// Reads ini text: [section], key = value, // comments. Sets PREFIX/SECTION/KEY and returns the number of
// entries. "key =" without a value removes what an earlier source set; key = "" sets an empty text. If a line
// is invalid, nothing is set: the call logs the source's name and the line, and returns -1. With `accepts`,
// for a player's own file, it skips such lines, and entries for which `accepts` returns false. Settings that
// are loaded after the program's start must be followed by VAR_applycommandline().
struct VarLine;
int VAR_parseini(std::string_view text, std::string_view source, std::string_view prefix = {},
                 const std::function<bool(const VarLine&)>& accepts = {});

// Reads the same text line by line, for tools that also need the comments. The views refer to `text`.
struct VarLine
{
    int number;             // counted from 1
    std::string name;       // SECTION/KEY
    std::string_view value; // as written, including quotes
    std::string_view comment;
};
struct VarText
{
    std::vector<VarLine> lines;
    int brokenLine = 0; // number of the first invalid line; 0 if there is none
};
VarText VAR_readini(std::string_view text);

// Sets KEY=VALUE or -KEY=VALUE; a word alone sets 1, and KEY= removes the value. The words are kept, and
// VAR_applycommandline() applies them again after settings were loaded, so that the command line always wins.
void VAR_setcommandline(std::vector<std::string> words);
void VAR_applycommandline();
// Splits one such word. The name is empty if the word is invalid. The value's view refers to `word`.
VarLine VAR_readword(std::string_view word);

// While such an object exists, everything that is set is recorded as coming from this source, for `lab
// settings`.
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
std::vector<VarEntry> VAR_list(); // sorted by name
