#include "render/frame/text_cache.h"

#include "system/settings.h"

#include <deque>

static std::deque<QueryString> s_queryStrings;

bool RMINDICATOR_cacheText(TextId text, QueryString& entry)
{
    const char* const language = VAR_getstring("OPTIONS/TEXT_LANGUAGE");
    if (entry.id == text.id && entry.language == language)
        return false;
    const System::VornString fetched = DB::GetLocalizedText(text);
    const auto isContinuationByte = [](char byte) { return (byte & 0xC0) == 0x80; };
    std::size_t length = std::min(fetched.size(), entry.text.size() - 1);
    while (length > 0 && isContinuationByte(fetched[length]))
        --length;
    entry = {.id = text.id, .language = language};
    fetched.copy(entry.text.data(), length);
    return true;
}

QueryString& RMINDICATOR_newQueryString()
{
    return s_queryStrings.emplace_back();
}

void RMINDICATOR_freeQueryStrings()
{
    s_queryStrings.clear();
}
