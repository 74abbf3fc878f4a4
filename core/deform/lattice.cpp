/*
 * Creates, copies, compares, scales, blends and randomizes lattices, which are grids of nx by ny
 * by nz points in a box. Points and flags are two parallel arrays in which z runs fastest and x
 * slowest. The three counts fix the length of both, so functions that take two lattices compare
 * the counts before they touch the arrays. A lattice owns its arrays, and VN_latticeDispose frees
 * them with it.
 */
#include "core/deform/lattice.h"

#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <string.h>
#include <tuple>
#include <utility>
#include <vector>

#include "core/geometry/point_flag.h"
#include "core/model/scaling.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

static size_t nbPoints(const VN_Lattice &lattice)
{
    // The first factor is converted, so the whole product is computed as size_t and not as int.
    return size_t(lattice.nx) * lattice.ny * lattice.nz;
}

static bool sameCounts(const VN_Lattice &a, const VN_Lattice &b)
{
    return a.nx == b.nx && a.ny == b.ny && a.nz == b.nz;
}

static bool allocatePoints(VN_Lattice *lattice)
{
    // Overwrites both pointers without freeing them, so it is only for a lattice that has no
    // arrays of its own yet. If one allocation fails, the other array is left for
    // VN_latticeDispose.
    const size_t count = nbPoints(*lattice);
    lattice->points = static_cast<VN_Vector *>(VN_calloc(count, sizeof(VN_Vector)));
    lattice->flags = static_cast<uint16_t *>(VN_calloc(count, sizeof(uint16_t)));
    return lattice->points && lattice->flags;
}

// Gives a flat side of the box some extent, since cells must not have size 0.
static void widenFlatSide(float &lower, float &upper)
{
    // A side from 2 to 2 becomes 1.995 to 2.005.
    if (std::fabs(upper - lower) < 0.0001f) {
        lower -= 0.005f;
        upper += 0.005f;
    }
}

VN_Lattice *VN_latticeInitialize(int nx, int ny, int nz, VN_LatInterp ix, VN_LatInterp iy, VN_LatInterp iz,
                                 VN_Vector lower, VN_Vector upper)
{
    // Each axis needs two points, as the cell size is divided by the count minus 1.
    if (nx < 2 || ny < 2 || nz < 2)
        return nullptr;

    VN_Lattice *lattice = static_cast<VN_Lattice *>(VN_calloc(1, sizeof(VN_Lattice)));
    if (!lattice)
        return nullptr;

    lattice->active = 1;
    lattice->nx = nx;
    lattice->ny = ny;
    lattice->nz = nz;
    lattice->interpX = ix;
    lattice->interpY = iy;
    lattice->interpZ = iz;

    // Must come before the box and the cell size, which are both taken from the widened sides.
    widenFlatSide(lower.x, upper.x);
    widenFlatSide(lower.y, upper.y);
    widenFlatSide(lower.z, upper.z);
    lattice->boxMin = lower;
    lattice->boxMax = upper;
    // There is one cell less than points: 4 points from 0 to 6 are 2 apart.
    lattice->cell = {(upper.x - lower.x) / (nx - 1), (upper.y - lower.y) / (ny - 1),
                     (upper.z - lower.z) / (nz - 1)};

    if (!allocatePoints(lattice)) {
        VN_latticeDispose(&lattice);
        return nullptr;
    }

    VN_latticeReset(lattice);
    return lattice;
}

VN_Lattice *VN_latticeCopy(VN_Lattice *lattice)
{
    VN_Lattice *copy = lattice ? static_cast<VN_Lattice *>(VN_calloc(1, sizeof(VN_Lattice))) : nullptr;
    if (!copy)
        return nullptr;

    *copy = *lattice;
    // At this moment the copy still points to the arrays of the source. Both pointers are replaced
    // even if an allocation fails, so disposing of the copy can't free the source's arrays.
    if (!allocatePoints(copy)) {
        VN_latticeDispose(&copy);
        return nullptr;
    }
    vn_latticeCopyPoints(copy, lattice);
    return copy;
}

bool vn_latticesEqual(const VN_Lattice &a, const VN_Lattice &b)
{
    const auto settings = [](const VN_Lattice &one) {
        return std::tuple(one.active, one.nx, one.ny, one.nz, one.interpX, one.interpY, one.interpZ);
    };
    // The settings include the counts and are compared first, so memcmp reads arrays of the same
    // length. It compares bits, so 0 and -0 count as different.
    return settings(a) == settings(b) && memcmp(a.points, b.points, nbPoints(a) * sizeof(VN_Vector)) == 0 &&
           memcmp(a.flags, b.flags, nbPoints(a) * sizeof(uint16_t)) == 0 &&
           memcmp(&a.boxMin, &b.boxMin, sizeof a.boxMin) == 0 &&
           memcmp(&a.boxMax, &b.boxMax, sizeof a.boxMax) == 0;
}

