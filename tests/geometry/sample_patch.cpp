/*
 * Builds patches for tests from a kind and an optional function that places the control points.
 * makePatch fills the fields and arrays itself, then has the matrix and the surface computed.
 * Without a function the points come from bentSheet, whose mixed term u * v twists it.
 */
#include "tests/geometry/sample_patch.h"

#include "core/system/alloc.h"

// Neighbouring bezier segments share their end points, so such a direction has 3 * n + 1 points
// when open, like 7, and 3 * n when closed, like 6 or 9.
const PatchKind patchKinds[6] = {
    {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_LINEAR, 3, 4, false, false},
    {VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_BSPLINE, 7, 5, false, false},
    {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL, 5, 6, true, false},
    {VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_BEZIER, 5, 6, false, true},
    {VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_LINEAR, 9, 3, true, true},
    {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 4, 4, true, true},
};

static VN_Vector bentSheet(int u, int v)
{
    return {2.0f * u, 3.0f * v, 0.5f * u * v - 0.25f * u * u + 0.1f * v * v};
}

PatchPtr makePatch(const PatchKind &kind, const PatchPlace &place)
{
    PatchPtr patch(VN_patchAllocate());
    patch->uType = kind.uType;
    patch->vType = kind.vType;
    patch->uNbPoints = kind.uPoints;
    patch->vNbPoints = kind.vPoints;
    patch->uClosed = kind.uClosed;
    patch->vClosed = kind.vClosed;
    patch->uTension = patch->vTension = 0.5f;
    patch->uStep = 4;
    patch->vStep = 3;
    patch->uCurve = 2;

    const int count = kind.uPoints * kind.vPoints;
    patch->points = static_cast<VN_Hvector *>(VN_calloc(count, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(count, sizeof(uint16_t)));
    for (int i = 0; i < count; ++i) {
        // v runs fastest: with 4 points along v, i = 6 is u = 1, v = 2.
        const VN_Vector p = (place ? place : bentSheet)(i / kind.vPoints, i % kind.vPoints);
        patch->points[i] = {p.x, p.y, p.z, 1};
    }
    // Both updates come last, after the types, tension, steps and points are set.
    VN_patchUpdateMatrix(patch.get());
    VN_patchUpdateSurface(patch.get());
    return patch;
}
