#include "lab/menu/network_tour.h"

#include "comm/net/lan_name_service.h"
#include "comm/net/sock.h"
#include "comm/net_version.h"
#include "db/database.h"
#include "db/update.h"
#include "file/config.h"
#include "file/files.h"
#include "input/frame.h"
#include "lab/choice.h"
#include "lab/fake_device.h"
#include "lab/link/machines.h"
#include "lab/link/own_network.h"
#include "lab/lobby/service.h"
#include "lab/menu/tour.h"
#include "lab/menu/wander.h"
#include "system/number.h"
#include "system/threads.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>
#include <unistd.h>

namespace Lab
{
namespace
{

struct SharedTour
{
    std::string_view name;
    bool isFinished; // the match is played to its end
    const char* settings;
    // Of the host and of up to three guests, and of one for whom there is no place (tours.h). "adverts"
    // stands for advertise() in place of a game. Where the host starts at once, guests don't wait for the
    // room: on a busy computer they may miss it.
    std::array<std::string_view, kMachines + 1> words;
    const char* lobbyOptions = "";
    const char* guestSettings = "";
};

// Another player's own: none of it may count for the others, and none of theirs for him.
constexpr const char* kOtherPlayer =
    "OPTIONS/TEXT_LANGUAGE=\"ger\" OPTIONS/CAMERA=5 OPTIONS/VISUALINDICATORS=0 OPTIONS/HALF_LENGTH=9 "
    "OPTIONS/DIFFICULTY_LEVEL=3 OPTIONS/OFFSIDE=0 BALL_GRAVITY=-0.3 PAD_STYLE=1";

// What the names of tours begin with.
constexpr std::string_view kOverNetwork = "network", kInLobby = "online", kWander = "wander";

constexpr SharedTour kSharedTours[] = {
    {"match",
     true,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main down down down cross network/games wait:60 mark:hosts cross "
      "network/room see:pc_machine_num=2 type:Hello see:cell1_4.pc_chat_message=Hi wait:60 left "
      "mark:starts cross friendly/08_ss mark:sides left see:away=1 cross friendly/teams right cross "
      "friendly/match turn cross "
      "play:100 pause pause/B1_pause cross "
      "play:screen pause/B1_pause turn cross "
      "play:screen pause/B14de_ol cross network/games",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 mark:listed right "
      "mark:joins cross network/room mark:room type:Hi see:cell1_4.pc_chat_message=P_1_(2):_Hi "
      "see:cell1_4.pc_chat_message=P_1:_Hello "
      "friendly/08_ss right friendly/teams turn down cross "
      "play:100 play:screen pause/B1_pause "
      "play:screen pause/B1_pause turn cross "
      "play:screen pause/B14de_ol cross network/games"}},
    // Two people at each machine, on both sides. Each machine chooses for one of them, before the match and
    // at half-time, when the first one changes its team.
    {"four",
     true,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 left cross friendly/08_ss left pad:right see:home=2 see:away=2 cross "
      "friendly/teams cross friendly/match turn cross "
      "play:100 people:2 awaypeople:2 play:screen pause/B1_pause turn down cross team/lineup down cross down "
      "down down down down down down down down down down cross triangle pause/B1_pause up cross "
      "play:screen pause/B14de_ol cross network/games",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "friendly/08_ss left pad:right friendly/teams turn cross "
      "play:100 people:2 awaypeople:2 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol cross "
      "network/games"}},
    // Four machines, each with one person: two on either side. They join one after the other, as the first on
    // a side chooses for it. Two of them choose by pad and mouse. The one with the pad unplugs it and plays
    // on with the keyboard for a while, and the last one pauses the match.
    {"machines",
     true,
     "HALF_SECONDS=12",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=4 left cross friendly/08_ss left see:home=2 see:away=2 cross friendly/teams "
      "right cross friendly/match turn cross "
      "play:100 people:2 awaypeople:2 play:screen pause/B1_pause turn pause/B1_pause cross "
      "play:screen pause/B14de_ol cross network/games",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "friendly/08_ss click:200,250 friendly/teams "
      "play:100 play:screen pause/B1_pause play:screen pause/B14de_ol cross network/games",
      "main/title cross main/01_main down down down cross network/games see:pc_game_player1=2 right cross "
      "friendly/08_ss pad:right friendly/teams turn down cross "
      "play:100 seats:.a.. unplug cross play:50 seats:a... plug pad:cross play:50 seats:.a.. "
      "play:screen pause/B1_pause turn pause/B1_pause cross "
      "play:screen pause/B14de_ol cross network/games",
      "main/title cross main/01_main down down down cross network/games see:pc_game_player1=3 right cross "
      "friendly/08_ss click:620,250 friendly/teams "
      "play:400 pause pause/B1_pause wait:100 cross "
      "play:screen pause/B14de_ol cross network/games"}},
    // The guest has another version, and tries it in both ways.
    {"version",
     false,
     "",
     {"main/title cross main/01_main down down down cross network/games cross network/room wait:900 triangle "
      "network/games down cross network/address cross see:note=versions",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right "
      "see:note=another_version cross wait:40 see:pc_game_num=0 down cross network/address "
      "type:169.254.7.1 wait:60 cross see:note=versions"}},
    {"refused",
     false,
     "HALF_SECONDS=10",
     {"adverts", "main/title cross main/01_main down down down cross network/games see:pc_game_num=2 "
                 "see:pc_game_open1=0 see:pc_game_open2=0 wait:60 cross network/room wait:60 "
                 "see:room_state=Waiting"}},
    // One types the other's address, but gives up as soon as the machines are linked, and the host leaves the
    // screen. Both try again, and after the choice of sides the host changes his mind. The guest's picture
    // doesn't show the question that the host is asked.
    {"address",
     false,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main down down down cross network/games down cross network/address cross "
      "see:dialog.asked=94 wait:600 cross wait:40 triangle network/games cross network/address cross "
      "friendly/08_ss triangle wait:200 left cross network/games",
      "main/title cross main/01_main down down down cross network/games down cross network/address "
      "type:169.254.7.1 wait:60 cross see:dialog.asked=93 wait:10 cross wait:900 cross friendly/08_ss "
      "see:dialog.asked=92 wait:40 network/games see:note=P_1"}},
    // The address may also be that of a host whose game didn't show in the list. A third machine has another
    // version: it is turned away, and the game starts without it.
    {"room",
     false,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 wait:300 left cross friendly/08_ss triangle wait:20 left cross network/games",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 down cross "
      "network/address type:169.254.7.1 wait:60 cross network/room see:pc_machine_num=2 friendly/08_ss "
      "network/games see:note=P_1",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 down cross "
      "network/address type:169.254.7.1 wait:60 cross see:note=versions"}},
    // The guest's game is killed just before the host starts, who reads that it has gone.
    {"deserted",
     false,
     "",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 wait:120 left cross network/games see:note=P_1_(2)",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "network/room see:pc_machine_num=2 wait:60 die"}},
    // Whoever looks on while another one chooses can still leave, but not by a few presses. He also leaves if
    // Escape first gives his own turn back, and the other one passes it on again while he holds the key.
    {"watcher",
     false,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 left cross friendly/08_ss left see:away=1 cross friendly/teams wait:130 cross "
      "wait:30 turn wait:40 cross network/games see:note=P_1_(2)",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "friendly/08_ss right friendly/teams triangle triangle pad:triangle pad:triangle wait:40 "
      "friendly/teams turn hold network/games"}},
    // A pause lasts 30 seconds, also for a machine that draws ten pictures a second, and presses of whoever
    // waits change nothing.
    {"slow",
     false,
     "HALF_SECONDS=300",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 left cross friendly/08_ss left see:away=1 cross friendly/teams right cross "
      "friendly/match turn cross play:open pause pause/B1_pause mark:paused resumed mark:resumed",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "friendly/08_ss right slow:10 friendly/teams turn cross play:screen pause/B1_pause triangle triangle "
      "pad:triangle pad:triangle resumed play:screen online/70_ps2 see:linkEnd=P_1"},
     "",
     kOtherPlayer},
    {"cut",
     false,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 left cross friendly/08_ss network/games see:note=P_1_(2)",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "friendly/08_ss cut network/games see:note=P_1"}},
    // A host stays in his room when his last guest leaves it, also if he has lost his own host before. He was
    // writing then, and reads what has happened. In the end both host, and read that of each other.
    {"hosts",
     false,
     "",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 see:cell0_0.part=90001634 wait:60 triangle network/games see:pc_game_num=1 right "
      "cross network/room see:pc_machine_num=2 see:cell0_1.part=90001613 wait:60 triangle network/games "
      "wait:600 cross network/room see:room_state=Another_game wait:300",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "network/room write:and_has_anybody_played_a_good_match_today network/games see:note=P_1 cross "
      "network/room see:pc_machine_num=2 see:pc_machine_num=1 "
      "wait:300 see:room_state=Waiting see:room_state=Another_game"}},
    // A fifth machine, which comes by address, reads at once that there is no place.
    {"crowd",
     false,
     "",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=4 see:pc_machine_num=1",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "network/room see:pc_machine_num=4 wait:900",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "network/room see:pc_machine_num=4 wait:900",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "network/room see:pc_machine_num=4 wait:900",
      "main/title cross main/01_main down down down cross network/games see:pc_game_player1=4 down cross "
      "network/address type:169.254.7.1 wait:60 cross see:note=it_is_full"}},
    // Escape during a short breakdown of the line is for the match, which both play on. But when the guest's
    // game stands still, it ends the link.
    {"hiccup",
     false,
     "HALF_SECONDS=60",
     {"main/title cross main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 left cross friendly/08_ss left cross friendly/teams right cross friendly/match "
      "turn cross giveup play:screen online/70_ps2 see:linkEnd=P_1_(2) wait:60 "
      "cross network/games",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "friendly/08_ss right friendly/teams turn down cross play:100 cut:2 escape "
      "pause pause/B1_pause cross play:300 people:1 awaypeople:1 hang:12 play:screen online/70_ps2 "
      "see:linkEnd=P_1 wait:60 cross network/games"}},
    // Everybody who is left alone reads why, and then finds the other one again. A friendly afterwards is as
    // plain as the one before.
    {"partings",
     false,
     "HALF_SECONDS=60",
     {"main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
      "play:100 plain leave main/01_main down down down cross network/games cross network/room "
      "see:pc_machine_num=2 wait:100 left up cross wait:20 left cross see:pc_machine_num=1 "
      "see:pc_machine_num=2 wait:100 triangle "
      "network/games cross network/room see:pc_machine_num=2 left cross "
      "friendly/08_ss left see:away=1 cross friendly/teams turn cross friendly/match turn cross "
      "play:screen online/70_ps2 see:linkEnd=P_1_(2) wait:60 cross network/games cross network/room "
      "see:pc_machine_num=2 left cross friendly/08_ss network/games "
      "see:note=P_1_(2) triangle main/01_main up up up cross friendly/teams cross friendly/teams cross "
      "friendly/match cross play:100 plain leave main/01_main",
      "main/title cross main/01_main down down down cross network/games see:pc_game_num=1 right cross "
      "network/room network/games see:note=removed see:pc_game_num=1 right cross network/room "
      "network/games see:note=P_1 wait:150 see:pc_game_num=1 right cross network/room "
      "friendly/08_ss right friendly/teams turn cross play:100 pause pause/B1_pause up cross left cross "
      "network/games see:pc_game_num=1 right cross friendly/08_ss die"}}};

