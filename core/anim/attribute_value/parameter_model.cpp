// The parameters of models and waves. Many are in records that only some models have.

#include <algorithm>
#include <cmath>

#include "core/anim/attribute_value/curve_target.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/attdict.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/deform/wave.h"
#include "core/geometry/patch.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/qstretch/quick_stretch.h"

// --- placement: three types each for scaling, rotation and translation

static constexpr vn_Param<__VN_Model> placeParams[] = {
    {VN_FCV_MODEL_SCALING_X, VN_FIELD(__VN_Model, scal), VN_CURVE_SCALING},
    {VN_FCV_MODEL_ROTATION_X, VN_FIELD(__VN_Model, vrot), VN_FORM_DEGREES},
    {VN_FCV_MODEL_TRANSLATION_X, VN_FIELD(__VN_Model, trans)},
};
// These rows have no function: a number is stored in the member and nothing more. What the user
// sets goes through the setters in placements instead.
static const vn_CurveRows drivenPosition(placeParams);

namespace
{
// Joins a row with the two functions that set its whole vector, in local or in global coordinates.
// The row is a reference into placeParams, so type and member are written down in one place.
struct Placement {
    using Setter = void (*)(__VN_Model *, const VN_Vector *, VN_SelectMode, int);

    const vn_Param<__VN_Model> &row;
    Setter setLocal, setGlobal;
};
} // namespace

// For values that the user sets: they may be global, and all that hangs on the model moves at once.
static constexpr Placement placements[] = {
    {placeParams[0], VN_modelSetScaling, VN_modelSetGlobalScaling},
    {placeParams[1], VN_modelSetRotation, VN_modelSetGlobalRotation},
    {placeParams[2], VN_modelSetTranslation, VN_modelSetGlobalTranslation},
};

// Each row stands for three consecutive types, so x, y and z of the rotation all lead to the
// second entry. Null means that the type is no placement.
static const Placement *placementOf(int type)
{
    for (const Placement &placement : placements)
        if (type >= placement.row.type && type < placement.row.type + 3)
            return &placement;
    return nullptr;
}

// Reads by the description of the member, so scal, vrot and trans need no code of their own.
// Angles stay in radians.
static VN_Vector localValues(const __VN_Model *model, vn_Field field)
{
    auto component = [=](int i) { return float(vn_fieldNumber(model, field, i)); };
    return {component(0), component(1), component(2)};
}

// Gives all three components even if one is wanted, because the setters take whole vectors. Every
// coordSys other than QLN_COORDSYS_GLOBAL counts as local.
static VN_Vector valueOf(const Placement &placement, const __VN_Model *model, int coordSys)
{
    if (coordSys != QLN_COORDSYS_GLOBAL)
        return localValues(model, placement.row.field);
    // Global scaling and translation are at hand as vectors. The global rotation is taken from the
    // matrix grot, from which the angles have to be extracted.
    if (placement.row.type != VN_FCV_MODEL_ROTATION_X)
        return placement.row.type == VN_FCV_MODEL_SCALING_X ? model->gscl : model->gtrs;

    VN_Vector angles = model->vrot; // the one of several equal solutions that is nearest to the local angles
    VN_matrixExtractXyzRotation(model->grot, &angles);
    return angles;
}

// Writes to value only if the type is a placement, so VN_modelGetParam can pass its result
// directly and still has 0 there for the later steps.
bool vn_modelPlacement(const __VN_Model *model, int type, int coordSys, float *value)
{
    const Placement *placement = placementOf(type);
    if (!placement)
        return false;

    VN_Vector values = valueOf(*placement, model, coordSys);
    *value = vn_axis(values, type - placement->row.type);
    // valueOf gives radians, while the outside works in degrees; setPlacement converts the other
    // way.
    if (placement->row.type == VN_FCV_MODEL_ROTATION_X)
        *value = float(*value * 57.29577951308232);
    return true;
}

