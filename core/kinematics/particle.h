#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct __VN_Model;
struct VN_Vector;

// Particles: copies of a model that fly from points of one mesh to points of another, along ballistic paths. They get
// keys for this, so they are rendered like any other animation. The settings are saved with the scene;
// vn_particleStatus has those of the current one.
//
// Each call creates one flock. Further flocks, called repetitions, start later and may use other points:
//
//     VN_ParticleStatus setup = vn_particleStatus;
//     setup.SourceModel = nozzle, setup.DestModel = pool, setup.ParticleModel = drop;
//     __VN_Model *flock = vn_particleCreateAnimation(&setup, 1);

// Times are in frames. Fields without another description are switches, 0 or 1
struct VN_ParticleStatus {
    int32_t UseCount;   // above 0: the settings have been used, and are saved with the scene; not in files
    char *Name;         // owned; initially "flock"; the names of new models begin with it
    float Gravity;      // in units per second squared, opposite to Up
    VN_Vector Up;       // initially 0, 1, 0; normalised whenever it is used
    int32_t SourceSeed; // random seed for places on the source and for all jitter, initially 17
    int32_t DestSeed;   // random seed for places on the destination, initially 17
    int32_t SeedOffset; // added to the seeds for each repetition
    int32_t Number;     // number of particles in a flock, initially 10
    int32_t SourceVert; // one particle starts at each vertex of the source; Number is ignored
    int32_t DestVert;   // particles end at the vertices of the destination, which must have the same number
    int32_t Shapes;     // number of keys along the flight, at least 2, initially 2
    // 1: each particle is a model with its own motion; 0: all are one mesh with shapes
    int32_t CreateMotionPaths;
    int32_t Start;          // first frame, initially 1
    int32_t Stop;           // last frame, initially 30
    int32_t Repetition;     // number of repetitions, initially 1
    int32_t Offset;         // frames between the starts of repetitions
    int32_t Extrapolation;  // 0: the flight repeats itself; initially 1
    int32_t Hide;           // above 0: hides particles after the flight, by hold keys so many frames later
    int32_t PreHide;        // hides particles before the flight
    int32_t TrackDest;      // particles follow a moving destination
    int32_t Sample;         // 0: larger polygons get more particles; else all have the same chance
    int32_t Fixed;          // 1: particles stay upright, 0: they turn with their path
    int32_t MaterialInterp; // also sets keys for the material of the particle model
    int32_t JitterScale;
    int32_t JitterRotate;
    int32_t JitterTrans;
    int32_t JitterShape;
    VN_Vector JitterScaleAmp;  // amplitudes, initially 0.05
    VN_Vector JitterRotateAmp; // initially 0.05; 1 means a whole turn
    VN_Vector JitterTransAmp;  // initially 0.05
    VN_Vector JitterShapeAmp;  // initially 0.05
    int32_t BackTrackMaterial; // repetitions use the material at the frames of the first flock; initially 1
    int32_t BackTrackDest;     // repetitions follow the destination at the frames of the first flock
    __VN_Model *SourceModel, *DestModel, *ParticleModel; // not owned; not stored in files
};

extern VN_ParticleStatus vn_particleStatus;

// A table of numbers. Its functions are in particle/particle_data.h
struct VN_ParticleData {
    int32_t width; // floats per row
    int32_t count; // number of rows; multiply it in 64 bits
    float *data;   // owned
};

// ---- The settings

VN_ParticleStatus vn_particleSetupMake();   // the settings of a new scene
void VN_initParticle();                     // only the first call has an effect
int VN_particleSetupDefault();              // 1: never used, so they needn't be saved
void VN_particleSetupReset();               // resets only UseCount
void VN_particleSetupGet(const char *path); // READS vn_particleStatus; without the file, nothing changes
int VN_particleSetupSave(const char *path); // 1: the file was written
bool vn_particleSetupSaveAs(const char *path, const VN_ParticleStatus *setup);

// Settings that aren't in the file don't change. Unexpected words are skipped, with a message
void vn_particleSetupRead(FILE *file, VN_ParticleStatus *setup);
void vn_particleSetupWrite(FILE *file, const VN_ParticleStatus *setup);

// ---- The animation

// Creates one flock; `repetition` counts from 1. Returns the new model in the scene that contains the particles; null:
// failed, with a message
__VN_Model *vn_particleCreateAnimation(VN_ParticleStatus *setup, int repetition);
