// The obstacles around the pitch that stop the ball, such as advertising boards. Their geometry is loaded
// from the stadium's collision file, which forge makes from a list of boxes.
#pragma once

#include "system/vector.h"

#include <cstddef>
#include <optional>
#include <span>

// Starts loading the stadium's collision file, or the one that ADBOARD_FILE_NUM selects. There are no
// obstacles until it has arrived.
void FIELD_loadCollisionFile(int stadium);
// Returns false, with a message, if the file is damaged; there are then no obstacles.
bool FIELD_initCollisionGeometry(std::span<const std::byte> file);
void FIELD_freeCollisionGeometry();

struct PerimeterContact
{
    float fraction; // of the way from `from` to `to`
    Vector3 normal;
};
std::optional<PerimeterContact> BALL_findPerimeterContact(Vector3 from, Vector3 to, float radius);
