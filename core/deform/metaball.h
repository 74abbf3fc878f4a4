#pragma once

#include <stdint.h>

#include "core/model/model_types.h"

struct __VN_GrafNode;
struct __VN_Model;
struct metaGroup;
struct metaMember;
struct metaUnblend;
struct vcPolyDataStruct;
struct vcVtxDataStruct;

// Metaballs: balls that merge into one surface where they are near each other. A system is a model, and its balls are
// models below it. The surface isn't stored: metaball_engine.h computes it from the balls on request. All balls of a
// system blend, except those in two groups that form a pair of metaUnblend.

// Definition of a model of VN_MODELTYPE_METABALL. VN_metaballAllocate creates it, VN_metaballDispose frees it. Codes in
// files: 4 ratio, 5 weight, 6 exponents, 7 matrix
struct VN_Metaball {
    int32_t primitive;   // id in the engine when the surface was last built; -1: the ball was hidden
    int32_t engineGroup; // group in the engine at that time
    __VN_Model *owner;
    float matrix[4][4];        // placement in its model, initially the identity
    double engineMatrix[4][4]; // placement in its system
    double ratio;              // VC_RATIO of the engine, initially 0.5
    // VN_FCV_METABALL_WEIGHT, initially 2; from 0 down drawn as a negative ball. `ratio` must match it: see
    // VC_ratioFromWeight and VC_weightFromRatio
    double weight;
    double exponents[3]; // VN_FCV_METABALL_FIELD1 to 3, initially 2
    metaGroup *group;    // not owned
};

// Definition of a model of VN_MODELTYPE_META_SYSTEM. VN_metaSystemAllocate creates it. VN_metaSystemDispose empties it,
// but doesn't free the record, since the model's table of definitions still points to it: free the record with the
// table. Codes in files: 1 step, 2 fineStep, 3 shown, 4 groups, 5 unblends
struct VN_MetaSystem {
    float step;         // cell size of the surface, initially 0.5
    float fineStep;     // cell size for renders, initially 0.25
    __VN_Model *owner;  // the creator sets it
    int16_t shown;      // 1: draws the surface, 0: the balls
    int16_t savedShown; // unused

    // The surface that VN_metaSysGetSurface computed last, and its settings. The arrays are owned;
    // vn_metaSystemDropSurface frees them
    int32_t hasNormals;
    int32_t isFine;
    int32_t nbVertices;
    vcVtxDataStruct *vertices;

    int32_t nbPolygons; // VN_FCV_META_COUNT
    vcPolyDataStruct *polygons;
    metaGroup *groups;     // owned list
    metaUnblend *unblends; // owned list
};

// Commands and readers of element files create groups, members and pairs.
struct metaGroup {
    char *name;          // owned
    int32_t engineGroup; // group in the engine, -1: no members
    metaMember *members; // owned list
    metaGroup *next;
    metaGroup *prev;
};

struct metaMember {
    VN_Metaball *ball; // not owned; null until VN_metaSystemResolveGroupName
    metaMember *next;
    metaMember *prev;
    char *modelName; // owned; only until the name is resolved
    int32_t valid;   // 0: not saved; initially 1
};

// A pair of groups that don't blend; their order doesn't matter
struct metaUnblend {
    metaGroup *a;
    metaGroup *b;
    metaUnblend *prev;
    metaUnblend *next;
    char *nameA; // owned; only until the name is resolved
    char *nameB; // owned; only until the name is resolved
};

extern float VN_metaCircle[141][24][2]; // row k is the outline for exponent 1 + 0.05 k

void VN_metaballInit();                                             // called once at the start
VN_Metaball *VN_metaballCopy(VN_Metaball *ball, __VN_Model *model); // a new ball for `model`, in no group
void VN_metaballDispose(VN_Metaball **ball);                        // also from its group; sets *ball to null

// Drops the surface, so that it is computed again. One of the arguments may be null
void VN_metaballTouch(VN_Metaball *ball, VN_MetaSystem *system);

// Call it when any model is hidden or shown. Hidden balls are left out of the surface, but not if the system is hidden.
void vn_metaHiddenOrShown(const __VN_Model *model);

// Returns the system's model, not its VN_MetaSystem; null: none
__VN_Model *VN_metaballGetParentSystem(VN_Metaball *ball);
VN_MetaSystem *VN_getActiveMetaSystem(int create);                       // the selected or only one, or null
void VN_metaballAddInSystem(__VN_GrafNode *ball, VN_MetaSystem *system); // system null: the active one
void VN_addMetaball();
void VN_addMetaSystem();
void VN_metaSystemVolumeSurface(VN_MetaSystem *system, float *volume, float *area);
void VN_metaballSaveInternalParameters(VN_Metaball *ball, int frame); // sets keys for the ball's parameters
void VN_metaSystemSaveShape(); // sets keys for all balls of the active system
// Sets keys in all frames, which scale the active system to a constant volume
void VN_metaSystemPreserveVolume();

// Adds a group, or finds it by name. Returns its place in the list, -1: out of memory
int VN_metaSystemAddGroup(VN_MetaSystem *system, const char *name, metaGroup **group);
void VN_metaSystemValidateGroups(VN_MetaSystem *system);   // sets metaMember::valid for all members
void VN_metaSystemResolveGroupName(VN_MetaSystem *system); // replaces names by pointers, after reading
void vn_metaSystemDeleteGroup(VN_MetaSystem *system, metaGroup *group); // also deletes the group's pairs
void vn_metaGroupAddBall(metaGroup *group, VN_Metaball *ball);          // removes it from its former group
void vn_metaGroupRemoveBall(metaGroup *group, VN_Metaball *ball);
void vn_metaSystemSetBlending(VN_MetaSystem *system, metaGroup *a, metaGroup *b, bool blend);

// These functions return the next entry of the list.
metaMember *vn_metaMemberRemove(metaGroup *group, metaMember *member);
metaUnblend *vn_metaUnblendRemove(VN_MetaSystem *system, metaUnblend *pair);

// Copies groups. `target` is a copy of `source` with all balls. Both are models, not their VN_MetaSystem
void VN_metaGroupCopy(__VN_Model *target, __VN_Model *source);

// Calls `visit` for points of the outlines. Changes `matrix`
void VN_metaballTraversePnts(VN_Metaball *ball, float matrix[4][4], int full, VN_PointFunc visit,
                             void **data);
void vn_metaballContourTraversePnts(VN_MetaSystem *system, const float matrix[4][4], VN_PointFunc visit,
                                    void **data);
void VN_readRuzaVaze(const char *path);              // makes metaballs from PATH.med; `path` has no suffix
VN_Metaball *VN_metaballAllocate(__VN_Model *owner); // null: out of memory
VN_MetaSystem *VN_metaSystemAllocate();              // the caller sets the owner
VN_MetaSystem *vn_metaSystemCopy(VN_MetaSystem *system, __VN_Model *owner); // without groups
void VN_metaSystemDispose(VN_MetaSystem **system); // sets *system to null; the caller frees the record

// Updates the surface of a system, in the space of its model. If it would need too much memory, the cells become
// larger, and a message says so. normals: a VN_MetaNormals, fine: a VN_MetaStep
enum VN_MetaNormals : int32_t { VN_META_WITHOUT_NORMALS, VN_META_WITH_NORMALS };
enum VN_MetaStep : int32_t { VN_META_NORMAL_STEP, VN_META_FINE_STEP }; // the system's `step` or `fineStep`
void VN_metaSysGetSurface(VN_MetaSystem *system, int normals, int fine);
void vn_metaSystemDropSurface(VN_MetaSystem *system);
