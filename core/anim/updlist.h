#pragma once

#include <stdint.h>

#include "core/database/object_of.h"

enum VN_GrafType : int32_t;
class vn_ManyFollowers;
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

// Evaluating the scene at a time. Elements depend on what they are related to: a model on its curves, on its father, on
// all that constrains it. Sorting turns these relations into an update list, in which each element comes after all that
// it reads. Evaluating the scene means going through that list once. Only parts of models that rest on a plane may be
// evaluated again: see updlist/resting.h.
//
//     VN_sceneUpdateItems(seconds);                   // sorts if relations have changed, then evaluates
//     VN_modelUpdate(model, seconds, nullptr);        // one model and what it needs

// A dictionary has two lists, one for the whole scene and one for a single element or selection. The scene API and a
// channel run have lists of their own. VN_updlistInit or zeroing makes an empty list; VN_updlistDispose frees the nodes
// with their inputs and pivotData
struct VN_UpdList {
    int32_t count;
    // In the order of evaluation. If VN_viewerUpdOpt has bit 0x4, a node with chapter -1 follows the last one
    VN_UpdNode *nodes;
    int32_t dirty;      // = 1; the list has to be sorted before use
    int32_t changes;    // VN_ElemDict::changes at the sort
    VN_UpdIndex *index; // private: made when it is first needed, and dropped when nodes are added or removed
};

// One relation of an element, or all relations of a type that are evaluated together. "link" marks pointers to what the
// scene owns
struct VN_UpdNode {
    int32_t chapter;
    int32_t group;    // VN_RelGroup, by which the handler is chosen
    int32_t element;  // the element to evaluate
    int32_t visit;    // private: number of the group of relations, in the order of the sort's visits
    void *object;     // link: the element's record; read it with vn_modelOf(node) and the like
    int32_t relation; // relation id or VN_UPD_...
    int32_t nbInputs;
    VN_UpdElem *inputs;          // in the order of the relations; a model related in two groups occurs twice
    int32_t active;              // = 1; or the state of the relation that has the data
    int32_t carrier;             // private: the model on a plane whose final place the node needs; -1: none
    int32_t isWanted;            // 1: evaluated even if it is a hidden model that nothing depends on
    void *data;                  // link: the relation's data
    VN_AnimPivotData *pivotData; // owned
};

// One thing that a node reads
struct VN_UpdElem {
    int32_t chapter, group, element; // `group` is that of the relation at this end
    int32_t active;
    void *object;                 // link
    fcurve *activation;           // link: curve that switches the relation on and off over time, or null
    const vn_CurveTarget *target; // for a curve: what it writes, found when the list is made; null: nothing
};

// For vn_modelOf(node), vn_curveOf(input) and the like
template <class Object, VN_ChapKind... kinds>
Object *vn_objectOf(const VN_UpdElem &input)
{
    return ((input.chapter == VN_cid.id[kinds]) || ...) ? static_cast<Object *>(input.object) : nullptr;
}
template <class Object, VN_ChapKind... kinds>
Object *vn_objectOf(const VN_UpdNode *node)
{
    const bool fits = node && ((node->chapter == VN_cid.id[kinds]) || ...);
    return fits ? static_cast<Object *>(node->object) : nullptr;
}

// Steps that aren't relations, which the sort adds
enum VN_UpdStep : int32_t {
    VN_UPD_MODEL_MATRICES = -100, // computes the model's global values from its local ones
    VN_UPD_WAVE_MATRICES = -101,  // the same for the icon of a wave
    VN_UPD_END_OF_GEOMETRY = -200
};

// What the geometry steps of a model report to its VN_UPD_END_OF_GEOMETRY
enum VN_UpdPostInfo : int32_t {
    VN_UPDPOST_NONE,
    VN_UPDPOST_BRANCH, // a branch deformation
    VN_UPDPOST_NODE,   // a node deformation or the cluster constraint
    VN_UPDPOST_QUICK_STRETCH,
    VN_UPDPOST_CLUSTER_CENTRE // the cluster constraint with matrices
};

