/*
 * Lists, samples, highlights, extracts, makes and deletes the curves in the (u, v) space of a
 * NURBS surface: projected curves, trim curves and isoparametric curves. A handle names a
 * projected or trim curve by its number in a list that is fetched anew in each call, so it holds
 * only as long as the surface keeps its curves. Sampling and highlighting go through eachCurve(),
 * which checks the handles and works on the good ones. Trimming and deleting go through
 * withCopy(), which changes a copy of the surface and then installs its curves in all shapes of
 * the model.
 */
#include "sceneapi/surface_curve.h"

#include <stdlib.h>

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/construction/live_surface.h"
#include "core/construction/live_trim.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/trim.h"
#include "core/model/graflist.h"
#include "core/system/genlist.h"
#include "sceneapi/new_geometry.h"
#include "sceneapi/subelement.h"

static constexpr qln_GeometryKind<VN_NurbsSrf> surfaceKind = {
    VN_MODELTYPE_NURBS_SURFACE, "qln_nurbsSurfaceVerify(): Model is not a NURBS Surface", VN_nurbsSrfDispose};
static constexpr qln_GeometryKind<__VN_NurbsCrv> curveKind = {
    VN_MODELTYPE_NURBS_CURVE, "qln_nurbsCurveVerify(): Model is not a NURBS Curve", VN_nurbsCrvDispose};

namespace
{
// Copies of the curves of a surface, freed with it
class Curves
{
  public:
    // Fetches only the kinds that `which` names. The count of a kind that isn't fetched stays 0,
    // so isThere() refuses its handles; callers that take handles of either kind therefore ask for
    // QLN_CURVES_BOTH.
    Curves(VN_NurbsSrf *surface, int which)
    {
        if ((which & QLN_CURVES_PROJECTED) && surface->noProjs > 0)
            projected = VN_nurbsSrfGetProjCrv(surface, &nbProjected);
        if ((which & QLN_CURVES_TRIM) && surface->noTrims > 0)
            trims = VN_nurbsTrimRemvPtsOnBorder(surface, &nbTrims);
        // Without a list the count has to be 0, whatever the call wrote to it, because the range
        // checks and loops below rely on the count alone and would otherwise index a null pointer.
        nbProjected = projected ? nbProjected : 0;
        nbTrims = trims ? nbTrims : 0;
    }
    ~Curves()
    {
        release(projected, nbProjected);
        release(trims, nbTrims);
    }
    // The destructor frees both lists, so a second object with the same pointers would free them
    // twice.
    Curves(const Curves &) = delete;
    Curves &operator=(const Curves &) = delete;

    __VN_NurbsCrv **projected = nullptr, **trims = nullptr;
    int nbProjected = 0, nbTrims = 0;

  private:
    static void release(__VN_NurbsCrv **curves, int count)
    {
        // Single entries may be null and are skipped. The list itself may be null too: its count
        // is then 0, and free() accepts null.
        for (int i = 0; i < count; ++i)
            if (curves[i])
                VN_nurbsCrvDispose(&curves[i]);
        free(curves);
    }
};
} // namespace

// Compares as float because handles of isoparametric curves store their value after conversion to
// float. With an end of 0.1, the stored value is about 0.1000000015, which a comparison as double
// would refuse although the caller gave the exact end. NaN fails both comparisons and is out of
// range, as is a direction other than 0 and 1.
static bool isInRange(const VN_NurbsSrf *surface, int direction, double value)
{
    const VN_NurbsDir &dir = direction == 0 ? surface->uDir : surface->vDir;
    return (direction == 0 || direction == 1) && float(value) >= float(dir.start) &&
           float(value) <= float(dir.end);
}

// Compares the element but not the handle's geom and shape, so handles for different shapes of the
// same model pass alike. What `index` means depends on the kind: a number in one of the two lists,
// or the direction of an isoparametric curve.
static bool isThere(const QLN_Elem *el, const VN_NurbsSrf *surface, const Curves &curves,
                    const QLN_SubElem &handle)
{
    if (handle.ed != el->ed || handle.chapid != el->chapid || handle.elemid != el->elemid)
        return false;
    switch (handle.kind) {
    case QLN_PART_PROJECTED_CURVE:
        return handle.index >= 0 && handle.index < curves.nbProjected;
    case QLN_PART_TRIM_CURVE:
        return handle.index >= 0 && handle.index < curves.nbTrims;
    case QLN_PART_ISO_CURVE:
        return isInRange(surface, handle.index, double(handle.value));
    default:
        return false;
    }
}

