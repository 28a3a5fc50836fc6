#include "pres/hud/layout.h"

#include "system/print.h"
#include "system/text.h"

namespace
{

// By HudElementId.
constexpr std::array<std::string_view, std::size_t(HudElementId::count)> kHudGroupNames = {
    "hd_plyrindctrnball",
    "hd_plyrindctrwball",
    "hd_watrmrk1",
    "hd_namebarl",
    "hd_namebarr",
    "hd_IGMl",
    "hd_IGMr",
    "hd_powerl",
    "hd_powerr",
    "hd_fatigue",
    "hd_fatiguer",
    "hd_clock",
    "hd_playericon1",
    "hd_playericon2",
    "hd_playericon3",
    "hd_setplayl",
    "hd_setplayr",
    "hd_FreeKickl",
    "hd_pshootoutteams",
    "hd_penaltyshootout",
    "hd_sniper",
    "hd_sniperleft",
    "hd_sniperright",
    "hd_PC1",
    "hd_PC2",
    "hd_PC3",
    "hd_PC1",
    "hd_PC1",
    "hd_PC1",
    "hd_PC1",
    "hd_notice"};

bool hasName(const System::UGroup& group, std::string_view wanted)
{
    const System::UData* record = group.FindData(kHudNameId);
    if (group.id != kHudGroupId || !record)
        return false;
    const std::span<const char> name = record->values<char>();
    return std::ranges::equal(std::string_view(name.begin(), std::ranges::find(name, '\0')), wanted, {},
                              System::lowerCase, System::lowerCase);
}

bool isSound(const HudPrimitive& primitive)
{
    return std::isfinite(primitive.x + primitive.y + primitive.width + primitive.height);
}

std::optional<HudElement> readElement(const System::UGroup& group)
{
    const System::UData* anchor = group.FindData(kHudAnchorId);
    if (!anchor || anchor->values<HudPoint>().empty())
        return {};
    HudElement element{anchor->values<HudPoint>()[0]};
    while (const System::UData* record =
               group.FindData(kHudPrimitiveId + std::uint32_t(element.primitives.size())))
    {
        const auto stored = record->values<HudPrimitive>();
        if (stored.empty() || !isSound(stored[0]) || element.primitives.size() == kMostHudPrimitives)
            return {};
        element.primitives.push_back(stored[0]);
    }
    return std::isfinite(element.anchor.x + element.anchor.y) ? std::optional(element) : std::nullopt;
}

void preparePrimitive(HudPrimitive& primitive, std::vector<TextureCode>& codes)
{
    primitive.scaleX = primitive.scaleY = 1;
    primitive.rotation = 0;
    primitive.centred = 0;
    if (primitive.isText())
        return;
    std::ranges::transform(primitive.textureCode, primitive.textureCode.begin(), System::lowerCase);
    const TextureCode code = SGRTEX_code({primitive.textureCode.data(), primitive.textureCode.size()});
    primitive.textureIndex = std::int32_t(std::ranges::find(codes, code) - codes.begin());
    if (primitive.textureIndex == std::ssize(codes))
        codes.push_back(code);
}

} // namespace

HudLayout HUD_onFileLoaded(std::span<std::byte> file)
{
    HudLayout layout;
    const System::UGroup* root = System::UGroup::Relocate(file, kHudFile);
    if (!root)
        return layout;
    std::string faulty;
    for (std::size_t i = 0; i < kHudGroupNames.size(); i++)
    {
        const auto groups = root->groups();
        const auto group =
            std::ranges::find_if(groups, [&](const auto& g) { return hasName(g, kHudGroupNames[i]); });
        if (const auto element = group == groups.end() ? std::nullopt : readElement(*group))
            layout.elements[i] = *element;
        else
            (faulty += ' ') += kHudGroupNames[i];
        for (HudPrimitive& primitive : layout.elements[i].primitives)
            preparePrimitive(primitive, layout.textureCodes);
    }
    if (!faulty.empty())
        PRINT_message("HUD_onFileLoaded - %s has missing or damaged groups:%s\n", kHudFile, faulty.c_str());
    return layout;
}

HudScreen HUD_measureScreen(int width, int height, ScreenRect safeFrame)
{
    constexpr float kFewestRows = kHudReferenceHeight, kMostRows = 768;
    const float scale = float(height) / std::clamp(float(height), kFewestRows, kMostRows);
    return {scale, float(width) / scale, float(height) / scale, {float(safeFrame.x), float(safeFrame.y)}};
}

HudPoint HUD_placeAnchor(HudPoint anchor, const HudScreen& screen)
{
    constexpr float kCentralBand = 128, kQuarterHeight = 120, kUsualMargin = 20;
    const float extraWidth = screen.width - kHudReferenceWidth,
                extraHeight = screen.height - kHudReferenceHeight;
    HudPoint at{anchor.x + kHudReferenceWidth / 2, kHudReferenceHeight / 2 - anchor.y};
    const bool central = std::fabs(anchor.x) < kCentralBand && extraHeight >= 0;
    if (anchor.y < 0)
        at.y += central && anchor.y > -kQuarterHeight ? extraHeight / 2 : extraHeight;
    if (central && anchor.y < kQuarterHeight)
        at.x += extraWidth / 2;
    else if (!central && anchor.x > 0 && extraHeight >= 0)
        at.x += extraWidth;

    const auto inset = [](float& place, float size, float margin)
    {
        if (place < size * 0.333f || place > size * 0.666f)
            place += place < size / 2 ? margin - kUsualMargin : kUsualMargin - margin;
    };
    inset(at.x, screen.width, screen.safeMargin.x);
    inset(at.y, screen.height, screen.safeMargin.y);
    return at;
}
