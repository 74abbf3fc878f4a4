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

// The animation of elements. A curve does not hang on the record that it animates: it is an element of ANIMATION, to
// which the animated element has a relation, by the parameter's id and group. The curves of a hierarchy are saved in one
// animation file, an element of ANIMATION too, which belongs to the root.
//
// All work on the current scene. Indexes are those of elements in their chapters.

// ---- The curves of an element

// First, then next until null. Of one element and group only one search at a time
fcurve *VN_edFindFcv(__VN_Elem *elem, int group, int relid);
fcurve *VN_edFindNextFcv(__VN_Elem *elem, int group, int relid);
fcurve *VN_edFindRangeFcv(__VN_Elem *elem, int group, int first, int last); // relation ids
fcurve *VN_edFindRangeNextFcv(__VN_Elem *elem, int group, int first, int last);
int VN_edFindFcvs(__VN_Elem *elem, int group, int relid, int limit,
                  fcurve **found); // how many, at most limit

// Those of x, y and z, told apart by their types; a missing one is null
void VN_getFcvTriplet(__VN_Elem *elem, fcurve **x, fcurve **y, fcurve **z, int group, int relid);
fcurve *VN_edGetFcvFromRelation(const VN_ARelation *rel); // the curve that switches it on and off, or null

// related 1: or a model below it, or a later brother. interest 1: a camera or spot light and its interest each by their
// own curves
int VN_edIsElementAnimated(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int related, int interest);
int vn_edIsAnimRootElemSelected(VN_ElemDict *dict); // 1: a selected root has an animation file

// ---- Curves come and go

// The index of the curve's new element, -1 refused. The scene has the curve then, but whoever takes it out frees it
int VN_edFcvAdd(fcurve *fcv, __VN_Elem *elem, int chapter, int index);

// The same with its place among the curves of the relation, from 1; 0: as the curve's type says
int VN_edFcvInsert(fcurve *fcv, __VN_Elem *elem, int chapter, int index, int place);
void edElementFcvAdd(void *data, VN_GrafType type, fcurve *fcv); // to the element of a record

// These only DETACH the curves of a record: free them after, by VN_fcurveRemove. By relation ids, or by one of them and
// the type of the curve; match: which one of a row of that type, from 1, 0 all
void VN_edFcvDispose(void *data, int chapter, int group, int first, int last);
void VN_edFcvFilterDispose(void *data, int chapter, int group, int relid, int fcvType, int match);

// These are freed too, but for those that another element uses
void vn_edFcvRemove(void *data, int chapter, int group, int first, int last);
void vn_edFcvRemoveCurve(void *data, int chapter, fcurve *fcv);

// The curve that switches a relation, which then acts as it is set; or all those of relations from and to the element
void vn_edRemoveSwitch(VN_ARelation *relation, void *owner, int chapter);
void vn_edRemoveSwitches(__VN_Elem *elem, int chapter);

// remove 0: only detached. The second works on the types switched on, and tells how many curves it met
void VN_edRemoveElemAnim(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int index, int remove);
int VN_elemdictResetElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int remove);
void vn_itemRelaxRelationPtrs(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int relid);

void VN_modelResetAll(__VN_Model *model);
void VN_modelResetFcv(__VN_Model *model, int chapter, int group, int relid, int mode, int first, int last,
                      int *flag); // flag may be null
void VN_modelResetMaterial(__VN_Model *unused, __VN_Material *material);
void VN_modelResetTexture(__VN_Model *unused, __VN_LclMap *texture);
void VN_modelResetTexture3D(__VN_Model *unused, __VN_Texture3D *texture);
void VN_modelResetShape(__VN_Model *model);

// shapes, clusters, lattice, fittings, waves, path
void VN_modelResetGeomRelatedAnim(VN_ElemDict *unused, __VN_Model *model);

// ---- Animation files. A hierarchy has one while any of it is animated

int VN_edCheckAnimFileDispose(__VN_Elem *elem, int chapter); // after curves have gone; 0 no hierarchy root
int VN_edDisposeAnimFile(__VN_GrafNode *node); // by its node, which stays; 0 refused: it is in use

