// Collects pictures in rows, as a contact sheet.
#pragma once

#include "forge/shape/picture.h"
#include "lab/view/shown_match.h"

namespace Lab
{

class Strip
{
public:
    static constexpr int kWidth = 480, kHeight = 270, kColumns = 6;

    // Returns the settings that give pictures of this size.
    static std::vector<std::string> settings()
    {
        return {"DISPLAY/WIDTH=" + std::to_string(kWidth), "DISPLAY/HEIGHT=" + std::to_string(kHeight)};
    }

    void add(const Forge::Picture& picture)
    {
        if (m_tiles % kColumns == 0)
        {
            m_sheet.width = kColumns * kWidth;
            m_sheet.height += kHeight;
            m_sheet.pixels.resize(std::size_t(m_sheet.width * m_sheet.height));
        }
        Forge::pastePicture(m_sheet, picture, m_tiles % kColumns * kWidth, m_tiles / kColumns * kHeight);
        m_tiles++;
    }
    void endRow() { m_tiles = (m_tiles + kColumns - 1) / kColumns * kColumns; }
    bool isEmpty() const { return m_tiles == 0; }
    const Forge::Picture& sheet() const { return m_sheet; }

private:
    Forge::Picture m_sheet{};
    int m_tiles = 0;
};

class Arguments;
// Enters the match that --seed and the arguments' settings choose, with all that the game shows around it, in
// pictures of the strip's size. The arguments' settings go before the given ones. Returns null, with a
// message, if that fails.
std::unique_ptr<ShownMatch> enterForStrip(const Arguments& arguments, std::vector<std::string> settings = {});

} // namespace Lab
