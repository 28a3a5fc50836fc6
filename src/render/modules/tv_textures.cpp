#include "render/modules/tv_textures.h"

#include "render/format/binding_table.h"
#include "render/scene/model_textures.h"

namespace
{

const SGRTEX::TextureSet* s_tvTextures = nullptr;

void RMTV_Init_Textures(SGR::ModelSet& set, void*)
{
    s_tvTextures = SGSM_getTextureSet(set, 0);
}

void RMTV_Purge_Textures(SGR::ModelSet&, void*)
{
    s_tvTextures = nullptr;
}

const SceneModule kTvModule({{"RMTV_Init_Textures", RMTV_Init_Textures},
                             {"RMTV_Purge_Textures", RMTV_Purge_Textures}});

} // namespace

SGRTEX::Texture* RMTV_getTexture(std::string_view path)
{
    const std::string_view name = path.substr(path.find_last_of("/\\:") + 1);
    return s_tvTextures ? SGRTEX_getTexture(*s_tvTextures, SGRTEX_code(name)) : nullptr;
}
