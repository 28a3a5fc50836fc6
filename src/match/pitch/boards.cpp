#include "match/pitch/boards.h"

#include "file/loader.h"
#include "system/byte_reader.h"
#include "system/print.h"
#include "system/settings.h"

#include <vector>

namespace
{

struct CollisionFace
{
    Vector3 corner, sideA, sideB; // the triangle: a corner and the ways to the others
    Vector3 normal;
};

struct CollisionObject
{
    Vector3 lowest, highest;
    std::vector<CollisionFace> faces;
};

std::vector<CollisionObject> g_objects;

// As the file holds them.
struct ObjectHeader
{
    Vector3 lowest, highest;
    std::uint16_t vertices, normals, triangles, pairs;
};
static_assert(sizeof(ObjectHeader) == 32);
struct Triangle
{
    std::uint16_t normal, corners[3];
};

bool readObject(ByteReader& reader, CollisionObject& object)
{
    const auto header = reader.take<ObjectHeader>();
    if (!reader.good())
        return false;
    object.lowest = header.lowest;
    object.highest = header.highest;
    const auto vertices = reader.take<Vector3>(header.vertices);
    const auto normals = reader.take<Vector3>(header.normals);
    const auto triangles = reader.take<Triangle>(header.triangles);
    reader.take<std::uint32_t>(header.pairs);
    for (const Triangle& t : triangles)
    {
        if (t.normal >= normals.size() || *std::max_element(t.corners, t.corners + 3) >= vertices.size())
            return false;
        const Vector3 corner = vertices[t.corners[0]];
        object.faces.push_back(
            {corner, vertices[t.corners[1]] - corner, vertices[t.corners[2]] - corner, normals[t.normal]});
    }
    return reader.good();
}

bool meets(const CollisionObject& object, Vector3 from, Vector3 to)
{
    const auto apart = [](float a, float b, float low, float high)
    { return std::max(a, b) < low || std::min(a, b) > high; };
    return !apart(from.x, to.x, object.lowest.x, object.highest.x) &&
           !apart(from.y, to.y, object.lowest.y, object.highest.y) &&
           !apart(from.z, to.z, object.lowest.z, object.highest.z);
}

// The share of the way at which it passes through the triangle, a little beyond its edges included.
std::optional<float> passing(const CollisionFace& face, Vector3 from, Vector3 way)
{
    if (VEC3_dot(way, face.normal) >= 0)
        return {}; // on its way off
    const Vector3 across = VEC3_cross(way, face.sideB);
    const float volume = VEC3_dot(face.sideA, across);
    if (std::fabs(volume) < 1e-6f)
        return {};
    const Vector3 toStart = from - face.corner;
    const float a = VEC3_dot(toStart, across) / volume;
    const Vector3 other = VEC3_cross(toStart, face.sideA);
    const float b = VEC3_dot(way, other) / volume;
    const float fraction = VEC3_dot(face.sideB, other) / volume;
    if (a < -0.01f || b < -0.01f || a + b > 1.01f || fraction < 0 || fraction > 1)
        return {};
    return fraction;
}

} // namespace

void FIELD_loadCollisionFile(int stadium)
{
    FIELD_freeCollisionGeometry();
    const int chosen = VAR_getint("ADBOARD_FILE_NUM");
    std::string name = "coll" + std::to_string(chosen ? chosen : stadium) + ".bin";
    auto& loader = System::AsynchLoader::get();
    if (!loader.fileExists(name))
        name = "coll0.bin"; // the boards of all that have none of their own
    if (!loader.fileExists(name))
    {
        PRINT_message("FIELD_loadCollisionFile - %s is missing: no boards will stop the ball\n",
                      name.c_str());
        return;
    }
    loader.requestFile(
        "AI", name, 10, 256,
        [](void* data, std::size_t size, System::AsynchLoader::Handle)
        {
            if (!data)
                return;
            FIELD_initCollisionGeometry({static_cast<const std::byte*>(data), size});
            System::AsynchLoader::get().release(data);
        },
        System::AsynchLoader::Share::yes);
}

bool FIELD_initCollisionGeometry(std::span<const std::byte> file)
{
    ByteReader reader(file);
    const auto header = reader.take<std::uint32_t>(3); // two free words, then the number of objects
    std::vector<CollisionObject> objects;
    bool good = reader.good();
    for (std::uint32_t i = 0; good && i < header[2]; i++)
        good = readObject(reader, objects.emplace_back());
    if (!good)
    {
        PRINT_message("FIELD_initCollisionGeometry - the stadium's collision file is damaged\n");
        return false;
    }
    g_objects = std::move(objects);
    return true;
}

void FIELD_freeCollisionGeometry()
{
    g_objects.clear();
}

std::optional<PerimeterContact> BALL_findPerimeterContact(Vector3 from, Vector3 to, float radius)
{
    from.y += radius;
    to.y += radius;
    for (const CollisionObject& object : g_objects)
        if (meets(object, from, to))
            for (const CollisionFace& face : object.faces)
                if (const auto fraction = passing(face, from, to - from))
                    return PerimeterContact{*fraction, face.normal};
    return {};
}
