#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;

// Lattices: a box of control points round a model, which carries its geometry along, or that of the whole branch. A model
// has at most one of each. All calls take the model, then the lattice.
//
// With nx, ny and nz cells there are (nx + 1) (ny + 1) (nz + 1) points, the lower corner first: z runs fastest, x slowest.
// 75: the caller has room for more or fewer, and what fits is done.

int QLN_modelAddLattice(const QLN_Scene *scene, const QLN_Elem *element, int branch, int nx, int ny, int nz,
                        QLN_Elem *lattice);
int QLN_modelRemoveLattice(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *lattice);

int QLN_modelGetLatticeActive(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int *active);
int QLN_modelSetLatticeActive(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int active);
int QLN_modelGetLatticeSubdivisions(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                    int *nx, int *ny, int *nz);

// VN_LatInterp, for each axis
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

// --- Keys are forms that the lattice has at their times. They count from 0 in that order, and those behind a new one move
// up

int QLN_modelGetNbLatticeKeys(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int *count);

// Points that the caller doesn't give stay where the lattice has them. 4 there is one at that time, in seconds
int QLN_modelAddLatticeKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                           float time, int count, const QLN_DVector *vertices, int *key);
int QLN_modelRemoveLatticeKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                              int key);
int QLN_modelGetLatticeKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                   int key, int count, QLN_DVector *vertices);
int QLN_modelSetLatticeKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *lattice,
                                   int key, int count, const QLN_DVector *vertices);