// Writes to the handles: each gets a new status, and a bad one loses its kind. Callers have to
// look at the kind afterwards before they use a handle's index.
static int verify(const QLN_Elem *el, const VN_NurbsSrf *surface, const Curves &curves, int nb,
                  QLN_SubElem *handles)
{
    return qln_subElementsVerify("surfaceCurveVerify():", nb, handles, [&](const QLN_SubElem &handle) {
        return isThere(el, surface, curves, handle) ? 0 : int(QLN_ERR_SUBELEMENT);
    });
}

// The points of a curve in (u, v). Isoparametric curves get as many samples as views draw of the surface
static std::vector<VN_Dpoint2D> pointsOf(const VN_NurbsSrf *surface, const Curves &curves,
                                         const QLN_SubElem &handle)
{
    std::vector<VN_Dpoint2D> points;
    // Projected and trim curves give their control points as they are, with x as u and y as v.
    // Nothing is evaluated between them. The index must have passed isThere(), as it isn't checked
    // again here.
    if (handle.kind != QLN_PART_ISO_CURVE) {
        const __VN_NurbsCrv *curve = handle.kind == QLN_PART_PROJECTED_CURVE ? curves.projected[handle.index]
                                                                             : curves.trims[handle.index];
        for (int i = 0; i < curve->dir.noPoints; ++i)
            points.push_back({curve->points[i].x, curve->points[i].y});
        return points;
    }

    // The index tells which parameter is fixed, and the curve runs along the other one. Index 1
    // with value 0.5 fixes v, so parameters 0, 0.5 and 1 of uDir give (0, 0.5), (0.5, 0.5) and (1,
    // 0.5). Index 0 fixes u and samples vDir.
    const bool alongU = handle.index == 1;
    double *params = nullptr;
    int count = 0;
    VN_SampleKnotVector(alongU ? &surface->uDir : &surface->vDir,
                        alongU ? surface->uNoStep : surface->vNoStep, &params, &count);
    // If sampling leaves no parameters, the result is an empty list, which callers see as a curve
    // with 0 points.
    for (int i = 0; params && i < count; ++i)
        points.push_back(alongU ? VN_Dpoint2D{params[i], double(handle.value)}
                                : VN_Dpoint2D{double(handle.value), params[i]});
    free(params);
    return points;
}

// ---- Lists

int QLN_nurbsSurfaceGetNbTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, int which, int *nCrv)
{
    // Set before the other arguments are checked, so that callers read 0 after a failure, too.
    if (nCrv)
        *nCrv = 0;
    if (const int status = qln_refuseNull("QLN_nurbsSurfaceGetNbTrimCurves():",
                                          {{nCrv, "nCrv:"}, {scene, "pscn:"}, {surface, "pelmSrf:"}}))
        return status;

    return qln_withGeometry(scene, surface, surfaceKind, QLN_GEOM_CURRENT, /*index=*/0,
                            [=](__VN_Model *, VN_NurbsSrf *srf) {
                                const Curves curves(srf, which);
                                *nCrv = curves.nbProjected + curves.nbTrims;
                                return 0;
                            });
}

// Expects in `nb` the count that QLN_nurbsSurfaceGetNbTrimCurves() gives for the same `which`. The
// curves are those of the current geometry; `geom` and `index` are only written into the handles,
// where QLN_surfaceCurveExtract() uses them to choose the shape.
int QLN_nurbsSurfaceGetTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, VN_GeomType geom,
                                  int index, int which, int nb, QLN_SubElem *psubelmCrv)
{
    if (const int status =
            qln_refuseNull("QLN_nurbsSurfaceGetTrimCurves():",
                           {{scene, "pscn:"}, {surface, "pelmSrf:"}, {psubelmCrv, "psubelmCrv:"}}))
        return status;

    return qln_withGeometry(
        scene, surface, surfaceKind, QLN_GEOM_CURRENT, /*index=*/0, [=](__VN_Model *, VN_NurbsSrf *srf) {
            const Curves curves(srf, which);
            const int total = curves.nbProjected + curves.nbTrims;
            // Projected curves come first, then trims, and each kind is numbered from 0. With 2
            // projected curves and 3 trims, entries 0 and 1 become projected curves 0 and 1, and
            // entries 2 to 4 become trims 0 to 2.
            for (int i = 0; i < std::min(nb, total); ++i) {
                const bool isTrim = i >= curves.nbProjected;
                psubelmCrv[i] = qln_subElement(surface, geom, index,
                                               isTrim ? QLN_PART_TRIM_CURVE : QLN_PART_PROJECTED_CURVE,
                                               isTrim ? i - curves.nbProjected : i);
            }
            // A wrong count is reported only after as many handles as fit have been written. With
            // room for more than there are, the entries past the total stay as they were.
            return nb == total ? 0
                               : VN_error(QLN_ERR_COUNT,
                                          "QLN_nurbsSurfaceGetTrimCurves(): Incorrect curve count given");
        });
}