// The same two games in a lobby, which runs on the first machine. That one is the first to search, and so the
// host.
constexpr SharedTour kLobbyTours[] = {
    // The second player looks at the result for so long that the first one would have given up waiting for
    // the
    // ranking, if he didn't wait as long as the lobby. His friendly after the match is as plain as the one
    // before.
    {"quick",
     true,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
      "play:100 plain leave main/01_main down down down down cross online/58_ps2 cross online/lobby cross "
      "online/search friendly/08_ss cross friendly/teams cross friendly/match turn cross "
      "play:100 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol cross "
      "online/lobby see:note=ranking triangle main/01_main up up up up cross friendly/teams cross "
      "friendly/teams cross friendly/match cross play:100 plain leave main/01_main",
      "main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby "
      "see:cell1_1.who=Player wait:300 cross online/search friendly/08_ss friendly/teams turn cross "
      "play:100 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol hang:25 cross "
      "online/lobby see:note=ranking down cross online/ranking see:game0=1"}},
    // One challenges the other, and is refused a second time. The other one is writing in the chat then.
    {"challenge",
     true,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby wait:300 "
      "right down cross online/person cross online/challenge see:state=against up up up up up up right "
      "see:cell0_0.value=Ranked down down down down down down cross see:state=Waiting "
      "friendly/08_ss cross friendly/teams cross friendly/match turn cross "
      "play:100 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol cross "
      "online/lobby see:note=ranking wait:200 right down cross online/person cross online/challenge cross "
      "online/lobby see:note=does_not_want see:cell2_0.pc_chat_message=more",
      "main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby wait:100 "
      "online/challenge see:state=challenges_you see:cell0_0.value=Ranked wait:60 cross friendly/08_ss "
      "friendly/teams "
      "turn cross "
      "play:100 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol cross "
      "online/lobby see:note=ranking "
      "write:that_was_a_hard_match_and_a_draw_shall_we_play_once_more "
      "online/challenge see:state=challenges_you wait:60 down cross online/lobby wait:300"}},
    // In a room of their own, both choose the options of a challenge until each has sent his. That makes one
    // match. The room closes meanwhile, and is there again for both.
    {"crossed",
     true,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Ada wait:40 "
      "cross online/lobby down down down down down cross online/room cross type:Club wait:40 cross cross "
      "online/lobby see:cell1_1.who=Bob right cross online/person cross online/challenge "
      "up up up up up up right see:cell0_0.value=Ranked down down down down down down "
      "wait:300 "
      "cross friendly/08_ss cross friendly/teams cross friendly/match turn cross "
      "play:100 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol cross "
      "online/lobby see:note=ranking see:roomTitle=Club see:totalUsers=3 wait:300 online/lobby down cross "
      "online/ranking see:name0=Ada "
      "see:game0=1",
      "main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Bob wait:40 "
      "cross online/lobby see:cell0_7.label=Club down down down down down down down cross see:roomTitle=Club "
      "see:cell1_1.who=Ada right cross online/person cross online/challenge wait:300 "
      "cross see:state=challenges_you wait:60 cross friendly/08_ss friendly/teams turn cross "
      "play:100 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol cross "
      "online/lobby see:note=ranking see:roomTitle=Club see:totalUsers=3 wait:300 online/lobby down cross "
      "online/ranking see:name0=Bob "
      "see:game0=1"}},
    // The first player is writing a message when he is challenged, and sends it. The other one takes his
    // challenge back; then he is challenged himself, and his game is killed before he has answered.
    {"gone",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby "
      "see:cell1_1.who=Player right down cross online/person down cross wait:40 "
      "write:i_am_writing_to_you_while_you_ask_me_for_a_match "
      "online/challenge see:state=challenges_you online/lobby see:note=90001886 "
      "right down cross online/person cross online/challenge cross "
      "see:state=Waiting online/lobby see:note=has_left wait:40",
      "main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby "
      "see:cell1_1.who=Player wait:300 right down cross online/person cross online/challenge cross "
      "see:state=Waiting "
      "see:note=90001890 wait:100 triangle online/lobby online/challenge see:state=challenges_you wait:100 "
      "die"}},
    // The opponent's game is killed on the way to the match. Both games begin with the way into the lobby.
    {"vanished",
     false,
     "QUICK_ONLINE=1",
     {"online/58_ps2 cross online/lobby block cross online/search see:state=90002008 online/lobby "
      "see:note=has_left wait:40",
      "online/58_ps2 cross online/lobby block wait:300 cross online/search see:state=90002008 wait:60 die"}},
    // The opponent thinks better of it on the way to the match, which was a ranked one. The player's next
    // challenge has his own options again.
    {"calledoff",
     false,
     "QUICK_ONLINE=1",
     {"online/58_ps2 cross online/lobby block cross online/search see:state=90002008 online/lobby "
      "see:note=has_left wait:40 right down cross online/person cross online/challenge "
      "see:cell0_0.value=Not",
      "online/58_ps2 cross online/lobby block wait:300 cross online/search see:state=90002008 wait:60 "
      "triangle online/lobby wait:600"}},
    // The second player is let in when the first one has left.
    {"full",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby wait:1200 "
      "triangle main/01_main wait:900",
      "main/title cross main/01_main wait:300 down down down down cross online/58_ps2 cross "
      "see:panelText=This_lobby_is_full wait:1200 cross online/lobby"},
     "--people 1"},
    // A room with a password, and another name
    {"rooms",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Ada wait:40 "
      "cross online/lobby down down down down down cross online/room cross type:Club wait:40 cross "
      "up cross type:secret wait:40 cross cross online/lobby see:roomTitle=Club see:cell1_1.who=Bob "
      "see:totalUsers=3 see:totalUsers=2 wait:1200",
      "main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Bob wait:40 "
      "cross online/lobby see:cell0_7.label=Club down down down down down down down cross type:guess wait:40 "
      "cross see:note=90001881 cross type:secret wait:40 cross see:roomTitle=Club wait:200 up up up cross "
      "online/account down cross type:Bobby wait:40 cross online/lobby see:cell1_0.who=Bobby wait:40"}},
    // After a wrong password for the first player's account, the second one is asked for the same account's;
    // after that, his own name makes an account as usual.
    {"password",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Ada wait:40 "
      "cross online/lobby see:cell1_1.who=Bob wait:300",
      "main/title cross main/01_main down down down down cross online/58_ps2 wait:300 down down cross "
      "type:Ada wait:40 cross wait:40 type:wrong wait:40 cross see:loginWay=4 wait:40 cross wait:40 "
      "see:account=Ada triangle wait:40 down cross type:Bob wait:40 cross online/lobby "
      "see:cell1_1.who=Ada wait:100"}},
    // The lobby offers two files of squads (offerSquads). The first one doesn't fit, the second one is in
    // force after the lobby was left.
    {"squads",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby down down "
      "cross "
      "online/news see:cell0_1.label=Traded cross left cross see:note=90002116 down cross left cross "
      "see:note=90002115 wait:40 triangle online/lobby triangle main/01_main up up up up cross "
      "friendly/teams "
      "cross friendly/teams cross friendly/match cross play:100 home:1354 plays:20027 leave main/01_main",
      "main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby "
      "see:totalUsers=3 see:totalUsers=2"}},
    // All screens of the lobby, and what players read when something goes wrong
    {"people",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Ada wait:40 "
      "cross online/lobby see:cell1_1.who=Ada type:Hello wait:100 see:cell2_0.pc_chat_message=Hello left "
      "down cross online/person down cross type:How_are_you? wait:40 cross see:note=90002036 down cross "
      "see:note=90002034 triangle online/lobby left cross online/ranking see:state=90002094 triangle "
      "online/lobby down cross online/news see:squadState=90002114 triangle online/lobby down cross "
      "online/friends see:cell1_0.who=Ada triangle online/lobby down cross online/account down cross "
      "triangle triangle online/lobby down cross online/room cross type:Club wait:40 cross cross "
      "online/lobby "
      "see:roomTitle=Club up up up up up cross online/search see:state=90002010 wait:60 down cross "
      "online/lobby triangle main/01_main up up up up cross friendly/teams",
      "main/title cross main/01_main down down down down cross online/58_ps2 wait:100 down cross type:Ada "
      "wait:40 cross see:panelText=called_Ada cross online/lobby wait:600 down down down cross "
      "online/friends see:cell1_0.state=90002084 wait:1500 triangle online/lobby triangle main/01_main cross "
      "online/58_ps2 online/lobby triangle main/01_main cross online/58_ps2"}},
    // The second player's game has another version, and knows the lobby by another key. The lobby closes with
    // the first one's game.
    {"trouble",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby "
      "see:cell1_1.who=Player see:cell1_1.help=90001860 wait:400",
      "main/title cross main/01_main down down down down cross online/58_ps2 cross "
      "see:panelText=another_key wait:80 cross wait:40 cross wait:160 left cross online/lobby "
      "see:cell1_1.who=Player see:cell1_1.help=90001860 online/58_ps2 see:panelText=has_ended cross "
      "see:panelText=This_lobby_is_closing wait:600 cross see:panelText=does_not_answer wait:40"}},
    // Two players who can't reach each other
    {"blocked",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby block cross "
      "online/search see:state=90002008 online/lobby see:note=90002011 wait:40",
      "main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby block "
      "wait:300 "
      "cross online/search see:state=90002008 online/lobby see:note=90002011 wait:40"}},
    // Bob finds his friend Ada in any capitals. She logs off, and goes on by another account.
    {"friends",
     false,
     "",
     {"main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Ada wait:40 "
      "cross online/lobby see:totalUsers=3 see:totalUsers=2 down down down down cross online/account down "
      "down down cross online/58_ps2 wait:200 see:isLoggedOff=1 down cross type:Cleo wait:40 cross "
      "online/lobby see:cell1_0.who=Cleo",
      "main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Bob wait:40 "
      "cross online/lobby see:cell1_1.who=Ada right down cross online/person down down cross "
      "see:note=90002034 triangle online/lobby left down down cross online/friends see:cell1_0.who=Ada left "
      "cross type:ada wait:40 cross online/person see:cell0_2.label=90002032"}},
    // The lobby answers in the language of the game.
    {"german",
     false,
     "OPTIONS/TEXT_LANGUAGE=\"ger\"",
     {"main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby down down "
      "cross online/news see:news=Es_gibt_nichts_Neues"}},
    // Whoever leaves a ranked match reads that he gives it up. Then he writes to the other one, who is still
    // told of the end of the match, and finds the message in the lobby.
    {"givenup",
     false,
     "HALF_SECONDS=60",
     {"main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Ada wait:40 "
      "cross online/lobby see:cell1_1.who=Bob cross "
      "online/search friendly/08_ss cross friendly/teams cross friendly/match turn cross play:screen "
      "online/70_ps2 see:linkEnd=has_left wait:1200 cross online/lobby see:note=90001890 down "
      "see:note=ranking down down cross online/friends see:cell1_0.who=Bob",
      "main/title cross main/01_main down down down down cross online/58_ps2 down cross type:Bob wait:40 "
      "cross online/lobby see:cell1_1.who=Ada wait:300 cross online/search friendly/08_ss friendly/teams "
      "turn cross play:100 pause pause/B1_pause up cross see:dialog.message=90000659 left cross online/lobby "
      "see:totalUsers=2 down down down cross online/friends cross type:ada wait:40 cross online/person "
      "wait:60 cross type:Sorry wait:40 cross see:note=90002036 triangle online/friends triangle "
      "online/lobby see:note=ranking"}},
    // Two players leave a ranked match before it begins, and then meet in the local network. When the host
    // leaves his room, the guest comes back to the list of games. Then they play, and leaving isn't giving
    // up.
    {"abandoned",
     false,
     "HALF_SECONDS=60",
     {"main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby cross "
      "online/search friendly/08_ss triangle wait:20 left cross online/lobby wait:40 triangle main/01_main "
      "up cross network/games cross network/room see:pc_machine_num=2 wait:100 triangle network/games cross "
      "network/room see:pc_machine_num=2 left cross friendly/08_ss left see:away=1 "
      "cross friendly/teams cross friendly/match turn cross play:100 pause pause/B1_pause up cross wait:20 "
      "see:dialog.message=90000679 left cross network/games",
      "main/title cross main/01_main down down down down cross online/58_ps2 cross online/lobby "
      "see:cell1_1.who=Player wait:300 cross online/search friendly/08_ss online/lobby wait:40 triangle "
      "main/01_main up cross network/games see:pc_game_num=1 right cross network/room network/games "
      "see:note=P_1 wait:150 see:pc_game_num=1 right cross friendly/08_ss right friendly/teams "
      "turn cross play:screen online/70_ps2 wait:60 cross network/games"}},
    // Two invitations of a league lead to a match, and to two reports of the same one. Afterwards a friendly
    // is as plain as the one before.
    {"invitation",
     true,
     "HALF_SECONDS=10",
     {"main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
      "play:100 plain leave main/01_main down down cross main/modes up cross friendly/08_ss cross "
      "friendly/match cross "
      "play:100 home:1354 away:1318 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol cross "
      "main/modes triangle main/01_main up up cross friendly/teams cross friendly/teams cross friendly/match "
      "cross "
      "play:100 plain leave main/01_main",
      "main/title cross main/01_main down down cross main/modes up cross friendly/08_ss friendly/match "
      "play:100 home:1354 away:1318 play:screen pause/B1_pause turn cross play:screen pause/B14de_ol cross "
      "main/modes"}},
    // The second player gives such a match up by holding Escape, and both report that. The games know the
    // lobby from last time.
    {"forfeit",
     false,
     "HALF_SECONDS=60",
     {"main/title cross main/01_main down down cross main/modes up cross friendly/08_ss cross "
      "friendly/match cross play:screen online/70_ps2 see:linkEnd=Bob wait:60 cross main/modes",
      "main/title cross main/01_main down down cross main/modes up cross friendly/08_ss friendly/match "
      "play:300 hold main/modes"}},
    // The same invitations, which the games follow by themselves when they start
    {"launched",
     false,
     "LAUNCH_QVSO=1",
     {"friendly/08_ss cross friendly/match cross play:100 home:1354 away:1318",
      "friendly/08_ss friendly/match play:100 home:1354 away:1318"}}};

