// Where a sound comes from, as the match's camera hears it.
#pragma once

#include "system/vector.h"

struct AudioPosition
{
    int angle = 0;        // 65536 is a turn; 0 ahead, 16384 to the right
    int distance = 65535; // on the ground, in pitch units
};
AudioPosition AUDIO_positionfromcamera(Vector3 point);
