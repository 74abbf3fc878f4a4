#include <algorithm>
#include <stdlib.h>
#include <utility>
#include <vector>

#include "core/geometry/digest.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/trim/composite.h"
#include "core/system/vector.h"
#include "draw/geometry.h"
#include "draw/pick_piece.h"
#include "platform/gl/gl.h"
#include "platform/gl/point_arrays.h"

// Draws NURBS curves and surfaces, and finds the part under the pointer

// --- curves

static std::vector<VN_Vector> makeSamples(const __VN_NurbsCrv &curve)
{
    std::vector<VN_Vector> samples;
    for (const double u : vn_nurbsShownParams(curve.dir, curve.noStep)) {
        const VN_Dvector position = VN_nurbsCrvValue(&curve, u);
        samples.push_back({float(position.x), float(position.y), float(position.z)});
    }
    return samples;
}

// Samples of a curve, from a cache of some thousand curves: sampling is slow, and all views and later pictures need the
// same samples. The reference is valid until the next call
static const std::vector<VN_Vector> &samplesOf(const __VN_NurbsCrv &curve)
{
    struct CachedSamples {
        uint64_t madeFrom = 0;
        std::vector<VN_Vector> samples;
    };
    static std::vector<CachedSamples> cache(1 << 12);
    static const std::vector<VN_Vector> none;
    if (!curve.points || !vn_nurbsDirValid(&curve.dir))
        return none;

    vn_Digest digest;
    digest.addNurbs(curve);
    digest.add(curve.dir.start);
    digest.add(curve.dir.end);
    CachedSamples &kept = cache[digest.value() / 2 % cache.size()]; // the last bit of a digest is always set
    if (std::exchange(kept.madeFrom, digest.value()) != digest.value())
        kept.samples = makeSamples(curve);
    return kept.samples;
}

void VN_nurbsCrvDraw(__VN_NurbsCrv *curve)
{
    if (const std::vector<VN_Vector> &samples = samplesOf(*curve); !samples.empty())
        gl::drawline({&samples[0].x, samples.size(), sizeof samples[0]});
}

void vn_nurbsCrvDrawModified(const __VN_NurbsCrv *curve)
{
    const std::vector<VN_Vector> &samples = samplesOf(*curve);
    const std::vector<double> params =
        samples.empty() ? std::vector<double>() : vn_nurbsShownParams(curve->dir, curve->noStep);
    for (size_t i = 1; i < params.size(); ++i) {
        const vn_NurbsSpan span(curve->dir, (params[i - 1] + params[i]) / 2);
        bool isModified = false;
        for (int k = 0; k < span.order; ++k)
            isModified |=
                curve->points[vn_wrapped(span.first + k, curve->dir.noPoints)].flags & VN_NURBSPT_MODIFIED;
        if (!isModified)
            continue;
        gl::bgnline();
        gl::v3f(&samples[i - 1].x);
        gl::v3f(&samples[i].x);
        gl::endline();
    }
}

int VN_nurbsCrvHit(__VN_Grafport *view, __VN_NurbsCrv *curve, const float matrix[4][4], int *hit)
{
    const std::vector<VN_Vector> &samples = samplesOf(*curve);
    const int piece = vn_pickPiece(view, matrix, int(samples.size()) - 1, [&](int piece) {
        gl::bgnline();
        gl::v3f(&samples[piece].x);
        gl::v3f(&samples[piece + 1].x);
        gl::endline();
    });
    if (piece < 0)
        return 0;

    *hit = piece;
    return 1;
}

// --- surfaces

// Draws every stride-th control point, and the first one again if the leg closes
static void drawLeg(const VN_NurbsPoint *points, int count, int stride, bool closed)
{
    gl::bgnline();
    for (int i = 0; i < count + closed; ++i) {
        const VN_Dvector at = vn_cartesian(points[int64_t(i % count) * stride]);
        gl::v3d(&at.x);
    }
    gl::endline();
}

void VN_nurbsSrfDrawControlMesh(VN_NurbsSrf *srf)
{
    const int columns = srf->uDir.noPoints, rows = srf->vDir.noPoints;
    for (int row = 0; srf->points && row < rows; ++row)
        drawLeg(srf->points + int64_t(row) * columns, columns, /*stride=*/1, srf->uDir.closed);
    for (int column = 0; srf->points && column < columns; ++column)
        drawLeg(srf->points + column, rows, columns, srf->vDir.closed);
}

static void refreshLines(VN_NurbsSrf *srf)
{
    if (!srf->lines || srf->flags & (VN_NURBS_STALE | VN_NURBS_NEW_LINES))
        VN_nurbSrfUpdateLines(srf);
}

