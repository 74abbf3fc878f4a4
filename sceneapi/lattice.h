#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;

// Lattices: boxes of control points round a model, which deform its geometry, or that of the model and all below it. A
// model has at most one lattice of each of these two kinds. All functions take the model, then the lattice.
//
// With nx, ny and nz cells there are (nx + 1) (ny + 1) (nz + 1) points. The lower corner comes first; z runs fastest,
// x slowest. QLN_ERR_COUNT: there are more or fewer points than the caller has room for, and as many as fit are
// handled.

// branch 1: the lattice also deforms the models below
int QLN_modelAddLattice(const QLN_Scene *scene, const QLN_Elem *element, int branch, int nx, int ny, int nz,
                        QLN_Elem *lattice);
int QLN_modelRemoveLattice(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *lattice);

int QLN_modelGetLatticeActive(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int *active);
int QLN_modelSetLatticeActive(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int active);
int QLN_modelGetLatticeSubdivisions(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                    int *nx, int *ny, int *nz);

// A VN_LatInterp for each axis
int QLN_modelGetLatticeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                     int *x, int *y, int *z);
int QLN_modelSetLatticeInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                     int x, int y, int z);

int QLN_modelGetNbLatticeVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                  int *count);
int QLN_modelGetLatticeVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                int count, QLN_DVector *vertices);
int QLN_modelSetLatticeVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                int count, const QLN_DVector *vertices);

// --- Keys hold the lattice's points at their times. They are numbered from 0 in the order of their times, so a new key
// raises the numbers of later ones

int QLN_modelGetNbLatticeKeys(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int *count);

// Points that aren't given stay where the lattice has them. `time` is in seconds; VN_ERR_ERROR: there is a key at
// that time
int QLN_modelAddLatticeKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                           float time, int count, const QLN_DVector *vertices, int *key);
int QLN_modelRemoveLatticeKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int key);
int QLN_modelGetLatticeKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                   int key, int count, QLN_DVector *vertices);
int QLN_modelSetLatticeKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                   int key, int count, const QLN_DVector *vertices);
