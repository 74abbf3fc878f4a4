#pragma once

#include <stdint.h>

#include "core/model/model_types.h"
#include "core/system/vector.h"

enum VN_SelectMode : int32_t;
enum VN_TransfoHierMode : int32_t;
enum VN_TransfoManipMode : int32_t;
enum VN_TransfoRefMode : int32_t;
struct __VN_Grafport;
struct __VN_Model;
struct VN_Vector;

// Bits of VN_viewerUpdOpt that concern this header
enum vn_UpdateOption : int32_t {
    VN_UPDOPT_OWN_SUBTREE = 0x2,   // VN_modelUpdateSonState doesn't update brothers
    VN_UPDOPT_WITHOUT_LMAT = 0x10, // `lmat` isn't computed
    VN_UPDOPT_WITHOUT_RADII = 0x20 // VN_modelComputeRotBounding doesn't compute radii
};

// How movements of the mouse become a transformation; set by VN_initTransform
struct VN_TransformState {
    int16_t lastX, lastY;   // cursor position; differences are computed in 16 bits
    VN_Vector scale;        // = 1; cumulative
    VN_Vector stepX, stepY; // world displacement of one pixel to the right, upward
};

// Transforming models. Rotations are radians about X, then Y, then Z. Every function that changes a model also updates
// the global values of the model and all models below, and marks what has changed.

// VN_modelState RETURNS all local values together. VN_modelSetState sets them; children follow
void VN_modelState(__VN_Model *model, VN_Vector *scaling, VN_Vector *rotation, VN_Vector *translation);
void VN_modelSetState(__VN_Model *model, const VN_Vector *scaling, const VN_Vector *rotation,
                      const VN_Vector *translation);

// Under classic scaling it returns 1 1 1, 0 0 0 and the position
void VN_modelGlobalState(__VN_Model *model, VN_Vector *scaling, VN_Vector *rotation, VN_Vector *translation);

// Like VN_modelSetState, but branches with animation of their own aren't updated, since they are evaluated later
void VN_modelHalfSetState(__VN_Model *model, const VN_Vector *scaling, const VN_Vector *rotation,
                          const VN_Vector *translation);

// Moves a master to the place of its instance, as if it had no father. VN_modelSetState moves it back
void VN_modelSetMasterTransfoFromInstance(__VN_Model *master, const VN_Vector *scaling,
                                          const VN_Vector *rotation, const VN_Vector *translation);

// These set one component. VN_ONLY_NODE: the children keep their place in the world, else they follow. compensate 1:
// the points of the model keep their place and only its centre moves
void VN_modelSetScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetRotation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetGlobalScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetGlobalRotation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetGlobalTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
// v MULTIPLIES the scaling
void VN_modelAddScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);

// These use the axes that the user chose in VN_glbManip. If the reference object was deleted, or the mode is for
// another target, they use the model's own axes
void VN_modelAddRotation(__VN_Grafport *view, __VN_Model *model, const VN_Vector *v, VN_SelectMode mode,
                         int compensate);
void VN_modelAddTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);

// Sets the rotation to these angles about the axes of the world, the reference object or the view
void VN_modelRotationRefMatrixSet(__VN_Grafport *view, __VN_Model *model, const VN_Vector *angles,
                                  VN_SelectMode mode, int compensate);

// The same for tagged points, in the space of their model; `model` is its global matrix
void VN_matrixRotationReferTag(__VN_Grafport *view, const VN_Vector *angles, const float model[4][4],
                               float out[4][4]);
VN_Vector VN_matrixTranslationReferTag(__VN_Model *model, VN_Vector delta, const float matrix[4][4],
                                       int keepTranslation);
void VN_correctTransOfRefMatrix(VN_Vector point, float matrix[4][4]); // lets a rotation turn about `point`

// Errors for VN_error, which tell why a model can't be transformed
enum vn_TransformRefusal : int32_t {
    VN_ERR_META_SYSTEM_ALONE = 100,
    VN_ERR_ON_SURFACE,
    VN_ERR_ON_CURVE,
    VN_ERR_SKELETON_SCALED_ALONE,
    VN_ERR_SCALING_CONSTRAINED,
    VN_ERR_JOINT_TURNED_ALONE,
    VN_ERR_CHAIN_ROOT_TURNED_ALONE,
    VN_ERR_ROTATION_CONSTRAINED,
    VN_ERR_CHAIN_ROOT_MOVED_ALONE,
    VN_ERR_JOINT_MOVED,
    VN_ERR_EFFECTOR_MOVED_ALONE,
    VN_ERR_SKIN_CENTRE_MOVED,
    VN_ERR_POSITION_CONSTRAINED
};

