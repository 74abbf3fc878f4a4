#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct fcurve;
struct VN_AnimPivotData;
struct VN_ARelation;
struct VN_Camera;
struct vn_CurveTarget;
struct VN_ElemDict;
struct VN_ElemList;
struct VN_RelDict;
struct VN_UpdElem;
struct VN_UpdIndex;
struct VN_UpdNode;
struct VN_Vector;

// A scene at a time. What depends on what stands in the relations of the elements: a model on its curves, on its
// father, on whatever constrains it. The sort turns them into an update list, in which each element comes after all
// that it reads; to evaluate the scene is to run through that list once. Only parts of what rests on a plane may have their
// turn again: see updlist/resting.h.
//
//     VN_sceneUpdateItems(seconds, 1, nullptr, 0);    // sorts if relations have changed, then evaluates
//     VN_modelUpdate(model, seconds, nullptr);        // one model and what it needs

// A dictionary has two, one of the whole scene and one of a single element or selection; the scene API and a channel
// run have their own. VN_updlistInit or all zero makes an empty one; VN_updlistDispose frees the nodes with their
// inputs and pivotData
struct VN_UpdList {
    int32_t count;
    // in the order of evaluation; with VN_viewerUpdOpt 4 one of chapter -1 stands behind the last
    VN_UpdNode *nodes;
    int32_t dirty;      // = 1; sort again before use
    int32_t changes;    // VN_ElemDict::changes at the sort
    VN_UpdIndex *index; // private: made when first asked for, null again when nodes come or go
};

// One relation of one element, or all of one type that belong together
struct VN_UpdNode {
    int32_t chapter;
    int32_t group;    // VN_RelGroup: chooses the handlers
    int32_t element;  // the evaluated element
    int32_t visit;    // private: which group of relations made it, as the sort numbers them
    void *object;     // link: its record
    int32_t relation; // relation id or VN_UPD_...
    int32_t nbInputs;
    VN_UpdElem *inputs;          // in relation order; a model linked in two groups stands there twice
    int32_t active;              // = 1; or that of the relation with data
    int32_t carrier;             // private: the model on a plane whose rest it has to see; -1 none
    void *data;                  // link: the relation's data
    VN_AnimPivotData *pivotData; // owned
};

// What a node reads
struct VN_UpdElem {
    int32_t chapter, group, element; // group of the relation at this end
    int32_t active;
    void *object;                 // link
    fcurve *activation;           // link or null: switches the relation on and off over time
    const vn_CurveTarget *target; // of a curve: what it writes, found when the list is made; null: nothing
};

// Steps that the sort adds by itself
enum VN_UpdStep : int32_t {
    VN_UPD_MODEL_MATRICES = -100, // the model's place in the world, from its local values
    VN_UPD_WAVE_MATRICES = -101,  // that of a wave's icon
    VN_UPD_END_OF_GEOMETRY = -200
};

// What the geometry steps of a model leave for its VN_UPD_END_OF_GEOMETRY: nothing; a branch deformation ran; a node
// deformation or the cluster constraint ran; a quick stretch ran; the cluster constraint with matrices ran
enum VN_UpdPostInfo : int32_t {
    VN_UPDPOST_NONE,
    VN_UPDPOST_BRANCH,
    VN_UPDPOST_NODE,
    VN_UPDPOST_QUICK_STRETCH,
    VN_UPDPOST_CLUSTER_CENTRE
};

extern int32_t vn_renderPass;      // 1 while a camera was given
extern int32_t VN_updateSelection; // 1: selected elements only; whoever sets it puts it back

// ---- Evaluation. Times are seconds

// camera: the render's, null without one; copyBack 1: it becomes a copy of the animated scene camera
void VN_sceneUpdateItems(float time, int unused, VN_Camera *camera, int copyBack);
void VN_sceneUpdate(float time); // for the views: moves the frame slider too, unless vn_getRefreshObj says 0
void VN_sceneFrameUpdate(int frame); // VN_frameCurrent stays
int vn_getRefreshObj();              // = 1; 0: a new frame evaluates nothing
void vn_setRefreshObj(int on);

void VN_itemUpdate(int chapter, int index, float time); // one element and what it depends on
void VN_modelUpdate(__VN_Model *model, float time, __VN_GrafNode *unused);
int VN_updateGeometryRelation(); // after modelling edits; 1 updated and redrawn

void VN_sceneUpdateTopolist(); // sorts the scene's list if need be; tells the user of a cycle
void VN_updListUpdate(VN_UpdList *list, float time);
void vn_updNodeUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post); // post may be null

// Of the evaluation under way, which may lie between frames; without one that of the current frame
float vn_evaluatedTime();

// 0: the node has nothing to do then. *localTime: the time to evaluate it at, which stands still while it is
// switched off
int VN_checkActiveTime(VN_UpdNode *node, float time, float *localTime);

// 1 on; *switchTime: when it was switched so
int VN_activationFcvCheckTime(fcurve *fcv, float time, float *switchTime, int unused);

