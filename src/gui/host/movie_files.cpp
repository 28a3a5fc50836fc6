#include "gui/host/movie_files.h"

#include "file/archive.h"
#include "file/loader.h"
#include "file/paths.h"
#include "gui/host/movie_sounds.h"
#include "input/recording.h"
#include "match/core/hooks.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

constexpr int kModelIndexBits = 16; // a shape's handle is its slot's index, then its model's index + 1
constexpr std::string_view kMovieScope = "VornKivAsynchLoad";

std::vector<std::unique_ptr<KivAuxMovieSlot>> s_movieSlots; // null where a slot is free
int s_pendingMovies = 0;

auto findMovieSlot(const void* slot)
{
    return std::ranges::find(s_movieSlots, slot,
                             [](const auto& owned) -> const void* { return owned.get(); });
}

// Copies records from the front of the bytes. Returns false if there are too few.
template<class Record>
bool takeRecords(std::span<std::byte>& bytes, std::size_t count, std::vector<Record>& records)
{
    if (count > bytes.size() / sizeof(Record))
        return false;
    records.resize(count);
    std::ranges::copy(bytes.first(count * sizeof(Record)), reinterpret_cast<std::byte*>(records.data()));
    bytes = bytes.subspan(count * sizeof(Record));
    return true;
}

bool readModels(std::span<std::byte> bytes, ShapeFile* bitmaps, std::vector<KivAuxModel>& models)
{
    for (std::vector<KivMeshHead> head; !bytes.empty();)
    {
        KivAuxModel& model = models.emplace_back();
        if (!takeRecords(bytes, 1, head) || !takeRecords(bytes, head[0].vertexCount, model.vertices) ||
            !takeRecords(bytes, head[0].indexCount, model.indices) || model.indices.size() % 3 != 0 ||
            std::ranges::any_of(model.indices, [&](std::uint32_t i) { return i >= model.vertices.size(); }))
            return false;
        model.head = head[0];
        if (model.head.bitmap == 0)
            continue;
        SHAPE* const bitmap =
            bitmaps ? SHAPE_findEntry(*bitmaps, std::to_string(model.head.bitmap)) : nullptr;
        if (!bitmap)
            return false;
        model.texture = std::make_unique<QVGL::TAR>();
        model.texture->CreateForShape(*bitmap);
        model.texture->SetClampMode(GpuAddress::clamp);
    }
    return models.size() < 1 << kModelIndexBits;
}

// Returns the path of the movie's archive, or nothing, with a message, if there is no such file.
std::optional<std::string> findMovieFile(std::string_view movie)
{
    std::string path = VAR_format("FE_DIR") + std::string(movie) + ".big";
    if (System::AsynchLoader::get().fileExists(path))
        return path;
    PRINT_message("VornKivAsynchLoad - couldn't load '%s'!\n", path.c_str());
    return std::nullopt;
}

void attachMovie(KivLoadRequest* request, KivAuxMovieSlot* slot)
{
    slot ? KivLoadMovie(request, slot->movieImage, slot->constantImage, slot) : KivLoadMovie(request);
}

} // namespace

KivAuxMovieSlot* KivAuxLoadMovieFiles(std::span<std::byte> archive, std::string_view movie)
{
    if (!archive.data()) // the loader has said why
        return nullptr;
    auto place = findMovieSlot(nullptr);
    if (place == s_movieSlots.end())
        place = s_movieSlots.emplace(place);
    *place = std::make_unique<KivAuxMovieSlot>();
    KivAuxMovieSlot& slot = **place;
    slot.archive = archive;

    if (const auto directory = Archive::open(archive, movie))
    {
        const auto member = [&](const char* ending)
        {
            const auto index = directory->find(std::string(FILE_filename(movie)) + ending);
            return index ? archive.subspan(directory->member(*index).offset, directory->member(*index).size)
                         : std::span<std::byte>();
        };
        slot.movieImage = member(".kiv");
        slot.constantImage = member(".const");
        KivAuxLoadSound(slot, member(".asf"), member("_lut"), movie);
        ShapeFile* const bitmaps = member(".fsh").empty() ? nullptr : SHAPE_openFile(member(".fsh"), movie);
        if (readModels(member(".mesh"), bitmaps, slot.models))
            return &slot;
        PRINT_message("KivAuxLoadMovieFiles - the shapes of %.*s are damaged\n", int(movie.size()),
                      movie.data());
    }
    KivAuxUnloadMovie(&slot);
    return nullptr;
}

KivAuxMovieSlot* KivAuxLoadMovieNow(std::string_view movie)
{
    const auto path = findMovieFile(movie);
    std::size_t size = 0;
    void* const data = path ? System::AsynchLoader::get().loadNow(kMovieScope, *path, &size) : nullptr;
    return KivAuxLoadMovieFiles({static_cast<std::byte*>(data), data ? size : 0}, movie);
}

void KivAuxUnloadMovie(void* slot)
{
    if (!slot)
        return;
    const auto place = findMovieSlot(slot);
    void* const archive = (*place)->archive.data();
    KivAuxReleaseSounds(**place);
    place->reset(); // must come first, because its textures refer to the archive
    System::AsynchLoader::get().release(archive);
}

KivHandle KivAuxResolveShape(void* slot, int character)
{
    const auto place = findMovieSlot(slot);
    const std::vector<KivAuxModel>& models = (*place)->models;
    const auto model =
        std::ranges::find(models, character, [](const KivAuxModel& m) { return m.head.character; });
    return model == models.end()
               ? 0
               : KivHandle((place - s_movieSlots.begin()) << kModelIndexBits | (model - models.begin() + 1));
}

const KivAuxModel* KivAuxFindModel(KivHandle shape)
{
    return shape ? &s_movieSlots[shape >> kModelIndexBits]->models[shape % (1 << kModelIndexBits) - 1]
                 : nullptr;
}

void VornKivAsynchLoad::LoadFile(std::string_view movie, KivLoadRequest* request)
{
    if (VAR_getint("NO_KIV_ASYNCH") || RECORDING_isActive() || MATCH_hooks.link.isActive())
        return attachMovie(request, KivAuxLoadMovieNow(movie));
    const auto path = findMovieFile(movie);
    if (!path)
        return KivLoadMovie(request);
    constexpr int kPriority = 100; // a player is waiting for it
    ++s_pendingMovies;
    System::AsynchLoader::get().requestFile(
        kMovieScope, *path, kPriority, 0,
        [request](void* data, std::size_t size, System::AsynchLoader::Handle)
        {
            --s_pendingMovies;
            attachMovie(request, KivAuxLoadMovieFiles({static_cast<std::byte*>(data), data ? size : 0},
                                                      request->name));
        });
}

void VornKivAsynchLoad::Poll()
{
    // Time per frame, in microseconds; rather long, because the player is waiting for fifty flags.
    constexpr int kBudget = 4'000;
    if (s_pendingMovies > 0)
        System::AsynchLoader::get().update(kBudget);
}

void VornKivAsynchLoad::WaitAll()
{
    if (s_pendingMovies > 0)
        System::AsynchLoader::get().loadAll();
}
