/*
 * Writes NURBS curves and surfaces to an open file as readable text. A curve is printed as its
 * direction with the knots, then its points; a surface has two directions, a grid of points, and
 * then its trim and projected curves, which go through the same curve dump. Neither the file nor
 * the shape is checked for null.
 */
#include <inttypes.h>

#include "core/geometry/nurbs.h"
#include "core/geometry/trim/composite.h"

static void dumpDirection(FILE *file, const VN_NurbsDir &dir)
{
    fprintf(file, "   order = %d\n   noPoints = %d\n   noKnots = %d", dir.order, dir.noPoints, dir.noKnots);
    for (int i = 0; i < dir.noKnots; ++i) {
        // Starts a new row before knots 0, 8, 16 and so on; without knots, no row is begun.
        if (i % 8 == 0)
            fputs("\n      ", file);
        fprintf(file, "%6g  ", dir.knots[i]);
    }
    fprintf(file, "\n   start = %g\n   end = %g\n   closed = %d\n\n", dir.start, dir.end, dir.closed);
}

void VN_nurbsCrvDump(FILE *file, const __VN_NurbsCrv *curve)
{
    fprintf(file, "address:    0x%" PRIxPTR "\nDir\n", reinterpret_cast<uintptr_t>(curve));
    dumpDirection(file, curve->dir);
    fprintf(file, "uniformity = %d\nrational   = %d\n\n", curve->uniformity, curve->rational);

    for (int i = 0; i < curve->dir.noPoints; ++i) {
        const VN_NurbsPoint &point = curve->points[i];
        // Coordinates appear as stored, multiplied by the weight: a point at x = 2 with weight 3
        // prints 6, and 3 as its weight.
        fprintf(file, "   %3d:\t%14g %14g %14g %14g %d\n", i, point.x, point.y, point.z, point.w,
                int32_t(point.flags));
    }
    fputs("\n", file);
    // Hands the text to the system at once, so that it isn't lost if the program crashes later.
    fflush(file);
}

static void dumpCurves(FILE *file, const VN_NurbsCompCrv *composite)
{
    for (int i = 0; i < composite->count; ++i)
        VN_nurbsCrvDump(file, composite->curves[i]);
}

void VN_nurbsSrfDump(FILE *file, const VN_NurbsSrf *srf)
{
    fprintf(file, "address:    0x%" PRIxPTR "\nU Dir\n", reinterpret_cast<uintptr_t>(srf));
    dumpDirection(file, srf->uDir);
    fputs("V Dir\n", file);
    dumpDirection(file, srf->vDir);
    fprintf(file, "u noStep = %d\nv noStep = %d\nu Curve draw = %d\nv Curve draw = %d\n", srf->uNoStep,
            srf->vNoStep, srf->uCurveDraw, srf->vCurveDraw);
    fprintf(file, "uniformity = %d\nautoBorder = %d\nrational   = %d\n\nnoPoints = %d\n", srf->uniformity,
            srf->autoBorder, srf->rational, srf->noPoints);

    for (int i = 0; i < srf->noPoints; ++i) {
        const VN_NurbsPoint &point = srf->points[i];
        // Points are stored with u running fastest. With 5 points in u, point 7 is printed as 2 1.
        fprintf(file, "   %3d %3d:\t%14g %14g %14g %14g\n", i % srf->uDir.noPoints, i / srf->uDir.noPoints,
                point.x, point.y, point.z, point.w);
    }
    fputs("\n", file);

    for (int i = 0; i < srf->noTrims; ++i) {
        fprintf(file, "Trim curve #%d,\n", i);
        if (srf->trims[i]->boundary)
            fputs("Curve is a Boundary\n", file);
        dumpCurves(file, srf->trims[i]);
    }
    for (int i = 0; i < srf->noProjs; ++i) {
        fprintf(file, "Projected curve #%d,\n", i);
        dumpCurves(file, srf->projs[i]);
    }
    fflush(file);
}
