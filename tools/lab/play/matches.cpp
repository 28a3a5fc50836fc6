#include "lab/play/matches.h"

#include "input/input_system.h"
#include "input/sides.h"
#include "lab/expect.h"
#include "lab/play/script.h"
#include "match/core/commands.h"
#include "match/core/hash.h"
#include "match/core/presentation.h"
#include "match/flow/flow_state.h"
#include "system/random.h"

namespace Lab
{
namespace
{

constexpr int kLongestMatch = 150000; // frames

struct Series
{
    int matches = 0, wins = 0, draws = 0, goalsFor = 0, goalsAgainst = 0, shots = 0, unfinished = 0;

    float goalDifference() const { return float(goalsFor - goalsAgainst) / float(matches); }
};

Series playSeries(Seat& seat, int matches, int level, bool liesStill)
{
    Series series{matches};
    for (int i = 0; i < matches; i++)
    {
        seat.start({.seed = std::uint32_t(i + 1), .device = Device(i % 2), .level = level});
        Script script(seat);
        for (int frame = 0; frame < kLongestMatch && !seat.isOver(); frame++)
            seat.step(liesStill ? Hands{} : script.play());
        const int scored = match().statistics.teams[0].goals, conceded = match().statistics.teams[1].goals;
        series.wins += scored > conceded;
        series.draws += scored == conceded;
        series.goalsFor += scored;
        series.goalsAgainst += conceded;
        series.shots += match().statistics.teams[0].shots;
        series.unfinished += !seat.isOver();
    }
    std::printf("%-10s level %d: won %2d, drawn %2d, lost %2d, goals %3d:%d, shots %d\n",
                liesStill ? "still pad" : "script", level, series.wins, series.draws,
                matches - series.wins - series.draws, series.goalsFor, series.goalsAgainst, series.shots);
    return series;
}

bool isSteeringSound()
{
    std::array<int, 2> humans{};
    for (const MatchController& controller : match().controllers)
        if (controller.player)
        {
            humans[controller.player->team->index]++;
            if (controller.player->controller != controller)
                return false;
        }
    return humans[0] == match().teams[0].humanControllers && humans[1] == match().teams[1].humanControllers;
}

// Four people who do not know what they are doing.
class Mashers
{
public:
    Mashers(Seat& seat, int seed) : m_seat(seat)
    {
        m_random.seed(std::uint32_t(seed));
        for (int pad = 0; pad < kPadsOfMachine; pad++)
            INPUTSYS_assignside(0, InputSide(draw(2)), pad);
        AICMD_recordSides();
    }

    // Returns what went wrong in this step, if anything.
    const char* step()
    {
        constexpr int sideChangeInterval = 1500, pullInterval = 3000, longestUntilPause = 3000;
        if (!m_pulled && draw(sideChangeInterval) == 0)
        {
            INPUTSYS_assignside(0, InputSide(draw(3)), draw(kPadsOfMachine));
            AICMD_recordSides();
        }
        else if (!m_pulled && draw(pullInterval) == 0 && areAllPadsBack())
            m_pulled = 1 + draw(kPadsOfMachine - 1);
        moveHands();
        m_seat.step();
        if (m_pulled &&
            (match().flow.screen == MatchScreen::padMissing || !match().controllers[m_pulled].player))
            m_pulled = m_pulledFrames = 0;
        if (m_pulled && ++m_pulledFrames > longestUntilPause)
            return "a pulled pad did not pause the match";
        return isSteeringSound() ? nullptr : "controllers and players do not point at each other";
    }

private:
    int draw(int range) { return int(m_random.next() % unsigned(range)); }

    // If one pad is pulled in the frame in which another one comes back, the two exchange their controllers.
    bool areAllPadsBack() const { return m_seat.devices().pads.size() == kPadsOfMachine - 1; }

    std::optional<float> drawStick() { return draw(4) ? std::optional(float(draw(64)) / 64) : std::nullopt; }

