// Settings for renderers: which rays see a model, its motion blur, and how finely a surface is divided. One dialog is
// for a single model, the other one applies chosen settings to all selected models.

#include <algorithm>
#include <initializer_list>
#include <stdio.h>

#include <string>
#include <utility>
#include <vector>

#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/matter/material.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "dialogs/render_properties.h"
#include "dialogs/render_setup_of_model.h"
#include "editor/info_dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// Patches and NURBS surfaces have the same settings under different names.
namespace
{
// Starts at 1, so a method is METHOD_PARAMETRIC plus the index of its radio button. The buttons
// have to be listed in this same order wherever that sum is used.
enum ApproximationMethod : int { METHOD_PARAMETRIC = 1, METHOD_SPATIAL, METHOD_CURVATURE };
struct Approximation {
    int method; // ApproximationMethod
    int viewDependent, hasLimits;
    float length, distance, angle;
    int min, max;
    int steps[2];
};
} // namespace

// Has to be true before approximationOf or setApproximation is called, as both cast the definition
// by the model's type without a further check.
static bool hasApproximation(const __VN_Model &model)
{
    return model.definition && (model.type == VN_MODELTYPE_PATCH || model.type == VN_MODELTYPE_NURBS_SURFACE);
}

// Anything that isn't a patch is taken for a NURBS surface here.
static Approximation approximationOf(const __VN_Model &model)
{
    if (model.type == VN_MODELTYPE_PATCH) {
        const auto &patch = *static_cast<const VN_Patch *>(model.definition);
        return {patch.approxMethod, patch.approxView,     patch.approxMinMax,
                patch.approxLength, patch.approxDistance, patch.approxAngle,
                patch.approxMin,    patch.approxMax,      {patch.uStep, patch.vStep}};
    }
    const auto &srf = *static_cast<const VN_NurbsSrf *>(model.definition);
    return {srf.approxMethod,        srf.approxViewDependent,     srf.approxUseSubdiv,
            srf.approxSpatialLength, srf.approxCurvatureDistance, srf.approxCurvatureAngle,
            srf.approxMinSubdiv,     srf.approxMaxSubdiv,         {srf.uNoStep, srf.vNoStep}};
}

// The narrowing of min and max loses nothing, because setApproximation has limited them to 0x7fff
// before.
static void store(VN_Patch *patch, const Approximation &approximation)
{
    patch->approxMethod = int16_t(approximation.method);
    patch->approxView = int16_t(approximation.viewDependent);
    patch->approxMinMax = int16_t(approximation.hasLimits);
    patch->approxLength = approximation.length;
    patch->approxDistance = approximation.distance;
    patch->approxAngle = approximation.angle;
    patch->approxMin = int16_t(approximation.min);
    patch->approxMax = int16_t(approximation.max);
    patch->uStep = approximation.steps[0];
    patch->vStep = approximation.steps[1];
}

static void store(VN_NurbsSrf *srf, const Approximation &approximation)
{
    srf->approxMethod = int16_t(approximation.method);
    srf->approxViewDependent = int16_t(approximation.viewDependent);
    srf->approxUseSubdiv = int16_t(approximation.hasLimits);
    srf->approxSpatialLength = approximation.length;
    srf->approxCurvatureDistance = approximation.distance;
    srf->approxCurvatureAngle = approximation.angle;
    srf->approxMinSubdiv = int16_t(approximation.min);
    srf->approxMaxSubdiv = int16_t(approximation.max);
    srf->uNoStep = approximation.steps[0];
    srf->vNoStep = approximation.steps[1];
}