// Reads three components, replaces one and sets all three. With a local translation of (1, 2, 3),
// the value 5 for y hands (1, 5, 3) to the setter.
static bool setPlacement(const Placement &placement, int type, __VN_Model *model, float value, int coordSys)
{
    const int index = type - placement.row.type;
    VN_Vector values = valueOf(placement, model, coordSys);
    vn_axis(values, index) = placement.row.type == VN_FCV_MODEL_ROTATION_X ? vn_radians(value) : value;

    // It needs a name: a temporary object would be gone before the setters run.
    const vn_OwnSubtreeOnly ownSubtree; // the model's brothers aren't updated
    if (coordSys == QLN_COORDSYS_GLOBAL) {
        if (placement.row.type == VN_FCV_MODEL_ROTATION_X)
            model->vrot = values; // the solution nearest to these angles becomes the local one
        placement.setGlobal(model, &values, VN_WHOLE_BRANCH, /*compensate=*/0);
    } else {
        placement.setLocal(model, &values, VN_WHOLE_BRANCH, /*compensate=*/0);
    }

    // Comes after the setter, because a rotation given in global coordinates is only then known as
    // local angles in vrot. VN_ONLY_X and the constants for y and z have to be consecutive for
    // this sum.
    if (placement.row.type == VN_FCV_MODEL_ROTATION_X && vn_isChainJoint(model))
        VN_invKinResetPrefAngle(model, VN_ONLY_X + index, model->vrot);
    return true;
}

// An effector can only go where its chain reaches, so setting its position sets its goal. Both are relative to the
// root.

static bool isEffector(const __VN_Model *model)
{
    return model->role == VN_ALGO_EFFECTOR;
}

// The distance between global positions and those relative to the root. It is 0 for the root
// itself and for a model without one, which are then taken as global.
static float rootTranslation(__VN_Model *model, int index)
{
    __VN_Model *root = VN_modelRoot(model);
    return root && root != model ? vn_axis(root->trans, index) : 0;
}

// False means that this isn't a goal, and VN_modelSetParam goes on with the usual placement. That
// is also the way of an effector without a chain.
static bool setGoal(int type, __VN_Model *model, const VN_AttributeValue *value)
{
    VN_InvKin *chain = model->invKin;
    if (!isEffector(model) || !chain)
        return false;

    // Only one coordinate is given, so the other two have to come from somewhere: from the present
    // global position, or from a goal that is already set. Setting x and then y thus adds up to
    // one goal.
    if (chain->goalState == VN_IKGOAL_NONE)
        chain->goal = model->gtrs;
    if (type < VN_FCV_MODEL_TRANSLATION_X || type > VN_FCV_MODEL_TRANSLATION_Z)
        return false;

    const int index = type - VN_FCV_MODEL_TRANSLATION_X;
    // The goal is global and the value relative to the root: with the root at 10, the value 3
    // gives a goal of 13. VN_modelGetParam subtracts the same distance from gtrs.
    vn_axis(chain->goal, index) = VN_getAttrValInFloat(value) + rootTranslation(model, index);
    chain->goalState = VN_IKGOAL_SET;
    return true;
}

// --- fittings: the types of a fitting follow each other. So the rows have the distance from its first type

static constexpr vn_Param<VN_SplFitting> curveFitting[] = {
    {0, VN_FIELD(VN_SplFitting, scaling), VN_FORM_FLOAT, VN_fittingUpdateMatrix, VN_CURVE_SCALING},
    {3, VN_FIELD(VN_SplFitting, rotation), VN_FORM_DEGREES, VN_fittingUpdateMatrix}, // a single angle
    {4, VN_FIELD(VN_SplFitting, translation), VN_FORM_FLOAT, VN_fittingUpdateMatrix},
};
// A surface has three angles where a curve has one, so the translation starts at 6 and not at 4.
static constexpr vn_Param<VN_PtchFitting> surfaceFitting[] = {
    {0, VN_FIELD(VN_PtchFitting, scaling), VN_FORM_FLOAT, VN_pfittingUpdateMatrix, VN_CURVE_SCALING},
    {3, VN_FIELD(VN_PtchFitting, rotation), VN_FORM_DEGREES, VN_pfittingUpdateMatrix},
    {6, VN_FIELD(VN_PtchFitting, translation), VN_FORM_FLOAT, VN_pfittingUpdateMatrix},
};

