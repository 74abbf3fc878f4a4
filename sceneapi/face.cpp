/*
 * Builds faces out of curves and adds, lists, measures, removes and copies out their holes. The
 * entry points refuse null arguments first, then work inside callbacks that are handed the model
 * or its geometry. A face of splines keeps its contour apart from its holes, while a face of NURBS
 * curves keeps both in one array; firstHole() gives the base that hides this difference. Holes are
 * added in two passes, a trial on copies and then the real change. The functions that take hole
 * handles share withHoles(), which checks the handles against the face's current shape before any
 * work is done.
 */
#include "sceneapi/face.h"

#include <stdlib.h>

#include <algorithm>
#include <functional>
#include <vector>

#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/model/duplicate.h"
#include "core/system/alloc.h"
#include "core/system/matrix.h"
#include "sceneapi/curve.h"
#include "sceneapi/new_geometry.h"
#include "sceneapi/subelement.h"

// Passed to the shared geometry helpers, so that they can tell a face from other models, report a
// wrong element and dispose of a face definition.
static constexpr qln_GeometryKind<VN_Face> kind = {VN_MODELTYPE_FACE, "qln_faceVerify(): Model is not a Face",
                                                   VN_faceDispose};

// --- creating faces

static VN_Face *faceAround(const __VN_Model *curve, void *geometry)
{
    // The caller gets a new face that it has to hand on to a model; null means that the allocation
    // failed.
    VN_Face *face = VN_faceAllocate();
    if (!face)
        return nullptr;
    // The contour is stored as a spline or in the NURBS array according to the type of the curve's
    // model. Any type other than spline is treated as a NURBS curve, so callers must pass a curve
    // of one of these two types.
    if (curve->type == VN_MODELTYPE_SPLINE) {
        VN_splineTransfer(static_cast<VN_Spline *>(geometry), &face->contour);
        VN_splineUpdateMatrix(&face->contour);
    } else
        VN_nurbsConvertToFace(static_cast<__VN_NurbsCrv *>(geometry), face);
    return face;
}

int QLN_faceCreate(const QLN_Scene *scene, const QLN_Elem *curve, VN_GeomType geom, int index, QLN_Elem *face)
{
    if (const int status =
            qln_refuseNull("faceCreate(): ", {{scene, "scene:"}, {curve, "curve:"}, {face, "face:"}}))
        return status;

    // Works in two steps: a new model gets a face built from the chosen shape of the curve, then
    // that model takes over the curve's transformation.
    return qln_inScene(scene, [&] {
        short closed = 0;
        if (const int status = QLN_curveGetClosed(scene, curve, &closed))
            return status;
        // The status of VN_error() isn't returned, so control goes on to build the face. A failed
        // closed test, in contrast, ends the call above.
        if (!closed)
            VN_error(VN_ERR_ERROR, "Curve is not closed.");

        return qln_withModel(scene, curve, [&](__VN_Elem *, __VN_Model *source) {
            void *geometry = QLN_modelGetData(source, geom, index);
            // geom and index choose which shape of the curve becomes the contour; without such a
            // shape no model is created.
            if (!geometry)
                return int(VN_ERR_ELEMENT);
            // The callback reports failure in two ways at once: it returns null and puts the error
            // into the status that it is given.
            if (const int status = qln_createModelOf(scene, kind, face, [&](int *status) {
                    VN_Face *definition = faceAround(source, geometry);
                    if (!definition)
                        *status = VN_error(VN_ERR_ERROR, "Error allocating memory.");
                    return definition;
                }))
                return status;
            // The contour was taken over in the curve's own axes, so the face needs the same
            // transformation to lie in the same place.
            return qln_withModel(scene, face, [=](__VN_Elem *, __VN_Model *target) {
                VN_modelCopyTransformation(source, target);
                return 0;
            });
        });
    });
}

// --- Curves of a face: -1 is the contour of a face of splines, and 0 that of a face of NURBS curves

