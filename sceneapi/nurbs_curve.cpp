/*
 * Creates NURBS curves from a caller's degree, vertices and knot type, replaces the geometry of
 * existing ones, and reads or changes their knots, start and derivatives. The public functions
 * refuse null pointers first and then work through the templates of new_geometry.h, which make the
 * scene current and, for an existing model, check its type against `kind`. Creating and editing
 * share verifyArgs and newCurve. Setting knots and shifting the start alter the stored curve in
 * place, whereas editing and making compatible substitute new ones.
 */
#include "sceneapi/nurbs_curve.h"

#include <algorithm>
#include <cmath>

#include "core/system/errors.h"
#include "sceneapi/element.h"
#include "sceneapi/new_geometry.h"
#include "sceneapi/nurbs_knots.h"
#include "sceneapi/types.h"

static constexpr qln_GeometryKind<__VN_NurbsCrv> kind = {
    VN_MODELTYPE_NURBS_CURVE, "qln_nurbsCurveVerify(): Model is not a NURBS Curve", VN_nurbsCrvDispose};

// Passes without looking at the model when the verification of models is switched off. Code that
// goes on to use the record as a curve therefore relies on qln_withModelOf, which compares the
// type in any case.
int qln_nurbsCurveVerify(const QLN_Scene *scn, const QLN_Elem *el)
{
    return qln_modelTypeVerify(scn, el, kind.type, kind.complaint);
}

int qln_nurbsCurveCtrlVertexGetIndices(const QLN_Scene *scn, const QLN_Elem *el, int nb, QLN_SubElem *sub_el,
                                       int *vtx_idx)
{
    // A handle of another kind doesn't stop the rest: its place gets -1, the others get their
    // numbers, and QLN_ERR_SUBELEMENT is returned. Other errors leave vtx_idx unfilled.
    return qln_pointIndices({"qln_nurbsCurveCtrlVertexGetIndices():", scn, el, nb, sub_el},
                            qln_nurbsCurveVerify, QLN_PART_NURBS_CURVE_POINT, vtx_idx);
}

// --- from the caller's description

namespace
{
// The caller's arguments in one bundle, for verifyArgs and then newCurve. The vertices are
// borrowed, so the caller's array has to last until the curve is built.
struct Description {
    int degree, param;
    bool closed;
    int nbVertices;
    const QLN_DVector *vertices;
};
} // namespace

// Checked whatever the verification flags say: a curve with fewer vertices can't be evaluated.
static int verifyArgs(const Description &given)
{
    // The degree stays below qln_mostPoints because a curve needs at least one vertex more than
    // its degree, and the next check caps the vertices at qln_mostPoints.
    if (given.degree < 1 || given.degree >= qln_mostPoints)
        return VN_error(VN_ERR_BAD_ARGUMENT, "nDegree:");
    // A cubic, degree 3, is refused with 3 vertices and accepted with 4.
    if (given.nbVertices <= given.degree || given.nbVertices > qln_mostPoints)
        return VN_error(VN_ERR_BAD_ARGUMENT, "nCtrlVertices:");
    if (given.param < VN_KNOTS_UNIFORM || given.param > VN_KNOTS_CENTRIPETAL)
        return VN_error(VN_ERR_BAD_ARGUMENT, "param:");
    // Comes last since it is given the array together with its length, which must be known to be
    // in range by then.
    return qln_refuseInfinite("QLN_nurbsCurveEdit():", given.nbVertices, given.vertices,
                              VN_MODELTYPE_NURBS_CURVE);
}

// Returns a curve that the caller owns, or null with *status set. The templates that call it
// dispose of the curve again if the model can't be made or refuses it.
static __VN_NurbsCrv *newCurve(const Description &given, int *status)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    if (!curve) {
        *status = VN_error(VN_ERR_MEMORY, "NURBS Curve");
        return nullptr;
    }

    qln_fillDirection(&curve->dir, given.degree, given.closed, given.nbVertices);
    curve->uniformity = given.param;
    // Degree 1 is straight between its vertices, so a single step is enough.
    if (given.degree == 1)
        curve->noStep = 1;
    if (!qln_fillPoints(&curve->points, given.nbVertices, given.vertices)) {
        VN_nurbsCrvDispose(&curve);
        *status = VN_error(VN_ERR_ERROR, "Error allocating memory");
        return nullptr;
    }
    // Has to come after the points and the uniformity, since centripetal knots, for one, are
    // spaced by the distances between the points.
    VN_knotsCrvReparametrization(curve);

    return curve;
}

