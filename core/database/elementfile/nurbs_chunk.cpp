/*
 * Reads and writes NURBS curves, composite curves and surfaces as records of numbered fields.
 * Reader and writer both go through eachField with the same record layout. Plain settings pass
 * through one switch template that serves both directions, while points, knots and nested curves
 * have a function for each. A surface holds composites and these hold curves, so the calls nest in
 * that order. After the last field, the curve and surface readers repair order, knots and range,
 * and empty the geometry if even computed knots are unusable.
 */
#include <algorithm>
#include <stdlib.h>

#include "core/database/elementfile/chunks.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/composite.h"
#include "core/system/read_file.h"

// --- control points and knots

static constexpr size_t plainSize = 32, markedSize = 36;

// Points have marks since 2.6.
static size_t pointBytes(float version)
{
    return version >= 2.6f ? markedSize : plainSize;
}

// The result may have fewer points than `count`, if the data ends early or memory runs out.
// Callers must therefore go by the count in the result.
static GrowingRow<VN_NurbsPoint> readPoints(RecordReader &in, int64_t count)
{
    const size_t size = pointBytes(in.version);
    GrowingRow<VN_NurbsPoint> points{count};
    eachRow(in, count, size, [&](const unsigned char *cursor, int64_t) {
        VN_NurbsPoint *point = points.next();
        if (!point)
            return;
        // Each read moves the cursor on, so these statements must keep the order of the file: four
        // doubles make 32 bytes, and the mark adds 4.
        point->x = readNumber<double>(cursor);
        point->y = readNumber<double>(cursor);
        point->z = readNumber<double>(cursor);
        point->w = readNumber<double>(cursor);
        point->flags = size == markedSize ? readNumber<uint32_t>(cursor) : 0;
    });
    return points;
}

// Counterpart of readPoints. The version of the output decides on the size, so marks are lost when
// writing for a version before 2.6.
static void writePoints(RecordWriter &out, const VN_NurbsPoint *points, int64_t count)
{
    const size_t size = pointBytes(out.version);
    eachRow(out, count, size, [&](unsigned char *cursor, int64_t i) {
        writeNumber<double>(cursor, points[i].x);
        writeNumber<double>(cursor, points[i].y);
        writeNumber<double>(cursor, points[i].z);
        writeNumber<double>(cursor, points[i].w);
        if (size == markedSize)
            writeNumber<uint32_t>(cursor, points[i].flags);
    });
}

// Replaces the knots of `dir`. Their number is what block() reports as read, not what the file
// announces, so that noKnots matches the array when the file is cut.
static void readKnots(RecordReader &in, VN_NurbsDir &dir)
{
    int64_t nbRead;
    free(dir.knots);
    dir.knots = in.block<double>(in.next<int32_t>(), &nbRead);
    dir.noKnots = int32_t(nbRead);
}

static void writeKnots(RecordWriter &out, const VN_NurbsDir &dir)
{
    out.write<int32_t>(dir.noKnots);
    out.write(dir.knots, dir.noKnots);
}

// Corrects the knots and their range, which must match the number of points for an evaluation. False: the knots can't
// be used. Directions with few points may have no knots yet.
static bool makeUsable(VN_NurbsDir &dir)
{
    // An order below 2, such as 0, is raised to that of a polyline. The comparisons with the
    // number of points below depend on it.
    dir.order = std::max(dir.order, 2);
    // With order 4 and 3 points there is nothing to evaluate yet. The knots are dropped, and the
    // result is true so that callers don't try to compute new ones.
    if (dir.noPoints < dir.order) {
        free(dir.knots);
        dir.knots = nullptr;
        dir.noKnots = 0;
        return true;
    }

    // Some programs write one more knot at each end, which has no influence.
    if (!dir.closed && dir.knots && dir.noKnots == dir.noPoints + dir.order) {
        // Order 4 and 5 points: 9 knots become 7, and entries 1 to 7 move to 0 to 6. The count
        // must be lowered first, because the copy uses it. Copying forwards is correct here, as
        // the target lies before the source.
        dir.noKnots -= 2;
        std::copy_n(dir.knots + 1, dir.noKnots, dir.knots);
    }

    // If only the range is wrong, it is computed from the knots.
    if (!vn_nurbsKnotsUsable(dir))
        return false;
    if (!vn_nurbsDirValid(&dir))
        vn_nurbsDirSetRange(&dir);
    return true;
}

