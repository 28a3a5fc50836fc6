#include "lab/view/view_sheets.h"

namespace Lab
{

static std::vector<const ViewSheet*>& viewSheets()
{
    static std::vector<const ViewSheet*> s_sheets;
    return s_sheets;
}

ViewSheet::ViewSheet(std::string_view sheetName, std::string_view sheetSummary, Take takeTiles)
    : name(sheetName), summary(sheetSummary), take(takeTiles)
{
    viewSheets().push_back(this);
}

const ViewSheet* findViewSheet(std::string_view name)
{
    const auto found = std::ranges::find(viewSheets(), name, &ViewSheet::name);
    return found == viewSheets().end() ? nullptr : *found;
}

void listViewSheets()
{
    std::ranges::sort(viewSheets(), {}, &ViewSheet::name);
    for (const ViewSheet* sheet : viewSheets())
        std::printf("  %-10s %s\n", std::string(sheet->name).c_str(), std::string(sheet->summary).c_str());
}

Forge::Picture halvePicture(const Forge::Picture& picture)
{
    constexpr std::uint32_t kUpperSixBits = 0xFCFCFCFC, kOpaque = 0xFF000000;
    Forge::Picture half = {picture.width / 2, picture.height / 2, {}};
    const auto quarter = [&](int x, int y)
    { return (picture.pixels[y * picture.width + x] & kUpperSixBits) >> 2; };
    for (int y = 0; y < 2 * half.height; y += 2)
        for (int x = 0; x < 2 * half.width; x += 2)
            half.pixels.push_back(
                kOpaque | (quarter(x, y) + quarter(x + 1, y) + quarter(x, y + 1) + quarter(x + 1, y + 1)));
    return half;
}

Forge::Picture makeSheet(const std::vector<Forge::Picture>& tiles)
{
    constexpr int kColumns = 3;
    const int width = tiles[0].width, height = tiles[0].height, rows = (int(tiles.size()) - 1) / kColumns + 1;
    Forge::Picture sheet = {kColumns * width, rows * height, {}};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    for (int i = 0; i < int(tiles.size()); ++i)
        Forge::pastePicture(sheet, tiles[i], i % kColumns * width, i / kColumns * height);
    return sheet;
}

} // namespace Lab
