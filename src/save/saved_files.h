// The documents that are open in the game and kept in saved files (store.h): the profiles, the squads, the
// running season. Whoever changes one marks it, and SaveChanges writes all marked ones in the background.
//
//     auto& files = GUI::GuioStatus::Get();
//     files.AddEntry(SaveType::tournament, {}, name, TIME_stamp()); // a new one, without a file yet
//     …
//     files.UpdateEntry(id, name, false); // it has changed
//     GUI::GUIO::Get().SaveChanges();
//
// Main thread only.
#pragma once

#include "save/store.h"

namespace GUI
{

struct SaveFileEntry
{
    SaveType type = SaveType::profile;
    std::string fileName; // empty until it is saved for the first time
    WideString displayName;
    std::uint64_t id = 0;
    bool current = false; // the file holds what the game holds
    int changes = 0;      // counted, so that a change during a save is not taken for saved
};

class GuioStatus
{
public:
    static constexpr std::size_t kMostEntries = 150;

    static GuioStatus& Get();

    const std::vector<SaveFileEntry>& Entries() const { return m_entries; }
    // Adds a document whose file is not up to date. False, with a message, if the list is full.
    bool AddEntry(SaveType type, std::string_view fileName, std::u16string_view displayName,
                  std::uint64_t id);
    bool AddEntryUtf8(SaveType type, std::string_view fileName, std::string_view displayName,
                      std::uint64_t id);
    // Changes the document's name. `current` is false if it has changed since it was saved.
    void UpdateEntry(std::uint64_t id, std::u16string_view displayName, bool current);
    void MarkChanged(SaveType type); // all documents of this type
    void RemoveEntry(std::uint64_t id);
    void RemoveType(SaveType type);

    // These return null if there is none. The pointers are valid until the list changes.
    const SaveFileEntry* FindById(std::uint64_t id) const;
    const SaveFileEntry* FindFirst(SaveType type) const;
    const SaveFileEntry* FindLastSeason() const; // career or tournament

private:
    friend class GUIO;
    SaveFileEntry* Find(std::uint64_t id);

    std::vector<SaveFileEntry> m_entries;
};

// What went wrong last, for the screens to tell.
enum class SaveProblem
{
    none,
    notWritten, // the files on the disk are as they were
    refused,    // a damaged file, or one that does not fit this game; it stays on the disk
    notDeleted,
    tooMany // profiles or open documents
};

class GUIO
{
public:
    static GUIO& Get();

    bool backFromMatch = false; // a match has ended and left something to save
    SaveProblem problem = SaveProblem::none;

    static std::string GetUserFolder(); // with a slash at the end

    // Writes what has changed. What cannot be written stays marked, and is tried again by the next call.
    void SaveChanges();
    bool IsSaving() const { return m_writing > 0; }

    // Loads a file and makes it an open document. False, with a message, if it is refused.
    bool LoadFile(std::string_view fileName);
    // Deletes a file, and closes the document that it belongs to.
    bool DeleteFile(std::string_view fileName);

    void ClearSeasonFlags();   // marks the seasons as changed
    void UpdateProfileEntry(); // marks the current profile as changed

private:
    int m_writing = 0;
};

} // namespace GUI
