// A lobby can send its visitors on to another one, and take them in itself the next time. It must learn
// neither the passwords that they have in the other lobby nor the keys with which they meet their friends
// there.

#include "comm/lobby/session.h"
#include "comm/service/buddy_messages.h"
#include "comm/service/messages.h"
#include "comm/service/pass_cipher.h"
#include "comm/service/tag_field.h"
#include "file/config.h"
#include "gui/screens/online/kept_account.h"
#include "lab/lobby/check.h"
#include "lab/lobby/puppet.h"
#include "lab/lobby/service.h"
#include "shell/requests/handlers.h"
#include "system/periodic.h"
#include "system/threads.h"

namespace
{

using Comm::CommLobby;
using Lab::Puppet;

constexpr int kPatience = 10'000; // milliseconds

// Lets the game work until the condition holds, or for that many milliseconds.
template<class Condition>
void workUntil(Condition condition, int milliseconds = kPatience)
{
    for (int i = 0; i < milliseconds && !condition(); ++i)
    {
        SYNCTASK_run();
        THREAD_sleep(1);
    }
}

// Goes the menus' way into a lobby, as far as it lets the player in.
void enterLobby(const std::string& wish)
{
    constexpr std::string_view kLoggingIn = "loginState=1";
    KIVINTEGRATION_doCommand("game_ol_login", wish);
    workUntil([&] { return !KIVINTEGRATION_getData("data_ol_login").starts_with(kLoggingIn); });
}

// Returns the password of the last log-in that the puppet has heard.
std::string heardPassword(const Puppet& puppet)
{
    std::array<std::byte, 16> sessionKey; // as the puppet gives it
    for (std::size_t i = 0; i < sessionKey.size(); ++i)
        sessionKey[i] = std::byte(i);
    const std::string logIn = puppet.heard(LobbyCommand::kLogIn),
                      password = TagFieldGetString(TagFieldFind(logIn, "PASS"), 64);
    return password.empty() ? password : PassCipherDecode(password.substr(1), sessionKey);
}

class Visit
{
public:
    explicit Visit(const Puppet& rigged) : m_rigged(rigged) {}

    // `isKnown`: the player has been in the friends' lobby before.
    bool run(bool isKnown)
    {
        const std::string riggedServer = "server=127.0.0.1:" + std::to_string(m_rigged.port()),
                          friendsPort = std::to_string(m_friends.port());
        if (isKnown)
            enterLobby("name=Ada&server=127.0.0.1:" + friendsPort);

        m_rigged.whenAsked(LobbyCommand::kDirectory, Puppet::Manner::answer, 0,
                           "ADDR=127.0.0.1\nPORT=" + friendsPort + '\n');
        enterLobby(riggedServer);
        const std::optional<KeptAccount> account = ACCOUNT_ofLobby(CommLobby::Get().ServerKey());
        expect("the player is in the friends' lobby", account && !account->password.empty());
        if (!account)
            return false;
        expect("whoever was there before is still Ada", !isKnown || account->name == "Ada");
        constexpr int kLongEnough = 300; // for a log-in of the friends' list
        workUntil([&] { return !m_rigged.heard(BuddyCommand::kLogIn).empty(); }, kLongEnough);
        expect("the rigged lobby gets no key to friends", m_rigged.heard(BuddyCommand::kLogIn).empty());

        m_rigged.whenAsked(0, Puppet::Manner::answer); // from now on, it takes visitors in
        CommLobby& lobby = CommLobby::Get();
        lobby.Connect(kPatience); // as after a match
        workUntil([&] { return lobby.ConnectionPoll() != Comm::LobbyConnection::connecting; });
        expect("the way back doesn't end there",
               lobby.state() == Comm::LobbyState::connected && !lobby.LoginAgain(kPatience));
        enterLobby(riggedServer);
        const std::string password = heardPassword(m_rigged);
        expect("the rigged lobby hears a password of its own",
               !password.empty() && password != account->password);
        KIVINTEGRATION_doCommand("Logoff_p84", "");
        return m_good;
    }

private:
    void expect(const char* what, bool holds)
    {
        if (!holds)
            std::printf("  FAILS: %s\n", what);
        m_good = m_good && holds;
    }

    const Puppet& m_rigged;
    const Lab::LobbyService m_friends;
    bool m_good = true;
};

} // namespace

bool Lab::checkLobbyPasswords()
{
    constexpr int kMostSeconds = 60;
    return checkWithPuppet(kMostSeconds,
                           [](const Puppet& rigged, const std::string& folder)
                           {
                               bool good = true;
                               for (const bool isKnown : {true, false})
                               {
                                   CONFIG_load({"SAVE_FOLDER=" + folder + (isKnown ? "/known" : "/new")});
                                   good = Visit(rigged).run(isKnown) && good;
                               }
                               return good;
                           });
}