extern int32_t vn_renderPass;      // 1 during an evaluation for a camera of a render
extern int32_t VN_updateSelection; // 1: evaluates only selected elements; restore the former value

// ---- Evaluation. Times are seconds

// camera: that of the render, or null. copyBack 1: it becomes a copy of the animated scene camera
void VN_sceneUpdateItems(float time, int unused = 1, VN_Camera *camera = nullptr, int copyBack = 0);
// Moves the frame slider, then evaluates unless vn_evaluationIsEnabled() is 0
void VN_sceneUpdate(float time);
void VN_sceneFrameUpdate(int frame); // doesn't change VN_frameCurrent
int vn_evaluationIsEnabled();        // = 1; 0: new frames aren't evaluated
void vn_enableEvaluation(int on);

void VN_itemUpdate(int chapter, int index, float time); // evaluates one element and what it depends on
void VN_modelUpdate(__VN_Model *model, float time, __VN_GrafNode *unused = nullptr);
int VN_updateGeometryRelation(); // after the user has edited geometry; 1: updated and drawn again

void VN_sceneUpdateTopolist(); // sorts the scene's list if it has to be; tells the user if there is a cycle
void VN_updListUpdate(VN_UpdList *list, float time);
void vn_updNodeUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post); // post may be null

// The time of the present evaluation, which may be between frames. Outside of evaluations that of the current frame
float vn_evaluatedTime();
bool vn_isEvaluating(); // the scene, or what depends on the items that the user moves

// Returns 0 if the node has nothing to do. *localTime: the time at which to evaluate it, which stands still while the
// relation is switched off
int VN_checkActiveTime(VN_UpdNode *node, float time, float *localTime);

// Returns 1 if the relation is on; *switchTime: when it was switched to its present state
int VN_activationFcvCheckTime(fcurve *fcv, float time, float *switchTime, int unused = 0);

// Updates the mass of chains that need it. kinematic 1: also the speeds of all models that record them
void VN_sceneUpdateDynamics(int kinematic);

// ---- Lists

void VN_updlistInit(VN_UpdList *list);
void VN_updlistDispose(VN_UpdList *list); // frees the content, not the record

// Adds a node, which owns `inputs` afterwards. withData: the relation whose data the node refers to, or null. Without
// memory it returns 0 and marks the list as dirty
int vn_updlistAddNode(VN_UpdList *list, int chapter, int index, __VN_Elem *elem, int relation,
                      const VN_ARelation *withData, int group, int nbInputs, VN_UpdElem *inputs);

// Returns the array with another input at its end
VN_UpdElem *vn_updlistAddArgument(VN_UpdElem *inputs, int *count, const VN_ARelation *rel, void *object,
                                  fcurve *activation);

// Returns the next node of the object and relation. The cursor starts at 0; null: returns the first node
VN_UpdNode *VN_edFindUpdateNode(VN_UpdList *list, void *object, int relation, int *cursor);
void vn_updListSetCurrent(VN_UpdList *list);
VN_UpdList *VN_updListGetCurrent(); // the list that is being evaluated, or was evaluated last
void VN_updlistDump(VN_ElemDict *dict, VN_RelDict *reldict, VN_UpdList *list, int verbose); // standard output

// The lists that are printed whenever they are used, to show why something moves. The editor sets them while the user
// holds the keys for it.
struct vn_PrintedLists {
    bool ofScene, ofSelection;
};
extern vn_PrintedLists vn_printedLists;
void VN_elemdictTopoSortDump(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, int verbose);

// ---- Sorting. `dict` must be the current one

enum { VN_ALL_GROUPS = -1 };                // group
enum { VN_MAKE_LIST, VN_ONLY_FIND_CYCLES }; // walkOnly
enum { VN_SORT_SCENE, VN_SORT_SELECTED };   // selectedOnly

