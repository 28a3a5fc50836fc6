#include "comm/net_version.h"

std::string COMM_getNetVersion()
{
    constexpr int kProtocol = 1; // counts up when linked machines would misunderstand each other
    return std::to_string(kProtocol);
}
