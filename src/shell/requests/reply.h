// Builds a data handler's reply, "name=value&name=value", whose entries become variables of the movie that
// asked. Names and values are escaped. The indexed functions append the index to the name: "team3".
#pragma once

#include "system/text.h"

using FeReply = System::VornString;

// Replaces "%", "&", "+" and "=" by "%25", "%26", "%2B" and "%3D".
std::string FEREPLY_escape(std::string_view text);

void FEREPLY_addString(FeReply& reply, std::string_view name, std::string_view value);
void FEREPLY_addInt(FeReply& reply, std::string_view name, std::int32_t value);
void FEREPLY_addBool(FeReply& reply, std::string_view name, bool value);
void FEREPLY_addFloat(FeReply& reply, std::string_view name, float value);
void FEREPLY_addWide(FeReply& reply, std::string_view name, std::u16string_view value);

// For what people have written: a text that begins with "$" is shown as it stands, and names no text of the
// game.
void FEREPLY_addPlainText(FeReply& reply, std::string_view name, std::string_view value);

void FEREPLY_addIndexedString(FeReply& reply, std::string_view prefix, int index, std::string_view value);
void FEREPLY_addIndexedInt(FeReply& reply, std::string_view prefix, int index, std::int32_t value);
void FEREPLY_addIndexedBool(FeReply& reply, std::string_view prefix, int index, bool value);
void FEREPLY_addIndexedFloat(FeReply& reply, std::string_view prefix, int index, float value);
void FEREPLY_addIndexedWide(FeReply& reply, std::string_view prefix, int index, std::u16string_view value);

// A cell of a table, by its row and column: "r3c1". The movies' `table` reads them.
void FEREPLY_addCell(FeReply& reply, int row, int column, std::string_view value);
void FEREPLY_addCell(FeReply& reply, int row, int column, std::int32_t value);
void FEREPLY_addTableSize(FeReply& reply, int rows, int columns); // "ITEMS" and "COLUMNS"

FeReply FEREPLY_withInt(std::string_view name, std::int32_t value); // a reply of one entry
