/*
 * Turns a text of competitions into the bytes of one script file. compileCompetitions starts a
 * Competition at each "competition" line and hands it the lines below, which it gathers as one
 * GroupSource for each "group" line. Bytes are made only after the whole text is read, so a
 * setting can stand below the groups it affects. compile then writes a group for every number in a
 * GroupSource, with its settings, its qualifiers and its fixtures, and the number's place in that
 * list chooses among the values given for several groups.
 */
#include "forge/competition/compiler.h"

#include "forge/competition/round_robin.h"
#include "forge/text/lines.h"
#include "tm/script/script_file.h"

#include <charconv>

namespace Forge
{

namespace
{

namespace Code = TM::ScriptCode;
using Words = std::vector<std::string>;

// Several words may lead to one value, as "play_offs" and "round_of_32" do. Callers of find have
// to name Value, since it cannot be deduced from a braced list.
template<class Value>
using Names = std::initializer_list<std::pair<std::string_view, Value>>;

template<class Value>
Value find(const std::string& word, Names<Value> names, std::string_view what)
{
    for (const auto& [name, value] : names)
        if (name == word)
            return value;
    throw Error("there is no " + std::string(what) + " \"" + word + "\"");
}

// from_chars stops at the first character that does not fit, so "12a" is caught only by comparing
// the end. It accepts a minus sign, hence the test for numbers below 0. An empty word and one too
// large for an int come back as errors.
int toNumber(std::string_view word, int most = 253)
{
    int number = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
    if (error != std::errc() || end != word.data() + word.size() || number < 0 || number > most)
        throw Error("\"" + std::string(word) + "\" is no number from 0 to " + std::to_string(most));
    return number;
}

// "3", "60..63" or several of both.
std::vector<int> toNumbers(std::span<const std::string> words)
{
    // "60..63" gives 60, 61, 62 and 63. Both ends count, and a range whose end lies below its
    // start gives nothing.
    std::vector<int> numbers;
    for (const std::string& word : words)
    {
        const std::size_t dots = word.find("..");
        const int first = toNumber(std::string_view(word).substr(0, dots));
        const int last = dots == word.npos ? first : toNumber(std::string_view(word).substr(dots + 2));
        for (int number = first; number <= last; number++)
            numbers.push_back(number);
    }
    return numbers;
}

// "2004-06-10"
TM::Date toDate(const std::string& word)
{
    int year = 0, month = 0, day = 0, length = 0;
    // %n stores how many characters were read and does not add to the result of sscanf, so 3 still
    // means three numbers. Comparing the length with the word's size turns down "2004-06-10x".
    if (std::sscanf(word.c_str(), "%4d-%2d-%2d%n", &year, &month, &day, &length) != 3 ||
        length != int(word.size()) || year < TM::kFirstYear || month < 1 || month > 12 || day < 1 || day > 31)
        throw Error("\"" + word + "\" is no date like 2004-06-10");
    // Days and months count from 0 here: 2004-06-10 becomes {9, 5, 2004}.
    return {day - 1, month - 1, year};
}

// Goes day by day, so that nextDay deals with the ends of months and years. With 0 days the date
// stays as it is.
TM::Date laterBy(TM::Date date, int days)
{
    while (days-- > 0)
        date.nextDay();
    return date;
}

// For "qualify" the two lists are read with pick, one value for each source group or one for all.
// For "pass_on" the groups are gone round in turn, and only the first slot counts, as the one to
// start from.
struct Target
{
    std::vector<int> groups, slots;
};

struct RankTarget
{
    // Counts from 0, while the text counts from 1.
    int rank;
    Target target;
};

// What the lines below one "group" say, for one group or for several alike.
struct GroupSource
{
    // The place of a number in this list is the index that addGroup and its helpers get.
    std::vector<int> numbers;
    TM::StageType type = TM::StageType::league;
    TM::Round round = TM::Round::qualifying;
    TM::TieKind tie = TM::TieKind::drawStands;
    int stage = 0, teams = 0, legs = 1;
    bool shuffled = false, seeded = false;
    std::optional<Target> passOn;
    std::vector<RankTarget> qualifiers;
    // Stays 0 when the line says "users".
    int taken = 0;
    std::vector<int> takenFrom;
    // One day for each round, unless daysApart is above 0. Then only the first counts, and the
    // others follow from it.
    std::vector<TM::Date> days;
    // stagger is the number of days by which each further group of the list plays later than the
    // one before.
    int daysApart = 0, stagger = 0;
};

// A single value holds for all groups; otherwise group index takes the value at its own place. An
// empty list throws as well, since its size is not 1 and no index is below it.
int pick(const std::vector<int>& list, std::size_t index, std::string_view what)
{
    if (list.size() != 1 && index >= list.size())
        throw Error("too few " + std::string(what) + " for these groups");
    return list.size() == 1 ? list[0] : list[index];
}

class Competition
{
public:
    void readLine(const Words& words);
    std::vector<std::byte> compile();

private:
    void readGroupLine(const Words& words);
    void readDays(std::span<const std::string> words);
    void readTake(std::span<const std::string> words);
    void addGroup(const GroupSource& source, std::size_t index);
    void addQualifiers(const GroupSource& source, std::size_t index);
    void addFixtures(const GroupSource& source, std::size_t index);
    void add(std::initializer_list<int> bytes);

