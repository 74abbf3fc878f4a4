#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/anim/fcurve.h"
#include "core/system/vector.h"

enum VN_GrafType : int32_t;
struct VN_ARelation;
struct VN_ElemDict;
struct VN_Event;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct fcurve;

// first, then next until null; one search a group at a time
fcurve *VN_edFindFcv(__VN_Elem *elem, int group, int relid);
fcurve *VN_edFindNextFcv(__VN_Elem *elem, int group, int relid);
fcurve *VN_edFindRangeFcv(__VN_Elem *elem, int group, int first, int last); // relation ids
fcurve *VN_edFindRangeNextFcv(__VN_Elem *elem, int group, int first, int last);

int VN_edFindFcvs(__VN_Elem *elem, int group, int relid, int limit,
                  fcurve **found); // how many, at most limit

// by type; missing: null
void VN_getFcvTriplet(__VN_Elem *elem, fcurve **x, fcurve **y, fcurve **z, int group, int relid);
fcurve *VN_edGetFcvFromRelation(const VN_ARelation *rel); // its on/off curve, or null
int VN_edIsElementAnimated(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int related, int interest);
int vn_edIsAnimRootElemSelected(VN_ElemDict *dict);

// new element's index, -1; the dictionary keeps the curve
int VN_edFcvAdd(fcurve *fcv, __VN_Elem *elem, int chapter, int index);

void edElementFcvAdd(void *data, VN_GrafType type, fcurve *fcv); // to the element of a record

// as VN_edFcvAdd; place from 1 among the curves of the relation, 0 as its type says
int VN_edFcvInsert(fcurve *fcv, __VN_Elem *elem, int chapter, int index, int place);

// data: the animated record; only DETACHES: free the curve after, by VN_fcurveRemove
void VN_edFcvDispose(void *data, int chapter, int group, int first, int last);

// likewise; ONE relation id; match from 1, 0 all
void VN_edFcvFilterDispose(void *data, int chapter, int group, int relid, int fcvType, int match);
int VN_edCheckAnimFileDispose(__VN_Elem *elem, int chapter); // after removing curves; 0 no hierarchy root
int VN_edDisposeAnimFile(__VN_GrafNode *node);
void VN_edChapterAnimElemChangeName(__VN_Elem *elem, int chapter, const char *oldName, const char *prefix,
                                    const char *name);

// after a rename; prefix may be null
void vn_edAnimElemChangeName(__VN_Elem *elem, int chapter, const char *oldName, const char *prefix,
                             const char *name);
int vn_edMergeAnimFiles(int chapter, int kept, int merged); // element indexes
int vn_edSeparateAnimFiles(int chapter, int oldRoot, int newRoot, __VN_GrafNode *node);

// remove 0: only detached
void VN_edRemoveElemAnim(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int index, int remove);

// types switched on; how many
int VN_elemdictResetElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int remove);
void vn_itemRelaxRelationPtrs(VN_ElemDict *dict, int chapter, __VN_Elem *elem, int relid);
void VN_modelResetAll(__VN_Model *model);

// flag may be null
void VN_modelResetFcv(__VN_Model *model, int chapter, int group, int relid, int mode, int first, int last,
                      int *flag);
void VN_modelResetMaterial(__VN_Model *unused, __VN_Material *material);
void VN_modelResetTexture(__VN_Model *unused, __VN_LclMap *texture);
void VN_modelResetTexture3D(__VN_Model *unused, __VN_Texture3D *texture);
void VN_modelResetShape(__VN_Model *model);

// shapes, clusters, lattice, fittings, waves, path
void VN_modelResetGeomRelatedAnim(VN_ElemDict *unused, __VN_Model *model);
using VN_FcurveOper = fcurve *(*)(fcurve *fcv, float value);

// oper 20 to 24
int VN_elemdictActiveFcvOper(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int oper,
                             VN_FcurveOper function, float v1, float v2, float v3, float v4, float v5);

int vn_elemdictValidFcurve(VN_ElemDict *dict, __VN_Elem *elem,
                           int chapter); // 1 it has keys, or what belongs to it

// on all its curves, materials and shapes too
void VN_modelAFunction(VN_FcurveOper function, __VN_Model *model, float value);

// curves put into the editor
int vn_elemdictSelectElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index);

// offset in SECONDS
void vn_sequenceOffsetAndScale(int all, int start, int pivot, int end, float offset, float scale);

// *best: frame, in and out
int VN_edNextKeyElemAnim(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int index, int forward, int wrap,
                         int dope, int *best);
int vn_fcvNextBestKey(fcurve *fcv, int forward, int wrap, int start, int end, int *best);
void VN_sceneKeySetColor(float time, int all, int dope); // marks nodes that have a key then

// types switched on; how many
int VN_elemdictCopyElemAnim(VN_ElemDict *dict, __VN_Elem *from, __VN_Elem *to, int chapter, int fromIndex,
                            int toIndex);
void vn_singleFcurveCopy(__VN_Elem *from, __VN_Elem *to, int toIndex, int relid);
void VN_modelLoadFcurveMaterial(__VN_Model *to, __VN_Model *from); // DESTINATION FIRST, as the next two
void VN_texture2DLoadFcurveAll(__VN_LclMap *to, __VN_LclMap *from);
void VN_texture3DLoadFcurveAll(__VN_Texture3D *to, __VN_Texture3D *from);
int VN_warningIfPlottingRequired(VN_ElemDict *dict); // 0: the user stops
void vn_animDialAssociate(VN_Event *event, int associate);
int vn_animOpCheck();         // tells the user on 0
__VN_Model *vn_modelActive(); // the single selected model; tells the user on null
