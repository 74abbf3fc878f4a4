#pragma once

#include <stdint.h>
#include <vector>

enum VN_GrafType : int32_t;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct fcurve;
struct VN_ARelation;
struct VN_ElemDict;

// The animation of elements. A curve doesn't belong to the record that it animates. It is an element of ANIMATION, to
// which the animated element has a relation with the parameter's id and group. The curves of a hierarchy are saved in
// one animation file, which is an element of ANIMATION too and belongs to the root.
//
// All functions work on the current scene. Indexes are those of elements in their chapters.

// ---- The curves of an element

// Return the first curve, then the next until null. Only one search at a time is possible for an element and group
fcurve *VN_edFindFcv(__VN_Elem *elem, int group, int relid);
fcurve *VN_edFindNextFcv(__VN_Elem *elem, int group, int relid);
fcurve *VN_edFindRangeFcv(__VN_Elem *elem, int group, int first, int last); // relation ids
fcurve *VN_edFindRangeNextFcv(__VN_Elem *elem, int group, int first, int last);
// Returns their number, which is at most `limit`
int VN_edFindFcvs(__VN_Elem *elem, int group, int relid, int limit, fcurve **curves);

// The curves of x, y and z, which are told apart by their types; null for a missing one
void VN_getFcvTriplet(__VN_Elem *elem, fcurve **x, fcurve **y, fcurve **z, int group, int relid);
fcurve *VN_edGetFcvFromRelation(const VN_ARelation *rel); // the curve that switches the relation, or null

// VN_ELEMENT_WITH_OTHERS: also true if a model below it or a later brother is animated. VN_WITHOUT_INTEREST: a camera
// or spot light and its interest are checked separately
enum { VN_ELEMENT_ALONE, VN_ELEMENT_WITH_OTHERS }; // related
enum { VN_WITH_INTEREST, VN_WITHOUT_INTEREST };    // interest
int VN_edIsElementAnimated(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int related, int interest);
int vn_edIsAnimRootElemSelected(VN_ElemDict *dict); // 1: a root with an animation file is selected

// ---- Adding and removing curves

// Returns the index of the curve's new element, -1: refused. Afterwards the curve belongs to the scene; code that
// detaches the curve has to free it
int VN_edFcvAdd(fcurve *fcv, __VN_Elem *elem, int chapter, int index);

// The same with the curve's place among those of the relation, from 1; 0: the place follows from its type
int VN_edFcvInsert(fcurve *fcv, __VN_Elem *elem, int chapter, int index, int position);
void edElementFcvAdd(void *data, VN_GrafType type, fcurve *fcv); // finds the element by its record

// These only DETACH the curves of a record. Free them with VN_fcurveRemove. The curves are given by a range of relation
// ids, or by one id and the type of the curve; match: index among the curves of that type, from 1, 0: all
void VN_edFcvDispose(void *data, int chapter, int group, int first, int last);
void VN_edFcvFilterDispose(void *data, int chapter, int group, int relid, int fcvType, int match);

// These also free the curves, unless another element uses them
void vn_edFcvRemove(void *data, int chapter, int group, int first, int last);
void vn_edFcvRemoveCurve(void *data, int chapter, fcurve *fcv);

// Remove the curve that switches a relation, whose present state then stays; or all such curves for relations from and
// to the element
void vn_edRemoveSwitchCurve(VN_ARelation *relation, void *owner, int chapter);
void vn_edRemoveSwitchCurves(__VN_Elem *elem, int chapter);

// The first function also removes the elements of a model's clusters and lattices. The second one works on
// types that are switched on, and returns the number of curves
enum : int { VN_DETACH_CURVES, VN_FREE_CURVES }; // values of `remove`
void VN_edRemoveElemAnim(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int index, int remove);
int VN_elemdictResetElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int remove);
// After the relation was removed: clears the object's pointers to the path or deforming curve to which it led
void vn_itemRelaxRelationPtrs(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int relid);

void VN_modelResetAll(__VN_Model *model); // frees the curves of the model, its shapes, clusters and lattices
// mode 0: removes the curves of the relation; else the animation of fittings, clusters or shapes. Of fittings, only the
// f-curve types from first to last are removed, and only if *flag isn't 0. flag may be null
void VN_modelResetFcv(__VN_Model *model, int chapter, int group, int relid, int mode, int first, int last,
                      int *flag);
// These only free all curves of the material or texture: its values stay
void VN_modelResetMaterial(__VN_Model *unused, __VN_Material *material);
void VN_modelResetTexture(__VN_Model *unused, __VN_LclMap *texture);
void VN_modelResetTexture3D(__VN_Model *unused, __VN_Texture3D *texture);
void VN_modelResetShape(__VN_Model *model); // frees the shapes' curves, and all shapes but the first

// Frees the model's clusters, lattices and deformations by curves and surfaces, its links to waves and its path, and
// the curves of its shapes
void VN_modelResetGeomRelatedAnim(VN_ElemDict *unused, __VN_Model *model);

