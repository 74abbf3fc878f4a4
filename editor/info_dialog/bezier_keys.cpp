// The dialog for the keys of a Bezier spline: places and handles as numbers, one key at a time

#include <algorithm>
#include <stdio.h>

#include <string>

#include "core/geometry/face.h"
#include "core/geometry/spline.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "dialogs/bezier_keys.h"
#include "draw/overlay.h"
#include "editor/info_dialog.h"
#include "editor/info_dialog/page.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{
using enum dialogs::bezier_keys::Item;
// Order matters in these tables. A button's index picks the entry of constraints, or gives the
// segment value as index + 1. Each entry of points is the first of three consecutive items for x,
// y and z, and follows the order of the positions arrays in showKey and apply.
constexpr int newHandles[] = {NEW_FREE, NEW_SYMMETRIC, NEW_ALIGNED}, handles[] = {FREE, SYMMETRIC, ALIGNED},
              newSegments[] = {NEW_CURVE, NEW_LINE}, segments[] = {CURVE, LINE}, spaces[] = {LOCAL, GLOBAL},
              points[] = {IN_HANDLE, POSITION, OUT_HANDLE};
constexpr VN_HandleConstraint constraints[] = {VN_HANDLES_FREE, VN_HANDLES_SYMMETRIC, VN_HANDLES_ALIGNED};

// Edits the model's current shape in place, so each change shows at once. It keeps no way back
// itself: the caller holds a copy from before, and finishEdit settles which of the two stays.
class KeyEditor
{
  public:
    // point counts handles too, three for each key, so point 7 belongs to key 2.
    KeyEditor(__VN_Dialog *dialog, __VN_GrafNode *node, int point)
        : dialog(dialog), model(vn_modelOf(node)), contour(-1), key(point / 3)
    {
        // On a face, point runs through all contours, so it is first split into a contour and a
        // point within it. For a plain spline, contour stays -1 and is not used.
        if (model->type == VN_MODELTYPE_FACE) {
            int local = 0;
            VN_faceGlobalToLocalIndex(face(), point, &contour, &local, VN_WITH_HANDLES);
            key = local / 3;
        }
        // The inner max keeps the upper bound from falling below 0 when there are no keys; key is
        // then 0, but must not be used as an index.
        key = std::clamp(key, 0, std::max(spline()->nbKey - 1, 0));
        VN_mdlGrafnode = node;
        VN_mdlDragPoint = 1;
        // Must come before showKey, which asks isGlobal, because this sets the choice between
        // LOCAL and GLOBAL.
        showSpline();
        showKey();
    }
    ~KeyEditor() { VN_mdlDragPoint = 0; }
    KeyEditor(const KeyEditor &) = delete;

    // Tells the caller whether accepting the dialog has anything to keep.
    bool changed = false;

    void click(int item)
    {
        // Gives the position from 0 of the clicked item in a table, or -1 if it belongs to another
        // group.
        const auto indexIn = [item](const auto &group) {
            const auto match = std::find(std::begin(group), std::end(group), item);
            return match == std::end(group) ? -1 : int(match - std::begin(group));
        };
        VN_Spline &curve = *spline();
        if (item == CLOSED) {
            curve.closed = !curve.closed;
            VN_setStateItem(dialog, CLOSED, curve.closed);
            return updateShape();
        }
        // These set only the spline's defaults and leave existing keys alone, so they work without
        // keys and need no updateShape.
        const int newHandle = indexIn(newHandles), newSegment = indexIn(newSegments);
        if (newHandle >= 0)
            curve.defConstraint = constraints[newHandle];
        if (newSegment >= 0)
            curve.defSegment = newSegment + 1;
        changed |= newHandle >= 0 || newSegment >= 0;
        showDefaults();
        // Everything below indexes the current key or divides by the number of keys, so an empty
        // spline must stop here.
        if (curve.nbKey <= 0)
            return;

        if (item == LOCAL || item == GLOBAL) {
            vn_chooseRadio(dialog, spaces, item);
            showKey();
        } else if (item == PREVIOUS || item == NEXT) {
            // Wraps around at both ends without a negative operand: with 4 keys, PREVIOUS on key 0
            // gives (0 + 3) % 4 = 3, and NEXT on key 3 gives 4 % 4 = 0.
            key = (key + (item == NEXT ? 1 : curve.nbKey - 1)) % curve.nbKey;
            showKey();
        } else if (item == APPLY) {
            apply();
        } else if (const int index = indexIn(handles); index >= 0) {
            constrain(constraints[index]);
        } else if (const int index = indexIn(segments); index >= 0) {
            curve.keys[key].segment = int16_t(index + 1);
            updateShape();
        }
    }

