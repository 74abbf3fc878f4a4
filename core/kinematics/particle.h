#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct VN_ParticleData;
struct VN_ParticleStatus;
struct VN_Vector;
struct __VN_Model;

// Particles: a command that lets copies of a model fly from points of one mesh to points of another, along paths that
// it keys. The settings are one record for the whole program, which is saved with the scene.

// flags are 0 or 1
struct VN_ParticleStatus {
    int32_t UseCount; // not in the file
    char *Name;       // owned
    float Gravity;
    VN_Vector Up;       // = 0, 1, 0
    int32_t SourceSeed; // = 17
    int32_t DestSeed;   // = 17
    int32_t SeedOffset;
    int32_t Number; // = 10
    int32_t SourceVert;
    int32_t DestVert;
    int32_t Shapes; // = 2; at least 2
    int32_t CreateMotionPaths;
    int32_t Start;         // = 1
    int32_t Stop;          // = 30
    int32_t Repetition;    // = 1
    int32_t Offset;        // frames
    int32_t Extrapolation; // = 1; 0 cycles
    int32_t Hide;          // frames
    int32_t PreHide;
    int32_t TrackDest;
    int32_t Sample; // by area
    int32_t Fixed;
    int32_t MaterialInterp;
    int32_t JitterScale;
    int32_t JitterRotate;
    int32_t JitterTrans;
    int32_t JitterShape;
    VN_Vector JitterScaleAmp;  // = 0.05 each
    VN_Vector JitterRotateAmp; // = 0.05 each
    VN_Vector JitterTransAmp;  // = 0.05 each
    VN_Vector JitterShapeAmp;  // = 0.05 each
    int32_t BackTrackMaterial; // = 1
    int32_t BackTrackDest;
    __VN_Model *SourceModel, *DestModel, *ParticleModel; // not owned, not in the file
};

extern VN_ParticleStatus vn_particleStatus;

// a table held by value
struct VN_ParticleData {
    int32_t width; // floats a row
    int32_t count; // rows; multiply in 64 bits
    float *data;   // owned
};

void VN_initParticle();                     // acts once
int VN_particleSetupDefault();              // 1: untouched
void VN_particleSetupReset();               // UseCount only
void VN_particleSetupGet(const char *path); // a missing file changes nothing
int VN_particleSetupSave(const char *path); // 1 written
void VN_particleAnimation();
