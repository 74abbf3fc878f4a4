#pragma once

#include "core/model/transform.h"

struct __VN_Grafport;
struct __VN_Model;
struct light;
struct VN_Event;
struct VN_TransformState;
struct VN_Vector;

extern VN_TransformState vn_transform;

void VN_initTransform(__VN_Grafport *view); // once before a drag

// one pass; 1 absolute; *goOn: set to 1 before, 0 cancelled
int VN_getTransDelta(int group, VN_Vector *delta, int buttons, int *goOn);

// group (VN_GroupType) 0 all, 1 X, 2 Y, 3 Z; no operation
void VN_srtHandle(__VN_Grafport *view, int target, int group);
void vn_typeTransformation(int kind); // by numbers typed into a dialog; 1 scale, 2 rotate, 3 translate
void VN_numericSrtHandle(int kind);   // vn_typeTransformation, and then no button of the panel stays chosen

// axis 0 to 2; rotation without op in degrees
void VN_directSrtHandle(int kind, int axis, float value, char op);

// models; centre 1 = target CTR
void VN_doScal(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);
void VN_doRot(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);
void VN_doTrans(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);

// tagged points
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

// its fitting's, else its own; show 1: into the counters too
VN_Vector VN_displayModelScal(__VN_Model *model, int show);
VN_Vector VN_displayModelRot(__VN_Model *model, int show); // radians
VN_Vector VN_displayModelTrans(__VN_Model *model, int show);
void VN_resetCounter();
void VN_dialogIncrementPref();

void vn_displayLigTrans(light *light); // position in panel cells 6 to 8
void vn_displayLitTrans(light *light); // interest in cells 6 to 8
void vn_displayLigRot(light *light);   // cells 3 to 5, degrees

void vn_showInPanel(int firstCell, VN_Vector v); // in three cells of the control panel