// Makes a plain function of a member pointer, which leads from the model to one of its records.
// The result is null if the model's pointer is.
template <auto member>
static auto partOf(__VN_Model *model)
{
    return model->*member;
}

// The last argument is the first type of this fitting, to which the distances in the rows refer:
// the translation row with 4 stands for VN_FCV_NODE_CURVE_FITTING_SCALING_X + 4. In this way one
// table serves both node and branch.
static const vn_CurveRows drivenNodeCurve(curveFitting, partOf<&__VN_Model::nodeSplFit>,
                                          VN_FCV_NODE_CURVE_FITTING_SCALING_X);
static const vn_CurveRows drivenBranchCurve(curveFitting, partOf<&__VN_Model::branchSplFit>,
                                            VN_FCV_BRANCH_CURVE_FITTING_SCALING_X);
static const vn_CurveRows drivenNodeSurface(surfaceFitting, partOf<&__VN_Model::nodePtchFit>,
                                            VN_FCV_NODE_SURFACE_FITTING_SCALING_X);
static const vn_CurveRows drivenBranchSurface(surfaceFitting, partOf<&__VN_Model::branchPtchFit>,
                                              VN_FCV_BRANCH_SURFACE_FITTING_SCALING_X);

// Needs the types of all four fittings in one unbroken range, in the order that withFitting tests:
// node curve, branch curve, node surface, branch surface.
static bool isOfFitting(int type)
{
    return type >= VN_FCV_NODE_CURVE_FITTING_SCALING_X && type <= VN_FCV_BRANCH_SURFACE_FITTING_TRANSLATION_Z;
}

// Finds table, distance and record for a type and hands them to access. This is a template because
// curves and surfaces have different records, so access has to be a generic lambda. Call it only
// if isOfFitting is true: just the upper ends are tested, and the last line takes all that is
// left.
template <class Access>
static int withFitting(int type, __VN_Model *model, Access access)
{
    if (type <= VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Z)
        return access(curveFitting, type - VN_FCV_NODE_CURVE_FITTING_SCALING_X, model->nodeSplFit);
    if (type <= VN_FCV_BRANCH_CURVE_FITTING_TRANSLATION_Z)
        return access(curveFitting, type - VN_FCV_BRANCH_CURVE_FITTING_SCALING_X, model->branchSplFit);
    if (type <= VN_FCV_NODE_SURFACE_FITTING_TRANSLATION_Z)
        return access(surfaceFitting, type - VN_FCV_NODE_SURFACE_FITTING_SCALING_X, model->nodePtchFit);
    return access(surfaceFitting, type - VN_FCV_BRANCH_SURFACE_FITTING_SCALING_X, model->branchPtchFit);
}

static int getFitting(int type, __VN_Model *model, fcurve *fcv, VN_AttributeValue *value)
{
    // A number set at this frame goes before the one in the record. VN_modelGetParam has already
    // dropped one from another frame. Held angles are in degrees, as vn_paramGet gives them too.
    if (fcv && fcv->held)
        return vn_curveParamGet(fcv, value);

    return withFitting(type, model, [=](const auto &params, int index, auto *fitting) {
        return vn_paramGet(params, index, fitting, value);
    });
}

static int setFitting(int type, __VN_Model *model, fcurve *fcv, const VN_AttributeValue *value)
{
    // The number goes to the curve and to the record. The result is ignored on purpose: without a
    // curve there is nothing to hold it, but the fitting itself can still be set.
    vn_curveParamSet(fcv, value);
    return withFitting(type, model, [=](const auto &params, int index, auto *fitting) {
        return vn_paramSet(params, index, fitting, value);
    });
}

// --- records of the model

static void spreadMatte(__VN_Model *model)
{
    // vn_paramSet has stored the number by now, so model->matte is the new one.
    VN_modelPropagateMatteParam(model, model->matte);
}