int QLN_nurbsSurfaceGetIsoCurves(const QLN_Scene *scene, const QLN_Elem *surface, VN_GeomType geom, int index,
                                 int direction, int nb, const double *values, QLN_SubElem *psubelmCrv)
{
    if (const int status = qln_refuseNull(
            "QLN_nurbsSurfaceGetIsoCurves(): ",
            {{scene, "scene:"}, {surface, "pelmSrf:"}, {values, "values:"}, {psubelmCrv, "psubelmCrv:"}}))
        return status;

    return qln_withGeometry(
        scene, surface, surfaceKind, QLN_GEOM_CURRENT, /*index=*/0, [=](__VN_Model *, VN_NurbsSrf *srf) {
            // A value out of range doesn't stop the others and doesn't change the result, which is
            // 0 here. Its handle gets kind 0, so callers have to look at the kind to find it;
            // later functions refuse such a handle.
            for (int i = 0; i < nb; ++i) {
                const bool isValid = isInRange(srf, direction, values[i]);
                if (!isValid)
                    VN_error(VN_ERR_BAD_ARGUMENT,
                             direction == 0   ? "nurbsSurfaceBoundVerify: U value is out of range."
                             : direction == 1 ? "nurbsSurfaceBoundVerify: V value is out of range."
                                              : "nurbsSurfaceBoundVerify: Bad surface direction.");
                psubelmCrv[i] =
                    qln_subElement(surface, geom, index, isValid ? QLN_PART_ISO_CURVE : 0, direction);
                psubelmCrv[i].value = float(values[i]);
            }
            return 0;
        });
}

// ---- What can be done with each

// Calls work(handle, index, surface, its curves) for each curve that exists. The result is the handle's status
template <class Work>
static int eachCurve(const char *function, const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                     QLN_SubElem *handles, Work work)
{
    // One set of curves serves the whole list. Both kinds are fetched because the handles of a
    // list may mix them.
    return qln_withGeometry(scene, surface, surfaceKind, QLN_GEOM_CURRENT, /*index=*/0,
                            [&](__VN_Model *, VN_NurbsSrf *srf) {
                                const Curves curves(srf, QLN_CURVES_BOTH);
                                const int verified = verify(surface, srf, curves, nb, handles);
                                // QLN_ERR_SUBELEMENT means that some handles are good, and the
                                // work goes on with those. Any other error means that none is, so
                                // there is nothing to do.
                                if (verified != 0 && verified != QLN_ERR_SUBELEMENT)
                                    return verified;
                                int nbGood = 0;
                                for (int i = 0; i < nb; ++i)
                                    if (handles[i].kind != QLN_PART_NONE) {
                                        // Replaces the status from verify(), and a failure here
                                        // doesn't stop later handles. Refused handles keep their
                                        // error.
                                        handles[i].status = work(handles[i], i, srf, curves);
                                        nbGood += handles[i].status == 0;
                                    }
                                // Refused handles count in `nb` but not as good. Of 3 handles with
                                // one refused and two that worked, 2 of 3 are good, and the result
                                // is QLN_ERR_SUBELEMENT again.
                                return qln_subElementsResult(function, nb, nbGood);
                            });
}

int QLN_surfaceCurveGetNbLinearSamples(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                       QLN_SubElem *psubelmCrv, int *nbSamples)
{
    if (const int status =
            qln_refuseNull("QLN_surfaceCurveGetNbLinearSamples: ", {{scene, "scene:"},
                                                                    {surface, "pelmSrf:"},
                                                                    {psubelmCrv, "psubelmCrv:"},
                                                                    {nbSamples, "nbSamples:"}}))
        return status;

    return eachCurve("QLN_surfaceCurveGetNbLinearSamples():", scene, surface, nb, psubelmCrv,
                     [=](const QLN_SubElem &handle, int i, const VN_NurbsSrf *srf, const Curves &curves) {
                         // Written for good handles only; the entries of refused ones keep what
                         // the caller had there.
                         nbSamples[i] = int(pointsOf(srf, curves, handle).size());
                         return 0;
                     });
}

