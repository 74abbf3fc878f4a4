// The points of a model, or the keys of an f-curve, as a list of numbers that can be changed

#include <algorithm>
#include <deque>
#include <map>
#include <math.h>
#include <stdio.h>

#include <string>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/editor_calls.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/model/transform/edited_points.h"
#include "core/system/matrix.h"
#include "core/system/status.h"
#include "core/system/textlist.h"
#include "editor/geometry/trim/drawn_curves.h"
#include "editor/info_dialog.h"
#include "editor/info_dialog/page.h"
#include "editor/view/settings/dialog.h"

namespace
{
enum : int {
    APPLY = 3,
    LOCAL,
    GLOBAL,
    KIND = 7,
    NAME,
    COUNT,
    LIST,
    CURRENT = 12,
    VALUES,
    WEIGHT = 16,
    TRIMS = 22
};
constexpr int spaces[] = {LOCAL, GLOBAL};

struct Row {
    double values[4]; // of a point x, y, z, w; of a key frame time, value and slope
    bool changed;
};

// The list with the fields of one row. Values stay as they are until others are typed: the texts are rounded
class RowList
{
  public:
    std::vector<Row> rows;
    int first = 0; // number of the first row
    bool weighted = false;
    float toWorld[4][4], toModel[4][4];
    bool global = false;

    void show(__VN_Dialog *dialog, int row)
    {
        current = std::clamp(row, 0, std::max(int(rows.size()) - 1, 0));
        texts.clear();
        entries.clear();
        for (size_t i = 0; i < rows.size(); ++i) {
            texts.push_back(textOf(int(i)));
            entries.push_back({});
            entries.back().text = texts.back().data();
            entries.back().selected = int(i) == current;
        }
        const int top = std::max(VN_textviewGetTopItem(dialog, LIST), 0);
        VN_setTexView(dialog, LIST, int(entries.size()), entries.data(), std::min(top, current));
        VN_setItemTitle(dialog, COUNT, std::to_string(rows.size()).c_str());
        VN_setStateGhost(dialog, WEIGHT, !weighted);
        showFields(dialog);
    }
    void choose(__VN_Dialog *dialog, int row)
    {
        if (row < 0 || row >= int(rows.size()))
            return;
        current = row;
        showFields(dialog);
    }
    void apply(__VN_Dialog *dialog)
    {
        if (rows.empty())
            return;
        Row shown = seen(current);
        bool typed = false;
        for (int i = 0; i < (weighted ? 4 : 3); ++i) {
            const auto now = double(VN_getTexedFloat(dialog, VALUES + i));
            if (fabs(now - shown.values[i]) <= 0.000006 * (1 + fabs(now)))
                continue;
            shown.values[i] = now;
            typed = true;
        }
        if (!typed)
            return;
        if (global)
            shown = through(shown, toModel);
        rows[size_t(current)] = shown;
        rows[size_t(current)].changed = true;
        show(dialog, current);
    }

  private:
    int current = 0;
    std::deque<std::string> texts;
    std::vector<__VN_Textnode> entries;

    static Row through(const Row &row, const float matrix[4][4])
    {
        VN_Vector place = {float(row.values[0]), float(row.values[1]), float(row.values[2])};
        VN_vectorMultiplyMatrix(&place, matrix, &place, 1);
        return {{double(place.x), double(place.y), double(place.z), row.values[3]}, row.changed};
    }
    Row seen(int row) const
    {
        if (global)
            return through(rows[size_t(row)], toWorld);
        return rows[size_t(row)];
    }

    std::string textOf(int row) const
    {
        const Row shown = seen(row);
        char text[128];
        int length = snprintf(text, sizeof text, "%5d)", row + first);
        for (int i = 0; i < (weighted ? 4 : 3) && length < int(sizeof text); ++i)
            length += snprintf(text + length, sizeof text - size_t(length), "  %7.5f", shown.values[i]);
        return text;
    }
    void showFields(__VN_Dialog *dialog)
    {
        VN_setItemTitle(dialog, CURRENT, rows.empty() ? "-" : std::to_string(current + first).c_str());
        Row shown = {};
        if (!rows.empty())
            shown = seen(current);
        for (int i = 0; i < 4; ++i) {
            char text[64];
            snprintf(text, sizeof text, "%7.5f", shown.values[i]);
            VN_setTexed(dialog, VALUES + i, text);
        }
    }
};
} // namespace

static bool acceptsWeight(double w)
{
    if (w > 0)
        return true;
    displayStatusWarning("wrong w value");
    return false;
}

// ---- F-curves

