/*
 * Reads and writes both lighting text formats. Each format has one walk over its values that
 * serves both directions, so that names and order agree. The irradiance file goes by position: a
 * list of lines with pointers into the struct is matched with the text, line by line. The light
 * sets go by key: the text is gathered into a map, in which the walk looks up each key.
 */
#include "render/format/light_files.h"

#include "render/format/text_lines.h"
#include "system/number.h"
#include "system/settings.h"

namespace
{

// One line of an irradiance file: a keyword, which may be empty, and values with commas between them. A line
// without values is skipped.
struct IrradianceLine
{
    std::string keyword;
    // These point into the listed IrradianceFile, which must outlive them. readIrradianceLine has
    // room for three.
    std::vector<float*> values;
};

std::vector<IrradianceLine> listIrradianceLines(IrradianceFile& file)
{
    // This order is that of the file. The blank after a keyword separates it from the number in
    // writing, and matches any run of white space in reading.
    std::vector<IrradianceLine> lines = {{"irradMultiplierLow ", {&file.irradMultiplierLow}},
                                         {"irradMultiplierHigh ", {&file.irradMultiplierHigh}},
                                         {"irradMultiplierLowPos ", {&file.irradMultiplierLowPos}},
                                         {"irradMultiplierHighPos ", {&file.irradMultiplierHighPos}},
                                         {"rimShadowBias ", {&file.rimShadowBias}},
                                         {"shadowScaleR ", {&file.shadowScale.x}},
                                         {"shadowScaleG ", {&file.shadowScale.y}},
                                         {"shadowScaleB ", {&file.shadowScale.z}},
                                         {"shadowToneDown ", {&file.shadowToneDown}},
                                         {"irradianceScale ", {&file.irradianceScale}},
                                         {"x0 ", {&file.x0}},
                                         {"x1 ", {&file.x1}},
                                         {"z0 ", {&file.z0}},
                                         {"z1 ", {&file.z1}},
                                         {"z2 ", {&file.z2}},
                                         {}};
    for (IrradianceBlock& block : file.zoneBlocks)
    {
        for (Vector4& coefficient : block)
            lines.push_back({"", {&coefficient.x, &coefficient.y, &coefficient.z}});
        lines.emplace_back();
    }
    for (Vector4& coefficient : file.baseBlock)
        lines.push_back({"", {&coefficient.w}});
    return lines;
}

void readIrradianceLine(const std::string& text, const IrradianceLine& line)
{
    std::array<float, 3> read;
    const int count =
        std::sscanf(text.c_str(), (line.keyword + "%f, %f, %f").c_str(), &read[0], &read[1], &read[2]);
    // `count` tells how many elements of `read` are set: "0.5, 0.2" gives 2 and leaves the third
    // value alone, and a wrong keyword gives 0. For an empty text it is negative, hence the signed
    // comparison.
    for (std::size_t i = 0; i < line.values.size() && int(i) < count; ++i)
        if (std::isfinite(read[i]))
            *line.values[i] = read[i];
}

// Calls visit(key, value) for each value of the sets, with keys such as "COL_0_2_1".
void forEachLightValue(auto& sets, auto visit)
{
    const auto visitVectors = [&](const char* kind, std::size_t set, auto& vectors)
    {
        for (std::size_t light = 0; light < vectors.size(); ++light)
        {
            // The numbers are set, light and component: "COL_0_2_1" is the green of the third
            // light in the first set.
            const std::string key = kind + std::to_string(set) + "_" + std::to_string(light);
            visit(key + "_0", vectors[light].x);
            visit(key + "_1", vectors[light].y);
            visit(key + "_2", vectors[light].z);
        }
    };
    for (std::size_t set = 0; set < sets.size(); ++set)
    {
        visitVectors("COL_", set, sets[set].colours);
        visitVectors("DIR_", set, sets[set].directions);
    }
}

} // namespace

bool IRRAD_readFile(std::string_view text, IrradianceFile& file)
{
    TextLines lines(text);
    for (const IrradianceLine& line : listIrradianceLines(file))
    {
        // An entry without values takes a line of the text too, which keeps the blocks behind it
        // in step.
        const std::optional<std::string> read = lines.next();
        if (!read)
            return false;
        readIrradianceLine(*read, line);
    }
    return true;
}

std::string IRRAD_writeFile(const IrradianceFile& file)
{
    // The list needs pointers to floats that may change, so it is made from a copy.
    IrradianceFile copy = file;
    std::string text;
    for (const IrradianceLine& line : listIrradianceLines(copy))
    {
        text += line.keyword;
        // This compares addresses, not numbers, so equal values still get their commas.
        for (const float* value : line.values)
            text += (value == line.values.front() ? "" : ", ") + std::to_string(*value);
        text += '\n';
    }
    return text;
}

// The values do not pass through the settings, where those of one file would outlive it.
void LIGHTS_readSets(std::string_view text, StadiumLightSets& sets)
{
    std::map<std::string, float> given;
    // Of several lines with the same name the last one with a finite number counts.
    for (const VarLine& line : VAR_readini(text).lines)
        if (const auto value = NUMBER_read<float>(line.value); value && std::isfinite(*value))
            given[VAR_normalname(line.name)] = *value;
    forEachLightValue(sets,
                      [&](const std::string& key, float& value)
                      {
                          if (const auto found = given.find("LIGHTS/" + key); found != given.end())
                              value = found->second;
                      });
    // This waits until all components are in, because the text may replace just one of the three.
    // Colours are left alone, since their length is the strength of the light.
    for (StadiumLightSet& set : sets)
        std::ranges::transform(set.directions, set.directions.begin(), VEC3_normalize);
}

std::string LIGHTS_writeSets(const StadiumLightSets& sets)
{
    // This section gives the keys the "LIGHTS/" under which LIGHTS_readSets looks them up.
    std::string text = "[LIGHTS]\n";
    forEachLightValue(sets, [&](const std::string& key, float value)
                      { text += key + " = " + std::to_string(value) + "\n"; });
    return text;
}