std::vector<std::string> splitWords(const char* text)
{
    std::istringstream words{text};
    return {std::istream_iterator<std::string>(words), {}};
}

// Two players of a league, each with his own view of the match
void writeInvitation(int machine, const std::string& folder)
{
    const bool isHost = machine == 0;
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/invitation.txt")
        << "SetUserName " << (isHost ? "Ada" : "Bob") << "\nSetOpponentUserName " << (isHost ? "Bob" : "Ada")
        << "\nSetMyPlayerId " << (isHost ? "id-ada" : "id-bob") << "\nSetOpponentPlayerId "
        << (isHost ? "id-bob" : "id-ada") << "\nSetIsGameHost " << (isHost ? -1 : 0) << "\nSetTeamId "
        << (isHost ? 1354 : 1318) << "\nSetOpponentTeamId " << (isHost ? 1318 : 1354)
        << "\nSetHalfLength 4\nSetSkill 2\nSetInjuries 1\nSetBookings 1\nSetOffsides 1\nSetGameEndType 9\n"
           "SetQVSOGameType 11\nSetLKey league-7-match-3\nGetMajorVersion\nPlay\n";
}

// What a game keeps of a visit to the lobby
void writeAccount(const std::string& folder, const std::string& server)
{
    std::ofstream(folder + "/lobby_accounts") << server << " Somebody Somebody -\n";
}

