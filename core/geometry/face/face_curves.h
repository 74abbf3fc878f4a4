/*
 * Visits the curves of a face; each helper does nothing for a face of the other kind.
 */
#pragma once

#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"

// Calls work(curve) for each curve, the outer contour first

template <class Work>
void vn_eachFaceSpline(VN_Face *face, Work work)
{
    for (int curve = -1; face->isSpline && curve < face->nbHoles; ++curve)
        work(vn_faceSpline(face, curve));
}

template <class Work>
void vn_eachFaceNurbsCurve(VN_Face *face, Work work)
{
    // For these faces nbHoles counts the outer curve too.
    for (int curve = 0; !face->isSpline && curve < face->nbHoles; ++curve)
        work(&face->nurbsCurves[curve]);
}
