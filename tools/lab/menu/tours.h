// The tours that `lab menu --tour` can take. A tour is a list of words. Most of those that do or check
// something have a row in tour_words.cpp; screens, keys, facts and the match's commands need none:
//     folder/screen     waits until that screen shows, and writes its picture
//     play:600          lets the match run so many steps; it runs on through its introduction
//     play:screen       lets the match run until it opens a screen
//     play:open         lets the match run until the ball is in play
//     play:ball         lets the match run until a person has the ball
//     finish            lets the match run to its end, and answers each of its screens
//     early:cross       presses a key as soon as a screen has come, before anybody can see it. Where no match
//                       runs, the next word names that screen
//     wait:40           lets so many frames pass, in which a screen over the match can answer
//     score:21          gives the home side two goals and the visitors one; goals after that don't count
//     own:20            gives the side that people lead two goals and the other one none
//     note              remembers both sides as the open team screen shows them
//     compare:2         checks that the home side, or both, play like this
//     plays:20735       checks that this player is on the pitch for the home side
//     out:2             lets the match run until the ball has gone out so often, and play goes on
//     restart           ends the program and starts it again, with the same saved files
//     season            compares the open screen of a season with the season
//     nextmatch         remembers the next match as the season's screen shows it
//     asshown           checks that this match is played, with those players, on that ground, and that
//                       people's side has the set plays of its profile
//     store, unchanged  compares the next match and all results of a season, also after a restart
//     result:21         checks that people's last match in a season ended so, their side's goals first
//     full, room        makes the save folder unwritable, as on a full disk, and writable again
//     win:8             lets the sides of people win until their next match is of this kind (match_type.h)
//     win:all           the same, until the season is over
//     picked            remembers both squads of a dream match
//     aspicked          checks that these are on both sheets, 32 different players
//     hurt              takes two starters from the side of people that plays next
//     missing:2         checks how many are missing by the news that "nextmatch" has read
//     columns           sorts the open statistics by each column, both ways, and checks the order
//     plain             compares all settings, the database and what else a mode may leave to the next
//                       (match/leftovers.h) with those of the tour's first plain match
//     same:pause        compares the same with the first time that this word came; any name will do
//     seats:h.a.        checks whom the keyboard and the three pads lead: home, away or nobody; 1 is either
//                       side
//     home:1354         checks a value of the running match (facts.h)
//     game_replay_save  sends a command, as a screen over the match would
//     leave             gives up the match
//     unplug, plug      pulls out all pads, and plugs them in again
//     pause             opens the match's menu, also while something is presented
//     hold              leaves other machines by holding Escape, where no menu can be opened now
//     resumed           waits until the match's menu has closed
//     slow:10           draws at most so many pictures a second from here on
//     set:NAME          switches this setting on
//     ends              waits for the program to end by itself
//     pad:left          a key of the first pad
//     point:600,200     moves the pointer over all that lies between to this place of the stage, and rests
//     click:600,200     the same, with a click in place of the rest
//     row:3             moves the focus down to this row, from 0
//     die               ends the program at once, as if it were killed
//     cut               pulls out the cable of the first guest
//     cut:2             plugs it in again after so many seconds
//     block             closes the port of matches, as a router does that forwards nothing
//     hang:9            lets the game stand still for so many seconds, while its link still answers
//     escape            waits until other machines are missing, and presses Escape until the game goes on
//     giveup            waits until Escape ends the link to a missing machine, and presses it
//     patient           from here on waits ten times as long, for a machine that is busy elsewhere
//     turn              waits until this machine has the menus that it shares with others
//     see:away=1        waits until this is part of a variable of the screen; _ stands for a blank
//     type:Hello        types a line, with Enter
//     write:a_line      writes small letters and Enter as a person does, whatever screen comes meanwhile
//     mark:room         notes the time, for the waits that a network tour measures
//     again:19          starts the tour again so many times; the memory in use must not grow
//     any other word    a key
#pragma once

#include <string_view>

