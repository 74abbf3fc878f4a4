#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_SelectMode : int32_t;
enum VN_TransfoHierMode : int32_t;
enum VN_TransfoManipMode : int32_t;
enum VN_TransfoRefMode : int32_t;
struct __VN_Grafport;
struct __VN_Model;
struct VN_Vector;

// How a drag of the mouse becomes a transformation; set by VN_initTransform
struct VN_TransformState {
    int16_t lastX, lastY;   // cursor; differences are taken in 16 bits
    VN_Vector scale;        // = 1; cumulative
    VN_Vector stepX, stepY; // world displacement of one pixel to the right, upward
};

// Placing a model. Rotations are radians about X, then Y, then Z. Every setter leaves the global values of
// the model and all below it up to date, and marks what it changed.

// The whole local state, without a thought for the children
void VN_modelState(__VN_Model *model, VN_Vector *scaling, VN_Vector *rotation, VN_Vector *translation);
void VN_modelSetState(__VN_Model *model, const VN_Vector *scaling, const VN_Vector *rotation,
                      const VN_Vector *translation);

// under classical scaling 1 1 1, 0 0 0 and the position
void VN_modelGlobalState(__VN_Model *model, VN_Vector *scaling, VN_Vector *rotation, VN_Vector *translation);

// the same as VN_modelSetState, but branches whose top has curves of its own keep their values
void VN_modelHalfSetState(__VN_Model *model, const VN_Vector *scaling, const VN_Vector *rotation,
                          const VN_Vector *translation);

// shows a master where its instance stands, as if it were a root; VN_modelSetState brings it back
void VN_modelSetMasterTransfoFromInstance(__VN_Model *master, const VN_Vector *scaling,
                                          const VN_Vector *rotation, const VN_Vector *translation);

// One component. mode NODE: the children keep their place in the world, else they follow. compensate 1: the
// model's own points keep theirs, only its centre moves
void VN_modelSetScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetRotation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetGlobalScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetGlobalRotation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelSetGlobalTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);
void VN_modelAddScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode,
                        int compensate); // MULTIPLIES

// By the axes that the user chose in VN_glbManip. A reference object that is gone, and modes of other targets,
// count as the model's own axes
void VN_modelAddRotation(__VN_Grafport *view, __VN_Model *model, const VN_Vector *v, VN_SelectMode mode,
                         int compensate);
void VN_modelAddTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate);

// turned by these angles about the world's, the reference's or the view's axes, from no turn at all
void VN_modelRotationRefMatrixSet(__VN_Grafport *view, __VN_Model *model, const VN_Vector *angles,
                                  VN_SelectMode mode, int compensate);

// The same for tagged points, in the space of their model, whose global matrix is given
void VN_matrixRotationReferTag(__VN_Grafport *view, const VN_Vector *angles, const float model[4][4],
                               float out[4][4]);
VN_Vector VN_matrixTranslationReferTag(__VN_Model *model, VN_Vector delta, const float matrix[4][4],
                                       int keepTranslation);
void VN_correctTransOfRefMatrix(VN_Vector point, float matrix[4][4]); // makes a rotation turn about the point

// May it be transformed that way? kind: VN_ATTR_MODEL_SCALING, ROTATION or TRANSLATION; 0 YES, else the error to
// report
int VN_modelIsTransformable(__VN_Model *model, int kind, VN_SelectMode mode, int centre);

// which of the choices are open for it; 0, or the error to report
int VN_modelTransfoModesGet(__VN_Model *model, int kind, VN_TransfoRefMode *ref, VN_TransfoHierMode *hier,
                            VN_TransfoManipMode *manip);

// These seven keep chains, their goals and metaball systems in order; ask VN_modelIsTransformable first
void VN_modelSafeSetScaling(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode, int centre);
void VN_modelSafeSetRotation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                             int centre);

// an effector gets a goal
void VN_modelSafeSetTranslation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                                int centre);

// multiplies; no `local`
void VN_modelSafeAddScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int centre);
void VN_modelSafeAddRotation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                             int centre);
void VN_modelSafeAddTranslation(__VN_Model *model, const VN_Vector *v, int local, VN_SelectMode mode,
                                int centre);
void VN_modelSafeTransformationMatrix(__VN_Model *model, const float matrix[4][4], int local,
                                      VN_SelectMode mode, int centre, int relative);
void VN_modelUpdateMatrix(__VN_Model *model); // GMAT from the local values alone; not lmat

// The model's place in the world from its local values; father null: a root. recurse 1: its subtree too,
// and unless VN_viewerUpdOpt has bit 2 the brothers behind it
void VN_modelUpdateSonState(__VN_Model *father, __VN_Model *model, int recurse);

// For its subtree alone: every setter of this header ends with it
void vn_modelUpdateBranch(__VN_Model *father, __VN_Model *model);

// After new local values, before VN_modelUpdateSonState: in NODE mode the children keep their place in the
// world, with compensate 1 the model's own points do
void VN_modelCompensateMatrix(__VN_Model *model, VN_SelectMode mode, int compensate);

// Whether it goes along there instead, and `compensate` counts for it too: while it is selected, with VN_glbManip.hierarchyManip
bool vn_followsFather(__VN_Model *son);

// Local values that keep its place: under a father that it will be linked to, or without the one it leaves
void VN_modelCompensateParentingMatrix(__VN_Model *model, __VN_Model *father);
void VN_modelCompensateCuttingMatrix(__VN_Model *model, __VN_Model *father);

// A placement as a matrix: local 1 in the father's space, else in the world; relative 1 a change of the
// present one. An effector gets a goal
void VN_modelTransformationMatrix(__VN_Model *model, const float matrix[4][4], int local, VN_SelectMode mode,
                                  int compensate, int relative);

// local scaling that has this global one under a father with classical scaling
VN_Vector vn_classicScalingUnder(const __VN_Model *father, const VN_Vector &scaling);

// Freezing carries the transformation into the geometry; children keep their place
void VN_modelFreeze(__VN_Model *model); // all three; of chain parts only the scaling
void VN_modelFreezeScaling(__VN_Model *model);
void VN_modelFreezeRotation(__VN_Model *model);
void VN_modelFreezeTranslation(__VN_Model *model);

void VN_updateScalingMethod(int refresh);   // all hierarchies anew, after the method changed

// By the axes that the user chose for turns and moves
VN_Vector vn_modelShownAngles(const __VN_Model *model); // radians
VN_Vector vn_modelShownPlace(const __VN_Model *model);
