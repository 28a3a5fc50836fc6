// The files that a player's things are kept in: profiles, squads, seasons and replays, in the folder "user"
// of the save folder. All have one header with a type, a title, an identity and two checksums.
//
// A kind of file joins from its own source file (profile_file.cpp is an example). Its content is written
// field by field (fields.h), and it says how the game's present state becomes content and how content is
// taken over:
//
//     static const SavedKind kTournaments({.type = SaveType::tournament,
//                                         .fileStem = "tournament",
//                                         .pack = [](const GUI::SaveFileEntry& entry) { … return content; },
//                                         .load = [](const GUI::SaveFileEntry& entry, auto content) { … },
//                                         .print = [](auto content) { … return text; },
//                                         .makeSample = [] { … }});
//
// Whoever has changed something reports it in the list of open documents (saved_files.h), which is saved in
// the background. The functions below are the level underneath, one file at a time.
#pragma once

#include "system/text.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

enum class SaveType : std::uint32_t
{
    profile = 0,
    rosters = 1,
    career = 2,
    tournament = 3,
    replay = 4,
    count
};

struct SaveImage
{
    SaveType type;
    WideString title; // what lists show; at most kLongestSaveTitle characters are kept
    std::uint64_t id; // TIME_stamp() of when it was first made
    std::vector<std::byte> content;
};
inline constexpr std::size_t kLongestSaveTitle = 29;

// The file's bytes, and back. A damaged file is refused whole, with one message that names the source.
std::vector<std::byte> SAVE_seal(const SaveImage& image);
std::optional<SaveImage> SAVE_open(std::span<const std::byte> file, std::string_view source);

struct SavedFile
{
    std::string name; // within the folder, such as "profile0"
    SaveType type = SaveType::profile;
    WideString title;
    std::uint64_t id = 0, size = 0;
    std::int64_t written = 0; // nanoseconds since 1970
    bool damaged = false;     // the header cannot be read; only the name, size and time are known
};

// Returns the saved files, the newest first. Reads only their headers.
std::vector<SavedFile> SAVE_list();
std::optional<SaveImage> SAVE_load(std::string_view fileName);
// Returns the first name with this stem that no file has, or will have once it is written: "profile0", …
std::string SAVE_findFreeName(std::string_view stem);
// Replaces the file only once the new one lies on the disk. False if it cannot be written; the old file is
// still there then. Waits for the disk: within a frame, use SAVE_writeInBackground.
bool SAVE_write(std::string_view fileName, const SaveImage& image);
bool SAVE_delete(std::string_view fileName);
// Removes what saves that never ended have left. Only the program that owns the save folder may call it.
void SAVE_removeLeftovers();

// Returns at once. `done` is called on the main thread, from SAVE_update, with what SAVE_write has returned.
void SAVE_writeInBackground(std::string_view fileName, SaveImage image, std::function<void(bool)> done);
// The same for other work on files.
void SAVE_runInBackground(std::function<bool()> work, std::function<void(bool)> done);
void SAVE_update();        // runs in every frame by itself
void SAVE_waitForWrites(); // until all have been written and reported

namespace GUI
{
struct SaveFileEntry;
}

struct SaveFormat
{
    SaveType type;
    std::string_view fileStem; // files are called "profile0", "profile1", …
    bool onlyOneOpen = false;  // opening another closes the one before: there is one squad table, one season
    // Returns the content of the document, or nothing if there is nothing to save.
    std::function<std::optional<std::vector<std::byte>>(const GUI::SaveFileEntry&)> pack;
    // Checks everything before it changes anything. False, with a message, if the content is refused.
    std::function<bool(const GUI::SaveFileEntry&, std::span<const std::byte>)> load;
    // Returns the content as text for `lab save`, or "" if it is damaged.
    std::function<std::string(std::span<const std::byte>)> print;
    // For `lab save --check`: opens a document of this kind, with something in it.
    std::function<void()> makeSample;
};

struct SavedKind
{
    explicit SavedKind(SaveFormat format);
};
const SaveFormat* SAVE_findFormat(SaveType type); // null for a kind that has not joined
