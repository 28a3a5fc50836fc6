#include "comm/net/address.h"
#include "comm/service/messages.h"
#include "lab/lab.h"
#include "lab/link/check.h"
#include "lab/link/linked_match.h"
#include "lab/link/traffic.h"

std::vector<const Lab::LinkLineKind*>& Lab::lineKinds()
{
    static std::vector<const LinkLineKind*> kinds;
    return kinds;
}

Lab::LinkLineKind::LinkLineKind(std::string kindName, LineFaults faults, Open openLine)
    : name(std::move(kindName)), checkFaults(faults), open(std::move(openLine))
{
    lineKinds().push_back(this);
}

std::vector<const Lab::LinkCheck*>& Lab::linkChecks()
{
    static std::vector<const LinkCheck*> checks;
    return checks;
}

Lab::LinkCheck::LinkCheck(std::string text, Run function) : name(std::move(text)), run(std::move(function))
{
    linkChecks().push_back(this);
}

namespace
{

void print(const Lab::Traffic& traffic, const Lab::TrafficResult& result)
{
    std::printf("packets        %d from each side; %d arrived at the host, %d at the guest%s\n",
                traffic.packets, result.arrived[0], result.arrived[1], result.complete ? "" : "  INCOMPLETE");
    std::printf("time           %.1f s\n", result.secondsTaken);
    std::printf("one way        %.1f ms in the middle, %.1f ms for 99 %%, %.1f ms at most\n",
                Lab::quantile(result.milliseconds, 0.5), Lab::quantile(result.milliseconds, 0.99),
                Lab::quantile(result.milliseconds, 1));
    std::printf("round trip     %d ms as the guest's link measures it\n", result.linkLatency);
    for (const int side : {0, 1})
        if (const TransportCounters& sent = result.counters[side]; sent.datagramsSent)
            std::printf("%-14s %u datagrams with %u bytes, %u packets sent again\n",
                        side ? "guest sent" : "host sent", sent.datagramsSent, sent.bytesSent,
                        sent.packetsRepeated);
        else if (sent.packetsRepeated)
            std::printf("%-14s %u bytes, %u packets sent again\n", side ? "guest sent" : "host sent",
                        sent.bytesSent, sent.packetsRepeated);
}

int show(const Lab::Arguments& arguments)
{
    if (arguments.has("--check"))
        return Lab::runLinkChecks(arguments.has("--brief"), arguments.words()) ? 0 : 1;
    if (arguments.has("--find"))
        return Lab::showFinding() ? 0 : 1;
    if (arguments.has("--meet"))
    {
        const NetAddrParts lobby = NetAddrParse(arguments.value("--meet"));
        return Lab::meetOpponent({lobby.host, lobby.port.value_or(kLobbyPort)},
                                 arguments.value("--key", "lab"), arguments.has("--host"))
                   ? 0
                   : 1;
    }

    const bool playsMatch = !arguments.words().empty();
    if (playsMatch && arguments.words()[0] != "match")
        throw Lab::UsageError("\"" + arguments.words()[0] + "\" is neither \"match\" nor a word for --check");
    const std::string over = arguments.value("--over", "udp");
    const auto kind = std::ranges::find(Lab::lineKinds(), over, &Lab::LinkLineKind::name);
    if (kind == Lab::lineKinds().end())
    {
        std::printf("There is no line called %s. There are:", over.c_str());
        for (const Lab::LinkLineKind* one : Lab::lineKinds())
            std::printf(" %s", one->name.c_str());
        std::printf("\n");
        return Lab::kUsageError;
    }
    const Lab::LineFaults faults{.lost = double(arguments.number("--loss", 0)),
                                 .doubled = double(arguments.number("--double", 0)),
                                 .overtaken = double(arguments.number("--overtake", 0)),
                                 .damaged = arguments.has("--flip")
                                                ? 100.0 / std::max(arguments.number("--flip", 0), 1)
                                                : arguments.number("--damage", 0),
                                 .delay = arguments.number("--delay", 0),
                                 .jitter = arguments.number("--jitter", 0),
                                 .baud = std::max(arguments.number("--baud", Lab::LineFaults().baud), 1),
                                 .seed = std::uint32_t(arguments.number("--seed", 1))};
    const auto line = (*kind)->open(faults);
    if (!line)
        return std::printf("This machine has no such line\n") < 0;
    if (playsMatch)
        return Lab::printLinkedMatch(
                   Lab::playLinkedMatch({.over = over,
                                         .machines = std::clamp(arguments.number("--machines", 2), 2, 4),
                                         .mode = std::clamp(arguments.number("--mode", 2), 1, 3),
                                         .faults = faults,
                                         .seed = faults.seed,
                                         .seconds = arguments.number("--seconds", 900),
                                         .stepsInPlay = arguments.number("--in-play", 0),
                                         .slowMachine = arguments.number("--slow", -1),
                                         .settings = arguments.settings(),
                                         .keyboardsOnly = arguments.has("--keyboards"),
                                         .quick = arguments.has("--quick"),
                                         .differentSettings = !arguments.has("--alike")}))
                   ? 0
                   : 1;
    const Lab::Traffic traffic{
        .packets = std::clamp(arguments.number("--packets", 1000), 1, Lab::Traffic::kMostPackets),
        .size = arguments.number("--size", 30),
        .perSecond = arguments.number("--rate", 100)};
    const Lab::TrafficResult result = Lab::exchangePackets(*line, traffic);
    print(traffic, result);
    return result.complete ? 0 : 1;
}

const Lab::Subject kSubject(
    "link", "two processes with a bad line between them, as in a match over the network",
    {{"match", "plays a match instead, with random presses on each machine"},
     {"--machines N", "of the match, 2 to 4"},
     {"--mode N", "of the match: 2 the host joins the input, 1 and 3 both machines do"},
     {"--alike", "all machines get the settings, instead of the host alone"},
     {"--in-play N", "leaves the match after so many steps with the ball in play"},
     {"--seconds N", "stops it after that time; 900 if not given"},
     {"--slow N", "machine N shows 25 pictures a second"},
     {"--keyboards", "nobody has a pad"},
     {"--quick", "plays without a network, as fast as the processor can"},
     Lab::kSettingsOption,
     {"--over KIND", "udp, srp, tcp, serial or modem"},
     {"--loss N", "percent of the datagrams that get lost"},
     {"--delay N", "milliseconds from one machine to the other"},
     {"--jitter N", "milliseconds by which that varies up and down"},
     {"--double N", "percent of the datagrams that arrive twice"},
     {"--overtake N", "percent of the datagrams that later ones overtake"},
     {"--damage N", "percent of the datagrams that arrive with changed bytes"},
     {"--flip N", "over serial and modem, one byte in N arrives with a wrong bit"},
     {"--baud N", "their speed; 115200 if not given"},
     {"--seed N", "chooses which"},
     {"--packets N", "from each side, 20000 at most; 1000 if not given"},
     {"--rate N", "packets a second; 100 if not given, 0 for as many as the line takes"},
     {"--size N", "bytes of a packet; 30 if not given, 0 for all sizes in turn"},
     {"--find", "two machines on one cable announce themselves to each other"},
     {"--meet LOBBY",
      "finds another machine that does the same, through routers, by the lobby at this address"},
     {"--key KEY", "with --meet: the same for both machines"},
     {"--host", "with --meet: for one of the two"},
     {"--check", "fails unless packets and presses arrive in time; a word chooses the checks that it is in"},
     {"--brief", "with --check: a few seconds, in which no times are judged"}},
    show);

} // namespace