// Sets the approximation of all shapes and of the surface that is shown.
static void setApproximation(__VN_Model *model, Approximation approximation)
{
    constexpr int MOST = 0x7fff; // limit of the file format
    // Works through pointers, so the local copy itself is corrected: 0 steps become 1, and 40000
    // become 32767.
    for (int *count :
         {&approximation.steps[0], &approximation.steps[1], &approximation.min, &approximation.max})
        *count = std::clamp(*count, 1, MOST);
    // Written as a negation so that NaN is replaced as well; a plain "less than 1" would let it
    // through.
    if (!(approximation.length >= 1)) {
        displayStatusWarning("Value of the Spacial unit has been changed to 1");
        approximation.length = 1;
    }
    // Comes before the loop, so that the history gets the old values.
    VN_modelSaveHistoryGeometry(VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL),
                                VN_GEOTARGET_GEOMETRY);
    // The iterator carries the position from call to call, and null ends the loop. Each shape gets
    // the same values, whatever it had before.
    int iterator = 0;
    while (void *shape = VN_modelNextDefGet(model, &iterator))
        model->type == VN_MODELTYPE_PATCH ? store(static_cast<VN_Patch *>(shape), approximation)
                                          : store(static_cast<VN_NurbsSrf *>(shape), approximation);
    VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
}

// The type of the value picks the overload: a float is shown with six decimals, an int without
// any. Passing a count as float would therefore change its text.
static void show(__VN_Dialog *dialog, int item, float value)
{
    char text[64];
    snprintf(text, sizeof text, "%1.6f", double(value));
    VN_setTexed(dialog, item, text);
}
static void show(__VN_Dialog *dialog, int item, int value)
{
    VN_setTexed(dialog, item, std::to_string(value).c_str());
}

static void grey(__VN_Dialog *dialog, std::initializer_list<int> items, bool greyed)
{
    for (const int item : items)
        VN_setStateGhost(dialog, item, greyed);
}

// Returns the position in the group, not the number of the item. If no item is on, the result is
// 0, so callers can use it as a valid choice without a test.
static int chosenOf(__VN_Dialog *dialog, std::initializer_list<int> group)
{
    int index = 0;
    for (const int item : group) {
        if (vn_itemIsOn(dialog, item))
            return index;
        ++index;
    }
    return 0;
}

static void applyRenderFlag(__VN_Dialog *dialog, int item, __VN_Model *model, int flag)
{
    // Clears the bit first and then sets it only if the item is on; other flags stay. With flags
    // 7, flag 2 and the item off, the result is 5.
    model->renderFlags = (model->renderFlags & ~flag) | (vn_itemIsOn(dialog, item) ? flag : 0);
}

// ---- One model

namespace ofOneModel
{
using enum dialogs::render_setup_of_model::Item;
// The order counts: fillOne picks a method by its number minus 1, and a blur by renderMode.
// acceptOne repeats the same orders when it reads the buttons.
static constexpr int methods[] = {PARAMETRIC, SPATIAL, CURVATURE},
                     blurs[] = {NO_BLUR, WHOLE_BLUR, POINT_BLUR}, views[] = {VIEW_NO, VIEW_YES};
} // namespace ofOneModel

// Parametric division has neither limits nor a dependence on the view. The fields for the limits
// also need the LIMITS switch, so this has to run again after a change of either.
static void greyByMethod(__VN_Dialog *dialog)
{
    const bool parametric = vn_itemIsOn(dialog, ofOneModel::PARAMETRIC);
    grey(dialog,
         {ofOneModel::LIMITS, ofOneModel::VIEW_NO, ofOneModel::VIEW_YES, ofOneModel::VIEW_LABEL,
          ofOneModel::SUBDIVISION_LABEL},
         parametric);
    grey(dialog, {ofOneModel::MIN, ofOneModel::MAX, ofOneModel::MIN_LABEL, ofOneModel::MAX_LABEL},
         parametric || !vn_itemIsOn(dialog, ofOneModel::LIMITS));
}

// Returns whether the first material only shows received shadows. Then the model's own setting isn't changed.
static bool onlyShowsShadows(const __VN_Model &model)
{
    return model.nbMtrl > 0 && model.mtrl[0] && model.mtrl[0]->shadingModel == VN_SHADING_SHADOW_ONLY;
}