enum vn_Space : int32_t { VN_IN_WORLD, VN_IN_FATHER };                     // for `local`
enum vn_MatrixUse : int32_t { VN_REPLACE_PLACEMENT, VN_CHANGE_PLACEMENT }; // for `relative`

// Whether a model may be transformed. kind: VN_ATTR_MODEL_SCALING, ROTATION or TRANSLATION. Returns 0 for YES, else the
// error to report
int VN_modelIsTransformable(__VN_Model *model, int kind, VN_SelectMode mode, int centre);

// Which of the user's choices are possible for a model. Returns 0, or the error to report
int VN_modelTransfoModesGet(__VN_Model *model, int kind, VN_TransfoRefMode *ref, VN_TransfoHierMode *hier,
                            VN_TransfoManipMode *manip);

// These seven functions also update chains, their goals and metaball systems. Call VN_modelIsTransformable first
void VN_modelSafeSetScaling(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode, int centre);
void VN_modelSafeSetRotation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                             int centre);

// Translating an effector sets its goal
void VN_modelSafeSetTranslation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                                int centre);

// Multiplies the scaling; it has no `local`
void VN_modelSafeAddScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int centre);
void VN_modelSafeAddRotation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                             int centre);
void VN_modelSafeAddTranslation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                                int centre);
void VN_modelSafeTransformationMatrix(__VN_Model *model, const float matrix[4][4], int local,
                                      VN_SelectMode mode, int centre, int relative);
void VN_modelUpdateMatrix(__VN_Model *model); // computes GMAT from the local values alone, but not lmat

// Computes the global values of a model from its local ones; father null: the model is a root. recurse 1: also for its
// subtree and, unless VN_viewerUpdOpt has VN_UPDOPT_OWN_SUBTREE, for the brothers behind it
void VN_modelUpdateSonState(__VN_Model *father, __VN_Model *model, int recurse);

// The same for the model and its subtree, but no brothers; every function of this header that changes a model calls it
void vn_modelUpdateBranch(__VN_Model *father, __VN_Model *model);

// To be called between setting new local values and VN_modelUpdateSonState. With VN_ONLY_NODE the children keep their
// place in the world, with compensate 1 the points of the model do
void VN_modelCompensateMatrix(__VN_Model *model, VN_SelectMode mode, int compensate);

// Does both after an edit, also if expressions move the model. isFollowed: the children and points follow in any mode
void vn_modelEndEdit(__VN_Model *model, VN_SelectMode mode, int compensate, bool isFollowed);

// Whether a son follows its father even with VN_ONLY_NODE: while it is selected and VN_glbManip.hierarchyManip is set.
// The son's own children keep their place then
bool vn_followsFather(__VN_Model *son);

// Set local values with which the model keeps its place in the world: before it gets this father, or before it leaves
// it
void VN_modelCompensateParentingMatrix(__VN_Model *model, __VN_Model *father);
void VN_modelCompensateCuttingMatrix(__VN_Model *model, __VN_Model *father);

// Transforms a model by a matrix, which changes the present transformation or replaces it. For an effector it sets the
// goal
void VN_modelTransformationMatrix(__VN_Model *model, const float matrix[4][4], int local, VN_SelectMode mode,
                                  int compensate, int relative);

// The local scaling that gives a global one, below a father with classic scaling
VN_Vector vn_classicScalingUnder(const __VN_Model *father, const VN_Vector &scaling);

// Freezing applies the transformation to the geometry and resets it; children keep their place
void VN_modelFreeze(__VN_Model *model); // scaling, rotation, translation; for parts of chains only scaling
void VN_modelFreezeScaling(__VN_Model *model);
void VN_modelFreezeRotation(__VN_Model *model);
void VN_modelFreezeTranslation(__VN_Model *model);

void VN_updateScalingMethod(int unused = 0); // updates all hierarchies after the scaling method was changed

// Rotation and position along the axes that the user chose for rotating and moving
VN_Vector vn_modelShownAngles(const __VN_Model *model); // radians
VN_Vector vn_modelShownPosition(const __VN_Model *model);
