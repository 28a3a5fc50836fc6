// Puts the models of a person's body together. The names of their groups are those that the scene switches.
#pragma once

#include "forge/model/model_writer.h"
#include "forge/people/anatomy.h"
#include "forge/people/pages.h"

namespace People
{

using Parts = std::vector<Forge::ModelPart>;

// Adds the mesh to the part with this page and group, so that they are drawn together.
void addPiece(Parts& parts, Mesh mesh, const Page& page, const std::string& group = "");

Parts bodyParts(const Anatomy& anatomy, Level level);
// Returns an outfield player with short sleeves, as one mesh without a head.
Mesh plainBody(const Anatomy& anatomy, Level level);

} // namespace People