int QLN_surfaceCurveGetLinearSamples(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                     QLN_SubElem *psubelmCrv, const int *nbSamples, double *uSamples,
                                     double *vSamples)
{
    if (const int status = qln_refuseNull("QLN_surfaceCurveGetLinearSamples: ", {{scene, "scene:"},
                                                                                 {surface, "pelmSrf:"},
                                                                                 {psubelmCrv, "psubelmCrv:"},
                                                                                 {nbSamples, "nbSamples:"},
                                                                                 {uSamples, "uSamples:"},
                                                                                 {vSamples, "vSamples:"}}))
        return status;

    // Where the samples of the next good handle begin. The curves lie one after the other in both
    // arrays: with counts 3 and 2, the first fills 0 to 2 and the second 3 and 4. A refused handle
    // takes no room, so the curve after it follows directly on the last good one.
    size_t block = 0;
    return eachCurve("QLN_surfaceCurveGetLinearSamples():", scene, surface, nb, psubelmCrv,
                     [&](const QLN_SubElem &handle, int i, const VN_NurbsSrf *srf, const Curves &curves) {
                         const std::vector<VN_Dpoint2D> points = pointsOf(srf, curves, handle);
                         // A negative count becomes 0 before the conversion, which would otherwise
                         // turn it into a huge size.
                         const size_t room = size_t(std::max(nbSamples[i], 0));
                         // Bounded by both sizes, so a count that is too small never writes into
                         // the next curve's room, and one that is too large never reads past the
                         // points.
                         for (size_t j = 0; j < std::min(room, points.size()); ++j) {
                             uSamples[block + j] = points[j].u;
                             vSamples[block + j] = points[j].v;
                         }
                         // Advances by the caller's count and not by the number of points, so that
                         // a wrong count for one curve doesn't shift the others from where the
                         // caller expects them.
                         block += room;
                         return room == points.size()
                                    ? 0
                                    : VN_error(QLN_ERR_COUNT, "QLN_surfaceCurveGetLinearSamples(): Incorrect "
                                                              "sample count given.");
                     });
}

// Gives VN_nurbsCrvDispose() the signature that VN_genListDestroy() needs for its callback.
static void releaseCurve(void **data)
{
    VN_nurbsCrvDispose(reinterpret_cast<__VN_NurbsCrv **>(data));
}

int QLN_surfaceCurveSetHighlight(const QLN_Scene *scene, const QLN_Elem *surface, int nb,
                                 QLN_SubElem *psubelmCrv, const short *highlight)
{
    if (const int status = qln_refuseNull("QLN_surfaceCurveSetHighlight():", {{scene, "pscn:"},
                                                                              {surface, "pelmSrf:"},
                                                                              {psubelmCrv, "psubelmCrv:"},
                                                                              {highlight, "highlight:"}}))
        return status;

    // Each call replaces the whole highlighting: curves that were highlighted before and aren't in
    // this list lose it, too. That is why a 0 in `highlight` needs no work below. The old
    // highlighting is gone even if all handles turn out to be bad.
    if (const int status = QLN_nurbsSurfaceUnhighlightSurfaceCurves(scene, surface))
        return status;
    return eachCurve("QLN_surfaceCurveSetHighlight():", scene, surface, nb, psubelmCrv,
                     [=](const QLN_SubElem &handle, int i, VN_NurbsSrf *srf, const Curves &curves) {
                         if (!highlight[i])
                             return 0;
                         const std::vector<VN_Dpoint2D> points = pointsOf(srf, curves, handle);
                         // A curve of order 2 is a polyline through its points, so it shows the
                         // same samples that QLN_surfaceCurveGetLinearSamples() returns. It takes
                         // at least two points to make one.
                         __VN_NurbsCrv *line =
                             points.size() < 2
                                 ? nullptr
                                 : VN_nurbsCompGetOpenNC(int(points.size()), /*order=*/2, /*steps=*/1);
                         // The list was destroyed above, so the first curve to be highlighted
                         // makes a new one.
                         if (!srf->curveList2)
                             srf->curveList2 = VN_genListCreate();
                         // Until the insertion succeeds, the line belongs to this function, which
                         // has to free it. Afterwards it belongs to the list, and releaseCurve()
                         // frees it when the highlighting ends.
                         if (!line || !VN_genListInsertE(srf->curveList2, line)) {
                             if (line)
                                 VN_nurbsCrvDispose(&line);
                             return VN_error(VN_ERR_MEMORY, "QLN_surfaceCurveSetHighlight()");
                         }
                         for (size_t j = 0; j < points.size(); ++j) {
                             line->points[j].x = points[j].u;
                             line->points[j].y = points[j].v;
                         }
                         return 0;
                     });
}

