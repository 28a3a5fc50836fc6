// A sound bank as people write it, one text file a bank; content/sound/README.md describes the lines.
#pragma once

#include "forge/sound/sound_bank.h"
#include "forge/sound/sound_line.h"

#include <functional>

namespace Forge
{

struct BankText
{
    std::vector<std::string> soundNames; // takes of one sound follow each other under its name
    std::vector<BankSample> samples;
    std::vector<BankSound> sounds;
    std::vector<std::string> streamNames; // of samples that are streamed, and are in no bank
    std::vector<BankSample> streams;
};
// `read` gives the files that the text names. Throws Forge::Error with name and line.
using ReadFile = std::function<std::vector<std::byte>(const std::string&)>;
BankText readBankText(std::string_view text, std::string_view name, const ReadFile& read);
BankText readBankLines(std::span<SoundLine> lines, const ReadFile& read);

} // namespace Forge