int QLN_nurbsCurveCreate(const QLN_Scene *scn, int degree, int param, short closed, int nbCtrlVertices,
                         const QLN_DVector *ctrlVertices, QLN_Elem *pelmCrv)
{
    if (const int status =
            qln_refuseNull("nurbsCurveCreate(): ",
                           {{scn, "pscn:"}, {ctrlVertices, "pvecCtrlVertices:"}, {pelmCrv, "pelmCrv:"}}))
        return status;
    const Description given = {degree, param, closed != 0, nbCtrlVertices, ctrlVertices};
    if (const int status = verifyArgs(given))
        return status;

    // The arguments have been checked by now, so the scene isn't made current for a description
    // that can't give a curve.
    return qln_createModelOf(scn, kind, pelmCrv, [&](int *status) { return newCurve(given, status); });
}

int QLN_nurbsCurveEdit(const QLN_Scene *scn, const QLN_Elem *el, int degree, int param, short closed,
                       int nbCtrlVertices, const QLN_DVector *ctrlVertices)
{
    return QLN_nurbsCurveEditExtended(scn, el, QLN_GEOM_ORIGINAL, /*index=*/0, degree, param, closed,
                                      nbCtrlVertices, ctrlVertices);
}

int QLN_nurbsCurveEditExtended(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                               int degree, int param, short closed, int nbCtrlVertices,
                               const QLN_DVector *ctrlVertices)
{
    if (const int status =
            qln_refuseNull("QLN_nurbsCurveEditExtended():",
                           {{scn, "pscn:"}, {el, "pelmCrv:"}, {ctrlVertices, "pvecCtrlVertices:"}}))
        return status;
    const Description given = {degree, param, closed != 0, nbCtrlVertices, ctrlVertices};
    if (const int status = verifyArgs(given))
        return status;

    // `geom` and `index` must name geometry that exists, but the new curve goes to all shapes of
    // the model. A model with clusters, an envelope or user data of points is refused, and the new
    // curve is then disposed of.
    return qln_replaceGeometry(scn, el, kind, geom, index,
                               [&](int *status) { return newCurve(given, status); });
}

// --- knots

int QLN_nurbsCurveGetNbKnots(const QLN_Scene *scn, const QLN_Elem *el, int *nbKnots)
{
    if (const int status = qln_refuseNull("QLN_nurbsCurveGetNbKnots(): ",
                                          {{scn, "scene:"}, {el, "nurbsCurve:"}, {nbKnots, "nbKnots:"}}))
        return status;

    return qln_withGeometry(scn, el, kind, QLN_GEOM_ORIGINAL, /*index=*/0,
                            [=](__VN_Model *, const __VN_NurbsCrv *curve) {
                                *nbKnots = curve->dir.noKnots;
                                return 0;
                            });
}

int QLN_nurbsCurveGetKnots(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index, int nbKnots,
                           double *knots)
{
    if (const int status = qln_refuseNull("QLN_nurbsCurveGetKnots(): ",
                                          {{scn, "scene:"}, {el, "nurbsCurve:"}, {knots, "knots:"}}))
        return status;

    return qln_withGeometry(scn, el, kind, geom, index, [=](__VN_Model *, const __VN_NurbsCrv *curve) {
        // A wrong count still copies what fits on both sides before the error is returned. For a
        // curve of 8 knots, nbKnots 5 gives the first 5, nbKnots 10 gives 8 and leaves the last
        // two places as they were, and a negative count gives none.
        std::copy_n(curve->dir.knots, std::clamp(nbKnots, 0, curve->dir.noKnots), knots);
        return nbKnots == curve->dir.noKnots
                   ? 0
                   : VN_error(QLN_ERR_COUNT, "QLN_nurbsCurveGetKnots(): Incorrect knot count given");
    });
}

