// Lets the overlays keep localised texts without asking the database in every frame: an entry is fetched
// again only when its text id or the text language has changed.
#pragma once

#include "db/texts.h"

struct QueryString
{
    std::array<char, 128> text = {}; // UTF-8, always terminated
    std::optional<std::int32_t> id;  // none until it is filled
    const char* language = nullptr;  // the language setting's text at the last fetch; each change has its own
};

// Returns true if the entry's text was fetched again. A text that is too long is cut at a character boundary.
bool RMINDICATOR_cacheText(TextId text, QueryString& entry);

inline void RMINDICATOR_resetQueryString(QueryString& entry)
{
    entry = {};
}

inline bool RMINDICATOR_isQueryStringFilled(const QueryString& entry)
{
    return entry.id.has_value();
}

// Returns an empty entry that lives until RMINDICATOR_freeQueryStrings.
QueryString& RMINDICATOR_newQueryString();
void RMINDICATOR_freeQueryStrings();
