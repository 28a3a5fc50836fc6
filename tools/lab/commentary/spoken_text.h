// What the commentator's recordings say, for subjects that print it.
#pragma once

#include "audio/commentary/speech.h"

#include <map>
#include <string>

namespace Lab
{

class SpokenTexts
{
public:
    SpokenTexts(); // reads data/locale/lines_eng.txt, which forge writes beside the recordings
    const std::string& of(const SpchSample& fragment) const;

private:
    std::map<std::tuple<int, int, int>, std::string> m_texts; // by id, sub-id and recording
};

} // namespace Lab
