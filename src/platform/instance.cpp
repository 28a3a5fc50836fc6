#include "platform/instance.h"

#include <cerrno>
#include <cstddef>
#include <functional>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

static int s_socket = -1;

// Claims a socket address in the abstract name space: unlike a lock file, it disappears with the process,
// however that ends.
bool INSTANCE_claim(const std::string& name)
{
    const std::string path = "vorn " + std::to_string(std::hash<std::string>()(name));
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    path.copy(address.sun_path + 1, sizeof address.sun_path - 1);
    const auto* const place = reinterpret_cast<const sockaddr*>(&address);
    const auto size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + path.size());

    const int listener = socket(AF_UNIX, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (bind(listener, place, size) == 0 || errno != EADDRINUSE)
    {
        s_socket = listener;
        return true; // where sockets can't be made, the game starts without this protection
    }
    sendto(listener, "", 1, 0, place, size);
    close(listener);
    return false;
}

bool INSTANCE_wasCalled()
{
    char call;
    bool called = false;
    while (recv(s_socket, &call, 1, 0) > 0)
        called = true;
    return called;
}
