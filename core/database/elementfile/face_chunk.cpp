/*
 * Reads and writes faces, whose contours are either splines or NURBS curves. Code 3 holds the
 * kind, and isSpline then decides which of the other codes apply: 1 and 2 for the contour and
 * holes made of splines, 4 for the NURBS curves. nbHoles is the length of whichever row is in use.
 */
#include <stdlib.h>

#include "core/database/elementfile/chunks.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"

// Contours of a face are stored by value and have no name.
static bool readContour(RecordReader &in, VN_Spline &contour)
{
    VN_Spline *spline = vn_splineBinaryRead(in);
    if (!spline)
        return false;

    // The callers only pass a contour without keys: the face's own one after a test, or a new item
    // of the row.
    VN_splineInit(&contour);
    VN_splineTransfer(spline, &contour);
    VN_splineDispose(&spline);
    return true;
}

static void readHoles(RecordReader &in, VN_Face *face)
{
    const int count = in.next<int16_t>();

    GrowingRow<VN_Spline> holes{count};
    while (holes.count < count && !in.ended)
        if (VN_Spline *hole = holes.next(); !hole || !readContour(in, *hole))
            break;

    face->holes = holes.items;
    // Taken from the row and not from count, as the file may end before all holes were read.
    face->nbHoles = int32_t(holes.count);
}

static void readNurbsContours(RecordReader &in, VN_Face *face)
{
    const int count = in.next<int16_t>();

    GrowingRow<__VN_NurbsCrv> curves{count};
    while (curves.count < count && !in.ended) {
        __VN_NurbsCrv *curve = curves.next();
        __VN_NurbsCrv *nurbs = curve ? vn_nurbsCrvBinaryRead(in) : nullptr;
        if (!nurbs)
            break;
        // The row stores curves by value, so its item is set up from the curve just read, which is
        // then disposed of.
        VN_nurbsCrvInit(curve, nurbs);
        VN_nurbsCrvDispose(&nurbs);
    }

    face->nurbsCurves = curves.items;
    face->nbHoles = int32_t(curves.count);
}

VN_Face *vn_faceBinaryRead(RecordReader &in)
{
    VN_Face *face = VN_faceAllocate();
    if (!face)
        return nullptr;

    eachField(in, RECORD_FACE, [&](int code) {
        // A face has one kind of contours. If a damaged file contains a second set, it is ignored.
        const bool hasContours = face->contour.keys || face->holes || face->nurbsCurves;
        switch (code) {
        case 1:
            if (face->isSpline && !face->contour.keys)
                readContour(in, face->contour);
            return true;
        case 2:
            if (face->isSpline && !face->holes)
                readHoles(in, face);
            return true;
        case 3: {
            // The kind must not change once there are contours, or the members already filled
            // would be taken for the other kind. The value is read in either case.
            const bool isSpline = in.next<int16_t>() != 0;
            if (!hasContours)
                face->isSpline = isSpline;
            return true;
        }
        case 4:
            if (!face->isSpline && !face->nurbsCurves)
                readNurbsContours(in, face);
            return true;
        }
        return false;
    });
    return face;
}

int vn_faceBinaryWrite(RecordWriter &out, VN_Face *face)
{
    // Files before 3.0 don't contain the kind: a face of NURBS curves is stored as an empty face of splines.
    bool hasSplines = true;
    eachField(out, RECORD_FACE, [&](int code) {
        if (code == 3) {
            hasSplines = face->isSpline;
            stored<int16_t>(out, face->isSpline);
        } else if (code == 1 && hasSplines) {
            vn_splineBinaryWrite(out, &face->contour);
        } else if (code == 2 && hasSplines) {
            // If the file has no code 3, a face of NURBS curves gets here too. Its nbHoles counts
            // curves, so with 3 of them the number of holes written is 0, not 3.
            const int holes = face->isSpline ? face->nbHoles : 0;
            stored<int16_t>(out, holes);
            for (int i = 0; i < holes; ++i)
                vn_splineBinaryWrite(out, &face->holes[i]);
        } else if (code == 4 && !face->isSpline) {
            stored<int16_t>(out, face->nbHoles);
            for (int i = 0; i < face->nbHoles; ++i)
                vn_nurbsCrvBinaryWrite(out, &face->nurbsCurves[i]);
        }
    });
    return 1;
}
