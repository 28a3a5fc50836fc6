// The lobby's program. `lobby` serves until it is ended; `lobby COMMAND` changes the accounts of a service,
// which may run meanwhile.

#include "comm/net/address.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "server/random_text.h"
#include "server/service.h"
#include "system/print.h"

#include <charconv>
#include <csignal>
#include <ctime>
#include <filesystem>

namespace
{

using Server::ServiceOptions;
using Server::Store;

constexpr std::uint16_t kUsualPort = 10400;

// ./lobby prints this text, too, before anything is built (tools/scripts/usage).
constexpr char kUsage[] = R"(./lobby [--port N] [--folder DIR] [--people N] [--decide N] [--test]
    Runs a lobby in which players meet, until you press Ctrl+C.
    --port N      the port, TCP and UDP (10400)
    --folder DIR  where accounts and the lobby's key are kept (~/.local/share/Vorn lobby)
    --people N    how many may be there at once (1000)
    --decide N    after how many seconds a match counts that only one player has reported (10800)
    --test        for tests: passwords are easy to guess from the database
While it runs, from another terminal and with the same --folder:
./lobby requests         who was reported, and who has lost a password
./lobby password NAME    gives an account a new password, and prints it
./lobby ban NAME         ends the player's session and refuses his account, whichever of his names you give
./lobby unban NAME       lets the player in again
)";

struct CommandLine
{
    ServiceOptions options;
    std::vector<std::string> words; // an owner's command
    bool wantsHelp = false;
};

bool takesName(const std::string& command)
{
    return command == "password" || command == "ban" || command == "unban";
}

std::optional<int> parseNumber(const std::string& text, int least, int most)
{
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() && number >= least && number <= most
               ? std::optional(number)
               : std::nullopt;
}