    int m_kind = 0;
    std::vector<TM::TieBreak> m_ranking;
    std::vector<GroupSource> m_groups;
    // Grows while compile runs and is moved out at its end, so compile is to be called once.
    std::vector<std::byte> m_bytes;
};

// Needs at least one word. A "kind" without exactly one number, or a "group" with fewer than two
// words behind it, matches no branch of its own and ends in one of the errors further down.
void Competition::readLine(const Words& words)
{
    const auto rest = std::span(words).subspan(1);
    if (words[0] == "kind" && rest.size() == 1)
        m_kind = toNumber(rest[0]);
    else if (words[0] == "ranking")
    {
        // A later "ranking" line replaces the earlier one. The order of the words is the order of
        // the rules in the script, and it goes into every group of the competition.
        m_ranking.clear();
        for (const std::string& word : rest)
            m_ranking.push_back(find<TM::TieBreak>(word,
                                                   {{"goals", TM::TieBreak::goals},
                                                    {"away_goals", TM::TieBreak::awayGoals},
                                                    {"goal_difference", TM::TieBreak::goalDifference},
                                                    {"points_between", TM::TieBreak::headToHeadPoints},
                                                    {"goals_between", TM::TieBreak::headToHeadGoals},
                                                    {"away_goals_between", TM::TieBreak::headToHeadAwayGoals},
                                                    {"lots", TM::TieBreak::lots}},
                                                   "rule"));
    }
    else if (words[0] == "group" && rest.size() >= 2)
    {
        GroupSource& group = m_groups.emplace_back();
        // All words but the last are numbers: "group 60..63 tie" describes four ties at once.
        group.numbers = toNumbers(rest.first(rest.size() - 1));
        group.type = find<TM::StageType>(rest.back(),
                                         {{"league", TM::StageType::league},
                                          {"group_stage", TM::StageType::groupStage},
                                          {"tie", TM::StageType::knockoutTie},
                                          {"cup_round", TM::StageType::knockoutRound},
                                          {"draw", TM::StageType::draw},
                                          {"friendlies", TM::StageType::openMatches}},
                                         "kind of group");
    }
    else if (!m_groups.empty())
        readGroupLine(words);
    else
        throw Error("\"" + words[0] + "\" belongs below a group");
}

void Competition::readGroupLine(const Words& words)
{
    constexpr int mostStages = 16;
    GroupSource& group = m_groups.back();
    const auto rest = std::span(words).subspan(1);
    // Either is the end of rest if its word is missing, which targetIn and the branches below test
    // for.
    const auto slot = std::ranges::find(rest, "slot"), to = std::ranges::find(rest, "to");
    // Reads the groups from begin up to "slot" and the slots behind it. "qualify 1 to 60 61 slot
    // 2" gives the groups 60 and 61 and the slot 2. Without "slot" the slot is 0.
    const auto targetIn = [&](auto begin)
    {
        const std::span groups(begin, slot);
        const std::span slots =
            slot == rest.end() ? std::span<const std::string>() : std::span(slot + 1, rest.end());
        return Target{toNumbers(groups), slots.empty() ? std::vector{0} : toNumbers(slots)};
    };
    if (words[0] == "round" && rest.size() == 1)
        group.round = find<TM::Round>(rest[0],
                                      {{"qualifying", TM::Round::qualifying},
                                       {"play_offs", TM::Round::playOffs},
                                       {"round_of_32", TM::Round::playOffs},
                                       {"final_groups", TM::Round::finalGroups},
                                       {"round_of_16", TM::Round::finalGroups},
                                       {"quarter_finals", TM::Round::quarterFinals},
                                       {"semi_finals", TM::Round::semiFinals},
                                       {"final", TM::Round::final}},
                                      "round");
    else if (words[0] == "stage" && rest.size() == 1)
        group.stage = toNumber(rest[0], mostStages - 1);
    else if (words[0] == "teams" && rest.size() == 1)
        group.teams = toNumber(rest[0], int(TM::SeasonGroup::kMostTeams));
    else if (words[0] == "legs" && rest.size() == 1)
        group.legs = toNumber(rest[0], 4);
    else if (words[0] == "shuffled" && rest.empty())
        group.shuffled = true;
    else if (words[0] == "take" || words[0] == "seed")
    {
        // Both words fill the same fields, so a group has one source of teams, and the last such
        // line decides.
        group.seeded = words[0] == "seed";
        readTake(rest);
    }
    else if (words[0] == "pass_on" && to == rest.begin())
        group.passOn = targetIn(to + 1);
    else if (words[0] == "qualify" && to != rest.end() && to - rest.begin() == 1)
        group.qualifiers.push_back({toNumber(rest[0]) - 1, targetIn(to + 1)});
    else if (words[0] == "days")
        readDays(rest);
    else
        throw Error("\"" + words[0] + "\" is not understood here");
}

// "5 from 0..9", "users"
void Competition::readTake(std::span<const std::string> words)
{
    constexpr int userTeams = 11;
    GroupSource& group = m_groups.back();
    if (words.size() == 1 && words[0] == "users")
        group.takenFrom = {userTeams};
    else if (words.size() >= 3 && words[1] == "from")
    {
        // "5 from 0..9" takes 5 teams for each group, from selection 0 for the first group, 1 for
        // the second and so on.
        group.taken = toNumber(words[0]);
        group.takenFrom = toNumbers(words.subspan(2));
    }
    else
        throw Error("is no \"NUMBER from SELECTION\" and no \"users\"");
}

// "2002-09-07 2002-10-12", "from 2002-09-07 every 7"; behind both "next_group 1"
void Competition::readDays(std::span<const std::string> words)
{
    GroupSource& group = m_groups.back();
    // This ending is cut off first, so that what remains can be matched against the two forms.
    // "from 2002-09-07 every 7 next_group 1" sets stagger to 1 and leaves four words.
    if (words.size() >= 2 && words[words.size() - 2] == "next_group")
    {
        group.stagger = toNumber(words.back());
        words = words.first(words.size() - 2);
    }
    if (words.size() == 4 && words[0] == "from" && words[2] == "every")
    {
        group.days = {toDate(words[1])};
        group.daysApart = toNumber(words[3]);
        return;
    }
    // Listed days are appended, so they may be spread over several lines, while the "from" form
    // replaces what was there.
    for (const std::string& word : words)
        group.days.push_back(toDate(word));
}

void Competition::add(std::initializer_list<int> bytes)
{
    for (const int byte : bytes)
    {
        // No value may reach kEndOfFixtures, or a reader could take it for the end of the
        // fixtures. That marker itself is therefore appended without this function.
        if (byte < 0 || byte >= Code::kEndOfFixtures)
            throw Error("the value " + std::to_string(byte) + " does not fit a script");
        m_bytes.push_back(std::byte(byte));
    }
}

std::vector<std::byte> Competition::compile()
{
    // Counts the groups, not the "group" lines: one line with 60..63 adds 4.
    int count = 0;
    for (const GroupSource& group : m_groups)
        count += int(group.numbers.size());
    add({Code::kCompetitionKind, m_kind, Code::kGroupCount, count});
    for (const GroupSource& group : m_groups)
        for (std::size_t i = 0; i < group.numbers.size(); i++)
            addGroup(group, i);
    m_bytes.push_back(std::byte(Code::kEndOfScript));
    if (m_bytes.size() + 1 > Code::kMostScriptBytes)
        throw Error("a competition takes " + std::to_string(m_bytes.size()) + " bytes, and " +
                    std::to_string(Code::kMostScriptBytes - 1) + " is the limit");
    // Leaves m_bytes without its contents, which nothing reads afterwards.
    return std::move(m_bytes);
}

// Only cup groups have a tie kind of their own. A league of two legs still gets drawStands, and a
// cup group is oneMatch for any number of legs but 2.
TM::TieKind tieKindOf(const GroupSource& source)
{
    const bool cup = source.type == TM::StageType::knockoutTie || source.type == TM::StageType::knockoutRound;
    return !cup ? TM::TieKind::drawStands : source.legs == 2 ? TM::TieKind::twoLegs : TM::TieKind::oneMatch;
}

void Competition::addGroup(const GroupSource& source, std::size_t index)
{
    // Each setting is a code followed by its value. The group's number comes first and kEndOfGroup
    // closes the settings, with the fixtures behind it.
    add({Code::kGroupNumber, source.numbers[index], Code::kStageType, int(source.type), Code::kStage,
         source.stage, Code::kTeamCount, source.teams, Code::kRound, int(source.round), Code::kTieKind,
         int(tieKindOf(source)), Code::kLegs, source.legs});
    if (!m_ranking.empty())
    {
        add({Code::kTieBreaks, int(m_ranking.size())});
        for (const TM::TieBreak rule : m_ranking)
            add({int(rule)});
    }
    if (source.shuffled)
        add({Code::kDrawsOrder, 1});
    // A group without "take" or "seed" gets no team source at all.
    if (!source.takenFrom.empty())
    {
        constexpr int firstOnes = 1;
        add({Code::kTeamSource, 1, Code::kTeamRules, 1, pick(source.takenFrom, index, "selections"),
             firstOnes, source.taken});
        if (source.seeded)
            add({Code::kTakesSeeds, 1, Code::kSeedsForAll, 0});
    }
    addQualifiers(source, index);
    add({Code::kEndOfGroup});
    // A draw has no matches, so not even the marker for the end of the fixtures is written.
    if (source.type != TM::StageType::draw)
        addFixtures(source, index);
}

void Competition::addQualifiers(const GroupSource& source, std::size_t index)
{
    std::vector<TM::Qualifier> qualifiers;
    for (const RankTarget& one : source.qualifiers)
        qualifiers.push_back(
            {one.rank, pick(one.target.groups, index, "groups"), pick(one.target.slots, index, "slots")});
    if (source.passOn)
    {
        // The teams go round the target groups.
        const int count = source.type == TM::StageType::draw ? source.teams : source.teams / 2;
        const int targets = int(source.passOn->groups.size());
        // With 4 teams to pass on, the groups 3 and 4 and the slot 0, teams 0 and 1 go to slot 0
        // of groups 3 and 4, and teams 2 and 3 to slot 1 of the same groups.
        for (int i = 0; i < count; i++)
            qualifiers.push_back(
                {i, source.passOn->groups[i % targets], source.passOn->slots[0] + i / targets});
    }
    if (qualifiers.empty())
        return;
    // Checked for both kinds of target together, since "qualify" and "pass_on" fill one list.
    if (qualifiers.size() > Code::kMostQualifiers)
        throw Error("a group passes on more than " + std::to_string(Code::kMostQualifiers) + " teams");
    add({Code::kQualifiers, int(qualifiers.size())});
    for (const TM::Qualifier& one : qualifiers)
        add({one.rank, one.targetGroup, one.targetSlot});
}

// The round in each pairing decides its day in addFixtures. For ties it is the leg, counted from
// 0.
std::vector<Pairing> pairingsOf(const GroupSource& source)
{
    if (source.type == TM::StageType::openMatches)
    {
        // Each user against an empty place, which the menus fill.
        constexpr int emptyPlaces = 40;
        std::vector<Pairing> friendlies;
        for (int team = 0; team < int(TM::TmControlImpl::kMostUserTeams); team++)
            friendlies.push_back({team, emptyPlaces + team, 0});
        return friendlies;
    }
    if (source.type == TM::StageType::league || source.type == TM::StageType::groupStage)
        return roundRobin(source.teams, source.legs);
    std::vector<Pairing> ties;
    // Neighbours meet, and the second leg swaps the sides: 4 teams and 2 legs give 0-1 and 2-3,
    // then 1-0 and 3-2. With an odd number the last team has no pairing.
    for (int leg = 0; leg < source.legs; leg++)
        for (int team = 0; team + 1 < source.teams; team += 2)
            ties.push_back(leg ? Pairing{team + 1, team, leg} : Pairing{team, team + 1, leg});
    return ties;
}

void Competition::addFixtures(const GroupSource& source, std::size_t index)
{
    constexpr int kickoffSlots = 64;
    const bool ties = tieKindOf(source) == TM::TieKind::twoLegs;
    // Groups of one line start at different kick-off slots: the third one uses 2, 3, 4 and so on,
    // going back to 0 after 63.
    int kickoff = int(index);
    for (const Pairing& pairing : pairingsOf(source))
    {
        const bool regular = source.daysApart > 0;
        const auto round = std::size_t(pairing.round);
        // With regular days one date is enough for all rounds; otherwise each round needs a date
        // of its own.
        if (source.days.empty() || (!regular && round >= source.days.size()))
            throw Error("group " + std::to_string(source.numbers[index]) + " has no day for round " +
                        std::to_string(pairing.round + 1));
        const TM::Date first =
            regular ? laterBy(source.days[0], pairing.round * source.daysApart) : source.days[round];
        // From 2002-09-07 every 7 days, round 2 falls on 2002-09-21. With a stagger of 1 the
        // second group plays it on 2002-09-22.
        const TM::SeasonDate date = laterBy(first, int(index) * source.stagger).seasonDate();
        // The fourth value is the leg, 1 or 2, for ties of two legs and 0 for all other matches.
        // The day is written from 1, the month as seasonDate gives it.
        add({pairing.home, pairing.away, 0, ties ? pairing.round + 1 : 0, kickoff++ % kickoffSlots,
             date.day + 1, date.month, date.year});
    }
    m_bytes.push_back(std::byte(Code::kEndOfFixtures));
}

} // namespace

std::vector<std::byte> compileCompetitions(const Place& place, const std::string& source)
{
    std::vector<Competition> competitions;
    forEachLine(place, source,
                [&](const Words& words)
                {
                    // Further words on this line are ignored, so it may carry a name for the
                    // reader of the text.
                    if (words[0] == "competition")
                        competitions.emplace_back();
                    else if (competitions.empty())
                        throw Error("begins without a \"competition\"");
                    else
                        competitions.back().readLine(words);
                });
    // Space for the number of competitions and for an offset of two bytes each is made first, so
    // that the file's size is the offset at which the next script will start.
    std::vector<std::byte> file(Code::kFirstOffset + 2 * competitions.size());
    file[0] = std::byte(competitions.size());
    for (std::size_t i = 0; i < competitions.size(); i++)
        try
        {
            const std::vector<std::byte> script = competitions[i].compile();
            // The high byte goes first: an offset of 300 is stored as 1 and 44.
            file[Code::kFirstOffset + 2 * i] = std::byte(file.size() >> 8);
            file[Code::kFirstOffset + 2 * i + 1] = std::byte(file.size());
            file.insert(file.end(), script.begin(), script.end());
        }
        catch (const Error& error)
        {
            // Adds the source and the number of the competition, counted from 0, to errors that
            // come up while its script is made.
            throw Error(source + ": competition " + std::to_string(i) + ": " + error.what());
        }
    // Reads the finished bytes back as a script file, so that a result which cannot be read fails
    // here and is not returned.
    if (!TM::ScriptFile::read(file, source))
        throw Error(source + ": the game cannot read what was made of it");
    return file;
}

} // namespace Forge
