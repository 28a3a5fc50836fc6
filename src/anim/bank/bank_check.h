// Whether what a file says makes a bank. For the reader and writer of bank files.
#pragma once

#include "anim/bank/bank_file.h"

namespace Animation
{

// Makes items of the file's indices, and sees to it that everything can be played. What is wrong, "" when the
// bank is sound.
std::string ANIM_checkBankFile(BankFile& bank);
// As BankFile::firstItems.
std::vector<std::int32_t> ANIM_findFirstItems(const BankFile& bank);

} // namespace Animation
