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

// The f-curve editor: views of curves, and commands that edit their keys. core/anim/edited_curves.h tells which curves
// are in it.

// ---- Mouse presses in such a view

// Drags a key. freely 0: mouse buttons limit the motion to one axis
enum : int { VN_KEY_AT_POINTER = -1 }; // the only value of `pick`
enum : int { VN_DRAG_ALONG_AXIS, VN_DRAG_FREELY };
void VN_cdragVector(VN_Event *event, int pick, int freely);
void VN_fcurveMoveKey(VN_Event *event);                   // moves, adds and deletes keys
void VN_editFcurvePoint(VN_Event *event);                 // opens the dialog of a key, or sets its slopes to 0
void VN_fcurveSlopeManagement(VN_Event *event, int pick); // the button decides: one slope, both, or automatic ones
void VN_fcurveInterpPoint(VN_Event *event, int pick);     // sets spline, linear or constant interpolation
void VN_fcurveTransScl(VN_Event *event);                  // moves or scales selected curves
void VN_fcurveTransSclTag(VN_Event *event);               // moves or scales their tagged keys
void VN_fcurveCopyCutPasteTag(VN_Event *event);

// ---- Commands on the selected curves

void VN_setSelectedFcurveInterp(int interp); // 0 to 4, as in fcurve::interp
void vn_fcvDeleteTaggedKeys();               // asks before it deletes locked keys
void VN_snapSelectedFcvs();                  // moves their keys onto frames
void VN_snapshotSelectedFcvs();              // keeps a copy of each curve in fcurve::aux
void VN_swapSelectedFcvsToAux();             // exchanges the curves with these copies

// For rotations: brings values between -180 and 180, or makes them change by less than half a turn from key to key
void vn_fcvSetLimitedAngles();
void vn_fcvSetContinuousAngles();

// Edit the keys in a range of time, in seconds
enum : int { VN_SECTION_COPY = 4, VN_SECTION_PASTE, VN_SECTION_CUT };
void vn_fcvEditSegsByFrames(fcurve *fcv, float start, float end, int operation); // for one curve
fcurve *VN_getRawFcurvePointer(); // the copy buffer itself; may be null
int VN_rawfcurveRead();           // reads it from a file that the user chooses; 1: done
int VN_rawfcurveWrite();

// Replaces the repetition of cycled curves by keys. Times are in seconds; first: the first node of VN_scngl. 1: a curve
// has changed
int vn_freezeSelectedFcurveCycle(__VN_GrafNode *first, float start, float end);

// ---- Keys

// Moves a key. key: its number, from 1; point: frame and value. Returns the key's new number
int VN_fcurveKeySetVectorFrame(fcurve *fcv, int key, const VN_Vector *point);
int vn_checkKeyLock(fcurve *fcv, VN_Fcvkey *key, float frame); // 1: another key, which is locked, is at this frame
void vn_dictFcurvesScale(VN_ElemDict *dict, float factor);     // scales all key times of a scene, also of snapshots

// ---- Drawing

void VN_fcvScrollBuild(); // draws the views with their lists of names again; nothing while VN_scngl is null

void VN_fcurveDraw(fcurve *fcv, __VN_Grafport *view); // as a polyline; view null: in the scene's range of frames

// Draws keys and handles of a selected curve, and its snapshot
void VN_fcurveFunc(__VN_Grafport *view, fcurve *fcv, VN_SelectState state);
void VN_scannerDraw(__VN_Grafport *view); // the line at the current frame

// = 1. vn_slopeDraw: slope handles are drawn; vn_slopePick: they can be picked, and are drawn filled
extern int32_t vn_slopeDraw, vn_slopePick;
// Whether it is drawn. key: from 0; out false: the left handle
bool vn_hasSlopeHandle(const fcurve *fcv, int key, bool out);

// ---- The list of names in a view

extern int32_t VN_showFcvGrps;                 // = 1; the list includes named selections that contain curves
void VN_displayfcvScroll(__VN_Grafport *view); // draws the list
int vn_inWFcvList(__VN_Grafport *view, int x, int y);        // 1: the point lies on that list
void vn_fcvTxtLstHandler(__VN_Grafport *view, int x, int y); // handles a press on the list
