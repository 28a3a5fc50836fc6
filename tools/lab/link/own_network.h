// Networks that tests may broadcast in: they lie in namespaces of their own, from which nothing leaves this
// machine.
#pragma once

#include "lab/link/check.h"

#include <functional>

namespace Lab
{

enum class OwnNetwork
{
    cable,   // machines that cables join, without a router
    loopback // programs on one machine without a network
};

// Gives this process a network without any connection, in which it may do everything. Returns false if the
// system doesn't allow it. Call it before this process has started a thread.
bool enterOwnNetwork();

// Runs the function in that many processes, with 0, 1 and so on, on such a network. Returns `skipped`, and
// prints why, if the system doesn't allow it. Call it before this process has started a thread.
Outcome runOnOwnNetwork(OwnNetwork kind, int seconds, const std::function<int(int machine)>& run,
                        int machines = 2);

} // namespace Lab
