#pragma once

#include <stdint.h>

enum VN_GeomType : int32_t;
struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;

// Curves, whether they are splines (spline.h) or NURBS curves (nurbs_curve.h). Parameters count the segments of a
// spline from 0; those of a NURBS curve are its knots.

int QLN_curveGetClosed(const QLN_Scene *scene, const QLN_Elem *el, short *closed); // VN_ERR_ERROR: no curve
int QLN_curveGetLength(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,
                       float *length);

// nbRequested points at equal distances along the curve, in a QLN_CoordSys. `start` is the distance along the curve to
// the first point, `distance` the length from the first to the last. If an open curve ends before, there are fewer
// points with nearly the same spacing: *nbvtx
int QLN_curveGetSamples(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index, float start,
                        float distance, int coordsys, int nbRequested, QLN_DVector *vtx, int *nbvtx);

// In the model's own axes. A parameter beyond the ends counts as the end of an open curve, and goes on round a closed
// one. Of a NURBS curve x, y and z of the position are multiplied by w
int QLN_curveEvalPosition(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,
                          double param, QLN_DVector *pos);
int QLN_curveEvalTangent(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,
                         double param, QLN_DVector *tang);
int QLN_curveEvalAcceleration(const QLN_Scene *scene, const QLN_Elem *el, VN_GeomType geom, int index,
                              double param, QLN_DVector *accel);
