/*
 * Fills the service with simulated people from a single process and measures what they cost it and
 * how late their lines arrive. A Gathering first brings everybody into rooms, then lets them talk
 * and move at fixed rates, and gathers its figures in one CrowdResult. Both phases turn on
 * updateAll(), which waits for the sockets and updates the visitors, and the first lasting problem
 * of a visitor ends the run. A line carries the clock's reading from when it was said, so hear()
 * can work out its delay from the same clock.
 */
#include "lab/lobby/crowd.h"

#include "comm/service/tag_field.h"
#include "lab/lobby/check.h"
#include "lab/lobby/service.h"
#include "lab/lobby/visitor.h"
#include "platform/clock.h"
#include "system/random.h"

#include <charconv>
#include <sys/resource.h>

namespace
{

constexpr double kNanosecondsASecond = 1e9;

// Each visitor has a connection and perhaps a socket for pings.
void allowManyFiles()
{
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    // A process may raise its soft limit as far as the hard one without special rights.
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
}

class Gathering
{
public:
    Gathering(const Lab::Crowd& crowd, const Lab::LobbyService& service) : m_crowd(crowd), m_service(service)
    {
    }

    Lab::CrowdResult run()
    {
        allowManyFiles();
        const int memoryBefore = m_service.memoryKilobytes();
        const double start = now();
        if (!enterAll())
            return m_result;
        m_result.secondsToEnter = now() - start;
        // Taken before talk(), so that the figure covers being connected and in a room, but not
        // the chat.
        m_result.kilobytesPerPerson = double(m_service.memoryKilobytes() - memoryBefore) / m_crowd.people;
        talk();
        return m_result;
    }

private:
    static double now() { return double(PLATFORM_nanoseconds()) / kNanosecondsASecond; }

    // Updates those to whom something has been sent, and from time to time everybody. Returns false, with the
    // problem noted, if one of them has met any.
    bool updateAll()
    {
        constexpr double kInterval = 0.1;
        const bool everybody = now() - m_lastFullUpdate > kInterval;
        if (everybody)
            m_lastFullUpdate = now();
        // Rebuilt on each call, because visitors are still being added while the crowd enters. The
        // order must be that of m_visitors, as the loop below pairs the two by index.
        m_waits.clear();
        for (const auto& visitor : m_visitors)
            m_waits.push_back({visitor->lobby().connection().descriptor()});
        PLATFORM_waitForSockets(m_waits, 1);
        // A visitor without a socket can never be reported as ready, so a negative descriptor also
        // earns an update.
        for (std::size_t i = 0; i < m_visitors.size(); ++i)
            if ((everybody || m_waits[i].ready || m_waits[i].descriptor < 0) && !update(*m_visitors[i]))
                return false;
        return true;
    }

    bool update(Lab::Visitor& visitor)
    {
        visitor.update();
        // moveSomebody() chooses by the visitor's own list of rooms, and the last place may be
        // taken before the request arrives. That is no failure of the run.
        if (visitor.problem() == LobbyError::kFull) // others were faster
            visitor.clearProblem();
        if (visitor.problem())
            m_result.problem = visitor.name() + ": " + Lab::describeLobbyProblem(visitor.problem());
        return !visitor.problem();
    }

    bool enterAll()
    {
        constexpr std::size_t kAtOnce = 50;
        constexpr double kMostSeconds = 120;
        const double start = now();
        std::size_t inside = 0;
        while (inside < std::size_t(m_crowd.people))
        {
            // Adds at most one visitor a pass, and none while 50 are still on their way: with 120
            // made and 70 inside, 120 - 70 is not below 50, so the next one waits.
            if (m_visitors.size() < std::size_t(m_crowd.people) && m_visitors.size() - inside < kAtOnce)
            {
                auto& visitor = m_visitors.emplace_back(std::make_unique<Lab::Visitor>(
                    "guest" + std::to_string(m_visitors.size()), "password of guest", m_keys));
                visitor->lobby().onChat = [this](const LobbyApi::Event& event) { hear(event); };
                visitor->enter("127.0.0.1", m_service.port(), true);
            }
            if (!updateAll())
                return false;
            inside = std::size_t(
                std::ranges::count_if(m_visitors, [](const auto& one) { return one->isInRoom(); }));
            if (now() - start > kMostSeconds)
            {
                m_result.problem = "Only " + std::to_string(inside) + " came in";
                return false;
            }
        }
        return true;
    }

    // A line says when it was said.
    void hear(const LobbyApi::Event& event)
    {
        const std::string line = TagFieldGetString(TagFieldFind(event.text, "T"), 100);
        std::uint64_t said = 0;
        // Reading stops at the blank behind the digits, so the words that talk() appends don't
        // matter.
        std::from_chars(line.data(), line.data() + line.size(), said);
        // Nanoseconds become milliseconds. Everybody who hears a line adds an entry, so the size
        // of m_delays counts deliveries, not lines said.
        m_delays.push_back(float(double(PLATFORM_nanoseconds() - said) / 1e6));
        m_cameBack += (event.status & LobbyFlag::kOwn) != 0;
    }

