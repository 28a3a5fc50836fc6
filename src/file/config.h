// Where settings come from when the program starts. A player keeps settings of their own in "user.ini" in the
// save folder: lines like INJURY_PERCENTAGE = 10. The options that a profile keeps are put in force later and
// win over that file, or what is chosen in the menus would be forgotten at the next start.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// The program's start calls this once files can be read. Later sources win:
//   data/cmn/ini.big, data/cmn/ini_pc.big    the game's own values, made from content/settings; it cannot do
//                                            without them
//   config.dat, common.ini, ai.ini, sku.ini, product.ini, locale.ini, demo.ini, user.ini
//                                            all optional; first those of the install folder, then the
//                                            player's
//   the words of the command line            also read first: they may name the save folder
// In user.ini and on the command line, an unknown name gets a warning, and a value that does not fit its
// setting (setting_rules.h) is reported and ignored. So is an invalid line of user.ini; of the other files,
// one with an invalid line is ignored as a whole.
void CONFIG_load(std::vector<std::string> commandLine);

// The texts in the two archives, in order; `lab settings` shows their comments. Ends the program when one is
// missing.
struct ConfigText
{
    std::string source, text;
};
std::vector<ConfigText> CONFIG_readarchives();

// Returns the range that content/settings gives the setting, or null. The name is in upper case. CONFIG_load
// has read them.
class SettingRule;
const SettingRule* CONFIG_findrule(std::string_view name);

// Settings for a part of the program that loads its own; the command line still wins. False when the file is
// missing or damaged.
bool VAR_loadinifile(std::string_view path, std::string_view prefix = {});
