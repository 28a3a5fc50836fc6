// lab lobby: the lobby's service and its clients.

#include "lab/lab.h"
#include "lab/lobby/check.h"

#include <cstdio>

static int show(const Lab::Arguments& arguments)
{
    if (arguments.has("--check"))
        return Lab::runLobbyChecks(arguments.has("--brief")) ? 0 : 1;
    std::printf("Choose --check\n");
    return Lab::kUsageError;
}

static const Lab::Subject kSubject("lobby", "the lobby where players meet: checks its service",
                                   {{"--check", "starts the real service and fails if it breaks a promise"},
                                    {"--brief", "with --check: takes a few seconds and judges no times"}},
                                   show);
