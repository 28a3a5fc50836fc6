#include "lab/link/linked_match.h"

#include "lab/link/machines.h"
#include "lab/link/traffic.h"

#include <filesystem>
#include <unistd.h>

namespace Lab
{
namespace
{

// Returns the number of the first hash in which the two machines differ, or nothing.
std::optional<int> findDifference(const LinkedMachineReport& a, const LinkedMachineReport& b)
{
    const int common = std::min(int(a.hashCount), int(b.hashCount));
    const auto difference =
        std::mismatch(a.hashes.begin(), a.hashes.begin() + common, b.hashes.begin()).first;
    const int at = int(difference - a.hashes.begin());
    return at < common ? std::optional(at) : std::nullopt;
}

void compare(const std::vector<std::unique_ptr<Shared<LinkedMachineReport>>>& reports,
             const LinkedMatch& match, LinkedMatchResult& result)
{
    const LinkedMachineReport& host = **reports[0];
    result.finished = result.same = !host.refused;
    result.steps = host.steps;
    result.goals = host.goals;
    result.longestStall = host.longestStall;
    if (host.differenceNoticed)
        result.stepsUntilNoticed = host.differenceNoticed - host.incidentStep;
    for (const auto& shared : reports)
    {
        const LinkedMachineReport& report = **shared;
        if (report.refused)
        {
            ++result.refused;
            continue;
        }
        const bool isKilled = match.incident == Incident::isKilled && &shared == &reports.back();
        result.finished = result.finished && (report.finished || isKilled);
        if (const std::optional<int> at = findDifference(host, report))
        {
            result.same = false;
            const int step = (*at + 1) * LinkedMachineReport::kStepsBetweenHashes;
            if (result.firstDifference < 0 || step < result.firstDifference)
                result.firstDifference = step;
        }
        result.same = result.same && report.hashCount > 0 &&
                      (!report.finished || (report.steps == host.steps && report.goals == host.goals));
        std::vector<double> delays(report.delays.begin(), report.delays.begin() + report.delayCount);
        std::ranges::sort(delays);
        result.machines.push_back(
            {report.secondsInPlay > 0 ? report.stepsInPlay / report.secondsInPlay : 0, std::move(delays)});
    }
}

} // namespace

LinkedMatchResult playLinkedMatch(const LinkedMatch& match)
{
    LinkedMatchResult result;
    const auto kind = std::ranges::find(lineKinds(), match.over, &LinkLineKind::name);
    std::string folder = std::filesystem::temp_directory_path() / "vorn-linked-XXXXXX";
    if (kind == lineKinds().end() || !mkdtemp(folder.data()))
        return result;

    // One line from the host to each guest.
    std::vector<std::unique_ptr<LinkLine>> lines;
    std::vector<std::unique_ptr<Shared<LinkedMachineReport>>> reports;
    for (int machine = 0; machine < match.machines; ++machine)
    {
        reports.push_back(std::make_unique<Shared<LinkedMachineReport>>());
        LineFaults faults = match.faults;
        faults.seed += std::uint32_t(machine);
        if (machine > 0)
            lines.push_back((*kind)->open(faults));
        if (machine > 0 && !lines.back())
            return result;
    }
    std::vector<int> processes;
    Shared<Lockstep> lockstep;
    for (int machine = 0; machine < match.machines; ++machine)
        processes.push_back(startProcess(
            [&]
            {
                const std::string own = folder + "/" + std::to_string(machine);
                if (!std::freopen((own + ".log").c_str(), "w", stdout) ||
                    dup2(fileno(stdout), fileno(stderr)) < 0)
                    return 1;
                std::vector<std::unique_ptr<Transport>> links;
                for (int guest = 1; guest < match.machines; ++guest)
                    if (machine == 0 || machine == guest)
                    {
                        const LinkLine& line = *lines[guest - 1];
                        links.push_back(line.createTransport(machine == 0 ? 0 : 1));
                        machine == 0 ? links.back()->listen(line.hostAddress())
                                     : links.back()->connect(line.guestAddress());
                    }
                runLinkedMachine(match, machine, std::move(links), own, **reports[machine], *lockstep);
            }));
    finishProcesses(std::move(processes), match.seconds,
                    [&]
                    {
                        for (const auto& line : lines)
                            line->carry(1);
                        for (const auto& report : reports)
                            if (match.incident != Incident::drawsRandomNumber &&
                                findDifference(**reports[0], **report))
                                for (const auto& one : reports)
                                    (*one)->stop = true;
                    });
    compare(reports, match, result);
    if (result.refused == match.machines ||
        (result.finished && (result.same || match.incident == Incident::drawsRandomNumber)))
        std::filesystem::remove_all(folder);
    else
        std::printf("The machines' logs are in %s\n", folder.c_str());
    return result;
}

bool printLinkedMatch(const LinkedMatchResult& result)
{
    std::printf("%d steps, %d:%d, %s%s\n", result.steps, result.goals[0], result.goals[1],
                result.same ? "the same on all machines" : "DIFFERENT on the machines",
                result.finished ? "" : ", NOT FINISHED");
    if (result.firstDifference >= 0)
        std::printf("the first difference shows after %d steps\n", result.firstDifference);
    for (std::size_t i = 0; i < result.machines.size(); ++i)
    {
        const LinkedMatchResult::Machine& machine = result.machines[i];
        std::printf(
            "machine %zu: %.1f steps a second, press to step %.0f ms in the middle, %.0f ms for 99 %%\n", i,
            machine.stepsPerSecond, machine.delays.empty() ? 0 : quantile(machine.delays, 0.5),
            machine.delays.empty() ? 0 : quantile(machine.delays, 0.99));
    }
    return result.same && result.finished;
}

} // namespace Lab
