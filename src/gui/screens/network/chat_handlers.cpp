// The chat of linked machines, as the movies open and show it.

#include "comm/linked_game.h"
#include "gui/screens/network/chat.h"
#include "gui/screens/network/session.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "kiv/host/player.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "system/periodic.h"
#include "system/timer.h"

namespace GUI
{
namespace
{

constexpr int kMillisecondsOfTick = 1000 / TIMER_getfrequency();

struct Chat
{
    ChatMessageList lines;
    ChatEditBox editBox;
    int rows, columns, editBoxColumns; // of the movie's text fields
    std::string onLine, onKey;         // functions of the movie; may be empty
    bool takesKeys = false;
    // Lines of a guest who has just come and may share his name: the host tells him his number within a
    // second.
    std::vector<std::string> held;
    std::uint32_t holdDeadline = 0;
};
std::optional<Chat> s_chat;

void tellMovie(const std::string& function)
{
    if (!function.empty())
        KivCallFunction(function);
}

void CHAT_addLine(ChatLine line)
{
    s_chat->lines.add(std::move(line));
    tellMovie(s_chat->onLine);
}

bool isHoldOver()
{
    return std::int32_t(TIMER_getticks() - s_chat->holdDeadline) > 0;
}

void CHAT_sendLine(const std::string& text)
{
    if (text.empty())
        return;
    if (!NETWORK_isOpen())
    {
        if (gSendChatElsewhere)
            gSendChatElsewhere(text);
        return;
    }
    Comm::Core& core = COMM_get();
    if (s_chat && !core.isHost() && !COMM_isInLinkedGame() && !NETWORK_isNameKnown() && !isHoldOver())
    {
        s_chat->held.push_back(text);
        return;
    }
    const ChatLine line{NETWORK_shownName(), text};
    core.broadcast(line.pack());
    // A guest gets its own lines back from the host, in the order of all.
    if (core.isHost() && s_chat)
        CHAT_addLine(line);
}

void sendHeldLines()
{
    if (s_chat && !s_chat->held.empty() && (NETWORK_isNameKnown() || isHoldOver()))
        for (const std::string& text : std::exchange(s_chat->held, {}))
            CHAT_sendLine(text);
}

void CHAT_receive()
{
    if (!s_chat || !NETWORK_isOpen())
        return;
    Comm::Core& core = COMM_get();
    const std::optional<Comm::INFO> message = core.takeBroadcast();
    if (!message || (core.isHost() && message->sender == core.id()))
        return;
    if (std::optional<ChatLine> line = ChatLine::unpack(message->data))
        CHAT_addLine(std::move(*line));
}

// Gives the edit box what was typed on this machine, in the room and in linked menus alike.
void OLFE_update()
{
    CHAT_receive();
    sendHeldLines();
    if (!s_chat || !s_chat->takesKeys)
        return;
    const std::uint32_t key = INPUTSYS_getframe().machines[INPUTSYS_thisMachine].typed;
    if (key != 0 && s_chat->editBox.takeKey(key, TIMER_getticks() * kMillisecondsOfTick))
        tellMovie(s_chat->onKey);
}

void openChat(const FeArgs& arguments)
{
    constexpr std::uint32_t kLongestHold = 3 * TIMER_getfrequency();
    if (!s_chat)
        s_chat.emplace(
            Chat{.editBox = ChatEditBox(CHAT_sendLine), .holdDeadline = TIMER_getticks() + kLongestHold});
    s_chat->rows = FEARGS_getInt(arguments, "pc_chat_rows");
    s_chat->columns = FEARGS_getInt(arguments, "pc_chat_cols");
    s_chat->editBoxColumns = FEARGS_getInt(arguments, "pc_chat_editbox_cols");
    s_chat->onLine = FEARGS_getText(arguments, "pc_chat_notify_function");
    s_chat->onKey = FEARGS_getText(arguments, "pc_chat_editbox_notify_function");
}

void clearChat(const FeArgs&)
{
    if (!s_chat)
        return;
    s_chat->lines.clear();
    s_chat->editBox.clear();
}

FeReply answerEditBox(const FeArgs&)
{
    FeReply reply;
    if (s_chat)
        FEREPLY_addPlainText(reply, "pc_chat_editbox",
                             s_chat->editBox.lastSigns(std::size_t(std::max(s_chat->editBoxColumns, 0))));
    return reply;
}

FeReply answerLines(const FeArgs&)
{
    FeReply reply;
    if (s_chat)
        FEREPLY_addPlainText(reply, "pc_chat_message",
                             s_chat->lines.wrapped(std::size_t(std::max(s_chat->rows, 0)),
                                                   std::size_t(std::max(s_chat->columns, 0))));
    return reply;
}

const CommandHandler kStartUp("pc_game_network_chat_startup", openChat);
const CommandHandler kShutDown("pc_game_network_chat_shutdown", [](const FeArgs&) { CHAT_close(); });
const CommandHandler kGrabInput("pc_game_network_chat_editbox",
                                [](const FeArgs& arguments)
                                {
                                    if (s_chat)
                                        s_chat->takesKeys =
                                            FEARGS_getInt(arguments, "pc_chat_input_grab") != 0;
                                });
const CommandHandler kClear("pc_game_network_chat_clear", clearChat);
const CommandHandler kSend("pc_game_network_chat", [](const FeArgs& arguments)
                           { CHAT_sendLine(std::string(FEARGS_getText(arguments, "pc_chat_message"))); });
const DataHandler kEditBox("pc_data_network_chat_editbox", answerEditBox);
const DataHandler kLines("pc_data_network_chat", answerLines);
const ShellStep kUpdate(FrontEndStep::network, "chat", OLFE_update);

} // namespace

void CHAT_show(ChatLine line)
{
    if (s_chat)
        CHAT_addLine(std::move(line));
}

void CHAT_close()
{
    s_chat.reset();
}

} // namespace GUI
