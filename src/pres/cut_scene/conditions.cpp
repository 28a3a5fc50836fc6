#include "pres/cut_scene/conditions.h"

#include "match/core/match.h"
#include "match/flow/tracker.h"
#include "match/line_up/sheet.h"
#include "system/random.h"
#include "system/settings.h"

#include <numeric>

namespace Animation
{

namespace
{

// Players with scenes of their own: their ids in the database, in the order of their numbers from 1.
constexpr int kStarPlayers[] = {10959,  41233, 7521,  5809, 1030,  250,   5720,  388,   1040,  5736, 27,
                                113268, 870,   25249, 5589, 195,   13743, 241,   3957,  1625,  2231, 1198,
                                2904,   11141, 5680,  7743, 2346,  5673,  44,    4609,  4205,  1845, 5681,
                                5419,   1605,  45661, 6537, 12445, 4231,  330,   28130, 37576, 240,  6312,
                                1803,   246,   51,    1238, 46821, 19765, 45574, 10264, 7518,  1419, 1397};

int starNumber(int playerId)
{
    const auto found = std::ranges::find(kStarPlayers, playerId);
    return found == std::end(kStarPlayers) ? 0 : int(found - std::begin(kStarPlayers)) + 1;
}

class ShotSelection
{
public:
    explicit ShotSelection(const SceneContext& context) : m_context(context) {}

    void add(const SceneNode& start)
    {
        for (const SceneNode* node = &start; node; node = choose(*node))
            if (node->type != SceneNode::Type::choice)
            {
                if (m_nodes.size() < kMostSelectedNodes)
                    m_nodes.push_back(node);
                return;
            }
    }

    std::vector<const SceneNode*> take() { return std::move(m_nodes); }

private:
    using Nodes = std::vector<const SceneNode*>;

    // Returns the node with which the walk goes on; null if it ends here.
    const SceneNode* choose(const SceneNode& node)
    {
        const std::vector<SceneNode>& children = node.children;
        if (children.empty())
            return nullptr;
        switch (node.choice)
        {
        case SceneChoice::sequence:
            std::ranges::for_each(children, [&](const SceneNode& child) { add(child); });
            return nullptr;
        case SceneChoice::shuffle:
            addShuffled(children);
            return nullptr;
        case SceneChoice::weighted:
            return drawByWeight(children);
        case SceneChoice::stadium:
            return findValue(children, VAR_getint("STADIUM"));
        case SceneChoice::starPlayer:
            return m_context.subject ? withValue(children, starNumber(m_context.subject->id)) : nullptr;
        case SceneChoice::dayOrNight:
            return drawByFlag(children, !m_context.night);
        case SceneChoice::side:
            return drawByFlag(children, m_context.subject ? m_context.subject->team->index == 0
                                                          : match().statistics.teams[0].goals >=
                                                                match().statistics.teams[1].goals);
        case SceneChoice::result:
        {
            if (!m_context.bestPlayer || !m_context.subject)
                return nullptr;
            return drawByFlag(children, MATCHTRACK_getWinner() != m_context.subject->team->index);
        }
        case SceneChoice::homeTeam:
            return findValue(children, TEAMSHEET_get(0).teamId);
        case SceneChoice::awayTeam:
            return findValue(children, TEAMSHEET_get(1).teamId);
        }
        return nullptr;
    }

    void addShuffled(const std::vector<SceneNode>& children)
    {
        Nodes order;
        for (const SceneNode& child : children)
            order.insert(order.begin() + RAND_next16() % std::ptrdiff_t(order.size() + 1), &child);
        for (const SceneNode* const child : order)
            add(*child);
    }

    static const SceneNode* drawByWeight(const std::vector<SceneNode>& children)
    {
        const int sum =
            std::accumulate(children.begin(), children.end(), 0,
                            [](int total, const SceneNode& child) { return total + child.parameter; });
        int drawn = RAND_next16() % std::max(sum, 1);
        for (const SceneNode& child : children)
        {
            if (drawn < child.parameter)
                return &child;
            drawn -= child.parameter;
        }
        return nullptr;
    }

    static const SceneNode* withValue(const std::vector<SceneNode>& children, int value)
    {
        const auto found = std::ranges::find(children, value, &SceneNode::parameter);
        return found == children.end() ? nullptr : &*found;
    }

    // The last child with the value 0 stands for all others.
    static const SceneNode* findValue(const std::vector<SceneNode>& children, int value)
    {
        if (const SceneNode* const found = value ? withValue(children, value) : nullptr)
            return found;
        const auto last = std::ranges::find(children.rbegin(), children.rend(), 0, &SceneNode::parameter);
        return last == children.rend() ? nullptr : &*last;
    }

    // Draws one of the children with the value 0 or, if `zero` is not set, of the others.
    static const SceneNode* drawByFlag(const std::vector<SceneNode>& children, bool zero)
    {
        Nodes fitting;
        for (const SceneNode& child : children)
            if ((child.parameter == 0) == zero)
                fitting.push_back(&child);
        return fitting.empty() ? nullptr : fitting[std::size_t(RAND_next16()) % fitting.size()];
    }

    const SceneContext& m_context;
    Nodes m_nodes;
};

} // namespace

std::vector<const SceneNode*> NIS_selectShots(std::span<const SceneNode> roots, const SceneContext& context)
{
    ShotSelection selection(context);
    for (const SceneNode& root : roots)
        selection.add(root);
    return selection.take();
}

} // namespace Animation