    Lab::Visitor& anybody() { return *m_visitors[m_random.next() % m_visitors.size()]; }

    // Chooses among the rooms that have a free place and are not the visitor's own. If there is
    // none, the visitor stays, but talk() still counts the move.
    void moveSomebody()
    {
        Lab::Visitor& visitor = anybody();
        std::vector<const LobbyRoom*> rooms;
        for (const LobbyRoom* room : visitor.lobby().rooms().sorted().all())
            if (room->people < room->places && room->id != visitor.lobby().roomId())
                rooms.push_back(room);
        if (!rooms.empty())
            visitor.move(rooms[m_random.next() % rooms.size()]->name);
        visitor.update();
    }

    void talk()
    {
        const double start = now(), processor = m_service.processorSeconds();
        int moves = 0;
        while (now() - start < m_crowd.seconds)
        {
            // Both loops below catch up with this one reading: at 400 lines a second, half a
            // second calls for 200 lines in total. After a slow pass more are said at once, which
            // keeps the average rate.
            const double passed = now() - start;
            // People speak in turn, so that nobody does it too often. update() sends the line, and also reads
            // what has arrived for the speaker.
            for (; m_result.said < passed * m_crowd.linesPerSecond; ++m_result.said)
            {
                Lab::Visitor& speaker = *m_visitors[std::size_t(m_result.said) % m_visitors.size()];
                speaker.say(std::to_string(PLATFORM_nanoseconds()) +
                            " is the time, as far as I can tell from here");
                speaker.update();
            }
            for (; moves < passed * m_crowd.movesPerSecond; ++moves)
                moveSomebody();
            if (!updateAll())
                return;
        }
        // Fixed before the wait for late lines, so that those quiet seconds don't water down the
        // load and the rate.
        const double seconds = now() - start;
        m_result.processorShare = (m_service.processorSeconds() - processor) / seconds;
        m_result.deliveredPerSecond = double(m_delays.size()) / seconds;
        constexpr double kMostLateSeconds = 5;
        while (m_cameBack < m_result.said && now() - start < seconds + kMostLateSeconds)
            if (!updateAll())
                return;
        std::ranges::sort(m_delays);
        // Needs the sorted list and rounds the index down: of 101 delays, 0.5 picks index 50, 0.99
        // picks 99 and 1 picks the last.
        const auto delay = [&](double share)
        { return m_delays.empty() ? 0 : m_delays[std::size_t(double(m_delays.size() - 1) * share)]; };
        m_result.middleDelay = delay(0.5);
        m_result.longDelay = delay(0.99);
        m_result.longestDelay = delay(1);
        m_result.complete = m_cameBack == m_result.said;
        if (!m_result.complete)
            m_result.problem = std::to_string(m_result.said - m_cameBack) + " lines got lost";
    }

    Lab::Crowd m_crowd;
    const Lab::LobbyService& m_service;
    Lab::CrowdResult m_result;
    ServerKeys m_keys;
    std::vector<std::unique_ptr<Lab::Visitor>> m_visitors;
    std::vector<SocketWait> m_waits;
    double m_lastFullUpdate = 0;
    std::vector<float> m_delays;
    int m_cameBack = 0; // lines, to those who said them
    Random32 m_random;
};

} // namespace

Lab::CrowdResult Lab::runLobbyCrowd(const Crowd& crowd, const LobbyService& service)
{
    return Gathering(crowd, service).run();
}

void Lab::print(const CrowdResult& result)
{
    if (!result.complete)
        std::printf("FAILED: %s\n", result.problem.c_str());
    std::printf("log-in         %.1f s for all\n", result.secondsToEnter);
    std::printf("lines          %d said, %.0f delivered a second\n", result.said, result.deliveredPerSecond);
    std::printf("delay          %.1f ms in the middle, %.1f ms for 99 %%, %.1f ms at most\n",
                result.middleDelay, result.longDelay, result.longestDelay);
    std::printf("service        %.0f %% of a core, %.0f KB for each person\n", result.processorShare * 100,
                result.kilobytesPerPerson);
}

bool Lab::checkLobbyCrowd(bool brief)
{
    constexpr double kLongestDelay = 50; // ms, for 99 of 100 lines
    constexpr double kMostProcessor = 0.6;
    constexpr double kMostKilobytes = 60;
    constexpr double kFewestLines = 19'000; // of the 20,000 that 50 people in each room would hear

    const LobbyService service({"--people", "1100"});
    const CrowdResult result = runLobbyCrowd(
        brief ? Crowd{.people = 60, .seconds = 2, .linesPerSecond = 30, .movesPerSecond = 10} : Crowd(),
        service);
    // The brief run only has to be complete. Its 30 lines a second, heard by 60 people at most,
    // give no more than 1800 deliveries, far below kFewestLines.
    const bool good =
        result.complete &&
        (brief || (result.deliveredPerSecond > kFewestLines && result.longDelay < kLongestDelay &&
                   result.processorShare < kMostProcessor && result.kilobytesPerPerson < kMostKilobytes));
    if (!good)
        print(result);
    return good;
}