// Mass of chains that ask for it; kinematic 1: speeds of all models that record them
void VN_sceneUpdateDynamics(int kinematic);

// ---- Lists

void VN_updlistInit(VN_UpdList *list);
void VN_updlistDispose(VN_UpdList *list); // empties it, the record stays

// Takes the inputs over. withData: the relation whose data the node gets, or null. Without memory 0 and a dirty list
int vn_updlistAddNode(VN_UpdList *list, int chapter, int index, __VN_Elem *elem, int relation,
                      const VN_ARelation *withData, int group, int nbInputs, VN_UpdElem *inputs);

// The array, one longer
VN_UpdElem *vn_updlistAddArgument(VN_UpdElem *inputs, int *count, const VN_ARelation *rel, void *object,
                                  fcurve *activation);

// the next node of that object and relation; cursor from 0, null: the first one
VN_UpdNode *VN_edFindUpdateNode(VN_UpdList *list, void *object, int relation, int *cursor);
void vn_updListSetCurrent(VN_UpdList *list);
VN_UpdList *VN_updListGetCurrent(); // being evaluated, or the last one
void VN_updlistDump(VN_ElemDict *dict, VN_RelDict *reldict, VN_UpdList *list, int verbose); // standard output
void VN_elemdictTopoSortDump(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, int verbose);

// ---- The sort. `dict` must be the current one. walkOnly 1 only looks for cycles; group -1: all

// 1; a clean list is left as it is. 0: a cycle, and the list, still dirty, ends there
int VN_elemdictTopoSort(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, int walkOnly,
                        int selectedOnly);

// The same into localUpdList: what one element needs, or the selected ones with all that depends on them. These
// become `selected` too. While the scene's list is clean, an element's part is taken from there: that costs what it
// holds, where a sort looks at the whole scene
int VN_elemdictTopoSortElement(VN_RelDict *reldict, VN_ElemDict *dict, int chapter, int index, int group,
                               int walkOnly);
int VN_elemdictTopoSortSelectedElements(VN_RelDict *reldict, VN_ElemDict *dict, int group, int implicit,
                                        int walkOnly);
int VN_elemdictCheckCycle(VN_RelDict *reldict, VN_ElemDict *dict); // 1 a cycle; a clean list has none

// The same once an element of a sound scene has got a relation: only what hangs on it can close a cycle, and where nothing
// of that is what it reads, the scene needs no look
int vn_elemdictClosesCycle(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *changed);
void VN_elemdictUpdListSetDirty(VN_ElemDict *dict);
void VN_relTopoSortInit(VN_ElemDict *dict,
                        int forward); // clears marks and search positions; no sort needs it

// One node for each relation, or run of them, of one group: what the element depends on, what depends on it
void VN_elemdictGetAffectedByRelations(VN_ElemDict *dict, int chapter, int index, int group,
                                       VN_UpdList *list);
void VN_elemdictGetAffectsRelations(VN_ElemDict *dict, int chapter, int index, int group, VN_UpdList *list);

// Hierarchy order of a chapter, sons before their father
void VN_elemdictSortHierElements(VN_ElemDict *dict, int chapter);

// The head of an element's hierarchy; null: no such element, or none that heads it
__VN_Elem *VN_elemdictFindRoot(VN_ElemList *list, int index, int *root);

// ---- Handlers that others call too

// mode: VN_ConstraintMode, -1 from the list
void vn_animModelConstraintUpdate(VN_UpdNode *node, float time, int mode);
void vn_animModelSymConstrUpdate(VN_UpdNode *node, float time, int mode);

// move may be null
void vn_animModelPlaneConstrUpdate(VN_UpdNode *node, float time, int mode, const VN_Vector *move);

// Clusters follow models, in the working copy, which is there. withMatrix 0: their points meet in the model's place
void VN_animMdlClusterCnsUpdate(VN_UpdNode *node, int withMatrix, float time);

// world position; other types: untouched
void VN_constrLocation(void *data, VN_GrafType type, VN_Vector *out);
void vn_animPathUpdate(VN_UpdNode *node, float time);

// point in and out: from the path's axes into those of the model's translation
void vn_modelComputePathTranslation(__VN_Model *model, __VN_Model *path, VN_Vector *point);
VN_Vector vn_modelPlaceOnPath(const __VN_Model *model,
                              const __VN_Model *path); // back: where the path has to pass

// A model's matrices, with all below it that has no turn of its own
void VN_animTransfoUpdate(VN_UpdNode *node, float time);
int vn_modelIsEvaluated(
    const __VN_Model *model);        // 1: when the scene is evaluated, something is done with it itself
int VN_modelMove(__VN_Model *model); // 1: it has curves that move or deform it
int VN_modelConstraintMove(__VN_Model *model);

// evaluates at VN_frameCurrent and redraws all; without a screen only evaluates: the renderer
// relies on it
void VN_sceneRefresh();
void VN_sceneRefreshSelection(); // evaluates, and draws what is selected
