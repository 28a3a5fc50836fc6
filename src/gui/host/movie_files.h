// Loads movies for the player and keeps what they are drawn from. A movie is one archive below FE_DIR, with
// the members NAME.kiv and NAME.const (its images), NAME.mesh (its shapes), NAME.fsh (its bitmaps), and
// NAME.asf and NAME_lut (its sounds, movie_sounds.h).
#pragma once

#include "kiv/host/requests.h"
#include "kiv/image/mesh_file.h"
#include "qvgl/state/tar.h"

struct KivAuxModel
{
    KivMeshHead head;
    std::vector<KivMeshVertex> vertices;
    std::vector<std::uint32_t> indices;
    std::unique_ptr<QVGL::TAR> texture; // stretched over the bounds; null for none
};

// A record of the movie's sound table.
struct KivAuxSoundEntry
{
    std::int32_t bank; // not used: the slot knows it
    std::int32_t character, sound;
};

struct KivAuxMovieSlot
{
    std::span<std::byte> archive, movieImage, constantImage;
    std::vector<KivAuxModel> models;
    std::vector<KivAuxSoundEntry> sounds;
    int soundBank = -1; // below 0: there is none
};

// Takes over an archive that the background loader has delivered. Returns null, with a message, if it is
// damaged.
KivAuxMovieSlot* KivAuxLoadMovieFiles(std::span<std::byte> archive, std::string_view movie);
KivAuxMovieSlot* KivAuxLoadMovieNow(std::string_view movie); // the same, straight from its file
void KivAuxUnloadMovie(void* slot);

KivHandle KivAuxResolveShape(void* slot, int character); // 0 if the movie has no model for it
const KivAuxModel* KivAuxFindModel(KivHandle shape);     // null for 0

namespace VornKivAsynchLoad
{

// The player's `loadFile` callback. It always answers the request: from Poll or the frame loop, or at once if
// the file is missing, the setting NO_KIV_ASYNCH is on, or the same input must lead to the same menus every
// time (while it is recorded, played, or shared with linked machines).
void LoadFile(std::string_view movie, KivLoadRequest* request);
void Poll();
void WaitAll();

} // namespace VornKivAsynchLoad
