/*
 * Builds the paths that tests put objects on, as splines or NURBS curves, and turns key curves
 * into lists of integers that one line can compare. Both builders take world points in order and
 * return the model that holds the curve, ready to be followed. The two readers walk the same keys
 * in the same order, so entry i of each list belongs to key i.
 */
#pragma once

#include <algorithm>
#include <cmath>

#include "core/anim/fcurve_types.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"
#include "tests/anim/item_scene.h"

// Objects and paths for them
class Paths : public ItemScene
{
  protected:
    __VN_Model *splinePath(VN_SplineType type, const std::vector<VN_Vector> &points)
    {
        __VN_Model *path = VN_pathNew(type);
        auto *spline = static_cast<VN_Spline *>(path->definition);
        // Some types of spline already hold a key when new. It stays in front, and the points
        // follow from index 1.
        const int first = spline->nbKey > 0;
        for (size_t i = 0; i < points.size(); ++i)
            VN_splineAddPoint(spline, first + int(i), &points[i]);
        return path;
    }

    __VN_Model *nurbsPath(const std::vector<VN_Vector> &points)
    {
        __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
        curve->uniformity = VN_KNOTS_CHORD_LENGTH;
        for (size_t i = 0; i < points.size(); ++i)
            VN_nurbsCrvAddPoint(curve, int(i), 0, points[i].x, points[i].y, points[i].z, 1);
        __VN_Model *path = VN_modelGetNode(curve, VN_MODELTYPE_NURBS_CURVE, "nurbs");
        VN_graflistAddData(list, path, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return path;
    }

    static std::vector<int> percents(const fcurve *fcv)
    {
        std::vector<int> result;
        for (int i = 0; i < fcv->nbKeys; ++i)
            result.push_back(int(std::lround(fcv->keys[i].value)));
        return result;
    }

    // The path point of each key, or -1 if the key is free.
    static std::vector<int> links(const fcurve *fcv)
    {
        std::vector<int> result;
        for (int i = 0; i < fcv->nbKeys; ++i)
            result.push_back(vn_fkeyType(fcv->keys[i]) == VN_KEY_PATH ? fcv->keys[i].pathPoint : -1);
        return result;
    }
};

inline float apart(const VN_Vector &a, const VN_Vector &b)
{
    return length(a - b);
}

using Numbers = std::vector<int>;
inline const std::vector<VN_Vector> threeSteps = {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}, {30, 0, 0}};
