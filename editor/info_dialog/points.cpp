// The dialog that lists the points of a model as numbers, which the user can change

#include <map>
#include <vector>

#include "core/deform/envelope.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/model/control_points.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/model/transform/edited_points.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "dialogs/point_list.h"
#include "dialogs/point_list_with_trim_curves.h"
#include "editor/geometry/trim/drawn_curves.h"
#include "editor/info_dialog.h"
#include "editor/info_dialog/page.h"
#include "editor/info_dialog/point_list.h"
#include "editor/ui/dialog/run_dialog.h"

using enum dialogs::point_list::Item;
using dialogs::point_list_with_trim_curves::TRIMS;
static constexpr int spaces[] = {LOCAL, GLOBAL};

// The comparison also turns down NaN. On false, the callers skip the whole point, so its position
// stays as it was too.
static bool acceptsWeight(double w)
{
    if (w > 0)
        return true;
    displayStatusWarning("wrong w value");
    return false;
}

namespace
{
// The control points of a model, or of one contour of a face
class ModelPoints
{
  public:
    // A spline face counts its contours from -1, another face from 0, and the subtraction turns
    // both into a run number from 0. Contour 1 is thus run 2 of a spline face, but run 1 of
    // another face. If no run is found, its count is 0 and read returns no rows.
    ModelPoints(__VN_Model *model, int contour) : model(model), geometry(vn_editedGeometry(model))
    {
        const bool isFace = model->type == VN_MODELTYPE_FACE;
        const int outerContour = isFace && static_cast<VN_Face *>(geometry)->isSpline ? -1 : 0;
        if (!geometry || !vn_pointRun(geometry, model->type, isFace ? contour - outerContour : 0, &run))
            run = {};
    }

    std::vector<vn_PointRow> read() const
    {
        std::vector<vn_PointRow> rows;
        for (int i = 0; i < run.count; ++i) {
            const VN_CtrlVertex point = vn_readPoint(run, i);
            rows.push_back({{point.x, point.y, point.z, point.w}, false});
        }
        return rows;
    }
    // Expects the rows that read returned, in the same order and number. Unchanged points are
    // skipped, so they aren't rewritten from values narrowed to float.
    void write(const std::vector<vn_PointRow> &rows) const
    {
        for (int i = 0; i < run.count; ++i) {
            const auto &[x, y, z, w] = rows[size_t(i)].values;
            if (!rows[size_t(i)].changed || (run.rational && !acceptsWeight(w)))
                continue;
            if (run.rational)
                reinterpret_cast<double *>(vn_pointAt(run, i))[3] = w;
            vn_writePosition(run, i, {float(x), float(y), float(z)});
        }
        vn_editedPointsMoved(geometry, model->type);
        for (size_t i = 0; i < rows.size(); ++i)
            if (rows[i].changed)
                vn_envelopMarkMoved(model, int(i));
        vn_pointsSettled(model);
        VN_modelTouchGeometry(model);
    }

  private:
    __VN_Model *model;
    void *geometry;
    vn_PointRun run = {};
};

// The points of a trim curve on a surface, in the plane of the curve
struct TrimPoints {
    VN_NurbsCompCrv *trim;

    std::vector<vn_PointRow> read() const
    {
        std::vector<vn_PointRow> rows;
        const __VN_NurbsCrv *curve = trim->count > 0 ? trim->curves[0] : nullptr;
        for (int i = 0; curve && i < curve->dir.noPoints; ++i) {
            const VN_NurbsPoint &point = curve->points[i];
            // The curve stores x, y and z multiplied by the weight: a stored (4, 2, 0, 2) is shown
            // as 2, 1, 0 with weight 2. Since write multiplies by the new weight, a change of w
            // alone leaves the shown position as it is.
            rows.push_back({{point.x / point.w, point.y / point.w, point.z / point.w, point.w}, false});
        }
        return rows;
    }
    void write(const std::vector<vn_PointRow> &rows) const
    {
        for (size_t i = 0; i < rows.size(); ++i) {
            const auto &[x, y, z, w] = rows[i].values;
            VN_NurbsPoint &point = trim->curves[0]->points[i];
            if (!rows[i].changed || !acceptsWeight(w))
                continue;
            point.x = x * w;
            point.y = y * w;
            point.z = z * w;
            point.w = w;
        }
        VN_trimCrvToLineUpdate(trim);
    }
};
} // namespace

