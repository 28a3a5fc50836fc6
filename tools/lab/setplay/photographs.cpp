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

bool photographSetPlay(Rehearsal& rehearsal, ShownMatch& shown, const Rehearsal::Start& start,
                       const Photographs& wanted, const std::string& file)
{
    const int everyFrames = std::max(wanted.everyFrames, 1);
    std::optional<FixedView> view;
    constexpr int kTiles = 24, kColumns = 4, kBeforeKick = 45, kWait = 150, kLongest = 3000;
    std::vector<Forge::Picture> tiles;
    const auto isDue = [&](int frame, int kickFrame)
    {
        const int sinceKick = frame - kickFrame - wanted.fromFrame;
        return kickFrame < 0 ? frame == 1 || frame % kBeforeKick == 0
                             : sinceKick >= 0 && sinceKick % everyFrames == 0;
    };
    rehearsal.setUp(start);
    FlowChannel camera;
    for (int frame = 1; std::ssize(tiles) < kTiles && frame < kLongest; frame++)
    {
        // In a match the stoppage's sequence does this.
        if (rehearsal.record.kickFrame < 0 && !SETPIECE_receiverTarget())
            FLOW_stepRestartCamera({camera, int(ShotChange::cut), 0, false});
        if (frame > kWait && start.humanAttack)
            pressButtons();
        rehearsal.step();
        if (isDue(frame, rehearsal.record.kickFrame))
        {
            // The last place stays in view once the pair has played the ball.
            if (wanted.close && (!view || SETPIECE_receiverTarget()))
                view = viewOfDuel();
            tiles.push_back(shown.picture(view));
        }
    }
    const int width = tiles[0].width, height = tiles[0].height;
    Forge::Picture sheet{kColumns * width, kTiles / kColumns * height, {}};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    for (int i = 0; i < std::ssize(tiles); i++)
        Forge::pastePicture(sheet, tiles[std::size_t(i)], i % kColumns * width, i / kColumns * height);
    return Forge::writePicture(sheet, file);
}

} // namespace Lab
