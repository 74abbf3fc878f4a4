#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct kluster;
struct VN_RelPosLimData;
struct VN_RelRotLimData;
struct VN_UpdList;
struct VN_UpdNode;
struct VN_Vector;

// Constraints: items that take their place, their turn or their size from others. Each one is a relation from the
// constrained element to the constraining one; its type tells the kind. It lives in the scene's files, and acts when its
// turn comes in the update list (core/anim/updlist.h). VN_itemSetConstraint sets one:
//
//     VN_itemSetConstraint(lamp, VN_GRAF_MODEL, ball, VN_GRAF_MODEL, VN_REL_DIRECTION_CONSTRAINT);
//
// Cameras, lights and their interests have a position constraint, and cameras an up vector; models may have all kinds. A
// limit without a reference has the model itself at the other end.
//
// The records behind VN_ARelation's data, owned by the relation; all others have none:
//
//     VN_REL_POSITION_LIMIT         VN_RelPosLimData
//     VN_REL_ROTATION_LIMIT         VN_RelRotLimData
//     VN_REL_DIRECTION_CONSTRAINT   VN_RelDirData, the limit state by which the glyph is coloured
//     VN_REL_TANGENT_CONSTRAINT     tangent_data in rule 1, nothing in rule 2
//     VN_REL_SYMMETRY_CONSTRAINT    VN_RelSymmData
//     VN_REL_CLUSTER_CENTRE_MATRIX  VN_ClusCtrData
//     VN_REL_QUICK_STRETCH          VN_RelQSData
//     VN_REL_EXPLICIT_PATH          one int32_t, its first frame
//
// Only while a scene is written or read, arrays of floats: 7 for curve fittings, 9 for surface fittings, 16 for
// VN_REL_MODEL_DYNAMICS, 1 for VN_REL_DYNAMIC_OBSTACLE.

enum VN_MirrorPlane : int32_t { VN_MIRROR_XY, VN_MIRROR_XZ, VN_MIRROR_YZ };

// VN_symmetryCreateData
struct VN_RelSymmData {
    int32_t plane; // VN_MirrorPlane
    int32_t hcLen; // half cycle in frames (a self-symmetric spline: in keys); 0 mirrors directly
    int32_t fStrt; // first frame or key
    int32_t fDurn; // number of half cycles
    int32_t ref;   // 0 world, 1 nearest common ancestor
    // The model's rotation when the pair was made: its own, in the world, in the ancestor's axes; radians
    VN_Vector initLRot, initGRot, initARot;
};

// vn_tanConstrCreateData
struct tangent_data {
    int32_t pathMode;
    int32_t samePath;
    float percent;
    float distance;  // arc length
    VN_Vector point; // in the curve's axes
};

// state of a pivot-plane node. Made by vn_animPivotConstrInit, owned by the node. Models are not
// owned: clear them when they go
struct VN_AnimPivotData {
    __VN_Model *prevContactModel;
    int32_t prevContactIndex; // = -1
    VN_Vector prevPivot;      // plane coordinates
    float prevAngle;          // degrees
    __VN_Model *contactModel;
    int32_t contactIndex; // = -1
    VN_Vector pivot;      // plane coordinates
    float contactAngle;   // degrees
    __VN_Model *prevPlane;
    __VN_Model *plane;
};

// What a move changes: objects, tagged points, or objects whose sons stay in place
enum VN_ConstraintMode : int32_t {
    VN_CNSMODE_SCALING,
    VN_CNSMODE_ROTATION,
    VN_CNSMODE_TRANSLATION,
    VN_CNSMODE_TAG_SCALING,
    VN_CNSMODE_TAG_ROTATION,
    VN_CNSMODE_TAG_TRANSLATION,
    VN_CNSMODE_COMPENSATED_SCALING,
    VN_CNSMODE_COMPENSATED_ROTATION,
    VN_CNSMODE_COMPENSATED_TRANSLATION
};

// What new constraints get. The setup dialogs write them
extern VN_RelPosLimData vn_poslimDefaults; // = 0
extern VN_RelRotLimData vn_rotlimDefaults; // = the record's defaults
extern VN_RelSymmData vn_symmetryDefaults; // = VN_MIRROR_YZ, else 0

// ---- Setting and relaxing

// 0 only for an invalid pair or a cycle, which the caller ends by VN_itemRelaxConstraint; 1 may have set nothing: the
// user was told why, or declined
int VN_itemSetConstraint(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType,
                         int relation);

// data: null, or for VN_REL_CLUSTER_CENTRE_MATRIX a VN_ClusCtrData, which the relation takes over;
// frees it when refused
void VN_itemSetClusterConstraint(__VN_Model *model, __VN_Model *reference, int relation, void *data);

// constrains a cluster that isn't the active one; 0 refused
int vn_itemHoldCluster(__VN_Model *model, kluster *held, __VN_Model *reference, int relation, void *data);
void VN_itemRelaxConstraint(void *item, VN_GrafType type); // all but the symmetry

// Those by which the one node's item follows the other's. id: a constraint of models, or -1 all but the symmetry
void vn_relaxConstraintTo(__VN_GrafNode *node, __VN_GrafNode *reference, int id);
// But for the symmetry; the user can pick one where there are several
int vn_countConstraints(__VN_GrafNode *node); // to other objects, their clusters counted with them
bool vn_isConstrained(__VN_GrafNode *node);   // by anything

// what the item imposes on others; 1: the last model tested lost a dynamic constraint
int VN_constraintRelaxFromData(void *item, VN_GrafType type);
int VN_anyVisibleCameraConstraints(); // 1: a camera or its interest follows something