static void fillOne(__VN_Dialog *dialog, const __VN_Model &model)
{
    // For other models the items stay greyed and their values aren't filled in; acceptOne makes
    // the same test and doesn't read them.
    const bool isSurface = hasApproximation(model);
    // Greys all items of the approximation. Those for motion blur and rays lie between them.
    for (int item = ofOneModel::PARAMETRIC; item <= ofOneModel::SUBDIVISION_LABEL; ++item)
        if (item <= ofOneModel::MAX_LABEL ||
            (item >= ofOneModel::U_STEPS_LABEL && item <= ofOneModel::DISTANCE_LABEL) ||
            item >= ofOneModel::ANGLE_LABEL)
            VN_setStateGhost(dialog, item, !isSurface);
    if (isSurface) {
        const Approximation a = approximationOf(model);
        // Clamping keeps the index within the array even if the model holds another number: a
        // stored 0 gives index 0, PARAMETRIC, and a stored 3 gives index 2, CURVATURE.
        vn_chooseRadio(
            dialog, ofOneModel::methods,
            ofOneModel::methods[std::clamp(a.method, int(METHOD_PARAMETRIC), int(METHOD_CURVATURE)) -
                                METHOD_PARAMETRIC]);
        vn_chooseRadio(dialog, ofOneModel::views,
                       a.viewDependent ? ofOneModel::VIEW_YES : ofOneModel::VIEW_NO);
        VN_setStateItem(dialog, ofOneModel::LIMITS, a.hasLimits != 0);
        show(dialog, ofOneModel::LENGTH, a.length);
        show(dialog, ofOneModel::DISTANCE, a.distance);
        show(dialog, ofOneModel::ANGLE, a.angle);
        show(dialog, ofOneModel::MIN, a.min);
        show(dialog, ofOneModel::MAX, a.max);
        show(dialog, ofOneModel::STEPS, a.steps[0]);
        show(dialog, ofOneModel::STEPS + 1, a.steps[1]);
        // Needs the radio buttons and the LIMITS switch in their final state, so it comes after
        // them.
        greyByMethod(dialog);
    }

    // An unknown blur mode is shown as the nearest known one, and accepting the dialog then stores
    // that one.
    vn_chooseRadio(dialog, ofOneModel::blurs, ofOneModel::blurs[std::clamp(model.renderMode, 0, 2)]);
    // Bit i belongs to item PRIMARY + i, so the three items have to be consecutive. acceptOne
    // relies on the same layout.
    for (int i = 0; i < 3; ++i) // in the order of vn_ModelSight
        VN_setStateItem(dialog, ofOneModel::PRIMARY + i, (model.renderFlags >> i & 1) != 0);
    // The item is shown as off whatever the flag says. acceptOne leaves out bit 0 in this case, so
    // the stored flag survives.
    const bool fixed = onlyShowsShadows(model);
    VN_setStateGhost(dialog, ofOneModel::PRIMARY, fixed);
    if (fixed)
        VN_setStateItem(dialog, ofOneModel::PRIMARY, 0);
}

static void clickOne(__VN_Dialog *dialog, int item)
{
    const auto isIn = [item](const auto &group) {
        return std::find(std::begin(group), std::end(group), item) != std::end(group);
    };
    if (isIn(ofOneModel::methods))
        vn_chooseRadio(dialog, ofOneModel::methods, item);
    else if (isIn(ofOneModel::views))
        vn_chooseRadio(dialog, ofOneModel::views, item);
    else if (isIn(ofOneModel::blurs))
        vn_chooseRadio(dialog, ofOneModel::blurs, item);
    else if (item == ofOneModel::LIMITS || (item >= ofOneModel::PRIMARY && item <= ofOneModel::SHADOWS))
        vn_flipItem(dialog, item);
    // Comes after the click has taken effect, since greyByMethod reads the new state of the items.
    if (isIn(ofOneModel::methods) || item == ofOneModel::LIMITS)
        greyByMethod(dialog);
}