// Both matte types read the same member. They differ when set: the one for the branch also calls
// spreadMatte.
static constexpr vn_Param<__VN_Model> ownParams[] = {
    {VN_FCV_NODE_MATTE, VN_FIELD(__VN_Model, matte)},
    {VN_FCV_BRANCH_MATTE, VN_FIELD(__VN_Model, matte), VN_FORM_FLOAT, spreadMatte},
    {VN_FCV_RENDER_EXCLUDED, VN_FIELD(__VN_Model, matteMode), VN_FORM_SWITCH},
};

// The mass of a chain or a dynamic model is stored apart from that of its body.
static constexpr vn_Param<__VN_DynaChnVars> chainParams[] = {
    {VN_FCV_ROOT_ATTACHED, VN_FIELD(__VN_DynaChnVars, posLock), VN_FORM_SWITCH},
    {VN_FCV_MODEL_MASS, VN_FIELD(__VN_DynaChnVars, mass), VN_FORM_FLOAT, vn_Fixed()},
    {VN_FCV_MASS_CENTRE_X, VN_FIELD(__VN_DynaChnVars, cdm), VN_FORM_FLOAT, vn_Fixed()},
};
// Mass and centre of mass have rows here and in chainParams. VN_modelGetParam asks chainParams
// first, so a model with chnVars gives the mass of its chain, and others that of their body.
static constexpr vn_Param<__VN_DynaMatterInfo> bodyParams[] = {
    {VN_FCV_MODEL_ELASTICITY, VN_FIELD(__VN_DynaMatterInfo, elast)},
    {VN_FCV_STATIC_FRICTION, VN_FIELD(__VN_DynaMatterInfo, mu_s)},
    {VN_FCV_KINETIC_FRICTION, VN_FIELD(__VN_DynaMatterInfo, mu_k)},
    {VN_FCV_MODEL_MASS, VN_FIELD(__VN_DynaMatterInfo, mass), VN_FORM_FLOAT, vn_Fixed()},
    {VN_FCV_MODEL_DENSITY, VN_FIELD(__VN_DynaMatterInfo, density)},
    {VN_FCV_MODEL_VOLUME, VN_FIELD(__VN_DynaMatterInfo, volume), VN_FORM_FLOAT, vn_Fixed()},
    {VN_FCV_MASS_CENTRE_X, VN_FIELD(__VN_DynaMatterInfo, cdm), VN_FORM_FLOAT, vn_Fixed()},
};

// Results of the motion, which can only be read: each row is vn_Fixed, no vn_CurveRows is made
// from the table, and VN_modelSetParam doesn't ask it.
static constexpr vn_Param<__VN_KineInfo> motionParams[] = {
    {VN_FCV_LINEAR_VELOCITY_X, VN_FIELD(__VN_KineInfo, v), VN_FORM_FLOAT, vn_Fixed()},
    {VN_FCV_LINEAR_ACCEL_X, VN_FIELD(__VN_KineInfo, a), VN_FORM_FLOAT, vn_Fixed()},
    {VN_FCV_ANGULAR_VELOCITY_X, VN_FIELD(__VN_KineInfo, w), VN_FORM_FLOAT, vn_Fixed()},
    {VN_FCV_ANGULAR_ACCEL_X, VN_FIELD(__VN_KineInfo, dw), VN_FORM_FLOAT, vn_Fixed()},
};

static void touchBall(VN_Metaball *ball)
{
    VN_metaballTouch(ball, /*system=*/nullptr);
}

// The ratio is derived from the weight, so it has to follow each new weight before the ball is
// touched.
static void fitRatio(VN_Metaball *ball)
{
    ball->ratio = VC_ratioFromWeight(ball->weight);
    touchBall(ball);
}

static constexpr vn_Param<VN_Metaball> ballParams[] = {
    {VN_FCV_METABALL_WEIGHT, VN_FIELD(VN_Metaball, weight), VN_FORM_FLOAT, fitRatio},
    {VN_FCV_METABALL_FIELD1, VN_FIELD(VN_Metaball, exponents), VN_FORM_FLOAT, touchBall},
};

