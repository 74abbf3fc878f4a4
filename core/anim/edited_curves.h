#pragma once

#include <stdint.h>

struct fcurve;

// The f-curves that the user has brought into the editor: nodes of a graph list of their own, VN_scngl. Views of f-curves
// show them, and commands work on their keys.

extern int32_t VN_clearSelectedFcv; // = 1; commands empty the editor before they add

// Once; null is ignored. select 1 for an element's first
void VN_fcvScnglAdd(fcurve *fcv, const char *elemName, int select);

// Under a name of at most 33 characters, as it stands. Twice gives two nodes
void VN_customFcvScnglAdd(fcurve *fcv, const char *name, int select);

// Takes one out, and gives it: a VN_FcurveOper (element_anim.h)
fcurve *VN_fcvScnglBDelete(fcurve *fcv, float unused);
void VN_fcvScnglClear(); // only the line of the current frame stays

fcurve *vn_getSelectedFcurvePointer();                     // the one selected; else null and a message
void VN_getFcurveDname(fcurve *fcv, const char *elemName); // WRITES fcv->name; elemName is no buffer
void vn_fcurveSetDname(fcurve *fcv, const char *elemName, const char *parameter);
