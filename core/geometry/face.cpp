/*
 * Creates, copies and frees faces, and applies operations on a whole face to each of its curves. A
 * face holds either splines or NURBS curves, and nbHoles counts the records of whichever array
 * exists. Copying and freeing rely on VN_faceAllocate, which leaves the arrays null and the
 * contour initialised, so that a partly built face can be disposed of.
 */
#include "core/geometry/face.h"

#include <stdlib.h>
#include <string.h>

#include "core/geometry/face/face_curves.h"
#include "core/geometry/jitter.h"
#include "core/geometry/point_flag.h"
#include "core/system/alloc.h"

VN_Face *VN_faceAllocate()
{
    VN_Face *face = static_cast<VN_Face *>(VN_calloc(1, sizeof(VN_Face)));
    if (!face)
        return nullptr;

    VN_splineInit(&face->contour);
    face->isSpline = 1;
    return face;
}

VN_Face *VN_faceCopy(VN_Face *face)
{
    VN_Face *copy = face ? VN_faceAllocate() : nullptr;
    if (!copy)
        return nullptr;

    copy->name = face->name ? strdup(face->name) : nullptr;
    copy->isSpline = face->isSpline;
    if (face->isSpline)
        VN_splineTransfer(&face->contour, &copy->contour);
    // A NURBS face without curves ends here too, with a null array.
    if (face->nbHoles <= 0)
        return copy;

    if (face->isSpline)
        copy->holes = static_cast<VN_Spline *>(VN_calloc(face->nbHoles, sizeof(VN_Spline)));
    else
        copy->nurbsCurves = static_cast<__VN_NurbsCrv *>(VN_calloc(face->nbHoles, sizeof(__VN_NurbsCrv)));
    // One of the two pointers is null in any case, so the test fails only if the array for this
    // kind is missing. nbHoles is still 0 then, which keeps VN_faceDispose from walking records
    // that don't exist.
    if (!copy->holes && !copy->nurbsCurves) {
        VN_faceDispose(&copy);
        return nullptr;
    }

    // Set once the array exists, since VN_faceDispose uses it as the length.
    copy->nbHoles = face->nbHoles;
    for (int i = 0; i < face->nbHoles; ++i) {
        if (face->isSpline) {
            VN_splineInit(&copy->holes[i]);
            VN_splineTransfer(&face->holes[i], &copy->holes[i]);
        } else {
            VN_nurbsCrvInit(&copy->nurbsCurves[i], &face->nurbsCurves[i]);
        }
    }
    return copy;
}

void VN_faceDispose(VN_Face **slot)
{
    if (!slot || !*slot)
        return;

    // nbHoles serves both kinds, so whichever array exists has this many records.
    VN_Face *face = *slot;
    for (int i = 0; i < face->nbHoles; ++i) {
        if (face->holes)
            vn_splineRelease(&face->holes[i]);
        if (face->nurbsCurves)
            vn_nurbsCrvRelease(&face->nurbsCurves[i]);
    }
    // A NURBS face has an initialised contour as well, so this needs no test of the kind.
    vn_splineRelease(&face->contour);

    free(face->holes);
    free(face->nurbsCurves);
    free(face->name);
    free(face);
    *slot = nullptr;
}

VN_Spline *vn_faceSpline(VN_Face *face, int curve)
{
    // The pointer leads into the face and ends with it. The number of a hole isn't checked against
    // nbHoles.
    return curve < 0 ? &face->contour : &face->holes[curve];
}

// ---- Operations on all curves, the outer contour first

void VN_faceTouch(VN_Face *face)
{
    vn_eachFaceSpline(face, VN_splineTouch);
}

void VN_faceInverse(VN_Face *face)
{
    // Contour and holes are all reversed, so their directions relative to each other stay the
    // same.
    vn_eachFaceSpline(face, VN_splineInverse);
    vn_eachFaceNurbsCurve(face, VN_nurbsCrvInverse);
}

void VN_faceTransform(VN_Face *face, const float matrix[4][4])
{
    vn_eachFaceSpline(face, [&](VN_Spline *spline) { VN_splineTransform(spline, matrix); });
    vn_eachFaceNurbsCurve(face, [&](__VN_NurbsCrv *curve) { VN_nurbsCrvApplyMatrix(curve, matrix); });
}

void VN_faceTransferPoints(VN_Face *from, VN_Face *to)
{
    // The kind and the number of curves are read from `from` alone; `to` must already have
    // matching records.
    if (from->isSpline)
        for (int curve = -1; curve < from->nbHoles; ++curve)
            VN_splineTransferPoints(vn_faceSpline(from, curve), vn_faceSpline(to, curve));
    else
        for (int curve = 0; curve < from->nbHoles; ++curve)
            VN_nurbsCrvTransferPointsKnots(&from->nurbsCurves[curve], &to->nurbsCurves[curve]);
}

void VN_faceRandomize(VN_Face *face, const VN_Vector *amplitude, int passes, int taggedOnly)
{
    vn_eachFaceSpline(face, [&](VN_Spline *spline) {
        for (int i = 0; i < spline->nbKey; ++i)
            if (!taggedOnly || spline->keys[i].flags & VN_POINT_TAGGED)
                vn_jitter(spline->keys[i].position, *amplitude, passes);
        // The positions were changed directly in the keys, so the spline has to be touched
        // afterwards.
        VN_splineTouch(spline);
    });
    vn_eachFaceNurbsCurve(face, [&](__VN_NurbsCrv *curve) {
        for (int i = 0; i < curve->dir.noPoints; ++i)
            if (!taggedOnly || curve->points[i].flags & VN_POINT_TAGGED)
                vn_jitter(curve->points[i], *amplitude, passes);
        // The knots follow the distances between the points
        if (curve->uniformity == VN_KNOTS_CHORD_LENGTH || curve->uniformity == VN_KNOTS_CENTRIPETAL)
            VN_knotsCrvReparametrization(curve);
    });
}

int VN_faceDump(FILE *file, VN_Face *face, const char *title)
{
    // The name may be null, which %s doesn't allow.
    fprintf(file, "DUMP FACE\n---------\n%s\nname : \"%s\"\n", title, face->name ? face->name : "");
    vn_eachFaceNurbsCurve(face, [&](__VN_NurbsCrv *curve) {
        fprintf(file, "NURBS FACE\n");
        VN_nurbsCrvDump(file, curve);
    });
    return 0;
}
