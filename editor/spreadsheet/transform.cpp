// The dialog that edits all three components of a scaling, rotation or translation

#include <math.h>
#include <stdio.h>

#include <algorithm>
#include <string>

#include "core/database/relation_types.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/errors.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"
#include "core/system/status.h"
#include "dialogs/spreadsheet_transformation.h"
#include "editor/model/transform/moved_centres.h"
#include "editor/spreadsheet/sheet.h"
#include "editor/ui/dialog.h"

using enum dialogs::spreadsheet_transformation::Item;

// Shows and edits the three components of a scaling, rotation or translation, then applies them to
// a list of models. vn_sprdAskTransform fills a vn_SprdTransform through TransformDialog, and
// vn_sprdTransform carries it out as a separate step. Both read the current values with valuesOf,
// which chooses between the model's own and its world values, so what is shown and what is added
// to agree. Angles are radians everywhere except in the dialog's text fields.
static VN_Vector valuesOf(const __VN_Model *model, int kind, bool local)
{
    if (kind == VN_ATTR_MODEL_TRANSLATION) // the goal of an effector is a position in the world
        return local && model->role != VN_ALGO_EFFECTOR ? model->trans : model->gtrs;
    // World scaling comes from a different field depending on the scaling method: cScl with the
    // classical one, gscl otherwise.
    if (kind == VN_ATTR_MODEL_SCALING)
        return local                                               ? model->scal
               : VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL ? model->cScl
                                                                   : model->gscl;
    // The model's own angles are stored, but its world angles have to be extracted from the
    // matrix.
    VN_Vector rotation = model->vrot;
    if (!local)
        VN_matrixExtractXyzRotation(model->grot, &rotation);
    return rotation;
}

static void showError(int error)
{
    VN_statusDisplayMessage(VN_errorGetMsg(error), VN_errorGetType(error));
}

// Lets loops reach X, Y and Z by the same index as typed[i] and the field VALUES + i.
static constexpr float VN_Vector::*axes[] = {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z};

// Radians for one unit in the dialog: values are divided by it to be shown and multiplied by it
// when read. A rotation of 0.5236 is shown as 30.0000, and a typed 45 becomes 0.7854.
static float unitOf(int kind)
{
    return kind == VN_ATTR_MODEL_ROTATION ? float(M_PI / 180) : 1.0f;
}

namespace
{
struct TransformDialog {
    __VN_Dialog *dialog;
    int kind;
    const std::vector<__VN_Model *> &models;
    vn_SprdTransform *wanted;
    std::array<std::string, 3> shown = {}; // the original texts, to find out what the user changes

    void showValues()
    {
        const VN_Vector values = valuesOf(models.front(), kind, wanted->local);
        for (int i = 0; i < 3; ++i) {
            char text[64];
            snprintf(text, sizeof text, "%.4f", double(values.*axes[i] / unitOf(kind)));
            VN_setTexed(dialog, VALUES + i, text);
            // Kept as text, because the field holds four decimals: comparing numbers would take
            // the rounding for a change by the user.
            shown[i] = text;
        }
    }
    // If the user has changed nothing, the clicked value counts as typed, so that the other models get it, too.
    void readTyped(int clicked) const
    {
        for (int i = 0; i < 3; ++i) {
            wanted->typed[i] = vn_typedText(dialog, VALUES + i) != shown[i];
            wanted->values.*axes[i] = VN_getTexedFloat(dialog, VALUES + i) * unitOf(kind);
        }
        if (std::ranges::count(wanted->typed, true) == 0)
            wanted->typed[clicked] = true;
    }
    void showDifferences() const
    {
        // Compares each model with the first one, whose values are shown. A component is marked
        // "d" as soon as one model is 1e-6 or more away, in radians for a rotation.
        const VN_Vector first = valuesOf(models.front(), kind, wanted->local);
        for (int i = 0; i < 3; ++i) {
            const bool differ = std::any_of(models.begin(), models.end(), [&](__VN_Model *model) {
                return fabsf(valuesOf(model, kind, wanted->local).*axes[i] - first.*axes[i]) >= 1e-6f;
            });
            VN_setItemTitle(dialog, DIFFERENCES + i, differ ? "d" : "");
        }
    }
    void showChoices() const
    {
        const struct {
            int item;
            bool on;
        } choices[] = {{LOCAL, wanted->local},  {GLOBAL, !wanted->local}, {NODE, wanted->node},
                       {BRANCH, !wanted->node}, {CENTRE, wanted->centre}, {OBJECT, !wanted->centre}};
        for (const auto &choice : choices)
            VN_setStateItem(dialog, choice.item, choice.on);
    }
    // Writes the choice straight into the caller's structure; other items change nothing.
    void choose(int item) const
    {
        if (item == LOCAL || item == GLOBAL)
            wanted->local = item == LOCAL;
        else if (item == NODE || item == BRANCH)
            wanted->node = item == NODE;
        else if (item == CENTRE || item == OBJECT)
            wanted->centre = item == CENTRE;
    }
    void grey(std::initializer_list<int> items, bool isFixed) const
    {
        for (const int item : items)
            VN_setStateGhost(dialog, item, isFixed);
    }
};
} // namespace

