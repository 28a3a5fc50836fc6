// Validation of a sequence bank, for the reader and the writer of bank files.
#pragma once

#include "anim/bank/bank_file.h"

namespace Animation
{

// Resolves the file's indices to items and checks that every item can be played. Returns a description of the
// first fault, or "" when the bank is sound.
std::string ANIM_checkBankFile(BankFile& bank);
// Computes the table BankFile::firstItems from the items.
std::vector<std::int32_t> ANIM_findFirstItems(const BankFile& bank);

} // namespace Animation
