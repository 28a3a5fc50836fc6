#include "comm/net_version.h"

#include "file/files.h"
#include "shell/moments.h"
#include "system/settings.h"

std::string COMM_getNetVersion()
{
    if (const char* const version = VAR_getstring("NET_VERSION"))
        return version;
    // Must be increased when a change makes linked machines misunderstand each other.
    constexpr int kProtocol = 2;
    // The build writes this checksum over code and content (tools/scripts/net_version).
    static const std::string s_sources = FILE_readtext("data/net_version.txt").value_or("");
    return std::to_string(kProtocol) + "x" + s_sources.substr(0, 16);
}

// An update may replace the file while the old program still runs.
static const ShellStep kReadAtStart(StartUp::link, "network version", [] { COMM_getNetVersion(); });
