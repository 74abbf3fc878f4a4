#pragma once

#include <deque>
#include <string>
#include <vector>

#include "core/geometry/trim/trim.h"
#include "core/system/textlist.h"

struct __VN_Dialog;
struct __VN_Model;

// What dialogs about the curves on a NURBS surface have in common: they list the curves, show them on the surface, and put
// the result into all shapes of its model.

// The rows of a list: "TRIM # 1" and so on
struct vn_CurveNames {
    std::deque<std::string> texts;
    std::vector<__VN_Textnode> entries;

    void add(surfaceOpType kind, int count, bool selected);
    void show(__VN_Dialog *dialog, int item); // the dialog borrows them
    void clear(__VN_Dialog *dialog, int item);
};

// New polylines of its cuts, without the border, or of its projected curves; none of them is highlighted
std::vector<__VN_NurbsCrv *> vn_listDrawnCurves(VN_NurbsSrf *srf, surfaceOpType kind);

// The surface shows those that are highlighted, VN_nurbsSrfHighlightTrimCurve. It takes them over; none: it shows no more
void vn_showDrawnCurves(VN_NurbsSrf *srf, const std::vector<__VN_NurbsCrv *> &curves);

// How finely a curve is sampled, as the user says
void vn_askCurveSteps(const __VN_Model *model, __VN_NurbsCrv *curve);

// All shapes of the model get the trims, or the projected curves, of `from`
void vn_giveDrawnCurves(__VN_Model *model, const VN_NurbsSrf &from, surfaceOpType kind);
