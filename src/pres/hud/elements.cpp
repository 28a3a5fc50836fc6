// The handlers of the HUD's elements. Each changes the primitives that it knows by their ids, which
// content/hud/hud.txt gives them; all others are drawn as they are.

#include "db/texts.h"
#include "input/machines.h"
#include "match/control/cues.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/online.h"
#include "match/flow/screens.h"
#include "match/line_up/sheet.h"
#include "pres/hud/button_names.h"
#include "pres/hud/hud.h"
#include "render/frame/text_cache.h"
#include "render/match/presentation_switches.h"
#include "render/match/scene_update.h"
#include "render/modules/score_clock.h"
#include "render/scene/match_setup.h"
#include "shell/moments.h"
#include "system/settings.h"
#include "system/timer.h"

namespace
{

std::int32_t g_playerStatus = 0;
std::string_view g_scoredMark;
bool g_highlightReelRuns = false;

bool isOneOf(int id, std::initializer_list<int> ids)
{
    return std::ranges::find(ids, id) != ids.end();
}

void showText(HudItem& item, TextId text, QueryString& cache)
{
    RMINDICATOR_cacheText(text, cache);
    item.text = cache.text.data();
}

// Fades the item in twice a second.
void blink(HudItem& item, float strength = 1)
{
    constexpr std::uint32_t kPeriod = TIMER_getfrequency() / 2;
    item.fade(strength * float(TIMER_getticks() % kPeriod) / kPeriod);
}

// Marks over players grow with the picture, around their centre. Their edge arrow shows only while the player
// is off the screen.
void placeMark(HudItem& item, const HudCall& call, float blinkStrength = 1)
{
    constexpr int kEdgeArrow = 3;
    if (item.id == kEdgeArrow)
    {
        item.showIf(call.edgeAngle.has_value());
        item.rotation = call.edgeAngle.value_or(0);
        item.x = item.y = 0;
        blink(item, blinkStrength);
    }
    item.x += item.width / 2;
    item.y -= item.height / 2;
    item.centred = true;
    item.scaleX = item.scaleY = HUD_getScreen().height / kHudReferenceHeight;
}

void handlePlayerMark(HudItem& item, const HudCall& call)
{
    constexpr int kColoured = 2;
    // 0xRRGGBB, by RM_controllerColour().
    constexpr std::uint32_t kColours[] = {0x000000, 0xFFFFFF, 0xFFCC00, 0x2332C8, 0x00BB00, 0xA0E100,
                                          0xFF0000, 0xF6910E, 0x9C3484, 0x3399FF, 0xA0A0A0, 0xFF78DC};
    if (item.id == kColoured)
        for (std::uint32_t& colour : item.colours)
            colour = kColours[RM_controllerColour(int(call.p1))] << 8 | (colour & 0xFF);
    placeMark(item, call);
}

// Enlarges a text's box around its centre, as placeMark() does with quads. The letters keep their size.
void placeMarkText(HudItem& item)
{
    const float growth = HUD_getScreen().height / kHudReferenceHeight;
    item.x += item.width * (1 - growth) / 2;
    item.y -= item.height * (1 - growth) / 2;
    item.scaleX = item.scaleY = growth;
}

// A receiver shows the button that chooses him: as a picture of its own, or as the name of the key or the
// other button that the player has chosen for it.
void handleReceiver(HudItem& item, const HudCall& call)
{
    constexpr int kButton = 4, kKeyCap = 5, kKeyName = 6;
    constexpr std::array kButtons = {Button::circle, Button::square, Button::triangle};
    constexpr std::array kUsualNames = {kPadButtonPictures[1], kPadButtonPictures[3], kPadButtonPictures[0]};
    static std::array<std::string, kButtons.size()> names; // they must last until the texts are drawn
    const MatchState& state = match().state;
    const PlayerRef passer = state.playState == PlayState::open ? match().ball.possessor : state.marker.taker;
    const std::optional<int> controller = HUD_findLocalController(passer);
    const auto number = std::size_t(call.p1);
    if (item.id == kButton || item.id == kKeyCap || item.id == kKeyName)
    {
        names[number] = controller ? HUD_nameButton(*controller, kButtons[number]) : kUsualNames[number];
        item.showIf((names[number] != kUsualNames[number]) == (item.id != kButton));
    }
    if (item.id != kKeyName)
        return placeMark(item, call);
    item.text = names[number];
    placeMarkText(item);
}

// In sniper mode one button goes through the receivers, so their marks name none.
void handleChosenReceiver(HudItem& item, const HudCall& call)
{
    constexpr int kHighlight = 1;
    const bool chosen = call.p2 != 0;
    if (item.id == kHighlight)
    {
        item.showIf(chosen);
        blink(item);
    }
    placeMark(item, call, chosen ? 1 : 0.5f);
}

void handleCaption(HudItem& item)
{
    constexpr int kHighlights = 2, kLive = 3, kReplay = 4, kOnline = 5;
    static QueryString caption;
    const bool reel = g_highlightReelRuns, replay = gMatchSetup.presentation.replayState;
    const bool online = FLOW_isOnline(), live = !reel && !replay;
    const auto [id, text] = online ? std::pair(live ? kOnline : 0, TextId{10890})
                            : reel ? std::pair(kHighlights, TextId{7})
                            : live ? std::pair(kLive, TextId{10803})
                                   : std::pair(kReplay, TextId{76});
    item.showIf((!live || gMatchSetup.presentation.timeShown) && item.id == id);
    if (item.isText() && item.id == id)
        showText(item, text, caption);
}

void handleNameBar(HudItem& item, const HudCall& call, bool right)
{
    constexpr int kName = 2, kHurt = 3, kBooked = 4, kInForm = 20, kOffForm = 21, kIconPlate = 30;
    constexpr int kStarKinds = 4; // their ids follow the plate's
    constexpr float kGoodForm = 0.66f, kBadForm = 0.33f;
    if (right && (isOneOf(item.id, {1, kName, 6, kInForm, kOffForm}) || item.id >= kIconPlate))
        item.flags ^= kHudMirrorX;
    const ScenePlayer& player = RM_getPersonOfActor(call.playerSlot);
    const bool booked = call.p2 != 0, hurt = call.p3 != 0;
    if (item.id == kName)
    {
        item.text = player.shortName;
        item.showIf(g_playerStatus != 1);
    }
    else if (item.id == kHurt || item.id == kBooked)
        item.showIf(item.id == kHurt ? hurt : booked);
    else if (item.id == kInForm || item.id == kOffForm)
        item.showIf(item.id == kInForm ? call.p4 >= kGoodForm : call.p4 <= kBadForm);
    else if (item.id >= kIconPlate && item.id <= kIconPlate + kStarKinds)
    {
        const TeamSheetPlayer& record =
            TEAMSHEET_findById(call.playerSlot / MatchTeam::kPlayers, player.playerId);
        const int star = record.starPlayer ? record.starAttribute : 0;
        item.showIf(item.id == kIconPlate ? star || booked || hurt : item.id == kIconPlate + star);
    }
}

// P1 is the row of the tactics menu and P2 its column, both from 1.
void handleTactics(HudItem& item, const HudCall& call, bool right)
{
    constexpr int kChoice = 13, kHeading = 14;
    constexpr TextId kHeadings[] = {TextId{10593}, TextId{10594}, TextId{10595}};
    constexpr TextId kChoices[][3] = {{TextId{10108}, TextId{6392}, TextId{10111}},
                                      {TextId{3217}, TextId{5019}, TextId{9072}},
                                      {TextId{6356}, TextId{5019}, TextId{90000701}}};
    static QueryString headings[2], choices[2];
    const int row = std::clamp(int(call.p1), 1, 3) - 1, column = std::clamp(int(call.p2), 1, 3) - 1;
    if (right && isOneOf(item.id, {1, 2}))
        item.flags ^= kHudMirrorX;
    item.showIf(!isOneOf(item.id, {5, 7, 9, 11}));
    if (item.id == kChoice)
        showText(item, kChoices[row][column], choices[right]);
    else if (item.id == kHeading)
        showText(item, kHeadings[row], headings[right]);
}

// The left gauge belongs to the side that defends +z.
void handlePower(HudItem& item, bool right)
{
    constexpr int kPassBack = 1, kPassFill = 3, kShotBack = 50, kShotFill = 2, kSafeFill = 4,
                  kDangerZone = 51;
    const TeamCueState& gauge = AIMSG_teamCue((AIMSG_teamCue(0).end == 1) == right);
    const bool shot = gauge.mode == CueMode::pulse,
               pass = !shot && gauge.mode != CueMode::none && gauge.gauge > 0;
    item.showIf(gauge.human &&
                (isOneOf(item.id, {kPassBack, kPassFill})                           ? pass
                 : isOneOf(item.id, {kShotBack, kShotFill, kSafeFill, kDangerZone}) ? shot
                                                                                    : pass || shot));
    if (item.id == kPassFill || item.id == kShotFill)
        item.scaleX = gauge.gauge;
    else if (item.id == kSafeFill)
        item.scaleX = std::min(gauge.gauge, 1 - gauge.pulse);
    else if (item.id == kDangerZone)
    {
        item.scaleX = gauge.pulse;
        item.flags |= kHudFromFarEdge;
    }
    item.fade(std::max(gauge.flash, gauge.ramp));
}

// Linked machines play on without a pad that was unplugged. Returns what its player reads, or nothing. If
// nobody plays with the keyboard, he can take it (comm/linked_game.cpp).
std::string describeMissingPad()
{
    constexpr TextId kPlugIn{90000001}, kPlugInOrTakeKeyboard{90001906};
    if (!FLOW_isOnline())
        return {};
    const auto& controllers = match().controllers;
    const int keyboard = kPadsOfMachine * MATCH_hooks.link.localMachine();
    for (const MatchController& controller : controllers)
        if (const std::optional<int> pad = HUD_findLocalController(controller.player);
            pad && MATCH_hooks.isPadMissing(ControllerRef(controller).number()))
            return controllers[std::size_t(keyboard)].player ? FEFMT_langIntInt(kPlugIn, 0, *pad)
                                                             : FEFMT_langInt(kPlugInOrTakeKeyboard, *pad);
    return {};
}

// A notice about the pause answers a press of its button, so it also shows where the score doesn't: before a
// kick-off, and for a player who has switched the display off.
void showOnlineNotice(HudItem& item)
{
    static std::string s_text;
    s_text = describeMissingPad();
    if (const std::optional<int> notice = FLOW_getPauseNotice(); notice && !FLOW_isPadMissing())
        s_text = FEFMT_lang(TextId{*notice}, std::string_view(HUD_nameButtonInUse(Button::start)));
    item.showIf(!s_text.empty());
    item.text = s_text;
}

void handleClock(HudItem& item)
{
    constexpr int kHomeName = 3, kHomeScore = 4, kAwayName = 5, kTime = 6, kNotice = 10, kAwayScore = 11,
                  kAddedTime = 14;
    item.showIf(gMatchSetup.presentation.timeShown && !isOneOf(item.id, {7, 8, 9}));
    if (item.id == kHomeName || item.id == kAwayName)
        item.text = TEAMSHEET_get(item.id == kAwayName).name5;
    else if (item.id == kHomeScore || item.id == kAwayScore)
    {
        item.text = RMCLOCK_getTexts().scores[item.id == kAwayScore];
        item.text.remove_prefix(item.text.starts_with(' ')); // so that one digit is centred
    }
    else if (item.id == kTime)
        item.text = RMCLOCK_getTexts().time;
    else if (isOneOf(item.id, {12, 13, kAddedTime}))
    {
        item.showIf(gMatchSetup.presentation.timeShown && gMatchSetup.presentation.stoppageSeconds > 0);
        if (item.id == kAddedTime)
            item.text = RMCLOCK_getTexts().addedTime;
    }
    else if (item.id == kNotice)
        showOnlineNotice(item);
}

// P1 is the play that is chosen at present.
void handleSetPlays(HudItem& item, const HudCall& call, bool right)
{
    constexpr int kCorner = 4, kFirstName = 9;
    constexpr std::array kChosenColour{230 / 255.0f, 185 / 255.0f, 29 / 255.0f, 1.0f};
    static std::array<QueryString, 4> names;
    if (right && isOneOf(item.id, {1, kCorner, 13}))
        item.flags ^= kHudMirrorX;
    if (item.id == kCorner)
        item.flags ^= kHudMirrorY;
    item.showIf(!isOneOf(item.id, {6, 8}));
    if (const std::size_t slot = item.id - kFirstName; slot < names.size())
    {
        if (const int text = match().flow.setPlayTexts[slot]; text >= 0)
            showText(item, TextId{text}, names[slot]);
        if (float(slot) == call.p1)
            item.textColour = kChosenColour;
    }
}

void handleShootoutTeams(HudItem& item)
{
    constexpr int kHomeName = 13, kHomeGoals = 14, kAwayName = 20, kAwayGoals = 21, kNotice = 30;
    if (item.id == kHomeName || item.id == kAwayName)
        item.text = TEAMSHEET_get(item.id == kAwayName).name5;
    else if (item.id == kHomeGoals || item.id == kAwayGoals)
    {
        static std::array<std::string, 2> texts;
        const std::size_t team = item.id == kAwayGoals;
        item.text = texts[team] = std::to_string(gShootoutDisplay.goals[team]);
    }
    else if (item.id == kNotice)
        showOnlineNotice(item);
}

void handleShootoutKicks(HudItem& item)
{
    // The first of five ids, by team.
    constexpr int kTaken[] = {3, 8}, kScored[] = {15, 22}, kWaiting[] = {33, 38};
    for (const int team : {0, 1})
        for (int kick = 0; kick < ShootoutState::kKicks; kick++)
        {
            const KickMark mark = gShootoutDisplay.marks[team][kick];
            const bool taken = mark != KickMark::notTaken;
            if (item.id == kTaken[team] + kick || item.id == kWaiting[team] + kick)
                item.showIf(taken == (item.id == kTaken[team] + kick));
            else if (item.id == kScored[team] + kick)
            {
                item.text = g_scoredMark;
                item.textColour = {0, 0, 0, 1};
                item.showIf(mark == KickMark::scored);
            }
        }
}

// Ids 0 to 7 are pictures of the gauge from full to nearly empty, and 8 to 15 their shadows. P1 is in
// percent.
void handleCountdown(HudItem& item, const HudCall& call)
{
    constexpr int kSteps = 8;
    constexpr float kStep = 100.0f / kSteps;
    if (item.id < 0 || item.id >= 2 * kSteps)
        return;
    const float highest = 100 - kStep * float(item.id % kSteps);
    item.showIf(call.p1 > highest - kStep && call.p1 <= highest);
    if (item.id >= kSteps)
        item.colours.fill(0xA00000FF);
}

// The file holds plate and text for an empty text. P1 is the text's width, by which both grow.
void handleNotice(HudItem& item, const HudCall& call)
{
    constexpr int kPlate = 1, kText = 2;
    if (!isOneOf(item.id, {kPlate, kText}))
        return;
    item.x += call.p1 / 2; // the centre
    item.width += call.p1;
    if (item.id == kText)
        item.text = call.text;
}

} // namespace