static int firstHole(const VN_Face *face)
{
    // For NURBS curves nbHoles counts the contour as well. With two holes, a NURBS face has
    // nbHoles 3 and holes 1 and 2, while a spline face has nbHoles 2 and holes 0 and 1. So nbHoles
    // - firstHole() is the number of real holes, and firstHole() - 1 is the contour in both kinds.
    return face->isSpline ? 0 : 1;
}

// Doesn't check the range: `curve` must lie between firstHole() - 1 and nbHoles - 1. A negative
// number is valid for splines alone, since it would index before the NURBS array.
static int nbPointsOf(const VN_Face *face, int curve)
{
    if (!face->isSpline)
        return face->nurbsCurves[curve].dir.noPoints;
    return curve < 0 ? face->contour.nbKey : face->holes[curve].nbKey;
}

int QLN_faceGetNbVertices(const QLN_Scene *scene, const QLN_Elem *face, int *nbVertices)
{
    if (const int status = qln_refuseNull("QLN_faceGetNbVertices():",
                                          {{scene, "scene:"}, {face, "face:"}, {nbVertices, "nbVertices:"}}))
        return status;

    // Measures the contour of the first current shape; other shapes of the model aren't looked at.
    return qln_withGeometry(scene, face, kind, QLN_GEOM_CURRENT, /*index=*/0,
                            [=](__VN_Model *, const VN_Face *record) {
                                *nbVertices = nbPointsOf(record, firstHole(record) - 1);
                                return 0;
                            });
}

// Gives the position at which each curve starts if the points of the contour and then of the holes
// are put in one row. A contour of 4 points with holes of 3 and 5 gives the starts 0, 4 and 7; the
// total of 12 isn't stored. The caller owns *starts, and *nbCurves is left alone if the allocation
// fails.
int qln_faceAllocHoleIndices(VN_Face *face, int *nbCurves, int **starts)
{
    // Here `first` is the contour, not a hole, so count covers the contour and the holes: nbHoles
    // + 1 for splines, nbHoles for NURBS curves.
    const int first = firstHole(face) - 1, count = face->nbHoles - first;
    *starts = static_cast<int *>(VN_calloc(size_t(std::max(count, 1)), sizeof(int)));
    if (!*starts)
        return VN_error(VN_ERR_MEMORY, "qln_faceAllocHoleIndices()");

    *nbCurves = count;
    // Entry 0 stays 0 from VN_calloc(). Each later start adds the length of the curve before it,
    // hence the - 1.
    for (int i = 1; i < count; ++i)
        (*starts)[i] = (*starts)[i - 1] + nbPointsOf(face, first + i - 1);
    return 0;
}

// --- adding holes

static bool appendHole(VN_Face *face, const __VN_Model *curve, const float matrix[4][4])
{
    // Room for one more curve in either kind, because nbHoles is the number of used places in the
    // array that grows here.
    const size_t count = size_t(face->nbHoles) + 1;
    if (face->isSpline) {
        // The result goes into a local first, so that face->holes keeps its old pointer if there
        // is no memory.
        auto *holes = static_cast<VN_Spline *>(VN_realloc(face->holes, count * sizeof(VN_Spline)));
        if (!holes)
            return false;
        face->holes = holes;
        VN_Spline *hole = &holes[face->nbHoles];
        // The new place at the end of the array holds no spline yet, so it has to be initialised
        // before the transfer.
        VN_splineInit(hole);
        // The cast relies on placeHole(), which lets through only curves of the kind that the
        // face's current shape has.
        VN_splineTransfer(static_cast<VN_Spline *>(curve->definition), hole);
        VN_splineUpdateMatrix(hole);
        // Moves the hole out of the curve's axes into the face's, in which the contour is stored.
        VN_splineTransform(hole, matrix);
    } else {
        auto *curves =
            static_cast<__VN_NurbsCrv *>(VN_realloc(face->nurbsCurves, count * sizeof(__VN_NurbsCrv)));
        if (!curves)
            return false;
        face->nurbsCurves = curves;
        __VN_NurbsCrv *hole = &curves[face->nbHoles];
        VN_nurbsCrvInit(hole, static_cast<__VN_NurbsCrv *>(curve->definition));
        VN_nurbsCrvApplyMatrix(hole, matrix);
    }
    // Raised last, so that a failed allocation leaves the face with its old count and never with
    // an unfilled place.
    ++face->nbHoles;
    return true;
}

