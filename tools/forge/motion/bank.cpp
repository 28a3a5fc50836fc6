/*
 * Turns the texts of moves into the bytes of a bank. compileMoves lets expandMoves complete the
 * texts, then Compiler goes over them in passes: it makes an item for each move, fills sets,
 * groups and lists with pointers to items, links the sequences, then sorts and numbers the result.
 * The passes depend on this order, since links measure the loops of filled groups and placements
 * use the final numbers. m_items and m_sequences find by name what m_bank owns, and an error in a
 * text is thrown with the move's place in front.
 */
#include "forge/motion/bank.h"

#include "anim/bank/bank_file.h"
#include "forge/motion/lines.h"
#include "forge/motion/move_expand.h"
#include "forge/motion/move_motion.h"

namespace Motion
{

using namespace Animation;

namespace
{

// The game keeps some categories in tables of its own, sorted by what a move says.
struct GameTable
{
    int category;
    std::uint32_t flags; // any of these; 0 for all moves
    int most;
    // Whether the move must name the run that it continues from, and the time when it meets the ball.
    bool run, touch;
};
// A move counts in each row that it fits: one of category 20 with flags 1 and 2 takes a place in
// both of the last two.
constexpr GameTable kTables[] = {{1, 1u << 20, 40, true, false},
                                 {21, 0, 39, false, false},
                                 {20, 1, 64, true, true},
                                 {20, 0x1E, 160, true, true}};

constexpr std::uint16_t kFirstTimeKicks = 6, kTraps = 7; // categories
constexpr std::uint32_t kAirBallFlag = 0x10, kHeaderFlag = 0x20;
// A touch at height 7 still counts as a ball on the ground, one at 8 is in the air.
constexpr int kLowestAirBall = 8; // units between the ball and the ground

// Serves for one compile() only, as the passes add to m_bank. Items point at each other while they
// are built; the bank holds them by unique_ptr, so sorting and growing leave these pointers valid.
class Compiler
{
public:
    Compiler(std::span<const MoveText> moves, const Recordings& recordings, std::span<const AskedMove> asked,
             const Body& body)
        : m_moves(moves), m_recordings(recordings), m_body(body)
    {
        // Of several lines with one name the first counts. The "*" lines end up under the name "*"
        // and so give no named move a category.
        for (const AskedMove& move : asked)
            m_asked.emplace(move.name, &move);
    }

    std::vector<std::byte> compile()
    {
        // All items exist before any is filled, so a text may name moves that stand further down.
        for (const MoveText& move : m_moves)
            makeItem(move);
        for (const MoveText& move : m_moves)
            fillItem(move);
        // Comes after filling, because makeLink searches the rows of groups and addLinks looks at
        // categories that classify may have set.
        for (const MoveText& move : m_moves)
            if (move.type == ItemType::sequence)
                addLinks(move, *m_sequences.at(move.name).sequence);
        // Numbers are final only after sorting, and placements are made of numbers. The tables are
        // checked last, when flags and links are complete.
        sortItems();
        placeItems();
        checkTables();
        const std::vector<std::byte> file = ANIM_writeBankFile(m_bank);
        if (file.empty())
            throw Forge::Error("a move has more clips, events or exits than the bank can hold");
        return file;
    }

private:
    // What a sequence was made from, kept because sets, groups and links measure its motion later.
    // The sequence itself belongs to the bank.
    struct Played
    {
        Sequence* sequence = nullptr;
        MoveMotion motion;
        bool loop = false;
    };

    [[noreturn]] static void fail(const MoveText& move, const std::string& what)
    {
        throw Forge::Error(move.place + what);
    }

    template<class Item>
    Item& add(const std::string& name)
    {
        auto item = std::make_unique<Item>();
        item->name = name;
        Item& added = *item;
        m_items[name] = item.get();
        m_bank.items.push_back(std::move(item));
        return added;
    }

