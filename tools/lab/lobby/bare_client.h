// A client of the lobby that knows nothing of the game's own. Its messages are written out by hand, byte for
// byte, so that a mistake that the game and the service share shows.
#pragma once

#include "platform/tls.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Lab
{

class BareClient
{
public:
    // From another address of this machine, such as 127.1.0.5, the service takes it for a stranger.
    explicit BareClient(std::uint16_t port, std::uint32_t from = 0);

    bool isConnected(); // reads what has arrived; false once the service has hung up
    bool canSend() const { return m_socket.isOpen(); } // reads nothing
    void reset();                                      // hangs up as if the machine had failed

    // Sends a message with a text. The status is 0.
    void send(std::string_view command, std::string_view text = {});
    void sendBytes(std::span<const std::byte> bytes); // as they are

    struct Answer
    {
        std::string command, status; // four characters each; the status "0000" stands for four bytes of 0
        std::string text;
        std::string whole() const { return command + " " + status + "\n" + text; }
    };
    // Returns the next message. Waits up to the time for it, and answers the service's pings meanwhile.
    std::optional<Answer> receive(int milliseconds = 5000);
    // Returns the next answer with this command; what comes before it is kept for receive().
    std::optional<Answer> receive(std::string_view command);

    // Makes the account unless it exists, logs in, and enters the lobby under the persona of that name.
    // Returns whether all of that succeeded.
    bool enterLobby(const std::string& name, const std::string& password = "correct horse");
    // Agrees on the key for passwords.
    bool greet();
    // Returns "~" and the password enciphered, as it stands in a message.
    std::string encipher(std::string_view password) const;

    std::string key() const { return m_socket.peerKey(); }     // the service's
    const std::string& buddyKey() const { return m_buddyKey; } // the persona's, after enterLobby()

private:
    std::optional<Answer> read(int milliseconds);

    TlsSocket m_socket;
    std::string m_received;
    std::vector<Answer> m_kept;
    std::string m_passwordKey, m_buddyKey;
};

} // namespace Lab
