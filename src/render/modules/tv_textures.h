// The render module RMTV keeps a texture set of the scene, in which the screen transitions find their
// pictures.
#pragma once

#include "render/scene/textures.h"

// Returns the texture whose code is the first four characters of the path's file name. Returns null, with a
// warning, if there is none, and without one while the scene has no such set.
SGRTEX::Texture* RMTV_getTexture(std::string_view path);
