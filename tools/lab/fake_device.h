// The whole game without a graphics driver, for tools that run it for its course and not for its picture.
#pragma once

namespace Lab
{

// To be called before GAME_init. What the fake device is given by mistake is reported in the log.
void useFakeDevice();

} // namespace Lab