// Puts two files for download into the lobby's folder: squads in which two sides have traded their
// goalkeepers, and a damaged file.
int offerSquads(const std::filesystem::path& folder)
{
    constexpr std::array kSides = {1354, 1319}, kKeepers = {20734, 20027};
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    for (const std::size_t i : {0, 1})
        DB::FieldRef::FromTable("teamplayerlinks", DB::Condition("playerid", kKeepers[i]))
            .Apply({DB::ColumnSet("teamid", kSides[1 - i])});
    const DB::Table& links = DB::OpenTable("teamplayerlinks");
    std::vector<std::byte> squads(links.BlobSize(DB::BlobForm::full));
    links.SaveBlob(squads, DB::BlobForm::full);
    std::filesystem::create_directories(folder);
    FILE_save((folder / "Traded").string(), squads.data(), squads.size());
    FILE_save((folder / "Damaged").string(), squads.data(), squads.size() / 2);
    return 0;
}

// The lobby's key as it was before its owner set it up anew
void writeOldKey(const std::string& folder, const std::string& server)
{
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/server_keys") << server << " 0123456789abcdef\n";
}

// Returns the part of the report that both must have in common: the score and the match's checksum.
std::string findReport(const std::string& folder)
{
    std::ifstream file(folder + "/invitation.result");
    std::string line, report;
    while (std::getline(file, line))
        if (line.starts_with("status"))
            report = line;
    return report;
}

