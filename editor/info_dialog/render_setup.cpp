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
enum ApproximationMethod : int { METHOD_PARAMETRIC = 1, METHOD_SPATIAL, METHOD_CURVATURE };
struct Approximation {
    int method; // ApproximationMethod
    int viewDependent, hasLimits;
    float length, distance, angle;
    int min, max;
    int steps[2];
};
} // namespace

static bool hasApproximation(const __VN_Model &model)
{
    return model.definition && (model.type == VN_MODELTYPE_PATCH || model.type == VN_MODELTYPE_NURBS_SURFACE);
}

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
    for (int *count :
         {&approximation.steps[0], &approximation.steps[1], &approximation.min, &approximation.max})
        *count = std::clamp(*count, 1, MOST);
    if (!(approximation.length >= 1)) {
        displayStatusWarning("Value of the Spacial unit has been changed to 1");
        approximation.length = 1;
    }
    VN_modelSaveHistoryGeometry(VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL),
                                VN_GEOTARGET_GEOMETRY);
    int iterator = 0;
    while (void *shape = VN_modelNextDefGet(model, &iterator))
        model->type == VN_MODELTYPE_PATCH ? store(static_cast<VN_Patch *>(shape), approximation)
                                          : store(static_cast<VN_NurbsSrf *>(shape), approximation);
    VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
}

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

static void takeRenderFlag(__VN_Dialog *dialog, int item, __VN_Model *model, int flag)
{
    model->renderFlags = (model->renderFlags & ~flag) | (vn_itemIsOn(dialog, item) ? flag : 0);
}

// ---- One model

namespace one
{
using enum dialogs::render_setup_of_model::Item;
static constexpr int methods[] = {PARAMETRIC, SPATIAL, CURVATURE},
                     blurs[] = {NO_BLUR, WHOLE_BLUR, POINT_BLUR}, views[] = {VIEW_NO, VIEW_YES};
} // namespace one

static void greyByMethod(__VN_Dialog *dialog)
{
    const bool parametric = vn_itemIsOn(dialog, one::PARAMETRIC);
    grey(dialog, {one::LIMITS, one::VIEW_NO, one::VIEW_YES, one::VIEW_LABEL, one::SUBDIVISION_LABEL},
         parametric);
    grey(dialog, {one::MIN, one::MAX, one::MIN_LABEL, one::MAX_LABEL},
         parametric || !vn_itemIsOn(dialog, one::LIMITS));
}

// Returns whether the first material only shows received shadows. Then the model's own setting isn't changed.
static bool onlyShowsShadows(const __VN_Model &model)
{
    return model.nbMtrl > 0 && model.mtrl[0] && model.mtrl[0]->shadingModel == VN_SHADING_SHADOW_ONLY;
}

static void fillOne(__VN_Dialog *dialog, const __VN_Model &model)
{
    const bool isSurface = hasApproximation(model);
    for (int item = one::PARAMETRIC; item <= one::SUBDIVISION_LABEL; ++item)
        if (item <= one::MAX_LABEL || (item >= one::U_STEPS_LABEL && item <= one::DISTANCE_LABEL) ||
            item >= one::ANGLE_LABEL)
            VN_setStateGhost(dialog, item, !isSurface);
    if (isSurface) {
        const Approximation a = approximationOf(model);
        vn_chooseRadio(dialog, one::methods,
                       one::methods[std::clamp(a.method, int(METHOD_PARAMETRIC), int(METHOD_CURVATURE)) -
                                    METHOD_PARAMETRIC]);
        vn_chooseRadio(dialog, one::views, a.viewDependent ? one::VIEW_YES : one::VIEW_NO);
        VN_setStateItem(dialog, one::LIMITS, a.hasLimits != 0);
        show(dialog, one::LENGTH, a.length);
        show(dialog, one::DISTANCE, a.distance);
        show(dialog, one::ANGLE, a.angle);
        show(dialog, one::MIN, a.min);
        show(dialog, one::MAX, a.max);
        show(dialog, one::STEPS, a.steps[0]);
        show(dialog, one::STEPS + 1, a.steps[1]);
        greyByMethod(dialog);
    }

    vn_chooseRadio(dialog, one::blurs, one::blurs[std::clamp(model.renderMode, 0, 2)]);
    for (int i = 0; i < 3; ++i)
        VN_setStateItem(dialog, one::PRIMARY + i, (model.renderFlags >> i & 1) != 0);
    const bool fixed = onlyShowsShadows(model);
    VN_setStateGhost(dialog, one::PRIMARY, fixed);
    if (fixed)
        VN_setStateItem(dialog, one::PRIMARY, 0);
}

