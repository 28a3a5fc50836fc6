#include "forge/movie/timeline.h"

#include "forge/movie/script.h"
#include "kiv/value/name.h"

namespace Forge::Movie
{
namespace
{

using Action = KivAction;

constexpr std::int32_t kLongestFrame = 3600;
constexpr const char* kStarted = "@started";

// Between a tick and the turn of its scripts, another script may have sent the clip elsewhere.
Code whileStillAt(std::size_t tick, const Code& actions)
{
    Code code;
    const Label elsewhere = code.newLabel();
    code.push("_currentframe").add(Action::getVariable).push(int(tick) + 1).add(Action::subtract);
    code.jump(Action::jumpIf, elsewhere);
    for (const Instruction& instruction : actions.instructions())
        code.add(instruction);
    return code.place(elsewhere);
}

// Tick 0 holds what stands outside all frames, and is never come back to: its scripts run once.
class TimelineBuilder
{
public:
    TimelineBuilder(Workshop& workshop, float left) : m_workshop(workshop), m_left(left) {}

    Timeline build(std::span<const Item> items, const Constants& outer, const Style& parameters)
    {
        if (!parameters.empty())
            addDefaults(parameters);
        forEachItem(items, outer,
                    [&](const Item& item, const Constants& constants)
                    { item.keyword == "frame" ? addFrame(item, constants) : addItem(item, constants, 0); });
        m_names.checkLabels();
        if (!m_frameStarts.empty())
            linkFirstTick();
        return std::move(m_ticks);
    }

private:
    struct Standing
    {
        std::int32_t depth;
        Look look;
    };

    // A variable that was not given would be found in _global. For a moment the defaults are the clip's
    // prototype, which is asked before that.
    void addDefaults(const Style& parameters)
    {
        const std::string prototype(kKivProto.text);
        Code code;
        code.push(prototype);
        for (const auto& [name, otherwise] : parameters)
        {
            m_names.addVariable(name, otherwise.where);
            code.push(name, otherwise.value);
        }
        code.push(int(parameters.size())).add(Action::initObject).add(Action::setVariable);
        for (const auto& [name, otherwise] : parameters)
            code.push(name, name).add(Action::getVariable).add(Action::setVariable);
        m_ticks[0].push_back(code.push(prototype).add(Action::deleteVariable).add(Action::pop));
    }

    Placing placingOf(std::int32_t depth, Look look) const
    {
        look.x += m_left;
        return {{.flags = KivPlaceRecord::kMove | KivPlaceRecord::kMatrix | KivPlaceRecord::kColour,
                 .depth = depth,
                 .matrix = look.matrix(),
                 .multiply = look.multiplier()}};
    }

    // Every element has a depth of its own, in the order of the source.
    void addItem(const Item& item, const Constants& constants, std::size_t tick)
    {
        if (item.keyword == "script")
            return m_ticks[tick].push_back(ScriptCompiler::compile(item.node, constants, m_names));

        Element element = elementOf(item, constants, m_names, m_workshop);
        if (++m_depth == kKivScriptDepth)
            item.where.fail("this clip has too many elements");
        Placing placing = placingOf(m_depth, element.look);
        placing.record.flags ^= KivPlaceRecord::kMove | KivPlaceRecord::kCharacter;
        placing.record.character = element.character;
        placing.name = element.name;
        if (element.masks > 0)
            placing.record.clipDepth = m_depth + element.masks;
        if (!element.parameters.instructions().empty())
            placing.actions.push_back({KivEvent::kPlaced, std::move(element.parameters)});
        m_ticks[tick].push_back(std::move(placing));

        if (tick != 0)
            m_leaving.push_back(m_depth);
        if (element.name.empty())
            return;
        m_names.addElement(element.name, item.where);
        if (!m_standing.emplace(element.name, Standing{m_depth, element.look}).second)
            item.where.fail("there is an element " + element.name + " already");
    }

