/*
 * Reads and changes the picture's settings, and writes those that differ from the last known state
 * into user.ini. A change takes effect in the settings at once, while the file follows when
 * PICTURE_saveOptions() is called. That compares the present values with savedValues(), place by
 * place in the order of kPictureSettings, and hands the differences to a background job. If the
 * job fails, the remembered values are voided so that a later save writes again.
 */
#include "save/picture_options.h"

#include "file/files.h"
#include "file/paths.h"
#include "save/saved_files.h"
#include "system/settings.h"

#include <algorithm>
#include <cmath>

namespace
{

constexpr std::string_view kPictureSettings[] = {VAR_name("DISPLAY/WIDTH"), VAR_name("DISPLAY/HEIGHT"),
                                                 VAR_name("DISPLAY/WINDOWED"), VAR_name("DISPLAY/GAMMA"),
                                                 VAR_name("OPTIONS/QUALITY")};

// Each level of brightness multiplies the gamma by the same factor, from about 0.56 to 1.8.
constexpr int kNeutralBrightness = 5, kHighestBrightness = 10;
constexpr float kGammaPerLevel = 1.125f;

// What user.ini holds, or would hold if anything had been changed.
std::vector<std::string>& savedValues()
{
    static std::vector<std::string> values;
    return values;
}

// Has one value for each name in kPictureSettings, in the same order, which the comparison by
// index relies on.
std::vector<std::string> presentValues()
{
    std::vector<std::string> values;
    for (const std::string_view name : kPictureSettings)
        values.push_back(VAR_format(name));
    return values;
}

// Must run before the first change, or the changed values would pass for those in the file and
// never be written.
void rememberSavedValues()
{
    if (savedValues().empty())
        savedValues() = presentValues();
}

using ChangedSettings = std::vector<std::pair<std::string_view, std::string>>;

// Runs on a worker, after the changes before it. False if the file cannot be read or written: it is as it
// was.
bool changeFile(const std::string& path, const ChangedSettings& changed)
{
    // Without a file the text starts empty, and saving creates it.
    std::string text;
    if (FILE_exists(path))
    {
        std::optional<std::string> present = FILE_readtext(path);
        if (!present)
            return false;
        text = std::move(*present);
    }
    for (const auto& [name, value] : changed)
        text = PICTURE_replaceSetting(text, name, value);
    return FILE_save(path, text.data(), text.size());
}

} // namespace

PictureOptions PICTURE_getOptions()
{
    // The lower bound keeps the logarithm finite for a gamma of 0 or less.
    const float gamma = std::max(VAR_getfloat("DISPLAY/GAMMA"), 0.01f);
    // The inverse of the power in PICTURE_setOptions(): a gamma of 1 gives level 5, and 1.8 gives
    // 5 + 5 = 10. A gamma beyond the scale ends at 0 or 10.
    const int brightness = kNeutralBrightness + int(std::lround(std::log(gamma) / std::log(kGammaPerLevel)));
    return {VAR_getint("DISPLAY/WIDTH"), VAR_getint("DISPLAY/HEIGHT"), VAR_getint("DISPLAY/WINDOWED") == 0,
            std::clamp(brightness, 0, kHighestBrightness)};
}

void PICTURE_setOptions(const PictureOptions& options)
{
    rememberSavedValues();
    const PictureOptions now = PICTURE_getOptions();
    if (options.width != now.width || options.height != now.height)
    {
        VAR_setint("DISPLAY/WIDTH", options.width);
        VAR_setint("DISPLAY/HEIGHT", options.height);
    }
    if (options.fullScreen != now.fullScreen)
        VAR_setint("DISPLAY/WINDOWED", !options.fullScreen);
    // A gamma between two levels survives as long as the level is not changed: 1.05 reads as level
    // 5, and setting 5 leaves it at 1.05. Level 7 sets 1.125 squared, about 1.27.
    if (options.brightness != now.brightness)
        VAR_setfloat("DISPLAY/GAMMA",
                     std::pow(kGammaPerLevel, float(std::clamp(options.brightness, 0, kHighestBrightness) -
                                                    kNeutralBrightness)));
}

void PICTURE_saveOptions()
{
    rememberSavedValues();
    const std::vector<std::string> now = presentValues();
    if (now == savedValues())
        return;
    ChangedSettings changed;
    for (std::size_t i = 0; i < now.size(); ++i)
        if (now[i] != savedValues()[i])
            changed.emplace_back(kPictureSettings[i], now[i]);
    // Set before the file is written, so that another save in the meantime does not queue the same
    // changes again.
    savedValues() = now;
    SAVE_runInBackground([path = APP_getsavefolder() + "/user.ini", changed]
                         { return changeFile(path, changed); },
                         [](bool written)
                         {
                             if (!written)
                             {
                                 // Filled with empty strings rather than cleared:
                                 // rememberSavedValues() would fill an empty list with the present
                                 // values, and the failed changes would count as saved.
                                 savedValues().assign(std::size(kPictureSettings), {}); // tried again
                                 GUI::GUIO::Get().problem = GUI::SaveProblem::notWritten;
                             }
                         });
}

std::string PICTURE_replaceSetting(std::string_view iniText, std::string_view name, std::string_view value)
{
    std::string text(iniText);
    const VarText read = VAR_readini(text);
    // The last line with a name counts. The views of the lines lie in the text.
    const auto line = std::ranges::find(read.lines.rbegin(), read.lines.rend(), name, &VarLine::name);
    // Only the characters of the value are exchanged, so the rest of the file, with its order and
    // spacing, stays as it was.
    if (line != read.lines.rend())
        return text.replace(std::size_t(line->value.data() - text.data()), line->value.size(), value);
    // Before the first section, which would change the name.
    return std::string(name).append(" = ").append(value).append("\n").append(text);
}
