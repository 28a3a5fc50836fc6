/*
 * Links the object files that hold models and lets scene models share them. SGR_acquireModelFile
 * first looks for a live file with the same data pointer, and only then builds a ModelFile, whose
 * constructor collects models, skeleton and animation bank from the loader's symbols. The list
 * here holds weak pointers, so it keeps no file alive by itself. The render methods are linked
 * apart from this and owned here.
 */
#include "render/scene/model_files.h"

#include "file/files.h"
#include "render/frame/overlays.h"
#include "render/frame/renderer.h"
#include "system/memory.h"

namespace
{

struct RenderMethodFile
{
    // Comes before the loader because members are destroyed in reverse order: the loader, which
    // was given these bytes, goes first.
    std::unique_ptr<void, decltype(&MEM_free)> image;
    DynamicLoader loader;
};

std::vector<std::weak_ptr<SGR::ModelFile>> s_modelFiles;
std::unique_ptr<RenderMethodFile> s_renderMethods;

const ShellStep kEndRenderMethods(RendererEnd::renderMethods, "render methods",
                                  [] { s_renderMethods.reset(); });

template<class Object>
std::vector<Object*> findOwnObjects(const DynamicLoader& loader, std::string_view type)
{
    std::vector<Object*> objects;
    for (const DynamicLoader::Symbol& symbol : loader.symbols())
        if (symbol.type == type && symbol.own && symbol.address)
            objects.push_back(static_cast<Object*>(symbol.address.get()));
    return objects;
}

template<class Object>
Object* findFirstObject(const DynamicLoader& loader, std::string_view type)
{
    const std::vector<Object*> objects = findOwnObjects<Object>(loader, type);
    return objects.empty() ? nullptr : objects.front();
}

} // namespace

SGR::ModelFile::ModelFile(const ModelSource& source) : file(source.file)
{
    if (!file.size)
        return;
    // The word in front is skipped. The minimum keeps the offset inside a companion that is empty
    // or shorter than a word: 100 bytes leave a block of 96, none leave an empty one.
    const std::span<std::byte> companion = source.companion.bytes();
    loader.emplace(file.bytes(), file.name,
                   DynamicLoader::Options{
                       .secondBlock = companion.subspan(std::min(companion.size(), sizeof(std::uint32_t)))});
    models = findOwnObjects<Model>(*loader, "Model");
    for (Model* model : models)
        model->matrix.SetIdentity();
    skeleton = findFirstObject<Skeleton>(*loader, "Skeleton");
    animationBank = findFirstObject<AnimationBank>(*loader, "AnimationBank");
    loader->Unload(); // so that no later file links to this one, which may go at any time
}

std::shared_ptr<SGR::ModelFile> SGR_acquireModelFile(const SGR::ModelSource& source)
{
    // Besides keeping the list short, this lets the loop below use what it locks without a null
    // test.
    std::erase_if(s_modelFiles, [](const auto& file) { return file.expired(); });
    // Files are told apart by address, not by name. A null address matches nothing, so each
    // missing file gets a ModelFile of its own.
    for (const std::weak_ptr<SGR::ModelFile>& known : s_modelFiles)
        if (auto file = known.lock(); source.file.data && file->file.data == source.file.data)
            return file;
    auto file = std::make_shared<SGR::ModelFile>(source);
    s_modelFiles.push_back(file);
    return file;
}

std::vector<std::shared_ptr<SGR::ModelFile>> SGR_getModelFiles()
{
    std::vector<std::shared_ptr<SGR::ModelFile>> files;
    for (const std::weak_ptr<SGR::ModelFile>& known : s_modelFiles)
        if (auto file = known.lock())
            files.push_back(std::move(file));
    return files;
}

bool SGR_loadRenderMethods()
{
    constexpr const char* kFile = "data\\qvglrm.o";
    if (s_renderMethods)
        return true;
    if (const LoadedFile file = APP_loadfile("SGSM", kFile, {.flags = kMemSecondAlignment}))
        s_renderMethods.reset(new RenderMethodFile{
            {file.data, MEM_free}, DynamicLoader({static_cast<std::byte*>(file.data), file.size}, kFile)});
    // A loader without symbols counts as damaged. It is dropped again, so that a later call makes
    // a new attempt.
    if (s_renderMethods && !s_renderMethods->loader.symbols().empty())
        return true;
    s_renderMethods.reset();
    SGR_print("SGR_loadRenderMethods - %s is missing or damaged\n", kFile);
    return false;
}
