// Sheets of pictures that `lab view NAME` shows beside its single shots. Each registers itself from its own
// file:
//
//     static const Lab::ViewSheet kSheet("rain", "rain by day and night",
//                                        [](const Lab::Arguments& arguments) { … return tiles; });
#pragma once

#include "forge/shape/picture.h"
#include "lab/lab.h"

namespace Lab
{

struct ViewSheet
{
    // Returns the pictures, all of one size, or none if a match could not be entered.
    using Take = std::vector<Forge::Picture> (*)(const Arguments& arguments);
    ViewSheet(std::string_view name, std::string_view summary, Take take);

    std::string_view name, summary;
    Take take;
};
const ViewSheet* findViewSheet(std::string_view name); // null if there is none
void listViewSheets();                                 // prints their names and summaries

Forge::Picture halvePicture(const Forge::Picture& picture);
// Puts the pictures side by side, three in a row.
Forge::Picture makeSheet(const std::vector<Forge::Picture>& tiles);

} // namespace Lab
