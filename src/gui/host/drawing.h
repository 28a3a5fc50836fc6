// Draws what the movie player asks for: shapes, texts and masks, with its current matrix and colour
// transform. Shapes that follow each other share one draw call. Masks are kept in the depth buffer.
#pragma once

#include "gui/host/movie_files.h"
#include "gui/host/stage.h"

void KivAuxInitialize();
void KivAuxShutdown();

// Drawing takes place between these two, inside a frame and in screen space.
void KivAuxBeginDrawing(const StageView& view);
void KivAuxFlush(); // also before anything else draws

void KivAuxSetMatrix(const KivMatrix& matrix); // to the stage
void KivAuxSetColourTransform(const KivColourTransform& transform);
KivPoint KivAuxTransformPoint(KivPoint point);             // to pixels of the picture
std::uint32_t KivAuxTransformColour(std::uint32_t colour); // 0xAARRGGBB

void KivAuxDrawModel(const KivAuxModel& model, KivMaskMode mode = KivMaskMode::none);
void KivAuxDrawTextCallback(void* record); // takes a KivAuxTextRecord