// What definition points to depends on the type of the model, so the cast is made only if the type
// fits. Null otherwise, which the tables take as "no such parameter".
template <class Geometry>
static Geometry *geometryOf(const __VN_Model *model, VN_ModelType type)
{
    return model->type == type ? static_cast<Geometry *>(model->definition) : nullptr;
}

static VN_Metaball *ballOf(__VN_Model *model)
{
    return geometryOf<VN_Metaball>(model, VN_MODELTYPE_METABALL);
}

static const vn_CurveRows driven(ownParams);
static const vn_CurveRows drivenChain(chainParams, partOf<&__VN_Model::chnVars>);
static const vn_CurveRows drivenBody(bodyParams, partOf<&__VN_Model::phyProps>);
// ballOf and not partOf, since a metaball hangs on the general definition pointer and the type of
// the model has to be tested.
static const vn_CurveRows drivenBall(ballParams, ballOf);

// Whether rsrc/Relations.rsrc allows it
static bool mayChangeBalls()
{
    VN_AttGrpIndex index;
    int mode = 0;
    // Write access is refused only if both lookups succeed and the mode lacks VN_ACCESS_WRITE. If
    // either returns 0, the answer is yes. The entry of the weight also decides for the exponents.
    return !VN_attdictGetGrpIndexFromFcurve(&VN_ATD, VN_FCV_METABALL_WEIGHT, &index) ||
           !VN_attdictAttributeGetAccessMode(&VN_ATD, &index, &mode) || mode & VN_ACCESS_WRITE;
}

static bool setBall(int type, __VN_Model *model, const VN_AttributeValue *value)
{
    VN_Metaball *ball = ballOf(model);
    // The type is looked up first, so the dictionary is asked only for parameters of metaballs.
    // For other models the ball is null and vn_paramSet returns 0.
    return vn_findParam(ballParams, type) && mayChangeBalls() && vn_paramSet(ballParams, type, ball, value);
}

// A quick stretch has twelve effects. The first twelve types give their limits, the others their sensitivity. A
// sensitivity of 1 is stored as 0.005.
static bool getQuickStretch(int type, __VN_Model *model, VN_AttributeValue *value)
{
    VN_RelQSData *data = nullptr;
    if (!VN_QuickStretchGetElem(model, /*index=*/nullptr, &data) || !data)
        return false;

    // The remainder leads both groups of types to the same effects: a distance of 2 gives the
    // limit of effect[2], and 14 its sensitivity.
    const VN_QSEffect &effect = data->effect[(type - VN_FCV_QUICK_STRETCH_DEFORM1) % 12];
    // The limit is a product: a sensitivity of 0.005 and a maxDeform of 200 give 1. The sign
    // counts only for the sensitivity, where a stored -0.01 is read as -2.
    value->value.f = type <= VN_FCV_QUICK_STRETCH_DEFORM12 ? std::fabs(effect.sensitivity) * effect.maxDeform
                                                           : effect.sensitivity / 0.005f;
    return true;
}

static bool setPatchSteps(int type, __VN_Model *model, const VN_AttributeValue *value)
{
    if (model->type != VN_MODELTYPE_PATCH)
        return false;

    if (auto *patch = static_cast<VN_Patch *>(model->definition)) {
        // Fractions are cut off and the number of steps stays from 1 to 32767: 4.7 gives 4, and 0
        // or less gives 1.
        const int steps = std::clamp(vn_valueWhole(value, VN_FORM_FLOAT), 1, 32767);
        (type == VN_FCV_PATCH_STEPS_U ? patch->uStep : patch->vStep) = steps;
    }
    VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
    return true;
}

// --- parameters that only a curve holds

static bool isHeldByCurve(int type)
{
    return type == VN_FCV_MODEL_PATH || type == VN_FCV_SHAPE_INTERPOLATION ||
           type == VN_FCV_NODE_LATTICE_KEYS || type == VN_FCV_BRANCH_LATTICE_KEYS ||
           type == VN_FCV_SHAPE_WEIGHTS || type == VN_FCV_CLUSTER_INTERPOLATION ||
           type == VN_FCV_CLUSTER_WEIGHTS;
}

