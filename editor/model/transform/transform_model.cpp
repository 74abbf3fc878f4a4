// Transforms one model in one pass. Parts of chains follow their own rules. Models that are deformed along a curve or
// over a surface are transformed relative to it.

#include <cmath>

#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/metaball.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/transform/objects.h"
#include "core/system/manipulation.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "editor/kinematics/joint_commands.h"
#include "editor/model/transform/objects.h"
#include "editor/model/transform/panel_numbers.h"

// Returns the values that the panel shows for a model. show: also displays them.
static VN_Vector readOrShow(__VN_Model *model, TransformKind kind, bool show)
{
    return kind == SCALING    ? VN_displayModelScal(model, show)
           : kind == ROTATION ? VN_displayModelRot(model, show)
                              : VN_displayModelTrans(model, show);
}

// ---- Single parts of chains. True: handled, or not allowed ----

static bool transformInChain(ObjectTransform &pass, __VN_Model *model, const VN_Vector &value)
{
    // Typed numbers count as absolute, because vn_transformModel has already merged them with the
    // shown values into a full vector.
    const int absolute = pass.absolute || pass.typed;
    if (pass.kind == SCALING) {
        // False leaves the model to the ordinary scaling in vn_transformModel.
        if (!VN_skeJointScale(model, &value, absolute))
            return false;
        pass.redrawsAll = true;
    } else if (vn_modelIsChainRoot(model)) {
        // The root is reported as handled without any change, or the caller would go on and move
        // it apart from its chain.
        return true;
    } else if (pass.kind == ROTATION) {
        if (model->type != VN_MODELTYPE_JOINT)
            return false;
        // Makes transformObjects run the constraints after this pass, even if none were listed
        // when the command began.
        pass.constrains = true;
        VN_skeJointRotate(pass.view, model, &value, absolute);
    } else {
        // A joint takes only a destination: a relative step leaves it where it is, yet counts as
        // handled, so no plain translation follows.
        if (model->type == VN_MODELTYPE_JOINT && absolute) {
            vn_jointMoveTo(model, vn_shownPositionInWorld(model, value));
            pass.redrawsAll = true;
        }
        if (model->type == VN_MODELTYPE_JOINT || model->role == VN_ALGO_DYN_EFFECTOR)
            return true;
        if (model->role != VN_ALGO_EFFECTOR)
            return false;
        pass.constrains = true;
        // An absolute value is in the shown axes and must be brought to world space, while a
        // relative one is passed on as it is.
        VN_skeEffectorTrans(model, absolute ? vn_shownPositionInWorld(model, value) : value, absolute,
                            pass.first);
    }
    VN_invKinGoalInvalidate(model);
    readOrShow(model, pass.kind, /*show=*/true);
    return true;
}

// ---- Deformed along a curve or over a surface ----

static bool transformOnSurface(const ObjectTransform &pass, __VN_Model *model, const VN_Vector &value)
{
    int branch;
    VN_PtchFitting *fitting = VN_modelPatchFitting(model, &branch);
    if (!fitting)
        return false;

    // Picks the field of the fitting by reference, so that the assignment below changes the
    // fitting itself. The model's own transformation stays as it is.
    VN_Vector &vector = pass.kind == SCALING    ? fitting->scaling
                        : pass.kind == ROTATION ? fitting->rotation
                                                : fitting->translation;
    vector = pass.changed(vector, value);
    VN_pfittingUpdateMatrix(fitting);
    VN_patchFitTouch(model, branch);
    return true;
}

// Mouse steps across the curve are scaled differently from those along it.
static bool transformOnCurve(const ObjectTransform &pass, __VN_Model *model, VN_Vector value)
{
    int branch;
    VN_SplFitting *fitting = VN_modelSplineFitting(model, &branch);
    if (!fitting)
        return false;

    const bool relative = !pass.absolute && !pass.typed;
    if (pass.kind == SCALING) {
        // Squares the factor across the curve and keeps its sign: 1.1 becomes 1.21 and 0.5 becomes
        // 0.25. A typed or absolute factor is taken unchanged.
        if (relative)
            value.y *= std::fabs(value.y);
        fitting->scaling = pass.changed(fitting->scaling, value);
    } else if (pass.kind == ROTATION) {
        // Only the angle around Z counts here, which is why heldByRelation refuses rotations
        // restricted to X or Y.
        fitting->rotation = value.z + (relative ? fitting->rotation : 0);
    } else {
        if (relative)
            value.y *= 0.2f;
        fitting->translation = pass.changed(fitting->translation, value);
    }
    VN_fittingUpdateMatrix(fitting);
    VN_splineFitTouch(model, branch);
    return true;
}

