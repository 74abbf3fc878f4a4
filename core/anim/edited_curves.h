#pragma once

#include <stdint.h>

struct fcurve;

// The f-curves that the user has added to the curve editor. They are nodes of a graph list of their own, VN_scngl.
// F-curve views show them, and commands work on their keys.

extern int32_t VN_clearSelectedFcv; // = 1; commands empty the editor before they add curves

// Adds a curve to the curve editor, if it isn't there yet; null is ignored. select 1: also selects it
void VN_fcvScnglAdd(fcurve *fcv, const char *elemName, int select);

// Adds a curve under exactly this name, of at most 33 characters. Called twice, it adds two nodes
void VN_customFcvScnglAdd(fcurve *fcv, const char *name, int select);

// Removes a curve from the editor and returns it, so that it can be used as a VN_FcurveOper (element_anim.h)
fcurve *VN_fcvScnglBDelete(fcurve *fcv, float unused = 0);
void VN_fcvScnglClear(); // empties the curve editor; only the line of the current frame stays

fcurve *vn_getSelectedFcurvePointer(); // null and a message if not exactly one is selected
void VN_getFcurveDname(fcurve *fcv, const char *elemName); // WRITES the name to fcv->name; reads elemName
void vn_fcurveSetDname(fcurve *fcv, const char *elemName, const char *parameter); // "element.parameter"
