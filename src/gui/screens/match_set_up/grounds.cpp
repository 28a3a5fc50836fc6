// The handlers with which a ground, its light and its weather are chosen. The choice lies in the settings
// STADIUM, LIGHTING and OPTIONS/WEATHER; -1 as STADIUM stands for the home side's ground.

#include "db/select.h"
#include "shell/requests/handlers.h"
#include "system/random.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/modes/friendly_mode.h"

namespace
{

constexpr int kHomeGround = -1, kPracticeGround = 54;
constexpr int kFirstChampionshipGround = 43, kChampionshipGrounds = 10;

// The order counts: each value is added to the first text id of a ground, so moving an entry would
// fetch a different text.
enum GroundText // beside each other in the database of texts
{
    kNameText,
    kCityText,
    kCapacityText,
    kYearText
};

// Returns the id of a text, not the text or the figure. Ids of neighbouring grounds lie ten apart:
// the capacity of ground 43 is 20000000 + 430 + 2 = 20000432.
int groundText(int stadium, GroundText text)
{
    constexpr unsigned kFirstText = 20000000, kTextsOfGround = 10;
    return int(kFirstText + unsigned(stadium) * kTextsOfGround + text);
}

bool isPracticeChosen()
{
    return TM::CompetitionControl::get().mode() == CompetitionMode::practice;
}

int homeGroundOf(int team)
{
    return DB::Select("teams", {"teamid", team}).GetFirstIntByName("homestadiumid1");
}

// Writes all three settings together, so no light or weather is left over from the ground chosen
// before.
void setConditions(int stadium, int light, int weather)
{
    VAR_setint("STADIUM", stadium);
    VAR_setint("LIGHTING", light);
    VAR_setint("OPTIONS/WEATHER", weather);
}

// Sets weather and ground but leaves LIGHTING as it was. Ground 0 counts as no choice and becomes
// 50.
void chooseChampionshipGround(const FeArgs& arguments)
{
    constexpr int kUsualGround = 50;
    const int stadium = FEARGS_getInt(arguments, "stadium");
    VAR_setint("OPTIONS/WEATHER", FEARGS_getInt(arguments, "weather"));
    VAR_setint("STADIUM", stadium ? stadium : kUsualGround);
}

// The three values are text ids worked out from the number alone. The stadiums table isn't asked,
// so a number without a row gets an answer too.
FeReply answerGround(const FeArgs& arguments)
{
    const int stadium = FEARGS_getInt(arguments, "stadiumID");
    FeReply reply;
    FEREPLY_addInt(reply, "city", groundText(stadium, kCityText));
    FEREPLY_addInt(reply, "capacity", groundText(stadium, kCapacityText));
    FEREPLY_addInt(reply, "year", groundText(stadium, kYearText));
    return reply;
}

// Lists pairs of model and condition under a common index, one for each row of the ground. Grounds
// below 53 get one more pair at the end.
FeReply answerConditions(const FeArgs& arguments)
{
    constexpr int kFirstOtherGround = 53, kAnyCondition = 5;
    const int stadium = FEARGS_getInt(arguments, "stadiumID");
    const DB::RowSet1 rows = DB::Select("stadiumconditions", {"stadiumid", stadium});
    FeReply reply;
    int count = 0;
    for (; count < int(rows.Count()); ++count)
    {
        FEREPLY_addIndexedInt(reply, "modelID", count, rows.GetIntByName(std::size_t(count), "modelid"));
        FEREPLY_addIndexedInt(reply, "conditionID", count,
                              rows.GetIntByName(std::size_t(count), "condition"));
    }
    if (stadium < kFirstOtherGround)
    {
        // After the loop count is the first unused index. For ground 43 with two rows the extra
        // pair gets index 2, and numConditions becomes 3.
        FEREPLY_addIndexedInt(reply, "conditionID", count, kAnyCondition);
        FEREPLY_addIndexedString(reply, "modelID", count++, "000");
    }
    FEREPLY_addInt(reply, "numConditions", count);
    return reply;
}

// One row that doesn't fit rules the whole ground out, while a ground without rows is listed. With
// neither flag a training row excludes it; with both, each row must be generic and for training.
bool isListed(int stadium, bool genericOnly, bool practiceOnly)
{
    const DB::RowSet1 rows = DB::Select("stadiumconditions", {"stadiumid", stadium});
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        const bool training = rows.GetIntByName(row, "training") != 0;
        if ((genericOnly && !rows.GetIntByName(row, "generic")) || (practiceOnly && !training) ||
            (!genericOnly && !practiceOnly && training))
            return false;
    }
    return true;
}