void HUD_initElements()
{
    VAR_unbind(&g_playerStatus);
    VAR_bindint("OPTIONS/PLAYERSTATUS", &g_playerStatus);
    const std::string region = VAR_format("ISO_TYPE");
    g_scoredMark = region == "kor" || region == "roa" ? "0" : "X";
    EVENT_register(GameEvent::highlightReel, [](GameEvent, const EventPayload& payload)
                   { g_highlightReelRuns = EVENT_read<CueEvent>(payload).code; });
}

// A match that is left or played again cuts its highlights short.
static const ShellStep kNoReel(MatchStart::simulation, "highlight caption",
                               [] { g_highlightReelRuns = false; });

void HUD_handlePrimitive(HudElementId element, HudItem& item, const HudCall& call)
{
    using enum HudElementId;
    if (element == playerMark || element == playerMarkWithBall)
        handlePlayerMark(item, call);
    else if (element == caption)
        handleCaption(item);
    else if (element == nameBarLeft || element == nameBarRight)
        handleNameBar(item, call, element == nameBarRight);
    else if (element == tacticsLeft || element == tacticsRight)
        handleTactics(item, call, element == tacticsRight);
    else if (element == powerLeft || element == powerRight)
        handlePower(item, element == powerRight);
    else if (element == fatigueLeft || element == fatigueRight)
        item.scaleX = item.id == 1 ? call.p1 : 1;
    else if (element == clock)
        handleClock(item);
    else if (element < setPlaysLeft)
        handleChosenReceiver(item, call);
    else if (element < freeKick)
        handleSetPlays(item, call, element == setPlaysRight);
    else if (element == freeKick)
        HUD_handleFreeKick(item);
    else if (element == shootoutTeams)
        handleShootoutTeams(item);
    else if (element == shootoutKicks)
        handleShootoutKicks(item);
    else if (element < receiver)
        handleCountdown(item, call);
    else if (element < blankReceiver)
        handleReceiver(item, call);
    else if (element == notice)
        handleNotice(item, call);
    else
        item.colours.fill(0);
}
