/*
 * Draws a face by passing its splines, then its NURBS curves, to the drawing functions for those
 * curve types.
 */
#include "core/geometry/face.h"
#include "core/geometry/face/face_curves.h"
#include "draw/geometry.h"

void VN_faceDraw(VN_Face *face)
{
    vn_eachFaceSpline(face, VN_splineDraw);
    vn_eachFaceNurbsCurve(face, VN_nurbsCrvDraw);
}

void VN_faceDrawModif(VN_Face *face)
{
    vn_eachFaceSpline(face, VN_splineDrawModif);
    vn_eachFaceNurbsCurve(face, vn_nurbsCrvDrawModified);
}
