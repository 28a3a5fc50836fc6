// The checks of lab link. Any file of this folder adds its own:
//
//     static const Lab::LinkCheck kRedial("a dropped call is dialled again",
//                                         [](bool brief) { … return Lab::Outcome::good; });
#pragma once

#include "platform/sockets.h"

#include <functional>
#include <string>
#include <vector>

namespace Lab
{

enum class Outcome
{
    good,
    bad,
    skipped, // this machine doesn't allow the test
    tooLong  // for the brief form
};

struct LinkCheck
{
    // The brief form takes a few seconds and judges no times.
    using Run = std::function<Outcome(bool brief)>;

    LinkCheck(std::string name, Run run);

    std::string name;
    Run run;
};
std::vector<const LinkCheck*>& linkChecks();

// Runs those whose name contains one of the words, or else all, and prints a line for each.
bool runLinkChecks(bool brief, const std::vector<std::string>& words);

// Prints what two machines on one cable see of each other.
bool showFinding();

// Finds the machine that uses the same key through the lobby's address service, and links up with it. Returns
// whether that succeeded, and prints how.
bool meetOpponent(SocketAddress lobby, const std::string& key, bool isHost);

} // namespace Lab
