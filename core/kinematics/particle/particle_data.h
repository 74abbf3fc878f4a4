#pragma once

#include <stdint.h>

#include "core/kinematics/particle.h"

struct VN_Mesh;

// The numbers behind the particles: where they start and end, their ballistic paths, and the frame that each has on its
// way. Tables have one row for each particle or vertex:
//
//     points       3 floats
//     triangles    9, three corners
//     paths        3 for each sample, in the order of time
//     frames       16 for each sample
//
// Matrices here are for COLUMN vectors, M p, with the translation in the last column: the transposed form of a model's.
//
// Random numbers come from srand48 and drand48, in a fixed order: the same settings make the same particles. So nothing
// else may draw between a seed and its use.

void vn_particleDataInitialize(VN_ParticleData *data);
int vn_particleDataAllocate(
    VN_ParticleData *data); // for its width and count; 0: no row or column; -1 too large
void vn_particleDataFree(VN_ParticleData *data);

// A table that frees its numbers
struct vn_ParticleTable : VN_ParticleData {
    vn_ParticleTable() : VN_ParticleData{} {}
    ~vn_ParticleTable() { vn_particleDataFree(this); }
    vn_ParticleTable(const vn_ParticleTable &) = delete;
    vn_ParticleTable &operator=(const vn_ParticleTable &) = delete;

    VN_Vector *points(int64_t row) { return reinterpret_cast<VN_Vector *>(data + row * width); }
};

// ---- From meshes. 1, or -1: no memory. The tables are made as large as they have to be

int vn_particleMeshToPoint(const VN_Mesh *mesh, VN_ParticleData *points);
int vn_particleMeshToTri(VN_Mesh *mesh, VN_ParticleData *triangles);

// As many copies in one mesh, one behind the other; null without memory, or for none
VN_Mesh *vn_particleDuplicateMesh(int copies, const VN_Mesh *mesh);

// Fills the rows of `points` with places on the triangles, of which there is at least one. mode 0: by their area; else
// each is as likely
void vn_particleTriSample(const VN_ParticleData *triangles, int mode, uint32_t seed, VN_ParticleData *points);

// ---- Paths. 1, or -1

// From each source to its destination in the time between Start and Stop, which the gravity bends but doesn't lengthen.
// `paths` is empty. The user is told what is wrong
int vn_particleComputePaths(VN_ParticleStatus *setup, const VN_ParticleData *sources,
                            const VN_ParticleData *destinations, VN_ParticleData *paths);

// Y along the path. X is `up`, a unit vector, and the particle stays upright; without one X is carried along, turning no
// more than the path does. `frames` is empty
int vn_particlePath2Xfm(const VN_ParticleData *paths, VN_ParticleData *frames, const VN_Vector *up);

// ---- Points through matrices, and jitter: a random part, 0 to 1, of the amplitude

int vn_particleDataSingleTransform(const float matrix[4][4], const VN_ParticleData *in, VN_ParticleData *out);
void vn_particleDataJitter(VN_ParticleData *data,
                           const float *amplitude); // `width` amplitudes, one draw a row

void vn_particleJitterScaleMatrix(const VN_Vector &amplitude, float out[4][4]); // one draw for all axes
void vn_particleJitterRotateMatrix(const VN_Vector &amplitude, float out[4][4]);
void vn_particleJitterTranslateMatrix(const VN_Vector &amplitude, float out[4][4]);
