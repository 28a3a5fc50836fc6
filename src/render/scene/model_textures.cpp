/*
 * Connects the textures of a model set to the models that name them by code. A set remembers its
 * texture sets and, separately, single bindings that take precedence over them. Changes reach the
 * loaded models at once, while SGR_bindTextures replays the whole record for a model that is
 * loaded later. A TarRef shortens the way to one texture record, and is looked up again when the
 * set's reload count has moved on.
 */
#include "render/scene/model_textures.h"

#include "render/frame/overlays.h"

namespace
{

bool bindByCode(Model& model, TextureCode code, const SGRTEX::Texture* texture)
{
    return model.SetNamedTexture(TextureCodeText(code).c_str(), texture ? texture->shape : nullptr);
}

void forEachLoadedModel(const SGR::ModelSet& set, auto visit)
{
    for (const auto& model : set.models)
        if (model->model)
            visit(*model->model);
}

// Keeps one entry for a code, so giving it a new texture again and again does not make the list
// grow.
void rememberBinding(SGR::ModelSet& set, TextureCode code, SGRTEX::Texture* texture)
{
    const auto known = std::ranges::find(set.textureBindings, code, &SGR::TextureBinding::code);
    if (known == set.textureBindings.end())
        set.textureBindings.push_back({code, texture});
    else
        known->texture = texture;
}

void rebindModels(const SGR::ModelSet& set)
{
    forEachLoadedModel(set, [&](Model& model) { SGR_bindTextures(set, model); });
}

} // namespace

void SGR_addTextureSet(SGR::ModelSet& set, SGRTEX::TextureSet& textures)
{
    if (std::ranges::count(set.textureSets, &textures))
        return;
    set.textureSets.push_back(&textures);
    rebindModels(set);
}

SGRTEX::TextureSet* SGSM_getTextureSet(const SGR::ModelSet& set, int index)
{
    // A negative index becomes a huge number in the cast, so it returns null like one that is too
    // large.
    return std::size_t(index) < set.textureSets.size() ? set.textureSets[index] : nullptr;
}

SGRTEX::TextureSet* SGSM_findTextureSetWith(const SGR::ModelSet& set, TextureCode code)
{
    for (SGRTEX::TextureSet* textures : set.textureSets)
        if (SGRTEX_findTexture(*textures, code))
            return textures;
    return nullptr;
}

bool SGR_setModelTexture(SGR::ModelSet& set, TextureCode code, SGRTEX::Texture* texture)
{
    if (texture && texture->code == kTextTextureCode)
        SGRTEX_touchTexture(*texture);
    rememberBinding(set, code, texture);
    bool isUsed = false;
    // The result is gathered without stopping at the first match, because the other models must be
    // bound as well.
    forEachLoadedModel(set, [&](Model& model) { isUsed |= bindByCode(model, code, texture); });
    return isUsed;
}

SGRTEX::TarRef SGRTEX_createTarRef(SGR::ModelSet& set, TextureCode code)
{
    SGRTEX::TarRef reference = {.set = &set, .code = code, .reloads = set.reloads};
    const TextureCodeText name(code);
    forEachLoadedModel(
        set,
        [&](const Model& model)
        {
            const NamedTextures records = model.FindNamedEntry(name.c_str());
            // Scene models can share one loaded model, and then the same record turns up twice.
            // Only a different record counts as a second one.
            for (std::size_t i = 0; i < records.size(); ++i)
                if (!reference.record)
                    reference.record = &records[i];
                else if (reference.record != &records[i])
                    SGR_print("warning: more then one TAR references target '%s', using first TAR only\n",
                              name.c_str());
        });
    if (!reference.record)
        SGR_print("warning: no TAR of target '%s' could be found in object '%s'\n", name.c_str(),
                  set.tag.c_str());
    return reference;
}

void SGRTEX_bindTarRef(SGRTEX::TarRef& reference, SGRTEX::Texture& texture)
{
    // After a reload the record may lie in a file that has been unlinked, so it is searched for
    // again before it is touched.
    if (reference.reloads != reference.set->reloads)
        reference = SGRTEX_createTarRef(*reference.set, reference.code);
    // Remembered even without a record, so that a model loaded later still receives the texture.
    rememberBinding(*reference.set, reference.code, &texture);
    if (reference.record)
        reference.record->SetShape(texture.shape);
}

void SGR_bindTextures(const SGR::ModelSet& set, Model& model)
{
    // Later bindings replace earlier ones. If two texture sets have the same code, the one added
    // last shows, and the set's own bindings come after both.
    for (const SGRTEX::TextureSet* textures : set.textureSets)
        for (const SGRTEX::Texture* texture : textures->textures)
            bindByCode(model, texture->code, texture);
    for (const auto& [code, texture] : set.textureBindings)
        bindByCode(model, code, texture);
}

void SGR_onTextureReplaced(const SGRTEX::TextureSet& textures, const SGRTEX::Texture* old,
                           SGRTEX::Texture& texture, bool oldGoes)
{
    for (SGR::ModelSet& set : SGR_getModelSets())
    {
        // A set without these textures can still hold the old one through a single binding. That
        // matters only if the old texture is about to go.
        const bool holdsTextures = std::ranges::count(set.textureSets, &textures) > 0;
        if (!holdsTextures && !oldGoes)
            continue;
        // A binding to null is a valid choice, the default texture. Without the test of `old`, a
        // newly added texture would take the place of such bindings.
        for (SGR::TextureBinding& binding : set.textureBindings)
            if (old && binding.texture == old)
                binding.texture = &texture;
        rebindModels(set);
    }
}