// Missing knots are computed from the points. If the points are infinite or too large, this fails, and the curve or
// surface is emptied.
static void dropUnlessValid(VN_NurbsDir &dir, VN_NurbsDir &other, VN_NurbsPoint *&points)
{
    // A direction is lost if it has enough points for its order but still no valid knots and
    // range. One with too few points isn't lost, since it may do without knots.
    const auto isLost = [](const VN_NurbsDir &one) {
        return one.noPoints >= one.order && !vn_nurbsDirValid(&one);
    };
    if (other.noPoints < other.order || (!isLost(dir) && !isLost(other)))
        return;

    // For a curve both references name the same direction, so this runs twice on it. Setting the
    // pointer to null makes the second free harmless.
    for (VN_NurbsDir *lost : {&dir, &other}) {
        free(lost->knots);
        lost->knots = nullptr;
        lost->noKnots = lost->noPoints = lost->closed = 0;
    }
    free(points);
    points = nullptr;
    // There is no return value, so this flag is how the loss becomes known.
    vn_fileWasCut = true;
}

// --- curves

template <class Io>
static bool curveField(Io &io, int code, __VN_NurbsCrv *curve)
{
    // Io is a RecordReader or a RecordWriter, so a field added here is read and written with the
    // same width. Codes 2 and 4 are left to the callers, because their arrays need different code
    // for each direction. An unknown code gives false.
    switch (code) {
    case 1:
        return stored<int32_t>(io, curve->dir.order);
    case 3:
        return stored<int16_t>(io, curve->dir.closed);
    case 5:
        return stored<double>(io, curve->dir.start) && stored<double>(io, curve->dir.end);
    case 6:
        return stored<int32_t>(io, curve->noStep);
    case 7:
        return stored<int32_t>(io, curve->curveDraw);
    // Both codes have the low byte 8, so they are the same field under two codes.
    case 8:
    case 0x0208:
        return stored<int16_t>(io, curve->pathKeys);
    case 0x0209:
        return stored<int16_t>(io, curve->dir.countsBack);
    }
    return false;
}

// Null means that the curve couldn't be allocated. Damaged data still gives a curve, possibly
// without points. The caller owns it.
__VN_NurbsCrv *vn_nurbsCrvBinaryRead(RecordReader &in)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    if (!curve)
        return nullptr;

    eachField(in, RECORD_NURBS_CURVE, [&](int code) {
        if (code == 2) {
            const GrowingRow<VN_NurbsPoint> points = readPoints(in, in.next<int32_t>());
            // The array is replaced, not appended to, and the curve keeps the one that readPoints
            // made without copying it.
            free(curve->points);
            curve->points = points.items;
            curve->dir.noPoints = int32_t(points.count);
        } else if (code == 4) {
            stored<int32_t>(in, curve->uniformity);
            readKnots(in, curve->dir);
        } else {
            return curveField(in, code, curve);
        }
        return true;
    });

    // This has to wait for the last field: order, points, knots and range come from separate
    // fields, and each check compares several of them.
    if (!makeUsable(curve->dir)) {
        VN_knotsCrvReparametrization(curve);
        dropUnlessValid(curve->dir, curve->dir, curve->points);
    }
    return curve;
}

int vn_nurbsCrvBinaryWrite(RecordWriter &out, __VN_NurbsCrv *curve)
{
    eachField(out, RECORD_NURBS_CURVE, [&](int code) {
        if (code == 2) {
            out.write<int32_t>(curve->dir.noPoints);
            writePoints(out, curve->points, curve->dir.noPoints);
        } else if (code == 4) {
            out.write<int32_t>(curve->uniformity);
            writeKnots(out, curve->dir);
        } else {
            // The result isn't needed: the codes come from the layout of the version being
            // written.
            curveField(out, code, curve);
        }
    });
    return !ferror(out.file);
}

// --- composite curves

VN_NurbsCompCrv *vn_nurbsCompCrvBinaryRead(RecordReader &in)
{
    // Zeroed memory matters: the null list shows below that no curves have been read yet, and a
    // composite without a curve field has the count 0.
    auto *composite = static_cast<VN_NurbsCompCrv *>(VN_calloc(1, sizeof(VN_NurbsCompCrv)));
    if (!composite)
        return nullptr;

    eachField(in, RECORD_COMPOSITE_CURVE, [&](int code) {
        if (code == 1)
            return stored<int16_t>(in, composite->boundary);
        if (code != 2)
            return skipWithLength(in, code);
        // A second list of curves ends the reading, since storing it would lose the first one.
        if (composite->curves)
            return false;

        const int32_t count = in.next<int32_t>();
        GrowingRow<__VN_NurbsCrv *> curves{count};
        // A negative count reads nothing. The check of `ended` keeps a huge count in a cut file
        // from producing empty curves until memory is used up.
        while (curves.count < count && !in.ended) {
            __VN_NurbsCrv *curve = vn_nurbsCrvBinaryRead(in);
            if (!curve || !curves.add(curve)) {
                // This curve didn't get into the list, so nobody else would free it. The ones
                // added before are kept.
                VN_nurbsCrvDispose(&curve);
                break;
            }
        }
        composite->curves = curves.items;
        composite->count = int32_t(curves.count);
        return true;
    });
    return composite;
}

