// Continues an open curve from its end in the XY plane: by points at a distance and an angle, or by arcs. The last
// point or arc changes with the values while the user edits them.

#include <math.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/construction/surface_of_curves.h"
#include "core/dialog/dialog.h"
#include "core/geometry/primitive.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "dialogs/drafting.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/nurbs_command/former_shapes.h"
#include "editor/geometry/nurbs_command/parameter_slider.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/record_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{
struct Values {
    int32_t isArc = 0;
    float distance = 1, turn = 0; // turn and sweep are in degrees
    float radius = 1, sweep = 90;
    int32_t steps = 4;
};

using enum dialogs::drafting::Item;

struct Drafting {
    __VN_GrafNode *node;
    __VN_Dialog *dialog = nullptr;
    Values values;
    int nbDone = 0, nbUndone = 0;
    std::vector<int> added = {}; // points added by each step, also by undone ones
    bool isEndKept = false;      // the original end of the curve is saved for undo
    Values former = values;      // of the arc with which the original curve may end

    __VN_Model *model() const { return vn_modelOf(node); }
    VN_Spline *curve() const { return static_cast<VN_Spline *>(model()->definition); }
    bool readValues();
    bool canGoOn() const;
    bool endsWithFormerArc() const;
    bool updateLast();
    void apply();
    void click(int item);
};
} // namespace

static Values remembered;
static Drafting *running; // callbacks of the toolkit only get the dialog

constexpr float radian = 0.0174532925f;

// ---- What is added

// Returns the direction of the curve at its end, in the world.
static VN_Vector endDirection(const VN_Spline *curve)
{
    const auto isNone = [](const VN_Vector &direction) {
        return std::max({fabsf(direction.x), fabsf(direction.y), fabsf(direction.z)}) <= 0.0001f;
    };
    const VN_SplineKey &last = curve->keys[curve->nbKey - 1];
    VN_Vector direction = {0, 0, 0};
    if (curve->type == VN_SPLINETYPE_BEZIER)
        direction = last.position - last.inHandle;
    if (isNone(direction) && curve->nbKey > 1)
        direction = last.position - curve->keys[curve->nbKey - 2].position;
    return isNone(direction) ? VN_Vector{1, 0, 0} : direction;
}

static VN_Vector nextPoint(const VN_Spline *curve, const Values &values)
{
    const VN_Vector direction = endDirection(curve);
    const float angle = atan2f(direction.y, direction.x) + values.turn * radian;
    return curve->keys[curve->nbKey - 1].position +
           VN_Vector{values.distance * cosf(angle), values.distance * sinf(angle), 0};
}

// Returns an arc that starts at the end of the curve. Null: its sweep is 0.
static vn_SplinePtr nextArc(const VN_Spline *curve, const Values &values)
{
    const float sweep = values.sweep * radian;
    const bool isBezier = curve->type == VN_SPLINETYPE_BEZIER;
    const VN_SplineType type = isBezier ? VN_SPLINETYPE_BSPLINE : VN_SPLINETYPE_LINEAR;
    vn_SplinePtr arc;
    if (sweep != 0)
        arc.reset(
            VN_splineArc(type, values.radius, std::min(sweep, 0.f), std::max(sweep, 0.f), values.steps));
    if (!arc)
        return arc;
    if (sweep < 0)
        VN_splineInverse(arc.get());
    if (isBezier)
        arc.reset(VN_splineConvertToBezier(arc.get()));

    // The arc starts in the direction of the Y axis, or against it if the sweep is negative.
    const VN_Vector direction = endDirection(curve);
    float matrix[4][4];
    VN_matrixZRotation(-atan2f(direction.x, direction.y) + (sweep < 0 ? 3.14159265f : 0), matrix);
    VN_splineTransform(arc.get(), matrix);
    const VN_Vector offset = curve->keys[curve->nbKey - 1].position - arc->keys[0].position;
    VN_matrixCopy(VN_identite, matrix);
    matrix[3][0] = offset.x;
    matrix[3][1] = offset.y;
    matrix[3][2] = offset.z;
    VN_splineTransform(arc.get(), matrix);
    return arc;
}

