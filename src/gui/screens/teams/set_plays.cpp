// The handlers behind the screen on which a profile chooses its plays for corners and free kicks.

#include "ai/player/set_piece/play_choice.h"
#include "save/profiles.h"
#include "save/saved_files.h"
#include "shell/requests/handlers.h"

namespace
{

constexpr int kPlaysToChooseFrom = 10, kSlots = int(std::tuple_size_v<SetPlayChoices::value_type>);

GUI::UserProfile* namedProfile(const FeArgs& arguments)
{
    const char* const name = FEARGS_getString(arguments, "profile");
    return name ? GUI::ProfileManager::Get().FindByName(name) : nullptr;
}

// Returns the id of the name that a play has in a situation, or -1 if the play has none.
int playName(int situation, int choice)
{
    SetPlayChoices choices{};
    choices[situation][0] = std::uint16_t(choice);
    return SETPIECE_playTextId(situation, 1, &choices);
}

FeReply answerSetPlays(const FeArgs& arguments)
{
    FeReply reply;
    const GUI::UserProfile* const profile = namedProfile(arguments);
    if (!profile)
        return reply;
    for (int zone = 0; zone < kSetPlaySituations; ++zone)
        for (int slot = 0; slot < kSlots; ++slot)
            FEREPLY_addIndexedInt(reply, "set_location" + std::to_string(zone) + "_play", slot,
                                  profile->setPlays[zone][slot]);
    FEREPLY_addInt(reply, "set_num_zones", kSetPlaySituations);
    FEREPLY_addInt(reply, "set_num_plays", kSlots);
    for (int zone = 0; zone < kSetPlaySituations; ++zone)
        for (int choice = 0; choice < kPlaysToChooseFrom; ++choice)
            if (const int text = playName(zone, choice); text >= 0)
                FEREPLY_addIndexedInt(reply, "set_name" + std::to_string(zone) + "_", choice, text);
    return reply;
}

void changeSetPlays(const FeArgs& arguments)
{
    GUI::UserProfile* const profile = namedProfile(arguments);
    if (!profile)
        return;
    for (const FeArgs::Pair& pair : arguments.pairs)
    {
        int zone = -1, slot = -1;
        const char* const value = arguments.buffer.c_str() + pair.value;
        if (std::sscanf(arguments.buffer.c_str() + pair.name, "set_location%d_play%d", &zone, &slot) == 2 &&
            zone >= 0 && zone < kSetPlaySituations && slot >= 0 && slot < kSlots)
            profile->setPlays[zone][slot] =
                std::uint16_t(std::clamp(std::atoi(value), 0, kPlaysToChooseFrom - 1));
    }
    GUI::GuioStatus::Get().UpdateEntry(profile->id, profile->name, false);
}

const DataHandler kSetPlays("data_set_piece", answerSetPlays);
const CommandHandler kChangeSetPlays("game_set_piece", changeSetPlays);

} // namespace