int QLN_nurbsSurfaceUnhighlightSurfaceCurves(const QLN_Scene *scene, const QLN_Elem *surface)
{
    if (const int status =
            qln_refuseNull("QLN_surfaceCurveSetHighlight():", {{scene, "pscn:"}, {surface, "pelmSrf:"}}))
        return status;

    return qln_withGeometry(scene, surface, surfaceKind, QLN_GEOM_CURRENT, /*index=*/0,
                            [=](__VN_Model *, VN_NurbsSrf *srf) {
                                // Having nothing highlighted is a success.
                                // QLN_surfaceCurveSetHighlight() depends on this, as it calls here
                                // first and stops at an error.
                                if (srf->curveList2)
                                    VN_genListDestroy(&srf->curveList2, releaseCurve);
                                return 0;
                            });
}

// Makes one new curve element from one handle. The callers' `out` has to be initialized, and on
// failure no curve remains allocated here.
static int extract(const QLN_Scene *scene, const QLN_Elem *surface, QLN_SubElem *handle, QLN_Elem *out)
{
    return qln_withModelOf(scene, surface, surfaceKind, [=](__VN_Elem *, __VN_Model *model) {
        // Here the handle's own geom and shape choose the surface, while sampling and highlighting
        // use the current geometry. The curve lists below are fetched from that same surface, so
        // the index is checked against the shape it was made for.
        auto *srf = static_cast<VN_NurbsSrf *>(QLN_modelGetData(model, handle->geom, handle->shape));
        if (!srf) {
            handle->kind = 0;
            return VN_error(QLN_ERR_SUBELEMENT, "QLN_surfaceCurveExtract(): Invalid subelement");
        }
        const Curves curves(srf, QLN_CURVES_BOTH);
        // With a single handle there is no partial success: the result is 0 or VN_ERR_SUBELEMENTS,
        // so any error can end the work.
        if (const int status = verify(surface, srf, curves, /*nb=*/1, handle))
            return status;

        // An isoparametric curve is cut from the surface at its value, and the last argument is
        // true where v is fixed. For the other kinds the index only has a meaning together with
        // the list it counts in, so that list is passed along.
        __VN_NurbsCrv *curve =
            handle->kind == QLN_PART_ISO_CURVE
                ? VN_nurbsSrfExtractCurve(srf, double(handle->value), handle->index != 0)
                : VN_nurbsSrfExtractTrimCurve(srf, handle->index,
                                              handle->kind == QLN_PART_PROJECTED_CURVE ? curves.projected
                                                                                       : curves.trims);
        float matrix[4][4];
        // The order matters: the matrix is read before the element is made, so that a failure to
        // get it leaves no element behind. If any of the three steps fails, the curve still
        // belongs to this function and is freed; after the last one it belongs to the new model.
        if (!curve || QLN_modelGetMatrix(scene, surface, QLN_COORDSYS_GLOBAL, matrix) ||
            !qln_elemCreateModel(scene, curve, VN_MODELTYPE_NURBS_CURVE, out, "nurbs")) {
            if (curve)
                VN_nurbsCrvDispose(&curve);
            return VN_error(VN_ERR_ERROR,
                            "QLN_surfaceCurveExtract(): Can't extract projection, trim, or iso curves");
        }
        // The extracted curve is in the surface's own coordinates. Multiplying its points by the
        // surface's global matrix puts it where the surface lies in the scene.
        return qln_withModel(scene, out, [&](__VN_Elem *, __VN_Model *made) {
            VN_modelMultiplyDefinition(made, matrix);
            return 0;
        });
    });
}

int QLN_surfaceCurveExtract(const QLN_Scene *scene, const QLN_Elem *surface, int nb, QLN_SubElem *psubelmCrv,
                            QLN_Elem *out)
{
    const char *function = "QLN_surfaceCurveExtract():";
    if (const int status = qln_refuseNull(
            function, {{scene, "pscn:"}, {surface, "pelmSrf:"}, {psubelmCrv, "psubelmCrv:"}, {out, "out:"}}))
        return status;

    return qln_inScene(scene, [&] {
        int nbGood = 0, failure = 0;
        // Stops at the first failure, unlike eachCurve(). If the second of 3 handles fails, out[0]
        // is a curve, out[1] has element id -1, out[2] and the third handle are untouched, and the
        // result is QLN_ERR_SUBELEMENT for 1 good of 3.
        for (int i = 0; i < nb && failure == 0; ++i) {
            // Done before the work, so that an entry whose extraction fails names no element.
            QLN_elemInit(&out[i], scene->dictIndex, scene->chapIds.id[VN_CHAP_MODELS], /*elemid=*/-1,
                         /*groupid=*/-1);
            failure = extract(scene, surface, &psubelmCrv[i], &out[i]);
            psubelmCrv[i].status = failure;
            nbGood += failure == 0;
        }
        return qln_subElementsResult(function, nb, nbGood);
    });
}

