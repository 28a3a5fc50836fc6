#include "render/modules/goal_nets.h"

#include "match/core/events.h"
#include "match/core/match.h"
#include "render/format/binding_table.h"
#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/scene/draw_arrays.h"
#include "render/scene/model_textures.h"
#include "shell/clock.h"
#include "system/memory.h"
#include "system/settings.h"

#include <cstring>

namespace
{

using namespace Effects::RM_NET;

constexpr int kMovingFrames = 300; // after a hit
constexpr float kFrameLength = 1.0f / 60;

// Allocated in the memory region, since a draw array refers to its vertices by 32-bit references.
struct NetVertices
{
    static constexpr std::size_t kCount = 768;
    std::array<Vector4, kCount> positions, uvs;
    std::array<std::uint32_t, kCount> colours;
};

struct GoalNets
{
    std::unique_ptr<Springnet> net; // null if the physics is switched off
    NetImpact lastHit;              // in the live match
    NetImpact applied;              // the last one that has moved the cloth
    int frame = 0;                  // of the match clock, to which the cloth has moved
    int framesLeft = 0;             // until it hangs still
    Vector3N before, shown;         // the shapes one step ago, and in the picture

    NetVertices* vertices = nullptr;
    SGRDA::DrawArray* array = nullptr;
};
GoalNets s_nets;

void onNetHit(GameEvent, const EventPayload& payload)
{
    constexpr float kFastest = 50;
    const auto& event = EVENT_read<BallEvent>(payload);
    const auto bounded = [&](float speed) { return std::clamp(speed, -kFastest, kFastest); };
    const float end = event.position.z < 0 ? -1 : 1; // the goal at -z is the other one turned by half a turn
    const Vector3 p = event.position, v = event.velocity;
    s_nets.lastHit = {{end * p.x, p.y, match().pitch.halfLength - end * p.z},
                      {bounded(end * v.x), bounded(v.y), bounded(-end * v.z)},
                      std::int32_t(match().state.clock.frame)};
}

void captureNets(ReplayFrameState::NetState& state)
{
    if (s_nets.lastHit.frame > match().state.clock.frame) // the match was started again
        s_nets.lastHit = {};
    std::memcpy(state.data(), &s_nets.lastHit, sizeof s_nets.lastHit);
}

void stepNet()
{
    s_nets.before = s_nets.net->positions();
    s_nets.net->step(kFrameLength);
    --s_nets.framesLeft;
}

void stepNetTo(int frame)
{
    for (; s_nets.frame < frame && s_nets.framesLeft > 0; ++s_nets.frame)
        stepNet();
    s_nets.frame = frame;
}

// `hit` is the last one before that frame. From one picture to the next the cloth swings on; after a jump in
// time it starts again from the hit.
void moveNetTo(int frame, const NetImpact& hit)
{
    if (frame < s_nets.frame || frame - s_nets.frame > kMovingFrames || hit.frame < s_nets.applied.frame)
    {
        s_nets.net->reset();
        s_nets.framesLeft = 0;
        s_nets.applied = {};
        s_nets.frame = frame;
    }
    if (hit.frame > s_nets.applied.frame && hit.frame <= frame && frame - hit.frame < kMovingFrames)
    {
        stepNetTo(hit.frame);
        s_nets.before = s_nets.net->positions();
        s_nets.net->applyImpact(hit.position, hit.velocity);
        s_nets.applied = hit;
        s_nets.framesLeft = kMovingFrames;
    }
    stepNetTo(frame);
}

void fillVertices()
{
    SGRDA_beginBind(*s_nets.array);
    Vector4* position = s_nets.vertices->positions.data();
    for (const NetTriangle& triangle : NET_triangles())
        for (const NetCorner& corner : triangle)
        {
            const Vector3 node = s_nets.shown[corner.node];
            *position++ = {node.x, node.y, -node.z, 1};
        }
    SGRDA_endBind(*s_nets.array);
}

void RMNET_init(SGR::ModelSet& set, void*)
{
    s_nets = {};
    if (VAR_getint("RMCONFIG_DATA/DISABLE_NET_PHYSICS"))
        return;
    s_nets.net = std::make_unique<Springnet>();
    s_nets.before = s_nets.shown = s_nets.net->positions();
    EVENT_register(GameEvent::netHit, onNetHit);
    RM_setNetCaptureHook(captureNets);

    NetVertices* const vertices = s_nets.vertices = MEM_new<NetVertices>("SGSM::RM_NET", 0);
    if (!vertices)
        return SGR_print("RMNET_init - out of memory\n");
    Vector4* uv = vertices->uvs.data();
    for (const NetTriangle& triangle : NET_triangles())
        for (const NetCorner& corner : triangle)
            *uv++ = {corner.u, corner.v, 1, 1};
    const auto brightness = std::uint32_t(255 * kNetBrightness[gMatchSetup.net[0].nModel]);
    vertices->colours.fill(0xFF000000 | brightness * 0x010101);
    const SGRTEX::TextureSet* const textures = SGSM_getTextureSet(set, 0);
    s_nets.array =
        SGRDA_createTextured(textures ? SGRTEX_getTexture(*textures, SGRTEX_code("nett")) : nullptr,
                             vertices->uvs, vertices->positions, vertices->colours);
    constexpr int kLeastAlpha = 16; // pixels below it are holes
    if (s_nets.array)
        SGRDA_setAlphaRef(*s_nets.array, kLeastAlpha);
}

void RMNET_render(SGR::ModelSet&, void*)
{
    constexpr float kReach = 240; // of a net from the middle of its goal line
    if (!s_nets.array || gMatchSetup.net[0].bEnable)
        return;
    bool isFilled = false; // both goals show the same cloth
    for (const float end : {1.0f, -1.0f})
    {
        const Vector3 goal = {0, 0, end * match().pitch.halfLength};
        if (!SGR_isSphereVisible(goal, kReach))
            continue;
        if (!std::exchange(isFilled, true))
            fillVertices();
        SGRDA_setMatrix(*s_nets.array, {{{end, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, end, 0}, {0, 0, goal.z, 1}}});
        SGRDA_setPrimCount(*s_nets.array, NET_triangles().size());
    }
}

void RMNET_purge(SGR::ModelSet&, void*)
{
    MEM_delete(std::exchange(s_nets.vertices, nullptr));
    s_nets = {};
}

const SceneModule
    kNetModule({{"RMNET_init", RMNET_init}, {"RMNET_render", RMNET_render}, {"RMNET_purge", RMNET_purge}});

} // namespace

void RMNET_update(const StatePair& states)
{
    if (!s_nets.net)
        return;
    NetImpact hit;
    std::memcpy(&hit, states.newer.nets.data(), sizeof hit);
    moveNetTo(states.newer.frame, hit);
    // The cloth comes to rest even while the match is paused.
    if (CLOCK_isPaused() && !gPicture.replay && s_nets.framesLeft > 0)
        stepNet();

    const bool isMoving = s_nets.framesLeft > 0 || gPicture.replay;
    for (SceneNet& net : gMatchSetup.net)
        net.bEnable = !isMoving;
    for (std::size_t node = 0; isMoving && node < s_nets.shown.size(); ++node)
    {
        const Vector3 from = s_nets.before[node], to = s_nets.net->positions()[node];
        s_nets.shown[node] = from + (to - from) * states.fraction;
    }
}

const Vector3N* RMNET_getShape()
{
    return s_nets.net ? &s_nets.shown : nullptr;
}