// Returns the line in which a game names the state at full time, which all must have in common.
std::string findResult(const std::string& log)
{
    constexpr std::string_view kBegins = "NETWORK - full time";
    std::ifstream file(log);
    std::string line;
    while (std::getline(file, line) && !line.starts_with(kBegins))
    {
    }
    return line.starts_with(kBegins) ? line : std::string();
}

// Stands for two hosts whose games can't be joined: one is full, the other one has another version.
int advertise()
{
    constexpr int kSeconds = 60, kLifetime = 10;
    NET_startup();
    const std::shared_ptr<LanNameService> service = LanNameService::share();
    if (!service)
        return 1;
    service->registerName("VORN", ";G:Full;N:4;P:3658;", "UDP:~1:0\tVER:" + COMM_getNetVersion(), kLifetime);
    service->registerName("VORN", ";G:Older;N:1;P:3658;", "UDP:~1:0\tVER:0", kLifetime);
    for (int second = 0; second < kSeconds; ++second)
        THREAD_sleep(1000);
    return 0;
}

// Returns when a machine came to "mark:NAME", in seconds.
std::optional<double> findMark(const std::string& log, std::string_view name)
{
    std::ifstream file(log);
    const std::string begins = "mark:" + std::string(name) + " ";
    for (std::string line; std::getline(file, line);)
        if (line.starts_with(begins))
            return std::stod(line.substr(begins.size())) / 1e9;
    return {};
}

