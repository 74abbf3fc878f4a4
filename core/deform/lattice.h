#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_LatInterp : int32_t;
enum VN_ModelType : int32_t;
struct __VN_Model;
struct VN_Vector;

// Lattices (free-form deformation): a box of control points round a model, which carries the geometry inside along. A
// model has one list for itself (node) and one for its whole branch; the first entry of a list is the lattice that
// works now, the others are its keys.

// VN_latticeDispose; owned by the model's list
struct VN_Lattice {
    int16_t active; // = 1; in the file
    int16_t nx;     // points per axis, at least 2; in the file; multiply as int32_t
    int16_t ny;
    int16_t nz;
    VN_LatInterp interpX; // 16 bits each in the file
    VN_LatInterp interpY;
    VN_LatInterp interpZ;
    VN_Vector *points;              // owned: point (i, j, k) at (i ny + j) nz + k; in the file
    uint16_t *flags;                // owned, one a point: VN_PointFlag
    VN_Vector boxMin, boxMax, cell; // of the undeformed grid; in the file
    float keyValue; // the owner lacks it; whole part = pair of keys, rest = blend; only entry 0's counts
};

// any value but 0 is cubic B-spline
enum VN_LatInterp : int32_t { VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE };

// new; points per axis, not cells
VN_Lattice *VN_latticeInitialize(int nx, int ny, int nz, VN_LatInterp ix, VN_LatInterp iy, VN_LatInterp iz,
                                 VN_Vector lower, VN_Vector upper);

// new, round a model or its branch, with so many cells along x, y and z. null: none or too many of them, or no memory
VN_Lattice *vn_latticeAround(__VN_Model *model, int branch, const int cells[3], const VN_LatInterp interp[3]);
void vn_modelPutIntoLattice(__VN_Model *model, int branch,
                            VN_Lattice *lattice); // taken over; it works from now on
VN_Lattice *VN_latticeCopy(VN_Lattice *lattice);  // new
void VN_latticeDispose(VN_Lattice **lattice);     // clears
void VN_latticeReset(VN_Lattice *lattice);        // regular grid, no flags

// Along its axes and then away, with all that it holds
void vn_latticeScale(VN_Lattice *lattice, VN_Vector factor, VN_Vector way);
bool vn_latticesEqual(const VN_Lattice &a, const VN_Lattice &b); // as files have them, and in flags

void vn_latticeCopyPoints(VN_Lattice *to,
                          const VN_Lattice *from); // and flags; nothing if sizes differ

// 0: sizes differ, nothing done
int VN_latticeInterpolate(VN_Lattice *result, float t, VN_Lattice *from, VN_Lattice *to);

// one geometry or two of the same counts
void VN_latticeTransform(VN_Lattice *lattice, VN_ModelType type, void *source, void *target);
void VN_latticeRandomize(VN_Lattice *lattice, const VN_Vector *amount, int repeats, int taggedOnly);
void VN_latticeCopyFromSetup(__VN_Model *setup, __VN_Model *model); // setup needs an active lattice
int VN_isLatticeDeformed(__VN_Model *model);                        // 1 also for a branch lattice above
void VN_latticeTouch(__VN_Model *model, int branch);

// the active one, branch first, borrowed; null leaves *branch alone; branch may be null
VN_Lattice *VN_modelLattice(__VN_Model *model, int *branch);
int vn_modelHasLattice(__VN_Model *model);                            // an active one
VN_Lattice *VN_modelNodeLattice(__VN_Model *model);                   // null when inactive
VN_Lattice *VN_modelTreeLattice(__VN_Model *model);                   // the branch's
int VN_modelDeleteILattice(__VN_Model *model, int branch, int entry); // 1 removed
void VN_modelDeleteLatticeAnimation(__VN_Model *model, int branch);   // all keys; the working lattice stays

// 0: the model has another number; exchanges entry by entry
int VN_modelSwapLattice(__VN_Model *model, int branch, int count, void **lattices);
int VN_modelRemoveLattice(__VN_Model *model, int branch, int updateDependents); // 1 removed
void vn_latticeAddKey(__VN_Model *model, int branch);                           // at the current frame

// A copy of the working lattice becomes a key at a time in seconds: its number, from 0. -1 failed, -2 there is one. The
// second: 0 there is none of that number
int vn_latticeInsertKey(__VN_Model *model, int branch, float time);
int vn_latticeRemoveKeyNumber(__VN_Model *model, int branch, int number);

// number of the key shown, -1 none; next 0: previous
int vn_modelSetLattice(__VN_Model *model, int next, int branch);
int vn_latticeRemoveKey(__VN_Model *model, int branch); // number of the removed key, or -1
void vn_freezeLattice(int branch);
