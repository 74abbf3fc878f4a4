#pragma once

#include <stdint.h>

enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct __VN_Grafport;
struct fcurve;
struct VN_ElemDict;
struct VN_Event;
struct VN_Fcvkey;
struct VN_Vector;

// The f-curve editor on the screen: views of curves, and commands that edit their keys. Which curves are in it stands in
// core/anim/edited_curves.h.

// ---- Presses in such a view

// Drags a key: pick -1 the one under the pointer, as all pass; freely 0: buttons limit it to an axis
void VN_cdragVector(VN_Event *event, int pick, int freely);
void VN_fcurveMoveKey(VN_Event *event);                   // moves, adds, deletes
void VN_editFcurvePoint(VN_Event *event);                 // set-key dialog, or slopes to 0
void VN_fcurveSlopeManagement(VN_Event *event, int pick); // by the button held: one slope, two, automatic
void VN_fcurveInterpPoint(VN_Event *event, int pick);     // spline, linear, constant
void VN_fcurveTransScl(VN_Event *event);                  // selected curves
void VN_fcurveTransSclTag(VN_Event *event);               // their tagged keys
void VN_fcurveCopyCutPasteTag(VN_Event *event);

// ---- Commands on the selected curves

void VN_setSelectedFcurveInterp(int interp); // 0 to 4, as fcurve::interp
void vn_fcvDeleteTaggedKeys();               // asks before locked ones go
void VN_snapSelectedFcvs();                  // keys onto whole frames
void VN_snapshotSelectedFcvs();              // into fcurve::aux
void VN_swapSelectedFcvsToAux();             // exchanges them

// Rotations: values from -180 to 180, or less than half a turn from key to key
void vn_fcvSetLimitedAngles();
void vn_fcvSetContinuousAngles();

// Their keys in a range, in seconds
enum : int { VN_SECTION_COPY = 4, VN_SECTION_PASTE, VN_SECTION_CUT };
void vn_fcvEditSegsByFrames(fcurve *fcv, float start, float end, int operation); // of one curve
fcurve *VN_getRawFcurvePointer(); // the copy buffer itself, may be null
int VN_rawfcurveRead();           // from a file that the user chooses; 1 done
int VN_rawfcurveWrite();

// Seconds; first: node of VN_scngl; 1 a curve changed
int vn_freezeSelectedFcurveCycle(__VN_GrafNode *first, float start, float end);

// ---- Keys

// key from 1; point: frame and value; the key's new number
int VN_fcurveKeySetVectorFrame(fcurve *fcv, int key, const VN_Vector *point);
int vn_checkKeyLock(fcurve *fcv, VN_Fcvkey *key, float frame); // 1: a locked key other than this one lies there
void vn_dictFcurvesScale(VN_ElemDict *dict, float factor);     // all key times of a scene, snapshots too

// ---- Drawing

void VN_fcurveDraw(fcurve *fcv, __VN_Grafport *view); // polyline; view null: the scene's range

// Keys and handles of a selected curve, and its snapshot
void VN_fcurveFunc(__VN_Grafport *view, fcurve *fcv, VN_SelectState state);
void VN_scannerDraw(__VN_Grafport *view); // current-frame line

// = 1; slope handles are drawn; they can be picked, and are filled then
extern int32_t vn_slopeDraw, vn_slopePick;
int vn_hasSlopeHandle(const fcurve *fcv, int key, int out); // 1 one is drawn; key from 0; out 0: on its left

// ---- The list of names in a view

extern int32_t VN_showFcvGrps; // = 1; it has the named selections that hold curves
void VN_displayfcvScroll(__VN_Grafport *view);
int vn_inWFcvList(__VN_Grafport *view, int x, int y);        // 1 on that list
void vn_fcvTxtLstHandler(__VN_Grafport *view, int x, int y); // a press on it