static void clickOne(__VN_Dialog *dialog, int item)
{
    const auto isIn = [item](const auto &group) {
        return std::find(std::begin(group), std::end(group), item) != std::end(group);
    };
    if (isIn(one::methods))
        vn_chooseRadio(dialog, one::methods, item);
    else if (isIn(one::views))
        vn_chooseRadio(dialog, one::views, item);
    else if (isIn(one::blurs))
        vn_chooseRadio(dialog, one::blurs, item);
    else if (item == one::LIMITS || (item >= one::PRIMARY && item <= one::SHADOWS))
        vn_flipItem(dialog, item);
    if (isIn(one::methods) || item == one::LIMITS)
        greyByMethod(dialog);
}

static void acceptOne(__VN_Dialog *dialog, __VN_Model *model)
{
    if (hasApproximation(*model))
        setApproximation(
            model, {METHOD_PARAMETRIC + chosenOf(dialog, {one::PARAMETRIC, one::SPATIAL, one::CURVATURE}),
                    vn_itemIsOn(dialog, one::VIEW_YES),
                    vn_itemIsOn(dialog, one::LIMITS),
                    VN_getTexedFloat(dialog, one::LENGTH),
                    VN_getTexedFloat(dialog, one::DISTANCE),
                    VN_getTexedFloat(dialog, one::ANGLE),
                    VN_getTexedLong(dialog, one::MIN),
                    VN_getTexedLong(dialog, one::MAX),
                    {VN_getTexedLong(dialog, one::STEPS), VN_getTexedLong(dialog, one::STEPS + 1)}});
    model->renderMode = chosenOf(dialog, {one::NO_BLUR, one::WHOLE_BLUR, one::POINT_BLUR});
    for (int i = onlyShowsShadows(*model) ? 1 : 0; i < 3; ++i)
        takeRenderFlag(dialog, one::PRIMARY + i, model, 1 << i);
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
}

void VN_dialogRenderSetup(__VN_Model *model)
{
    if (!model)
        return;
    vn_runDialog(
        one::DIALOG, [=](__VN_Dialog *dialog) { fillOne(dialog, *model); }, clickOne,
        [=](__VN_Dialog *dialog) { acceptOne(dialog, model); });
}

// ---- All selected models

namespace all
{
using enum dialogs::render_properties::Item;
} // namespace all

// Settings that the user can choose to apply, each with all items of its group
static constexpr struct {
    int items[3]; // 0: unused
    bool isRadio;
} groups[] = {{{all::PRIMARY}, false},
              {{all::PRIMARY + 1}, false},
              {{all::SHADOWS}, false},
              {{all::NO_BLUR, all::WHOLE_BLUR, all::POINT_BLUR}, true},
              {{all::PARAMETRIC, all::SPATIAL, all::CURVATURE}, true},
              {{all::VIEW_NO, all::VIEW_YES}, true},
              {{all::LIMITS}, false}};

static void setMark(__VN_Dialog *dialog, std::initializer_list<int> items, VN_StateControl mark)
{
    for (const int item : items)
        VN_setStateControl(dialog, item, mark);
}

static bool isApplied(__VN_Dialog *dialog, int item)
{
    return VN_getStateControl(dialog, item) == VN_STATE_ACTIVE;
}

static void markLimits(__VN_Dialog *dialog)
{
    using namespace all;
    setMark(dialog, {MIN, MAX, MIN_LABEL, MAX_LABEL},
            isApplied(dialog, LIMITS) && vn_itemIsOn(dialog, LIMITS) ? VN_STATE_ACTIVE : VN_STATE_GHOSTED);
}

// The settings of the chosen method are applied together with it.
static void markByMethod(__VN_Dialog *dialog)
{
    using namespace all;
    const bool chosen = isApplied(dialog, PARAMETRIC);
    const auto mark = [&](int method, std::initializer_list<int> items) {
        setMark(dialog, items, chosen && vn_itemIsOn(dialog, method) ? VN_STATE_ACTIVE : VN_STATE_GHOSTED);
    };
    mark(PARAMETRIC, {STEPS, STEPS + 1, U_STEPS_LABEL, V_STEPS_LABEL});
    mark(SPATIAL, {LENGTH, LENGTH_LABEL});
    mark(CURVATURE, {DISTANCE, ANGLE, DISTANCE_LABEL, ANGLE_LABEL});

    // The limits of the division can be applied without changing the method.
    const VN_StateControl method = VN_getStateControl(dialog, PARAMETRIC);
    const bool divides = method != VN_STATE_GHOSTED && !vn_itemIsOn(dialog, PARAMETRIC);
    setMark(dialog, {VIEW_NO, VIEW_YES, LIMITS, LAST}, divides ? method : VN_STATE_GHOSTED);
    markLimits(dialog);
}

