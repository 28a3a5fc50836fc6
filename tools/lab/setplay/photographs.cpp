#include "ai/player/set_piece/set_pieces.h"
#include "lab/setplay/pictures.h"
#include "match/flow/steps.h"
#include "match/restarts/kick_displays.h"

namespace Lab
{

// Picks the first runner, or takes the three presses of a free kick that is shot.
static void pressButtons()
{
    constexpr float kPower = 62;
    const FreeKickAim& aim = match().freeKickAim;
    if (SETPIECE_isChoosingReceiver())
        SETPIECE_pickKickReceiver(0);
    else if (aim.phase == MeterPhase::aiming || (aim.phase == MeterPhase::rising && aim.power >= kPower) ||
             (aim.phase == MeterPhase::falling && aim.power < aim.lowMark + aim.sweetWidth))
        SETPIECE_pressFreeKickButton(*match().state.marker.taker);
}

// Looks at the chosen runner from the side of the pitch's middle, or else at the ball.
static FixedView viewOfRunner()
{
    constexpr float kDistance = 420, kHeight = 200, kChest = 60, kDegrees = 32;
    const PlayerRef runner = SETPIECE_receiverTarget();
    const Vector3 point = runner ? PLAYER_getPosition(*runner) : match().ball.position;
    const float inwards = point.z < 0 ? 1 : -1;
    return {{point.x * 0.8f, kHeight, point.z + inwards * kDistance}, {point.x, kChest, point.z}, kDegrees};
}

static Forge::Picture makeSheet(const std::vector<Forge::Picture>& tiles)
{
    constexpr int kColumns = 4;
    const int width = tiles[0].width, height = tiles[0].height, rows = (int(tiles.size()) - 1) / kColumns + 1;
    Forge::Picture sheet{kColumns * width, rows * height, {}};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    for (int i = 0; i < std::ssize(tiles); i++)
        Forge::pastePicture(sheet, tiles[i], i % kColumns * width, i / kColumns * height);
    return sheet;
}

bool photographSetPlay(Rehearsal& rehearsal, ShownMatch& shown, const Rehearsal::Start& start,
                       const Photographs& wanted, const std::string& file)
{
    constexpr int kTiles = 24, kBeforeKick = 45, kWait = 150, kLongest = 3000;
    std::vector<Forge::Picture> tiles;
    const int everyFrames = std::max(wanted.everyFrames, 1);
    std::optional<FixedView> view;
    FlowChannel camera;
    rehearsal.setUp(start);
    const int kicks = match().ball.kickCount;
    for (int frame = 0, sinceKick = -1; std::ssize(tiles) < kTiles && frame < kLongest; frame++)
    {
        const bool waits = match().ball.kickCount == kicks;
        // In a match the stoppage's sequence does this.
        if (waits && !SETPIECE_receiverTarget())
            FLOW_stepRestartCamera({camera, int(ShotChange::cut), 0, false});
        if (frame > kWait && start.humanAttack)
            pressButtons();
        rehearsal.step();
        sinceKick = waits ? -1 : sinceKick + 1;
        // The duel begins before the kick.
        const bool duels =
            wanted.close && wanted.fromFrame == 0 && match().kickCountdown.owner != CountdownOwner::none;
        if (waits ? frame % (duels ? everyFrames : kBeforeKick) != 0
                  : sinceKick < wanted.fromFrame || sinceKick % everyFrames != 0)
            continue;
        // The last place stays in view once the taker's task has ended.
        if (wanted.close && (!view || SETPIECE_receiverTarget()))
            view = viewOfRunner();
        tiles.push_back(shown.picture(view));
    }
    return Forge::writePicture(makeSheet(tiles), file);
}

} // namespace Lab
