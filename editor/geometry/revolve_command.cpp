// Revolves the selected contours round an axis.

#include "editor/geometry/revolve_command.h"

#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <string>

#include "core/construction/revolution.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/geometry/revolution/axis.h"
#include "core/geometry/revolution/revolve.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "dialogs/revolution.h"
#include "editor/geometry/curve_pick.h"
#include "editor/geometry/solid_command.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/module.h"

namespace
{
// The data is released with free, which runs no destructors, so the structure must stay plain
// data.
struct Release {
    void operator()(__VN_RevolutionData *data) const { free(data); }
};
using DataPtr = std::unique_ptr<__VN_RevolutionData, Release>;

// Radians in one degree, and 360 degrees in radians.
constexpr float radian = 0.0174532925f, fullTurn = 6.2831853f;

// The initial values give a full turn round Y in 8 steps. The angle is kept in radians.
struct Settings {
    vn_SolidChoice solidKind;
    int32_t axis = VN_REVOL_Y, steps = 8, surfaceSteps = 3, subdivision = 5;
    float angle = fullTurn;
    int16_t caps = 0;
};
} // namespace

static Settings settings; // those that were last accepted

// ---- The dialog ----

using enum dialogs::revolution::Item;

// PATCH_TYPES and DEGREES are the first of three consecutive buttons each, which show relies on.
static constexpr vn_SolidButtons buttons = {MESH, PATCH, NURBS, PATCH_TYPES, DEGREES};

static void show(__VN_Dialog *dialog, const vn_SolidChoice &solidKind, bool isNurbs)
{
    buttons.show(dialog, solidKind);
    // A NURBS contour can give a NURBS surface and other contours a patch, so the button that
    // doesn't fit is greyed, along with its types or degrees.
    VN_setStateGhost(dialog, buttons.patch, isNurbs);
    VN_setStateGhost(dialog, buttons.nurbs, !isNurbs);
    for (int i = 0; i < 3; ++i) {
        VN_setStateGhost(dialog, buttons.patchTypes + i, isNurbs);
        VN_setStateGhost(dialog, buttons.degrees + i, !isNurbs);
    }
    // The subdivision is only open for a mesh, the surface steps only for a patch or NURBS.
    for (const int item : {SUBDIVISION, SUBDIVISION_LABEL})
        VN_setStateGhost(dialog, item, solidKind.isSurface());
    for (const int item : {SURFACE_STEPS, SURFACE_STEPS_LABEL})
        VN_setStateGhost(dialog, item, !solidKind.isSurface());
}

// Returns null if the dialog can't be opened, is cancelled, or has too few steps; the caller then
// stops.
static DataPtr askForSettings(bool isNurbs)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return nullptr;
    // Work is done on a copy, so that Cancel leaves the remembered settings alone. The kind is
    // then fitted to this contour, as the last one may have been of the other sort.
    Settings chosen = settings;
    chosen.solidKind.fit(isNurbs);
    vn_RecordField fields[9] = {{CAPS, &chosen.caps},
                                {SUBDIVISION, &chosen.subdivision},
                                {STEPS, &chosen.steps},
                                {SURFACE_STEPS, &chosen.surfaceSteps}};
    // The axis number is used both as an index and as an offset from the first button, so the axes
    // must be consecutive in both. 4 + axis must stay below 9.
    for (int axis = VN_REVOL_X; axis <= VN_REVOL_PICKED_CURVE; ++axis)
        fields[4 + axis] = {AXES + axis, &chosen.axis, VN_CHOICE, axis};
    // The factor lets the user type degrees while the variable holds radians: 6.2831853 is shown
    // as 360.
    const vn_NumberField angle = {ANGLE, &chosen.angle, "%1.6f", radian};
    vn_recordShow(dialog, fields);
    vn_numberFieldsShow(dialog, {&angle, 1});
    show(dialog, chosen.solidKind, isNurbs);
    VN_dialogDraw(dialog);

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        if (!vn_recordClick(dialog, fields, item))
            buttons.click(item, &chosen.solidKind);
        show(dialog, chosen.solidKind, isNurbs);
    }
    if (item == OK) {
        vn_recordStore(dialog, fields);
        vn_numberFieldsStore(dialog, {&angle, 1});
        // Makes a negative count positive, so -8 gives 8. The max avoids INT32_MIN, whose absolute
        // value doesn't fit in an int.
        for (int32_t *count : {&chosen.steps, &chosen.surfaceSteps})
            *count = std::abs(std::max(*count, -INT32_MAX));
        // Comes before the steps are checked, so a refused entry is still there to be corrected
        // next time.
        settings = chosen;
    }
    VN_dialogClose(dialog);

    if (item != OK)
        return nullptr;
    const bool isFullTurn = vn_isFullTurn(chosen.angle);
    // A full turn needs 3 steps to enclose anything, while a partial one can be a single step.
    if (chosen.steps < (isFullTurn ? 3 : 1)) {
        vn_warnUser(isFullTurn ? "A full turn takes at least 3 steps."
                               : "A revolution takes at least 1 step.");
        return nullptr;
    }
    DataPtr data(VN_revolutionDataAllocate());
    data->CLOSE = chosen.caps;
    // In radians, despite the name.
    data->DEGREE = chosen.angle;
    data->STEP = chosen.steps;
    data->AXIS = chosen.axis;
    data->SUBDIVISION = chosen.subdivision;
    data->IS_PATCH = chosen.solidKind.isSurface();
    data->REVOL_SUB = chosen.surfaceSteps;
    data->SPL_TYPE = chosen.solidKind.surfaceType(data->SPL_TYPE);
    return data;
}