// Prints how long players wait on the way into a match. Fails only well above the goals, as the computer may
// be busy with other work.
bool checkWaits(const std::vector<std::string>& logs)
{
    struct Wait
    {
        const char* text;
        int fromMachine;
        std::string_view from;
        int toMachine;
        std::string_view to;
        double goal; // seconds
        bool isExact = false;
    };
    constexpr Wait kWaits[] = {{"a new game in the list", 0, "hosts", 1, "listed", 2},
                               {"Join to the room", 1, "joins", 1, "room", 2},
                               {"Start to the choice of sides", 0, "starts", 0, "sides", 4},
                               {"a pause that nobody ends", 0, "paused", 0, "resumed", 30, true}};
    constexpr double kPatience = 4;  // times the goal
    constexpr double kTolerance = 5; // seconds; it is within one of the goal on a computer that isn't busy
    bool good = true;
    for (const Wait& wait : kWaits)
    {
        const std::optional<double> from = findMark(logs[wait.fromMachine], wait.from),
                                    to = findMark(logs[wait.toMachine], wait.to);
        if (!from || !to)
            continue; // other tours measure them
        const double seconds = *to - *from;
        std::printf("  %-28s %.1f s (goal: %.0f s)\n", wait.text, seconds, wait.goal);
        good = good &&
               (wait.isExact ? std::abs(seconds - wait.goal) <= kTolerance : seconds < kPatience * wait.goal);
    }
    return good;
}

