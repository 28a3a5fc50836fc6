// The particles of a match: glowing floodlights with the rain in their light, haze, camera flashes and flares
// in the stands, and the splashes of the ball on a wet pitch. Everything is in match time, so it stands still
// in a pause.
#pragma once

#include "qvgl/particle/particle_system.h"

// Asks the loader for the stadium's effects and the places of its flashes and flares.
void RMPARTICLES_load();
// Starts the effects, once these files have arrived and the weather is chosen.
void RMPARTICLES_init();
void RMPARTICLES_exit();

// Splashes where the ball meets the ground, if it rains.
void RMPARTICLES_ballSplash(Vector3 position);

// Each picture has two passes. The first moves the particles and draws those of the background, and the
// second those before everything else.
enum class ParticlePass
{
    background,
    foreground
};
void RMPARTICLES_render(ParticlePass pass);

std::vector<Particle> RMPARTICLES_getParticles(); // of all effects, for checks
