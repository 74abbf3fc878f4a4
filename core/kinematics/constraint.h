#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_GrafType : int32_t;
class vn_ManyFollowers;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct kluster;
struct VN_RelPosLimData;
struct VN_RelRotLimData;
struct VN_UpdList;
struct VN_UpdNode;
struct VN_Vector;

// Constraints: items that get their position, rotation or size from other items. Each one is a relation from the
// constrained element to the constraining one, whose type says which constraint it is. Constraints are saved with the
// scene, and are evaluated in the order of the update list (core/anim/updlist.h). VN_itemSetConstraint creates one:
//
//     VN_itemSetConstraint(lamp, VN_GRAF_MODEL, ball, VN_GRAF_MODEL, VN_REL_DIRECTION_CONSTRAINT);
//
// Cameras, lights and their interests can have a position constraint, and cameras an up vector; models can have all
// kinds. A limit without a reference is a relation from the model to itself.
//
// Types of VN_ARelation::data, owned by the relation; other relations have no data:
//
//     VN_REL_POSITION_LIMIT         VN_RelPosLimData
//     VN_REL_ROTATION_LIMIT         VN_RelRotLimData
//     VN_REL_DIRECTION_CONSTRAINT   VN_RelDirData, the limit state that colours the glyph
//     VN_REL_TANGENT_CONSTRAINT     tangent_data in rule 1, nothing in rule 2
//     VN_REL_SYMMETRY_CONSTRAINT    VN_RelSymmData
//     VN_REL_CLUSTER_CENTRE_MATRIX  VN_ClusCtrData
//     VN_REL_QUICK_STRETCH          VN_RelQSData
//     VN_REL_EXPLICIT_PATH          one int32_t, its first frame
//
// Some relations have arrays of floats only while a scene is written or read: 7 for curve fittings, 9 for surface
// fittings, 16 for VN_REL_MODEL_DYNAMICS, 1 for VN_REL_DYNAMIC_OBSTACLE.

enum VN_MirrorPlane : int32_t { VN_MIRROR_XY, VN_MIRROR_XZ, VN_MIRROR_YZ };

// Settings of a symmetry constraint. VN_symmetryCreateData creates them
struct VN_RelSymmData {
    int32_t plane; // VN_MirrorPlane
    int32_t hcLen; // half cycle in frames, for a self-symmetric spline in keys; 0: mirrors directly
    int32_t fStrt; // first frame or key
    int32_t fDurn; // number of half cycles
    int32_t ref;   // mirrors in 0: the world, 1: the axes of the nearest common ancestor
    // The model's rotation when the constraint was made: local, in the world, and in the ancestor's axes; radians
    VN_Vector initLRot, initGRot, initARot;
};

// The place of a model on a curve. vn_tanConstrCreateData creates it
struct tangent_data {
    int32_t pathMode; // 1: the model follows a path, which has set the values below
    int32_t samePath; // 1: that path is this curve
    float percent;
    float distance;  // along the curve
    VN_Vector point; // in the curve's space
};

// State of a VN_REL_PIVOT_PLANE node, which owns it. vn_animPivotConstrInit creates it. The models aren't owned: set
// them to null when they are deleted
struct VN_AnimPivotData {
    __VN_Model *prevContactModel;
    int32_t prevContactIndex; // -1: none
    VN_Vector prevPivot;      // in the plane's axes
    float prevAngle;          // in degrees
    __VN_Model *contactModel;
    int32_t contactIndex; // -1: none
    VN_Vector pivot;      // in the plane's axes
    float contactAngle;   // in degrees
    __VN_Model *prevPlane;
    __VN_Model *plane;
};

// What the user moves: objects, tagged points (TAG), or objects whose children keep their place (COMPENSATED)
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

// Initial settings of new constraints. The setup dialogs change them
extern VN_RelPosLimData vn_poslimDefaults; // initially all 0
extern VN_RelRotLimData vn_rotlimDefaults; // initially as vn_rotlimSetDefault
extern VN_RelSymmData vn_symmetryDefaults; // initially VN_MIRROR_YZ, the rest 0

// ---- Creating and removing constraints