namespace
{
// One curve that passed placeHole(). The model is borrowed from the scene and isn't freed with
// this record.
struct Hole {
    __VN_Model *curve;
    float matrix[4][4]; // from the curve's axes into the face's
};
} // namespace

// Stops at the first hole that can't be appended and leaves the earlier ones in the face, which is
// why addHoles() tries it on a copy first. An empty list succeeds.
static bool appendAll(VN_Face *face, const std::vector<Hole> &holes)
{
    return std::all_of(holes.begin(), holes.end(),
                       [=](const Hole &hole) { return appendHole(face, hole.curve, hole.matrix); });
}

// Either all shapes of the face get the holes, or none does.
static bool addHoles(__VN_Model *model, const std::vector<Hole> &holes)
{
    int iterator = 0;
    // First pass: each shape is copied and gets all new holes at once, and the copy is tested as a
    // whole. The real shapes are still untouched when this pass gives up.
    while (void *definition = VN_modelNextDefGet(model, &iterator)) {
        VN_Face *trial = VN_faceCopy(static_cast<VN_Face *>(definition));
        const bool canBeAdded = trial && appendAll(trial, holes) && vn_faceCanBeFilled(trial);
        // The copy goes away whether the test passed or not, and before the early return.
        if (trial)
            VN_faceDispose(&trial);
        if (!canBeAdded)
            return false;
    }
    // The iterator has to start again at 0, since the first pass ran it to the end.
    iterator = 0;
    while (void *definition = VN_modelNextDefGet(model, &iterator))
        appendAll(static_cast<VN_Face *>(definition), holes);
    VN_modelTouchGeometry(model);
    return true;
}

// Fills *hole for one curve, or returns false if the curve can't serve as a hole; *hole may then
// be partly filled.
static bool placeHole(const QLN_Scene *scene, const QLN_Elem *curve, VN_ModelType type,
                      const float toFace[4][4], Hole *hole)
{
    short closed = 0;
    float toWorld[4][4];
    __VN_Elem *elem;
    // The order matters: a non-zero status ends the chain, so hole->curve is read only after
    // qln_elemGetModel() has succeeded.
    if (QLN_curveGetClosed(scene, curve, &closed) || !closed ||
        qln_elemGetModel(scene, curve, &elem, &hole->curve) || hole->curve->type != type ||
        !hole->curve->definition || QLN_modelGetMatrix(scene, curve, QLN_COORDSYS_GLOBAL, toWorld))
        return false;
    // The curve's axes go to the world's and from there to the face's. Without rotation or
    // scaling, a curve at x = 5 and a face at x = 2 give the hole an offset of 5 - 2 = 3.
    VN_matrixMultiply(toWorld, toFace, hole->matrix);
    return true;
}

int QLN_faceAddHoles(const QLN_Scene *scene, const QLN_Elem *face, int nbCurves, const QLN_Elem *curves)
{
    if (const int status =
            qln_refuseNull("QLN_faceAddHoles():", {{scene, "scene:"}, {face, "face:"}, {curves, "curves:"}}))
        return status;

    return qln_withGeometry(
        scene, face, kind, QLN_GEOM_CURRENT, /*index=*/0, [=](__VN_Model *model, const VN_Face *record) {
            float toWorld[4][4], toFace[4][4];
            if (const int status = QLN_modelGetMatrix(scene, face, QLN_COORDSYS_GLOBAL, toWorld))
                return status;
            VN_matrixInverse(toWorld, toFace);

            const VN_ModelType type = record->isSpline ? VN_MODELTYPE_SPLINE : VN_MODELTYPE_NURBS_CURVE;
            // A negative count is taken as 0, because the conversion to size_t would turn it into
            // a huge size.
            std::vector<Hole> holes(size_t(std::max(nbCurves, 0)));
            // All curves are checked and placed before the face is changed, so one bad curve ends
            // the call with nothing added.
            for (size_t i = 0; i < holes.size(); ++i)
                if (!placeHole(scene, &curves[i], type, toFace, &holes[i]))
                    return VN_error(VN_ERR_ERROR,
                                    "QLN_faceAddHoles(): Operation aborted due to invalid curve elements.");
            return addHoles(model, holes)
                       ? 0
                       : VN_error(VN_ERR_ERROR, "QLN_faceAddHoles(): Operation aborted since some "
                                                "curves will make the face invalid.");
        });
}