    // Applies the typed number of steps for each segment, also after the dialog was closed.
    void applySteps()
    {
        // An unchanged number returns early, so that accepting an untouched dialog doesn't count
        // as a change.
        const int typed = vn_typedCount(dialog, STEPS);
        if (typed == spline()->step)
            return;
        spline()->step = typed;
        VN_splineUpdateMatrix(spline());
        changed = true;
    }

  private:
    __VN_Dialog *dialog;
    __VN_Model *model;
    int contour, key;

    // Edits the shape itself, not the deformed copy that is shown.
    VN_Face *face() const { return static_cast<VN_Face *>(model->data[model->curdef]); }
    VN_Spline *spline() const
    {
        return model->type == VN_MODELTYPE_FACE ? vn_faceSpline(face(), contour)
                                                : static_cast<VN_Spline *>(model->data[model->curdef]);
    }
    bool isGlobal() const { return vn_itemIsOn(dialog, GLOBAL); }

    void showDefaults()
    {
        const VN_Spline &curve = *spline();
        for (int i = 0; i < 3; ++i)
            VN_setStateItem(dialog, newHandles[i], curve.defConstraint == constraints[i]);
        for (int i = 0; i < 2; ++i)
            VN_setStateItem(dialog, newSegments[i], curve.defSegment == i + 1);
    }
    void showSpline()
    {
        const VN_Spline &curve = *spline();
        VN_setItemTitle(dialog, TYPE, VN_splName[curve.type]);
        VN_setItemTitle(dialog, COUNT, std::to_string(curve.nbKey).c_str());
        VN_setTexed(dialog, STEPS, std::to_string(curve.step).c_str());
        VN_setStateItem(dialog, CLOSED, curve.closed);
        VN_setStateGhost(dialog, CLOSED, model->type == VN_MODELTYPE_FACE);
        vn_chooseRadio(dialog, spaces, LOCAL);
        showDefaults();
    }
    void showKey()
    {
        const VN_Spline &curve = *spline();
        const bool any = curve.nbKey > 0;
        VN_setItemTitle(dialog, KEY, any ? std::to_string(key).c_str() : "-");
        // Without keys, a default key stands in, so that the pointers below stay valid; any then
        // replaces its numbers with dashes.
        const VN_SplineKey shown = any ? curve.keys[key] : VN_SplineKey();
        const VN_Vector *const positions[] = {&shown.inHandle, &shown.position, &shown.outHandle};
        for (int i = 0; i < 3; ++i) {
            VN_Vector position = *positions[i];
            if (isGlobal())
                VN_vectorMultiplyMatrix(positions[i], model->gmat, &position, 1);
            const float values[] = {position.x, position.y, position.z};
            for (int axis = 0; axis < 3; ++axis) {
                char text[64];
                // The tolerance in apply depends on these three decimals, which can be off by up
                // to 0.0005. Change both together.
                snprintf(text, sizeof text, "%5.3f", double(values[axis]));
                VN_setTexed(dialog, points[i] + axis, any ? text : "------");
            }
        }
        for (int i = 0; i < 3; ++i)
            VN_setStateItem(dialog, handles[i], any && shown.constraint == constraints[i]);
        for (int i = 0; i < 2; ++i)
            VN_setStateItem(dialog, segments[i], any && shown.segment == i + 1);

        // The reverse of the constructor's conversion: key 2 becomes point 6, which on a face is
        // then renumbered across all contours.
        VN_mdlPnt = 3 * key;
        if (model->type == VN_MODELTYPE_FACE)
            VN_faceLocalToGlobalIndex(face(), contour, 3 * key, &VN_mdlPnt, VN_WITH_HANDLES);
    }

    // Each edit of the shape ends here. The fields are filled again last, since an edit can also
    // move handles that the user didn't type.
    void updateShape()
    {
        changed = true;
        VN_splineTouch(spline());
        VN_modelTouchGeometry(model);
        showKey();
    }