    void makeItem(const MoveText& move)
    {
        BankItem* item = nullptr;
        if (move.type == ItemType::sequence)
            item = &makeSequence(move);
        else if (move.type == ItemType::speedSet)
            item = &add<SpeedSet>(move.name);
        else if (move.type == ItemType::moveGroup)
            item = &add<MoveGroup>(move.name);
        else
            item = &add<ItemList>(move.name);

        // The name in the game's list fixes the type even where the text gives a category of its
        // own.
        const auto asked = m_asked.find(move.name);
        if (asked != m_asked.end() && asked->second->type != move.type)
            fail(move, "the game asks for another kind of " + move.name + ": see names.txt");
        // The text's own category goes first, then the one from the game's list, then 0.
        item->category =
            std::uint16_t(move.category.value_or(asked == m_asked.end() ? 0 : asked->second->category));
        item->flags = move.flags.value_or(0);
    }

    // Lays the clips one after the other on the move's own time line, which starts at 0, and takes
    // from their motion the events that the text leaves out.
    Sequence& makeSequence(const MoveText& move)
    {
        if (move.clips.empty())
            fail(move, move.name + " has no clip");
        std::vector<PlayedClip> clips;
        bool loop = true;
        int begin = 0;
        for (const ClipText& text : move.clips)
        {
            const auto found = m_recordings.find(text.name);
            if (found == m_recordings.end())
                fail(move, "there is no clip " + text.name);
            const Recording& recording = *found->second;
            if (recording.clip.framesPerSecond != 60)
                fail(move, text.name + " does not have 60 frames a second");
            // One clip that does not loop makes the whole move one that ends.
            loop &= recording.loop;

            const int last = int(recording.clip.frames.size()) - 1;
            Sequence::Segment segment;
            segment.clipName = text.name;
            segment.firstFrame = std::int16_t(text.from.value_or(0));
            segment.lastFrame = std::int16_t(text.to.value_or(last));
            // A clip that does not loop blends over 6 frames unless the text says otherwise; a
            // loop has no overlap.
            segment.overlap = std::int16_t(text.overlap.value_or(recording.loop ? 0 : 6));
            // Added to a frame of the clip, the offset gives the frame of the move. A first clip
            // played from frame 10 gets -10; if it hands over at 30, a second one played from
            // frame 5 gets 25.
            segment.offset = std::int16_t(begin - segment.firstFrame);
            segment.facingOffset = text.turn;
            segment.mirrored = text.mirrored;
            // Catches both a "to" behind the clip's last frame and a segment that would hand over
            // before it has begun.
            if (segment.lastFrame > last || segment.begin() >= segment.handOver())
                fail(move, text.name + " is too short: it has " + std::to_string(last + 1) + " frames");
            begin = int(segment.handOver());
            clips.push_back({segment, &recording});
        }

        Sequence& sequence = add<Sequence>(move.name);
        for (const PlayedClip& clip : clips)
            sequence.segments.push_back(clip.segment);
        sequence.tracks = move.tracks;
        sequence.corrections = move.slides;
        sequence.events = move.events;
        const Played& played =
            m_sequences.emplace(move.name, Played{&sequence, MoveMotion(m_body, clips), loop}).first->second;
        // A loop keeps only the events of its text.
        if (!loop)
            addEvents(sequence, played.motion.events(m_body), move.events);
        if (move.rebound)
        {
            // The rebound is worked out from the touch with the ball, so a motion without one is
            // an error here rather than a move without effect.
            const std::optional<SequenceEvent> rebound = played.motion.reboundEvent(m_body, *move.rebound);
            if (!rebound)
                fail(move, move.name + " does not meet the ball, so nothing rebounds");
            sequence.events.push_back(*rebound);
        }
        return sequence;
    }

    // What the text says of a kind replaces all that the clips say.
    static void addEvents(Sequence& sequence, std::span<const SequenceEvent> found,
                          std::span<const SequenceEvent> given)
    {
        // Compares with the text's events and not with the growing list, so several found events
        // of one kind all stay. A side in the text also drops a found way, as the two answer the
        // same question.
        for (const SequenceEvent& event : found)
            if (std::none_of(given.begin(), given.end(),
                             [&](const SequenceEvent& other) {
                                 return other.kind == event.kind ||
                                        (other.kind == EventKind::side && event.kind == EventKind::way);
                             }))
                sequence.events.push_back(event);
    }