// A lattice is an element of its own, and has the curve.
static constexpr vn_Param<VN_Lattice> latticeParams[] = {
    {VN_FCV_NODE_LATTICE_KEYS, VN_FIELD(VN_Lattice, keyValue)},
    {VN_FCV_BRANCH_LATTICE_KEYS, VN_FIELD(VN_Lattice, keyValue)},
};
// Both rows name the same member. Whether a lattice belongs to the node or to the branch is told
// by the list of the model that contains it.
static const vn_CurveRows drivenLattice(latticeParams);

// Keeps the number twice: in the curve, from which VN_modelGetParam reads it, and in the first
// lattice of the list. Without a curve or a lattice nothing changes, but the parameter still
// counts as set.
static bool setLattice(int type, __VN_Model *model, fcurve *fcv, const VN_AttributeValue *value)
{
    const bool isBranch = type == VN_FCV_BRANCH_LATTICE_KEYS;
    VN_Lattice *const *lattices = isBranch ? model->branchLat : model->nodeLat;
    if (fcv && lattices && (isBranch ? model->nbBranchLat : model->nbNodeLat) > 0) {
        vn_curveParamSet(fcv, value);
        vn_paramSet(latticeParams, type, lattices[0], value);
    }
    return true;
}

// Only the path reports a missing curve with false. The others return true even if there was no
// curve to hold the number.
static bool setHeldByCurve(int type, __VN_Model *model, fcurve *fcv, const VN_AttributeValue *value)
{
    switch (type) {
    case VN_FCV_MODEL_PATH:
        return vn_pathParamSet(type, VN_CHAP_MODELS, model, fcv, value);
    case VN_FCV_NODE_LATTICE_KEYS:
    case VN_FCV_BRANCH_LATTICE_KEYS:
        return setLattice(type, model, fcv, value);
    default:
        vn_curveParamSet(fcv, value);
        return true;
    }
}

// --- all of them

int VN_modelGetParam(int fcvType, __VN_Model *model, fcurve *fcv, VN_AttributeValue *value, int coordSys)
{
    // Many branches below write just value.f and rely on the FLOAT set here. The held value is
    // dropped next, before the curve or a fitting is asked for it.
    vn_valueReset(value);
    vn_curveDropSetValue(fcv);
    if (!model)
        return 0;

    // Has to come before vn_modelPlacement, which knows the same types and would give the
    // translation in the coordinates asked for. An effector at 13 with its root at 10 gives 3,
    // whatever coordSys is.
    if (fcvType >= VN_FCV_MODEL_TRANSLATION_X && fcvType <= VN_FCV_MODEL_TRANSLATION_Z && isEffector(model)) {
        const int index = fcvType - VN_FCV_MODEL_TRANSLATION_X;
        value->value.f = vn_axis(model->gtrs, index) - rootTranslation(model, index);
        return 1;
    }
    if (vn_modelPlacement(model, fcvType, coordSys, &value->value.f))
        return 1;
    if (isHeldByCurve(fcvType))
        return vn_curveParamGet(fcv, value);
    if (isOfFitting(fcvType))
        return getFitting(fcvType, model, fcv, value);
    if (fcvType == VN_FCV_NODE_VISIBLE || fcvType == VN_FCV_BRANCH_VISIBLE)
        return vn_modelGetVisible(model, value);
    if (fcvType >= VN_FCV_QUICK_STRETCH_DEFORM1 && fcvType <= VN_FCV_QUICK_STRETCH_SENSITIVITY12)
        return getQuickStretch(fcvType, model, value);

    // A model without one of these records has a null pointer there, and its table is passed over.
    // The order matters for mass and centre of mass, which two tables have.
    return vn_paramGet(ownParams, fcvType, model, value) ||
           vn_paramGet(chainParams, fcvType, model->chnVars, value) ||
           vn_paramGet(bodyParams, fcvType, model->phyProps, value) ||
           vn_paramGet(motionParams, fcvType, model->kineInfo, value) ||
           vn_paramGet(ballParams, fcvType, ballOf(model), value);
}