// ---- Other models ----

static void rotateModel(const ObjectTransform &pass, __VN_Model *model, const VN_Vector &value,
                        VN_SelectMode mode)
{
    // pathParam follows the X and Y angles in both branches: replaced by absolute angles,
    // increased by relative ones.
    if (pass.absolute || pass.typed) {
        model->pathParam[0] = value.x;
        model->pathParam[1] = value.y;
        // For the plane of view, the panel shows the model's own angles, and typed numbers set them.
        if (VN_glbManip.rotateMode == VN_MANIP_PLN)
            VN_modelSetRotation(model, &value, mode, pass.centre);
        else
            VN_modelRotationRefMatrixSet(pass.view, model, &value, mode, pass.centre);
    } else {
        model->pathParam[0] += value.x;
        model->pathParam[1] += value.y;
        VN_modelAddRotation(pass.view, model, &value, mode, pass.centre);
    }
    // Runs after the rotation, so the preferred angles for inverse kinematics come from the new
    // vrot.
    if (model->type == VN_MODELTYPE_JOINT)
        VN_invKinResetPrefAngle(model, VN_ALL_AXES, model->vrot);
}

static void move(const ObjectTransform &pass, __VN_Model *model, const VN_Vector &value, VN_SelectMode mode)
{
    if (pass.absolute || pass.typed)
        vn_modelMoveToShown(model, value, mode, pass.centre);
    else
        VN_modelAddTranslation(model, &value, mode, pass.centre);
}

// Tries the special cases first: a single part of a chain, then a fitting on a surface or a curve,
// and last the model's own transformation. A model selected as head takes its whole branch along
// and skips the chain rules.
void vn_transformModel(ObjectTransform &pass, const __VN_GrafNode *node, __VN_Model *model)
{
    const VN_Vector value = pass.valueFrom(readOrShow(model, pass.kind, /*show=*/false));
    const VN_SelectMode mode = node->selected == VN_SELECTED_HEAD ? VN_WHOLE_BRANCH : VN_ONLY_NODE;
    if (mode == VN_ONLY_NODE && transformInChain(pass, model, value))
        return;

    const bool isFitted = transformOnSurface(pass, model, value) || transformOnCurve(pass, model, value);
    // A metaball system selected without its branch isn't transformed; the panel just shows its
    // values.
    if (!isFitted && !(mode == VN_ONLY_NODE && model->type == VN_MODELTYPE_META_SYSTEM)) {
        if (pass.kind == ROTATION)
            rotateModel(pass, model, value, mode);
        else if (pass.kind == TRANSLATION)
            move(pass, model, value, mode);
        else if (pass.absolute || pass.typed)
            VN_modelSetScaling(model, &value, mode, pass.centre);
        else
            VN_modelAddScaling(model, &value, mode, pass.centre);

        if (mode == VN_WHOLE_BRANCH)
            VN_invKinGoalInvalidate(model);
        if (model->type == VN_MODELTYPE_METABALL && model->definition)
            VN_metaballTouch(static_cast<VN_Metaball *>(model->definition), nullptr);
    }
    readOrShow(model, pass.kind, /*show=*/true);
    pass.lastModel = model;
}

// A wave is moved by its icon, along the axes of the model that it deforms.
void vn_transformWave(ObjectTransform &pass, const __VN_GrafNode *node)
{
    wave_list_struct *wave = vn_waveOf(node);
    __VN_Model *icon = VN_waveGetIconModel(wave);
    if (!icon)
        return;
    if (pass.kind != TRANSLATION)
        return vn_transformModel(pass, node, icon);

    VN_Vector position = pass.valueFrom(icon->trans);
    if (!pass.absolute && !pass.typed) {
        VN_Vector offset = pass.value;
        float inverse[4][4];
        // The offset is brought into the axes of the deformed model: if that model is scaled by 2,
        // an offset of 4 becomes 2. Without such a model, or if its matrix can't be inverted, the
        // offset is used as it is.
        if (const __VN_Model *through = VN_waveGetNextAttachedModel(wave, nullptr);
            through && VN_matrixInverse(through->gmat, inverse)) {
            // An offset is a direction, so the translation part of the inverse must not be added
            // to it.
            inverse[3][0] = inverse[3][1] = inverse[3][2] = 0;
            VN_vectorMultiplyMatrix(&offset, inverse, &offset, /*count=*/1);
        }
        position = icon->trans + offset;
    }
    VN_modelSetTranslation(icon, &position, VN_ONLY_NODE, pass.centre);
    VN_displayModelTrans(icon, /*show=*/1);
}
