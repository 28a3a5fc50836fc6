// Binds scene textures to the models of a set. A model names each of its textures by a code; it shows the
// page with that code from the set's texture sets, unless SGR_setModelTexture has given it another.
#pragma once

#include "render/scene/model_set.h"

namespace SGRTEX
{

// Leads to the first texture record of a code in a set's models, without searching for it each time.
struct TarRef
{
    SGR::ModelSet* set;
    TextureCode code;
    QVGL::TAR* record = nullptr; // null if the models have none
    std::uint32_t reloads = 0;   // the set's, when the record was found
};

} // namespace SGRTEX

// Does nothing if the set has this texture set already.
void SGR_addTextureSet(SGR::ModelSet& set, SGRTEX::TextureSet& textures);
// These return null if there is no such texture set.
SGRTEX::TextureSet* SGSM_getTextureSet(const SGR::ModelSet& set, int index);
SGRTEX::TextureSet* SGSM_findTextureSetWith(const SGR::ModelSet& set, TextureCode code);

// Shows the texture wherever the set's models name the code, also in models that are loaded later. Null shows
// the graphics library's default texture. A text texture is also sent to the device again. Returns whether a
// loaded model names the code.
bool SGR_setModelTexture(SGR::ModelSet& set, TextureCode code, SGRTEX::Texture* texture);

// Warns if the models have no record of this code, or several.
SGRTEX::TarRef SGRTEX_createTarRef(SGR::ModelSet& set, TextureCode code);
void SGRTEX_bindTarRef(SGRTEX::TarRef& reference, SGRTEX::Texture& texture);

// For model sets: gives a model that was just loaded all the set's textures.
void SGR_bindTextures(const SGR::ModelSet& set, Model& model);
// For texture sets: `texture` has been added to one, or has taken the place of `old` in it. If `oldGoes`, the
// old texture is about to be freed and no model may show it any longer.
void SGR_onTextureReplaced(const SGRTEX::TextureSet& textures, const SGRTEX::Texture* old,
                           SGRTEX::Texture& texture, bool oldGoes);