int vn_nurbsCompCrvBinaryWrite(RecordWriter &out, VN_NurbsCompCrv *composite)
{
    if (!composite)
        return 1;

    eachField(out, RECORD_COMPOSITE_CURVE, [&](int code) {
        if (code == 1) {
            stored<int16_t>(out, composite->boundary);
        } else {
            out.write<int32_t>(composite->count);
            for (int i = 0; i < composite->count; ++i)
                vn_nurbsCrvBinaryWrite(out, composite->curves[i]);
        }
    });
    // The results of the single curves can be ignored above, because the error state of a stream
    // remains set until it is cleared.
    return !ferror(out.file);
}

// --- surfaces

template <class Io>
static bool surfaceField(Io &io, int code, VN_NurbsSrf *srf)
{
    // Like curveField, for both directions of transfer. Where a field has values for both
    // directions of the surface, u comes before v. Grid, knots, trims and projected curves are
    // left to the callers.
    switch (code) {
    case 1:
        return stored<int32_t>(io, srf->uDir.order) && stored<int32_t>(io, srf->vDir.order);
    case 3:
        return stored<int16_t>(io, srf->uDir.closed) && stored<int16_t>(io, srf->vDir.closed);
    case 5:
        return stored<double>(io, srf->uDir.start) && stored<double>(io, srf->uDir.end) &&
               stored<double>(io, srf->vDir.start) && stored<double>(io, srf->vDir.end);
    case 6:
        return stored<int16_t>(io, srf->autoBorder);
    case 8:
        return stored<int32_t>(io, srf->uNoStep);
    case 9:
        return stored<int32_t>(io, srf->vNoStep);
    case 10:
        return stored<int32_t>(io, srf->uCurveDraw);
    case 11:
        return stored<int32_t>(io, srf->vCurveDraw);
    case 12:
        return stored<int16_t>(io, srf->uStartCap);
    case 13:
        return stored<int16_t>(io, srf->uEndCap);
    case 14:
        return stored<int16_t>(io, srf->vStartCap);
    case 15:
        return stored<int16_t>(io, srf->vEndCap);
    case 16:
        return stored<int32_t>(io, srf->uOption);
    case 17:
        return stored<int32_t>(io, srf->vOption);
    case 18:
        return stored<int16_t>(io, srf->approxMethod);
    case 19:
        return stored<int16_t>(io, srf->approxViewDependent);
    case 20:
        return stored<float>(io, srf->approxSpatialLength);
    case 21:
        return stored<float>(io, srf->approxCurvatureDistance);
    case 22:
        return stored<float>(io, srf->approxCurvatureAngle);
    case 23:
        return stored<int16_t>(io, srf->approxMinSubdiv);
    case 24:
        return stored<int16_t>(io, srf->approxMaxSubdiv);
    case 25:
        return stored<int16_t>(io, srf->approxUseSubdiv);
    case 0x041B:
        return stored<int16_t>(io, srf->uDir.countsBack) && stored<int16_t>(io, srf->vDir.countsBack);
    }
    return false;
}

static void readGrid(RecordReader &in, VN_NurbsSrf *srf)
{
    const int64_t u = std::max(in.next<int32_t>(), 0), v = std::max(in.next<int32_t>(), 0);
    // The product must fit into the 32 bits of noPoints. For 50000 by 50000, INT32_MAX / v is
    // 42949, which is less than u, so no points are read.
    const GrowingRow<VN_NurbsPoint> points = readPoints(in, v > 0 && u > INT32_MAX / v ? 0 : u * v);

    // If the file was cut, only complete rows are used.
    const int rows = u > 0 ? int(points.count / u) : 0;
    free(srf->points);
    srf->points = points.items;
    // A row has u points. If 14 points of a grid with u = 4 and v = 5 were read, 3 rows remain and
    // noPoints is 12; the last 2 points stay unused in the array. Without a complete row, both
    // directions become 0.
    srf->vDir.noPoints = rows;
    srf->uDir.noPoints = rows > 0 ? int(u) : 0;
    srf->noPoints = srf->uDir.noPoints * rows;
}

static void readComposites(RecordReader &in, VN_NurbsCompCrv **&list, int32_t &count)
{
    const int32_t wanted = in.next<int32_t>();
    if (list)
        return;

    GrowingRow<VN_NurbsCompCrv *> composites{wanted};
    while (composites.count < wanted && !in.ended) {
        VN_NurbsCompCrv *composite = vn_nurbsCompCrvBinaryRead(in);
        if (!composite || !composites.add(composite)) {
            VN_nurbsCompDispose(&composite);
            break;
        }
    }
    list = composites.items;
    count = int32_t(composites.count);
}

