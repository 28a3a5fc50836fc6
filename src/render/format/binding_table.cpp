/*
 * Turns the names that a scene uses, such as player[3].pose, into addresses within gMatchSetup or
 * into functions. SCENEBIND_lookup asks the modules that have joined and then an index, which is
 * built once, on the first name that no module knows. A Binder carries the name down through the
 * setup's structures and enters each field under the name it has in the code. The index keeps
 * addresses, not values, so later changes of the setup are seen through bindings already handed
 * out.
 */
#include "render/format/binding_table.h"

#include "render/scene/match_setup.h"

#include <map>
#include <ranges>

namespace
{

// clang-format off
constexpr const char* kModuleFunctionNames[] = {
    "RMPITCH_init", "RMPITCH_render", "RMPITCH_purge",
    "RMSTADIUM_init", "RMSTADIUM_render", "RMSTADIUM_purge",
    "RMPLAYER_init", "RMPLAYER_render", "RMPLAYER_purge",
    "RMSOFTSHADOW_init", "RMSOFTSHADOW_render", "RMSOFTSHADOW_purge",
    "RMGRASS_init", "RMGRASS_render", "RMGRASS_purge",
    "RMRAIN_init", "RMRAIN_render", "RMRAIN_purge",
    "RMNET_init", "RMNET_render", "RMNET_purge",
    "RMPARTICLES_render",
    "RMLINE_init", "RMLINE_render", "RMLINE_purge",
    "RMCORNER_init", "RMCORNER_render", "RMCORNER_purge",
    "RMCLOCK_init", "RMCLOCK_render", "RMCLOCK_purge",
    "RMINDICATOR_init", "RMINDICATOR_render", "RMINDICATOR_purge",
    "RMSCREENFX_init", "RMSCREENFX_render", "RMSCREENFX_renderSkyFog", "RMSCREENFX_purge",
    "RMINDICATORONFIELD_init", "RMINDICATORONFIELD_render", "RMINDICATORONFIELD_cleanup",
    "RMDRAWONFIELD_init", "RMDRAWONFIELD_cleanup",
    "RMFLAG_init", "RMFLAG_render",
    "RMFONTBUFFER_init", "RMFONTBUFFER_render",
    "RMTROPHY_init", "RMTROPHY_render",
    "RMTV_Init_Textures", "RMTV_Purge_Textures",
    "RMTransitions_Init_Textures", "RMTransitions_Purge_Textures",
    "RMBALLSHADOW_render",
    "RMCAMERAOP_setForPitch", "RMCAMERAOP_resetToDefault"};

// These mark stages of the loading. The game has nothing to do at any of them.
constexpr const char* kLoadCallbackNames[] = {
    "LOADCB_initscene", "LOADCB_initPSscene", "LOADCB_initstadium", "LOADCB_loadAuxBigs",
    "LOADCB_beginPlayers", "LOADCB_donehometeam", "LOADCB_doneawayteam", "LOADCB_doneplayers",
    "LOADCB_doneinitscene", "LOADCB_purgescene"};
// clang-format on

constexpr const char* kTeamIndices[] = {"[WV_TEAM_HOME]", "[WV_TEAM_AWAY]"};
// The brackets are part of the name. The place in the list is the side, 0 for home and 1 for away.
constexpr const char* kCrowdIndices[] = {"[WV_CROWD_HOME]", "[WV_CROWD_AWAY]"};
// An entry's place is the second index of nBannerAssignment, so [WV_BANNER_FLAGA] leads to element
// 3 and the order may not change on its own.
constexpr const char* kBannerIndices[] = {"[WV_BANNER_BANNERA]", "[WV_BANNER_BANNERB]", "[WV_BANNER_BANNERC]",
                                          "[WV_BANNER_FLAGA]",   "[WV_BANNER_FLAGB]",   "[WV_BANNER_FLAGC]",
                                          "[WV_BANNER_LOGOA]",   "[WV_BANNER_LOGOB]"};
constexpr std::pair<const char*, SceneKitIndex> kKitIndices[] = {
    {"[WV_KIT_HOME]", SceneKitIndex::home},     {"[WV_KIT_HOMEGOALIE]", SceneKitIndex::homeKeeper},
    {"[WV_KIT_AWAY]", SceneKitIndex::away},     {"[WV_KIT_AWAYGOALIE]", SceneKitIndex::awayKeeper},
    {"[WV_KIT_REF]", SceneKitIndex::officials}, {"[WV_KIT_LINESMEN]", SceneKitIndex::officials}};

using BindingIndex = std::map<std::string, SceneBinding, std::less<>>;

// Enters a variable and its parts into the index, under the name that leads to it.
struct Binder
{
    // A reference, so that the Binders made by + and [] fill the same map.
    BindingIndex& index;
    std::string name;

