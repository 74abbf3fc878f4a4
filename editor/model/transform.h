#pragma once

#include <string>

#include "core/model/transform.h"

struct __VN_Grafport;
struct __VN_Model;
struct VN_Event;
struct VN_TransformState;
struct VN_Vector;

// Scaling, rotating and translating what is selected, by the mouse, by numbers in the control panel, or in a dialog. These
// commands go on as long as a button is held.
//
// group: VN_GroupType, all axes or one. `typed` with `op`: a number that was typed into the panel, '+', '-', '*' or '/' it, any
// other op sets it; null: the mouse

// What the panel has lit, for the manipulator's target
void VN_srtHandle(__VN_Grafport *view, int target, int group);

// "move of a texture", for undo to tell; empty for objects, which tell their names. kind as below
std::string vn_transformationName(int kind);

void VN_directSrtHandle(int kind, int axis, float value,
                        char op);     // axis 0 to 2; rotation without op in degrees
void vn_typeTransformation(int kind); // in a dialog; 1 scale, 2 rotate, 3 translate
void VN_numericSrtHandle(int kind);   // and then no button of the panel stays chosen
void VN_dialogIncrementPref();        // how far one step goes

// Objects; centre 1: their centres, and the points stay
void VN_doScal(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);
void VN_doRot(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);
void VN_doTrans(__VN_Grafport *view, int group, int centre, const VN_Vector *typed, char op);

// Sons that stayed in the world while the user moved their father alone, and that nothing animates: at other frames they
// stand elsewhere. Tells it once
bool vn_takeHeldSons(const __VN_Model *father);

// Tagged points
void VN_tagScal(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_tagRot(__VN_Grafport *view, int group, const VN_Vector *typed, char op);
void VN_tagTrans(__VN_Grafport *view, int group, const VN_Vector *typed, char op);

// Selected polygons. kind counts otherwise here: 0 translate, 1 rotate, 2 scale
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
void VN_initTransform(__VN_Grafport *view); // before

// One pass; 1 absolute; *goOn: set to 1 before, 0 cancelled
int VN_getTransDelta(int group, VN_Vector *delta, int buttons, int *goOn);