// --- holes by handles

int QLN_faceGetHoles(const QLN_Scene *scene, const QLN_Elem *face, VN_GeomType geom, int index, int nbHoles,
                     QLN_SubElem *holes)
{
    if (const int status =
            qln_refuseNull("QLN_faceGetHoles():", {{scene, "scene:"}, {face, "face:"}, {holes, "holes:"}}))
        return status;

    return qln_withGeometry(scene, face, kind, geom, index, [=](__VN_Model *, const VN_Face *record) {
        // For a NURBS face with nbHoles 3, first is 1 and count is 2. Three handles then get the
        // indices 1, 2 and -1.
        const int first = firstHole(record), count = record->nbHoles - first;
        for (int i = 0; i < nbHoles; ++i)
            holes[i] =
                qln_subElement(face, geom, index, i < count ? QLN_PART_HOLE : 0, i < count ? first + i : -1);
        // The handles are filled by now, so a caller that gets this error still has the holes that
        // fitted.
        return nbHoles == count ? 0
                                : VN_error(QLN_ERR_COUNT, "QLN_faceGetHoles(): Incorrect hole count given");
    });
}

static int verifyHoles(const QLN_Elem *el, const VN_Face *face, int nb, QLN_SubElem *holes)
{
    return qln_subElementsVerify("holeVerify():", nb, holes, [=](const QLN_SubElem &hole) {
        // A handle must name this very element and a hole of the current shape. The lower bound
        // keeps out the contour, which is index 0 in a NURBS face.
        const bool belongs = hole.ed == el->ed && hole.chapid == el->chapid && hole.elemid == el->elemid &&
                             hole.kind == QLN_PART_HOLE && hole.index >= firstHole(face) &&
                             hole.index < face->nbHoles;
        return belongs ? 0 : int(QLN_ERR_SUBELEMENT);
    });
}

// Calls work(model, face) if at least one handle names a hole. Returns its status, or QLN_ERR_SUBELEMENT if that is 0
// and some handles are bad.
template <class Work>
static int withHoles(const char *function, const QLN_Scene *scene, const QLN_Elem *face, int nbHoles,
                     QLN_SubElem *holes, const void *receiver, const char *argument, Work work)
{
    if (const int status = qln_refuseNull(
            function, {{scene, "scene:"}, {face, "face:"}, {holes, "holes:"}, {receiver, argument}}))
        return status;

    return qln_withGeometry(scene, face, kind, QLN_GEOM_CURRENT, /*index=*/0,
                            [&](__VN_Model *model, VN_Face *record) {
                                const int verified = verifyHoles(face, record, nbHoles, holes);
                                // QLN_ERR_SUBELEMENT means that some handles are good, so the work
                                // goes on; any other error stops before it.
                                if (verified != 0 && verified != QLN_ERR_SUBELEMENT)
                                    return verified;
                                const int status = work(model, record);
                                // An error of the work itself hides the one about bad handles.
                                return status ? status : verified;
                            });
}

int QLN_holeGetNbVertices(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes,
                          int *nbVertices)
{
    return withHoles("QLN_holeGetNbVertices():", scene, face, nbHoles, holes, nbVertices,
                     "nbVertices:", [=](__VN_Model *, const VN_Face *record) {
                         // nbVertices runs parallel to holes and needs nbHoles entries. Entries of
                         // bad handles keep what the caller had in them.
                         for (int i = 0; i < nbHoles; ++i)
                             if (holes[i].kind != QLN_PART_NONE)
                                 nbVertices[i] = nbPointsOf(record, holes[i].index);
                         return 0;
                     });
}