// Returns 0 only for an invalid pair or a cycle; the caller then calls VN_itemRelaxConstraint. After 1 there may still
// be no constraint, because it was refused with a message, or the user declined
int VN_itemSetConstraint(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType,
                         int relation);
// For many objects that follow the same reference: see core/anim/updlist/many_followers.h
int VN_itemSetConstraint(void *item, VN_GrafType type, void *reference, VN_GrafType referenceType,
                         int relation, const vn_ManyFollowers *followers);

// data: null, or for VN_REL_CLUSTER_CENTRE_MATRIX a VN_ClusCtrData. The function takes ownership: the relation gets the
// data, or it is freed
void VN_itemSetClusterConstraint(__VN_Model *model, __VN_Model *reference, int relation, void *data);

// The same for any cluster instead of the active one; false: refused
bool vn_itemHoldCluster(__VN_Model *model, kluster *held, __VN_Model *reference, int relation, void *data);
void VN_itemRelaxConstraint(void *item, VN_GrafType type); // removes all constraints but the symmetry

// Removes the constraints of `node` to `reference`. wantedId: the relation of a model's constraint, or -1: all but the
// symmetry
void vn_relaxConstraintTo(__VN_GrafNode *node, __VN_GrafNode *reference, int wantedId);
// These two ignore the symmetry. If there are several constraints, the user can choose one
int vn_countConstraints(__VN_GrafNode *node); // constraints to other objects, including those of its clusters
bool vn_isConstrained(__VN_GrafNode *node);   // whether it has any constraint

// Removes the constraints of other items to this item. 1: the last model checked lost a dynamic constraint
int VN_constraintRelaxFromData(void *item, VN_GrafType type);
int VN_anyVisibleCameraConstraints(); // 1: a camera or its interest has a constraint

// ---- Interactive moves: call one of the first two functions before a move, the third after each step

// Builds the dictionary's localUpdList, of everything that depends on the moved items: those that are selected, or
// the current camera (camera 1). 1: the list isn't empty
int VN_getConstraintUpdateList(int group, int camera);
int VN_buildLocalUpdateList(int group, int check); // the same for elements marked as selected; group -1: all

// Updates these items. mode: VN_ConstraintMode; displacement null: none
void VN_sceneConstrUpdate(int mode, float time, const VN_Vector *displacement);
void vn_updateAfterPlacing(); // updates what depends on the selected items, which a command has placed
void VN_sceneConstraintInit(VN_UpdList *list); // initialises nodes of VN_REL_PIVOT_PLANE

// ---- Limits. A dialog fills a record, which the Apply functions then use

// Both Create functions return a new record with the defaults
VN_RelPosLimData *vn_poslimCreateData();
void vn_poslimSetDefault(VN_RelPosLimData *limit); // initial values of the dialog

// True: the user must still choose a reference; false: the selected models have a limit about the world's origin
bool vn_poslimApply(const VN_RelPosLimData *entered);

VN_RelRotLimData *vn_rotlimCreateData();
void vn_rotlimSetDefault(VN_RelRotLimData *limit);    // sets the default values
void vn_rotlimUpdateRadians(VN_RelRotLimData *limit); // call it after changes of the limits in degrees
void vn_rotlimValidate(VN_RelRotLimData *limit);      // keeps damping bands of active limits from crossing 0
int vn_rotlimCheckMinMax(const VN_RelRotLimData *limit); // 1: a lower limit is above the upper one
void vn_rotlimSortMinMax(VN_RelRotLimData *limit);       // exchanges such limits

// Sets the lower or upper limits to the model's present rotation
void vn_rotlimFromCurrent(VN_RelRotLimData *limit, const __VN_Model *model, int upper);
// Gives the entered limits to the node's model
void vn_rotlimApply(const __VN_GrafNode *node, const VN_RelRotLimData *entered);
int vn_rotlimLimitState(VN_Vector rotation, const VN_RelRotLimData *limit); // returns a VN_LimitState

// ---- Directions, given in the world

tangent_data *vn_tanConstrCreateData(); // a new record of zeros

// The direction of a curve at the place that `data` describes. 0: it has none
int vn_tanVectorFromPath(tangent_data *data, __VN_Model *curve, VN_Vector *tangent);

