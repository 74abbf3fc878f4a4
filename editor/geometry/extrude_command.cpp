// Extrudes the selected contours or, in polygon mode, the selected polygons.

#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <string>

#include "core/construction/extrusion.h"
#include "core/construction/solid_parts.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/mesh.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "dialogs/extrusion.h"
#include "editor/geometry/curve_pick.h"
#include "editor/geometry/extrude_command.h"
#include "editor/geometry/solid_command.h"
#include "editor/model/duplicate.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/module.h"

namespace
{
// The data owns its repetition, which must go first, as its address is read from the data. Either
// may come from a dialog that set no repetition, since free() accepts null.
struct Release {
    void operator()(__VN_ExtrusionData *data) const
    {
        free(data->repetition);
        free(data);
    }
};
using DataPtr = std::unique_ptr<__VN_ExtrusionData, Release>;

// The choices in a form that can simply be copied: the dialog works on a copy, and dataOf()
// translates it into the data for the extrusion.
struct Settings {
    vn_SolidChoice solidKind;
    int32_t axis = VN_EXTRUDE_Z;
    int32_t steps = 1, surfaceSteps = 1, subdivision = 5, bevelSteps = 3;
    float depth = 1, radius = 0.25f;
    int16_t caps = 1, bevels = 0, top = 1, side = 1, bottom = 1, pathAtPolygons = 1;
};
} // namespace

static Settings settings; // those that were last accepted

// ---- The dialog

using enum dialogs::extrusion::Item;

static constexpr vn_SolidButtons buttons = {MESH, PATCH, NURBS, PATCH_TYPES, DEGREES};

static void grey(__VN_Dialog *dialog, int first, int last, bool greyed)
{
    // Includes the last item. The callers name whole groups by their first and last items, and so
    // rely on the items being numbered in this order.
    for (int item = first; item <= last; ++item)
        VN_setStateGhost(dialog, item, greyed);
}

// Sets the state of all items each time, as the dialog keeps the greyed ones from its last opening.
static void greyUnusedItems(__VN_Dialog *dialog, const Settings &chosen, bool isNurbs)
{
    // Here bevels means that they take effect: they must be switched on, for a mesh, and not along
    // a path.
    const bool isOfPolygons = VN_glbManip.target == VN_MANIP_POL,
               isMesh = chosen.solidKind.kind == VN_SOLID_MESH, isOnPath = chosen.axis == VN_EXTRUDE_PATH,
               bevels = isMesh && chosen.bevels && !isOnPath;
    grey(dialog, TRANSFORMATIONS, PATH_AT_POLYGONS, !isOfPolygons);
    grey(dialog, REPETITION, REPETITION, !isOfPolygons);
    grey(dialog, AXES, AXES + 2, isOfPolygons);
    // Polygons are extruded only along a path, so the settings for the kind of solid, its depth
    // and its bevels don't apply. The early return keeps the lines below from enabling them again.
    if (isOfPolygons) {
        grey(dialog, STEPS_LABEL, STEPS, /*greyed=*/false);
        grey(dialog, DEPTH_LABEL, PATCH_TYPES + 2, /*greyed=*/true);
        grey(dialog, buttons.nurbs, DEGREES + 2, /*greyed=*/true);
        grey(dialog, SURFACE_STEPS_LABEL, SURFACE_STEPS, /*greyed=*/true);
        return;
    }
    // Along a path, the steps count only for a mesh.
    grey(dialog, STEPS_LABEL, STEPS, isOnPath && !isMesh);
    grey(dialog, DEPTH_LABEL, DEPTH, isOnPath);
    grey(dialog, buttons.mesh, buttons.mesh, /*greyed=*/false);
    // Patches are offered for splines and NURBS surfaces for NURBS curves, one excluding the
    // other; a mesh can be made of both.
    grey(dialog, buttons.patch, buttons.patch, isNurbs);
    grey(dialog, buttons.nurbs, buttons.nurbs, !isNurbs);
    grey(dialog, SUBDIVISION_LABEL, SUBDIVISION, !isMesh);
    // Bevelled meshes are closed anyway, so the caps are no choice while bevels take effect.
    grey(dialog, CAPS, CAPS, bevels);
    grey(dialog, BEVELS, BEVELS, !isMesh || isOnPath);
    grey(dialog, RADIUS_LABEL, BOTTOM, !bevels);
    grey(dialog, PATCH_TYPES, PATCH_TYPES + 2, isNurbs || isOnPath);
    grey(dialog, DEGREES, DEGREES + 2, !isNurbs || isOnPath);
    grey(dialog, SURFACE_STEPS_LABEL, SURFACE_STEPS, isMesh || isOnPath);
}