int QLN_nurbsCurveSetKnots(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index, int nbKnots,
                           const double *knots)
{
    const char *function = "QLN_nurbsCurveSetKnots():";
    if (const int status = qln_refuseNull("QLN_nurbsCurveSetKnots(): ",
                                          {{scn, "scene:"}, {el, "nurbsCurve:"}, {knots, "knots:"}}))
        return status;

    return qln_withModelOf(scn, el, kind, [=](__VN_Elem *, __VN_Model *model) {
        if (const int status = qln_prepareKnots(function, model, geom, index))
            return status;
        auto *curve = static_cast<__VN_NurbsCrv *>(QLN_modelGetData(model, geom, index));
        if (!curve)
            return VN_error(QLN_ERR_NO_GEOMETRY, "QLN_nurbsCurveSetKnots(): No valid model data.");
        if (nbKnots != curve->dir.noKnots)
            return VN_error(QLN_ERR_COUNT, "QLN_nurbsCurveSetKnots(): Incorrect knot count given");

        // The curve takes its knots from `good`, not from the caller's array, and only once
        // qln_checkKnots has accepted them.
        std::vector<double> good;
        if (const int status = qln_checkKnots(function, curve->dir, knots, &good))
            return status;
        qln_takeKnots(&curve->dir, good);
        curve->uniformity = VN_KNOTS_NON_UNIFORM; // keeps these knots
        // The curve is updated after its knots and uniformity are in place, and qln_knotsChanged
        // follows, when the curve is complete again.
        VN_nurbsCrvAnimUpdate(curve);
        qln_knotsChanged(model, geom);
        return 0;
    });
}

int QLN_nurbsCurveEvalDerivative(const QLN_Scene *scn, const QLN_Elem *el, VN_GeomType geom, int index,
                                 int order, double param, QLN_DVector *deriv)
{
    if (const int status = qln_refuseNull("QLN_nurbsCurveEvalDerivative(): ",
                                          {{scn, "pscn:"}, {el, "pelmCrv:"}, {deriv, "pvecDeriv:"}}))
        return status;
    // Order 0 is allowed, being the point itself. NaN and infinite parameters are refused, but
    // whether a finite one lies within the curve isn't checked here.
    if (order < 0 || !std::isfinite(param))
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_nurbsCurveEvalDerivative(): order:");

    return qln_withGeometry(scn, el, kind, geom, index, [=](__VN_Model *, const __VN_NurbsCrv *curve) {
        // The result has three components; the fourth is always set to 1, whatever the order.
        const VN_Dvector vector = VN_nurbsCrvValue(curve, param, order);
        *deriv = {vector.x, vector.y, vector.z, 1};
        return 0;
    });
}

int QLN_nurbsCurveShiftParameterization(const QLN_Scene *scn, const QLN_Elem *el, int shift)
{
    if (const int status =
            qln_refuseNull("QLN_nurbsCurveShiftParameterization(): ", {{scn, "scene:"}, {el, "nurbsCurve:"}}))
        return status;

    return qln_withModelOf(scn, el, kind, [=](__VN_Elem *, __VN_Model *model) {
        // Every definition that comes in is shifted by the same amount, so that a vertex number
        // keeps meaning the same vertex across the shapes. A curve is a single row of points,
        // hence step 1, count 1 and no row step. The update must follow the shift, as it works on
        // the changed curve.
        qln_reorderShapes(model, [=](void *definition, int *table) {
            auto *curve = static_cast<__VN_NurbsCrv *>(definition);
            qln_shiftStart(&curve->dir, shift, curve->points, /*step=*/1, /*count=*/1, /*rowStep=*/0, table);
            VN_nurbsCrvAnimUpdate(curve);
        });
        return 0;
    });
}

int QLN_nurbsCurveMakeCompatible(const QLN_Scene *scn, int nb, const QLN_Elem *curves)
{
    if (const int status =
            qln_refuseNull("QLN_nurbsCurveMakeCompatible(): ", {{scn, "scene:"}, {curves, "nurbsCurves:"}}))
        return status;
    // VN_nurbsCrvMakeCompatible gets copies of all shapes of all models at once: with one model of
    // 3 shapes and another of 1 it sees 4 curves. Models are changed only after that, one by one,
    // so an error at a later model leaves earlier ones replaced. With nb 0 nothing happens and 0
    // is returned.
    return qln_makeCompatible(scn, nb, curves, kind, VN_nurbsCrvCopy, VN_nurbsCrvMakeCompatible);
}
