// The renderer's view and projection. There are two modes: a perspective for 3D work, and screen space for 2D
// work, where x and y are pixels from the top left and depth runs from -1000 to 1000.
#pragma once

#include "system/matrix.h"

struct Perspective
{
    float fieldOfView = 22.5f; // degrees, horizontal
    float nearPlane = 20, farPlane = 17500;
};

// Selects the perspective mode. The field of view is that of a 4:3 screen: in widescreen it is fitted to the
// picture's own shape so that the vertical view stays the same, and SGR_getPerspective returns the fitted
// angle.
void SGR_setPerspective(Perspective perspective);
Perspective SGR_getPerspective();
void SGR_setScreenSpace(bool on);
bool SGR_isScreenSpace();
// Hands the present mode's matrices to the main view port.
void SGR_applyProjection();
// Returns everything here to its state at start-up.
void SGR_resetProjection();

// In widescreen, the full screen shows the world in its right proportions, whatever the screen's shape.
// Without it, what would fill a 4:3 picture is stretched over the whole screen. Takes effect with the next
// SGR_setPerspective.
void SGR_setWidescreen(bool on);
// Returns the width of the picture that the perspective is made for, divided by its height: 4:3 for the full
// screen without widescreen, and otherwise the view port's own.
float SGR_getAspect();

// The view matrices take effect with the next change of the projection.
void SGR_setViewMatrix(const Matrix44& view);
const Matrix44& SGR_getViewMatrix();
void SGR_set2DViewMatrix(const Matrix44& view);
const Matrix44& SGR_get2DViewMatrix();
// Returns the perspective matrix, whose depth runs from -w to w. Warns when called outside a frame.
const Matrix44& SGR_getProjectionMatrix();
// Returns the size in pixels of one unit at a distance of one unit.
float SGR_getProjectionScale();

// Transforms points of the world into pixels (x, y) and depth (z); w becomes 1.
Vector4 SGR_projectToScreen(Vector3 point);
void SGR_projectToScreen(std::span<const Vector3> points, std::span<Vector4> pixels);
// Tests a sphere of the world against the main view port.
bool SGR_isSphereVisible(Vector3 centre, float radius);