    // Sequences need nothing here, since makeSequence has completed them.
    void fillItem(const MoveText& move)
    {
        if (move.type == ItemType::speedSet)
            fillSet(move, move.rows[0], *static_cast<SpeedSet*>(m_items[move.name]));
        else if (move.type == ItemType::moveGroup)
        {
            auto& group = *static_cast<MoveGroup*>(m_items[move.name]);
            group.direction = move.direction;
            group.rightTolerance = move.below;
            group.leftTolerance = move.above;
            if (move.rows.empty())
                fail(move, move.name + " has no row");
            for (const SetText& text : move.rows)
            {
                // Each row becomes an item of its own, named after the group and its place: the
                // first row of "walk" is "walk.0".
                auto& row = add<SpeedGroup>(move.name + "." + std::to_string(group.rows.size()));
                float slowest = std::numeric_limits<float>::max();
                for (const std::string& name : text.clips)
                {
                    const Played& loop = playedBy(move, name);
                    row.entries.push_back({.sequence = {0, loop.sequence}});
                    slowest = std::min(slowest, loop.motion.wholeRun().speed);
                }
                // Speeds between two loops are only covered down to the slowest one, so a row of
                // several needs one at 0.05 or less. A row with a single loop is exempt.
                if (text.clips.size() > 1 && slowest > 0.05f)
                    fail(move, "the slowest loop of a row must stand still");
                group.rows.push_back({.group = {0, &row}});
            }
        }
        else if (move.type == ItemType::list)
        {
            auto& list = *static_cast<ItemList*>(m_items[move.name]);
            // Named members come before the rows. The sets made from rows are numbered by their
            // place in the list, so after two members the first is ".2".
            for (const std::string& name : move.members)
                list.items.push_back({0, &itemCalled(move, name)});
            for (const SetText& text : move.rows)
            {
                auto& set = add<SpeedSet>(move.name + "." + std::to_string(list.items.size()));
                fillSet(move, text, set);
                list.items.push_back({0, &set});
            }
        }
    }

    // Gives each clip the number by which the set picks it, the ball's height at the touch or the
    // speed at the first frame, as a setSpeed event. The event belongs to the clip, so all sets
    // that hold the clip share it.
    void fillSet(const MoveText& move, const SetText& text, SpeedSet& set)
    {
        for (const std::string& name : text.clips)
        {
            const Played& played = playedBy(move, name);
            Sequence& clip = *played.sequence;
            const SequenceEvent* const touch = clip.findEvent(EventKind::ballContact);
            if (text.byHeight && !touch)
                fail(move, name + " does not meet the ball, so it has no height");
            // Read before the new event is added, because adding can move the events and leave
            // touch pointing nowhere.
            const float value = text.byHeight ? float(touch->contact.height) : played.motion.runAt(0).speed;
            if (const SequenceEvent* const given = clip.findEvent(EventKind::setSpeed); !given)
            {
                SequenceEvent& event = clip.events.emplace_back();
                event.kind = EventKind::setSpeed;
                // A number that is there already is kept. A set by height accepts it only when it
                // equals the height: a clip with speed 5 and a touch at height 12 fails.
                event.number = value;
            }
            else if (text.byHeight && given->number != value)
                fail(move, name + " stands in a set for speeds as well");
            // This is the category of the move in the text. For a set made from a list's row that
            // is the list's, as the row's set is given none.
            if (text.byHeight)
                classify(clip, m_items.at(move.name)->category, played.motion);
            set.clips.push_back({.sequence = {0, &clip}});
        }
    }

    // The game reads from a clip's category and flags whether it kicks or traps, and whether the ball is in
    // the air. A clip of a set by height takes the set's category, and its flags from the touch.
    static void classify(Sequence& clip, std::uint16_t category, const MoveMotion& motion)
    {
        // A clip with a category of its own keeps its flags too, and so does one that an earlier
        // set has classified.
        if (clip.category != 0)
            return;
        clip.category = category;
        // The caller has made sure that there is a touch.
        if (clip.findEvent(EventKind::ballContact)->contact.height < kLowestAirBall)
            return;
        if (category == kFirstTimeKicks)
            clip.flags |= motion.isHeader() ? kHeaderFlag : kAirBallFlag;
        else if (category == kTraps)
            clip.flags |= kAirBallFlag;
    }

    // Finds sequences only: the name of a set, group or list fails here, while itemCalled accepts
    // any item.
    const Played& playedBy(const MoveText& move, const std::string& name) const
    {
        const auto found = m_sequences.find(name);
        if (found == m_sequences.end())
            fail(move, name + " has no clips to play here");
        return found->second;
    }

