// What content/settings must look like: one line a setting,
//
//     NAME = value // unit, lowest..highest, what it does
//
// and each name in one file only. A text has "any" for its range. "NAME =" without a value says that the
// setting exists and is not set. Files in content/settings/pc hold what belongs to this kind of machine, the
// others what belongs to the game.
//
// Sections that all have the same names are written as one file NAME.table: a line of sections, then
//
//     NAME value value … // unit, lowest..highest, what it does
#pragma once

#include <span>
#include <string>
#include <vector>

namespace Forge
{

struct SettingsFile
{
    std::string name, text;
};

std::vector<SettingsFile> splitTable(const SettingsFile& table); // a text of settings for each section

// Everything that is wrong, a line each: "content/settings/ball.ini:12: …".
std::vector<std::string> checkSettings(std::span<const SettingsFile> files);

} // namespace Forge