// Takes over the repetition, which is freed together with the returned data.
static DataPtr dataOf(const Settings &settings, __VN_RepetitionData *repetition)
{
    DataPtr data(VN_extrusionDataAllocate());
    data->CLOSE = settings.caps;
    data->DEPTH = settings.depth;
    data->STEP = settings.steps;
    data->EXTRU_STEP = settings.surfaceSteps;
    data->SIMPLE = settings.axis;
    data->IS_PATCH = settings.solidKind.isSurface();
    data->SPL_TYPE = settings.solidKind.surfaceType(data->SPL_TYPE);
    data->pathAtPolygons = settings.pathAtPolygons;
    data->repetition = repetition;
    // The fields below matter only for meshes. For a surface they keep what the allocation has put
    // there.
    if (data->IS_PATCH)
        return data;

    data->SUBDIVISION = settings.subdivision;
    data->BEVEL = settings.bevels;
    data->BEVEL_TOP = settings.top;
    data->BEVEL_SIDE = settings.side;
    data->BEVEL_BOTTOM = settings.bottom;
    // The field has 16 bits: 40000 steps become 32767, and 0 becomes 1.
    data->NB_BEVEL = int16_t(std::clamp<int32_t>(settings.bevelSteps, 1, INT16_MAX));
    data->RADIUS = settings.radius;
    const bool isBevelled =
        data->BEVEL && data->SIMPLE != VN_EXTRUDE_PATH && VN_glbManip.target != VN_MANIP_POL;
    // Only tells the user; CLOSE stays as chosen.
    if (isBevelled && !data->CLOSE)
        vn_warnUser("Bevelled meshes are closed by default.");
    return data;
}

// Returns null if the dialog can't be opened or is cancelled, and the remembered settings then
// stay as they were.
static DataPtr askForSettings(bool isNurbs)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return nullptr;
    const bool isOfPolygons = VN_glbManip.target == VN_MANIP_POL;
    Settings chosen = settings;
    // Polygon mode has no straight extrusion, so the path is set here, and vn_extrusion() will ask
    // for a curve.
    if (isOfPolygons)
        chosen.axis = VN_EXTRUDE_PATH;
    else
        chosen.solidKind.fit(isNurbs);

    // Ties each item to a member of the copy. The last four share one member: each stands for one
    // value of the axis, the fourth for the path.
    const vn_RecordField fields[] = {{STEPS, &chosen.steps},
                                     {SURFACE_STEPS, &chosen.surfaceSteps},
                                     {DEPTH, &chosen.depth},
                                     {SUBDIVISION, &chosen.subdivision},
                                     {CAPS, &chosen.caps},
                                     {BEVELS, &chosen.bevels},
                                     {RADIUS, &chosen.radius},
                                     {BEVEL_STEPS, &chosen.bevelSteps},
                                     {TOP, &chosen.top},
                                     {SIDE, &chosen.side},
                                     {BOTTOM, &chosen.bottom},
                                     {PATH_AT_POLYGONS, &chosen.pathAtPolygons},
                                     {AXES, &chosen.axis, VN_CHOICE, VN_EXTRUDE_X},
                                     {AXES + 1, &chosen.axis, VN_CHOICE, VN_EXTRUDE_Y},
                                     {AXES + 2, &chosen.axis, VN_CHOICE, VN_EXTRUDE_Z},
                                     {AXES + 3, &chosen.axis, VN_CHOICE, VN_EXTRUDE_PATH}};
    __VN_RepetitionData *repetition = nullptr;
    vn_recordShow(dialog, fields);
    buttons.show(dialog, chosen.solidKind);
    greyUnusedItems(dialog, chosen, isNurbs);
    VN_dialogDraw(dialog);

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL) {
        if (item == TRANSFORMATIONS) {
            // The former repetition is given up before the dialog writes a new one to the same
            // pointer; otherwise its memory would be lost.
            free(repetition);
            repetition = nullptr;
            VN_dialogRepetitiveTransformation("Extrusion Transformations", &repetition, /*showCount=*/0);
            VN_dialogDraw(dialog);
        } else if (vn_recordClick(dialog, fields, item)) {
            // Reads the items back into the copy at once, as the greying below depends on the new
            // values.
            vn_recordStore(dialog, fields);
        } else {
            buttons.click(item, &chosen.solidKind);
        }
        buttons.show(dialog, chosen.solidKind);
        greyUnusedItems(dialog, chosen, isNurbs);
    }
    if (item == OK) {
        // Reads the items once more, since the loop does so only after a click on one of them.
        vn_recordStore(dialog, fields);
        // Makes negative counts positive: -3 becomes 3. The lowest 32-bit number has no positive
        // counterpart, so it is first raised by one, and becomes 2147483647.
        for (int32_t *count : {&chosen.steps, &chosen.surfaceSteps, &chosen.bevelSteps})
            *count = std::abs(std::max(*count, -INT32_MAX));
        chosen.radius = std::abs(chosen.radius);
        // Remembered as soon as the dialog is accepted, even if the user then cancels the picking
        // of the path.
        settings = chosen;
    }
    VN_dialogClose(dialog);
    // From here the data owns the repetition; after a cancel, it is freed below instead.
    if (item == OK)
        return dataOf(chosen, repetition);
    free(repetition);
    return nullptr;
}

