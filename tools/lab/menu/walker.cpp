#include "lab/menu/walker.h"

#include "gui/host/language.h"
#include "lab/menu/lobby_company.h"
#include "lab/menu/screen_inspector.h"
#include "shell/state.h"

#include <numeric>

namespace Lab
{
namespace
{

constexpr const char* kWalkedKeys[] = {"down", "up",     "right",  "left",   "r1",    "l1",      "r2",
                                       "l2",   "square", "circle", "select", "cross", "triangle"};
constexpr std::size_t kLongestRoute = 300; // presses that are worth repeating to reach a state again
constexpr const char* kDeviceNames[] = {"keyboard", "pad", "mouse"};

bool needsFocus(const std::string& screen)
{
    return !screen.empty() && screen != "main/title" && screen != "loading" && screen != "pause/dial" &&
           screen != "pause/b12" && screen != "qv_tunes" && !screen.starts_with("cst/");
}

// All that these screens can do is to leave a match between machines, which the walk doesn't play.
bool endsLinkedMatch(const std::string& screen)
{
    return screen == "online/70_ps2" || screen == "online/71_ps2";
}

bool mustBeLeft(const std::string& screen)
{
    return needsFocus(screen) && !screen.starts_with("pause/B14") && !screen.starts_with("demo/");
}

// A hint is named after its column in the table "help".
std::string keyOfHint(const std::string& column)
{
    return column == "x" ? "cross" : column == "l1r1" ? "r1" : column == "l2r2" ? "r2" : column;
}

struct ScreenRecord
{
    std::string route;
    std::set<std::string> controls, hintedKeys, effectiveKeys;
    std::array<std::set<std::string>, std::size(kDeviceNames)> reached;
    bool leftByTriangle = false;
};

// A state is a screen with its tab, its focus and the number of its controls. For the mouse, which does not
// start from the focus, it is a screen with its controls.
struct WalkState
{
    std::vector<std::string> route, untried;
    std::vector<std::string> wholeRoute; // every press before it was first seen, with all detours
};

class Walker
{
public:
    Walker(std::string start, std::string language, std::string folder, MenuDevice device,
           std::map<std::string, ScreenRecord>& screens, WalkResult& result)
        : m_start(std::move(start)), m_language(std::move(language)), m_folder(std::move(folder)),
          m_device(device), m_screens(screens), m_result(result)
    {
    }

    // Goes on from wherever a press has led, and starts afresh only when nothing is left to try there.
    void run()
    {
        restart({});
        for (;;)
        {
            std::vector<std::string>& untried = m_states[stateName()].untried;
            if (FE_inFrontEnd && !untried.empty())
            {
                const std::string action = untried.back();
                untried.pop_back();
                tryAction(action);
                continue;
            }
            const auto open = std::ranges::find_if(m_states, [](const auto& state)
                                                   { return !state.second.untried.empty(); });
            if (open == m_states.end())
                return;
            restart(open->second.route);
            if (stateName() != open->first && open->second.wholeRoute.size() < kLongestRoute)
                restart(open->second.wholeRoute); // it depends on something that was changed on a detour
            if (stateName() != open->first)
                open->second.untried.clear();
        }
    }

private:
    std::string stateName() const
    {
        // Lists grow and shrink.
        std::string name = m_view.screen + m_view.tab + std::to_string(m_view.controls.size());
        if (m_device == MenuDevice::mouse)
            return name + (m_view.controls.empty() ? "" : *m_view.controls.begin());
        return std::accumulate(m_view.focus.begin(), m_view.focus.end(), name);
    }

    std::string describeRoute() const
    {
        std::string text = m_language + ", " + kDeviceNames[int(m_device)] + ", from " +
                           (m_start.empty() ? "the title" : m_start) + ":";
        for (const std::string& action : m_route)
            text += " " + action;
        return text;
    }

    void restart(std::vector<std::string> route)
    {
        m_inspector.reset();
        m_session.reset();
        m_session.emplace(m_start, m_language);
        m_inspector.emplace(*m_session);
        m_session->settle();
        m_performed.clear();
        for (const std::string& action : route)
            perform(action);
        m_route = std::move(route);
        observe();
    }

    void perform(const std::string& action)
    {
        const std::string before = m_session->screen();
        if (m_device == MenuDevice::mouse)
            m_session->play(action);
        else
            m_session->press(action, m_device);
        if (m_session->screen() != before)
            m_session->settle();
        m_performed.push_back(action);
        ++m_result.presses;
    }

    std::vector<std::string> possibleActions() const
    {
        if (m_device != MenuDevice::mouse)
            return {std::rbegin(kWalkedKeys), std::rend(kWalkedKeys)};
        std::vector<std::string> clicks = {"1,1"}; // a click that hits nothing
        for (const auto& [path, point] : m_view.buttons)
            clicks.push_back(std::to_string(int(point.x)) + "," + std::to_string(int(point.y)));
        return clicks;
    }

