#pragma once

#include <stdint.h>

enum surfaceOpType : int32_t;
struct VN_Event;

// Commands of the Model module that draw on the selected NURBS surface and take off what is drawn there.

// The user shows a closed NURBS curve, and in a dialog how it is projected. It trims the surface, or is only drawn on it.
// With VN_glbManip.modellingRelation on, the surface stays as it is, and a second one follows it and the curve; further curves
// join that one
void VN_nurbsTrimOrProj(surfaceOpType operation);

// A click on the surface: a dialog lists its cuts or its projected curves, to be deleted one by one
void VN_nurbsDelTrimOrProj(VN_Event *event, surfaceOpType kind);
