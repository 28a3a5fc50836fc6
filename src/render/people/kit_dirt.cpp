#include "render/people/kit_dirt.h"

#include "match/core/events.h"
#include "match/core/match.h"
#include "match/pitch/conditions.h"
#include "render/match/scene_update.h"
#include "render/people/player_module.h"
#include "render/scene/model_textures.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

constexpr int kStains = 3;
constexpr std::uint32_t kMostDirt = 2;

// An area's low byte.
struct Stain
{
    std::uint32_t variant, level; // 0 to 2 each; level 0 is clean

    static Stain read(std::uint32_t slot) { return {slot & 3, slot >> 2 & 3}; }
    std::uint32_t write(std::uint32_t slot) const { return (slot & ~0xFFu) | level << 2 | variant; }
};

Random32 s_dirtRandom; // the match's own numbers must not depend on what kits look like

float chanceOf(GameEvent event, const EventPayload& payload)
{
    switch (event)
    {
    case GameEvent::tackleMade:
    case GameEvent::fellForward:
        return 0.8f;
    case GameEvent::bodyContact:
    case GameEvent::ballHandled:
        return 0.5f;
    case GameEvent::tackleOutcome:
        return EVENT_read<ContactEvent>(payload).outcome == 0 ? 1.0f : 0.0f;
    case GameEvent::deflected:
        return 1;
    default:
        return 0;
    }
}

void onSoilingEvent(GameEvent event, const EventPayload& payload)
{
    constexpr float kPercent = 50, kRainFactor = 2;
    const float chance = chanceOf(event, payload) * (MATCH_isRaining() ? kRainFactor : 1);
    const PlayerRef player = event == GameEvent::tackleOutcome ? EVENT_read<ContactEvent>(payload).offender
                                                               : EVENT_read<PlayEvent>(payload).player;
    if (!player || !(float(s_dirtRandom.next() % 100) < chance * kPercent))
        return;
    const int actor = player->team->index * MatchTeam::kPlayers + player->slot;
    const auto index = std::size_t(&RM_getPersonOfActor(actor) - gMatchSetup.player);
    KITDIRT_addDirt(gMatchSetup.player[index].kitDirt);
    RMPLAYER_applyKitDirt(gMatchSetup.player[index], int(index));
}

} // namespace

void KITDIRT_clear(KitDirt& dirt)
{
    for (std::uint32_t& slot : dirt)
        slot = Stain{}.write(slot);
}

void KITDIRT_addDirt(KitDirt& dirt)
{
    std::uint32_t& slot = dirt[s_dirtRandom.next() % std::size(dirt)];
    const std::uint32_t variant = s_dirtRandom.next() % kStains;
    Stain stain = Stain::read(slot);
    if (stain.level == 0)
        stain.variant = variant;
    stain.level = std::min(stain.level + 1, kMostDirt);
    slot = stain.write(slot);
}

void KITDIRT_apply(SGR::ModelSet& set, const KitDirt& dirt)
{
    // Left or right, front or back; then shorts, jersey or knee.
    constexpr std::string_view kAreas[] = {"dlbs", "dlfj", "dlfk", "drbk", "drbs", "drfj", "drfk", "drfs"};
    constexpr TextureCode kClean = SGRTEX_code("blnk");
    const SGRTEX::TextureSet* const textures = SGSM_findTextureSetWith(set, kClean);
    if (!textures)
        return;
    for (std::size_t area = 0; area < std::size(kAreas); ++area)
    {
        const Stain stain = Stain::read(dirt[area]);
        const char name[] = {'D', 'T', char('1' + stain.variant), char('0' + stain.level), 0};
        const TextureCode code = stain.level > 0 ? SGRTEX_code(name) : kClean;
        if (SGRTEX::Texture* const texture = SGRTEX_getTexture(*textures, code))
            SGR_setModelTexture(set, SGRTEX_code(kAreas[area]), texture);
        // A clean area is not drawn at all.
        for (const auto& model : set.models)
            SGR_setModelGroupEnabled(*model, kAreas[area], stain.level > 0);
    }
}

void KITDIRT_registerEvents(std::uint32_t seed)
{
    using enum GameEvent;
    s_dirtRandom.seed(seed);
    for (const GameEvent event :
         {tackleMade, bodyContact, ballHandled, tackleOutcome, fellForward, deflected})
        EVENT_register(event, onSoilingEvent);
}

KitDirtState KITDIRT_copy()
{
    KitDirtState state;
    for (std::size_t person = 0; person < state.size(); ++person)
        std::ranges::transform(gMatchSetup.player[person].kitDirt, state[person].begin(),
                               [](std::uint32_t slot) { return std::uint8_t(slot); });
    return state;
}

void KITDIRT_show(const KitDirtState& state)
{
    for (std::size_t index = 0; index < state.size(); ++index)
    {
        ScenePlayer& person = gMatchSetup.player[index];
        std::ranges::copy(state[index], person.kitDirt);
        RMPLAYER_applyKitDirt(person, int(index));
    }
}
