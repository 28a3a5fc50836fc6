#include "pres/transition/transition.h"

#include "file/files.h"
#include "match/core/events.h"
#include "qvgl/shape/shape_file.h"
#include "qvgl/state/screen_grab.h"
#include "render/frame/immediate.h"
#include "render/frame/projection.h"
#include "render/frame/renderer.h"
#include "render/match/kits.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/timer.h"
#include "system/ugroup.h"

namespace
{

using System::UGroup;

constexpr int kTransitionVariants = 2, kPlainCue = 6;

struct TransitionFile
{
    Transition kind;
    int variant;
    const char* name;
    int cue = kPlainCue; // for the listeners of GameEvent::transitionStarted
};
constexpr TransitionFile kTransitionFiles[] = {{Transition::fadeFromBlack, 0, "Fade_From_Black"},
                                               {Transition::fadeToBlack, 0, "Fade_To_Black"},
                                               {Transition::fadeToReplay, 0, "Fade_To_Black"},
                                               {kCrossFade, 0, "CrossFade"},
                                               {Transition::wipe, 0, "Simple_Wipe"},
                                               {Transition(6), 0, "Fade_To_Black"},
                                               {kTeamWipe, 0, "team_home_wipe", 2},
                                               {kTeamWipe, 1, "team_away_wipe", 3},
                                               {Transition(8), 0, "vorn_logo"},
                                               {Transition(9), 0, "vorn_logo"},
                                               {Transition(10), 0, "vorn_logo"},
                                               {Transition::competitionLogo, 0, "vorn_logo", 0},
                                               {Transition(12), 0, "Fade_To_Black"},
                                               {Transition::teamLogo, 0, "team_home_wipe", 2},
                                               {Transition::teamLogo, 1, "team_away_wipe", 3},
                                               {Transition::fadeFromHighlights, 0, "Fade_From_Black"},
                                               {kHomeWipe, 0, "team_home_wipe", 2},
                                               {kAwayWipe, 0, "team_away_wipe", 3},
                                               {kFadeFromWhite, 0, "Fade_From_White"},
                                               {kFadeToWhite, 0, "Fade_To_White"},
                                               {Transition::spiral, 0, "spiral", 0},
                                               {Transition::squares, 0, "squares"}};

// Those that show a team's logo. Without the logos of both teams a plain wipe takes their place.
constexpr bool showsTeam(Transition kind)
{
    return kind == kTeamWipe || kind == Transition::teamLogo || kind == kHomeWipe || kind == kAwayWipe;
}

struct TransitionCell
{
    const UGroup* tree = nullptr;
    int cue = kPlainCue;
};

// The records of a tree, found by two letters and a number.
template<class Value>
std::span<const Value> valuesOf(const UGroup& group, std::string_view letters, int number = 0)
{
    const auto* const data = group.FindData(UGROUP_id(letters) | std::uint32_t(number));
    return data ? data->values<Value>() : std::span<const Value>();
}

struct TransitionHead
{
    std::int32_t objects, frames, animatedVertices;
};
struct TransitionMesh
{
    std::int32_t textured, texture, coloured, screenGrab, faces;
};

struct RunningTransition
{
    const UGroup* tree = nullptr;
    TransitionHead head{};
    int cue = kPlainCue;
    int startTicks = 0;
    SHAPE* logo = nullptr; // of the team that the transition shows
};

struct TeamLogo
{
    ShapeFile* file = nullptr;
    SHAPE* shape() const { return file ? SHAPE_getEntry(*file, 0) : nullptr; }
};

std::map<std::string, LoadedFile> s_transitionFiles;
std::array<std::array<TransitionCell, kTransitionVariants>, kTransitionKinds> s_transitions;
RunningTransition s_transition;
std::array<TeamLogo, 2> s_teamLogos;

const UGroup* loadTree(const std::string& name)
{
    LoadedFile& file = s_transitionFiles[name];
    if (!file)
    {
        const std::string path = "data/Effects/" + name + ".tvb";
        file = APP_loadfile("Effects", path, {.alignment = 16});
        if (!file)
            PRINT_message("TRANSITION_loadTextures - %s is missing\n", path.c_str());
    }
    if (!file)
        return nullptr;
    const UGroup* const tree = UGroup::Relocate({static_cast<std::byte*>(file.data), file.size}, name);
    return tree && !valuesOf<TransitionHead>(*tree, "GLOB").empty() ? tree : nullptr;
}

// All indices are checked here, so a damaged file draws less instead of reading elsewhere. `logoWidth` scales
// a team's logo, which must keep its shape when the model is stretched.
void drawMesh(const UGroup& mesh, int frame, SHAPE* logo, float logoWidth)
{
    const auto user = valuesOf<TransitionMesh>(mesh, "USER");
    const auto corners = valuesOf<std::int32_t>(mesh, "VTFA"),
               uvCorners = valuesOf<std::int32_t>(mesh, "UVFA"),
               colourCorners = valuesOf<std::int32_t>(mesh, "CO");
    const auto points = valuesOf<Vector3>(mesh, "VT");
    const auto uvs = valuesOf<TexCoord>(mesh, "UVUV");
    const auto colours = valuesOf<std::uint32_t>(mesh, "COLR");
    const auto alphas = valuesOf<float>(mesh, "ALPH");
    if (user.empty())
        return;
    const auto at = [](const auto& values, const auto& indices, std::size_t corner, auto otherwise)
    {
        const std::size_t index = corner < indices.size() ? std::size_t(indices[corner]) : values.size();
        return index < values.size() ? values[index] : otherwise;
    };
    const float alpha = std::size_t(frame) < alphas.size() ? std::clamp(alphas[frame], 0.0f, 1.0f) : 1;
    if (alpha <= 0)
        return;
    const bool hasLogo = !user[0].screenGrab && user[0].texture >= 0;
    if (hasLogo && !logo)
        return;
    if (user[0].screenGrab)
        SGR_useScreenGrabTexture();
    else
        SGR_setTexture(hasLogo ? logo : nullptr);
    SGR_beginPrim(PrimitiveKind::triangles);
    for (std::size_t corner = 0; corner < corners.size(); corner++)
    {
        SGR_setTexCoord(user[0].textured ? at(uvs, uvCorners, corner, TexCoord()) : TexCoord());
        const std::uint32_t colour = user[0].coloured && !user[0].screenGrab
                                         ? at(colours, colourCorners, corner, 0xFFFFFFFF)
                                         : 0xFFFFFFFF;
        SGR_setColour((colour & 0xFFFFFF) | std::uint32_t(255 * alpha) << 24);
        const Vector3 point = at(points, corners, corner, Vector3());
        SGR_addVertex({hasLogo ? point.x * logoWidth : point.x, point.y, point.z});
    }
    SGR_endPrim();
}

void drawFrame(const RunningTransition& transition, int frame)
{
    const UGroup& tree = *transition.tree;
    const auto camera = valuesOf<float>(tree, "CAMR");
    if (camera.size() < 19)
        return;
    Matrix44 view;
    std::memcpy(view.m, camera.data(), sizeof view.m);
    const Matrix44 keptView = SGR_getViewMatrix();
    const Perspective kept = SGR_getPerspective();
    SGR_clearDepth();
    SGR_setScreenSpace(false);
    const float shownAspect = SGR_getAspect();
    SGR_setWidescreen(false); // the models are made for a 4:3 picture, and stretched to the screen's shape
    const float logoWidth = SGR_getAspect() / shownAspect;
    SGR_setImmediateMatrix(Matrix44());
    SGR_setDepthWrite(true);
    SGR_setDepthTest(true);
    SGR_setAlphaTest(true);
    SGR_setBlendMode(BlendMode::alpha);
    SGR_setCullEnable(false);
    for (int object = 0; object < transition.head.objects; object++)
    {
        const UGroup* const model = tree.FindGroup(UGROUP_id("MO") | std::uint32_t(object));
        const auto matrix = model ? valuesOf<float>(*model, "MD", frame) : std::span<const float>();
        if (matrix.size() < 16)
            continue;
        Matrix44 world;
        std::memcpy(world.m, matrix.data(), sizeof world.m);
        SGR_setViewMatrix(MAT4_multiply(world, view));
        SGR_setPerspective({camera[18], camera[16], camera[17]});
        for (const UGroup& mesh : model->groups())
            drawMesh(mesh, frame, transition.logo, logoWidth);
    }
    SGR_setViewMatrix(keptView);
    // Widescreen is still off here, since this field of view has been fitted to the picture already.
    SGR_setPerspective(kept);
    SGR_setWidescreen(VAR_getint("OPTIONS/WIDESCREEN"));
    SGR_applyProjection();
}

} // namespace