    const BankItem& itemCalled(const MoveText& move, const std::string& name) const
    {
        const auto found = m_items.find(name);
        if (found == m_items.end())
            fail(move, "there is no move " + name);
        return *found->second;
    }

    // Writes three kinds of links: how the move is entered, what follows it, and its exits on the
    // way. The first and the last are kept in the bank's common list and named by index; the
    // successor is stored in the sequence.
    void addLinks(const MoveText& move, Sequence& sequence)
    {
        const Played& played = m_sequences.at(move.name);
        const std::string usual = "PHASE_MOVEGROUP";
        // Without a text of its own, a move that ends comes from the usual run and returns to it,
        // provided the bank has that group.
        const bool toRun = !played.loop && m_items.contains(usual);
        if (!move.then && !move.again && played.motion.endsOnGround())
            fail(move, move.name + " ends on the ground: say with \"then\" how he gets up");
        if (move.enter || toRun)
        {
            // The index is taken before the link is added, so it names the new link.
            sequence.defaultLink = std::uint16_t(m_bank.links.size());
            m_bank.links.push_back(makeLink(move, move.enter.value_or(LinkText{.target = usual}), 0));
        }
        // "again" suppresses the usual successor, and category 21 gets one only from its text. It
        // is measured at the end of the motion, the entry at frame 0.
        if (move.then || (toRun && !move.again && sequence.category != 21))
            sequence.successorLink =
                makeLink(move, move.then.value_or(LinkText{.target = usual}), played.motion.length());

        for (const ExitText& exit : move.exits)
        {
            // An exit stores a count and its first link, so its links must stand together. With 12
            // links in the bank, an exit with 3 targets stores 3 and 12 and owns links 12 to 14.
            sequence.exits.push_back(
                {std::uint16_t(exit.targets.size()), std::uint16_t(m_bank.links.size())});
            for (const std::string& target : exit.targets)
            {
                ItemLink link = makeLink(move, {.target = target}, exit.frame);
                link.time = std::int16_t(exit.frame);
                m_bank.links.push_back(link);
            }
        }
    }

    // For a group it says how the body runs at that frame.
    ItemLink makeLink(const MoveText& move, const LinkText& text, int frame) const
    {
        const BankItem& target = itemCalled(move, text.target);
        ItemLink link;
        link.target.item = &target;
        link.blendFrames = std::uint16_t(text.blend);
        // A sequence starts at a fixed frame, so speed, way and phase are left alone.
        if (target.type == ItemType::sequence)
        {
            link.kind = ItemLink::Kind::sequence;
            link.startFrame = std::uint16_t(text.startFrame);
            return link;
        }
        if (target.type != ItemType::moveGroup)
            fail(move, text.target + " can be no neighbour: only moves and groups can");
        link.kind = ItemLink::Kind::moveGroup;
        const MoveMotion& motion = m_sequences.at(move.name).motion;
        const MoveMotion::Run run = motion.runAt(frame);
        link.speed = text.speed.value_or(run.speed);
        link.way = text.way.value_or(run.way);
        // Uses the speed and way set just above. The phase comes from the loop that the group
        // would play at that speed, matched to the body's pose at this frame; standing has phase
        // 0.
        link.phase = text.phase.value_or(
            link.speed > 0 ? loopLike(static_cast<const MoveGroup&>(target), link.speed, link.way)
                                 .phaseLike(motion, frame)
                           : 0);
        return link;
    }

    // The loop of a group that goes nearest this way, and nearest this fast.
    const MoveMotion& loopLike(const MoveGroup& group, float speed, float way) const
    {
        const MoveMotion* best = nullptr;
        float least = std::numeric_limits<float>::max();
        for (const MoveGroup::Row& row : group.rows)
            for (const SpeedGroup::Entry& entry : row.group->entries)
            {
                const MoveMotion& loop = m_sequences.at(entry.sequence->name).motion;
                const MoveMotion::Run run = loop.wholeRun();
                const float off = run.speed * 4 < speed // of who stands the way says nothing
                                      ? 1
                                      : std::fabs(MATCHMATH_wrapTurn(run.way - way));
                // A way that is off by 0.1 costs as much as 4 of speed. For a wanted speed of 5, a
                // loop of speed 3 that is off by 0.1 costs 2 + 4 = 6, while one of speed 1 counts
                // as standing and costs 4 + 40 = 44.
                const float difference = std::fabs(run.speed - speed) + off * 40;
                if (difference < least)
                {
                    least = difference;
                    best = &loop;
                }
            }
        return *best;
    }

