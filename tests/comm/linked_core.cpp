// Several machines of a linked game in one process, each with a thread that plays and one that ticks, joined
// by lines that hold every packet for a moment.

#include "comm/core.h"

#include "shell/focus.h"
#include "system/random.h"

#include <gtest/gtest.h>

#include <barrier>
#include <cstring>

namespace
{

using Bytes = std::vector<std::byte>;

// One end of a line within the process.
class LineEnd final : public Transport
{
public:
    struct Inbox
    {
        std::mutex lock;
        std::deque<std::pair<NetTick, Bytes>> packets;
        bool open = true;
    };
    LineEnd(std::shared_ptr<Inbox> own, std::shared_ptr<Inbox> other)
        : m_own(std::move(own)), m_other(std::move(other))
    {
    }
    ~LineEnd() override { disconnect(); }

    std::string_view kind() const override { return "TEST"; }
    int resolve(std::string_view, std::string&, std::string_view) override { return 0; }
    int listen(std::string_view) override { return 0; }
    int connect(std::string_view) override { return 0; }
    void stopListening() override {}
    void disconnect() override
    {
        for (const auto& inbox : {m_own, m_other})
        {
            const std::lock_guard guard(inbox->lock);
            inbox->open = false;
        }
    }
    TransportState state() override
    {
        const std::lock_guard guard(m_own->lock);
        return m_own->open || !m_own->packets.empty() ? TransportState::connected : TransportState::idle;
    }
    int send(std::span<const std::byte> packet, Delivery) override
    {
        constexpr std::size_t kRoom = 32;
        const std::lock_guard guard(m_other->lock);
        if (m_other->packets.size() >= kRoom)
            return 0;
        if (!packet.empty())
            m_other->packets.emplace_back(NetNow(), Bytes(packet.begin(), packet.end()));
        return 1;
    }
    int peek(std::span<std::byte>, NetTick*) override { return kTransportNothing; }
    int receive(std::span<std::byte> buffer, NetTick* arrival) override
    {
        constexpr NetTick kDelay = 3;
        const std::lock_guard guard(m_own->lock);
        if (m_own->packets.empty() || NetNow() - m_own->packets.front().first < kDelay)
            return kTransportNothing;
        const Bytes packet = std::move(m_own->packets.front().second);
        m_own->packets.pop_front();
        std::ranges::copy(packet, buffer.begin());
        *arrival = NetNow();
        return int(packet.size());
    }
    void setEventCallback(EventCallback) override {}
    TransportCounters counters() override { return {}; }

private:
    std::shared_ptr<Inbox> m_own, m_other;
};

struct Game
{
    Game(Comm::Mode mode, int machines) : cores(std::size_t(machines))
    {
        for (std::size_t i = 0; i < cores.size(); ++i)
        {
            cores[i].setMode(mode);
            cores[i].setCreator(i == 0);
            cores[i].start();
            if (i == 0)
                continue;
            const auto atHost = std::make_shared<LineEnd::Inbox>(),
                       atGuest = std::make_shared<LineEnd::Inbox>();
            cores[0].links().adopt(int(i) - 1, std::make_unique<LineEnd>(atHost, atGuest));
            cores[i].links().adopt(0, std::make_unique<LineEnd>(atGuest, atHost));
        }
        ticker = std::jthread(
            [this](std::stop_token stop)
            {
                for (; !stop.stop_requested(); THREAD_sleep(1))
                    for (Comm::Core& core : cores)
                        core.tick();
            });
        // A guest's admission waits for the host's.
        inParallel(
            [&](int machine, Comm::Core& core)
            {
                const int others = machine == 0 ? machines - 1 : 1;
                for (int i = 0; core.poll(), core.countOthers() < others && i < 10'000; ++i)
                    THREAD_sleep(1);
            });
    }

    void inParallel(const std::function<void(int machine, Comm::Core&)>& run)
    {
        std::vector<std::jthread> threads;
        for (std::size_t i = 0; i < cores.size(); ++i)
            threads.emplace_back([&, i] { run(int(i), cores[i]); });
    }

    std::deque<Comm::Core> cores;
    std::jthread ticker;
};

MachineBlock blockOf(int machine, int number)
{
    MachineBlock block{};
    block.typed = std::uint32_t(machine * 10000 + number);
    return block;
}

// Returns an empty frame when no more can come: the links end if the test's process stands still for seconds.
Comm::Frame waitForFrame(Comm::Core& core)
{
    std::optional<Comm::Frame> frame;
    while (!(frame = core.takeFrame()) && core.isConnected())
        THREAD_sleep(1);
    return frame.value_or(Comm::Frame{});
}

TEST(LinkedCore, everyMachineGetsTheSameFramesFromMeetingToMeeting)
{
    struct Case
    {
        Comm::Mode mode;
        int machines;
    };
    for (const auto [mode, machines] :
         {Case{Comm::Mode::peers, 2}, Case{Comm::Mode::clientServer, 2}, Case{Comm::Mode::clientServer, 4}})
    {
        SCOPED_TRACE(std::to_string(int(mode)) + " with " + std::to_string(machines));
        Game game(mode, machines);
        std::atomic<int> faults = 0;
        game.inParallel(
            [&](int machine, Comm::Core& core)
            {
                constexpr int kFrames = 100, kAhead = 3;
                faults += core.id() != machine;
                for (int round = 0; round < 3; ++round)
                {
                    faults += !core.synchronise();
                    // Records that nobody plays any more are gone after the next meeting.
                    for (int sent = 0, played = 0; played < kFrames; ++played)
                    {
                        for (; sent < played + kAhead; ++sent)
                            faults += !core.sendInput(blockOf(machine, round * 1000 + sent));
                        const Comm::Frame frame = waitForFrame(core);
                        faults += frame.presentMask != (1 << machines) - 1;
                        for (int other = 0; other < machines; ++other)
                            faults += frame.input.machines[other].typed !=
                                      std::uint32_t(other * 10000 + round * 1000 + played);
                    }
                }
            });
        EXPECT_EQ(faults, 0);
    }
}

TEST(LinkedCore, messagesOfAnyLengthArriveAndBroadcastsInOneOrder)
{
    Game game(Comm::Mode::clientServer, 3);
    std::vector<Bytes> messages;
    for (const int length : {1, 231, 232, 233, 464, 465, 40000})
        for (int i = 0; i < 1; ++i)
        {
            Bytes& message = messages.emplace_back(std::size_t(length));
            for (std::size_t at = 0; at + 1 < message.size(); ++at) // ends in a zero
                message[at] = std::byte(at * 7 + std::size_t(length));
        }
    std::array<std::string, 3> heard;
    std::atomic<int> faults = 0;
    game.inParallel(
        [&](int machine, Comm::Core& core)
        {
            for (const Bytes& message : messages)
                if (machine == 0)
                    faults += !core.sendData(message);
                else
                    faults += core.waitData().value_or(Comm::INFO{}).data != message;
            const char word[] = {char('a' + machine), char('A' + machine)};
            for (const char& letter : word)
                faults += !core.broadcast(std::as_bytes(std::span(&letter, 1)));
            std::string& text = heard[machine];
            for (; text.size() < 6 && core.isConnected(); THREAD_sleep(1))
                if (const auto message = core.takeBroadcast())
                    text += char(message->data.at(0));
        });
    EXPECT_EQ(faults, 0);
    EXPECT_EQ(heard[0], heard[1]);
    EXPECT_EQ(heard[0], heard[2]);
}

TEST(LinkedCore, framesOvertakeALongBroadcast)
{
    constexpr int kMostFrames = 2000, kFewestFrames = 20;
    Game game(Comm::Mode::clientServer, 2);
    const Bytes message(60'000, std::byte(1));
    std::array<int, 2> framesBefore{}; // the message was there
    game.inParallel(
        [&](int machine, Comm::Core& core)
        {
            core.synchronise();
            EXPECT_TRUE(machine == 0 || core.broadcast(message));
            bool arrived = false;
            for (int frame = 0; frame < kMostFrames && core.sendInput({}); ++frame)
            {
                waitForFrame(core);
                arrived = arrived || core.takeBroadcast();
                framesBefore[machine] += !arrived;
            }
        });
    for (const int frames : framesBefore)
    {
        EXPECT_GT(frames, kFewestFrames);
        EXPECT_LT(frames, kMostFrames);
    }
}

TEST(LinkedCore, whoeverLeavesIsMissingFromTheSameFrameOnAllMachines)
{
    Game game(Comm::Mode::clientServer, 3);
    std::array<int, 2> lastWithAll{};
    game.inParallel(
        [&](int machine, Comm::Core& core)
        {
            core.synchronise();
            for (int frame = 0; frame < 150; ++frame)
            {
                core.sendInput(blockOf(machine, frame));
                if (machine == 2 && frame == 50)
                    return core.stop();
                const Comm::Frame played = waitForFrame(core);
                if (machine < 2 && played.presentMask == 7)
                    lastWithAll[machine] = frame;
            }
        });
    EXPECT_GE(lastWithAll[0], 48);
    EXPECT_LT(lastWithAll[0], 100);
    EXPECT_EQ(lastWithAll[0], lastWithAll[1]);
    EXPECT_EQ(game.cores[0].presentMask(), 3);
}

TEST(LinkedCore, allKnowForWhomTheyWait)
{
    Game game(Comm::Mode::clientServer, 3);
    game.inParallel(
        [&](int machine, Comm::Core& core)
        {
            core.synchronise();
            if (machine < 2) // the third one still answers, but its game stands still
                core.sendInput({});
        });
    const auto missing = [&](int machine)
    {
        const std::optional<Comm::Waiting> stall = game.cores[machine].findStall();
        return stall ? stall->machines : 0;
    };
    constexpr int kThird = 1 << 2;
    for (int i = 0; i < 3000 && (missing(0) != kThird || missing(1) != kThird); ++i)
        THREAD_sleep(1);
    EXPECT_EQ(missing(0), kThird);
    EXPECT_EQ(missing(1), kThird);

    // The host plays on with the others. A guest has no link without the host.
    game.cores[0].giveUp(kThird);
    EXPECT_EQ(waitForFrame(game.cores[1]).presentMask, 3);
    EXPECT_EQ(game.cores[0].whoBrokeLink(), 2);
    game.cores[1].giveUp(kThird);
    EXPECT_FALSE(game.cores[1].isConnected());
    // Each names the machine that it has really lost last.
    for (int i = 0; i < 10'000 && game.cores[0].isConnected(); ++i)
        THREAD_sleep(1);
    EXPECT_EQ(game.cores[0].latestLoss()->machine, 1);
    EXPECT_EQ(game.cores[1].latestLoss()->machine, 2);
}

TEST(LinkedCore, noticesMachinesThatPlayDifferentMatches)
{
    Game game(Comm::Mode::peers, 2);
    std::atomic<int> reports = 0, lastFrame = 0;
    for (Comm::Core& core : game.cores)
        core.onOutOfSync = [&] { ++reports; };
    game.inParallel(
        [&](int machine, Comm::Core& core)
        {
            core.synchronise();
            for (int frame = 0; frame < 200; ++frame)
            {
                core.sendInput(blockOf(machine, frame));
                waitForFrame(core);
                core.advanceFrame(std::uint8_t(frame > 100 ? frame + machine : frame));
                if (reports == 0)
                    lastFrame = frame;
            }
        });
    EXPECT_EQ(reports, 2);
    EXPECT_GT(lastFrame, 100);
    EXPECT_LT(lastFrame, 140);
}

TEST(LinkedCore, onlyTheHostsInputCountsWhileTheExchangeIsOff)
{
    for (const auto mode : {Comm::Mode::peers, Comm::Mode::clientServer})
    {
        Game game(mode, 2);
        game.inParallel(
            [](int machine, Comm::Core& core)
            {
                for (const bool active : {false, true})
                {
                    core.setExchangeActive(active);
                    for (int number = 1; number <= 10; ++number)
                    {
                        if (active || machine == 0)
                            core.sendInput(blockOf(machine, number));
                        const InputFrame frame = waitForFrame(core).input;
                        EXPECT_EQ(frame.machines[0].typed, blockOf(0, number).typed);
                        EXPECT_EQ(frame.machines[1].typed, active ? blockOf(1, number).typed : 0);
                    }
                }
            });
    }
}

TEST(LinkedCore, knowsByWhoseFaultALinkHasEnded)
{
    const auto waitUntilAlone = [](Comm::Core& core)
    {
        for (int i = 0; i < 10'000 && core.isConnected(); ++i, THREAD_sleep(1))
            core.tick();
        return core.whoBrokeLink();
    };
    {
        Game game(Comm::Mode::peers, 2);
        game.cores[1].stop();
        EXPECT_EQ(waitUntilAlone(game.cores[0]), 1);
    }
    Game game(Comm::Mode::peers, 2);
    game.ticker = {}; // the fixture's machines share a window: machine 0 must be the first that looks
    APP_focusLosses.count = 4;
    APP_focusLosses.isAway = true;
    EXPECT_EQ(waitUntilAlone(game.cores[0]), 0);
    EXPECT_TRUE(game.cores[0].latestLoss()->isOwnFault);
    EXPECT_EQ(waitUntilAlone(game.cores[1]), 0);
    EXPECT_FALSE(game.cores[1].latestLoss()->isOwnFault);
    APP_focusLosses.isAway = false;
}

TEST(LinkedCore, aGuestCannotHoldUpTheGame)
{
    const auto atHost = std::make_shared<LineEnd::Inbox>(), atGuest = std::make_shared<LineEnd::Inbox>();
    Comm::Core core;
    core.setMode(Comm::Mode::clientServer);
    core.setCreator(true);
    core.start();
    core.links().adopt(0, std::make_unique<LineEnd>(atHost, atGuest));
    ASSERT_TRUE(core.poll());
    const auto say = [&](Comm::PacketKind kind, Comm::ControlCode code, int value = 1, int length = 7)
    {
        Bytes packet(16);
        packet[0] = std::byte(int(kind) << 3);
        packet[4] = std::byte(length);
        packet[8] = std::byte(code);
        packet[9] = std::byte(value);
        packet.back() = std::byte(kLinkData);
        atHost->packets.emplace_back(NetNow() - 100, std::move(packet));
    };
    say(Comm::PacketKind::marker, {}, 0);
    say(Comm::PacketKind::marker, {}, 1, 0); // the number lies behind the packet's length
    for (int i = 0; i < 2000; ++i)
    {
        say(Comm::PacketKind::control, Comm::ControlCode::ping);
        say(Comm::PacketKind::control, Comm::ControlCode::pause);
        say(Comm::PacketKind::control, Comm::ControlCode::assignId);
        say(Comm::PacketKind::marker, {});
        core.tick();
        core.takeFrame();
        atGuest->packets.clear();
    }
    EXPECT_EQ(core.status(), 0);
    EXPECT_FALSE(core.isPausedByHost());
    EXPECT_TRUE(core.isHost());
    EXPECT_NE(core.peekMarker(), 0u); // a marker of 0 would hide the others
    EXPECT_TRUE(core.sendInput({}));
}

TEST(LinkedCore, survivesDamagedPackets)
{
    // The other machine is replaced by a line into which the test writes.
    const auto atHost = std::make_shared<LineEnd::Inbox>(), atGuest = std::make_shared<LineEnd::Inbox>();
    Random32 random;
    for (const auto mode : {Comm::Mode::clientServer, Comm::Mode::peers})
        for (const bool creator : {true, false})
        {
            Comm::Core core;
            core.setMode(mode);
            core.setCreator(creator);
            const auto arrive = [&](Bytes packet)
            { atHost->packets.emplace_back(NetNow() - 100, std::move(packet)); };
            core.onWaiting = [&](const Comm::Waiting&)
            {
                Bytes assignsId(17); // a control packet
                assignsId[0] = std::byte(int(Comm::PacketKind::control) << 3);
                assignsId[4] = std::byte(7);
                assignsId[8] = assignsId[9] = std::byte(1);
                assignsId.back() = std::byte(kLinkData);
                arrive(assignsId);
                core.tick();
                return true;
            };
            for (int i = 0; i < 250'000; ++i)
            {
                if (!core.isConnected())
                {
                    core.start();
                    atHost->open = true;
                    atHost->packets.clear();
                    core.links().adopt(0, std::make_unique<LineEnd>(atHost, atGuest));
                    ASSERT_TRUE(core.poll());
                }
                Bytes packet(1 + random.next() % 241);
                for (std::byte& byte : packet)
                    byte = std::byte(random.next() % 4 ? random.next() % 8 : random.next());
                packet[0] = std::byte(random.next());
                packet.back() = std::byte(kLinkData);
                arrive(std::move(packet));
                atGuest->packets.clear();
                if (i % 16 == 0)
                {
                    core.sendInput({});
                    core.tick();
                    const std::optional<Comm::Frame> frame = core.takeFrame();
                    ASSERT_TRUE(!frame || frame->presentMask & 1); // every frame must include the host
                    core.takeData();
                    core.takeBroadcast();
                }
            }
        }
}

} // namespace
