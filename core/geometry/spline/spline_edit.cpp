#include <utility>

#include "core/geometry/curve_followers.h"
#include "core/geometry/jitter.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/point_numbers.h"
#include "core/geometry/spline.h"
#include "core/system/matrix.h"
#include "core/system/temporary_value.h"

void VN_splineInverse(VN_Spline *spline)
{
    const int count = spline->nbKey;
    for (int i = 0, j = count - 1; i <= j; ++i, --j) {
        if (i != j)
            std::swap(spline->keys[i], spline->keys[j]);
        std::swap(spline->keys[i].inHandle, spline->keys[i].outHandle);
        if (i != j)
            std::swap(spline->keys[j].inHandle, spline->keys[j].outHandle);
        if (VN_gblIndex) {
            VN_gblIndex[i] = j;
            VN_gblIndex[j] = i;
        }
    }

    // `segment` describes the segment that ends at a key. After the reversal this is another segment.
    if (spline->type == VN_SPLINETYPE_BEZIER && count > 0) {
        const int16_t last = spline->keys[count - 1].segment;
        for (int i = count - 1; i > 0; --i)
            spline->keys[i].segment = spline->keys[i - 1].segment;
        spline->keys[0].segment = last;
    }

    if (spline->path == 1)
        vn_curveFollowers.reversed(spline, /*curve=*/nullptr);
    VN_splineTouch(spline);
}

void vn_splineToggleClosed(VN_Spline *spline)
{
    spline->closed = !spline->closed;
    const bool hasOuterKeys = spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
    if (spline->phantom && hasOuterKeys) {
        // Paths don't number the phantom keys, so nothing is notified. `phantom` is cleared so that VN_splineTouch
        // doesn't place them too early.
        const TemporaryValue path(spline->path, 0);
        const TemporaryValue phantom(spline->phantom, 0);
        if (spline->closed) {
            VN_splineDeletePoint(spline, spline->nbKey - 1);
            VN_splineDeletePoint(spline, /*index=*/0);
        } else {
            VN_splineAddPoint(spline, /*index=*/0, &VN_origin);
            VN_splineAddPoint(spline, spline->nbKey, &VN_origin);
        }
    }
    VN_splineTouch(spline);
}

void VN_splineTransform(VN_Spline *spline, const float matrix[4][4])
{
    const bool hasHandles = spline->type == VN_SPLINETYPE_BEZIER;
    for (int i = 0; i < spline->nbKey; ++i) {
        VN_SplineKey &key = spline->keys[i];
        // The three vectors are consecutive in memory.
        VN_Vector *first = hasHandles ? &key.inHandle : &key.position;
        VN_vectorMultiplyMatrix(first, matrix, first, hasHandles ? 3 : 1);
    }
}

void VN_splineMultiplyDefinition(VN_Spline *spline, const float matrix[4][4])
{
    VN_splineTransform(spline, matrix);
    VN_splineTouch(spline);
}

void VN_splineRandomize(VN_Spline *spline, const VN_Vector *amplitude, int passes, int taggedOnly)
{
    for (int i = 0; i < spline->nbKey; ++i) {
        VN_SplineKey &key = spline->keys[i];
        if (taggedOnly && !(key.flags & VN_POINT_TAGGED))
            continue;

        // The order of the random numbers must stay, so that the same seed always gives the same curve.
        for (int pass = 0; pass < passes; ++pass) {
            vn_jitter(key.position, *amplitude, /*passes=*/1);
            if (spline->type == VN_SPLINETYPE_BEZIER) {
                vn_jitter(key.inHandle, *amplitude, /*passes=*/1);
                vn_jitter(key.outHandle, *amplitude, /*passes=*/1);
            } else {
                key.inHandle = key.outHandle = key.position;
            }
        }
    }
    VN_splineTouch(spline);
}
