// The camera of a cut-scene, which goes from one written view to the next.

#include "pres/cut_scene/scene_state.h"
#include "render/match/frame_capture.h"

namespace Animation
{

namespace
{

// A point with a person is an offset, so it is turned and added to his smoothed place. If nobody
// plays him, it is taken as a point of the scene.
Vector3 scenePoint(const std::array<float, 3>& point, int person)
{
    const Vector3 written{point[0], point[1], point[2]};
    return NIS_isCast(person) ? g_scene->followed[person] + g_scene->placement.turn(written)
                              : g_scene->placement.place(written);
}

CameraView viewOfKey(const SceneCameraKey& key)
{
    CameraView view{.position = scenePoint(key.eye, key.eyeOf),
                    .target = scenePoint(key.target, key.targetOf)};
    const float distance = VEC3_distance(view.position, view.target);
    // With a width, the angle follows from the distance, so that the picture keeps its width at
    // the target.
    view.fieldOfView = key.width > 0 ? CAMERA_fieldOfViewFor(key.width, distance) : key.fieldOfView;
    return view;
}

} // namespace

void NIS_updateView()
{
    constexpr float kSmoothing = 0.2f, kSceneNear = 16;
    // Each call closes a fifth of the gap: 10 units become 8, then 6.4.
    for (std::size_t i = 0; i < g_scene->followed.size(); i++)
        if (NIS_isCast(int(i)))
            g_scene->followed[i] += (NIS_bodyOf(i).getPosition() - g_scene->followed[i]) * kSmoothing;

    const std::vector<SceneCameraKey>& keys = g_scene->shot->camera;
    std::size_t next = 0;
    while (next < keys.size() && keys[next].frame <= g_scene->frame)
        next++;
    // The last key reached, or the first if none is yet. A shot needs at least one key.
    const SceneCameraKey& from = keys[next > 0 ? next - 1 : 0];
    CameraView view = viewOfKey(from);
    if (next > 0 && next < keys.size() && !keys[next].cut)
    {
        // Never divides by zero, as the next key lies after the current frame. Between keys 20 and
        // 60, frame 30 gives 0.25.
        const float share = float(g_scene->frame - from.frame) / float(keys[next].frame - from.frame);
        view = CAMERA_blendViews(view, viewOfKey(keys[next]), CAMERA_smoothStep(share));
    }
    if (from.cut && from.frame == g_scene->frame)
        RM_requestCacheDuplicate();
    view.near = kSceneNear;
    view.far = kDefaultFar;
    CAMERA_computeAngles(view);
    g_scene->view = view;
}

} // namespace Animation
