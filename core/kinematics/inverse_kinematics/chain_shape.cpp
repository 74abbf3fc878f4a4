// Straightens chains, makes them from curves, and builds tubes around them as envelopes.

#include <cmath>
#include <numbers>

#include "core/construction/extrusion.h"
#include "core/deform/envelope.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/kinematics/inverse_kinematics/chain_edit.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "core/system/vector_operators.h"

// Straightens and measures chains, and builds geometry around them in two ways. vn_skeAutoEnvelope
// extrudes a circle or a picked curve into a straight tube along X, as long as all bones together,
// which fits a straightened chain. skeTubingUpdate instead sweeps a circle along the present world
// positions of the joints, so it has to run again after the chain has moved. Both dispose of their
// temporary curves, whether or not the extrusion worked.
void vn_skeChainReset(__VN_Model *root)
{
    if (!root || !root->son)
        return;

    if (vn_modelIsChainRoot(root))
        for (__VN_Model *part = root->son; part && !vn_modelIsEffector(part); part = part->son)
            part->vrot = {};
    VN_modelUpdateSonState(root, root->son, VN_WITH_SUBTREE);
}

// Adds up world distances from the first joint to the effector, so scaling is included and the gap
// between root and first joint isn't. Joints at x = 0 and 3 with the effector at 5 give 3 + 2 = 5.
float vn_skeChainLength(const __VN_Model *root)
{
    float sum = 0;
    if (vn_modelIsChainRoot(root))
        for (const __VN_Model *part = root->son; part && part->son && !vn_modelIsEffector(part);
             part = part->son)
            sum += length(part->son->gtrs - part->gtrs);
    return sum;
}

// Only whole chains can be copied or deleted: the root with its branch.
int VN_skeValidateCopyDelete(__VN_Model *model, VN_SelectState state)
{
    if (!vn_modelIsSkeletonPart(model))
        return 1;

    // A joint or effector is refused as a head, and no skeleton part passes as a single node, not
    // even the root.
    return state != VN_SELECTED_NODE && (state != VN_SELECTED_HEAD || vn_modelIsChainRoot(model));
}

// ---- An envelope around a chain

static constexpr float TUBE_RADIUS = 0.67f;
static constexpr int TUBE_POINTS = 10, TUBE_STEPS = 3;

// Extrudes along X, from the origin to the length of the chain. False: failed
static bool extrudeNurbs(__VN_Model *envelope, __VN_NurbsCrv *profile, float length, int spans, int cap1,
                         int cap2)
{
    // Extrudes towards negative Z, and the turn by -90 degrees around Y below brings that onto
    // positive X. extrudeSpline gets the same result with both signs reversed.
    VN_NurbsSrf *surface =
        VN_nurbsExtrudeToNurbs(profile, /*degree=*/3, -length, spans, VN_EXTRUDE_Z, /*vSteps=*/3);
    if (!surface)
        return false;
    // In both extrude functions, cap1 closes the end of the extrusion and cap2 its start.
    surface->vEndCap = cap1 != 0;
    surface->vStartCap = cap2 != 0;
    if (cap1)
        VN_nurbsSrfForceCapping(surface, VN_CAP_V_END, VN_CAP_AT_MEAN);
    if (cap2)
        VN_nurbsSrfForceCapping(surface, VN_CAP_V_START, VN_CAP_AT_MEAN);
    VN_modelAddDefinition(envelope, VN_MODELTYPE_NURBS_SURFACE, surface);
    envelope->vrot.y = -std::numbers::pi_v<float> / 2;
    return true;
}

static bool extrudeSpline(__VN_Model *envelope, VN_Spline *profile, float length, int spans, int cap1,
                          int cap2)
{
    VN_Patch *patch =
        VN_splineExtrudeToPatch(profile, VN_SPLINETYPE_BSPLINE, length, spans, VN_EXTRUDE_Z, /*uSteps=*/3);
    if (!patch)
        return false;
    patch->capUEnd = cap1 != 0;
    patch->capUStart = cap2 != 0;
    if (cap1)
        VN_patchForceCapping(patch, VN_CAP_U_END, VN_CAP_AT_MEAN);
    if (cap2)
        VN_patchForceCapping(patch, VN_CAP_U_START, VN_CAP_AT_MEAN);
    VN_patchComputeSurface(patch);
    VN_modelAddDefinition(envelope, VN_MODELTYPE_PATCH, patch);
    envelope->vrot.y = std::numbers::pi_v<float> / 2;
    return true;
}

// The scaling of the first joint, since the envelope will be its child and inherit it.
static VN_Vector sizeOfChain(const __VN_Model *root)
{
    const __VN_Model *joint = root->son ? root->son : root;
    const VN_Vector &scaling = VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL ? joint->cScl : joint->gscl;
    // The results are used as divisors, so the sign is dropped and an axis near 0 counts as 1: -2
    // gives 2, and 0.00005 gives 1.
    const auto size = [](float axis) { return std::fabs(axis) > 0.0001f ? std::fabs(axis) : 1; };
    return {size(scaling.x), size(scaling.y), size(scaling.z)};
}