static void acceptOne(__VN_Dialog *dialog, __VN_Model *model)
{
    // The fields are written as a whole, even if the user changed none of them, and
    // setApproximation corrects what is out of range.
    if (hasApproximation(*model))
        setApproximation(
            model,
            {METHOD_PARAMETRIC +
                 chosenOf(dialog, {ofOneModel::PARAMETRIC, ofOneModel::SPATIAL, ofOneModel::CURVATURE}),
             vn_itemIsOn(dialog, ofOneModel::VIEW_YES),
             vn_itemIsOn(dialog, ofOneModel::LIMITS),
             VN_getTexedFloat(dialog, ofOneModel::LENGTH),
             VN_getTexedFloat(dialog, ofOneModel::DISTANCE),
             VN_getTexedFloat(dialog, ofOneModel::ANGLE),
             VN_getTexedLong(dialog, ofOneModel::MIN),
             VN_getTexedLong(dialog, ofOneModel::MAX),
             {VN_getTexedLong(dialog, ofOneModel::STEPS), VN_getTexedLong(dialog, ofOneModel::STEPS + 1)}});
    model->renderMode =
        chosenOf(dialog, {ofOneModel::NO_BLUR, ofOneModel::WHOLE_BLUR, ofOneModel::POINT_BLUR});
    // Starts at 1 if the first item was forced off by fillOne; otherwise that display would
    // overwrite the model's own flag.
    for (int i = onlyShowsShadows(*model) ? 1 : 0; i < 3; ++i)
        applyRenderFlag(dialog, ofOneModel::PRIMARY + i, model, 1 << i);
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
}

void VN_dialogRenderSetup(__VN_Model *model)
{
    if (!model)
        return;
    // The callbacks keep only the pointer, so the model has to exist until the dialog is done.
    // Nothing is written to it before acceptOne.
    vn_runDialog(
        ofOneModel::DIALOG, [=](__VN_Dialog *dialog) { fillOne(dialog, *model); }, clickOne,
        [=](__VN_Dialog *dialog) { acceptOne(dialog, model); });
}

// ---- All selected models

namespace ofAllModels
{
using enum dialogs::render_properties::Item;
} // namespace ofAllModels

// Settings that the user can choose to apply, each with all items of its group. Applied ones are active, others
// stippled, and those that make no sense now are greyed. By the radio buttons CHOICE and VALUES, the user says whether
// a click changes that choice or the setting itself.
static constexpr struct {
    // A group always carries one common mark, so the code can ask any single item of it whether
    // the setting is applied.
    int items[3]; // 0: unused
    bool isRadio;
} groups[] = {{{ofAllModels::PRIMARY}, false},
              {{ofAllModels::PRIMARY + 1}, false},
              {{ofAllModels::SHADOWS}, false},
              {{ofAllModels::NO_BLUR, ofAllModels::WHOLE_BLUR, ofAllModels::POINT_BLUR}, true},
              {{ofAllModels::PARAMETRIC, ofAllModels::SPATIAL, ofAllModels::CURVATURE}, true},
              {{ofAllModels::VIEW_NO, ofAllModels::VIEW_YES}, true},
              {{ofAllModels::LIMITS}, false}};

static void setMark(__VN_Dialog *dialog, std::initializer_list<int> items, VN_StateControl mark)
{
    for (const int item : items)
        VN_setStateControl(dialog, item, mark);
}

// Both stippled and greyed items count as not applied, so their values are ignored by applyTo.
static bool isApplied(__VN_Dialog *dialog, int item)
{
    return VN_getStateControl(dialog, item) == VN_STATE_ACTIVE;
}

static void markLimits(__VN_Dialog *dialog)
{
    using namespace ofAllModels;
    // Typed limits only matter if the switch is applied and also on. Applying a switched-off
    // LIMITS turns the limits off in the models but leaves their numbers alone.
    setMark(dialog, {MIN, MAX, MIN_LABEL, MAX_LABEL},
            isApplied(dialog, LIMITS) && vn_itemIsOn(dialog, LIMITS) ? VN_STATE_ACTIVE : VN_STATE_GHOSTED);
}