// Returns nothing for words that make no sense.
std::optional<CommandLine> parse(const std::vector<std::string>& words)
{
    CommandLine result;
    ServiceOptions& options = result.options;
    options.folder = PLATFORM_userDataFolder() + "/Vorn lobby";
    for (std::size_t i = 0; i < words.size(); ++i)
    {
        const std::string value = i + 1 < words.size() ? words[i + 1] : "";
        if (result.words.size() == 1 && takesName(result.words[0]))
            result.words.push_back(words[i]); // players may be called "-Ben-", and even "--test"
        else if (words[i] == "--help" || words[i] == "-h")
            result.wantsHelp = true;
        else if (words[i] == "--test")
            options.testing = true;
        else if (words[i] == "--folder" && !value.empty())
            options.folder = words[++i];
        else if (const auto port = parseNumber(value, 1, 65535); words[i] == "--port" && port)
            options.port = std::uint16_t(*port), ++i;
        else if (const auto people = parseNumber(value, 1, 100'000); words[i] == "--people" && people)
            options.people = *people, ++i;
        else if (const auto time = parseNumber(value, 1, 100'000); words[i] == "--decide" && time)
            options.reportTime = *time, ++i;
        else if (!words[i].starts_with('-'))
            result.words.push_back(words[i]);
        else
            return {};
    }
    return result;
}

void printRequests(Store& store)
{
    const auto requests = store.requests();
    if (requests.empty())
        std::printf("Nobody has asked for anything.\n");
    for (const Server::OwnerRequest& request : requests)
    {
        char date[20] = "";
        const std::time_t time = request.lastTime;
        std::strftime(date, sizeof date, "%Y-%m-%d %H:%M", std::localtime(&time));
        if (request.kind == Server::RequestKind::abuse)
            std::printf("%s  %s was reported by %s", date, request.about.c_str(), request.from.c_str());
        else
            std::printf("%s  %s has lost the password (asked from %s)", date, request.about.c_str(),
                        request.from.c_str());
        std::printf(request.times > 1 ? ", %d times so far\n" : "\n", request.times);
    }
}

int runCommand(const std::vector<std::string>& words, const ServiceOptions& options)
{
    const bool isRequests = words.size() == 1 && words[0] == "requests";
    const bool isPassword = words[0] == "password", isBan = words[0] == "ban";
    if (!isRequests && (words.size() != 2 || !takesName(words[0])))
    {
        std::fputs(kUsage, stderr);
        return 2;
    }
    std::error_code error; // if this user may not look into the folder, Store::open() says so
    if (!std::filesystem::exists(options.folder + "/" + Server::kStoreFile, error) && !error)
    {
        std::printf("There is no lobby in %s\n", options.folder.c_str());
        return 1;
    }
    const auto store = Store::open(options.folder);
    if (!store)
        return 1;
    if (isRequests)
    {
        printRequests(*store);
        return 0;
    }

    auto account = store->findAccount(words[1]);
    if (!account)
        account = store->findOwner(words[1]);
    if (!account)
    {
        std::printf("No account has the name %s.\n", words[1].c_str());
        return 1;
    }
    constexpr std::size_t kPasswordLength = 10;
    const std::string password = Server::randomText(kPasswordLength);
    if (isPassword)
        store->setPassword(account->id, PASSWORD_hash(password));
    else
        store->setBanned(account->id, isBan);
    if (!store->commit())
        return 1;
    if (isPassword)
        std::printf("The new password of the account %s: %s\n", account->name.c_str(), password.c_str());
    else
        std::printf("The account %s is %s.\n", account->name.c_str(), isBan ? "banned" : "allowed again");
    return 0;
}

// Tells the owner what friends have to type.
void printInvitation(const ServiceOptions& options, const std::string& key)
{
    const std::uint32_t own = NetAddrLocal();
    const std::uint32_t address = own ? own : kLoopbackHost;
    const std::string port =
        options.port == kUsualPort ? "" : " COMM_LOBBY_PORT=" + std::to_string(options.port);
    PRINT_message(
        "The lobby is open. Your friends start the game with\n\n    ./run COMM_LOBBY_SERVER=%s%s\n\n",
        NetAddrText(address).c_str(), port.c_str());
    if (NetAddrIsPrivate(address))
        PRINT_message(
            "That works in your own network. For friends elsewhere, your router must forward port "
            "%d, TCP and UDP,\nto this machine, and they need the router's address in place of %s.\n\n",
            options.port, NetAddrText(address).c_str());
    PRINT_message("Accounts and key lie in %s\nThe lobby's key: %s\nIn the lobby, their game shows it under "
                  "Account, in case they want to compare it.\n",
                  options.folder.c_str(), key.c_str());
}

int runService(const ServiceOptions& options)
{
    std::error_code error; // reported by what can't be written there
    std::filesystem::create_directories(options.folder + "/squads", error);
    const auto identity = TlsIdentity::openOrMake(options.folder + "/key.pem");
    auto store = Store::open(options.folder);
    if (!identity || !store)
    {
        PRINT_message("Cannot use the folder %s\n", options.folder.c_str());
        return 1;
    }
    Server::Service service(options, *identity, std::move(store));
    if (!service.listen())
    {
        PRINT_message("Port %d is in use. Does another lobby run on this machine?\n", options.port);
        return 1;
    }
    std::signal(SIGINT, [](int) { Server::Service::end(); });
    std::signal(SIGTERM, [](int) { Server::Service::end(); });
    printInvitation(options, identity->key());
    service.run();
    PRINT_message("The lobby is closed.\n");
    return 0;
}

} // namespace

int main(int count, char** words)
{
    PLATFORM_keepNewFilesPrivate(); // the database holds the hashes of people's passwords
    const auto line = parse({words + 1, words + count});
    if (!line || line->wantsHelp)
    {
        std::fputs(kUsage, line ? stdout : stderr);
        return line ? 0 : 2;
    }
    return line->words.empty() ? runService(line->options) : runCommand(line->words, line->options);
}