bool vn_sprdAskTransform(int kind, int component, const std::vector<__VN_Model *> &models,
                         vn_SprdTransform *wanted)
{
    VN_TransfoRefMode reference;
    VN_TransfoHierMode hierarchy;
    VN_TransfoManipMode manipulation;
    // Asked before the dialog opens, so that an error leaves nothing to close. Only the first
    // model is asked here; vn_sprdTransform checks each one.
    if (const int error =
            VN_modelTransfoModesGet(models.front(), kind, &reference, &hierarchy, &manipulation)) {
        showError(error);
        return false;
    }
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    // Where the model permits just one mode, that mode replaces the caller's default, and the
    // buttons for it are greyed below.
    if (reference != VN_TRANSFOREF_BOTH)
        wanted->local = reference == VN_TRANSFOREF_LOCAL;
    if (hierarchy != VN_TRANSFOHIER_BOTH)
        wanted->node = hierarchy == VN_TRANSFOHIER_NODE;
    if (manipulation != VN_TRANSFOMANIP_BOTH)
        wanted->centre = manipulation == VN_TRANSFOMANIP_CENTRE;
    TransformDialog controls = {dialog, kind, models, wanted};
    VN_setTitle(dialog, kind == VN_ATTR_MODEL_SCALING    ? "Scaling"
                        : kind == VN_ATTR_MODEL_ROTATION ? "Rotation"
                                                         : "Translation");
    controls.grey({LOCAL, GLOBAL, REFERENCE}, reference != VN_TRANSFOREF_BOTH);
    controls.grey({NODE, BRANCH, HIERARCHY}, hierarchy != VN_TRANSFOHIER_BOTH);
    controls.grey({CENTRE, OBJECT, MANIPULATION}, manipulation != VN_TRANSFOMANIP_BOTH);
    controls.showValues();
    controls.showDifferences();
    controls.showChoices();
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    // The component becomes an index into the fields and into typed, so it must be 0 to 2: -1
    // becomes 0, and 5 becomes 2.
    const int clicked = std::clamp(component, 0, 2);
    VN_setTexedCursorPos(dialog, VALUES + clicked, /*position=*/-1);
    VN_setTextedSelectionCursor(dialog, VALUES + clicked, /*from=*/0, /*to=*/-1, /*redraw=*/1);
    int item = 0;
    while (item != ADD && item != SET && item != CANCEL) {
        item = VN_dialogGetEvent(dialog);
        controls.choose(item);
        controls.showChoices();
        // The differences depend on the chosen space. The numbers in the fields stay as they are
        // until RELOAD, so typed values survive a switch between LOCAL and GLOBAL.
        if (item == LOCAL || item == GLOBAL)
            controls.showDifferences();
        if (item == RELOAD)
            controls.showValues();
    }
    // Must come before the dialog is closed, because it reads the fields. It also runs after
    // CANCEL, so the caller has to go by the returned value.
    controls.readTyped(clicked);
    wanted->adds = item == ADD;
    VN_dialogClose(dialog);
    return item != CANCEL;
}