    void observe()
    {
        m_view = m_inspector->look();
        if (m_view.focus.size() != 1 && needsFocus(m_view.screen))
            m_view.faults.push_back(m_view.focus.empty() ? "no focus" : "more than one focus");
        for (const std::string& fault : m_view.faults)
            m_result.faults.try_emplace(m_view.screen + ": " + fault, describeRoute());

        ScreenRecord& record = m_screens[m_view.screen];
        if (record.route.empty())
            record.route = describeRoute();
        record.controls.insert(m_view.controls.begin(), m_view.controls.end());
        record.reached[std::size_t(m_device)].insert(m_view.focus.begin(), m_view.focus.end());
        for (const std::string& hint : m_view.hints)
            record.hintedKeys.insert(keyOfHint(hint));
        if (FE_inFrontEnd && m_view.screen.starts_with(m_folder) && !m_states.contains(stateName()))
            m_states[stateName()] = {m_route, possibleActions(), m_performed};
        if (m_view.isAsking && m_device != MenuDevice::mouse)
            pointAtAnswers(record.reached[std::size_t(MenuDevice::mouse)]);
    }

    // Some questions come only after certain presses, which a walk by clicks hardly finds. So the pointer
    // goes over the answers once a key has opened the question. It ends on the one that had the focus.
    void pointAtAnswers(std::set<std::string>& reached)
    {
        if (std::ranges::includes(reached, m_view.controls))
            return;
        KivPoint before{};
        for (const auto& [button, point] : m_view.buttons)
        {
            m_session->pointAt(point);
            const std::vector<std::string> focus = m_inspector->look().focus;
            reached.insert(focus.begin(), focus.end());
            if (focus == m_view.focus)
                before = point;
        }
        m_session->pointAt(before);
        m_session->pointAt({1, 1});
    }

    void tryAction(const std::string& action)
    {
        const ScreenView before = m_view;
        ScreenRecord& record = m_screens[before.screen];
        if (KivPoint point; std::sscanf(action.c_str(), "%f,%f", &point.x, &point.y) == 2)
        {
            // The click may leave the screen before its focus is seen. A pointer that has rested there since
            // the screen before moves no focus.
            m_session->pointAt({1, 1});
            m_session->pointAt(point);
            observe();
        }
        m_route = m_states[stateName()].route;
        const auto takeAction = [&](const std::string& taken)
        {
            m_route.push_back(taken);
            perform(taken);
            observe();
        };
        takeAction(action);
        // Triangle may first ask, and leave with the first answer. Or it drops a player that was chosen, and
        // leaves the next time.
        if (action == "triangle" && m_view.isAsking && !before.isAsking)
            for (const char* key : {"left", "cross"})
                takeAction(key);
        else if (action == "triangle" && m_view.screen == before.screen && m_view.texts != before.texts)
            takeAction(action);
        if (m_view.screen != before.screen || m_view.focus != before.focus || m_view.texts != before.texts ||
            m_view.commands > 0 || !FE_inFrontEnd)
            record.effectiveKeys.insert(action);
        record.leftByTriangle |= action == "triangle" && m_view.screen != before.screen;
        if (m_view.screen != before.screen) // a screen may have changed the language
            FE_switchLanguage(m_language);
    }

    const std::string m_start, m_language, m_folder;
    const MenuDevice m_device;
    std::map<std::string, ScreenRecord>& m_screens;
    WalkResult& m_result;
    std::optional<MenuSession> m_session;
    std::optional<ScreenInspector> m_inspector;
    std::map<std::string, WalkState> m_states;
    std::vector<std::string> m_route, m_performed; // m_performed: since the last start
    ScreenView m_view;
};

void judgeScreen(const std::string& screen, const ScreenRecord& record, WalkResult& result)
{
    const auto report = [&](const std::string& fault)
    { result.faults.try_emplace(screen + ": " + fault, record.route); };
    for (std::size_t device = 0; device < record.reached.size(); ++device)
        for (const std::string& control : record.controls)
            if (!record.reached[device].contains(control))
                report(std::string("the ") + kDeviceNames[device] + " cannot reach " + control);
    if (endsLinkedMatch(screen))
        return;
    for (const std::string& key : record.hintedKeys)
        if (!record.effectiveKeys.contains(key))
            report("the hinted key " + key + " does nothing");
    if (!record.leftByTriangle && mustBeLeft(screen))
        report("triangle does not leave it");
}

} // namespace

WalkResult walkMenus(const std::vector<std::string>& starts, const std::vector<std::string>& languages,
                     const std::string& folder)
{
    WalkResult result;
    std::map<std::string, ScreenRecord> screens;
    for (const std::string& language : languages)
        for (const std::string& start : starts)
            for (const MenuDevice device : {MenuDevice::keyboard, MenuDevice::pad, MenuDevice::mouse})
                Walker(start, language, folder, device, screens, result).run();
    for (const auto& [screen, record] : screens)
        if (screen.starts_with(folder))
        {
            result.screens.insert(screen);
            // In a lobby, it depends on the others' answers when a key has an effect.
            if (!gSessionCompany)
                judgeScreen(screen, record, result);
        }
    return result;
}

} // namespace Lab
