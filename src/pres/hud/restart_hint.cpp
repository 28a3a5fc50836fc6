#include "db/texts.h"
#include "input/mapping.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "platform/devices.h"
#include "pres/hud/hud.h"
#include "shell/clock.h"

namespace
{

std::string nameOfKey(Button::Mask button)
{
    const auto action = std::ranges::find(kMappedButtons, button) - kMappedButtons.begin();
    return PLATFORM_keyName(INPUTSYS_getmapping(int(action)));
}

std::optional<TextId> findHint(PlayState restart)
{
    switch (restart)
    {
    case PlayState::kickOff:
        return TextId{90000010};
    case PlayState::throwIn:
        return TextId{90000011};
    case PlayState::goalKick:
        return TextId{90000012};
    case PlayState::penaltyKick:
        return TextId{90000013};
    default:
        return {};
    }
}

} // namespace

void HUD_drawRestartHint()
{
    constexpr int kHesitation = 120, kKeyboard = 0;
    constexpr float kAboveBottom = 88; // clear of the name bars
    const MatchState& state = match().state;
    const PlayerRef player = match().controllers[kKeyboard].player;
    const std::optional<TextId> hint = findHint(state.playState);
    if (!hint || !player || player->team->index != state.restartTeam || !HUD_isLocalPlayer(player.number()) ||
        state.flags & kMatchRefereeBusy || state.clock.frame - state.playStateFrame < kHesitation ||
        MATCH_hooks.cutScenes.isPlaying() || CLOCK_isPaused())
        return;
    const std::string pass = nameOfKey(Button::cross), shot = nameOfKey(Button::circle);
    const HudScreen& screen = HUD_getScreen();
    HUD_drawNotice(FEFMT_lang<std::string_view, std::string_view>(*hint, pass, shot),
                   {screen.width / 2, screen.height - kAboveBottom}, HudAlign::centre);
}