// Null stands for a type that this dialog doesn't list; VN_dialogPointsInfo turns such models
// down. For a face the definition is read, so it must not be null.
static const char *kindOf(const __VN_Model &model)
{
    switch (model.type) {
    case VN_MODELTYPE_MESH:
        return "POLYGON";
    case VN_MODELTYPE_PATCH:
        return "PATCH";
    case VN_MODELTYPE_SPLINE:
        return "SPLINE";
    case VN_MODELTYPE_FACE:
        return static_cast<const VN_Face *>(model.definition)->isSpline ? "FACE" : "NURBS Curve";
    case VN_MODELTYPE_NURBS_CURVE:
        return "NURBS Curve";
    case VN_MODELTYPE_NURBS_SURFACE:
        return "NURBS Surface";
    default:
        return nullptr;
    }
}

static bool hasWeights(const __VN_Model &model)
{
    return model.type == VN_MODELTYPE_NURBS_CURVE || model.type == VN_MODELTYPE_NURBS_SURFACE ||
           (model.type == VN_MODELTYPE_FACE && !static_cast<const VN_Face *>(model.definition)->isSpline);
}

// Null also for a surface without trim curves, so that the callers need only one test to choose
// between the two dialogs.
static VN_NurbsSrf *trimmedSurface(const __VN_Model &model)
{
    auto *surface =
        model.type == VN_MODELTYPE_NURBS_SURFACE ? static_cast<VN_NurbsSrf *>(model.definition) : nullptr;
    return surface && surface->noTrims > 0 ? surface : nullptr;
}

namespace
{
// The dialog for the points of a model. On a trimmed surface, the user can also choose a trim curve to show its points
// instead.
class PointsDialog
{
  public:
    // Members are initialized in the order of their declaration. The call for hasWorld already
    // writes into list.toModel, so list has to stay declared before hasWorld.
    PointsDialog(__VN_GrafNode *node, __VN_Model *model, int contour)
        : node(node), model(model), surface(trimmedSurface(*model)), points(model, contour),
          hasWorld(vn_placementInverse(model->gmat, list.toModel))
    {
        list.rows = points.read();
        list.weighted = hasWeights(*model);
        trimList.weighted = true;
        VN_matrixCopy(model->gmat, list.toWorld);
        if (surface)
            trims.add(surfaceOpTrim, surface->noTrims, /*selected=*/false);
    }

    void run()
    {
        // A model whose points couldn't be found ends here too, as its run is empty.
        if (list.rows.empty())
            return;
        const int number = surface ? int(dialogs::point_list_with_trim_curves::DIALOG) : DIALOG;
        vn_runDialog(
            number,
            [this](__VN_Dialog *dialog) {
                if (surface)
                    trims.show(dialog, TRIMS);
                show(dialog);
            },
            [this](__VN_Dialog *dialog, int item) { click(dialog, item); },
            [this](__VN_Dialog *) { accept(); });
        // The lists still refer to texts that belong to this object. They are emptied here, before
        // the object is destroyed and the pointers dangle.
        if (__VN_Dialog *dialog = VN_dialogGet(number)) {
            VN_setTexview(dialog, LIST, 0, nullptr);
            if (surface)
                trims.clear(dialog, TRIMS);
        }
    }

  private:
    // A negative trim means the model's own points. Clicks and redraws go through this choice, so
    // they reach the rows that are on view.
    vn_PointList &shownList() { return trim < 0 ? list : trimList; }

    void show(__VN_Dialog *dialog)
    {
        const bool isTrim = trim >= 0;
        VN_setItemTitle(dialog, KIND, isTrim ? "NURBS Curve" : kindOf(*model));
        VN_setItemTitle(dialog, NAME, model->name);
        // The points of a trim curve are in the plane of the curve, so LOCAL is shown and both
        // spaces are greyed. list.global keeps the user's choice for the return to the model's
        // points.
        vn_chooseRadio(dialog, spaces, list.global && !isTrim ? GLOBAL : LOCAL);
        VN_setStateGhost(dialog, LOCAL, isTrim);
        VN_setStateGhost(dialog, GLOBAL, isTrim || !hasWorld);
        shownList().show(dialog, /*row=*/0);
    }