// ---- Animation files. A hierarchy has one while any part of it is animated

// After curves of the element were removed: frees the file if nothing in the hierarchy has curves. 0: no hierarchy root
int VN_edCheckAnimFileDispose(__VN_Elem *elem, int chapter);
int VN_edDisposeAnimFile(__VN_GrafNode *node); // by its node, which stays; 0: refused, the file is in use

// To be called after a rename. The first function calls the second one for the element, and for a model's shapes,
// clusters and lattices. prefix null: the prefix stays
void vn_edAnimElemChangeName(__VN_Elem *elem, int chapter, const char *oldName, const char *prefix,
                             const char *name);
void VN_edChapterAnimElemChangeName(__VN_Elem *elem, int chapter, const char *oldName, const char *prefix,
                                    const char *name);

// To be called after hierarchies were joined or after one was cut, when the elements have their new root. 0: nothing to
// do
int vn_edMergeAnimFiles(int chapter, int kept, int merged);
int vn_edSeparateAnimFiles(int chapter, int oldRoot, int newRoot, __VN_GrafNode *unused = nullptr);

// ---- Operations on all the animation of an element

using VN_FcurveOper = fcurve *(*)(fcurve *fcv, float value);

// The comments name the values that each operation takes; times are in seconds. VN_FCVOPER_OFFSET_AND_SCALE and
// VN_FCVOPER_FUNCTION first switch on all types of the chapter, the others work on types that are switched on
enum VN_FcvOperation {
    VN_FCVOPER_HAS_STRUCTURE_KEY = 20, // from, to
    VN_FCVOPER_OFFSET_AND_SCALE,       // start, pivot, end, offset, scale: vn_fcurveOffsetAndScale
    VN_FCVOPER_KEYS_ON_FRAMES,         // from, to
    VN_FCVOPER_FRAME_STRETCH,          // frames: start, end, count, step, insert: vn_fcvFrameStretch
    VN_FCVOPER_FUNCTION                // the function's value
};

// HAS_STRUCTURE_KEY returns 1 if a curve has such a key, the others if there were curves to work on
int VN_elemdictActiveFcvOper(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int oper,
                             VN_FcurveOper function, float v1 = 0, float v2 = 0, float v3 = 0, float v4 = 0,
                             float v5 = 0);

// Calls the function for the curves of a model, of its shapes, clusters and lattices, and of its materials and textures
void VN_modelAFunction(VN_FcurveOper function, __VN_Model *model, float value);

// Moves all keys of the scene or of the selection. Keys between `start` and `end` are scaled about the pivot, all
// others move like the nearer end. `offset` is in SECONDS. Returns false if trajectories weren't changed because they
// would have to be stretched
bool vn_sequenceOffsetAndScale(int all, int start, int pivot, int end, float offset, float scale);
std::vector<__VN_Elem *> vn_elemsOfSelection(); // the elements whose keys are moved for the selection

// 1: the element or a part of it has keys
int vn_elemdictValidFcurve(VN_ElemDict *dict, __VN_Elem *elem, int chapter);
// Selects the curves of the element. Returns how many of them were added to the editor
int vn_elemdictSelectElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index);

// Finds the next or previous key of the element. *best: frame of the nearest key so far, which the function may
// improve. 1: there is such a key. wrap 1: continues at the start after the end of the range. dope 1: only curves that
// the dope sheet shows
int VN_edNextKeyElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int forward, int wrap,
                         int dope, int *best);
int vn_fcvNextBestKey(fcurve *fcv, int forward, int wrap, int start, int end, int *best); // of one curve
// Marks the nodes that have a key at this time. all 0: only selected nodes; dope 1: for models, only keys that the
// character tools change
void VN_sceneKeySetColor(float time, int all, int dope);
inline void vn_markKeyedNodes(float time)
{
    VN_sceneKeySetColor(time, /*all=*/1, /*dope=*/0);
}

// ---- Copies

// Copies the types that are switched on; returns the number of curves
int VN_elemdictCopyElemAnim(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to, int chapter, int fromIndex,
                            int toIndex);
void vn_singleFcurveCopy(__VN_Elem *from, __VN_Elem *to, int toIndex, int relid);
void VN_tripleFcurveCopy(__VN_Elem *from, __VN_Elem *to, int toIndex, int relid); // x, y and z, or nothing

// Copy all f-curves of another object
void vn_materialLoadFcurves(__VN_Material *to, __VN_Material *from);
void VN_modelLoadFcurveMaterial(__VN_Model *to, __VN_Model *from);
void VN_texture2DLoadFcurveAll(__VN_LclMap *to, __VN_LclMap *from);
void VN_texture3DLoadFcurveAll(__VN_Texture3D *to, __VN_Texture3D *from);

// Models that stretch with their speed need plotted speeds. Asks the user whether to go on without them. 0: the user
// stops
int VN_warningIfPlottingRequired(VN_ElemDict *dict);
