// Emitters turn an effect's description (render/format/effect_file.h) into particles. match_particles.cpp
// decides which effects exist and steps their emitters.
#pragma once

#include "qvgl/particle/particle_system.h"
#include "render/format/effect_file.h"

// A particle system whose particles move as their emitters' layers say.
class VEXAParticle : public ParticleSystemExtension
{
public:
    VEXAParticle();
};

// Where the particles are seen from.
struct EffectView
{
    Vector3 eye, direction; // of length 1
};

// The parts of a description that an emitter is made of, checked.
struct EffectDescription
{
    EffectPlace place;
    EffectLayer layer;
    std::vector<Vector3> points; // relative to the place

    // Returns nothing if the tree lacks a part, as trees do that only group others.
    static std::optional<EffectDescription> read(const System::UGroup& root);
};

// Multiply all lengths, or the alpha of all colours.
void EFFECT_scaleLengths(EffectLayer& layer, float factor);
void EFFECT_scaleAlpha(EffectLayer& layer, float factor);

class VEXAEmitter
{
public:
    // The points are those of the world after `matrix`. A single point stands where the matrix does.
    VEXAEmitter(VEXAParticle& particles, const EffectLayer& layer, std::vector<Vector3> points,
                const Matrix44& matrix);

    enum class Facing
    {
        any,
        ahead // emits nothing while it lies behind the camera
    };
    // Emits the particles of one sixtieth of a second. With `inView` the layer's view factors count.
    void step(const EffectView& view, bool inView, Facing facing = Facing::any);

    EffectLayer layer; // its own; size and endSize hold the size and the growth of a particle
    Vector3 position() const { return m_points.size() == 1 ? m_points[0] : translation(); }

private:
    struct Colours
    {
        std::uint32_t birth, death; // 0xAARRGGBB
    };

    Vector3 translation() const { return {m_matrix[3][0], m_matrix[3][1], m_matrix[3][2]}; }
    bool emitOne(Vector3 place, const EffectView& view, float extraSize);
    Colours chooseColours(float visibility);
    float chooseRotation();
    float chooseRotationSpeed();
    Vector3 chooseVelocity();
    float viewFactor(Vector3 place, const EffectView& view, float threshold) const;

    VEXAParticle& m_particles;
    std::vector<Vector3> m_points;
    Matrix44 m_matrix;
    float m_pending = 0; // parts of particles that are carried over to the next step

    // What does not vary between particles is worked out once.
    std::optional<Colours> m_colours;
    std::optional<float> m_rotation, m_rotationSpeed;
    std::optional<Vector3> m_velocity;
};