// ---- The command

static bool isPath(const __VN_Model *path)
{
    const VN_Spline *spline = vn_modelSpline(path);
    // These two types use their outer keys only to shape the curve, so that the first segment
    // needs four keys; the other types need two.
    const bool hasOuterKeys =
        spline && (spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL);
    // No spline: vn_contourIsDrawn() decides, and a refusal shows no message here.
    if (!spline)
        return vn_contourIsDrawn(path);
    if (spline->nbKey >= (hasOuterKeys ? 4 : 2))
        return true;
    vn_warnUser("The path needs more points.");
    return false;
}

static void extrudeContours(const std::vector<__VN_GrafNode *> &nodes, __VN_Model *path,
                            const __VN_ExtrusionData &data)
{
    // Holds the last reason only, so that many refused contours lead to one warning at the end
    // instead of one each.
    std::string refusal;
    std::vector<__VN_GrafNode *> solids;
    for (const __VN_GrafNode *node : nodes) {
        vn_throwIfStopped();
        __VN_Model *contour = vn_modelOf(node), *solid = nullptr;
        if (!vn_contourIsDrawn(contour))
            continue;
        const VN_Spline *spline = vn_modelSpline(contour);
        // Faces are exempt by their type. The warning doesn't stop the extrusion of this contour.
        if (data.BEVEL && !path && contour->type == VN_MODELTYPE_SPLINE && !spline->closed)
            vn_warnUser("You cannot apply bevelling to an open curve.");
        std::string why;
        if (vn_extrudeModel(contour, path, &solid, data, &why) && solid) {
            solids.push_back(vn_addSolid(solid, contour));
            if (VN_glbManip.modellingRelation) {
                // Each relation gets a copy of its own, as the caller frees the original. The
                // repetition is taken out of the copy, or two owners would hold the same memory.
                __VN_ExtrusionData *own = VN_extrusionDataAllocate();
                *own = data;
                own->repetition = nullptr;
                VN_edModelSetExtrusion(solid, contour, path, own);
            }
        }
        if (!why.empty())
            refusal = why;
    }
    vn_selectOnlyMade(solids);
    vn_warnOfSolids(refusal.c_str());
}

static bool hasSelectedPolygons(const __VN_Model *model)
{
    // Looks only at the current definition of the model.
    return model->type == VN_MODELTYPE_MESH && model->data &&
           static_cast<const VN_Mesh *>(model->data[model->curdef])->polygonList;
}

// Filters the selection, asks for the settings, lets the user pick a path if one is needed, and
// only then changes the scene. Each return of 0 comes before that change.
int vn_extrusion()
{
    const bool isOfPolygons = VN_glbManip.target == VN_MANIP_POL;
    std::vector<__VN_GrafNode *> nodes = vn_selectedModels(VN_WALK_ALL);
    std::erase_if(nodes, [=](const __VN_GrafNode *node) {
        const __VN_Model *model = vn_modelOf(node);
        return isOfPolygons ? !hasSelectedPolygons(model)
                            : !vn_modelSpline(model) && !vn_modelNurbsCrv(model);
    });
    if (nodes.empty()) {
        VN_statusDisplayMessage(isOfPolygons ? "A polygon must be selected when extruding in POL mode"
                                             : "A curve or a face must be selected.",
                                VN_SEVERITY_WARNING);
        return 0;
    }
    // A single NURBS curve among the selected models switches the dialog to NURBS for all of them.
    const bool isNurbs = std::any_of(nodes.begin(), nodes.end(), [](const __VN_GrafNode *node) {
        return vn_modelNurbsCrv(vn_modelOf(node)) != nullptr;
    });
    const DataPtr data = askForSettings(isNurbs);
    if (!data)
        return 0;
    // Picked after the dialog is closed, as only its answer tells whether a path is needed. In
    // polygon mode it always is, so the path isn't null in the call below.
    __VN_Model *path = data->SIMPLE == VN_EXTRUDE_PATH ? VN_splineGet() : nullptr;
    if (data->SIMPLE == VN_EXTRUDE_PATH && (!path || !isPath(path)))
        return 0;

    {
        // The block ends the long work before the scene is checked.
        const vn_LongWork work("Extruding");
        if (isOfPolygons)
            vn_meshExtrudeSelectedPolOnCurve(path, data.get());
        else
            extrudeContours(nodes, path, *data);
    }
    vn_checkScene();
    VN_mdlStatusMessages();
    return 1;
}