enum class Place
{
    localNetwork,
    lobby
};

bool takeSharedTour(const SharedTour& tour, Place place, const std::string& pictureFolder,
                    const std::vector<std::string>& settings)
{
    constexpr int kSeconds = 900;
    const Shared<std::atomic<int>> lobbyPort;
    const auto machines =
        int(std::ranges::count_if(tour.words, [](std::string_view words) { return !words.empty(); }));
    std::string folder = std::filesystem::temp_directory_path() / "vorn-network-XXXXXX";
    if (!mkdtemp(folder.data()))
        return false;
    const auto logOf = [&](int machine) { return folder + "/" + std::to_string(machine) + ".log"; };
    const Outcome outcome = runOnOwnNetwork(
        OwnNetwork::cable, kSeconds,
        [&](int machine)
        {
            const std::string own = "/machine" + std::to_string(machine);
            if (!pictureFolder.empty())
                std::filesystem::create_directories(pictureFolder + own);
            if (!std::freopen(logOf(machine).c_str(), "w", stdout) ||
                dup2(fileno(stdout), fileno(stderr)) < 0)
                return 1;
            if (tour.words[machine] == "adverts")
                return advertise();
            if (pictureFolder.empty())
                useFakeDevice(); // drawing would take most of the time
            std::setvbuf(stdout, nullptr, _IOLBF, 0);
            std::vector<std::string> all = splitWords(tour.settings);
            all.insert(all.begin(), settings.begin(), settings.end());
            if (machine > 0)
                for (const std::string& setting : splitWords(tour.guestSettings))
                    all.push_back(setting);
            all.push_back("SAVE_FOLDER=" + folder + own);
            const auto play = [&]
            { playRun(tour.words[machine], pictureFolder.empty() ? "" : pictureFolder + own, all); };
            const bool hasOtherVersion =
                ((tour.name == "trouble" || tour.name == "version") && machine == 1) ||
                (tour.name == "room" && machine == 2);
            if (hasOtherVersion)
                all.emplace_back("NET_VERSION=\"older\"");
            if (place == Place::localNetwork)
                play();
            std::optional<LobbyService> service;
            if (machine == 0)
                *lobbyPort =
                    service.emplace(splitWords(("--decide 60 " + std::string(tour.lobbyOptions)).c_str()))
                        .port();
            while (*lobbyPort == 0)
                THREAD_sleep(1);
            if (tour.name == "squads" && machine == 0)
                finishProcesses({startProcess([&] { return offerSquads(service->folder() / "squads"); })},
                                kSeconds, [] { THREAD_sleep(5); });
            if (tour.name == "invitation" || tour.name == "launched" || tour.name == "forfeit")
                writeInvitation(machine, folder + own);
            const std::string address = "169.254.7.1", // of the first machine (own_network.cpp)
                port = std::to_string(*lobbyPort), server = address + ':' + port;
            all.emplace_back("DISABLE_NIS=1");
            if (tour.name == "forfeit")
                writeAccount(folder + own, server);
            else
                all.insert(all.end(), {"COMM_LOBBY_SERVER=" + address, "COMM_LOBBY_PORT=" + port});
            if (tour.name == "trouble" && machine == 1)
                writeOldKey(folder + own, server);
            const int game = startProcess(
                [&]() -> int
                {
                    play();
                    return 1;
                });
            const bool good = finishProcesses({game}, kSeconds, [] { THREAD_sleep(5); });
            if (service)
                service->end(); // whoever comes meanwhile reads why nobody is let in
            return good ? 0 : 1;
        },
        machines);
    std::vector<std::string> logs;
    for (int machine = 0; machine < machines; ++machine)
        logs.push_back(logOf(machine));
    const std::string result = findResult(logs[0]);
    const std::string report = findReport(folder + "/machine0");
    const bool isForfeit = tour.name == "forfeit";
    const bool reported = (tour.name != "invitation" && !isForfeit) ||
                          (report.find(isForfeit ? "discID 'id-bob'" : "status '0'") != report.npos &&
                           report == findReport(folder + "/machine1"));
    const bool good =
        outcome == Outcome::good && tour.isFinished != result.empty() && reported && checkWaits(logs) &&
        std::ranges::all_of(logs, [&](const std::string& log) { return findResult(log) == result; });
    if (good || outcome == Outcome::skipped)
        std::filesystem::remove_all(folder);
    else
        std::printf("The machines' logs are in %s\n", folder.c_str());
    std::printf("%-10s %s %s\n", std::string(tour.name).c_str(),
                outcome == Outcome::skipped ? "SKIPPED"
                : good                      ? "passed"
                                            : "FAILED",
                result.c_str());
    return good || outcome == Outcome::skipped;
}

} // namespace

