// Scrolls the advertising boards of the stadium's model through the three pages of their texture.
#pragma once

#include "qvgl/model/model.h"

// Finds the boards by their texture offsets. The model must stay loaded until RM_freeAdBoards.
void RM_initAdBoards(const Model& stadium);
// Once for each picture, with its time on the match clock in frames.
void RM_updateAdBoards(float frame);
// Has the boards that are at rest scroll at once.
void RM_nextAdBoardPage();
void RM_freeAdBoards();