// The goal of an effector is tried before the placement, since both take the translation types;
// the other way round, the effector itself would be moved. The value isn't reset here, because it
// is the input.
int VN_modelSetParam(int fcvType, __VN_Model *model, fcurve *fcv, VN_AttributeValue *value, int coordSys)
{
    if (!model)
        return 0;
    if (setGoal(fcvType, model, value))
        return 1;

    if (const Placement *placement = placementOf(fcvType))
        return setPlacement(*placement, fcvType, model, VN_getAttrValInFloat(value), coordSys);
    if (isHeldByCurve(fcvType))
        return setHeldByCurve(fcvType, model, fcv, value);
    if (isOfFitting(fcvType))
        return setFitting(fcvType, model, fcv, value);
    if (fcvType == VN_FCV_NODE_VISIBLE || fcvType == VN_FCV_BRANCH_VISIBLE)
        return vn_modelSetVisible(model, VN_getAttrValInFloat(value), fcvType == VN_FCV_BRANCH_VISIBLE);
    if (fcvType == VN_FCV_PATCH_STEPS_U || fcvType == VN_FCV_PATCH_STEPS_V)
        return setPatchSteps(fcvType, model, value);
    // Mass, volume and centre of mass give 0 here because they are vn_Fixed. Mass and centre are
    // so in chainParams too, so setting them fails for every model.
    if (vn_paramSet(bodyParams, fcvType, model->phyProps, value)) {
        // Of the numbers that can be set in this record, only the density needs this update;
        // elasticity and friction are just stored.
        if (fcvType == VN_FCV_MODEL_DENSITY)
            VN_dynaGeometryUpdate(model);
        return 1;
    }

    return vn_paramSet(ownParams, fcvType, model, value) ||
           vn_paramSet(chainParams, fcvType, model->chnVars, value) || setBall(fcvType, model, value);
}

// --- waves: they lie where their icon does

static constexpr vn_Param<__VN_Model> iconParams[] = {
    {VN_FCV_WAVE_SCALING_X, VN_FIELD(__VN_Model, scal), VN_CURVE_SCALING},
    {VN_FCV_WAVE_ROTATION_X, VN_FIELD(__VN_Model, vrot), VN_FORM_DEGREES},
    {VN_FCV_WAVE_TRANSLATION_X, VN_FIELD(__VN_Model, trans)},
};

// A null wave and a wave without an icon both end as a null record, for which vn_paramGet and
// vn_paramSet return 0.
static __VN_Model *iconOf(wave_list_struct *wave)
{
    return wave ? VN_waveGetIconModel(wave) : nullptr;
}

static const vn_CurveRows drivenIcon(iconParams, iconOf);

// How the ripple decays and spreads is stored only in the curves.
static bool isRipple(int type)
{
    return type == VN_FCV_WAVE_DECAY || type == VN_FCV_WAVE_SPREAD;
}

// Path, decay and spread come from the curve, and without one the result is 0. All the rest is
// read from the icon's model, in its local coordinates.
int VN_waveGetParam(int fcvType, wave_list_struct *wave, fcurve *fcv, VN_AttributeValue *value)
{
    vn_valueReset(value);
    vn_curveDropSetValue(fcv);
    return fcvType == VN_FCV_WAVE_PATH || isRipple(fcvType)
               ? vn_curveParamGet(fcv, value)
               : vn_paramGet(iconParams, fcvType, iconOf(wave), value);
}

int VN_waveSetParam(int fcvType, wave_list_struct *wave, fcurve *fcv, VN_AttributeValue *value)
{
    // Needs a curve, as the number has no other place: without one the result is false. The path
    // needs a curve too, but also moves the wave.
    if (isRipple(fcvType))
        return vn_curveParamSet(fcv, value);
    // The rows of the icon have no function, so these numbers are stored in its model directly,
    // without the setters that VN_modelSetParam uses.
    return fcvType == VN_FCV_WAVE_PATH ? vn_pathParamSet(fcvType, VN_CHAP_WAVES, wave, fcv, value)
                                       : vn_paramSet(iconParams, fcvType, iconOf(wave), value);
}