static void loadTeamLogos()
{
    for (std::size_t side = 0; side < s_teamLogos.size(); side++)
        if (const int team = RM_getOutfieldKit(int(side)).transitionId)
            if (const std::string path = "data/Effects/logo_" + std::to_string(team) + ".fsh";
                FILE_exists(path))
                s_teamLogos[side].file = SHAPE_loadFile(path);
}

void TRANSITION_loadTextures()
{
    TRANSITION_purgeTextures();
    loadTeamLogos();
    const bool logos = s_teamLogos[0].file && s_teamLogos[1].file;
    for (const TransitionFile& file : kTransitionFiles)
        s_transitions[std::size_t(file.kind)][std::size_t(file.variant)] = {
            loadTree(showsTeam(file.kind) && !logos ? "Simple_Wipe" : file.name), file.cue};
}

SHAPE* TRANSITION_getTeamLogo(int side)
{
    return s_teamLogos[side].shape();
}

void TRANSITION_purgeTextures()
{
    TRANSITION_stop();
    s_transitions = {};
    for (auto& [name, file] : s_transitionFiles)
        MEM_free(file.data);
    s_transitionFiles.clear();
    for (TeamLogo& logo : s_teamLogos)
    {
        if (const SHAPE* const shape = logo.shape())
            SGR_releaseTAR(shape);
        MEM_free(std::exchange(logo.file, nullptr));
    }
}