static void append(VN_Spline *curve, const __VN_Model *model, const Values &values)
{
    const vn_SplinePtr world(VN_splineCopy(curve));
    VN_splineTransform(world.get(), model->gmat);
    float toModel[4][4];
    vn_worldToPlacement(model->gmat, toModel);

    const bool isBezier = curve->type == VN_SPLINETYPE_BEZIER;
    // Sets how a bezier curve goes on from its present end.
    const auto setEndHandle = [=](VN_HandleConstraint constraint, const VN_Vector &out) {
        VN_SplineKey &end = curve->keys[curve->nbKey - 1];
        if (isBezier) {
            end.constraint = constraint;
            end.outHandle = out;
        }
    };
    if (!values.isArc) {
        VN_Vector point = nextPoint(world.get(), values);
        VN_vectorMultiplyMatrix(&point, toModel, &point, 1);
        setEndHandle(VN_HANDLES_FREE, curve->keys[curve->nbKey - 1].position);
        VN_splineAddPoint(curve, curve->nbKey, &point);
        return;
    }
    const vn_SplinePtr arc = nextArc(world.get(), values);
    if (!arc)
        return;
    VN_splineTransform(arc.get(), toModel);
    setEndHandle(VN_HANDLES_ALIGNED, arc->keys[0].outHandle);
    for (int i = 1; i < arc->nbKey; ++i) {
        VN_SplineKey *key = VN_splineAddPoint(curve, curve->nbKey, &arc->keys[i].position);
        if (isBezier) {
            key->inHandle = arc->keys[i].inHandle;
            key->outHandle = arc->keys[i].outHandle;
        }
    }
}

// ---- The dialog

bool Drafting::readValues()
{
    const Values before = values;
    values.distance = VN_getTexedFloat(dialog, DISTANCE);
    values.turn = VN_getTexedFloat(dialog, TURN);
    values.radius = VN_getTexedFloat(dialog, RADIUS);
    values.sweep = VN_getTexedFloat(dialog, SWEEP);
    values.steps = VN_getTexedLong(dialog, STEPS);
    const auto differ = [](float a, float b) { return fabsf(a - b) > 0.00001f; };
    return values.isArc ? differ(before.radius, values.radius) || differ(before.sweep, values.sweep)
                        : differ(before.distance, values.distance) || differ(before.turn, values.turn);
}

// Returns whether something can be added, which isn't the case for an arc without a sweep.
bool Drafting::canGoOn() const
{
    return !values.isArc || nextArc(curve(), values);
}

// Returns whether the original curve ends with the arc that was drafted last.
bool Drafting::endsWithFormerArc() const
{
    const vn_SplinePtr world(VN_splineCopy(curve()));
    VN_splineTransform(world.get(), model()->gmat);
    if (former.steps < 1 || former.steps >= world->nbKey)
        return false;
    std::vector<VN_Vector> end;
    for (int i = 0; i < former.steps; ++i) {
        end.push_back(world->keys[world->nbKey - 1].position);
        VN_splineDeletePoint(world.get(), world->nbKey - 1);
    }
    const vn_SplinePtr arc = nextArc(world.get(), former);
    const float rounding = 0.001f * fabsf(former.radius);
    for (int i = 0; arc && i < former.steps; ++i)
        if (length(arc->keys[arc->nbKey - 1 - i].position - end[i]) > rounding)
            return false;
    return arc != nullptr;
}

// Replaces the last point or arc if the values have changed. While there is no arc yet, its values are only read.
bool Drafting::updateLast()
{
    if (!readValues() || !canGoOn() || (nbDone == 0 && values.isArc && !endsWithFormerArc()))
        return false;
    const int newKeys = values.isArc ? values.steps : 1;
    const int formerKeys = nbDone > 0 ? added[nbDone - 1] : values.isArc ? former.steps : 1;
    if (nbDone == 0 && !isEndKept) {
        vn_historyNextStep();
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
        isEndKept = true;
        nbUndone = 0;
    }
    int next = 0;
    while (void *shape = VN_modelNextDefGet(model(), &next)) {
        auto *spline = static_cast<VN_Spline *>(shape);
        for (int i = 0; i < formerKeys; ++i)
            VN_splineDeletePoint(spline, spline->nbKey - 1);
        append(spline, model(), values);
        VN_splineTouch(spline);
    }
    if (nbDone > 0)
        added[nbDone - 1] = newKeys;
    else
        former = values;
    VN_modelTouchGeometry(model());
    vn_refreshUnderDialog();
    return true;
}

void Drafting::apply()
{
    readValues();
    if (values.isArc && values.steps < 1) {
        values.steps = 1;
        VN_setTexed(dialog, STEPS, "1");
        displayStatusWarning("Invalid step value! The step is set to 1!");
    }
    if (!canGoOn())
        return;
    vn_historyNextStep();
    vn_changeDefinitions(node, [this](void *shape) {
        append(static_cast<VN_Spline *>(shape), model(), values);
        VN_splineTouch(static_cast<VN_Spline *>(shape));
    });
    added.resize(nbDone++); // drops the undone steps
    added.push_back(values.isArc ? values.steps : 1);
    nbUndone = 0;
}

// Greys the fields of the kind that isn't chosen.
static void greyOther(__VN_Dialog *dialog, bool isArc)
{
    for (int item = POINT_ITEMS; item < ARC_ITEMS; ++item)
        VN_setStateGhost(dialog, item, isArc);
    for (int item = ARC_ITEMS; item <= STEPS; ++item)
        VN_setStateGhost(dialog, item, !isArc);
}

