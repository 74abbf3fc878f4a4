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

// Metaballs: balls that melt into one surface where they come near each other. A system is a model; the balls are
// models below it. Its surface is no stored geometry: metaball_engine.h makes it from the balls when it is asked for.
// All balls of a system melt together, except those of two groups that are a pair (metaUnblend).

// definition of a model of type 8. VN_metaballAllocate (owner); VN_metaballDispose. File codes 4
// ratio, 5 weight, 6 exponents, 7 matrix
struct VN_Metaball {
    int32_t primitive;   // of the engine at the last build of the surface,
    int32_t engineGroup; // and its group; -1 if the ball was hidden
    __VN_Model *owner;
    float matrix[4][4];        // = identity; placement in its model
    double engineMatrix[4][4]; // placement in its system
    double ratio;              // = 0.5; radius parameter, engine value 1
    // = 2; VN_FCV_METABALL_WEIGHT; at 0 or below drawn as negative. Keep the two together with
    // VC_ratioFromWeight, VC_weightFromRatio
    double weight;
    double exponents[3]; // = 2; VN_FCV_METABALL_FIELD1 to 3
    metaGroup *group;    // not owned
};

// definition of a model of type 7. VN_metaSystemAllocate; VN_metaSystemDispose empties it but
// leaves the record, because the model's table of definitions still points to it: whoever drops the
// table frees it. File codes 1 step, 2 fineStep, 3 shown, 4 groups, 5 unblends
struct VN_MetaSystem {
    float step;         // = 0.5; width of the surface's cells
    float fineStep;     // = 0.25; their width when it is rendered
    __VN_Model *owner;  // set by the creator
    int16_t shown;      // toggle; 1 draws the surface, 0 the balls
    int16_t savedShown; // the owner lacks it

    // The surface as VN_metaSysGetSurface made it last, and how; the arrays are owned:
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

// Groups, their members and pairs are made by the commands and by the element files.
struct metaGroup {
    char *name;          // owned
    int32_t engineGroup; // -1 without members
    metaMember *members; // owned
    metaGroup *next;
    metaGroup *prev;
};

struct metaMember {
    VN_Metaball *ball; // not owned; null until the name is resolved
    metaMember *next;
    metaMember *prev;
    char *modelName; // owned; null once resolved
    int32_t valid;   // = 1; only valid ones are saved
};

// an unordered pair
struct metaUnblend {
    metaGroup *a;
    metaGroup *b;
    metaUnblend *prev;
    metaUnblend *next;
    char *nameA; // owned; null once resolved
    char *nameB; // owned; null once resolved
};

extern float VN_metaCircle[141][24][2]; // outline row k for exponent 1 + 0.05 k

void VN_metaballInit();                                             // once, at start-up
VN_Metaball *VN_metaballCopy(VN_Metaball *ball, __VN_Model *model); // new; the copy's model; no group
void VN_metaballDispose(VN_Metaball **ball);                        // leaves its group; clears

// drops the surface; one of the two may be null
void VN_metaballTouch(VN_Metaball *ball, VN_MetaSystem *system);

// the model of type 7 above, not its VN_MetaSystem; null: none
__VN_Model *VN_metaballGetParentSystem(VN_Metaball *ball);
VN_MetaSystem *VN_getActiveMetaSystem(int create);                       // null: none or several
void VN_metaballAddInSystem(__VN_GrafNode *ball, VN_MetaSystem *system); // null: the active one
void VN_addMetaball();
void VN_addMetaSystem();
void VN_metaSystemVolumeSurface(VN_MetaSystem *system, float *volume, float *area);
void VN_metaballSaveInternalParameters(VN_Metaball *ball, int frame); // keys them
void VN_metaSystemSaveShape();
void VN_metaSystemPreserveVolume();

// place in the list, -1 without memory; *group: new or the one of that name
int VN_metaSystemAddGroup(VN_MetaSystem *system, const char *name, metaGroup **group);
void VN_metaSystemValidateGroups(VN_MetaSystem *system);   // marks the members that are still below it
void VN_metaSystemResolveGroupName(VN_MetaSystem *system); // after reading
void vn_metaSystemDeleteGroup(VN_MetaSystem *system, metaGroup *group); // with its pairs
void vn_metaGroupAddBall(metaGroup *group, VN_Metaball *ball);          // out of its group before
void vn_metaGroupRemoveBall(metaGroup *group, VN_Metaball *ball);
void vn_metaSystemSetBlending(VN_MetaSystem *system, metaGroup *a, metaGroup *b, int blend);

// These answer with what followed the removed one in the list.
metaMember *vn_metaMemberRemove(metaGroup *group, metaMember *member);
metaUnblend *vn_metaUnblendRemove(VN_MetaSystem *system, metaUnblend *pair);

// target first, a copy of the source with all balls; models of type 7, not their systems
void VN_metaGroupCopy(__VN_Model *target, __VN_Model *source);

// changes matrix
void VN_metaballTraversePnts(VN_Metaball *ball, float matrix[4][4], int full, VN_PointFunc visit,
                             void **data);
void vn_metaballContourTraversePnts(VN_MetaSystem *system, const float matrix[4][4], VN_PointFunc visit,
                                    void **data);
void VN_readRuzaVaze(const char *path);              // without ".med", as the file box gives it
VN_Metaball *VN_metaballAllocate(__VN_Model *owner); // null without memory
VN_MetaSystem *VN_metaSystemAllocate();              // no owner yet: the caller sets it
VN_MetaSystem *vn_metaSystemCopy(VN_MetaSystem *system, __VN_Model *owner); // without its groups
void VN_metaSystemDispose(VN_MetaSystem **system); // empties it, clears the pointer; free the record yourself

// Brings the system's surface up to date, in the space of its model. What is too fine for the memory gets larger cells,
// and the user is told
void VN_metaSysGetSurface(VN_MetaSystem *system, int normals, int fine);
void vn_metaSystemDropSurface(VN_MetaSystem *system);