static void keyList(__VN_GrafNode *node)
{
    auto *fcv = static_cast<fcurve *>(node->data);
    RowList list;
    list.first = 1;
    for (int i = 0; i < fcv->nbKeys; ++i)
        list.rows.push_back(
            {{double(fcv->keys[i].time), double(fcv->keys[i].value), double(fcv->keys[i].leftSlope), 0},
             false});
    const auto fill = [&](__VN_Dialog *dialog) {
        VN_setItemTitle(dialog, KIND, "FCURVE");
        VN_setItemTitle(dialog, NAME, fcv->name);
        for (const int item : spaces) {
            VN_setStateItem(dialog, item, 0);
            VN_setStateGhost(dialog, item, 1);
        }
        list.show(dialog, 0);
    };
    const auto clicked = [&](__VN_Dialog *dialog, int item) {
        if (item == LIST)
            list.choose(dialog, VN_getTexviewSel(dialog, LIST));
        else if (item == APPLY)
            list.apply(dialog);
    };
    const auto accept = [&](__VN_Dialog *) {
        const auto isChanged = [](const Row &row) { return row.changed; };
        if (std::none_of(list.rows.begin(), list.rows.end(), isChanged))
            return;
        VN_fcurveSaveHistory(VN_edGetElemFromAnimFile(fcv, nullptr));
        for (int i = 0; i < fcv->nbKeys; ++i) {
            VN_Fcvkey &key = fcv->keys[i];
            const Row &row = list.rows[size_t(i)];
            if (!row.changed)
                continue;
            key.time = float(row.values[0]);
            key.value = float(row.values[1]);
            if (float(row.values[2]) != key.leftSlope) {
                key.leftSlope = float(row.values[2]);
                key.slopeFlags |= VN_SLOPE_SET_BY_USER | VN_SLOPE_SIDES_DIFFER;
            }
        }
        VN_fcurveSortKeys(fcv);
        VN_fcvMinMaxValue(fcv);
        vn_fcurveSetChanged(fcv);
        VN_dopeFlagsSet(1, 0, 0, 1);
        VN_sceneFrameUpdate(VN_frameCurrent);
    };
    vn_runDialog(1290, fill, clicked, accept);
    if (__VN_Dialog *dialog = VN_dialogGet(1290))
        VN_setTexview(dialog, LIST, 0, nullptr);
    VN_refreshAll(1);
}

// ---- Models

namespace
{
// The control points of a model, or of one contour of a face
class ModelPoints
{
  public:
    ModelPoints(__VN_Model *model, int contour) : model(model), geometry(vn_editedGeometry(model))
    {
        const bool isFace = model->type == VN_MODELTYPE_FACE;
        const int first = isFace && static_cast<VN_Face *>(geometry)->isSpline ? -1 : 0;
        if (!geometry || !vn_pointRun(geometry, model->type, isFace ? contour - first : 0, &run))
            run = {};
    }

