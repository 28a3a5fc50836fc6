/*
 * Prints how much memory the scene's textures, model files and record tables take. SGR_reportPools
 * runs the texture and file reports first, because their counts give the size of two of the tables
 * and their bytes go into the final sum. The figures are gathered afresh from the live lists at
 * each call, and nothing is changed by it.
 */
#include "render/scene/pool_report.h"

#include "qvgl/shape/attachments.h"
#include "render/frame/overlays.h"
#include "render/scene/method_variables.h"

namespace
{

struct MemoryTally
{
    int count = 0;
    std::size_t bytes = 0;

    void add(std::size_t size)
    {
        ++count;
        bytes += size;
    }
};

double inMegabytes(std::size_t bytes)
{
    // A megabyte is 1048576 bytes here, so 1572864 bytes give 1.5.
    return double(bytes) / (1 << 20);
}

// Names the first texture set that holds the texture, though others may hold it too. Without one
// it returns an empty string and not null, since the result is printed as text.
const char* findTextureUser(const SGRTEX::Texture& texture)
{
    for (const SGRTEX::TextureSet& set : SGRTEX_getTextureSets())
        if (std::ranges::count(set.textures, &texture))
            return set.name.c_str();
    return "";
}

MemoryTally reportTextures(bool listsTextures)
{
    SGR_print("-- Textures --------\n");
    MemoryTally inFiles, pooled;
    for (const SGRTEX::Texture& texture : SGRTEX_getTextures())
    {
        // Without a shape there is no size to measure, so such a texture appears neither in the
        // list nor in the totals.
        if (!texture.shape)
            continue;
        const SHAPE& shape = *texture.shape;
        const std::size_t bytes = SHAPE_getChainSize(shape);
        (texture.pooledShape ? pooled : inFiles).add(bytes);
        // Without mips the second character ends the string early: a pooled texture reads "PM"
        // with mips and "P" without.
        const char kind[] = {texture.pooledShape ? 'P' : 'S', shape.mips ? 'M' : '\0', '\0'};
        // Only the listing depends on the flag; the tallies are made either way.
        if (listsTextures)
            SGR_print("  (%4s) : %2d refs, %2s, %dx%dx%d, %.3f MB, used by '%s'\n",
                      TextureCodeText(texture.code).c_str(), texture.references, kind, shape.width,
                      shape.height, SHAPE_getStorageBits(shape.code), inMegabytes(bytes),
                      findTextureUser(texture));
    }
    const MemoryTally total = {inFiles.count + pooled.count, inFiles.bytes + pooled.bytes};
    SGR_print("Static: %d, %.3f MB\n", inFiles.count, inMegabytes(inFiles.bytes));
    SGR_print("Texture Pool: %d, %.3f MB/%.3f MB\n", pooled.count, inMegabytes(pooled.bytes),
              inMegabytes(SGRTEX_getPoolSize()));
    SGR_print("Total: %d, %.3f MB\n", total.count, inMegabytes(total.bytes));
    return total;
}

MemoryTally reportModelFiles()
{
    SGR_print("-- Loaders --------\n");
    MemoryTally total;
    for (const std::shared_ptr<SGR::ModelFile>& linked : SGR_getModelFiles())
    {
        const SGSM::LoadedFile& file = linked->file;
        total.add(file.size);
        // The list being walked holds a reference of its own, which is taken off: a file used by
        // two scene models has a count of 3 and is shown with 2.
        SGR_print("  (0x%08x) : %2d refs, %.3f MB, used by '%s'\n", Ref(file.data.get()).offset(),
                  int(linked.use_count() - 1), inMegabytes(file.size), file.name.c_str());
    }
    SGR_print("Total: %d, %.3f MB\n", total.count, inMegabytes(total.bytes));
    return total;
}

// The tables grow as they are needed, so each is exactly as large as its use.
std::size_t reportTable(const char* name, std::size_t count, std::size_t recordSize)
{
    // Counts the records themselves, not the strings and vectors that they own elsewhere. Ten
    // records of 512 bytes are shown as 10/10, 5.0 KB.
    SGR_print("%s Pool: %zu/%zu, %.1f KB\n", name, count, count, double(count * recordSize) / 1024);
    return count * recordSize;
}

} // namespace

void SGR_reportPools(bool listsTextures)
{
    const MemoryTally textures = reportTextures(listsTextures);
    const MemoryTally files = reportModelFiles();
    // Counts scene models, so several that share one loaded model are counted separately.
    std::size_t models = 0;
    for (const SGR::ModelSet& set : SGR_getModelSets())
        models += set.models.size();

    SGR_print("-- SGR --------\n");
    std::size_t tables = reportTable("Object", SGR_getModelSets().size(), sizeof(SGR::ModelSet));
    tables += reportTable("Loader", std::size_t(files.count), sizeof(SGR::ModelFile));
    tables += reportTable("Model", models, sizeof(SGR::SceneModel));
    tables += reportTable("Texture", std::size_t(textures.count), sizeof(SGRTEX::Texture));
    tables += reportTable("Texture Object", SGRTEX_getTextureSets().size(), sizeof(SGRTEX::TextureSet));
    tables += reportTable("QVGL Var", SGR_countMethodVariables(), sizeof(MethodVariable));
    SGR_print("Total: %.3f MB\n", inMegabytes(tables));

    // Adds up bytes before converting, so the rounding of the printed parts does not build up in
    // the total. Textures enter with the bytes they use, not with the size of the pool.
    const double total = inMegabytes(textures.bytes + files.bytes + tables);
    SGR_print("-- Totals --------\n");
    SGR_print("Total memory used/allocated: %.3f MB/%.3f MB\n\n", total, total);
}
