// Updates a quick stretch at a given time: its settings, the motion of the model, and the deformation.

#include <math.h>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/model/model.h"
#include "core/qstretch/stretch_deform.h"
#include "core/system/vector_operators.h"

// A curve without keys has the value 1.
static float valueOf(fcurve *fcv, float time)
{
    return fcv->nbKeys > 0 ? vn_drivenValue(fcv, time) : 1.0f;
}

// Reads the sensitivities first, because the curves of the limits are relative to them.
static void animateSettings(const VN_UpdNode *node, float time, VN_RelQSData *settings)
{
    // There are twelve effects, so k runs from 0 to 11 and curves of other types are passed over.
    // A curve at 100 is kept as 0.5, one without keys as 0.005.
    vn_eachCurve(node, [=](fcurve *fcv) {
        const int k = fcv->type - VN_FCV_QUICK_STRETCH_SENSITIVITY1;
        if (k >= 0 && k < 12)
            settings->effect[k].sensitivity = valueOf(fcv, time) * 0.005f;
    });
    vn_eachCurve(node, [=](fcurve *fcv) {
        const int k = fcv->type - VN_FCV_QUICK_STRETCH_DEFORM1;
        if (k < 0 || k >= 12)
            return;
        // With a sensitivity of 100 on its curve, 0.5 here, a limit of 2 becomes 4. A sensitivity
        // of 0 gives a limit of 0 instead of a division by 0.
        const float sensitivity = fabsf(settings->effect[k].sensitivity);
        settings->effect[k].maxDeform = sensitivity > 0 ? valueOf(fcv, time) / sensitivity : 0;
    });
}

// --- the motion

static constexpr int motionRelations[] = {VN_ATTR_LINEAR_VELOCITY, VN_ATTR_LINEAR_ACCEL,
                                          VN_ATTR_ANGULAR_VELOCITY, VN_ATTR_ANGULAR_ACCEL};

// Returns false if one of the three curves is missing.
static bool findCurves(__VN_Elem *elem, int relation, fcurve *curves[3])
{
    const int group = VN_fcvGetRelGrpFromType(VN_relGetFcvType(relation));
    if (!elem || group < 0)
        return false;
    VN_getFcvTriplet(elem, &curves[0], &curves[1], &curves[2], group, relation);
    return curves[0] && curves[1] && curves[2];
}

int vn_fcurveKinStateCheckAll(__VN_Model *model)
{
    __VN_Elem *elem = vn_elementOf(model);
    fcurve *curves[3];
    for (const int relation : motionRelations)
        if (!findCurves(elem, relation, curves))
            return 0;
    return 1;
}

// Uses the curves only if both the velocity and its acceleration have them.
static void readCurves(__VN_Elem *elem, int velocityIndex, float time, VN_Vector *velocity,
                       VN_Vector *acceleration)
{
    fcurve *v[3], *a[3];
    // motionRelations has each acceleration right behind its velocity, hence the + 1. If a curve
    // is missing, both vectors keep what the caller had in them.
    if (!findCurves(elem, motionRelations[velocityIndex], v) ||
        !findCurves(elem, motionRelations[velocityIndex + 1], a))
        return;
    *velocity = {valueOf(v[0], time), valueOf(v[1], time), valueOf(v[2], time)};
    *acceleration = {valueOf(a[0], time), valueOf(a[1], time), valueOf(a[2], time)};
}

// Controls add to the velocities: along their Y axes, and by the square of their height.
static void readControls(const VN_UpdNode *node, vn_StretchMotion *motion)
{
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        const __VN_Model *control = input.active ? vn_modelOf(input) : nullptr;
        if (!control || (control->role != VN_ALGO_LIN_CONTROL && control->role != VN_ALGO_ANG_CONTROL))
            continue;

        // The square keeps the sign: a height of -2 gives -4, so the velocity is lengthened the
        // other way.
        const float height = control->scal.y * fabsf(control->scal.y);
        // Row 1 of the rotation is the Y axis. The result is assigned and not added up, so of
        // several active controls of one kind the last input counts.
        const VN_Vector up = {control->grot[1][0], control->grot[1][1], control->grot[1][2]};
        (control->role == VN_ALGO_LIN_CONTROL ? motion->linearControl : motion->angularControl) = up * height;
    }
}

// --- the model whose settings are used

static const VN_RelQSData *settingsOf(__VN_Model *model)
{
    VN_RelQSData *data = nullptr;
    VN_QuickStretchGetElem(model, /*index=*/nullptr, &data);
    return data;
}

static __VN_Model *referenceOf(__VN_Model *model, bool nearest)
{
    __VN_Model *reference = model;
    // Climbs only while the father has settings of its own, so a model without such a father is
    // its own reference. With nearest the climb stops at the father, otherwise at the top of the
    // unbroken chain.
    while (reference->father && settingsOf(reference->father)) {
        reference = reference->father;
        if (nearest)
            break;
    }
    return reference;
}

void VN_animQuickStretchUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = vn_modelOf(node);
    VN_RelQSData *settings = nullptr;
    __VN_Elem *elem = model ? VN_QuickStretchGetElem(model, /*index=*/nullptr, &settings) : nullptr;
    if (!elem)
        return;

    // Comes before the check of the time, so that the settings follow their curves even on frames
    // that get no deformation.
    animateSettings(node, time, settings);
    // Accelerations need two frames before this one.
    if (VN_playBackRun && time < float(VN_frameStart + 2) / VN_frameRate)
        return;
    // Allocated on first use and kept by the model: where curves are missing, the motion already
    // stored there goes on being used.
    if (!model->kineInfo)
        model->kineInfo = VN_modelKineStateAllocate();
    if (!model->kineInfo)
        return;

    __VN_KineInfo &state = *model->kineInfo;
    readCurves(elem, VN_QS_LINEAR_VELOCITY, time, &state.v, &state.a);
    readCurves(elem, VN_QS_ANGULAR_VELOCITY, time, &state.w, &state.dw);
    vn_StretchMotion motion = {{state.v, state.a, state.w, state.dw}, {}, {}};
    if (settings->parentOver)
        readControls(node, &motion);

    VN_modelCheckCreateDefinition(model);
    // Only the value 1 stops at the father. Other values go to the top of the chain, though all
    // but 0 read the controls.
    const bool isCarried = settings->parentOver == 1;
    __VN_Model *reference = referenceOf(model, isCarried);
    vn_StretchCarry carry;
    if (isCarried && reference != model)
        carry = vn_stretchCarry(model, reference, *settingsOf(reference), motion);
    // A carried model is deformed by its own settings, and the father's deformation reaches it
    // through carry. Otherwise the settings at the top of the chain deform it directly, and carry
    // stays the identity.
    __VN_Model *deformer = isCarried ? model : reference;
    vn_stretchPoints(model, deformer, *settingsOf(deformer), motion, settings->autoSwing != 0, carry);
}