    void moveHands()
    {
        constexpr int changeInterval = 8, startInterval = 400, eightButtons = 0x100;
        for (Hands& hands : m_hands)
            if (draw(changeInterval) == 0)
                hands = {drawStick(),
                         (draw(eightButtons) & draw(eightButtons)) |
                             (draw(startInterval) ? 0 : Button::start),
                         draw(4) ? std::nullopt : drawStick()};
        pressKeys(m_seat.devices(), m_hands[0]);
        m_seat.devices().pads.clear();
        for (int pad = 1; pad < kPadsOfMachine; pad++)
            if (pad != m_pulled)
                m_seat.devices().pads.push_back(heldPad(pad - 1, m_hands[pad]));
    }

    Seat& m_seat;
    Random16 m_random;
    std::array<Hands, kPadsOfMachine> m_hands;
    int m_pulled = 0; // the controller whose pad is unplugged; 0, the keyboard, for none
    int m_pulledFrames = 0;
};

} // namespace

bool playLevels(Seat& seat, int matches)
{
    constexpr float any = 1000;
    std::vector<Series> levels;
    for (int level = 0; level <= int(ControlMode::strong); level++)
        levels.push_back(playSeries(seat, matches, level, false));
    const Series easiest = levels.front(), hardest = levels.back(),
                 still = playSeries(seat, matches, 0, true);
    int unfinished = still.unfinished;
    for (const Series& series : levels)
        unfinished += series.unfinished;
    bool good = expectWithin("wins at level 0, %", 100 * float(easiest.wins) / float(matches), 51, 100);
    good &= expectWithin("goal difference a match, level 0 less level 3",
                         easiest.goalDifference() - hardest.goalDifference(), 1, any);
    good &= expectWithin("goals at level 3", float(hardest.goalsFor), 1, any);
    good &= expectWithin("goal difference a match, script less still pad",
                         easiest.goalDifference() - still.goalDifference(), 0.1f, any);
    return expectWithin("matches that did not end", float(unfinished), 0, 0) && good;
}

bool replaysTheSame(const std::vector<std::string>& settings)
{
    constexpr int frames = 3600;
    const auto hashAfterPlaying = [&](bool scripted)
    {
        const std::unique_ptr<Seat> seat = Seat::enter(settings);
        seat->start({});
        Script script(*seat);
        for (int frame = 0; frame < frames; frame++)
            seat->step(scripted ? script.play() : Hands{});
        return MATCH_hash();
    };
    std::vector<InputFrame> recorded;
    INPUTSYS_setobserver([&](const InputFrame& frame) { recorded.push_back(frame); });
    const std::uint64_t hash = hashAfterPlaying(true);
    INPUTSYS_setobserver(nullptr);

    INPUTSYS_setexchange(
        [next = recorded.begin()](MachineBlock (*readOwn)()) mutable
        {
            readOwn();
            return *next++;
        });
    const bool same = hashAfterPlaying(false) == hash;
    INPUTSYS_setexchange(nullptr);
    return expectWithin("recorded input gives the same match", same, 1, 1);
}

bool survivesMashing(Seat& seat, int matches)
{
    int faults = 0;
    for (int seed = 1; seed <= matches; seed++)
    {
        seat.start({.seed = std::uint32_t(seed), .layout = PadLayout(seed % 2), .level = seed % 4});
        Mashers mashers(seat, seed);
        const char* fault = nullptr;
        for (int frame = 0; !fault && !seat.isOver(); frame++)
            fault = frame < kLongestMatch ? mashers.step() : "the match does not end";
        if (fault)
            std::printf("match %d, frame %d, state of play %d: %s\n", seed, match().state.clock.frame,
                        int(match().state.playState), fault);
        faults += fault != nullptr;
    }
    return expectWithin("mashed matches with a fault", float(faults), 0, 0);
}

} // namespace Lab
