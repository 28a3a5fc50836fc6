#include "render/modules/ad_boards.h"

#include "system/text.h"

namespace
{

// All boards scroll together.
struct AdBoards
{
    std::vector<Vector4*> textureOffsets;
    int page = 0;
    std::optional<float> scrollStart; // the frame in which the last scroll began
    bool scrolling = false, nextRequested = false;
};
AdBoards s_adBoards;

} // namespace

void RM_initAdBoards(const Model& stadium)
{
    s_adBoards = {};
    for (const ModelSymbol& symbol : stadium.GetSymbols())
        if (System::matchesWildcard("Coordinate4::*Layer??_STDCULL*_*::UVOffset?", symbol.name.get()) ||
            System::matchesWildcard("Coordinate4::sortgroup*::UVOffset?", symbol.name.get()))
            for (Vector4& offset : symbol.items<Vector4>())
                s_adBoards.textureOffsets.push_back(&offset);
}

void RM_updateAdBoards(float frame)
{
    constexpr int kPages = 3;
    constexpr float kScrollFrames = 120, kPageFrames = 900;
    AdBoards& boards = s_adBoards;
    // A replay or a restarted match turns the clock back.
    if (!boards.scrolling &&
        (boards.nextRequested || !boards.scrollStart || std::abs(frame - *boards.scrollStart) > kPageFrames))
    {
        boards.scrollStart = frame;
        boards.scrolling = true;
        boards.nextRequested = false;
    }
    if (!boards.scrolling)
        return;
    const float progress = (frame - *boards.scrollStart) / kScrollFrames;
    for (Vector4* offset : boards.textureOffsets)
        offset->y = (float(boards.page) + std::clamp(progress, 0.0f, 1.0f)) / kPages;
    boards.scrolling = progress >= 0 && progress <= 1;
    if (progress > 1)
        boards.page = (boards.page + 1) % kPages;
}

void RM_nextAdBoardPage()
{
    s_adBoards.nextRequested = true;
}

void RM_freeAdBoards()
{
    s_adBoards = {};
}