// The settings of the chosen method are applied together with it.
static void markByMethod(__VN_Dialog *dialog)
{
    using namespace ofAllModels;
    // PARAMETRIC stands for all three methods here, as they share one mark.
    const bool chosen = isApplied(dialog, PARAMETRIC);
    const auto mark = [&](int method, std::initializer_list<int> items) {
        setMark(dialog, items, chosen && vn_itemIsOn(dialog, method) ? VN_STATE_ACTIVE : VN_STATE_GHOSTED);
    };
    mark(PARAMETRIC, {STEPS, STEPS + 1, U_STEPS_LABEL, V_STEPS_LABEL});
    mark(SPATIAL, {LENGTH, LENGTH_LABEL});
    mark(CURVATURE, {DISTANCE, ANGLE, DISTANCE_LABEL, ANGLE_LABEL});

    // The limits of the division can be applied without changing the method.
    const VN_StateControl method = VN_getStateControl(dialog, PARAMETRIC);
    // With SPATIAL or CURVATURE on, these items take over the mark of the method: stippled while
    // the method isn't applied, so they can still be chosen, and active once it is. With
    // PARAMETRIC on they are greyed. A click on a method sets them anew, which replaces a separate
    // choice made for them.
    const bool divides = method != VN_STATE_GHOSTED && !vn_itemIsOn(dialog, PARAMETRIC);
    setMark(dialog, {VIEW_NO, VIEW_YES, LIMITS, LAST}, divides ? method : VN_STATE_GHOSTED);
    // Has to follow the marks above, because it reads the one that LIMITS has just received.
    markLimits(dialog);
}

static void clickAll(__VN_Dialog *dialog, int item)
{
    for (const auto &group : groups) {
        if (std::find(std::begin(group.items), std::end(group.items), item) == std::end(group.items))
            continue;
        // Read once before the loops, so that all items of the group switch to the same new mark.
        const VN_StateControl mark = VN_getStateControl(dialog, item);
        if (mark == VN_STATE_GHOSTED)
            return;
        // In this mode a click only toggles whether the group is applied: a click on stippled
        // WHOLE_BLUR makes all three blur items active, but doesn't select WHOLE_BLUR.
        if (vn_itemIsOn(dialog, ofAllModels::CHOICE)) {
            for (const int each : group.items)
                if (each)
                    VN_setStateControl(dialog, each,
                                       mark == VN_STATE_ACTIVE ? VN_STATE_STIPPLED : VN_STATE_ACTIVE);
        } else if (mark == VN_STATE_ACTIVE) {
            // Values can only be changed in an applied group. Radio buttons are set by comparison
            // with the clicked one, while a switch is simply flipped.
            for (const int each : group.items)
                if (each && group.isRadio)
                    VN_setStateItem(dialog, each, each == item);
            if (!group.isRadio)
                vn_flipItem(dialog, item);
        }
        // Both modes can change what the dependent fields need, so the marks are renewed after
        // either.
        if (item == ofAllModels::LIMITS)
            markLimits(dialog);
        else if (item == ofAllModels::PARAMETRIC || item == ofAllModels::SPATIAL ||
                 item == ofAllModels::CURVATURE)
            markByMethod(dialog);
    }
}

