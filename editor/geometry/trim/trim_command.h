#pragma once

#include <stdint.h>

enum surfaceOpType : int32_t;
struct VN_Event;

// Commands of the Model module that draw curves on the selected NURBS surface, and remove them.

// The user picks a closed NURBS curve, and chooses in a dialog how it is projected onto the surface. The curve trims
// the surface, or is only drawn on it. With VN_glbManip.modellingRelation on, the surface isn't changed: a second
// surface is trimmed and follows the surface and the curve. Further curves are added to that second surface
void VN_nurbsTrimOrProj(surfaceOpType operation);

// Handles a click on the surface: a dialog lists its trim curves or projected curves, which the user can delete one by
// one
void VN_nurbsDelTrimOrProj(VN_Event *event, surfaceOpType kind);
