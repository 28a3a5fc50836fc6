#include "render/frame/view_volume.h"

#include "render/frame/projection.h"

ViewPlanes KivAuxComputeViewPlanes()
{
    // A point is inside while each of its clip coordinates lies between -w and w.
    const Matrix44 clip = MAT4_transpose(MAT4_multiply(SGR_getViewMatrix(), SGR_getProjectionMatrix()));
    ViewPlanes planes;
    for (int i = 0; i < int(planes.size()); ++i)
    {
        const Float4 plane = MAT4_row(clip, 3) + MAT4_row(clip, i / 2) * (i % 2 ? -1.0f : 1.0f);
        planes[i] = {plane[0], plane[1], plane[2], plane[3]};
    }
    return planes;
}

bool KivAuxBoxVisible(const ViewPlanes& planes, Vector3 minimum, Vector3 maximum)
{
    const auto reach = [](float normal, float low, float high) { return normal * (normal > 0 ? high : low); };
    return std::ranges::all_of(planes,
                               [&](const Vector4& plane)
                               {
                                   // The corner that lies furthest inside decides.
                                   return reach(plane.x, minimum.x, maximum.x) +
                                              reach(plane.y, minimum.y, maximum.y) +
                                              reach(plane.z, minimum.z, maximum.z) + plane.w >=
                                          0;
                               });
}