// Only an added scaling is passed on as an addition, with factors and without a choice of axes.
// Rotations and translations arrive as final values, because valuesFor has already added to them.
static void transform(int kind, __VN_Model *model, const vn_SprdTransform &wanted, const VN_Vector *values,
                      VN_SelectMode mode)
{
    const int local = wanted.local, centre = wanted.centre;
    if (kind == VN_ATTR_MODEL_SCALING)
        return wanted.adds ? VN_modelSafeAddScaling(model, values, mode, centre)
                           : VN_modelSafeSetScaling(model, values, local, mode, centre);
    if (kind == VN_ATTR_MODEL_ROTATION)
        return VN_modelSafeSetRotation(model, values, local, mode, centre);
    VN_modelSafeSetTranslation(model, values, local, mode, centre);
}

// Counts the fathers above a model: 0 for a model without one, 2 for a grandson.
static int depthOf(const __VN_Model *model)
{
    int depth = 0;
    while ((model = model->father))
        ++depth;
    return depth;
}

// A direction constraint computes the model's rotation, except for these two angles.
static void turnUnderConstraint(__VN_Model *model, const vn_SprdTransform &wanted)
{
    // Only X and Y are used; a typed Z has no place in pathParam.
    for (int i = 0; i < 2; ++i)
        if (wanted.typed[i])
            model->pathParam[i] = wanted.values.*axes[i] + (wanted.adds ? model->pathParam[i] : 0);
}

// Returns the values to set for a model; for a scaling that is added, the factors. Components that weren't typed get a
// value that changes nothing.
static VN_Vector valuesFor(__VN_Model *model, int kind, const vn_SprdTransform &wanted)
{
    const bool multiplies = wanted.adds && kind == VN_ATTR_MODEL_SCALING;
    // Typing 2 for Y alone and adding it turns a translation of (1, 5, 0) into (1, 7, 0). For a
    // scaling the same input gives the factors (1, 2, 1), because 1 is neutral when multiplying.
    VN_Vector values = multiplies ? VN_Vector{1, 1, 1} : valuesOf(model, kind, wanted.local);
    for (int i = 0; i < 3; ++i)
        if (wanted.typed[i])
            values.*axes[i] = wanted.values.*axes[i] + (wanted.adds && !multiplies ? values.*axes[i] : 0);
    return values;
}

void vn_sprdTransform(int kind, const std::vector<__VN_Model *> &models, const vn_SprdTransform &wanted)
{
    // Transforming a father can change the values of its sons, so fathers come first.
    std::vector<__VN_Model *> fathersFirst = models;
    // The sort is stable, so models at the same depth keep the caller's order.
    std::ranges::stable_sort(fathersFirst, {}, depthOf);
    std::vector<VN_Vector> values;
    // All targets are computed before anything moves. If 5 is added to a father and to its son at
    // world X 2, the son's target is 7; read after its father had taken it along, it would be 12.
    for (__VN_Model *model : fathersFirst)
        values.push_back(valuesFor(model, kind, wanted));
    const VN_SelectMode mode = wanted.node ? VN_ONLY_NODE : VN_WHOLE_BRANCH;
    const int opened = VN_historyOpenCluster();
    const vn_GoalsFollowEdit goals;
    vn_MovedCentres centres;
    for (size_t i = 0; i < fathersFirst.size(); ++i) {
        __VN_Model *model = fathersFirst[i];
        // A model that can't be transformed is reported and skipped, and the others still get
        // their values.
        if (const int error = VN_modelIsTransformable(model, kind, mode, wanted.centre)) {
            showError(error);
            continue;
        }
        if (__VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL)) {
            // The history needs the state before the change, and so does centres, which later
            // moves the keys along.
            VN_modelSaveHistoryTransform(node, !wanted.node, wanted.centre, VN_TRSFTARGET_MODEL);
            if (wanted.centre && kind == VN_ATTR_MODEL_TRANSLATION)
                centres.save(node, mode);
        }
        transform(kind, model, wanted, &values[i], mode);
        if (kind == VN_ATTR_MODEL_ROTATION)
            turnUnderConstraint(model, wanted);
    }
    // Runs after all the models have changed but before the cluster is closed, so that undoing
    // covers the keys, too.
    centres.moveKeysAlong();
    if (opened)
        VN_historyCloseCluster();
}