// After a rename. The first also renames what a model has for its shapes, clusters and lattices. prefix null: it stays
void vn_edAnimElemChangeName(__VN_Elem *elem, int chapter, const char *oldName, const char *prefix,
                             const char *name);
void VN_edChapterAnimElemChangeName(__VN_Elem *elem, int chapter, const char *oldName, const char *prefix,
                                    const char *name);

// After hierarchies were joined, and after one was cut, once the elements know their new root. 0 nothing to do
int vn_edMergeAnimFiles(int chapter, int kept, int merged);
int vn_edSeparateAnimFiles(int chapter, int oldRoot, int newRoot, __VN_GrafNode *unused);

// ---- Operations on all the animation of an element

using VN_FcurveOper = fcurve *(*)(fcurve *fcv, float value);

// With the values that they take; times are seconds. The second and the last switch on the types of the chapter, the
// others work on those that are on
enum VN_FcvOperation {
    VN_FCVOPER_HAS_STRUCTURE_KEY = 20, // from, to
    VN_FCVOPER_OFFSET_AND_SCALE,       // start, pivot, end, offset, scale: vn_fcurveOffsetAndScale
    VN_FCVOPER_KEYS_ON_FRAMES,         // from, to
    VN_FCVOPER_FRAME_STRETCH,          // frames: start, end, count, step, insert: vn_fcvFrameStretch
    VN_FCVOPER_FUNCTION                // the function's value
};

// 1: some curve has such a key; or, for the others, there were curves to work on
int VN_elemdictActiveFcvOper(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int oper,
                             VN_FcurveOper function, float v1, float v2, float v3, float v4, float v5);

// The function on the curves of a model, its shapes, clusters and lattices, its materials and textures
void VN_modelAFunction(VN_FcurveOper function, __VN_Model *model, float value);

// Moves all keys of the scene, or of what is selected: those between two frames are scaled about the pivot, the others
// follow the nearer end. offset in SECONDS. False: trajectories that would be stretched stay at their frames
bool vn_sequenceOffsetAndScale(int all, int start, int pivot, int end, float offset, float scale);
std::vector<__VN_Elem *> vn_elemsOfSelection(); // whose keys it moves then

int vn_elemdictValidFcurve(VN_ElemDict *dict, __VN_Elem *elem,
                           int chapter); // 1 it or what belongs to it has keys
int vn_elemdictSelectElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter,
                              int index); // curves put into the editor

// The next key of the element, or the one before. *best: the nearest frame so far, in and out; 1 it has such a key. wrap
// 1: behind the end of the range it goes on at the start. dope 1: of the curves that the dope sheet shows
int VN_edNextKeyElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int forward, int wrap,
                         int dope, int *best);
int vn_fcvNextBestKey(fcurve *fcv, int forward, int wrap, int start, int end, int *best); // of one curve
void VN_sceneKeySetColor(float time, int all, int dope); // marks the nodes that have a key then

// ---- Copies

// of the types switched on; how many
int VN_elemdictCopyElemAnim(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to, int chapter, int fromIndex,
                            int toIndex);
void vn_singleFcurveCopy(__VN_Elem *from, __VN_Elem *to, int toIndex, int relid);
void VN_tripleFcurveCopy(__VN_Elem *from, __VN_Elem *to, int toIndex, int relid); // x, y and z, or nothing

// All f-curves of another one
void vn_materialLoadFcurves(__VN_Material *to, __VN_Material *from);
void VN_modelLoadFcurveMaterial(__VN_Model *to, __VN_Model *from);
void VN_texture2DLoadFcurveAll(__VN_LclMap *to, __VN_LclMap *from);
void VN_texture3DLoadFcurveAll(__VN_Texture3D *to, __VN_Texture3D *from);

// Models that stretch with their speed need it plotted: asks whether to go on without. 0: the user stops
int VN_warningIfPlottingRequired(VN_ElemDict *dict);