static void applyTo(__VN_Dialog *dialog, __VN_Model *model)
{
    using namespace ofAllModels;
    // NO_BLUR answers for its whole group, as PARAMETRIC and VIEW_NO do below.
    if (isApplied(dialog, NO_BLUR))
        model->renderMode = chosenOf(dialog, {NO_BLUR, WHOLE_BLUR, POINT_BLUR});
    for (int i = 0; i < 3; ++i)
        if (isApplied(dialog, PRIMARY + i))
            applyRenderFlag(dialog, PRIMARY + i, model, 1 << i);
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    if (!hasApproximation(*model))
        return;

    // Starts from the model's own values, so settings that aren't applied are written back as they
    // were.
    Approximation a = approximationOf(*model);
    if (isApplied(dialog, PARAMETRIC))
        a.method = METHOD_PARAMETRIC + chosenOf(dialog, {PARAMETRIC, SPATIAL, CURVATURE});
    if (isApplied(dialog, VIEW_NO))
        a.viewDependent = vn_itemIsOn(dialog, VIEW_YES);
    if (isApplied(dialog, LIMITS))
        a.hasLimits = vn_itemIsOn(dialog, LIMITS);
    // The marks of these fields follow the chosen method. With SPATIAL applied, for example, only
    // LENGTH is read, while DISTANCE and ANGLE are greyed and keep the model's values.
    for (const auto &[item, value] :
         {std::pair(LENGTH, &a.length), {DISTANCE, &a.distance}, {ANGLE, &a.angle}})
        if (isApplied(dialog, item))
            *value = VN_getTexedFloat(dialog, item);
    // The cast makes the first type of the pairs int, which STEPS + 1 needs.
    for (const auto &[item, value] :
         {std::pair(int(MIN), &a.min), {MAX, &a.max}, {STEPS, &a.steps[0]}, {STEPS + 1, &a.steps[1]}})
        if (isApplied(dialog, item))
            *value = VN_getTexedLong(dialog, item);
    setApproximation(model, a);
    // The correction happens in a copy, so it shows only in the model. If 0.5 was typed, the model
    // now has 1 and the field is set to 1, so the next model reads a valid length and causes no
    // second warning.
    if (const float length = approximationOf(*model).length; isApplied(dialog, LENGTH) && length != a.length)
        show(dialog, LENGTH, length); // it was corrected
}

void VN_dialPropDoModal()
{
    // The selection is taken once; each APPLY works on these same nodes as long as the dialog is
    // open.
    const std::vector<__VN_GrafNode *> models = vn_selectedModels(VN_WALK_ALL);
    if (models.empty())
        return VN_displayStatusError("No selected model");
    __VN_Dialog *dialog = VN_dialogOpen(ofAllModels::DIALOG);
    if (!dialog)
        return;

    // Starts with choosing, because at first no setting is applied and a click in the other mode
    // would have no effect.
    VN_setStateItem(dialog, ofAllModels::VALUES, 0);
    VN_setStateItem(dialog, ofAllModels::CHOICE, 1);
    const bool anySurface = std::any_of(models.begin(), models.end(), [](const __VN_GrafNode *node) {
        return hasApproximation(*vn_modelOf(node));
    });
    // Relies on the order of the items: those before PARAMETRIC fit every model, the rest need at
    // least one patch or NURBS surface. Nothing starts as active, so APPLY changes no setting
    // until the user has chosen one.
    for (int item = ofAllModels::PRIMARY; item <= ofAllModels::LAST; ++item)
        VN_setStateControl(dialog, item,
                           item < ofAllModels::PARAMETRIC || anySurface ? VN_STATE_STIPPLED
                                                                        : VN_STATE_GHOSTED);
    // Refines the marks of the loop above: fields that belong to a method are greyed until it is
    // applied.
    markByMethod(dialog);
    VN_setItemTitle(dialog, ofAllModels::COUNT, std::to_string(models.size()).c_str());
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    // APPLY leaves the dialog open, so settings can be applied several times. EXIT and CANCEL both
    // just end the loop; what was applied before stays in the models.
    for (int item = 0; item != ofAllModels::EXIT && item != ofAllModels::CANCEL;) {
        item = VN_dialogGetEvent(dialog);
        if (item == ofAllModels::VALUES || item == ofAllModels::CHOICE) {
            VN_setStateItem(dialog, ofAllModels::VALUES, item == ofAllModels::VALUES);
            VN_setStateItem(dialog, ofAllModels::CHOICE, item == ofAllModels::CHOICE);
        } else if (item == ofAllModels::APPLY) {
            // Models without an approximation get only the blur and ray settings, so a mixed
            // selection works.
            for (const __VN_GrafNode *node : models)
                applyTo(dialog, vn_modelOf(node));
            vn_checkScene();
        } else if (item > ofAllModels::CHOICE) {
            clickAll(dialog, item);
        }
    }
    VN_dialogClose(dialog);
}
