// The direction and distance of a sound, relative to the match's camera.
#pragma once

#include "system/vector.h"

struct AudioPosition
{
    int angle = 0;        // 65536 is a full turn; 0 is straight ahead, 16384 to the right
    int distance = 65535; // horizontal distance in pitch units
};
AudioPosition AUDIO_positionfromcamera(Vector3 point);