// ---- Trimming, and removing trims

// All shapes of a model get the same trims, and each shape keeps its points.
static void installCurves(__VN_Model *model, const VN_NurbsSrf *changed, int which)
{
    // `changed` must not be a surface of this model: the loop frees the curves of each shape
    // before it copies from `changed`. withCopy() meets this by passing its separate copy.
    int iterator = 0;
    while (void *definition = VN_modelNextDefGet(model, &iterator)) {
        auto *srf = static_cast<VN_NurbsSrf *>(definition);
        if (which & QLN_CURVES_PROJECTED) {
            VN_nurbsSrfProjDispose(&srf);
            VN_nurbsSrfProjCpy(srf, changed);
        }
        if (which & QLN_CURVES_TRIM) {
            VN_nurbsSrfTrmDispose(&srf);
            VN_nurbsSrfTrmCpy(srf, changed);
        }
        srf->uniformity = VN_KNOTS_NON_UNIFORM; // keeps these knots, on which the curves depend
        VN_nurbsSrfDisposeLines(srf);
    }
    VN_modelTouchGeometry(model);
}

// Calls work(model, its surface, a copy of it, &changed), and then installs those curves of the copy that `changed`
// names, a QLN_SurfaceCurves.
template <class Work>
static int withCopy(const char *complaint, const QLN_Scene *scene, const QLN_Elem *surface, Work work)
{
    return qln_withGeometry(scene, surface, surfaceKind, QLN_GEOM_CURRENT, /*index=*/0,
                            [&](__VN_Model *model, VN_NurbsSrf *srf) {
                                // Working on a copy keeps the model's surface intact while curves
                                // are being cut or removed, and leaves it alone if the work
                                // reports no change.
                                VN_NurbsSrf *copy = VN_nurbsSrfCopy(srf);
                                if (!copy)
                                    return VN_error(VN_ERR_ERROR, complaint);
                                int changed = 0;
                                const int status = work(model, srf, copy, &changed);
                                // Depends on `changed` and not on the status, so that partial
                                // success is kept: if one of three curves fails, the model still
                                // gets what the other two did, and the caller gets the error.
                                if (changed)
                                    installCurves(model, copy, changed);
                                // Each shape has received its own copies of the curves, so this
                                // one can be freed entirely.
                                VN_nurbsSrfDispose(&copy);
                                return status;
                            });
}

namespace
{
// Cuts a surface by one curve after the other
struct Trimmer {
    const QLN_Scene *scene;
    const QLN_Elem *surface;
    trimOpType operation;
    trimProjType projection;
    trimCoordType coordinates;
    // QLN_nurbsSurfaceTrim() fills these fields by position. As both vectors have the same type,
    // exchanging them here would still compile and would silently exchange their values.
    VN_Dvector centre, direction;
    int step; // 0: that of each curve

    // One entry for each operation and not for each curve: a curve that is both projected and used
    // to trim has two, with different kinds.
    struct Cut {
        // Not owned. It is the model of the curve element, which has to exist until
        // joinConstruction() has run.
        __VN_Model *cutter;
        surfaceOpType kind;
    };
    std::vector<Cut> cuts = {}; // those that succeeded

    int cut(VN_NurbsSrf *original, VN_NurbsSrf *copy, const QLN_Elem *curve, surfaceOpType kind);
    void joinConstruction(__VN_Model *trimmed) const;
};
} // namespace

// Applies one curve in one way to `copy`, so successive calls build on each other's results.
// `original` isn't cut; it only lends itself to the ray casting.
int Trimmer::cut(VN_NurbsSrf *original, VN_NurbsSrf *copy, const QLN_Elem *curve, surfaceOpType kind)
{
    const auto work = [&](__VN_Model *cutter, __VN_NurbsCrv *crv) {
        float ofSurface[4][4], ofCurve[4][4];
        if (const int status = QLN_modelGetMatrix(scene, surface, QLN_COORDSYS_GLOBAL, ofSurface))
            return status;
        if (const int status = QLN_modelGetMatrix(scene, curve, QLN_COORDSYS_GLOBAL, ofCurve))
            return status;
        // Surface and curve each have their own coordinates, so both global matrices are passed.
        // Any `step` of 0 or less falls back to the curve's own number of steps.
        Trim *trim = VN_nurbsTrimCreateP(copy, crv, operation, projection, coordinates, centre, direction,
                                         ofSurface, ofCurve, step > 0 ? step : crv->noStep, kind);
        if (!trim)
            return VN_error(VN_ERR_ERROR, "nurbsSurfaceTrim(): Error allocating memory");
        trim->shape = original; // so that what is prepared for casting rays serves the next curve, too
        const int isTrimmed = VN_nurbsTrimTrim(trim);
        // Destroyed before the result is looked at, so that success and failure both release it.
        VN_nurbsTrimDestroy(&trim);
        if (!isTrimmed)
            return VN_error(VN_ERR_ERROR, "nurbsSurfaceTrim(): Can't project or trim curve onto surface");
        // Reached only after a successful cut, so joinConstruction() never adds a relation for a
        // curve that left no trace on the surface.
        cuts.push_back({cutter, kind});
        return 0;
    };
    return qln_withGeometry(scene, curve, curveKind, QLN_GEOM_CURRENT, /*index=*/0, work);
}