void VN_latticeReset(VN_Lattice *lattice)
{
    VN_Vector *point = lattice->points;

    // Adds up the cell size instead of multiplying, since stored lattices were computed so, and must match to the last
    // bit.
    float x = lattice->boxMin.x;
    for (int i = 0; i < lattice->nx; ++i, x += lattice->cell.x) {
        float y = lattice->boxMin.y;
        for (int j = 0; j < lattice->ny; ++j, y += lattice->cell.y) {
            float z = lattice->boxMin.z;
            for (int k = 0; k < lattice->nz; ++k, z += lattice->cell.z)
                *point++ = {x, y, z};
        }
    }

    // `point` is now behind the last point, so the difference is the number of points.
    memset(lattice->flags, 0, (point - lattice->points) * sizeof(uint16_t));
}

void vn_latticeScale(VN_Lattice *lattice, VN_Vector factor, VN_Vector offset)
{
    // If an axis is mirrored, the order of the points along it is reversed, since a grid always runs upwards.
    const int counts[] = {lattice->nx, lattice->ny, lattice->nz};
    const auto sourceAlong = [&](int axis, int i) {
        // With 4 points on a mirrored axis, place 0 takes point 3.
        return size_t((&factor.x)[axis] < 0 ? counts[axis] - 1 - i : i);
    };
    // Reads from copies, since on a mirrored axis the second half would otherwise read points that
    // were already overwritten.
    const std::vector<VN_Vector> points(lattice->points, lattice->points + nbPoints(*lattice));
    const std::vector<uint16_t> flags(lattice->flags, lattice->flags + nbPoints(*lattice));
    size_t next = 0;
    for (int i = 0; i < counts[0]; ++i)
        for (int j = 0; j < counts[1]; ++j)
            for (int k = 0; k < counts[2]; ++k, ++next) {
                // The same order as in the arrays: with counts 3, 4 and 5, point (1, 2, 3) is at
                // (1 * 4 + 2) * 5 + 3 = 33.
                const size_t from =
                    (sourceAlong(0, i) * size_t(counts[1]) + sourceAlong(1, j)) * size_t(counts[2]) +
                    sourceAlong(2, k);
                lattice->points[next] = vn_scaleTimes(points[from], factor) + offset;
                lattice->flags[next] = flags[from];
            }

    lattice->boxMin = vn_scaleTimes(lattice->boxMin, factor) + offset;
    lattice->boxMax = vn_scaleTimes(lattice->boxMax, factor) + offset;
    lattice->cell = vn_scaleTimes(lattice->cell, factor);
    // A box from 1 to 3 scaled by -2 runs from -2 to -6. Swapping the ends restores lower before
    // upper, and the cell size becomes positive again to match.
    for (int axis = 0; axis < 3; ++axis)
        if ((&factor.x)[axis] < 0) {
            std::swap((&lattice->boxMin.x)[axis], (&lattice->boxMax.x)[axis]);
            (&lattice->cell.x)[axis] *= -1;
        }
}

void VN_latticeDispose(VN_Lattice **lattice)
{
    if (!lattice || !*lattice)
        return;

    // Also works for a lattice whose allocation failed halfway, as free accepts null.
    free((*lattice)->points);
    free((*lattice)->flags);
    free(*lattice);
    *lattice = nullptr;
}

// ---- Points

void vn_latticeCopyPoints(VN_Lattice *to, const VN_Lattice *from)
{
    // Does nothing if the counts differ. Box, cell size and interpolation aren't copied.
    if (!to || !from || !sameCounts(*to, *from))
        return;

    std::copy_n(from->points, nbPoints(*from), to->points);
    std::copy_n(from->flags, nbPoints(*from), to->flags);
}

int VN_latticeInterpolate(VN_Lattice *result, float t, VN_Lattice *from, VN_Lattice *to)
{
    if (!result || !from || !to || !sameCounts(*result, *from) || !sameCounts(*result, *to))
        return 0;

    const size_t count = nbPoints(*result);
    // t isn't limited to 0 to 1, so other values extrapolate. `result` may be the same lattice as
    // `from` or `to`, because each point depends only on points with the same index. Flags and box
    // stay unchanged.
    for (size_t i = 0; i < count; ++i)
        result->points[i] = from->points[i] + (to->points[i] - from->points[i]) * t;
    return 1;
}

void VN_latticeRandomize(VN_Lattice *lattice, const VN_Vector *amount, int repeats, int taggedOnly)
{
    const size_t count = nbPoints(*lattice);
    for (size_t i = 0; i < count; ++i) {
        if (taggedOnly && !(lattice->flags[i] & VN_POINT_TAGGED))
            continue;
        VN_Vector &point = lattice->points[i];
        // Each pass moves a coordinate by at most half the amount either way, and the passes add
        // up: amount 2 with 3 repeats can move it by up to 3.
        for (int pass = 0; pass < repeats; ++pass) {
            point.x += (float(drand48()) - 0.5f) * amount->x;
            point.y += (float(drand48()) - 0.5f) * amount->y;
            point.z += (float(drand48()) - 0.5f) * amount->z;
        }
    }
}
