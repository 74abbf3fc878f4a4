#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;
enum VN_UpdPostInfo : int32_t;
struct VN_AnimPivotData;
struct VN_Camera;
struct VN_ElemDict;
struct VN_RelDict;
struct VN_UpdElem;
struct VN_UpdList;
struct VN_UpdNode;
struct VN_Vector;
struct __VN_GrafNode;
struct __VN_Model;
struct fcurve;

// nodes in evaluation order. A dictionary holds two, the scene API one for each scene, a channel
// run two. VN_updlistInit; VN_updlistDispose frees the nodes with their inputs and pivotData
struct VN_UpdList {
    int32_t count;
    VN_UpdNode *nodes; // VN_elemdictTopoSort adds a sentinel of chapter -1 behind the last
    int32_t dirty;     // = 1; sort again before use.
};

struct VN_UpdNode {
    int32_t chapter;
    int32_t group;   // (VN_RelGroup)
    int32_t element; // the evaluated element
    void *object;    // link: its record; VN_defaultControl for render settings.
    // or a pseudo-relation: -100 model transformation, -101 wave transformation, -200 end of a
    // model's geometry, -400 picture list of a 2D texture
    int32_t relation;
    int32_t nbInputs;
    // in relation order; a model linked in two groups stands there twice (29 reads input 2i).
    VN_UpdElem *inputs;
    int32_t active;              // = 1; or that of the relation with data
    void *data;                  // link: the relation's data
    VN_AnimPivotData *pivotData; // owned.
};

// one input
struct VN_UpdElem {
    int32_t chapter, group, element; // group = link kind
    void *object;                    // link
    int32_t active;
    fcurve *activation; // link or null
};

// passed by address through one evaluation of a list: nothing; branch deformation ran; node
// deformation or cluster constraint; relation 239; relation 247 or matrix form of the cluster
// constraint
enum VN_UpdPostInfo : int32_t {
    VN_UPDPOST_NONE,
    VN_UPDPOST_BRANCH,
    VN_UPDPOST_NODE,
    VN_UPDPOST_QUICK_STRETCH,
    VN_UPDPOST_CLUSTER_CENTRE
};

// Current list: VN_UpdList*
// Evaluation switch: int32_t = 1
extern int32_t vn_renderPass;      // 1 while a camera was given
extern int32_t VN_updateSelection; // owns it; selected elements only

void VN_updlistInit(VN_UpdList *list);
void VN_updlistDispose(VN_UpdList *list); // empties it, the record stays
void VN_updlistDump(VN_ElemDict *dict, VN_RelDict *reldict, VN_UpdList *list, int verbose);

// next node of that object and relation; cursor from 0, may be null: the first one
VN_UpdNode *VN_edFindUpdateNode(VN_UpdList *list, void *object, int relation, int *cursor);
void vn_updListSetCurrent(VN_UpdList *list);
VN_UpdList *VN_updListGetCurrent();                      // being evaluated, or the last one
void VN_relTopoSortInit(VN_ElemDict *dict, int forward); // clears the marks

// 0 a cycle; a clean list is left as it is
int VN_elemdictTopoSort(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, int walkOnly,
                        int selectedOnly);

// into localUpdList; group -1 all
int VN_elemdictTopoSortElement(VN_RelDict *reldict, VN_ElemDict *dict, int chapter, int index, int group,
                               int walkOnly);

// likewise
int VN_elemdictTopoSortSelectedElements(VN_RelDict *reldict, VN_ElemDict *dict, int group, int implicit,
                                        int walkOnly);

// 1 a cycle; looks only when the list is dirty
int VN_elemdictCheckCycle(VN_RelDict *reldict, VN_ElemDict *dict);
void VN_elemdictUpdListSetDirty(VN_ElemDict *dict);
void VN_elemdictSortHierElements(VN_ElemDict *dict, int chapter);
int vn_getRefreshObj(); // evaluation switch
void vn_setRefreshObj(int on);

// camera null but for a render
void VN_sceneUpdateItems(float time, int unused, VN_Camera *camera, int copyBack);
void VN_sceneUpdate(float time);     // obeys the switch; moves the frame slider
void VN_sceneFrameUpdate(int frame); // VN_frameCurrent stays
void VN_sceneUpdateTopolist();
void VN_itemUpdate(int chapter, int index, float time); // one element and what it depends on
void VN_modelUpdate(__VN_Model *model, float time, __VN_GrafNode *unused);
void VN_updListUpdate(VN_UpdList *list, float time);
void vn_updNodeUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post);
int VN_checkActiveTime(VN_UpdNode *node, float time, float *localTime); // evaluate at *localTime

// 1 on; *switchTime: a time, not the value
int VN_activationFcvCheckTime(fcurve *fcv, float time, float *switchTime, int unused);
void VN_sceneUpdateDynamics(int kinematic);
int VN_updateGeometryRelation(); // after modelling edits; 1 updated and redrawn

// modes: constraint.h, -1 from the list; as the next two
void vn_animModelConstraintUpdate(VN_UpdNode *node, float time, int mode);
void vn_animModelSymConstrUpdate(VN_UpdNode *node, float time, int mode);

// move may be null
void vn_animModelPlaneConstrUpdate(VN_UpdNode *node, float time, int mode, const VN_Vector *move);

// post may be null
void VN_animMdlClusterCnsUpdate(VN_UpdNode *node, int onlyPlain, int deform, VN_UpdPostInfo *post,
                                float time);

// world position; other types: untouched
void VN_constrLocation(void *data, VN_GrafType type, VN_Vector *out);
void vn_animPathUpdate(VN_UpdNode *node, float time);

// point in and out
void vn_modelComputePathTranslation(__VN_Model *model, __VN_Model *path, VN_Vector *point);
void VN_animTransfoUpdate(VN_UpdNode *node, float time);
int VN_modelMove(__VN_Model *model); // it has curves that move or deform it
int VN_modelConstraintMove(__VN_Model *model);
