#pragma once

#include <string>

#include "core/model/transform.h"

struct __VN_Grafport;
struct __VN_Model;
struct VN_Event;
struct VN_TransformState;
struct VN_Vector;

// Scales, rotates and translates the selection: by the mouse, by numbers typed into the control panel, or in a dialog.
// These commands run for as long as a button is held.
//
// group: VN_GroupType, all axes or one. typed: a number from the panel; null: the mouse is used. op: '+', '-', '*' or
// '/' calculates with the old value, any other op sets the typed number.

// Starts the transformation whose button is lit in the panel, for the manipulator's target.
void VN_srtHandle(__VN_Grafport *view, int target, int group);

// Returns the name for undo, such as "move of a texture". Empty for objects: their undo steps have the objects'
// names. kind: VN_GROUP_SCALE, VN_GROUP_ROTATE or VN_GROUP_TRANSLATE (editor/ui/canvas/groups.h), also below
std::string vn_transformationName(int kind);

// Transforms the selection by a typed number. axis: 0 to 2. Angles are in degrees unless `op` is set
void VN_directSrtHandle(int kind, int axis, float value, char op);
void vn_typeTransformation(int kind); // in a dialog
void VN_numericSrtHandle(int kind);   // the same, and switches off the panel's buttons
void VN_dialogIncrementPref();        // edits how far one step goes

// Objects. centre 1: moves only their centres; the points stay.
void VN_doScal(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);
void VN_doRot(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);
void VN_doTrans(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);

// Returns whether the user last moved the father alone, so that sons without animation stayed in place. At other frames
// these sons stand elsewhere. The father is then forgotten, so that the user is told only once.
bool vn_forgetHeldSons(const __VN_Model *father);

// Tagged points
void VN_tagScal(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_tagRot(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_tagTrans(__VN_Grafport *view, int group, const VN_Vector *typed, char op);

// Selected polygons. Here, kind is a VN_PolygonMove (core/construction/model_mesh.h)
void VN_polyTransform(__VN_Grafport *view, int group, int kind);

// The current 2D texture
void VN_txtScal(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_txtRot(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_txtTrans(__VN_Grafport *view, int group, const VN_Vector *typed, char op);

// ---- The camera of the view follows the mouse

void VN_tumbling(VN_Event *event); // orbit
void VN_tracking(VN_Event *event);
void VN_dolly(VN_Event *event);
void VN_cameraRoll(VN_Event *event);
void VN_doCam(VN_Event *event); // zoom, 2D pan

// ---- For drags of other commands

extern VN_TransformState vn_transform;
void VN_initTransform(__VN_Grafport *view); // call it before the first VN_getTransDelta

// Gives the translation of one pass. Returns 1 if it is absolute. *isAccepted: the caller sets it to 1; 0: the user has
// cancelled.
int VN_getTransDelta(int group, VN_Vector *delta, int buttons, int *isAccepted);
