// lab objects [FILE ...]: links object files, each with those before it, and lists what they hold. A file in
// an archive is "archive|file".

#include "file/files.h"
#include "lab/lab.h"
#include "qvgl/object/loader.h"
#include "system/memory.h"

static int objects(const Lab::Arguments& arguments)
{
    std::vector<std::string> names = arguments.words();
    // The order counts: the second file can use what the first one defines.
    if (names.empty())
        names = {"data/cmn/be/qvglanim.big|!skel.o", "data/cmn/be/qvglanim.big|!qvgl"};

    // The loaders are all kept until the end, because later files are linked with earlier ones.
    std::vector<std::unique_ptr<DynamicLoader>> files;
    std::vector<void*> images;
    bool whole = true;
    for (const std::string& name : names)
    {
        const LoadedFile image = APP_loadfile("Lab", name);
        images.push_back(image.data);
        files.push_back(std::make_unique<DynamicLoader>(
            std::span(static_cast<std::byte*>(image.data), image.size), name));
        std::printf("%s: %zu bytes\n", name.c_str(), image.size);
        // The texts are printed with explicit lengths, as a string view need not end in a zero. A
        // symbol marked MISSING has no address, but does not change the exit code.
        for (const DynamicLoader::Symbol& symbol : files.back()->symbols())
            if (!symbol.name.empty())
                std::printf("  %-16.*s %-40.*s %s\n", int(symbol.type.size()), symbol.type.data(),
                            int(symbol.name.size()), symbol.name.data(),
                            symbol.own       ? ""
                            : symbol.address ? "from elsewhere"
                                             : "MISSING");
        // Only a file without any symbols makes the command fail.
        whole = whole && !files.back()->symbols().empty();
    }
    // The loaders were given spans over the images, so they have to go before that memory is
    // freed.
    files.clear();
    std::ranges::for_each(images, MEM_free);
    return whole ? 0 : 1;
}

static const Lab::Subject
    kObjects("objects", "links object files and lists what they hold",
             {{"FILE ...", "each is linked with those before it; one in an archive is \"archive|file\""}},
             objects);