// The direction of a curve at the point nearest to the model. 0: it has none
int vn_tanConstrComputeTanVector(__VN_Model *model, __VN_Model *curve, VN_Vector *tangent);
int vn_tanConstrMapDirection(__VN_Model *model, VN_Vector tangent); // turns the model; 0: `tangent` is zero
void vn_tanConstrUpdTanData(__VN_Elem *elem);                       // clears pathMode and samePath

// The normal of a surface at the point nearest to the model. 0: it has none
int vn_norConstrComputeNormalVec(__VN_Model *model, __VN_Model *surface, VN_Vector *normal);
// Turns the model, so that its Y axis points along the normal
int vn_norConstrMapDirection(__VN_Model *model, VN_Vector xDirection, VN_Vector normal);

// The same without the model's roll
int vn_constr3PtsMapDirection(__VN_Model *model, VN_Vector xDirection, VN_Vector normal);
__VN_Model *vn_constr3PntsFormFace(); // adds and selects a face; the constraint sets its points

// ---- Symmetry

// Returns a new record; the vectors may be null
VN_RelSymmData *VN_symmetryCreateData(int plane, int hcLen, int fStrt, int fDurn, const VN_Vector *lRot,
                                      const VN_Vector *gRot, const VN_Vector *aRot);
void vn_symmetrySetPair(__VN_Model *model, __VN_Model *reference); // uses vn_symmetryDefaults
int VN_symmetryRelax(); // removes it from the selected models; 0: there was none

// Returns the symmetric partner, or the model that has the relation (VN_GET_HOLDER); null: none. The relation owns
// *data; `data` may be null
enum { VN_ANY_SYMMETRY, VN_ONLY_PROPAGATING }; // propagatingOnly
enum { VN_GET_PARTNER, VN_GET_HOLDER };        // wanted
__VN_Elem *VN_symmetryGetElem(__VN_Model *model, int *index, VN_RelSymmData **data, int propagatingOnly,
                              int wanted);

// Mirrors the reference's scaling, rotation or translation (transfo), by its values in the world or by its local ones
enum { VN_MIRROR_GLOBAL, VN_MIRROR_LOCAL };
void vn_symmetryVector(__VN_Model *model, __VN_Model *reference, int transfo, VN_RelSymmData *data, int local,
                       VN_Vector *out);

// For splines that mirror themselves: call the first after each change of tags, the second with each move of tagged
// keys
void VN_symmetryCheckTagPropagation(__VN_Model *model);
void VN_symmetrySplinePropagate(__VN_Model *model, const VN_Vector *displacement);

// ---- Evaluating single constraints. mode: as in VN_sceneConstrUpdate ----

// A position limit of a model; it is about the item at the other end of its relation
struct vn_PositionLimit {
    VN_RelPosLimData *data;
    VN_Vector reference; // position of that item
};
// Moves the model back into its limits
void vn_poslimConstraint(__VN_Model *model, const vn_PositionLimit *limits, int count, int mode);
void vn_rotlimConstraint(__VN_Model *model, int mode); // turns the model back into its limits

// For constraints that turn a model which also has rotation limits. All values are in the world.
VN_Vector vn_rotlimDirection(__VN_Model *model, VN_Vector direction); // the nearest direction within limits
bool vn_rotlimTurn(__VN_Model *model, const float rotation[4][4]);    // as far as allowed; false: no limits

// Call this before VN_modelSetGlobalRotation. A rotation has several sets of angles; this selects one within the
// limits.
void vn_rotlimExpect(__VN_Model *model, VN_Vector angles);

// Moves the model until its lowest point is on the plane. 1: it moved
int vn_animModelBoundPlaneUpdate(__VN_Model *model, __VN_Model *plane, float offset, int mode);

// 1: the model was placed
int vn_animModelPivotPlaneUpdate(__VN_Model *model, __VN_Model *plane, int mode, VN_UpdNode *node);
void vn_animPivotConstrInit(VN_UpdNode *node);           // creates or resets pivotData
int vn_animPivotCheckTransition(const VN_UpdNode *node); // 1: the contact point changed since the last update
float vn_animPivotTime(VN_UpdNode *node, float time);    // when this happens within the next frame; seconds
