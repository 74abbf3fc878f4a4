#pragma once

#include <deque>
#include <string>
#include <vector>

#include "core/geometry/trim/trim.h"
#include "core/system/textlist.h"

struct __VN_Dialog;
struct __VN_Model;

// Functions shared by the dialogs on curves drawn on a NURBS surface. They list the curves, show them on the surface,
// and store the result in all shapes of its model.

// The rows of a list: "TRIM # 1" and so on
struct vn_CurveNames {
    std::deque<std::string> texts;
    std::vector<__VN_Textnode> entries;

    void add(surfaceOpType kind, int count, bool selected);
    void show(__VN_Dialog *dialog, int item); // the dialog refers to these rows
    void clear(__VN_Dialog *dialog, int item);
};

// Returns new polylines of the trim curves, without the border, or of the projected curves. None is highlighted
std::vector<__VN_NurbsCrv *> vn_listDrawnCurves(VN_NurbsSrf *srf, surfaceOpType kind);

// Gives curves to the surface, which owns them and shows the highlighted ones, see VN_nurbsSrfHighlightTrimCurve().
// Empty: removes the former ones
void vn_showDrawnCurves(VN_NurbsSrf *srf, const std::vector<__VN_NurbsCrv *> &curves);

// Asks the user how finely a curve is sampled
void vn_askCurveSteps(const __VN_Model *model, __VN_NurbsCrv *curve);

// Copies the trim curves or the projected curves of `from` to all shapes of the model
void vn_copyDrawnCurves(__VN_Model *model, const VN_NurbsSrf &from, surfaceOpType kind);