static RunningTransition makeTransition(Transition kind, int variant)
{
    const bool second = variant != 0;
    const TransitionCell& own = s_transitions[std::size_t(kind)][second];
    const TransitionCell& cell = own.tree ? own : s_transitions[std::size_t(kind)][0];
    if (!cell.tree)
        return {};
    const bool away = kind == kAwayWipe || (kind != kHomeWipe && second);
    return {.tree = cell.tree,
            .head = valuesOf<TransitionHead>(*cell.tree, "GLOB")[0],
            .cue = cell.cue,
            .logo = s_teamLogos[away].shape()};
}

void TRANSITION_start(Transition kind, int variant)
{
    if (VAR_getint("DISABLE_TRANSITIONS") || std::size_t(kind) >= s_transitions.size())
        return;
    TRANSITION_stop();
    const RunningTransition started = makeTransition(kind, variant);
    if (!started.tree)
        return;
    constexpr int kGrabWidth = 1024, kGrabHeight = 512;
    SGR_requestScreenGrabAt(kGrabWidth, kGrabHeight);
    EVENT_post(GameEvent::transitionStarted, CueEvent{.code = started.cue});
    s_transition = started;
    s_transition.startTicks = int(TIMER_getticks());
}

void TRANSITION_update()
{
    if (!s_transition.tree)
        return;
    const int frame = (int(TIMER_getticks()) - s_transition.startTicks) * 60 / TIMER_getfrequency();
    if (frame >= s_transition.head.frames)
        return TRANSITION_stop();
    drawFrame(s_transition, frame);
}

void TRANSITION_draw(Transition kind, int variant, int frame)
{
    if (const RunningTransition shown = makeTransition(kind, variant); shown.tree)
        drawFrame(shown, frame);
}

void TRANSITION_stop()
{
    s_transition = {};
}
