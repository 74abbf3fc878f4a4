#pragma once

#include <stdint.h>

#include "core/kinematics/particle.h"

struct VN_Mesh;

// Data for particles: start and end points, ballistic paths, and the orientation along the paths. Tables have a row for
// each particle or vertex:
//
//     points       3 floats
//     triangles    9, three corners
//     paths        3 for each sample, in order of time
//     frames       16 for each sample
//
// Matrices here are for COLUMN vectors, M p, with the translation in the last column. So they are transposed, compared
// with those of models.
//
// Random numbers come from srand48 and drand48 in a fixed order, so that the same settings give the same particles. No
// other code may draw numbers between setting a seed and using it.

void vn_particleDataInitialize(VN_ParticleData *data);
// Uses its width and count; 0: one of them is below 1, -1: too large
int vn_particleDataAllocate(VN_ParticleData *data);
void vn_particleDataFree(VN_ParticleData *data);

// A table that frees its memory
struct vn_ParticleTable : VN_ParticleData {
    vn_ParticleTable() : VN_ParticleData{} {}
    ~vn_ParticleTable() { vn_particleDataFree(this); }
    vn_ParticleTable(const vn_ParticleTable &) = delete;
    vn_ParticleTable &operator=(const vn_ParticleTable &) = delete;

    VN_Vector *points(int64_t row) { return reinterpret_cast<VN_Vector *>(data + row * width); }
};

// ---- Data from meshes. The functions set the size of the tables. They return 1, or -1: out of memory

int vn_particleMeshToPoint(const VN_Mesh *mesh, VN_ParticleData *points);
int vn_particleMeshToTri(VN_Mesh *mesh, VN_ParticleData *triangles);

// Returns a mesh with several copies, one after the other in its arrays; null: out of memory, or no copies
VN_Mesh *vn_particleDuplicateMesh(int copies, const VN_Mesh *mesh);

// Fills `points` with random places on the triangles; there must be at least one triangle. mode 0: larger triangles get
// more points, else all have the same chance
void vn_particleTriSample(const VN_ParticleData *triangles, int mode, uint32_t seed, VN_ParticleData *points);

// ---- Paths. Functions return 1, or -1 on failure

// Computes the paths from each source to its destination, in the time between Start and Stop; gravity changes only
// their shape. `paths` must be empty. On failure, a message says why
int vn_particleComputePaths(VN_ParticleStatus *setup, const VN_ParticleData *sources,
                            const VN_ParticleData *destinations, VN_ParticleData *paths);

// Computes the orientation along paths. Y points along the path. X is `up`, a unit vector, so that particles stay
// upright; with `up` null, X turns only as much as the path does. `frames` must be empty
int vn_particlePath2Xfm(const VN_ParticleData *paths, VN_ParticleData *frames, const VN_Vector *up);

// ---- Transforming points, and jitter: a random part, from 0 to 1, of an amplitude

int vn_particleDataSingleTransform(const float matrix[4][4], const VN_ParticleData *in, VN_ParticleData *out);
// `width` amplitudes, but only one random number per row
void vn_particleDataJitter(VN_ParticleData *data, const float *amplitude);

void vn_particleJitterScaleMatrix(const VN_Vector &amplitude, float out[4][4]); // one number for all axes
void vn_particleJitterRotateMatrix(const VN_Vector &amplitude, float out[4][4]);
void vn_particleJitterTranslateMatrix(const VN_Vector &amplitude, float out[4][4]);
