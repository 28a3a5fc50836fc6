// The solid things around the pitch that stop the ball: advertising boards and the like. Their shapes come
// from a file of the stadium, made by forge from a text of boxes, and stay for the match.
#pragma once

#include "system/vector.h"

#include <cstddef>
#include <optional>
#include <span>

// Asks for the stadium's file; ADBOARD_FILE_NUM names another one. Until it has come there is nothing to hit.
void FIELD_loadCollisionFile(int stadium);
// False, with one message, for a damaged file: then there are no boards.
bool FIELD_initCollisionGeometry(std::span<const std::byte> file);
void FIELD_freeCollisionGeometry();

struct PerimeterContact
{
    float fraction; // of the way
    Vector3 normal;
};
std::optional<PerimeterContact> BALL_findPerimeterContact(Vector3 from, Vector3 to, float radius);