// If the surface is a live trim, the new curves also become part of the construction from which it is made again.
void Trimmer::joinConstruction(__VN_Model *trimmed) const
{
    __VN_Model *source = vn_trimSource(trimmed);
    if (!source)
        return;
    // A cut for which no data can be allocated is left out, and the others still join.
    for (const Cut &each : cuts)
        if (__VN_TrimmingData *data = VN_trimmingDataAllocate()) {
            data->projMethod = projection;
            data->paraAxis = direction;
            data->perspAxis = centre;
            data->coordType = coordinates;
            data->trimRegion = operation;
            data->surfOperator = each.kind;
            vn_trimAddRelation(trimmed, source, each.cutter, data);
        }
    vn_rememberSurface(trimmed);
}

int QLN_nurbsSurfaceTrim(const QLN_Scene *scene, const QLN_Elem *surface, int nbCrv, const QLN_Elem *pelmCrv,
                         int which, int operation, int projection, int flag, const QLN_DVector *vecCtr,
                         const QLN_DVector *vecDir, int step)
{
    if (const int status = qln_refuseNull("QLN_nurbsSurfaceTrim():", {{scene, "pscn:"},
                                                                      {surface, "pelmSrf:"},
                                                                      {pelmCrv, "pelmCrv:"},
                                                                      {vecDir, "vecDir:"},
                                                                      {vecCtr, "vecCtr:"}}))
        return status;
    // The integers are cast to enumerations further down, so they are checked here. The range test
    // relies on trimOpHole being the lowest operation and trimOpUnion the highest.
    if (operation < trimOpHole || operation > trimOpUnion)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_nurbsSurfaceTrim(): operation:");
    if (projection != trimProjParallel && projection != trimProjPerspective)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_nurbsSurfaceTrim(): projection:");
    for (const QLN_DVector *vector : {vecCtr, vecDir})
        if (const int status = qln_refuseInfinite("QLN_nurbsSurfaceTrim(): ", 1, vector))
            return status;

    // A nonzero flag wins over the projection. With flag 0, a parallel projection uses the curve's
    // coordinates and a perspective one the surface's.
    const trimCoordType coordinates = flag                             ? trimCoordGlobal
                                      : projection == trimProjParallel ? trimCoordCurve
                                                                       : trimCoordSurface;
    Trimmer trimmer = {scene,
                       surface,
                       trimOpType(operation),
                       trimProjType(projection),
                       coordinates,
                       {vecCtr->x, vecCtr->y, vecCtr->z},
                       {vecDir->x, vecDir->y, vecDir->z},
                       step};
    const auto work = [&](__VN_Model *, VN_NurbsSrf *original, VN_NurbsSrf *copy, int *changed) {
        int first = 0;
        for (int i = 0; i < nbCrv; ++i) {
            // Projects before it trims, and skips the trim if the same curve couldn't be
            // projected. The next curve is tried in either case.
            int status =
                which & QLN_CURVES_PROJECTED ? trimmer.cut(original, copy, &pelmCrv[i], surfaceOpProject) : 0;
            if (status == 0 && (which & QLN_CURVES_TRIM))
                status = trimmer.cut(original, copy, &pelmCrv[i], surfaceOpTrim);
            // Keeps the first error while later curves go on: statuses 0, A, B give A.
            first = first ? first : status;
        }
        *changed = nbCrv > 0 ? which & QLN_CURVES_BOTH : 0;
        return first;
    };
    const int result = withCopy("QLN_nurbsSurfaceTrim(): Error allocating memory", scene, surface, work);
    // Has to wait until withCopy() has installed the curves, so that vn_rememberSurface() gets the
    // model with its new trims. Whatever happens here, the caller gets the result of the trimming
    // itself.
    if (!trimmer.cuts.empty())
        qln_withModel(scene, surface, [&](__VN_Elem *, __VN_Model *trimmed) {
            trimmer.joinConstruction(trimmed);
            return 0;
        });
    return result;
}