void VN_nurbsSrfDraw(VN_NurbsSrf *srf, int)
{
    refreshLines(srf);
    std::vector<VN_Vector> points;
    for (int i = 0; i < srf->noLines; ++i) {
        const VN_NurbsLine &line = srf->lines[i];
        points.resize(size_t(line.noPoints));
        for (size_t k = 0; k < points.size(); ++k)
            points[k] = {float(line.points[k].x), float(line.points[k].y), float(line.points[k].z)};
        if (!points.empty())
            gl::drawline({&points[0].x, points.size(), sizeof points[0]});
    }
}

int VN_nurbsSrfHit(__VN_Grafport *view, VN_NurbsSrf *srf, const float matrix[4][4], int *hit)
{
    refreshLines(srf);
    std::vector<const VN_NurbsLinePoint *> pieces; // their first points; null after the end of a line
    for (int i = 0; i < srf->noLines; ++i)
        for (int point = 1; point <= srf->lines[i].noPoints; ++point)
            pieces.push_back(point < srf->lines[i].noPoints ? &srf->lines[i].points[point - 1] : nullptr);
    const int index = vn_pickPiece(view, matrix, int(pieces.size()), [&](int piece) {
        const VN_NurbsLinePoint *point = pieces[size_t(piece)];
        if (!point)
            return;
        gl::bgnline();
        gl::v3d(&point[0].x);
        gl::v3d(&point[1].x);
        gl::endline();
    });
    if (index < 0)
        return 0;

    *hit = index;
    return 1;
}

// ---- Finding the line of a hit

// The part of a trim to which the picked point belongs, counted without the parts on the border; -1: none
static int trimPieceAt(VN_NurbsSrf *srf, int trim, const VN_NurbsLinePoint &picked)
{
    int count = 0, nearest = -1;
    __VN_NurbsCrv **pieces = VN_nurbsTrimRemvPtsOnBorder(srf, &count);
    double least = INFINITY;
    for (int i = 0; pieces && i < count; ++i) {
        const bool isWhole = pieces[i]->auxWord == trim;
        for (int k = 0; k < pieces[i]->dir.noPoints; ++k) {
            const VN_NurbsPoint &point = pieces[i]->points[k];
            const double distance = isWhole ? -1.0 : std::hypot(point.x - picked.u, point.y - picked.v);
            if ((isWhole || int(point.flags) == trim) && distance < least) {
                least = distance;
                nearest = i;
            }
        }
        VN_nurbsCrvDispose(&pieces[i]);
    }
    free(pieces);
    return nearest;
}

// Whether the piece from a to b runs along the start or the end of the direction, and doesn't just begin there
static bool runsAlongEnd(double a, double b, const VN_NurbsDir &dir)
{
    return std::fabs(a - b) < NURBS_SAME &&
           (std::fabs(a - dir.start) < NURBS_SAME || std::fabs(a - dir.end) < NURBS_SAME);
}

void VN_nurbsSrfIndHit(VN_NurbsSrf *srf, int hit, int alongLine, int *kind, int *curve, double *param)
{
    refreshLines(srf);
    *kind = VN_LINE_NONE;
    const VN_NurbsLine *line = srf->lines, *end = line + srf->noLines;
    for (; line != end && hit >= line->noPoints; ++line)
        hit -= line->noPoints;
    if (line == end || hit < 0)
        return;

    // A trim along the border counts as the border line, which has constant u or v.
    const VN_NurbsLinePoint &point = line->points[hit],
                            &next = line->points[std::min(hit + 1, line->noPoints - 1)];
    *kind = line->kind;
    if (line->kind == VN_LINE_TRIM && runsAlongEnd(point.u, next.u, srf->uDir))
        *kind = VN_LINE_CONSTANT_U;
    else if (line->kind == VN_LINE_TRIM && runsAlongEnd(point.v, next.v, srf->vDir))
        *kind = VN_LINE_CONSTANT_V;

    if (*kind == VN_LINE_TRIM)
        *curve = trimPieceAt(srf, line->curve, point);
    else if (*kind == VN_LINE_PROJECTED)
        *curve = line->curve;
    else
        *param = (*kind == VN_LINE_CONSTANT_U) != (alongLine != 0) ? point.u : point.v;
}

void vn_trmSrfHitInd(VN_NurbsSrf *srf, int hit, int alongLine, int *kind, int *curve, double *param)
{
    if (srf->noTrims > 0)
        VN_nurbsSrfIndHit(srf, hit, alongLine, kind, curve, param);
    else
        *kind = VN_LINE_NONE;
}