    Binder operator+(std::string_view suffix) const { return {index, name + std::string(suffix)}; }
    Binder operator[](std::size_t i) const { return *this + ("[" + std::to_string(i) + "]"); }
    // The first entry under a name stays; emplace ignores a second one. The variable has to live
    // as long as the index, which is kept to the end of the program.
    void enter(BindingKind kind, void* variable) const { index.emplace(name, SceneBinding{kind, variable}); }

    // The field's type chooses the overload and with it the kind. These take plain references, so
    // a field of another type fails to compile instead of being converted.
    void bind(std::int32_t& variable) const { enter(BindingKind::integer, &variable); }
    void bind(float& variable) const { enter(BindingKind::real, &variable); }
    void bind(Matrix44& variable) const { enter(BindingKind::matrix, &variable); }
    void bind(Vector4& variable) const { enter(BindingKind::colour, &variable); }
    // A whole skeleton is one binding. This overload wins over the array template below, which
    // would name each bone's matrix separately.
    void bind(Matrix44 (&pose)[kScenePoseBones]) const { enter(BindingKind::pose, pose); }
    // A range has no entry of its own, only its two ends under .fNear and .fFar.
    void bind(DetailRange& range) const { bindFields("fNear, fFar", range.fNear, range.fFar); }
    template<class Element, std::size_t count>
    void bind(Element (&elements)[count]) const
    {
        for (std::size_t i = 0; i < count; ++i)
            (*this)[i].bind(elements[i]);
    }