FeReply answerChampionshipGrounds(const FeArgs& arguments)
{
    // In the ordinary mode the preferred ground is drawn from the ten that start at 43: a draw of
    // 27 gives 43 + 27 % 10 = 50. In the other friendly modes it is the home ground of the given
    // team.
    const int preferred = TM::friendlyMode() != MatchMode::ordinary
                              ? homeGroundOf(FEARGS_getInt(arguments, "teamID"))
                              : kFirstChampionshipGround + RAND_next16() % kChampionshipGrounds;
    const bool genericOnly = FEARGS_getInt(arguments, "genericOnly");
    const bool practiceOnly = FEARGS_getInt(arguments, "practiceOnly");
    const DB::RowSet1 rows = DB::Select("stadiums", {});
    FeReply reply;
    int listed = 0;
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        const int stadium = rows.GetIntByName(row, "stadiumid");
        if (!isListed(stadium, genericOnly, practiceOnly))
            continue;
        FEREPLY_addIndexedInt(reply, "stadiumID", listed, stadium);
        // listed moves on here, after the id has used it, so that id and name share an index and
        // grounds left out make no gap.
        FEREPLY_addIndexedInt(reply, "stadiumName", listed++, groundText(stadium, kNameText));
        if (stadium == preferred)
            FEREPLY_addInt(reply, "startingIndex", stadium);
    }
    FEREPLY_addInt(reply, "numStadiums", listed);
    return reply;
}

// Answers with the ground, light and rain to start from. Practice gets fixed values and leaves the
// settings untouched.
FeReply answerChosenGround(const FeArgs& arguments)
{
    FeReply reply;
    const auto answer = [&](int stadium, int light, int rain)
    {
        FEREPLY_addInt(reply, "defaultStadium", stadium);
        FEREPLY_addInt(reply, "defaultLighting", light);
        FEREPLY_addInt(reply, "defaultRain", rain);
    };
    if (isPracticeChosen())
    {
        answer(kPracticeGround, 0, 0);
        return reply;
    }
    // The home side's ground replaces -1 in the setting itself, not just in the answer. Later
    // calls return that ground even for another team, until STADIUM is set again.
    if (VAR_getint("STADIUM") == kHomeGround)
        VAR_setint("STADIUM", homeGroundOf(FEARGS_getInt(arguments, "team")));
    answer(VAR_getint("STADIUM"), VAR_getint("LIGHTING"), VAR_getint("OPTIONS/WEATHER"));
    return reply;
}

// Lists the grounds, and forgets the one that was chosen: a screen that wants to keep it asks for it first.
FeReply answerGrounds(const FeArgs&)
{
    setConditions(kHomeGround, 0, 0);
    // The flag serves as the number to look for: type 1 for practice, type 0 otherwise.
    const DB::RowSet1 rows = DB::Select("stadiums", {"stadiumtype", isPracticeChosen()});
    FeReply reply("weather_num=3&weather1=$9546&weather2=$8517&weather3=$3030");
    // This list counts from 1, unlike the other lists of grounds here, so row 0 goes out as number
    // 1.
    for (int number = 1; number <= int(rows.Count()); ++number)
    {
        const auto row = std::size_t(number - 1);
        FEREPLY_addIndexedInt(reply, "stadium_built", number, rows.GetIntByName(row, "yearbuilt"));
        FEREPLY_addIndexedInt(reply, "stadium_capacity", number, rows.GetIntByName(row, "capacity"));
        FEREPLY_addIndexedString(reply, "stadium_name", number, rows.GetStringByName(row, "_stadiumname"));
        FEREPLY_addIndexedInt(reply, "stadium_id", number, rows.GetIntByName(row, "stadiumid"));
        FEREPLY_addIndexedString(reply, "stadium_team", number, "-");
    }
    FEREPLY_addInt(reply, "stadium_num", int(rows.Count()));
    return reply;
}

const CommandHandler kChampionshipGround("quor_stadium", chooseChampionshipGround);
const DataHandler kGround("quor_stadium_info", answerGround);
const DataHandler kConditions("quor_stadium_conditions", answerConditions);
const DataHandler kChampionshipGroundList("quor_stadiums", answerChampionshipGrounds);
// Stores the three numbers as they come. A STADIUM of -1 is resolved later, when
// answerChosenGround is asked.
const CommandHandler kSetGround("game_set_stadium",
                                [](const FeArgs& arguments)
                                {
                                    setConditions(FEARGS_getInt(arguments, "STADIUM"),
                                                  FEARGS_getInt(arguments, "DAYID"),
                                                  FEARGS_getInt(arguments, "WEATHERID"));
                                });
const DataHandler kChosenGround("data_stadium_default", answerChosenGround);
const DataHandler kGrounds("data_stadiums", answerGrounds);

} // namespace
