// The keys by which this player's machine knows the services that it has met. Nobody vouches for a service at
// somebody's home: the first key that answers is taken for the right one, and only that key from then on.
#pragma once

#include <map>
#include <string>
#include <string_view>

class ServerKeys
{
public:
    enum class Match
    {
        first, // never met before; the key is remembered now
        same,
        changed // somebody else answers, or the service has been set up anew
    };

    // Without a file, the keys are forgotten at the program's end.
    explicit ServerKeys(std::string file = {}) : m_file(std::move(file)) {}
    static ServerKeys ofPlayer(); // in the folder of the player's saved games
    static ServerKeys ofOne(std::string_view server, std::string_view key); // knows this one from the start

    // A server is named "address:port", as the player has typed it. If another server has passed him on to
    // it, its name is "other>address:port". The other server has chosen that address, so it is never shown as
    // one that the player knows.
    static constexpr char kPassedOn = '>';
    Match check(std::string_view server, std::string_view key);
    void trust(std::string_view server, std::string_view key); // in place of the one that was known
    std::string keyOf(std::string_view server);                // empty if it isn't known
    // Returns under which other name, at another host than this one's, the player knows the server with that
    // key: a host's name if there is one, or else a bare address. Empty if he knows it by no other.
    std::string otherNameOf(std::string_view server, std::string_view key);

private:
    void load();
    void save() const;

    std::string m_file;                        // lines "address:port key"
    std::map<std::string, std::string> m_keys; // by the server's name in lower case
};
