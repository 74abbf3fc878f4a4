// Deformation of models along a curve

#include <stdlib.h>

#include "core/construction/curve_users.h"
#include "core/database/sceneelem.h"
#include "core/deform/fitting.h"
#include "core/deform/fitting/fitted_box.h"
#include "core/deform/warp.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"

// The cache is passed by address so that the geometry code can create it on the first call. Only
// the NURBS call gets its size too; for a spline, dropStaleFrames looks after that. With another
// type of curve, position and frame stay unset.
void VN_curveDistanceToValueFrenet(VN_SplFitting *fitting, float distance, VN_Vector *position,
                                   VN_Coordsys *frame)
{
    void *curve = fitting->curve->definition;
    if (fitting->curve->type == VN_MODELTYPE_SPLINE)
        VN_splineDistanceToValueFrenet(static_cast<VN_Spline *>(curve), distance, position, &fitting->frames,
                                       frame);
    else if (fitting->curve->type == VN_MODELTYPE_NURBS_CURVE)
        VN_nurbsDistanceToValueFrenet(static_cast<__VN_NurbsCrv *>(curve), distance, position,
                                      &fitting->frames, &fitting->nbFrames, frame);
}

// The length 0 for other types makes the callers refuse them.
static float curveLength(const __VN_Model *curve)
{
    if (curve->type == VN_MODELTYPE_SPLINE)
        return VN_splineLength(static_cast<VN_Spline *>(curve->definition));
    if (curve->type == VN_MODELTYPE_NURBS_CURVE)
        return float(VN_nurbsCurveLength(static_cast<__VN_NurbsCrv *>(curve->definition)));
    return 0;
}

// Drops the cached frames if the spline now has another number of samples, since the cache doesn't contain its size.
static void dropStaleFrames(VN_SplFitting *fitting)
{
    if (fitting->curve->type != VN_MODELTYPE_SPLINE)
        return;

    auto *spline = static_cast<VN_Spline *>(fitting->curve->definition);
    // One sample per step and one for the end: 3 segments of 10 steps give 31.
    const int samples = spline->lengthStep * VN_splineNbSegment(spline) + 1;
    if (fitting->nbFrames != samples) {
        free(fitting->frames);
        // Null makes the next evaluation build the cache again.
        fitting->frames = nullptr;
        fitting->nbFrames = samples;
    }
}

// Computes the tables of the curve in advance, since many threads read them later. False: the curve has no length
static bool prepareCurve(VN_SplFitting *fitting)
{
    // Written as a negation so that a length that is not a number is refused as well.
    if (!(curveLength(fitting->curve) >= 0.0001f))
        return false;

    dropStaleFrames(fitting);
    VN_Vector start;
    VN_Coordsys frame;
    // The position and frame are discarded; the call is made to fill the cache before the threads
    // start. If there is still none, the curve counts as unusable.
    VN_curveDistanceToValueFrenet(fitting, /*distance=*/0, &start, &frame);
    return fitting->frames;
}

void VN_splineFit(VN_SplFitting *fitting, const __VN_Model *owner, VN_ModelType type, void *source,
                  void *target)
{
    // Refuses to deform a curve along itself, since it would change while it is read.
    const __VN_Model *curve = fitting ? fitting->curve : nullptr;
    // prepareCurve stands last because it reads the definition, which the earlier tests have found
    // to exist.
    if (!curve || !curve->definition || curve->definition == target || !prepareCurve(fitting))
        return;
    vn_curveNoteBent(curve, owner);

    const auto &matrix = fitting->fitMatrix;
    // The placed Y is the distance along the curve, and X and Z are offsets along the axes of the
    // frame there. A point placed at 2, 5, 0 lands 2 units along xAxis from the spot at distance
    // 5.
    const auto warp = [&](const VN_Vector &point, VN_Vector *derivatives) {
        VN_Vector placed, onCurve;
        VN_Coordsys frame;
        VN_vectorMultiplyMatrix(&point, matrix, &placed, 1);
        VN_curveDistanceToValueFrenet(fitting, placed.y, &onCurve, &frame);
        // Each row of the matrix shows where one axis of the model goes, here expressed in the
        // frame of the curve. The turning of the frame along the curve is left out. Without
        // derivatives the loop doesn't run.
        for (int axis = 0; derivatives && axis < 3; ++axis)
            derivatives[axis] =
                matrix[axis][0] * frame.xAxis + matrix[axis][1] * frame.yAxis + matrix[axis][2] * frame.zAxis;
        return onCurve + placed.x * frame.xAxis + placed.z * frame.zAxis;
    };
    vn_warpGeometry(type, source, target, warp, vn_WarpedWeights::OneInFaces);
    // The warped points are still in the space of the curve, so this has to follow the warp.
    vn_carryToOwner(curve, owner, type, target);
}

// ---- Putting a model on a curve

int vn_placeOnFittedCurve(VN_SplFitting *fitting, __VN_Model *model, int branch)
{
    const __VN_Model *curve = fitting->curve;
    const float length = curve && curve->definition ? curveLength(curve) : 0;
    if (!(length >= 0.0001f))
        return 0;

    vn_FittedBox box = vn_boxToFit(model, branch, VN_FITTED_TO_CURVE);
    // A flat model has no height, and the next line divides by it.
    box.widen(/*axis=*/1, 0.01f);
    // For a curve of length 50 and a box from -1 to 4 in Y, the scale is 0.2 * 50 / 5 = 2. The
    // translation is then 2 as well, so the model covers the distances 0 to 10. X and Z keep their
    // size and are centred on the curve.
    const float height = 0.2f * length / (box.upper.y - box.lower.y);
    fitting->scaling = {1, height, 1};
    fitting->rotation = 0;
    fitting->translation = {-0.5f * (box.lower.x + box.upper.x), -box.lower.y * height,
                            -0.5f * (box.lower.z + box.upper.z)};
    VN_fittingUpdateMatrix(fitting);
    return 1;
}

int vn_modelFitToCurve(__VN_Model *model, __VN_Model *curve, int branch)
{
    VN_SplFitting *&slot = branch ? model->branchSplFit : model->nodeSplFit;
    // Refuses a slot that is in use, and a curve that would follow itself.
    VN_SplFitting *fitting = slot || curve == model ? nullptr : VN_fittingAllocate();
    if (!fitting)
        return 0;
    fitting->curve = curve;
    if (!vn_placeOnFittedCurve(fitting, model, branch)) {
        // A plain free is enough: the record isn't in the model yet, has no f-curves, and placing
        // it creates no frames.
        free(fitting);
        return 0;
    }

    // The slot is filled before the touch, which deforms the model by the fitting it has.
    slot = fitting;
    VN_edModelSetFitting(model, curve, VN_FITTED_TO_CURVE, branch);
    VN_modelUpdateDependency(VN_modelRoot(model), nullptr);
    VN_splineFitTouch(model, branch);
    return 1;
}