    // An item's id is its place after sorting by type and category. The sort is stable, so equal
    // items stay in the order in which they were made.
    void sortItems()
    {
        std::stable_sort(m_bank.items.begin(), m_bank.items.end(),
                         [](const auto& a, const auto& b)
                         { return std::pair(a->type, a->category) < std::pair(b->type, b->category); });
        for (std::size_t i = 0; i < m_bank.items.size(); ++i)
            m_bank.items[i]->id = std::uint32_t(i);
        // Items and links are named by 16-bit numbers, and the highest must stay free to mean
        // none.
        if (m_bank.items.size() >= ItemPlacement::kEnd || m_bank.links.size() >= 0xFFFF)
            throw Forge::Error("there are more moves than the bank can hold");
    }

    // Joins moves that are played together into chains. If B and then C stand with A, A's next is
    // B, B's next is C, and both have A as chainHead.
    void placeItems()
    {
        auto& placements = m_bank.placements;
        placements.resize(m_bank.items.size());
        for (std::size_t i = 0; i < placements.size(); ++i)
            placements[i].member = placements[i].chainHead = std::uint16_t(i);
        // The last member of each chain, by its head.
        std::map<std::uint16_t, std::uint16_t> ends;
        for (const MoveText& move : m_moves)
        {
            if (move.with.empty())
                continue;
            const auto head = std::uint16_t(itemCalled(move, move.with).id);
            const auto index = std::uint16_t(m_items[move.name]->id);
            // Refuses a head that belongs to another chain, a move that stands with itself, and a
            // move that already heads a chain. Chains therefore stay one level deep and cannot
            // form a ring.
            if (placements[head].chainHead != head || head == index || ends.contains(index))
                fail(move, move.name + " must stand with the first of the chain, " + move.with + " is not");
            // A head without followers is its own end, so the first follower is hung on the head
            // itself.
            placements[ends.emplace(head, head).first->second].next = index;
            ends[head] = index;
            placements[index].chainHead = head;
            placements[index].position = {move.left, 0, move.ahead};
            placements[index].facing = move.turn;
        }
    }

    void checkTables() const
    {
        for (const GameTable& table : kTables)
        {
            int count = 0;
            for (const MoveText& move : m_moves)
            {
                const auto found = m_sequences.find(move.name);
                if (found == m_sequences.end() || found->second.sequence->category != table.category ||
                    (table.flags && !(found->second.sequence->flags & table.flags)))
                    continue;
                const Sequence& sequence = *found->second.sequence;
                if (table.touch && !sequence.findEvent(EventKind::ballContact))
                    fail(move, move.name + " does not meet the ball, as its category and flags say");
                // An index outside the list means that addLinks set no entry.
                if (table.run && sequence.defaultLink >= m_bank.links.size())
                    fail(move, move.name + " does not say from which run it goes on");
                // The error names the first move that no longer fits, such as the 41st of a table
                // of 40.
                if (++count > table.most)
                    fail(move, "the game's table of such moves holds " + std::to_string(table.most));
            }
        }
    }

    std::span<const MoveText> m_moves;
    // The recordings, like the moves and the body, are only referred to and must outlive the
    // compiler.
    const Recordings& m_recordings;
    const Body& m_body;
    std::map<std::string, const AskedMove*, std::less<>> m_asked;
    BankFile m_bank;
    std::map<std::string, BankItem*> m_items;
    std::map<std::string, Played> m_sequences;
};

} // namespace

std::vector<std::byte> compileMoves(std::vector<MoveText>& moves, std::span<const Recording> recordings,
                                    std::span<const AskedMove> asked, const Body& body)
{
    Recordings byName;
    for (const Recording& recording : recordings)
        byName.emplace(recording.clip.name, &recording);
    // Must come before the compiler is made, which keeps a span of the moves: adding to the vector
    // later could move them.
    expandMoves(moves, byName);

    return Compiler(moves, byName, asked, body).compile();
}

} // namespace Motion