// A copy of the curve that the user picked, which keeps its visible size around the chain. The curve's X axis becomes
// the chain's Z
static void *profileFrom(const __VN_Model *curve, const VN_Vector &chain)
{
    void *given = curve->data[curve->curdef];
    void *copy = curve->type == VN_MODELTYPE_NURBS_CURVE
                     ? static_cast<void *>(VN_nurbsCrvCopy(static_cast<__VN_NurbsCrv *>(given)))
                     : VN_splineCopy(static_cast<VN_Spline *>(given));
    // Divides by the scaling that the envelope will inherit. A curve scaled by 3 in X, on a chain
    // scaled by 1.5 in Z, is scaled by 2 here and appears at 2 * 1.5 = 3 again.
    const VN_Vector size = {std::fabs(curve->gscl.x) / chain.z, std::fabs(curve->gscl.y) / chain.y, 1};
    float scaling[4][4];
    VN_matrixScaling(&size, scaling);
    if (copy)
        VN_modelMultiplyDef(scaling, curve->type, copy);
    return copy;
}

// The returned model has no father yet; linking it is left to the caller. A given profile must
// hold a NURBS curve or a spline, since anything that isn't a NURBS curve is treated as a spline.
__VN_Model *vn_skeAutoEnvelope(__VN_Model *root, __VN_Model *profile, int spansPerJoint, int cap1, int cap2,
                               int nurbs)
{
    if (!root || !vn_modelIsChainRoot(root))
        return nullptr;
    __VN_Model *envelope = VN_modelAllocate("autoenv");
    if (!envelope)
        return nullptr;

    const VN_Vector size = sizeOfChain(root);
    // The length is measured in the world, but the envelope inherits the joint's scaling. A chain
    // 10 long with scaling 2 needs a tube of 5.
    const float length = vn_skeChainLength(root) / size.x;
    const int spans = vn_skeJointNumber(root) * spansPerJoint;
    const bool isGiven = profile && profile->data;
    bool isExtruded;
    // The type of a given profile decides which surface is made; `nurbs` only counts for the
    // built-in circle.
    if (isGiven ? profile->type == VN_MODELTYPE_NURBS_CURVE : nurbs != 0) {
        auto *curve = isGiven ? static_cast<__VN_NurbsCrv *>(profileFrom(profile, size))
                              : VN_nurbsCircle(TUBE_RADIUS, /*order=*/4, TUBE_POINTS);
        if (curve && !isGiven)
            curve->noStep = TUBE_STEPS;
        isExtruded = curve && extrudeNurbs(envelope, curve, length, spans, cap1, cap2);
        // The curve is a copy or a circle made here, so the user's own curve isn't touched.
        VN_nurbsCrvDispose(&curve);
    } else {
        auto *curve = isGiven ? static_cast<VN_Spline *>(profileFrom(profile, size))
                              : VN_splineCircle(VN_SPLINETYPE_BSPLINE, TUBE_RADIUS, TUBE_POINTS);
        if (curve && !isGiven)
            curve->step = TUBE_STEPS;
        isExtruded = curve && extrudeSpline(envelope, curve, length, spans, cap1, cap2);
        VN_splineDispose(&curve);
    }
    if (!isExtruded) {
        VN_modelDispose(&envelope, VN_WITHOUT_BROTHERS);
        return nullptr;
    }

    // The extrude functions only set vrot, so the matrices have to be updated before that quarter
    // turn is frozen.
    VN_modelUpdateSonState(nullptr, envelope, VN_MODEL_ALONE);
    VN_modelFreezeRotation(envelope);
    return envelope;
}

// ---- Tube around the bones

static VN_Spline *pathAlong(__VN_Model *root)
{
    VN_Spline *path = VN_splineAllocate();
    if (!path)
        return nullptr;

    path->type = VN_SPLINETYPE_CARDINAL;
    path->tension = 0.5f;
    const auto add = [&](const __VN_Model *part) { VN_splineAddPoint(path, path->nbKey, &part->gtrs); };
    add(root->son); // the first and last point are added twice, since the curve starts at its second key
    __VN_Model *part = root->son;
    // For joints A and B with effector C, the keys are A, A, B, C, C.
    for (; part->son && !vn_modelIsEffector(part); part = part->son)
        add(part);
    add(part);
    add(part);
    VN_splineUpdateMatrix(path);
    return path;
}

void skeTubingUpdate(__VN_Model *root)
{
    if (!root || root->envRole != VN_ENV_TUBE || !vn_modelIsChainRoot(root) || !root->son)
        return;

    constexpr int POINTS = 12, STEPS = 6;
    VN_Spline *path = pathAlong(root);
    VN_Spline *profile = VN_splineCircle(VN_SPLINETYPE_BSPLINE, TUBE_RADIUS, POINTS);
    VN_Mesh *mesh = path && profile
                        ? VN_meshExtrudeSplineOnSpline(profile, /*subdivision=*/1, path, STEPS, /*caps=*/1)
                        : nullptr;
    VN_splineDispose(&path);
    VN_splineDispose(&profile);
    if (!mesh)
        return;

    // The tube's model is created once and kept. Later updates replace its definition 0, and a
    // failed extrusion above leaves the former tube in place.
    if (!root->tubing)
        root->tubing = VN_modelAllocate(nullptr);
    const bool isStored =
        root->tubing &&
        (root->tubing->nbdef > 0 ? VN_modelSubstituteIDefinition(root->tubing, /*index=*/0, mesh)
                                 : VN_modelAddDefinition(root->tubing, VN_MODELTYPE_MESH, mesh));
    // A stored mesh belongs to the model; one that couldn't be stored is still owned here and must
    // be disposed of.
    if (isStored)
        VN_modelTouchGeometry(root->tubing);
    else
        VN_meshDispose(&mesh);
}
