#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/set_pieces.h"
#include "lab/setplay/pictures.h"
#include "match/flow/steps.h"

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

// Looks from the side of the pitch's middle at the place where the ball is going to be played.
static std::optional<FixedView> viewOfDuel()
{
    constexpr float kDistance = 560, kHeight = 260, kChest = 60, kDegrees = 32;
    const PlayerRef receiver = SETPIECE_receiverTarget();
    const bool runs = receiver && receiver->task == Task::setPlayRun;
    const Vector3 point = runs ? SETPIECE_runOf(*receiver).contactPoint : match().ball.position;
    const float inwards = point.z < 0 ? 1 : -1;
    return FixedView{
        {point.x * 0.8f, kHeight, point.z + inwards * kDistance}, {point.x, kChest, point.z}, kDegrees};
}

static Forge::Picture makeSheet(const std::vector<Forge::Picture>& tiles)
{
    constexpr int kColumns = 4;
    const int width = tiles[0].width, height = tiles[0].height, rows = (int(tiles.size()) - 1) / kColumns + 1;
    Forge::Picture sheet{kColumns * width, rows * height, {}};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    for (int i = 0; i < std::ssize(tiles); i++)
        Forge::pastePicture(sheet, tiles[std::size_t(i)], i % kColumns * width, i / kColumns * height);
    return sheet;
}

bool photographSetPlay(Rehearsal& rehearsal, ShownMatch& shown, const Rehearsal::Start& start,
                       const Photographs& wanted, const std::string& file)
{
    constexpr int kTiles = 24, kBeforeKick = 45, kWait = 150, kLongest = 3000;
    std::vector<Forge::Picture> tiles;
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
        if (waits ? frame % kBeforeKick != 0
                  : sinceKick < wanted.fromFrame || sinceKick % std::max(wanted.everyFrames, 1) != 0)
            continue;
        // The last place stays in view once the pair has played the ball.
        if (wanted.close && (!view || SETPIECE_receiverTarget()))
            view = viewOfDuel();
        tiles.push_back(shown.picture(view));
    }
    return Forge::writePicture(makeSheet(tiles), file);
}

} // namespace Lab