    // `expressions` lists the fields as they are written in the call. Each is named by its last identifier.
    void bindFields(std::string_view expressions, auto&... fields) const
    {
        // Cuts off the text up to the next comma and keeps what follows its last dot or space:
        // "p.transform, p.pose" gives .transform, then .pose. The fold below runs from left to
        // right, so names and fields stay in step. A comma inside an expression would upset that.
        const auto nextName = [&]
        {
            const std::string_view expression = expressions.substr(0, expressions.find(','));
            expressions.remove_prefix(std::min(expression.size() + 1, expressions.size()));
            return "." + std::string(expression.substr(expression.find_last_of(" .") + 1));
        };
        ((*this + nextName()).bind(fields), ...);
    }
};

// Binds each field under its own name, so that a scene's names cannot differ from those in the code.
#define BIND_FIELDS(binder, ...) (binder).bindFields(#__VA_ARGS__, __VA_ARGS__)

// Renaming a field of ScenePlayer renames it for the scenes too, and the old name then finds
// nothing.
void bindPlayer(const Binder& at, ScenePlayer& p)
{
    // The bare name, such as player[0], gives the whole record, beside the entries of its fields.
    at.enter(BindingKind::record, &p);
    BIND_FIELDS(at, p.transform, p.pose, p.shadowTransform, p.bDrawShadow, p.bOnField);
    BIND_FIELDS(at, p.nHeadTypeID, p.nHairTypeHiDetID, p.nHairTypeID, p.nHairTextureID, p.nFacialHairStyleID,
                p.nHairColourID, p.iRenderingKit, p.iCrowdKit, p.iCleatID, p.nJerseyNumber);
    BIND_FIELDS(at, p.bGlovesEnabled, p.bHandsEnabled, p.bSleeveShortCaptain, p.bSleeveShortLeft,
                p.bSleeveShortRight, p.bSleeveLongCaptain, p.bSleeveLongLeft, p.bSleeveLongRight);
    BIND_FIELDS(at, p.bRedCardLeft, p.bRedCardRight, p.bYellowCardLeft, p.bYellowCardRight, p.bFlagLeft,
                p.bFlagRight);
    BIND_FIELDS(at, p.bPCollar, p.bVCollar, p.bSCollar, p.bSCollar2, p.bRCollar, p.bSRCollar, p.bSRCollar2);
    BIND_FIELDS(at, p.bSSocks, p.bHiSocks, p.bLoSocks, p.bSSocks_Slim, p.bHSocks_Slim, p.bLoSocks_Slim);
    BIND_FIELDS(at, p.nAccsColour, p.bAccsBraceletL, p.bAccsBraceletR, p.bAccsEarringL, p.bAccsEarringR,
                p.bAccsFingertapeL, p.bAccsFingertapeR, p.bAccsGoggles, p.bAccsHeadband, p.bAccsKneesockL,
                p.bAccsKneesockR, p.bAccsNecklace, p.bAccsWristtapeL, p.bAccsWristtapeR, p.bAccsAnklesock);
}

void bindPeople(const Binder& root, MatchSceneSetup& setup)
{
    for (std::size_t i = 0; i < kScenePeople; ++i)
        bindPlayer((root + "player")[i], setup.player[i]);
    SceneAllPlayers& all = setup.allplayers;
    BIND_FIELDS(root + "allplayers", all.nPS2KValue, all.nHighLOD, all.high, all.medium, all.low,
                all.superLow, all.headHigh, all.headMedium, all.headLow, all.shadowHigh, all.shadowLow);
    for (const auto& [indexName, index] : kKitIndices)
    {
        SceneKit& kit = setup.kit[std::size_t(index)];
        BIND_FIELDS(root + "kit" + indexName, kit.kitID, kit.crowdKitID, kit.nDryWet);
        // Only the home and away kits offer this name; for the keepers and the officials a lookup
        // of it finds nothing.
        if (index == SceneKitIndex::home || index == SceneKitIndex::away)
            BIND_FIELDS(root + "kit" + indexName, kit.transitionId);
    }
}

void bindStadium(const Binder& at, SceneStadium& s)
{
    BIND_FIELDS(at, s.fLightInterpolation0, s.fLightInterpolation1, s.skytransform, s.nSkyEnable,
                s.nPitchDetailEnable, s.nPitchShadowEnable, s.nCrowdEnable, s.nSLEEnable, s.nTrackEnable,
                s.nCrowdNetsEnable, s.nWhichStadium, s.nWhichBigFile, s.nPS2KValue, s.bPitchLineEnable,
                s.bCornerFlagsEnable);
    // These arrays are bound by hand because their indices are names:
    // stadium.nBannerAssignment[WV_TEAM_AWAY][WV_BANNER_FLAGA] is nBannerAssignment[1][3].
    for (std::size_t side = 0; side < std::size(kTeamIndices); ++side)
    {
        (at + ".nBanner" + kTeamIndices[side]).bind(s.nBanner[side]);
        (at + ".nBannerColour" + kTeamIndices[side]).bind(s.nBannerColour[side]);
        for (std::size_t banner = 0; banner < std::size(kBannerIndices); ++banner)
            (at + ".nBannerAssignment" + kTeamIndices[side] + kBannerIndices[banner])
                .bind(s.nBannerAssignment[side][banner]);
    }
}

void bindSide(const Binder& root, MatchSceneSetup& setup, std::size_t side)
{
    SceneCrowd::Group& crowd = setup.crowd.group[side];
    BIND_FIELDS(root + "crowd.group" + kCrowdIndices[side], crowd.nColour, crowd.nSeatColour,
                crowd.nAttendance, crowd.nCrowdColourWarm, crowd.nAnimationFrame);
    SceneNet& net = setup.net[side];
    BIND_FIELDS(root + "net" + kTeamIndices[side], net.transform, net.nModel, net.bEnable, net.k);

    // The home side's 16th name is the away side's first flag.
    constexpr std::size_t kNamedFlags[] = {16, 11};
    for (std::size_t i = 0; i < kNamedFlags[side]; ++i)
    {
        // One array holds the flags of both sides, while the names count from 0 for each side: the
        // away side's [2] is element kFlagsOfSide + 2.
        SceneSmallFlags::Flag& flag = setup.smallFlags.aFlag[side * SceneSmallFlags::kFlagsOfSide + i];
        const Binder at = (root + "smallFlags.aFlag" + kTeamIndices[side])[i];
        at.enter(BindingKind::record, &flag);
        BIND_FIELDS(at, flag.transform, flag.nWhichFlag);
    }
}

// The root has an empty name. The names given here begin without a dot and the fields bring their
// own, which makes pitch.nDryWet.
void bindSetup(const Binder& root, MatchSceneSetup& setup)
{
    bindPeople(root, setup);
    bindStadium(root + "stadium", setup.stadium);
    for (std::size_t side = 0; side < std::size(kTeamIndices); ++side)
        bindSide(root, setup, side);
    for (std::size_t i = 0; i < std::size(setup.cornerFlags); ++i)
        BIND_FIELDS((root + "cornerFlags")[i], setup.cornerFlags[i].transform,
                    setup.cornerFlags[i].nAnimationFrame);

    ScenePitch& pitch = setup.pitch;
    BIND_FIELDS(root + "pitch", pitch.nMowPattern, pitch.nDryWet, pitch.nLevelOfWear, pitch.nCondition,
                pitch.nPS2KValue, pitch.detailtransform);
    SceneBall& ball = setup.ball;
    BIND_FIELDS(root + "ball", ball.transform, ball.transformHUD, ball.bEnableHUD, ball.shadowTransform,
                ball.bDrawShadow, ball.nWhichBall, ball.high, ball.low, ball.bEnable);
    BIND_FIELDS(root + "lighting", setup.lighting.shadowColour);
    auto& sphere = setup.lighting.lightTuneSphere;
    BIND_FIELDS(root + "lighting.lightTuneSphere", sphere.transform, sphere.bActive);
    BIND_FIELDS(root + "trophy", setup.trophy.nWhichTrophy, setup.trophy.bRender, setup.trophy.transform);
    BIND_FIELDS(root + "smallFlags", setup.smallFlags.renderFlags);
    BIND_FIELDS(root + "adboard", setup.adboard.nTextures);
    BIND_FIELDS(root + "general", setup.general.nProductID);
    (root + "zero").bind(setup.zero);
    (root + "one").bind(setup.one);
}

#undef BIND_FIELDS

BindingIndex buildBindingIndex()
{
    BindingIndex index;
    bindSetup({index, ""}, gMatchSetup);
    // These entries carry no function. They make the name known even when no module offers it; a
    // module that does is found before the index is asked.
    for (const char* name : kModuleFunctionNames)
        index.emplace(name, SceneBinding{BindingKind::function});
    // An empty callback instead of no entry, so that whoever looks it up gets something to call.
    for (const char* name : kLoadCallbackNames)
        index.emplace(name, SceneBinding{.kind = BindingKind::callback, .callback = [] {}});
    return index;
}

// Modules join before main begins, in any order of files.
std::vector<const SceneModule*>& sceneModules()
{
    // Made by the first module that joins and never deleted, so it exists whatever the order of
    // the files and is still there when the modules leave at the end of the program.
    static auto* const s_modules = new std::vector<const SceneModule*>;
    return *s_modules;
}

} // namespace

std::optional<SceneBinding> SCENEBIND_lookup(std::string_view name)
{
    // From the last to the first, so that of two modules with the same entry name the later one
    // wins. The list is searched anew each time, so a module that joins after the index was built
    // is still found.
    for (const SceneModule* module : sceneModules() | std::views::reverse)
        for (const auto& [entryName, function] : module->entries)
            if (entryName == name)
                return SceneBinding{.kind = BindingKind::function, .function = function};
    static const BindingIndex s_index = buildBindingIndex();
    const auto found = s_index.find(name);
    return found == s_index.end() ? std::nullopt : std::optional(found->second);
}

SceneModule::SceneModule(std::initializer_list<Entry> list) : entries(list)
{
    // The list keeps this address, so the module must stay where it was constructed.
    sceneModules().push_back(this);
}

SceneModule::~SceneModule()
{
    // Without this the lookup would go on reading the entries of a module that is gone.
    std::erase(sceneModules(), this);
}