// ---- The command ----

static __VN_Model *newAxis()
{
    VN_Spline *spline = VN_splineAllocate();
    // Each point goes in at index nbKey, so after those already there: the axis runs from the
    // origin to (2, 2, 0).
    for (const VN_Vector &position : {VN_Vector{0, 0, 0}, VN_Vector{2, 2, 0}})
        VN_splineAddPoint(spline, spline->nbKey, &position);
    VN_splineUpdateMatrix(spline);
    __VN_Model *axis = VN_modelGetNode(spline, VN_MODELTYPE_SPLINE, "spline");
    VN_graflistAddData(vn_currentGrafList(), axis, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    return axis;
}

static __VN_Model *pickAxis()
{
    const __VN_Model *axis = VN_splineGet();
    if (!axis || !vn_contourIsDrawn(axis))
        return nullptr;
    // Extra points only bring a warning; the curve is still used.
    if (const VN_Spline *spline = vn_modelSpline(axis); spline && spline->nbKey > 2)
        vn_warnUser("The first 2 visible points are the axis.");
    if (const __VN_NurbsCrv *nurbs = vn_modelNurbsCrv(axis); nurbs && nurbs->dir.noPoints > 2)
        vn_warnUser("The curve's first 2 visible points are the axis.");
    return const_cast<__VN_Model *>(axis);
}

// Filters the selection down to curves, asks once for settings, then revolves each drawn contour
// with them. A contour that is refused doesn't stop the others.
void vn_revolution()
{
    std::vector<__VN_GrafNode *> nodes = vn_selectedModels(VN_WALK_ALL);
    std::erase_if(nodes, [](const __VN_GrafNode *node) {
        return !vn_modelSpline(vn_modelOf(node)) && !vn_modelNurbsCrv(vn_modelOf(node));
    });
    if (nodes.empty()) {
        VN_statusDisplayMessage("A curve or a face must be selected.", VN_SEVERITY_WARNING);
        return;
    }
    __VN_Model *first = vn_modelOf(nodes[0]);
    // The first contour alone decides which kinds the dialog offers. If it isn't drawn, no dialog
    // opens and the command ends.
    const DataPtr data =
        vn_contourIsDrawn(first) ? askForSettings(vn_modelNurbsCrv(first) != nullptr) : nullptr;
    if (!data)
        return VN_mdlStatusMessages();
    // A picked axis is shared by all the contours. It stays null for the X, Y and Z axes.
    __VN_Model *axis = data->AXIS == VN_REVOL_PICKED_CURVE ? pickAxis() : nullptr;
    if (data->AXIS == VN_REVOL_PICKED_CURVE && !axis)
        return VN_mdlStatusMessages();

    const vn_LongWork work("Revolving");
    std::string refusal;
    std::vector<__VN_GrafNode *> solids;
    for (const __VN_GrafNode *node : nodes) {
        // May leave by an exception; data is then freed by its DataPtr.
        vn_throwIfStopped();
        __VN_Model *contour = vn_modelOf(node), *solid = nullptr;
        if (!vn_contourIsDrawn(contour))
            continue;
        // Every contour gets an axis curve of its own.
        if (data->AXIS == VN_REVOL_NEW_CURVE)
            axis = newAxis();
        std::string reason;
        // Only a NURBS contour made into a surface has this minimum: with order 4, at least 3
        // steps.
        const __VN_NurbsCrv *nurbs = data->IS_PATCH ? vn_modelNurbsCrv(contour) : nullptr;
        if (nurbs && data->STEP < nurbs->dir.order - 1)
            reason = "You must have at least a step of " + std::to_string(nurbs->dir.order - 1);
        else if (vn_revolveModel(contour, axis, &solid, *data, &reason) && solid) {
            solids.push_back(vn_addSolid(solid, contour));
            if (VN_glbManip.modellingRelation) {
                // The relation needs its own copy for each solid, since data is freed when the
                // command returns.
                __VN_RevolutionData *own = VN_revolutionDataAllocate();
                *own = *data;
                VN_edModelSetRevolution(solid, contour, axis, own);
            }
        }
        // Only the last refusal is kept for the message after the loop; the text stays empty if
        // there was none.
        if (!reason.empty())
            refusal = reason;
    }
    vn_selectOnlyMade(solids);
    vn_warnOfSolids(refusal.c_str());
    vn_checkScene();
    VN_mdlStatusMessages();
}