void Drafting::click(int item)
{
    if (item == POINT || item == ARC) {
        values.isArc = item == ARC;
        vn_chooseRadio(dialog, std::initializer_list<int>{POINT, ARC}, item);
        greyOther(dialog, values.isArc);
    } else if (item == APPLY) {
        apply();
    } else if (item == UNDO && nbDone > 0) {
        VN_historyUndoRedo(VN_UNDO);
        --nbDone;
        ++nbUndone;
    } else if (item == REDO && nbUndone > 0) {
        VN_historyUndoRedo(VN_REDO);
        ++nbDone;
        --nbUndone;
    } else {
        return;
    }
    vn_refreshUnderDialog();
}

static void runDialog(__VN_GrafNode *node)
{
    using enum dialogs::drafting::Item;
    constexpr int live[] = {DISTANCE, TURN, RADIUS, SWEEP};
    Drafting drafting = {.node = node, .values = remembered};
    __VN_Dialog *dialog = drafting.dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    // The ends of these splines aren't at their last keys. So a copy with keys on the curve is continued in their
    // place.
    const VN_Spline *curve = drafting.curve();
    const bool isConverted = curve->type == VN_SPLINETYPE_BSPLINE || curve->type == VN_SPLINETYPE_CARDINAL;
    if (isConverted) {
        const vn_SplinePtr world(VN_splineCopy(drafting.curve()));
        VN_splineTransform(world.get(), drafting.model()->gmat);
        __VN_Model *copy =
            VN_modelGetNode(VN_splineConvertToBezier(world.get()), VN_MODELTYPE_SPLINE, "spline");
        drafting.node = vn_addNewModel(copy);
    }
    std::optional<vn_FormerShapes> backup;
    if (!isConverted)
        backup.emplace(drafting.model());
    Values shown = drafting.values;
    const vn_RecordField fields[] = {{DISTANCE, &shown.distance},
                                     {TURN, &shown.turn},
                                     {RADIUS, &shown.radius},
                                     {SWEEP, &shown.sweep},
                                     {STEPS, &shown.steps},
                                     {POINT, &shown.isArc, VN_CHOICE, 0},
                                     {ARC, &shown.isArc, VN_CHOICE, 1}};
    vn_recordShow(dialog, fields);
    greyOther(dialog, drafting.values.isArc);
    dialog->ownWindow = 1;
    VN_dialogDraw(dialog);
    running = &drafting;
    for (const int item : live)
        dialog->item(item).refresh = [](__VN_Dialog *) -> int { return running->updateLast(); };

    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
        drafting.click(item);
    for (const int changed : live)
        dialog->item(changed).refresh = nullptr;
    running = nullptr;
    if (item == OK) {
        drafting.readValues();
        remembered = drafting.values;
    }
    VN_dialogClose(dialog);
    if (item == OK)
        return;

    // Undo all steps and remove them from the history. If there are any, the copy is a step of its own before them.
    const bool hasSteps = drafting.nbDone > 0 || drafting.nbUndone > 0 || drafting.isEndKept;
    int remaining = hasSteps ? drafting.nbDone + drafting.isEndKept + isConverted : 0;
    while (remaining > 0 && VN_historyUndoRedo(VN_UNDO))
        --remaining;
    if (hasSteps)
        vn_historyForgetUndone();
    if (backup)
        backup->restore();
    if (isConverted && (!hasSteps || remaining > 0))
        VN_graflistDeleteGrafnode(vn_currentGrafList(), drafting.node);
    if (isConverted)
        VN_selectGrafnode(vn_currentGrafList(), node, VN_ONLY_NODE);
}

static void refuse(const char *line1, const char *line2, const char *line3 = "")
{
    VN_dialogRequest(line1, line2, line3, "Ok");
}

void vn_drafting()
{
    const VN_GrafList *list = vn_currentGrafList();
    if (list->multiSelect)
        return refuse("To do drafting,", "you must be in single selection mode.");
    __VN_GrafNode *node = list->lastSelected;
    const __VN_Model *model = vn_modelOf(node);
    if (model && model->type == VN_MODELTYPE_NURBS_CURVE)
        return refuse("You cannot do drafting", "with a NURBS curve.");
    if (!model || model->type != VN_MODELTYPE_SPLINE)
        return refuse("You must select a curve first,", "to do drafting.");
    const auto *curve = static_cast<const VN_Spline *>(model->definition);
    if (curve->closed)
        return refuse("The curve must be open,", "to do drafting.");
    if (curve->nbKey < 2)
        return refuse("The curve must have", "at least two points", "to do drafting.");
    const bool begun = vn_historyBeginCommand("Drafting"); // its steps belong to one command
    runDialog(node);
    if (begun)
        vn_historyEndCommand();
    vn_checkScene();
}
