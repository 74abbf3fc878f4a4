#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_SelectMode : int32_t;
enum VN_TransfoHierMode : int32_t;
enum VN_TransfoManipMode : int32_t;
enum VN_TransfoRefMode : int32_t;
struct VN_Event;
struct VN_TransformState;
struct VN_Vector;
struct __VN_Grafport;
struct __VN_Model;

// How a drag of the mouse becomes a transformation; set by VN_initTransform
struct VN_TransformState {
    int16_t lastX, lastY;   // cursor; differences are taken in 16 bits
    VN_Vector scale;        // = 1; cumulative
    VN_Vector stepX, stepY; // world displacement of one pixel to the right, upward
};
extern VN_TransformState vn_transform;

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

// the same for its subtree alone: every setter of this header ends with it
void vn_modelUpdateBranch(__VN_Model *father, __VN_Model *model);

// After new local values, before VN_modelUpdateSonState: in NODE mode the children keep their place in the
// world, with compensate 1 the model's own points do
void VN_modelCompensateMatrix(__VN_Model *model, VN_SelectMode mode, int compensate);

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
void VN_initTransform(__VN_Grafport *view); // once before a drag

// one pass; 1 absolute; *goOn: set to 1 before, 0 cancelled
int VN_getTransDelta(int group, VN_Vector *delta, int buttons, int *goOn);

// group (VN_GroupType) 0 all, 1 X, 2 Y, 3 Z; no operation
void VN_srtHandle(__VN_Grafport *view, int target, int group);
void vn_typeTransformation(int kind); // by numbers typed into a dialog; 1 scale, 2 rotate, 3 translate
void VN_numericSrtHandle(int kind);   // the same, and then no button of the panel stays chosen

// axis 0 to 2; rotation without op in degrees
void VN_directSrtHandle(int kind, int axis, float value, char op);

// FIVE arguments; centre 1 = target CTR
void VN_doScal(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);
void VN_doRot(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);
void VN_doTrans(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);

// tagged points; FOUR arguments
void VN_tagScal(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_tagRot(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_tagTrans(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_txtScal(__VN_Grafport *view, int group, const VN_Vector *typed, char op); // current 2D texture
void VN_txtRot(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_txtTrans(__VN_Grafport *view, int group, const VN_Vector *typed, char op);

// selected polygons; 0 TRANSLATE, 1 rotate, 2 scale
void VN_polyTransform(__VN_Grafport *view, int group, int kind);

// The camera follows the mouse until the buttons are released.
void VN_tumbling(VN_Event *event); // orbit
void VN_tracking(VN_Event *event);
void VN_dolly(VN_Event *event);
void VN_cameraRoll(VN_Event *event);
void VN_doCam(VN_Event *event); // zoom, 2D pan

// By the axes that the user chose for turns and moves
VN_Vector vn_modelShownAngles(const __VN_Model *model); // radians
VN_Vector vn_modelShownPlace(const __VN_Model *model);

// its fitting's, else its own; show 1: into the counters too
VN_Vector VN_displayModelScal(__VN_Model *model, int show);
VN_Vector VN_displayModelRot(__VN_Model *model, int show); // radians
VN_Vector VN_displayModelTrans(__VN_Model *model, int show);
void VN_refreshCounter(); // after each change of selection or transformation
void VN_resetCounter();
void VN_dialogIncrementPref();
void VN_modeBoxHandle(int x, int y);         // click at a screen point
void VN_modeBoxRefresh();                    // highlights
void vn_modeBoxActivate(int row, int value); // row 0 target, 1 scale, 2 rotate, 3 translate
void vn_modeBoxInit();                       // layout
void vn_statusDisplayModeBox();              // draws the box
