// Shows films on the whole screen (snd/video/video_stream.h). The calls return when the film has ended.
#pragma once

#include "snd/video/video_stream.h"

// Whether films are enlarged to the screen, keeping their shape; otherwise they keep their size in pixels.
void SGR_setVideoScaling(bool on);

std::unique_ptr<AV::VideoStream> SGSM_loadVideo(const std::string& fileName, AV::Sound sound);
// Asks the callback after every frame, and stops when it returns true.
void SGSM_playVideo(AV::VideoStream& film, const std::function<bool()>& isOver = {});

enum class Skippable
{
    no,
    yes // by any button
};
// Plays a film by its name, such as "data/locale/int_engn.mad". Does nothing with the setting VIDEO at 0.
void VIDEO_playMovie(std::string_view name, Skippable skippable);
