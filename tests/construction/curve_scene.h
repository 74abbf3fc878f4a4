/*
 * Builds splines and NURBS curves from plain lists of points and puts them into a scene, for tests
 * that make surfaces from curves. The free functions make bare definitions, and the fixture wraps
 * these in models through `add`. `atFactor` reads both kinds of curve on one scale, so a test can
 * compare them without knowing their parameter ranges.
 */
#pragma once

#include "core/system/process.h"
#include "tests/deform/deformed_scene.h"

using Points = std::vector<VN_Vector>;

inline VN_Spline *splineOf(VN_SplineType type, const Points &keys, bool closed = false)
{
    VN_Spline *spline = VN_splineAllocate();
    spline->type = type;
    spline->tension = 0.5f;
    spline->closed = closed;
    // Type and tension must be set by now, as this call gets nothing but the spline to work from.
    VN_splineUpdateMatrix(spline);
    for (const VN_Vector &key : keys)
        VN_splineAddPoint(spline, spline->nbKey, &key);
    return spline;
}

inline __VN_NurbsCrv *nurbsOf(const Points &points, int order = 4, bool closed = false)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    curve->dir.order = order;
    curve->dir.closed = closed;
    curve->dir.noPoints = int(points.size());
    curve->points = VN_nurbsPointsAllocate(curve->dir.noPoints);
    for (size_t i = 0; i < points.size(); ++i)
        curve->points[i] = {points[i].x, points[i].y, points[i].z, 1, 0};
    VN_knotsCrvReparametrization(curve);
    return curve;
}

// The point of a curve at `factor`, from 0 at its start to 1 at its end
inline VN_Vector atFactor(__VN_Model *curve, double factor)
{
    if (curve->type == VN_MODELTYPE_NURBS_CURVE) {
        const auto *nurbs = static_cast<__VN_NurbsCrv *>(curve->definition);
        // Knots may begin at any value, so the factor is mapped onto start to end: from 2 to 6, a
        // factor of 0.25 gives 3.
        return toFloat(
            VN_nurbsCrvValue(nurbs, nurbs->dir.start + factor * (nurbs->dir.end - nurbs->dir.start)));
    }
    auto *spline = static_cast<VN_Spline *>(curve->definition);
    VN_Vector point;
    // Spline parameters count segments: with 3 of them, a factor of 0.5 gives 1.5, the middle of
    // the second.
    VN_splineValue(spline, float(factor * VN_splineNbSegment(spline)), &point);
    return point;
}

// A scene of curves, and of surfaces that are made from them
struct CurveScene : DeformedScene {
    void SetUp() override
    {
        DeformedScene::SetUp();
        // Holds for one test only; TearDown sets 1 again.
        VN_pauseFactor = 0;
    }
    void TearDown() override
    {
        VN_pauseFactor = 1;
        DeformedScene::TearDown();
    }

    __VN_Model *addSpline(VN_SplineType type, const Points &keys, bool closed = false)
    {
        return add("curve", VN_MODELTYPE_SPLINE, splineOf(type, keys, closed));
    }
    __VN_Model *addNurbs(const Points &points, int order = 4, bool closed = false)
    {
        return add("curve", VN_MODELTYPE_NURBS_CURVE, nurbsOf(points, order, closed));
    }

    // Adds a newly made surface to the scene and returns it; null stays null.
    __VN_Model *addMade(__VN_Model *surface)
    {
        if (surface) {
            models.push_back(surface);
            VN_graflistAddData(list, surface, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        }
        return surface;
    }

    static void lift(__VN_Model *model, float height)
    {
        const VN_Vector one = {1, 1, 1}, none = {}, position = {0, 0, height};
        VN_modelSetState(model, &one, &none, &position);
    }
};