    std::vector<Row> read() const
    {
        std::vector<Row> rows;
        for (int i = 0; i < run.count; ++i) {
            const VN_CtrlVertex at = vn_readPoint(run, i);
            rows.push_back({{at.x, at.y, at.z, at.w}, false});
        }
        return rows;
    }
    void write(const std::vector<Row> &rows) const
    {
        for (int i = 0; i < run.count; ++i) {
            const auto &[x, y, z, w] = rows[size_t(i)].values;
            if (!rows[size_t(i)].changed || (run.rational && !acceptsWeight(w)))
                continue;
            if (run.rational)
                reinterpret_cast<double *>(vn_pointAt(run, i))[3] = w;
            vn_writePosition(run, i, {float(x), float(y), float(z)});
        }
        vn_pointsMoved(geometry, model->type);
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

// Those of a curve that cuts a surface, in its own plane
struct TrimPoints {
    VN_NurbsCompCrv *trim;

    std::vector<Row> read() const
    {
        std::vector<Row> rows;
        const __VN_NurbsCrv *curve = trim->count > 0 ? trim->curves[0] : nullptr;
        for (int i = 0; curve && i < curve->dir.noPoints; ++i) {
            const VN_NurbsPoint &at = curve->points[i];
            rows.push_back({{at.x / at.w, at.y / at.w, at.z / at.w, at.w}, false});
        }
        return rows;
    }
    void write(const std::vector<Row> &rows) const
    {
        for (size_t i = 0; i < rows.size(); ++i) {
            const auto &[x, y, z, w] = rows[i].values;
            VN_NurbsPoint &at = trim->curves[0]->points[i];
            if (!rows[i].changed || !acceptsWeight(w))
                continue;
            at.x = x * w;
            at.y = y * w;
            at.z = z * w;
            at.w = w;
        }
        VN_trimCrvToLineUpdate(trim);
    }
};
} // namespace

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

static void pointList(__VN_GrafNode *node, __VN_Model *model, int contour)
{
    VN_NurbsSrf *const srf =
        model->type == VN_MODELTYPE_NURBS_SURFACE ? static_cast<VN_NurbsSrf *>(model->definition) : nullptr;
    const bool hasTrims = srf && srf->noTrims > 0;
    const int number = hasTrims ? 1291 : 1290;
    const ModelPoints points(model, contour);
    RowList list, trimList;
    list.rows = points.read();
    if (list.rows.empty())
        return;
    list.weighted = hasWeights(*model);
    trimList.weighted = true;
    VN_matrixCopy(model->gmat, list.toWorld);
    const bool hasWorld = vn_placementInverse(model->gmat, list.toModel);
    vn_CurveNames trims;
    int trim = -1;                                // shown in place of the surface
    std::map<int, std::vector<Row>> changedTrims; // that were shown before
    const auto isChanged = [](const Row &row) { return row.changed; };
    const auto keepTrim = [&] {
        if (trim >= 0 && std::any_of(trimList.rows.begin(), trimList.rows.end(), isChanged))
            changedTrims[trim] = trimList.rows;
    };
    const auto shown = [&]() -> RowList & { return trim < 0 ? list : trimList; };

    const auto fill = [&](__VN_Dialog *dialog) {
        VN_setItemTitle(dialog, KIND, trim < 0 ? kindOf(*model) : "NURBS Curve");
        VN_setItemTitle(dialog, NAME, model->name);
        vn_chooseRadio(dialog, spaces, list.global && trim < 0 ? GLOBAL : LOCAL);
        VN_setStateGhost(dialog, LOCAL, trim >= 0);
        VN_setStateGhost(dialog, GLOBAL, trim >= 0 || !hasWorld);
        shown().show(dialog, 0);
    };
    const auto clicked = [&](__VN_Dialog *dialog, int item) {
        if (item == LIST) {
            shown().choose(dialog, VN_getTexviewSel(dialog, LIST));
        } else if (item == APPLY) {
            shown().apply(dialog);
        } else if (item == LOCAL || item == GLOBAL) {
            list.global = item == GLOBAL;
            vn_chooseRadio(dialog, spaces, item);
            list.show(dialog, 0);
        } else if (hasTrims && item == TRIMS && VN_getTexviewSel(dialog, TRIMS) != trim) {
            keepTrim();
            trim = VN_getTexviewSel(dialog, TRIMS);
            if (const auto kept = changedTrims.find(trim); kept != changedTrims.end())
                trimList.rows = kept->second;
            else if (trim >= 0)
                trimList.rows = TrimPoints{srf->trims[trim]}.read();
            fill(dialog);
        }
    };
    const auto accept = [&](__VN_Dialog *) {
        keepTrim();
        const bool hasMoved = std::any_of(list.rows.begin(), list.rows.end(), isChanged);
        if (!hasMoved && changedTrims.empty())
            return;
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        if (hasMoved)
            points.write(list.rows);
        if (changedTrims.empty())
            return;
        for (const auto &[index, rows] : changedTrims)
            TrimPoints{srf->trims[index]}.write(rows);
        srf->flags |= VN_NURBS_CHANGED;
        VN_modelTouchGeometry(model);
    };
    vn_runDialog(
        number,
        [&](__VN_Dialog *dialog) {
            if (hasTrims) {
                trims.add(surfaceOpTrim, srf->noTrims, false);
                trims.show(dialog, TRIMS);
            }
            fill(dialog);
        },
        clicked, accept);
    if (__VN_Dialog *dialog = VN_dialogGet(number)) {
        VN_setTexview(dialog, LIST, 0, nullptr);
        if (hasTrims)
            trims.clear(dialog, TRIMS);
    }
    vn_checkScene();
    VN_refreshAll(1);
}

void VN_dialogPointsInfo(VN_GrafList *list, __VN_Model *model, int contour)
{
    __VN_GrafNode *node = list ? list->lastSelected : nullptr;
    if (model)
        node = VN_findGlData(list, model, VN_GRAF_MODEL);
    if (!node || !node->data)
        return VN_displayStatusMessage("An object must be selected.");
    if (node->type == VN_GRAF_FCURVE)
        return keyList(node);

    __VN_Model *shown = vn_grafnodeModel(node);
    if (!shown || !shown->definition || !kindOf(*shown))
        return VN_displayStatusMessage("This object has no points");
    if (shown->type == VN_MODELTYPE_FACE && !model)
        return vn_dialogFaceContours(node);
    if (shown->type == VN_MODELTYPE_SPLINE &&
        static_cast<VN_Spline *>(shown->definition)->type == VN_SPLINETYPE_BEZIER)
        return VN_dialogBezierInfo(node, 0);
    pointList(node, shown, contour);
}

void VN_infoPoints(VN_GrafList *list)
{
    VN_dialogPointsInfo(list, nullptr, 0);
}
