// Profiles together with their files.
#pragma once

#include "save/profiles.h"

// Makes the profile current and opens a document for it. Under a name that is taken, it replaces the other
// profile. False if there are ten others; the problem is kept for the screens.
bool DOCUMENTS_addProfile(GUI::UserProfile profile);
// Makes the profile current, and marks it and the one before it as changed. Without `storeCurrent`, the
// options in force are given up: a profile that has just been loaded once more brings its own.
void DOCUMENTS_chooseProfile(int index, bool storeCurrent = true);
// Deletes the profile and its file. If it was the last, "P 1" takes its place.
bool DOCUMENTS_removeProfile(int index);