    // Applies typed numbers. Other numbers keep their exact value, since the fields show rounded ones.
    void apply()
    {
        float inverse[4][4];
        // Global numbers have to be converted back for storing. If the placement has no inverse,
        // nothing is applied, not even the steps.
        if (isGlobal() && !vn_placementInverse(model->gmat, inverse))
            return;
        VN_SplineKey &edited = spline()->keys[key];
        VN_Vector *const positions[] = {&edited.inHandle, &edited.position, &edited.outHandle};
        for (int i = 0; i < 3; ++i) {
            // Compares in the space that the fields show, on a copy, so the stored point stays
            // local.
            VN_Vector position = *positions[i];
            if (isGlobal())
                VN_vectorMultiplyMatrix(positions[i], model->gmat, &position, 1);
            bool typed = false;
            int item = points[i];
            for (float *value : {&position.x, &position.y, &position.z}) {
                // The item advances even when the value is skipped, which keeps fields and axes in
                // step. A stored 1.23456 shows as 1.235, differs by 0.00044 and is kept; typing
                // 1.236 differs by 0.00144 and is taken.
                const float typedValue = VN_getTexedFloat(dialog, item++);
                if (typedValue > *value - 0.0006f && typedValue < *value + 0.0006f)
                    continue;
                *value = typedValue;
                typed = true;
            }
            // An untouched point isn't sent through the matrix and its inverse, which would add
            // rounding errors.
            if (!typed)
                continue;
            if (isGlobal())
                VN_vectorMultiplyMatrix(&position, inverse, positions[i], 1);
            else
                *positions[i] = position;
        }
        applySteps();
        updateShape();
    }

    // When free handles are constrained, they are put on one line through the key, with half their distance as their
    // length.
    void constrain(VN_HandleConstraint wanted)
    {
        VN_SplineKey &edited = spline()->keys[key];
        if (edited.constraint == wanted)
            return;
        // Taken before either handle moves. With the key at x = 5 and handles at 3 and 9, half is
        // 3, so the handles go to 2 and 8.
        const VN_Vector half = (edited.outHandle - edited.inHandle) * 0.5f;
        if (wanted != VN_HANDLES_FREE) {
            edited.inHandle = edited.position - half;
            edited.outHandle = edited.position + half;
        }
        edited.constraint = wanted;
        updateShape();
    }
};
} // namespace

// Returns null if copying fails. The copy isn't released here; finishEdit passes it on to the
// model.
static void *copyOfShape(const __VN_Model &model)
{
    void *shape = model.data[model.curdef];
    if (model.type == VN_MODELTYPE_FACE)
        return VN_faceCopy(static_cast<VN_Face *>(shape));
    return VN_splineCopy(static_cast<VN_Spline *>(shape));
}

// Restores the shape from before the dialog. If accepted, then applies the edited shape as a single step for undo.
static void finishEdit(__VN_GrafNode *node, void *before, bool accepted)
{
    __VN_Model *model = vn_modelOf(node);
    // The edited shape must be copied before the next line replaces it in the model.
    void *after = accepted ? copyOfShape(*model) : nullptr;
    VN_modelSubstituteIDefinition(model, model->curdef, before);
    if (after) {
        // The history has to be saved while the old shape is in place, so that undo returns to it
        // and not to the edited one.
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        VN_modelSubstituteIDefinition(model, model->curdef, after);
    }
    VN_modelTouchGeometry(model);
}

void VN_dialogBezierInfo(__VN_GrafNode *node, int point)
{
    static constexpr vn_InfoItems items = vn_infoItems<dialogs::bezier_keys::Item>();
    __VN_Model *model = vn_modelOf(node);
    if (!model || !model->data || (model->type != VN_MODELTYPE_SPLINE && model->type != VN_MODELTYPE_FACE))
        return;
    vn_InfoPage page(items, node, /*triangles=*/-1);
    if (!page.dialog)
        return;

    page.dialog->ownWindow = 1; // the views below show the key
    // Without this copy the edits couldn't be taken back, so the dialog closes before any are
    // made.
    void *before = copyOfShape(*model);
    if (!before)
        return VN_dialogClose(page.dialog);
    {
        // The inner block ends the editor, and with it the marking of the key, before finishEdit
        // exchanges the shape.
        KeyEditor editor(page.dialog, node, point);
        while (const int item = page.next())
            editor.click(item);
        // Accepting also takes a typed number of steps, whereas typed coordinates count only after
        // APPLY.
        if (page.accepted)
            editor.applySteps();
        // Accepting without a change is treated like cancelling, which avoids an empty step for
        // undo.
        page.accepted &= editor.changed;
    }
    finishEdit(node, before, page.accepted);
    vn_checkScene();
}
