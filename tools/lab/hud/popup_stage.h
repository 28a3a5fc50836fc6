// Runs the popups over a match of the lab, as the game does.
#pragma once

#include "forge/shape/picture.h"
#include "lab/view/shown_match.h"

namespace Lab
{

// The movie player, and the popups that the match raises. Needs the renderer and an entered match.
class PopupStage
{
public:
    PopupStage();
    ~PopupStage();
    PopupStage(const PopupStage&) = delete;

    void step(int steps = 1);
};

// Raises each popup over the running match, and returns a sheet of that width with the part of the picture
// that it covers.
Forge::Picture drawPopups(ShownMatch& shown, int sheetWidth);

} // namespace Lab
