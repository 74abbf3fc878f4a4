#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_LatInterp : int32_t;
enum VN_ModelType : int32_t;
struct __VN_Model;
struct VN_Vector;

// Lattices (free-form deformation): a box of control points around a model, which deforms the geometry inside. A model
// has a list of lattices for itself (node) and one for its whole branch. The first entry of a list is the working
// lattice, the others are its keys.

// Owned by the model's list; VN_latticeDispose frees it
struct VN_Lattice {
    int16_t active; // initially 1; stored in files
    int16_t nx;     // points per axis, at least 2; stored in files. Multiply them as int32_t
    int16_t ny;
    int16_t nz;
    VN_LatInterp interpX; // stored in files with 16 bits each
    VN_LatInterp interpY;
    VN_LatInterp interpZ;
    VN_Vector *points;              // owned; point (i, j, k) is at (i ny + j) nz + k; stored in files
    uint16_t *flags;                // owned; VN_PointFlag of each point
    VN_Vector boxMin, boxMax, cell; // of the undeformed grid; stored in files
    float keyValue;                 // position among the keys; only used in the first entry of a list
};

// Any value but 0 means a cubic B-spline
enum VN_LatInterp : int32_t { VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE };

// A new lattice. nx, ny and nz are numbers of points, not of cells
VN_Lattice *VN_latticeInitialize(int nx, int ny, int nz, VN_LatInterp ix, VN_LatInterp iy, VN_LatInterp iz,
                                 VN_Vector lower, VN_Vector upper);

// A new lattice around a model or its branch. cells: numbers along x, y and z. Null: one of them is below 1, there are
// too many, or memory runs out
VN_Lattice *vn_latticeAround(__VN_Model *model, bool branch, const int cells[3],
                             const VN_LatInterp interp[3]);
// The model owns the lattice afterwards, and is deformed by it
void vn_modelPutIntoLattice(__VN_Model *model, bool branch, VN_Lattice *lattice);
VN_Lattice *VN_latticeCopy(VN_Lattice *lattice); // a new copy
void VN_latticeDispose(VN_Lattice **lattice);    // sets *lattice to null
void VN_latticeReset(VN_Lattice *lattice);       // restores the regular grid, and clears the flags

// Scales the lattice along its axes about the origin, then moves it by `offset`
void vn_latticeScale(VN_Lattice *lattice, VN_Vector factor, VN_Vector offset);
bool vn_latticesEqual(const VN_Lattice &a, const VN_Lattice &b); // compares the stored fields and the flags

// Also copies flags; does nothing if the sizes differ
void vn_latticeCopyPoints(VN_Lattice *to, const VN_Lattice *from);

// 0: the sizes differ, and `result` is unchanged
int VN_latticeInterpolate(VN_Lattice *result, float t, VN_Lattice *from, VN_Lattice *to);

// Deforms a geometry. `target` is `source` itself, or has the same number of points
void VN_latticeTransform(VN_Lattice *lattice, VN_ModelType type, void *source, void *target);
void VN_latticeRandomize(VN_Lattice *lattice, const VN_Vector *amount, int repeats, int taggedOnly);
void VN_latticeCopyFromSetup(__VN_Model *source, __VN_Model *model); // copies those that are active
void vn_copyBranchLattice(__VN_Model *source, __VN_Model *model);    // with its keys
int VN_isLatticeDeformed(__VN_Model *model);                         // also 1 if a branch lattice deforms it
void VN_latticeTouch(__VN_Model *model, int branch); // deforms the model again; call it after edits

// The active lattice, that of the branch first. The model still owns it. If there is none, *branch doesn't change;
// `branch` may be null
VN_Lattice *VN_modelLattice(__VN_Model *model, int *branch);
bool vn_modelHasActiveLattice(__VN_Model *model);
VN_Lattice *VN_modelNodeLattice(__VN_Model *model);                   // null if there is no active one
VN_Lattice *VN_modelTreeLattice(__VN_Model *model);                   // the same for the branch
int VN_modelDeleteILattice(__VN_Model *model, int branch, int entry); // 0: no such entry
void VN_modelDeleteLatticeAnimation(__VN_Model *model, int branch);   // all keys, but not the working lattice

// Exchanges the lattices of a model with those given, entry by entry. 0: the model has another number of lattices
int VN_modelSwapLattice(__VN_Model *model, int branch, int count, void **lattices);
int VN_modelRemoveLattice(__VN_Model *model, int branch, int updateDependents); // 0: there is none
void vn_latticeAddKey(__VN_Model *model, int branch);                           // at the current frame

// vn_latticeInsertKey makes a copy of the working lattice a key at a time in seconds, and returns its number, from 0;
// -1: failed, -2: there is already a key. vn_latticeRemoveKeyNumber returns false if there is no such key
int vn_latticeInsertKey(__VN_Model *model, bool branch, float time);
bool vn_latticeRemoveKeyNumber(__VN_Model *model, bool branch, int number);

// Shows the next or previous key (next 1 or 0). Returns its number, -1: none
int vn_modelSetLattice(__VN_Model *model, int next, int branch);
int vn_latticeRemoveKey(__VN_Model *model, int branch); // number of the removed key, or -1
void vn_freezeLattice(int branch);
