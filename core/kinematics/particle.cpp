/*
 * Holds the current particle settings and gives them their initial values once; UseCount, 0 in
 * fresh settings, later tells whether they were used.
 */
#include "core/kinematics/particle.h"

#include <string.h>

VN_ParticleStatus vn_particleStatus;

VN_ParticleStatus vn_particleSetupMake()
{
    VN_ParticleStatus status = {};
    // A heap copy, because the settings own their name and a string literal couldn't be freed.
    status.Name = strdup("flock");
    status.Up = {0, 1, 0};
    status.SourceSeed = status.DestSeed = 17;
    status.Number = 10;
    status.Shapes = 2;
    status.Start = 1;
    status.Stop = 30;
    status.Repetition = status.Extrapolation = 1;
    status.JitterScaleAmp = status.JitterRotateAmp = status.JitterTransAmp =
        status.JitterShapeAmp = {0.05f, 0.05f, 0.05f};
    status.BackTrackMaterial = 1;
    return status;
}

void VN_initParticle()
{
    static bool isDone = false;
    if (!isDone)
        vn_particleStatus = vn_particleSetupMake();
    isDone = true;
}

int VN_particleSetupDefault()
{
    return vn_particleStatus.UseCount <= 0;
}

void VN_particleSetupReset()
{
    vn_particleStatus.UseCount = 0;
}