VN_NurbsSrf *vn_nurbsSrfBinaryRead(RecordReader &in)
{
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    if (!srf)
        return nullptr;

    eachField(in, RECORD_NURBS_SURFACE, [&](int code) {
        switch (code) {
        case 2:
            readGrid(in, srf);
            return true;
        case 4:
            stored<int32_t>(in, srf->uniformity);
            readKnots(in, srf->uDir);
            readKnots(in, srf->vDir);
            return true;
        case 7:
            readComposites(in, srf->trims, srf->noTrims);
            return true;
        case 0xFF1A:
            // The length must be consumed to reach the list, but isn't used. Apart from it, both
            // codes have the same content.
            in.next<int32_t>(); // length of the projected curves
            [[fallthrough]];
        case 0x1A:
            readComposites(in, srf->projs, srf->noProjs);
            return true;
        }
        return surfaceField(in, code, srf);
    });

    // Both calls are made before the test, because || would skip the repair of v when u is
    // unusable.
    const bool isUsableInU = makeUsable(srf->uDir), isUsableInV = makeUsable(srf->vDir);
    if (!isUsableInU || !isUsableInV) {
        VN_knotsSrfReparametrization(srf);
        dropUnlessValid(srf->uDir, srf->vDir, srf->points);
        // dropUnlessValid resets the directions but doesn't know the total, which must remain
        // their product.
        srf->noPoints = srf->uDir.noPoints * srf->vDir.noPoints;
    }

    // The index is the side number that VN_nurbsSrfForceCapping gets, so v must come before u. A
    // closed direction has no open ends, and its caps are skipped.
    const int16_t capped[] = {srf->vStartCap, srf->vEndCap, srf->uStartCap, srf->uEndCap}; // by side
    for (int side = 0; side < 4 && srf->noPoints > 0; ++side)
        if (capped[side] && !(side < 2 ? srf->vDir : srf->uDir).closed)
            VN_nurbsSrfForceCapping(srf, side, VN_CAP_AT_MEAN);
    return srf;
}

// The size of a curve's record in the file, which is written before the projected curves.
static int64_t compositeBytes(const VN_NurbsCompCrv *composite, float version, bool tagged)
{
    if (!composite)
        return 0;
    // A curve takes 44 bytes without its points and knots, and 2 more since countsBack is stored.
    const int64_t codes = int64_t(recordCodes(recordLayout(RECORD_NURBS_CURVE), version).size());
    // The 44 bytes are 32 of plain settings, the number of points, the uniformity and the number
    // of knots. Tags add 2 bytes per field and 2 per record: with 9 codes, 46 + 20 = 66.
    const int64_t settings = (codes > 8 ? 46 : 44) + (tagged ? 2 * codes + 2 : 0);
    // Boundary (2) and number of curves (4); the tags of two fields add 2 * 2 + 2.
    int64_t bytes = 6 + (tagged ? 6 : 0);
    for (int i = 0; i < composite->count; ++i) {
        const VN_NurbsDir &dir = composite->curves[i]->dir;
        // A tagged curve of 9 codes with 4 points and 6 knots takes 66 + 144 + 48 = 258 bytes, and
        // a composite with just this curve 270. Changes to the fields of a curve must be repeated
        // here.
        bytes += settings + 36 * int64_t(dir.noPoints) + 8 * int64_t(dir.noKnots);
    }
    return bytes;
}

static void writeComposites(RecordWriter &out, VN_NurbsCompCrv **list, int32_t count)
{
    out.write<int32_t>(count);
    for (int i = 0; i < count; ++i)
        vn_nurbsCompCrvBinaryWrite(out, list[i]);
}

int vn_nurbsSrfBinaryWrite(RecordWriter &out, VN_NurbsSrf *srf)
{
    eachField(out, RECORD_NURBS_SURFACE, [&](int code) {
        switch (code) {
        case 2:
            out.write<int32_t>(srf->uDir.noPoints);
            out.write<int32_t>(srf->vDir.noPoints);
            writePoints(out, srf->points, srf->noPoints);
            break;
        case 4:
            out.write<int32_t>(srf->uniformity);
            writeKnots(out, srf->uDir);
            writeKnots(out, srf->vDir);
            break;
        case 7:
            writeComposites(out, srf->trims, srf->noTrims);
            break;
        case 0xFF1A: {
            // Starts with the 4 bytes of the count that writeComposites puts before the curves.
            int64_t bytes = 4;
            for (int i = 0; i < srf->noProjs; ++i)
                bytes += compositeBytes(srf->projs[i], out.version, out.tagged);
            stored<int32_t>(out, bytes);
            writeComposites(out, srf->projs, srf->noProjs);
            break;
        }
        default:
            surfaceField(out, code, srf);
        }
    });
    return !ferror(out.file);
}
