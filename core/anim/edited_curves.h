#pragma once

#include <stdint.h>

struct fcurve;

// The f-curve editor: views that show curves and the commands that edit their keys with the mouse. The curves in the
// editor are the nodes of a graph list of their own, VN_scngl.

extern int32_t VN_clearSelectedFcv; // = 1; commands empty the editor before they add

// into VN_scngl, once; null ignored; select 1 for an element's first
void VN_fcvScnglAdd(fcurve *fcv, const char *elemName, int select);

// name as it stands, at most 33 characters; no search: twice gives two nodes
void VN_customFcvScnglAdd(fcurve *fcv, const char *name, int select);

// fcv; vn_fcvScnglDelete for VN_modelAFunction and VN_elemdictActiveFcvOper
fcurve *VN_fcvScnglBDelete(fcurve *fcv, float unused);
void VN_fcvScnglClear(); // only the scanner stays
fcurve *vn_getSelectedFcurvePointer();                // the one selected; else null and a message
void VN_getFcurveDname(fcurve *fcv, const char *elemName); // WRITES fcv->name; elemName is no buffer