    void addMove(const Item& item, const Constants& constants, std::size_t first, std::int32_t length)
    {
        Attributes attributes(item, constants, m_workshop.styles);
        const std::string name = attributes.name();
        const auto moved = m_standing.find(name);
        if (moved == m_standing.end())
            item.where.fail("there is no element " + name + " above");
        const int ease = attributes.oneOf("ease", {"none", "in", "out", "both"});
        const Look from = moved->second.look;
        moved->second.look.take(attributes);
        attributes.finish();
        for (std::int32_t i = 0; i < length; ++i)
        {
            const float t = float(i + 1) / float(length);
            const float shares[] = {t, t * t, t * (2 - t), t * t * (3 - 2 * t)};
            m_ticks[first + i].push_back(
                placingOf(moved->second.depth, from.towards(moved->second.look, shares[ease])));
        }
    }

    void addFrame(const Item& frame, const Constants& outer)
    {
        Attributes attributes(frame, outer, m_workshop.styles);
        const std::string label = attributes.name(), then = attributes.text("then");
        const std::int32_t length = attributes.whole("length", 1, 1, kLongestFrame);
        attributes.finish();
        if (label.empty())
            frame.where.fail("a frame needs a name");
        m_names.addLabel(label, frame.where);

        // A jump to the tick that a clip is at only stops it. So a frame that plays has its label on a tick
        // of its own, which is left at once.
        const bool plays = length > 1 || !then.empty();
        const std::size_t first = m_frameStarts.emplace_back(m_ticks.size());
        m_ticks.resize(first + plays + length);
        m_ticks[first].emplace_back(FrameLabel{label});
        for (const std::int32_t depth : std::exchange(m_leaving, {}))
            m_ticks[first].emplace_back(KivWordRecord{KivRecordKind::remove, depth});
        // Before the frame's own scripts, which may know better.
        m_ticks[first].push_back(plays ? whileStillAt(first, Code().add(Action::nextFrame)).add(Action::play)
                                       : Code().add(Action::stop));
        if (!then.empty())
        {
            m_names.useLabel(then, frame.where);
            m_ticks.push_back(
                {whileStillAt(m_ticks.size(), Code().push(then).add({Action::gotoFrame2, false}))});
        }
        else if (length > 1)
            m_ticks.back().push_back(Code().add(Action::stop));

        forEachItem(frame.items, outer,
                    [&](const Item& item, const Constants& constants)
                    {
                        item.keyword == "move" ? addMove(item, constants, first + plays, length)
                                               : addItem(item, constants, first);
                    });
        std::erase_if(m_standing,
                      [&](const auto& named) { return std::ranges::count(m_leaving, named.second.depth); });
    }

    // A script outside may send the clip to a frame before its own first script has run, or before it has
    // ticked at all. Then it stays there; and the scripts of tick 0 are not left out.
    void linkFirstTick()
    {
        const auto isScript = [](const FrameRecord& record) { return std::holds_alternative<Code>(record); };
        if (std::ranges::any_of(m_ticks[0], isScript))
        {
            m_ticks[0].insert(m_ticks[0].begin(), Code().push(kStarted, true).add(Action::setVariable));
            Code catchUp;
            const Label started = catchUp.newLabel();
            catchUp.push(kStarted)
                .add(Action::getVariable)
                .jump(Action::jumpIf, started)
                .push(0)
                .add(Action::call)
                .place(started);
            for (const std::size_t tick : m_frameStarts)
                m_ticks[tick].insert(m_ticks[tick].begin(), catchUp);
        }
        m_ticks[0].push_back(whileStillAt(0, Code().add(Action::nextFrame)));
    }

    Workshop& m_workshop;
    float m_left;
    ClipNames m_names;
    Timeline m_ticks = Timeline(1);
    std::vector<std::size_t> m_frameStarts;
    std::int32_t m_depth = 0;
    std::map<std::string, Standing> m_standing; // the elements that have a name
    std::vector<std::int32_t> m_leaving;        // the depths of the last frame's own
};

} // namespace

Timeline timelineOf(std::span<const Item> items, const Constants& constants, Workshop& workshop,
                    const Style& parameters, float left)
{
    return TimelineBuilder(workshop, left).build(items, constants, parameters);
}

} // namespace Forge::Movie