// Returns 1; a clean list isn't sorted again. Returns 0 for a cycle; then the list ends there and stays dirty
int VN_elemdictTopoSort(VN_RelDict *reldict, VN_ElemDict *dict, VN_UpdList *list, int walkOnly,
                        int selectedOnly);

// These sort into localUpdList: what one element needs, or the selected elements with all that depends on them, which
// are marked as `selected` too. implicit 1: also by dependencies that aren't stored as relations. While the scene's
// list is clean, the nodes for one element are taken from it, which is much faster than sorting the whole scene
int VN_elemdictTopoSortElement(VN_RelDict *reldict, VN_ElemDict *dict, int chapter, int index, int group,
                               int walkOnly);
int VN_elemdictTopoSortSelectedElements(VN_RelDict *reldict, VN_ElemDict *dict, int group, int implicit,
                                        int walkOnly);
int VN_elemdictCheckCycle(VN_RelDict *reldict, VN_ElemDict *dict); // 1: has a cycle; a clean list has none

// Checks a scene without cycles after an element got a new relation. Only elements that depend on `changed` can close a
// cycle. If it reads none of them, the rest of the scene isn't checked. followers: many_followers.h
bool vn_elemdictClosesCycle(VN_RelDict *reldict, VN_ElemDict *dict, __VN_Elem *changed,
                            const vn_ManyFollowers *followers = nullptr);
void VN_elemdictUpdListSetDirty(VN_ElemDict *dict);
// Clears marks and search positions; sorting doesn't need it
void VN_relTopoSortInit(VN_ElemDict *dict, int forward);

// Make a list with one node for each relation, or for several of a kind, in one group: what the element depends on, or
// what depends on it
void VN_elemdictGetAffectedByRelations(VN_ElemDict *dict, int chapter, int index, int group,
                                       VN_UpdList *list);
void VN_elemdictGetAffectsRelations(VN_ElemDict *dict, int chapter, int index, int group, VN_UpdList *list);

// Sorts a chapter by hierarchies, with sons before their father
void VN_elemdictSortHierElements(VN_ElemDict *dict, int chapter);

// Returns the root of an element's hierarchy; null: there is no such element, or its root is missing
__VN_Elem *VN_elemdictFindRoot(VN_ElemList *list, int index, int *root);

// ---- Handlers that other sources call too

// mode: the VN_ConstraintMode of what the user is doing; -1: the scene is evaluated
void vn_animModelConstraintUpdate(VN_UpdNode *node, float time, int mode);
void vn_animModelSymConstrUpdate(VN_UpdNode *node, float time, int mode);

// move: how far the user has moved the model, or null
void vn_animModelPlaneConstrUpdate(VN_UpdNode *node, float time, int mode = -1,
                                   const VN_Vector *move = nullptr);

// Moves clusters to the models that constrain them, in the working copy, which must exist. withMatrix 0: all points of
// a cluster go to the model's position
void VN_animMdlClusterCnsUpdate(VN_UpdNode *node, int withMatrix, float time);

// Returns the position in the world; does nothing for other types of nodes
void VN_constrLocation(void *data, VN_GrafType type, VN_Vector *out);
void vn_animPathUpdate(VN_UpdNode *node, float time);

// Converts a point from the axes of the path to those of the model's translation
void vn_modelComputePathTranslation(__VN_Model *model, __VN_Model *path, VN_Vector *point);
// The reverse: where the path has to pass
VN_Vector vn_modelPositionOnPath(const __VN_Model *model, const __VN_Model *path);

// Updates the matrices of a model and of all models below that have no node of their own
void VN_animTransfoUpdate(VN_UpdNode *node, float time);
bool vn_modelIsEvaluated(const __VN_Model *model); // true: the evaluation of the scene has a node for it
int VN_modelMove(__VN_Model *model);               // 1: it has curves that move or deform it
int VN_modelConstraintMove(__VN_Model *model);

// For commands that have changed something: evaluates the scene at VN_frameCurrent, and shows it. Values that the user
// has set there without a key stay
void VN_sceneRefresh();
