#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct __VN_Model;
struct VN_Vector;

// Particles: copies of a model fly from points of one mesh to points of another, along ballistic paths, and get keys for
// it. So they render like anything else that is animated. The settings are saved with the scene; the record is that of the
// current one.
//
// One call makes one flock. Further ones, "repetitions", start later and may take other points:
//
//     VN_ParticleStatus setup = vn_particleStatus;
//     setup.SourceModel = nozzle, setup.DestModel = pool, setup.ParticleModel = drop;
//     __VN_Model *flock = vn_particleCreateAnimation(&setup, 1);

// Times are frames; switches are 0 or 1 where nothing else stands
struct VN_ParticleStatus {
    int32_t UseCount;   // not in the file
    char *Name;         // = "flock"; owned; the models that are made begin with it
    float Gravity;      // units per second squared, against Up
    VN_Vector Up;       // = 0, 1, 0; made a unit vector by each use
    int32_t SourceSeed; // = 17; of the places on the source, and of all jitter
    int32_t DestSeed;   // = 17
    int32_t SeedOffset; // is added to the seeds for each repetition
    int32_t Number;     // = 10; particles in a flock
    int32_t SourceVert; // they start at the vertices of the source, one at each, whatever Number says
    int32_t DestVert;   // and end at those of the destination, which has as many then
    int32_t Shapes;     // = 2; keys on the way, at least 2
    int32_t
        CreateMotionPaths; // 1: each particle is a model with transformations; 0: all are one mesh with shapes
    int32_t Start;         // = 1
    int32_t Stop;          // = 30
    int32_t Repetition;    // = 1
    int32_t Offset;        // between the starts of repetitions
    int32_t Extrapolation;  // = 1; 0: the flight repeats itself
    int32_t Hide;           // above 0: hidden after the flight, with hold keys so many frames later
    int32_t PreHide;        // hidden before it
    int32_t TrackDest;      // they follow a destination that moves
    int32_t Sample;         // 0: the larger a polygon, the more particles on it; else as many on each
    int32_t Fixed;          // they stay upright; 0: they turn with their path
    int32_t MaterialInterp; // the material of the particle model is keyed too
    int32_t JitterScale;
    int32_t JitterRotate;
    int32_t JitterTrans;
    int32_t JitterShape;
    VN_Vector JitterScaleAmp;  // = 0.05 each
    VN_Vector JitterRotateAmp; // = 0.05 each; 1 is a whole turn
    VN_Vector JitterTransAmp;  // = 0.05 each
    VN_Vector JitterShapeAmp;  // = 0.05 each
    int32_t BackTrackMaterial; // = 1; each repetition has the material of the first one's frames
    int32_t BackTrackDest;     // each repetition follows the destination as it was for the first one
    __VN_Model *SourceModel, *DestModel, *ParticleModel; // links; not in the file
};

extern VN_ParticleStatus vn_particleStatus;

// A table of numbers, held by value; its functions are in particle/particle_data.h
struct VN_ParticleData {
    int32_t width; // floats a row
    int32_t count; // rows; multiply in 64 bits
    float *data;   // owned
};

// ---- The settings

VN_ParticleStatus vn_particleSetupMake();   // as new scenes have it
void VN_initParticle();                     // acts once
int VN_particleSetupDefault();              // 1: untouched
void VN_particleSetupReset();               // UseCount only
void VN_particleSetupGet(const char *path); // a missing file changes nothing
int VN_particleSetupSave(const char *path); // 1 written
int vn_particleSetupSaveAs(const char *path, const VN_ParticleStatus *setup);

// What a file doesn't name stays as it is; words that it shouldn't hold are told and passed over
void vn_particleSetupRead(FILE *file, VN_ParticleStatus *setup);
void vn_particleSetupWrite(FILE *file, const VN_ParticleStatus *setup);

// ---- The animation

// Repetition from 1. The new model in the scene, which holds the particles; null: nothing was made, the user is told
__VN_Model *vn_particleCreateAnimation(VN_ParticleStatus *setup, int repetition);
