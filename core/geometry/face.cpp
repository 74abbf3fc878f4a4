#include "core/geometry/face.h"

#include <stdlib.h>

#include "core/geometry/nurbs.h"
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

void VN_faceDispose(VN_Face **slot)
{
    if (!slot || !*slot)
        return;

    // The count serves both kinds, so whichever array exists has this many records.
    VN_Face *face = *slot;
    for (int i = 0; i < face->nbHoles; ++i) {
        if (face->holes)
            vn_splineRelease(&face->holes[i]);
        if (face->nurbsCurves)
            vn_nurbsCrvRelease(&face->nurbsCurves[i]);
    }
    vn_splineRelease(&face->contour);

    free(face->holes);
    free(face->nurbsCurves);
    free(face->name);
    free(face);
    *slot = nullptr;
}
