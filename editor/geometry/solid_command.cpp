/*
 * Holds what the commands that make solids from contours share: the choice between polygons and
 * surfaces with its buttons, a test of the contour, and the adding and reporting of results. The
 * buttons keep no state; show() writes a choice to the dialog and click() changes that choice.
 */
#include "editor/geometry/solid_command.h"

#include "core/construction/solid_parts.h"
#include "core/construction/surface_of_curves.h"
#include "core/dialog/dialog.h"
#include "core/geometry/mesh.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"

// ---- Kind of geometry

void vn_SolidChoice::fit(bool isNurbs)
{
    // A NURBS contour can't give a spline patch, nor a spline contour a NURBS surface; polygons
    // suit both.
    if (kind == (isNurbs ? VN_SOLID_PATCH : VN_SOLID_NURBS))
        kind = VN_SOLID_MESH;
}

int32_t vn_SolidChoice::surfaceType(int32_t other) const
{
    static constexpr int32_t types[] = {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_BSPLINE};
    // NURBS degrees are stored as numbers from 1, so button index 2 gives 3.
    return kind == VN_SOLID_PATCH ? types[patchType] : kind == VN_SOLID_NURBS ? degree + 1 : other;
}

void vn_SolidButtons::show(__VN_Dialog *dialog, const vn_SolidChoice &choice) const
{
    VN_setStateItem(dialog, mesh, choice.kind == VN_SOLID_MESH);
    VN_setStateItem(dialog, patch, choice.kind == VN_SOLID_PATCH);
    VN_setStateItem(dialog, nurbs, choice.kind == VN_SOLID_NURBS);
    for (int i = 0; i < 3; ++i) {
        VN_setStateItem(dialog, patchTypes + i, choice.kind == VN_SOLID_PATCH && choice.patchType == i);
        VN_setStateItem(dialog, degrees + i, choice.kind == VN_SOLID_NURBS && choice.degree == i);
    }
}

bool vn_SolidButtons::click(int item, vn_SolidChoice *choice) const
{
    // An item outside a group gives an index below 0 or above 2, which the range tests reject.
    const int type = item - patchTypes, degree = item - degrees;
    if (type >= 0 && type < 3)
        choice->patchType = type;
    if (degree >= 0 && degree < 3)
        choice->degree = degree;
    const bool isPatch = item == patch || (type >= 0 && type < 3),
               isNurbs = item == nurbs || (degree >= 0 && degree < 3);
    if (!isPatch && !isNurbs && item != mesh)
        return false;
    choice->kind = isPatch ? VN_SOLID_PATCH : isNurbs ? VN_SOLID_NURBS : VN_SOLID_MESH;
    return true;
}

// ---- The selected models

bool vn_contourIsDrawn(const __VN_Model *contour)
{
    VN_Spline *spline = vn_modelSpline(contour);
    const __VN_NurbsCrv *nurbs = vn_modelNurbsCrv(contour);
    // A NURBS curve needs at least as many points as its order: with order 4, three points draw
    // nothing.
    if (spline ? VN_splineNbSegment(spline) > 0 : nurbs && nurbs->dir.noPoints >= nurbs->dir.order)
        return true;
    vn_warnUser(contour->type == VN_MODELTYPE_FACE ? "The face must be visible."
                                                   : "The curve must have a visible segment.");
    return false;
}

__VN_GrafNode *vn_addSolid(__VN_Model *solid, __VN_Model *contour)
{
    __VN_GrafNode *node = VN_graflistAddData(vn_currentGrafList(), solid, VN_GRAF_MODEL, VN_ADD_SELECTED);
    vn_copyLooks(vn_looksOf(contour), solid, VN_LOOKS_MOVING);
    return node;
}

void vn_warnOfSolids(const char *why)
{
    // This compares addresses, not text, so callers must pass on the very pointer that
    // vn_tooManyPolygons() returns.
    if (why == vn_tooManyPolygons())
        VN_maxNbPolWarning();
    else if (*why)
        vn_warnUser(why);
}