// ---- While the user moves something: one of the first two before, the third after each step. group: VN_RelGroup

// 1: the dictionary's localUpdList holds a node; no list is returned. camera 1: the current camera moves, else what
// is selected
int VN_getConstraintUpdateList(int group, int camera);
int VN_buildLocalUpdateList(int group, int check); // elements marked selected move; group -1 all

// mode: VN_ConstraintMode; null: no move
void VN_sceneConstrUpdate(int mode, float time, const VN_Vector *displacement);
void VN_sceneConstraintInit(VN_UpdList *list); // nodes of VN_REL_PIVOT_PLANE

// ---- Limits. The dialogs fill a record, Apply takes it

// Both Create give a new record with the defaults
VN_RelPosLimData *vn_poslimCreateData();
void vn_poslimSetDefault(VN_RelPosLimData *limit); // what the dialog shows for a new one

// 1: a reference is to be picked; 0: the selected models have the limit, about the world's origin
int vn_poslimApply(const VN_RelPosLimData *entered);

VN_RelRotLimData *vn_rotlimCreateData();
void vn_rotlimSetDefault(VN_RelRotLimData *limit);    // the record's defaults
void vn_rotlimUpdateRadians(VN_RelRotLimData *limit); // after each change of the degrees
void vn_rotlimValidate(VN_RelRotLimData *limit);      // a band of an active limit never reaches across zero
int vn_rotlimCheckMinMax(const VN_RelRotLimData *limit); // 1: active limits cross, which the dialog tells
void vn_rotlimSortMinMax(VN_RelRotLimData *limit);       // uncrosses them

// the model's rotation becomes its lower or upper limits
void vn_rotlimFromCurrent(VN_RelRotLimData *limit, const __VN_Model *model, int upper);
void vn_rotlimApply(const __VN_GrafNode *node, const VN_RelRotLimData *entered); // to the model of the node
int vn_rotlimLimitState(VN_Vector rotation, const VN_RelRotLimData *limit);      // VN_LimitState

// ---- Directions

tangent_data *vn_tanConstrCreateData(); // new, zeroed

// 1 found; world
int vn_tanVectorFromPath(tangent_data *data, __VN_Model *curve, VN_Vector *tangent);

// at the point nearest to the model; 1 found; world
int vn_tanConstrComputeTanVector(__VN_Model *model, __VN_Model *curve, VN_Vector *tangent);
int vn_tanConstrMapDirection(__VN_Model *model, VN_Vector tangent); // turns the model; 0: zero vector
void vn_tanConstrUpdTanData(__VN_Elem *elem);                       // clears pathMode and samePath

// 1 found; world
int vn_norConstrComputeNormalVec(__VN_Model *model, __VN_Model *surface, VN_Vector *normal);
int vn_norConstrMapDirection(__VN_Model *model, VN_Vector xDirection, VN_Vector normal);

// without the roll
int vn_constr3PtsMapDirection(__VN_Model *model, VN_Vector xDirection, VN_Vector normal);
__VN_Model *vn_constr3PntsFormFace(); // new face in the scene, selected; its points come with the constraint

// ---- Symmetry

// new; vectors may be null
VN_RelSymmData *VN_symmetryCreateData(int plane, int hcLen, int fStrt, int fDurn, const VN_Vector *lRot,
                                      const VN_Vector *gRot, const VN_Vector *aRot);
void vn_symmetrySetPair(__VN_Model *model, __VN_Model *reference); // by the defaults
int VN_symmetryRelax(); // of the selected models; 1 one was removed

// the partner, with own 1 the one that carries the relation; null: none; data borrowed, may be null
__VN_Elem *VN_symmetryGetElem(__VN_Model *model, int *index, VN_RelSymmData **data, int propagatingOnly,
                              int own);

// local 0: global values, for scaling too
void vn_symmetryVector(__VN_Model *model, __VN_Model *reference, int transfo, VN_RelSymmData *data, int local,
                       VN_Vector *out);

// Of a spline that mirrors itself: after each change of tags, and with each move of the tagged keys
void VN_symmetryCheckTagPropagation(__VN_Model *model);
void VN_symmetrySplinePropagate(__VN_Model *model, const VN_Vector *displacement);

// ---- Each constraint by itself. mode as in VN_sceneConstrUpdate ----

// The position limits of one model: each is about the item at its own other end
struct vn_PositionLimit {
    VN_RelPosLimData *data;
    VN_Vector reference; // where that item is
};
void vn_poslimConstraint(__VN_Model *model, const vn_PositionLimit *limits, int count, int mode);
void vn_rotlimConstraint(__VN_Model *model, int mode);

// For other constraints, which turn a model with limits. Everything is in the world.
VN_Vector vn_rotlimDirection(__VN_Model *model, VN_Vector direction); // the nearest one where it may look
bool vn_rotlimTurn(__VN_Model *model, const float rotation[4][4]);    // as near as it may; false: no limits

// Before VN_modelSetGlobalRotation: of the angles that make the turn, the model gets those that suit its limits.
void vn_rotlimExpect(__VN_Model *model, VN_Vector angles);

int vn_animModelBoundPlaneUpdate(__VN_Model *model, __VN_Model *plane, float offset, int mode); // 1 moved

// 1 placed
int vn_animModelPivotPlaneUpdate(__VN_Model *model, __VN_Model *plane, int mode, VN_UpdNode *node);
void vn_animPivotConstrInit(VN_UpdNode *node);           // makes or resets pivotData
int vn_animPivotCheckTransition(const VN_UpdNode *node); // 1: another point touches since the last update
float vn_animPivotTime(VN_UpdNode *node, float time); // when in the frame that follows it rolls over; seconds
