// Object files that hold the scene's models. A file is linked once, however many scene models use it, and
// unlinked when the last of them is gone.
#pragma once

#include "qvgl/anim/channel.h"
#include "qvgl/anim/skeleton.h"
#include "qvgl/model/model.h"
#include "qvgl/object/loader.h"
#include "render/scene/loaded_file.h"

namespace SGR
{

struct ModelSource
{
    SGSM::LoadedFile file;
    // For a file that was split in two: one word, then the second part. It is only needed for linking.
    SGSM::LoadedFile companion;
};

struct ModelFile
{
    explicit ModelFile(const ModelSource& source);

    // Returns the file's models in turn, beginning again after the last; null if it has none.
    Model* takeNextModel() { return models.empty() ? nullptr : models[nextModel++ % models.size()]; }

    SGSM::LoadedFile file;
    std::optional<DynamicLoader> loader; // none if the file is missing
    std::vector<Model*> models;          // empty if it is missing or damaged
    std::size_t nextModel = 0;
    Skeleton* skeleton = nullptr;
    const AnimationBank* animationBank = nullptr;
    std::unique_ptr<QVGLAnim::Controller> animation; // the entry of the bank that is playing
};

} // namespace SGR

// Links the file, unless the same bytes in memory are linked already.
std::shared_ptr<SGR::ModelFile> SGR_acquireModelFile(const SGR::ModelSource& source);
std::vector<std::shared_ptr<SGR::ModelFile>> SGR_getModelFiles();

// Links the render methods that all models use, and keeps them until the renderer shuts down. Returns false,
// with a message, if their file is missing or damaged.
bool SGR_loadRenderMethods();
