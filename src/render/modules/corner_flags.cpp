// The render module RMCORNER places the four corner flags and waves them.

#include "match/core/match.h"
#include "render/format/binding_table.h"
#include "render/format/texture_layer.h"
#include "render/scene/match_setup.h"
#include "system/settings.h"
#include "system/timer.h"

namespace
{

void RMCORNER_render(SGR::ModelSet&, void*)
{
    constexpr TextureCode kFrames[] = {SGRTEX_code("flga"), SGRTEX_code("flgb"), SGRTEX_code("flgc"),
                                       SGRTEX_code("flgd")};
    constexpr std::uint32_t kTicksPerFrame = 10;
    const TextureCode frame = kFrames[TIMER_getticks() / kTicksPerFrame % std::size(kFrames)];
    for (SceneCornerFlag& flag : gMatchSetup.cornerFlags)
        flag.nAnimationFrame = std::int32_t(frame);
}

// The flags are placed even when they are not shown, since the stadium's shade is mapped by them.
void RMCORNER_init(SGR::ModelSet& set, void* argument)
{
    constexpr Vector3 kCorners[] = {{1, 0, 1}, {-1, 0, 1}, {-1, 0, -1}, {1, 0, -1}};
    constexpr float kUpright = -0.25f; // turns about x: the model's pole runs along +z
    for (const Vector3* corner = kCorners; SceneCornerFlag & flag : gMatchSetup.cornerFlags)
    {
        const Vector3 place = {corner->x * match().pitch.halfWidth, 0, corner->z * match().pitch.halfLength};
        flag = {.position = {place.x, 0, place.z, 1}};
        MAT4_rotatex(flag.transform, kUpright);
        MAT4_translate(flag.transform, place);
        ++corner;
    }
    if (VAR_getint("RMCONFIG_DATA/CORNERFLAGS_DISABLED"))
        gMatchSetup.stadium.bCornerFlagsEnable = 0;
    RMCORNER_render(set, argument);
}

const SceneModule kCornerModule({{"RMCORNER_init", RMCORNER_init},
                                 {"RMCORNER_render", RMCORNER_render},
                                 {"RMCORNER_purge", SCENEBIND_doNothing}});

} // namespace
