// The placement library: named camera placements, loaded from camera.dat and replay.dat at start-up. An entry
// gives the view for the point that the camera frames. content/cameras/README.md explains how entries are
// written.
#pragma once

#include "pres/camera/library_file.h"
#include "render/match/camera_view.h"

#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

inline constexpr int kNoPresEntry = -1;
inline constexpr int kMostPresEntries = 200; // further ones are ignored

struct PresGrid
{
    bool absolute = false;
    std::vector<float> xs, zs;     // the breakpoints
    std::vector<CameraView> cells; // without angles; row by row in z
};

struct PresEntry
{
    std::string name;
    int kValue = kDefaultKValue;
    std::variant<PresFixed, PresFramed, PresGrid> placement;
};

// Empties the library and asks the background loader for both files.
void PRES_loadDataFiles();
// Tells whether the loader still owes one of them.
bool PRES_isLoading();
// Loads both files again and waits for them.
void PRES_reloadDataFiles();
void PRES_freeDataFiles();
// Adds a file's entries. A damaged file adds nothing: it returns false, with a message that names `source`.
bool PRES_parseDataFile(std::span<const std::byte> file, std::string_view source);

// Returns the entry's index, or kNoPresEntry. Of two entries with one name, the later one is found.
int PRES_findEntry(std::string_view name);
int PRES_entryCount();
const PresEntry* PRES_entry(int index); // null if there is no such entry
int PRES_entryKValue(int index);        // kDefaultKValue if there is no such entry
// Returns the entry's view for the framed point or, if there is no such entry, the previous call's result.
CameraView PRES_evaluateEntry(int index, Vector3 point);