int QLN_trimCurveDestroy(const QLN_Scene *scene, const QLN_Elem *surface, int nb, QLN_SubElem *psubelmCrv)
{
    const char *function = "QLN_trimCurveDestroy():";
    if (const int status =
            qln_refuseNull(function, {{scene, "pscn:"}, {surface, "pelmSrf:"}, {psubelmCrv, "psubelmCrv:"}}))
        return status;

    return withCopy(
        "QLN_trimCurveDestroy(): Error allocating memory", scene, surface,
        [&](__VN_Model *, VN_NurbsSrf *, VN_NurbsSrf *copy, int *changed) {
            // Taken from the copy, because the copy is what the deletions change and its numbers
            // have to match.
            const Curves curves(copy, QLN_CURVES_BOTH);
            const int verified = verify(surface, copy, curves, nb, psubelmCrv);
            if (verified != 0 && verified != QLN_ERR_SUBELEMENT)
                return verified;

            // Removing a trim curve changes the numbers of the others, so further handles would name wrong curves.
            const bool isAmbiguous =
                std::count_if(psubelmCrv, psubelmCrv + nb, [](const QLN_SubElem &handle) {
                    return handle.kind == QLN_PART_TRIM_CURVE;
                }) > 1;
            int nbGood = 0;
            for (int i = 0; i < nb; ++i) {
                QLN_SubElem &handle = psubelmCrv[i];
                QLN_SubElem *later = psubelmCrv + i + 1, *end = psubelmCrv + nb;
                if (handle.kind == QLN_PART_PROJECTED_CURVE) {
                    const bool gone = VN_nurbsProjectedCurveDelete(copy, handle.index) != 0;
                    handle.status = gone ? 0
                                         : VN_error(VN_ERR_ERROR,
                                                    "QLN_trimCurveDestroy(): Can't destroy projection curve");
                    // Deleting a projected curve moves those behind it down by one, so the handles
                    // still to come are renumbered. For indexes 1, 3, 0: once curve 1 is gone, 3
                    // becomes 2 and 0 stays. Handles before this one are finished and need no
                    // change.
                    for (; gone && later != end; ++later)
                        if (later->kind == QLN_PART_PROJECTED_CURVE && later->index > handle.index)
                            --later->index;
                    *changed |= gone ? QLN_CURVES_PROJECTED : 0;
                } else if (handle.kind == QLN_PART_TRIM_CURVE) {
                    // With two or more trim handles none of them is deleted, not even the first,
                    // while projected curves in the same list still are.
                    if (isAmbiguous)
                        handle.status =
                            VN_error(VN_ERR_ERROR, "QLN_trimCurveDestroy(): Can't destroy more than one "
                                                   "trim curve at a time");
                    else if (!VN_nurbsNoBorderTrimDelete(copy, curves.trims, handle.index))
                        handle.status =
                            VN_error(VN_ERR_ERROR, "QLN_trimCurveDestroy(): Can't destroy trim curve");
                    else
                        *changed |= QLN_CURVES_TRIM;
                }
                // An isoparametric curve isn't stored with the surface, so there is nothing to
                // delete. Its handle counts as good if it passed verify(), and it stays usable.
                nbGood += handle.kind != QLN_PART_NONE && handle.status == 0;
                // The other handles lose their kind even if the deletion failed, because the
                // numbers they hold may no longer fit the surface.
                if (handle.kind != QLN_PART_ISO_CURVE)
                    handle.kind = 0;
            }
            return qln_subElementsResult(function, nb, nbGood);
        });
}

int QLN_nurbsSurfaceDestroyTrimCurves(const QLN_Scene *scene, const QLN_Elem *surface, int which)
{
    if (const int status =
            qln_refuseNull("QLN_nurbsSurfaceDestroyTrimCurves():", {{scene, "pscn:"}, {surface, "pelmSrf:"}}))
        return status;

    // Emptying the copy is enough: installCurves() frees the curves of each shape and then copies
    // from a surface that has none. If `which` names neither kind, `changed` is 0 and the model
    // isn't touched.
    return withCopy("QLN_nurbsSurfaceDestroyTrimCurves(): Error allocating memory", scene, surface,
                    [=](__VN_Model *, VN_NurbsSrf *, VN_NurbsSrf *copy, int *changed) {
                        if (which & QLN_CURVES_PROJECTED)
                            VN_nurbsSrfProjDispose(&copy);
                        if (which & QLN_CURVES_TRIM) {
                            VN_nurbsSrfTrmDispose(&copy);
                            copy->autoBorder = 0;
                        }
                        *changed = which & QLN_CURVES_BOTH;
                        return 0;
                    });
}