    void click(__VN_Dialog *dialog, int item)
    {
        if (item == LOCAL || item == GLOBAL) {
            // Only the display changes, as the rows stay in model space. Numbers that were typed
            // but not applied are overwritten by the new display.
            list.global = item == GLOBAL;
            vn_chooseRadio(dialog, spaces, item);
            list.show(dialog, /*row=*/0);
        } else if (surface && item == TRIMS) {
            chooseTrim(dialog, VN_getTexviewSel(dialog, TRIMS));
        } else {
            shownList().click(dialog, item);
        }
    }

    void chooseTrim(__VN_Dialog *dialog, int chosen)
    {
        if (chosen == trim)
            return;
        // Has to come before trim changes, because the rows are stored under the old index. Going
        // from a changed curve 2 to curve 0 fills changedTrims[2]; going back to 2 finds those
        // rows there instead of reading the surface again.
        keepTrim();
        trim = chosen;
        if (const auto kept = changedTrims.find(trim); kept != changedTrims.end())
            trimList.rows = kept->second;
        else if (trim >= 0)
            trimList.rows = TrimPoints{surface->trims[trim]}.read();
        show(dialog);
    }

    void keepTrim()
    {
        if (trim >= 0 && trimList.isChanged())
            changedTrims[trim] = trimList.rows;
    }

    void accept()
    {
        // The curve on view may have changes that were not stored yet, since otherwise this
        // happens only when another curve is chosen.
        keepTrim();
        if (!list.isChanged() && changedTrims.empty())
            return;
        // The history has to get the geometry before either write alters it. One step covers the
        // points and all trim curves, and without changes none is made.
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        if (list.isChanged())
            points.write(list.rows);
        if (changedTrims.empty())
            return;
        for (const auto &[index, rows] : changedTrims)
            TrimPoints{surface->trims[index]}.write(rows);
        surface->flags |= VN_NURBS_CHANGED;
        VN_modelTouchGeometry(model);
    }

    __VN_GrafNode *const node;
    __VN_Model *const model;
    VN_NurbsSrf *const surface; // null: there are no trim curves
    const ModelPoints points;
    vn_PointList list, trimList;
    const bool hasWorld; // false: the model's matrix has no inverse
    vn_CurveNames trims;
    int trim = -1; // index of the trim curve that is shown, or -1
    // Points of trim curves that the user has changed, by the curve's index; stored when another curve is chosen
    std::map<int, std::vector<vn_PointRow>> changedTrims;
};
} // namespace

// A given model takes precedence over the last selected node of the list. Curves, faces without a
// given model and Bezier splines branch off to dialogs of their own; the rest is shown here.
void VN_dialogPointsInfo(VN_GrafList *list, __VN_Model *model, int contour)
{
    __VN_GrafNode *node = list ? list->lastSelected : nullptr;
    if (model)
        node = VN_findGlData(list, model, VN_GRAF_MODEL);
    if (!node || !node->data)
        return VN_displayStatusMessage("An object must be selected.");
    if (node->type == VN_GRAF_FCURVE)
        return vn_dialogCurveKeys(node);

    __VN_Model *shown = vn_modelOf(node);
    // The order matters: kindOf reads the definition of a face, so the test for null has to come
    // first.
    if (!shown || !shown->definition || !kindOf(*shown))
        return VN_displayStatusMessage("This object has no points");
    // The contour only counts together with a given model. A face that was merely selected goes to
    // the dialog for its contours instead.
    if (shown->type == VN_MODELTYPE_FACE && !model)
        return vn_dialogFaceContours(node);
    if (shown->type == VN_MODELTYPE_SPLINE &&
        static_cast<VN_Spline *>(shown->definition)->type == VN_SPLINETYPE_BEZIER)
        return VN_dialogBezierInfo(node, /*point=*/0);
    PointsDialog(node, shown, contour).run();
    vn_checkScene();
}

void VN_infoPoints(VN_GrafList *list)
{
    VN_dialogPointsInfo(list, nullptr, /*contour=*/0);
}