static std::string_view groupOf(std::string_view tour)
{
    return tour.substr(0, tour.find(':'));
}

bool isNetworkTour(std::string_view name)
{
    const std::string_view group = groupOf(name);
    return group == kOverNetwork || group == kInLobby || (group == kWander && name != group);
}

// "wander:7:20" takes 20 changes by the seed 7, and so does "wander:7".
static bool wanderTogether(const std::string& name, const std::string& pictureFolder,
                           const std::vector<std::string>& settings)
{
    constexpr int kUsualChanges = 20;
    const std::string numbers = name.substr(kWander.size() + 1);
    const std::size_t colon = numbers.find(':');
    const std::optional<unsigned> seed = NUMBER_read<unsigned>(numbers.substr(0, colon));
    const std::optional<int> changes =
        colon == numbers.npos ? kUsualChanges : NUMBER_read<int>(numbers.substr(colon + 1));
    if (!seed || changes.value_or(0) < 1)
        throw UsageError(name + " isn't of the form wander:SEED:CHANGES");
    const Wander wander = planWander(*seed, *changes, true);
    return takeSharedTour(
        {"wander", false, kWanderSettings, {wander.words, wander.partnerWords}, "", kOtherPlayer},
        Place::lobby, pictureFolder, settings);
}

bool runNetworkTour(const std::string& name, const std::string& pictureFolder,
                    const std::vector<std::string>& settings)
{
    const std::string_view group = groupOf(name);
    if (group == kWander)
        return wanderTogether(name, pictureFolder, settings);
    const bool inLobby = group == kInLobby;
    const std::span<const SharedTour> tours =
        inLobby ? std::span<const SharedTour>(kLobbyTours) : kSharedTours;
    std::vector<std::string> wanted;
    if (name != group)
        wanted.push_back(name.substr(group.size() + 1));
    bool good = true;
    for (const SharedTour& tour :
         chooseByName(std::vector(tours.begin(), tours.end()), &SharedTour::name, wanted))
        good = takeSharedTour(tour, inLobby ? Place::lobby : Place::localNetwork,
                              pictureFolder.empty() ? "" : pictureFolder + "/" + std::string(tour.name),
                              settings) &&
               good;
    return good;
}

} // namespace Lab