int QLN_holeDestroy(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes)
{
    // There is no output array here, so holes also stands in for the receiver in the null check.
    return withHoles("QLN_holeDestroy():", scene, face, nbHoles, holes, holes,
                     "holes:", [=](__VN_Model *model, const VN_Face *record) {
                         // Holes with higher numbers are deleted first, so that the numbers of the others don't
                         // change
                         std::vector<int> deletedHoles;
                         // VN_faceDeleteHole() gets numbers that start at 1 in both kinds: the
                         // first hole has index 0 in a spline face and 1 in a NURBS face, and both
                         // become 1.
                         for (int i = 0; i < nbHoles; ++i)
                             if (holes[i].kind != QLN_PART_NONE)
                                 deletedHoles.push_back(holes[i].index + 1 - firstHole(record));
                         std::sort(deletedHoles.begin(), deletedHoles.end(), std::greater<>());
                         // Two handles may name the same hole. Deleting number 2 twice would also
                         // remove the hole that moved down from number 3. std::unique() drops
                         // neighbours only, so it needs the sorted list.
                         deletedHoles.erase(std::unique(deletedHoles.begin(), deletedHoles.end()),
                                            deletedHoles.end());

                         int iterator = 0;
                         // Each shape of the model loses the same holes, which keeps their
                         // numbering alike.
                         while (void *definition = VN_modelNextDefGet(model, &iterator))
                             for (const int hole : deletedHoles)
                                 VN_faceDeleteHole(static_cast<VN_Face *>(definition), hole);
                         VN_modelTouchGeometry(model);
                         return 0;
                     });
}

static int extract(const QLN_Scene *scene, __VN_Model *model, const QLN_SubElem &hole, QLN_Elem *curve)
{
    // Takes the shape that the handle names, which need not be the current one.
    auto *face = static_cast<VN_Face *>(QLN_modelGetData(model, hole.geom, hole.shape));
    void *copy = nullptr;
    // verifyHoles() compared the index with the current shape, so it is checked again against the
    // number of curves in this one.
    if (face && hole.index < face->nbHoles)
        copy = face->isSpline ? static_cast<void *>(VN_splineCopy(&face->holes[hole.index]))
                              : VN_nurbsCrvCopy(&face->nurbsCurves[hole.index]);
    const VN_ModelType type = face && face->isSpline ? VN_MODELTYPE_SPLINE : VN_MODELTYPE_NURBS_CURVE;
    const char *name = type == VN_MODELTYPE_SPLINE ? "spline" : "nurbs";
    if (!copy || !qln_elemCreateModel(scene, copy, type, curve, name))
        return VN_error(VN_ERR_ERROR, "QLN_holeExtract(): Can't extract hole");
    // The copied points are in the face's axes, so the curve takes the face's transformation.
    return qln_withModel(scene, curve, [=](__VN_Elem *, __VN_Model *extracted) {
        VN_modelCopyTransformation(model, extracted);
        return 0;
    });
}

int QLN_holeExtract(const QLN_Scene *scene, const QLN_Elem *face, int nbHoles, QLN_SubElem *holes,
                    QLN_Elem *curves)
{
    const char *function = "QLN_holeExtract():";
    return withHoles(
        function, scene, face, nbHoles, holes, curves, "curves:", [=](__VN_Model *model, VN_Face *) {
            int nbGood = 0;
            for (int i = 0; i < nbHoles; ++i) {
                // Each result is reset before anything can fail, so that a skipped handle leaves a
                // curve with `elemid` -1.
                QLN_elemInit(&curves[i], scene->dictIndex, scene->chapIds.id[VN_CHAP_MODELS], /*elemid=*/-1,
                             /*groupid=*/-1);
                if (holes[i].kind == QLN_PART_NONE)
                    continue;
                // A failure is noted in its own handle, and the loop goes on with the next hole.
                holes[i].status = extract(scene, model, holes[i], &curves[i]);
                nbGood += holes[i].status == 0;
            }
            return qln_subElementsResult(function, nbHoles, nbGood);
        });
}