namespace Lab
{

struct TourPlan
{
    std::string_view name, settings, words;
    // Drawing takes most of the time, but makes frames as long as a press needs over a match.
    bool isDrawn = true;
};

inline constexpr TourPlan kTours[] = {
    {"friendly", "",
     "main/title cross main/01_main cross friendly/teams right cross friendly/teams down circle cross "
     "friendly/match cross play:1500 home:1318 away:1330 play:open wait:5 same:pause "
     "pause pause/B1_pause up up up up cross pause/facts triangle pause/B1_pause triangle play:open "
     "wait:5 same:pause play:300 pause early:triangle resumed play:100 pause pause/B1_pause up cross left "
     "cross "
     "main/01_main cross friendly/teams down cross friendly/teams right cross friendly/match right down "
     "cross "
     "friendly/ground right down down right cross friendly/match triangle friendly/teams cross "
     "friendly/match cross play:300 ground:118 rain:1 "
     "homekit:0 awaykit:1 "
     "play:screen "
     "pause/B1_pause score:90 cross play:screen pause/B14b_fnl down cross pause/facts cross pause/B14b_fnl "
     "up cross "
     "main/01_main pad:cross friendly/teams pad:cross friendly/teams pad:cross friendly/match pad:cross "
     "play:1500 pad:start pause/B1_pause see:_root.guide.usesPad=true leave "
     "main/01_main see:_root.guide.usesPad=true "
     "cross friendly/teams cross friendly/teams cross friendly/match down down cross "
     "friendly/08_ss right pad:left pad:down see:people.1=1 cross friendly/match cross friendly/08_ss "
     "see:people.1=1 triangle friendly/match up up cross play:100 pause pause/B1_pause down down down "
     "cross friendly/08_ss see:people.1=1 triangle pause/B1_pause leave main/01_main"},
    // A match that is played again counts in the profile, too.
    {"again", "HALF_SECONDS=15",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:50 own:10 play:screen early:cross pause/B1_pause cross play:screen early:cross pause/B14b_fnl up "
     "cross wait:30 play:100 own:01 "
     "play:screen pause/B1_pause cross play:screen pause/B14b_fnl cross main/01_main down down down down "
     "down "
     "down cross profile/list see:card.played.value=2 see:card.won.value=1 see:card.lost.value=1 triangle "
     "main/01_main"},
    {"draw", "HALF_SECONDS=5",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:screen early:triangle pause/B1_pause cross play:screen early:cross pause/B14a_drw cross play:300 "
     "triangle pause/B1_pause cross play:screen pause/B1_pause up cross left cross "
     "main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross play:screen "
     "pause/B1_pause cross play:screen pause/B14a_drw down cross play:screen pause/kickers cross "
     "play:screen pause/B14b_fnl cross main/01_main"},
    // What is chosen reaches the pitch. Three substitutions are made, and a fourth is refused.
    {"team", "HALF_SECONDS=1500",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match "
     "down cross "
     "team/lineup down cross down down down down down down down down down down down cross "
     "r1 team/tactics right r1 team/takers right note triangle friendly/match "
     "down cross friendly/08_ss right cross friendly/match right up cross friendly/ground right down "
     "down right cross "
     "friendly/match up left cross play:100 compare:2 play:1400 "
     "triangle pause/B1_pause down down cross team/lineup down down cross down cross "
     "r1 team/tactics right r1 team/takers right note triangle pause/B1_pause up up cross compare:1 "
     "play:500 triangle pause/B1_pause down down cross team/lineup "
     "down cross down down down down down down down down down down cross "
     "up up up up up up up up cross down down down down down down down down down cross "
     "up up up up up up up cross down down down down down down down cross subsleft:0 "
     "up up up cross down down down cross subsleft:0 triangle pause/B1_pause down cross friendly/08_ss "
     "cross pause/B1_pause up up up cross out:2 substitutes:3 leave main/01_main cross friendly/teams cross "
     "friendly/teams cross friendly/match cross play:100 plays:20735 formation:9 leave main/01_main"},
    // Two full-backs are traded, and a formation is changed, for good. Then the original squads come back,
    // also for good, and neither the championship nor the profile suffers from it.
    {"squads", "",
     "main/title cross main/01_main down cross championship/start cross championship/draw cross "
     "championship/hub store triangle championship/start triangle main/01_main down down down down cross "
     "team/squads down cross right down cross left r1 team/tactics right triangle team/squads triangle "
     "main/01_main restart main/title cross main/01_main cross friendly/teams cross friendly/teams cross "
     "friendly/match down cross team/lineup note triangle friendly/match up cross play:100 compare:2 "
     "formation:12 plays:20396 leave main/01_main down down down down down cross team/squads l2 wait:10 "
     "left cross wait:10 triangle main/01_main restart main/title cross main/01_main cross friendly/teams "
     "cross friendly/teams cross friendly/match cross play:100 formation:9 plays:20735 leave main/01_main "
     "down down down down down down cross profile/list see:card.played.value=2 r1 profile/record r1 "
     "profile/plays r1 profile/files see:number=2 triangle main/01_main up up up up up cross "
     "championship/start cross championship/hub unchanged"},
    // By mouse, a hint acts on what was pointed at, and not on what the pointer has crossed on its way. The
    // match belongs to the pad that has chosen it, although its last choice was a click. The pad also gets
    // its side back when it was unplugged and somebody else has let the match go on, unless the keyboard has
    // taken its place.
    {"pointer", "",
     "main/title pad:cross main/01_main pad:cross friendly/teams pad:cross friendly/teams pad:cross "
     "friendly/match click:230,275 play:100 seats:.h.. unplug pause/B1_pause unplugged:2 plug "
     "see:note=$90000631 unplug wait:5 cross play:50 "
     "seats:.... plug play:5 seats:.h.. "
     "unplug pause/B1_pause down down down cross friendly/08_ss left cross pause/B1_pause triangle play:50 "
     "seats:h... plug play:20 seats:h... leave main/01_main cross friendly/teams "
     "point:294,270 click:440,455 wait:10 see:dressed=1352 see:dressedKit=1 triangle main/01_main down "
     "cross championship/start down cross tournament/rules up cross tournament/teams point:294,219 "
     "click:440,455 see:note=Belgium triangle tournament/rules triangle championship/start cross "
     "championship/draw cross championship/hub triangle championship/start triangle main/01_main down down "
     "down down down cross profile/list down cross profile/name type:Bo wait:20 cross profile/list "
     "point:267,137 click:400,455 profile/name see:name=P_1 triangle profile/list r1 profile/record r1 "
     "profile/plays r1 profile/files point:240,165 click:440,455 see:dialog.message=Germany click:307,288 "
     "wait:10 profile/files see:number=2 see:r1c1=Bo see:r2c1=P_1"},
    // A replay is saved in one match, and shown after it.
    {"replay", "",
     "main/title cross main/01_main cross friendly/teams right circle cross friendly/teams down cross "
     "friendly/match cross play:1500 plain play:1000 game_replay_enter play:10 game_replay_save wait:40 "
     "game_replay_exit play:10 leave "
     "main/01_main down down down down down down cross profile/list r1 profile/record r1 profile/plays r1 "
     "profile/files down cross "
     "play:10 "
     "game_replay_frewind "
     "play:60 "
     "wait:10 home:1318 away:1330 homekit:1 awaykit:0 game_replay_exit profile/files triangle "
     "main/01_main cross friendly/teams circle cross friendly/teams cross friendly/match "
     "cross "
     "play:1500 plain leave main/01_main"},

    // Sniper mode's button and stick choose and steer a receiver, and leave the tactics alone.
    {"sniper", "",
     "main/title cross main/01_main down down cross main/modes cross friendly/teams cross friendly/teams "
     "cross "
     "friendly/match cross play:screen pause/B3a_pse cross play:200 cross play:ball style:2 r2 wait:10 "
     "receiver:1 up "
     "wait:10 up wait:10 style:2 r2 wait:10 receiver:2"},

    // Each special match is played once to its end and given up once, and then a plain friendly of two other
    // sides must find nothing left over.
    {"practice", "",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down down cross main/modes cross friendly/teams right cross friendly/teams down cross "
     "friendly/match cross "
     "play:screen pause/B3a_pse down right down right up up cross play:500 PRACTICE_MODE:4 people:1 "
     "triangle pause/B3a_pse down left down left left left down right up up right right down right right up "
     "up cross "
     "play:200 PRACTICE_MODE:7 PRACTICE_PLAYERS:7 PRACTICE_PLAYERS_CPU:1 "
     "triangle pause/B3a_pse down right down right right up up cross play:800 PRACTICE_MODE:13 "
     "triangle pause/B3a_pse down right down left left left left left left up up cross play:300 "
     "PRACTICE_MODE:1 PRACTICE_PLAYERS:1 play:open play:200 triangle pause/B3a_pse up cross "
     "main/01_main up up cross friendly/teams left cross friendly/teams up cross friendly/match cross "
     "play:100 plain leave main/01_main"},
    {"situation", "HALF_SECONDS=60",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down down cross main/modes down cross friendly/teams right cross friendly/teams down "
     "cross "
     "modes/situation down right right right down right right down right down down down down right down down "
     "cross "
     "friendly/match cross play:100 "
     "period:1 minute:60 homegoals:2 awaygoals:1 homeyellow:1 awayred:1 finish "
     "main/01_main cross main/modes down cross friendly/teams cross friendly/teams cross "
     "modes/situation up cross friendly/match cross play:100 homegoals:0 leave "
     "main/01_main up up cross friendly/teams left cross friendly/teams up cross friendly/match cross "
     "play:100 plain leave main/01_main"},
    {"shootout", "HALF_SECONDS=60",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down down cross main/modes down down cross friendly/teams right cross friendly/teams down "
     "cross friendly/match cross "
     "play:screen pause/kickers up cross up cross down down cross play:100 swapped:2 "
     "play:screen pause/B14b_fnl up cross wait:30 play:screen pause/kickers cross play:100 swapped:0 finish "
     "main/01_main cross main/modes down down cross friendly/teams cross friendly/teams cross "
     "friendly/match cross play:screen pause/kickers cross swapped:0 play:400 leave "
     "main/01_main up up cross friendly/teams left cross friendly/teams up cross friendly/match cross "
     "play:100 plain leave main/01_main"},
    {"legs", "HALF_SECONDS=20",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down down cross main/modes down down down cross friendly/teams right cross friendly/teams "
     "down cross modes/legs cross friendly/match cross play:100 leg:1 home:1318 away:1330 seats:h... "
     "score:21 "
     "finish play:100 leg:2 seats:a... OPTIONS/TIEMODE:4 home:1330 away:1318 homefirst:1 awayfirst:2 finish "
     "cst/52_nm_nw cross "
     "main/01_main cross main/modes down down down cross friendly/teams cross friendly/teams cross "
     "modes/legs cross friendly/match cross play:100 leave cst/15_sea see:tie.first.result=0_:_2 cross "
     "main/01_main cross main/modes down down down cross friendly/teams cross friendly/teams cross "
     "modes/legs cross friendly/match pad:cross play:100 seats:.h.. finish play:100 leg:2 seats:.a.. "
     "pause pause/B1_pause up cross left cross cst/52_nm_nw see:tie.second.result=2_:_0 cross "
     "main/01_main up up cross friendly/teams left cross friendly/teams up cross friendly/match cross "
     "play:100 plain leave main/01_main"},
    // Four people, two on each side, and then nobody
    {"coop", "HALF_SECONDS=20",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down down cross main/modes up cross friendly/teams right cross friendly/teams down cross "
     "modes/coop down down right down right down cross friendly/match cross play:1500 people:2 awaypeople:2 "
     "shared:1 pad:start early:cross pause/B1_pause triangle play:50 "
     "unplug early:cross pause/B1_pause unplugged:2 triangle play:300 people:1 shared:0 finish "
     "main/01_main up up cross friendly/teams left cross friendly/teams up cross friendly/match cross "
     "play:100 people:1 shared:0 plain leave "
     "main/01_main cross friendly/teams cross friendly/teams cross friendly/match down down cross "
     "friendly/08_ss right cross friendly/match up up cross play:600 people:0 awaypeople:0 leave "
     "main/01_main"},

    // Matches at home and away, a final that is lost and one that is won; and three sides of one group, of
    // which one can't reach the finals
    {"championship", "HALF_SECONDS=15",
     "main/title cross main/01_main down cross championship/start cross championship/draw cross "
     "championship/hub season nextmatch cross play:50 asshown finish "
     "early:cross championship/hub season nextmatch cross play:50 asshown own:30 finish championship/hub "
     "season store "
     "restart "
     "main/title cross main/01_main down cross championship/start cross championship/hub unchanged season "
     "nextmatch cross play:50 asshown finish "
     "championship/hub down down down cross championship/tables season triangle "
     "championship/hub down cross championship/fixtures season win:8 triangle "
     "championship/squad triangle left cross championship/hub season store restart "
     "main/title cross main/01_main down cross championship/start cross championship/hub unchanged "
     "down down down cross championship/tables r1 championship/bracket r1 championship/bracket season "
     "triangle "
     "championship/hub up up up nextmatch cross play:50 asshown own:01 finish championship/end triangle "
     "main/01_main restart "
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down cross championship/start down cross championship/draw cross championship/hub "
     "down down down down cross championship/fixtures win:8 triangle championship/squad triangle left cross "
     "championship/hub cross play:50 own:20 finish championship/end triangle "
     "main/01_main up cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down cross championship/start down cross championship/draw "
     "click:215,100 click:260,100 click:305,100 click:597,371 "
     "championship/hub down down down down cross championship/fixtures win:5 triangle "
     "championship/squad triangle left cross wait:40 triangle left cross early:cross championship/hub "
     "see:dialog.message=Out: cross triangle championship/start triangle main/01_main"},

    // Neither one press in the fixtures nor a full disk nor a window that is closed on the result takes
    // anything of a season away. At home and away, in a pause and between the halves, people change only
    // their own side.
    {"keep", "HALF_SECONDS=15",
     "main/title cross main/01_main down cross championship/start cross championship/draw cross "
     "championship/hub store down down down down cross championship/fixtures down cross "
     "see:dialog.asked=55 wait:20 cross unchanged triangle "
     "championship/hub full up up up cross see:dialog.asked=57 wait:60 cross triangle see:dialog.asked=56 "
     "wait:60 cross wait:20 "
     "room store triangle championship/start up cross championship/hub unchanged "
     "nextmatch cross play:50 asshown pause pause/B1_pause down down cross team/lineup "
     "see:header.sideName=$30013183 circle see:header.sideName=$30013183 triangle pause/B1_pause "
     "up up cross finish "
     "championship/hub nextmatch cross play:50 asshown pause pause/B1_pause down down cross team/lineup "
     "see:header.sideName=$30013183 circle see:header.sideName=$30013183 triangle pause/B1_pause "
     "up up cross play:screen pause/B1_pause down down cross team/lineup "
     "see:header.sideName=$30013183 triangle pause/B1_pause up up cross play:screen pause/B14b_fnl own:21 "
     "restart "
     "main/title cross main/01_main down cross championship/start cross championship/hub result:21"},

    // A cup of eight over two legs in which people lead all sides, with a restart half-way; the same with a
    // final over two legs that penalties decide, and with groups; and a league
    {"tournament", "HALF_SECONDS=15",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down cross championship/start down cross tournament/rules down left down down right down "
     "down down right right down cross tournament/teams square right square right square right square right "
     "square "
     "right square right square right square right down down down down cross "
     "championship/hub season cross friendly/08_ss cross play:50 leg:1 "
     "OPTIONS/TIEMODE:0 OPTIONS/AWAY_GOAL_RULE:1 finish "
     "championship/hub season up up cross championship/statistics r1 season columns triangle "
     "championship/hub up up up cross championship/fixtures win:7 triangle "
     "championship/hub cross up cross championship/bracket triangle championship/hub store restart "
     "main/title cross main/01_main down cross championship/start cross championship/hub unchanged "
     "cross friendly/08_ss cross play:50 leg:1 finish "
     "championship/hub cross friendly/08_ss cross play:50 leg:1 own:30 finish "
     "championship/hub cross friendly/08_ss cross play:50 leg:2 OPTIONS/TIEMODE:4 "
     "afterlegs:2 own:01 finish "
     "championship/hub down down down down cross championship/fixtures win:8 triangle championship/hub cross "
     "up up up up cross friendly/08_ss cross play:50 OPTIONS/TIEMODE:6 own:10 finish "
     "championship/end season down cross tournament/rules up up right up right down down down cross "
     "tournament/teams cross "
     "championship/hub down down down down cross championship/fixtures win:all triangle "
     "championship/end season cross championship/bracket season triangle "
     "championship/end down cross tournament/rules down right up cross tournament/teams cross "
     "championship/hub season cross friendly/08_ss cross play:50 OPTIONS/TIEMODE:0 "
     "own:10 finish championship/hub season down down down down cross championship/fixtures win:all triangle "
     "championship/end triangle main/01_main restart "
     "main/title cross main/01_main down cross championship/start cross championship/end down down cross "
     "main/01_main up cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down cross championship/start down down cross tournament/rules left up cross "
     "tournament/teams square circle cross "
     "championship/hub season down down down down cross championship/fixtures hurt triangle "
     "championship/hub nextmatch missing:2 up up up up cross play:50 asshown own:20 finish "
     "championship/hub season cross play:50 own:02 finish "
     "championship/hub season up up cross championship/statistics r1 season triangle "
     "championship/hub up up up cross championship/fixtures win:all triangle championship/end triangle "
     "main/01_main up cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave main/01_main"},

    // The keyboard and a pad each lead a side of a league, for profiles of their own. When the pad presses on
    // after its own match, it doesn't get the keyboard's: after a restart it must say who plays, and later
    // the keyboard has the seat.
    {"friends", "HALF_SECONDS=5",
     "main/title cross main/01_main down down down down down down cross profile/list down cross profile/name "
     "type:Bo wait:20 cross profile/list triangle main/01_main up up up up up cross "
     "championship/start down cross tournament/rules left down left down right up up up cross "
     "tournament/teams square right square circle cross "
     "championship/hub cross friendly/08_ss cross play:50 seats:h... leave "
     "championship/hub pad:cross friendly/08_ss pad:down pad:cross play:50 seats:.a.. leave "
     "championship/hub restart "
     "main/title cross main/01_main down cross championship/start cross "
     "championship/hub pad:cross play:50 seats:.a.. leave "
     "championship/hub pad:cross friendly/08_ss pad:right left cross play:50 seats:h... leave "
     "championship/hub pad:cross friendly/08_ss right cross play:50 seats:ah.. leave "
     "championship/hub pad:cross friendly/08_ss pad:cross play:50 seats:a... leave championship/hub",
     false},

    // Against the computer; everything left to it; with a way back from the match, which keeps the squads;
    // and given up, which is asked first
    {"dream", "HALF_SECONDS=15",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down down cross main/modes up up cross modes/dream cross modes/dream cross modes/dream "
     "cross modes/dream cross modes/dream cross modes/dream cross modes/dream cross modes/dream cross "
     "modes/dream cross modes/dream cross modes/dream cross modes/dream cross modes/dream cross modes/dream "
     "cross modes/dream cross modes/dream cross modes/dream cross friendly/match picked cross play:50 "
     "aspicked "
     "leave "
     "main/01_main cross main/modes up up cross modes/dream select modes/dream cross friendly/match picked "
     "cross play:50 aspicked finish "
     "main/01_main cross main/modes up up cross modes/dream select modes/dream cross friendly/match picked "
     "triangle modes/dream cross friendly/match cross play:50 aspicked leave "
     "main/01_main cross main/modes up up cross modes/dream cross modes/dream triangle wait:10 triangle "
     "wait:10 modes/dream triangle wait:10 left cross main/modes triangle "
     "main/01_main up up cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave main/01_main"},

    // The demo ends by itself after its match, once with one sheet about the whole game and once with three.
    {"demo", "GUI_DEMO_FLOW=3 HALF_SECONDS=20",
     "demo/demo_lgl cross demo/50d_titl cross friendly/teams right cross friendly/teams down circle cross "
     "friendly/match cross play:1500 pause demo/B1d_paus cross play:screen demo/B1d_paus score:90 cross "
     "play:screen demo/B14bd_fn cross demo/Sell1 cross ends "
     "restart "
     "demo/demo_lgl cross demo/50d_titl cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 set:DEMO_OTB_SELL_VIDEOS finish demo/OTB1 cross cross demo/OTB2 cross demo/WhatsNew cross "
     "demo/demo_lgl cross ends"},

    {"twenty", "HALF_SECONDS=5",
     "main/title cross main/01_main cross friendly/teams right cross friendly/teams right cross "
     "friendly/match "
     "cross finish main/01_main again:19"},

    // All special matches in one tour, each for a moment
    {"modes", "HALF_SECONDS=15",
     "main/title cross main/01_main cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave "
     "main/01_main down down cross main/modes cross friendly/teams cross friendly/teams cross friendly/match "
     "cross "
     "play:screen pause/B3a_pse down right up cross play:50 PRACTICE_MODE:3 leave "
     "main/01_main cross main/modes down cross friendly/teams cross friendly/teams cross "
     "modes/situation up cross friendly/match cross play:50 minute:75 awaygoals:1 leave "
     "main/01_main cross main/modes down down cross friendly/teams cross friendly/teams cross "
     "friendly/match cross play:screen pause/kickers up cross up cross down down cross play:50 swapped:2 "
     "leave "
     "main/01_main cross main/modes up cross friendly/teams cross friendly/teams cross modes/coop up cross "
     "friendly/match cross play:50 shared:1 leave unplug "
     "main/01_main cross main/modes up up up cross friendly/teams cross friendly/teams cross modes/legs "
     "cross "
     "friendly/match cross play:50 leg:1 score:21 finish play:50 leg:2 homefirst:1 awayfirst:2 finish "
     "cst/52_nm_nw cross "
     "main/01_main up up cross friendly/teams cross friendly/teams cross friendly/match cross "
     "play:100 plain leave main/01_main"}};

} // namespace Lab