static void clickAll(__VN_Dialog *dialog, int item)
{
    for (const auto &group : groups) {
        if (std::find(std::begin(group.items), std::end(group.items), item) == std::end(group.items))
            continue;
        const VN_StateControl mark = VN_getStateControl(dialog, item);
        if (mark == VN_STATE_GHOSTED)
            return;
        if (vn_itemIsOn(dialog, all::CHOICE)) {
            for (const int each : group.items)
                if (each)
                    VN_setStateControl(dialog, each,
                                       mark == VN_STATE_ACTIVE ? VN_STATE_STIPPLED : VN_STATE_ACTIVE);
        } else if (mark == VN_STATE_ACTIVE) {
            for (const int each : group.items)
                if (each && group.isRadio)
                    VN_setStateItem(dialog, each, each == item);
            if (!group.isRadio)
                vn_flipItem(dialog, item);
        }
        if (item == all::LIMITS)
            markLimits(dialog);
        else if (item == all::PARAMETRIC || item == all::SPATIAL || item == all::CURVATURE)
            markByMethod(dialog);
    }
}

static void applyTo(__VN_Dialog *dialog, __VN_Model *model)
{
    using namespace all;
    if (isApplied(dialog, NO_BLUR))
        model->renderMode = chosenOf(dialog, {NO_BLUR, WHOLE_BLUR, POINT_BLUR});
    for (int i = 0; i < 3; ++i)
        if (isApplied(dialog, PRIMARY + i))
            takeRenderFlag(dialog, PRIMARY + i, model, 1 << i);
    vn_modelMarkChanged(model, VN_CHANGED_MATERIALS);
    if (!hasApproximation(*model))
        return;

    Approximation a = approximationOf(*model);
    if (isApplied(dialog, PARAMETRIC))
        a.method = METHOD_PARAMETRIC + chosenOf(dialog, {PARAMETRIC, SPATIAL, CURVATURE});
    if (isApplied(dialog, VIEW_NO))
        a.viewDependent = vn_itemIsOn(dialog, VIEW_YES);
    if (isApplied(dialog, LIMITS))
        a.hasLimits = vn_itemIsOn(dialog, LIMITS);
    for (const auto &[item, value] :
         {std::pair(LENGTH, &a.length), {DISTANCE, &a.distance}, {ANGLE, &a.angle}})
        if (isApplied(dialog, item))
            *value = VN_getTexedFloat(dialog, item);
    for (const auto &[item, value] :
         {std::pair(int(MIN), &a.min), {MAX, &a.max}, {STEPS, &a.steps[0]}, {STEPS + 1, &a.steps[1]}})
        if (isApplied(dialog, item))
            *value = VN_getTexedLong(dialog, item);
    setApproximation(model, a);
    if (const float length = approximationOf(*model).length; isApplied(dialog, LENGTH) && length != a.length)
        show(dialog, LENGTH, length); // it was corrected
}

void VN_dialPropDoModal()
{
    const std::vector<__VN_GrafNode *> models = vn_selectedModels(VN_WALK_ALL);
    if (models.empty())
        return VN_displayStatusError("No selected model");
    __VN_Dialog *dialog = VN_dialogOpen(all::DIALOG);
    if (!dialog)
        return;

    VN_setStateItem(dialog, all::VALUES, 0);
    VN_setStateItem(dialog, all::CHOICE, 1);
    const bool anySurface = std::any_of(models.begin(), models.end(), [](const __VN_GrafNode *node) {
        return hasApproximation(*vn_modelOf(node));
    });
    for (int item = all::PRIMARY; item <= all::LAST; ++item)
        VN_setStateControl(dialog, item,
                           item < all::PARAMETRIC || anySurface ? VN_STATE_STIPPLED : VN_STATE_GHOSTED);
    markByMethod(dialog);
    VN_setItemTitle(dialog, all::COUNT, std::to_string(models.size()).c_str());
    VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
    for (int item = 0; item != all::EXIT && item != all::CANCEL;) {
        item = VN_dialogGetEvent(dialog);
        if (item == all::VALUES || item == all::CHOICE) {
            VN_setStateItem(dialog, all::VALUES, item == all::VALUES);
            VN_setStateItem(dialog, all::CHOICE, item == all::CHOICE);
        } else if (item == all::APPLY) {
            for (const __VN_GrafNode *node : models)
                applyTo(dialog, vn_modelOf(node));
            vn_checkScene();
        } else if (item > all::CHOICE) {
            clickAll(dialog, item);
        }
    }
    VN_dialogClose(dialog);
}
