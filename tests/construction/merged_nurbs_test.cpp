/*
 * Merges and blends random curves and surfaces in four ways, adds each result to a scene and asks
 * once, at the end, whether the scene is valid. Curves come from stroke(), surfaces from the sheet
 * lambda, and both draw from one generator with a fixed seed, so the order of the draws decides
 * the shapes.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

#include "core/geometry/fitting.h"
#include "core/model/scene_valid.h"
#include "tests/construction/curve_scene.h"
#include "tests/geometry/sample_nurbs.h"

// A curve fitted to a freehand stroke of the mouse
static CurvePtr stroke(std::mt19937 &random)
{
    std::uniform_real_distribution<double> turn(-0.5, 0.5), step(0.05, 0.4);
    const int count = 10 + int(random() % 40);
    const CurvePtr row(makeCurve({2, count, 0, {}}));
    double heading = 0, x = 0, y = 0;
    for (int i = 0; i < count; ++i) {
        // The point is stored before the step, so each stroke starts at the origin. Steps are at
        // least 0.05 long, so neighbouring points never coincide.
        row->points[i] = {x, y, 0, 1, 0};
        heading += turn(random);
        x += step(random) * std::cos(heading);
        y += step(random) * std::sin(heading);
    }
    return CurvePtr(VN_fitNurbsCurve(row.get(), 4, 0.01, 60));
}

// Knots that follow from lengths aren't exact. Merged surfaces must still have valid knots.
TEST_F(CurveScene, WhateverIsMergedCanBeDrawn)
{
    std::mt19937 random(56);
    std::uniform_real_distribution<double> uneven(0, 2);
    const auto sheet = [&] {
        SurfacePtr srf = makeSurface({4, 5 + int(random() % 6), 0, {}}, {3, 4, 0, {}});
        // Uneven distances between the points give uneven knots once these follow the chord
        // lengths.
        for (int i = 0; i < srf->noPoints; ++i)
            srf->points[i].x += uneven(random);
        // The kind of knots must be set first, since the next call gets nothing but the surface.
        srf->uniformity = VN_KNOTS_CHORD_LENGTH;
        VN_knotsSrfReparametrization(srf.get());
        return srf;
    };
    const struct {
        std::function<__VN_NurbsCrv *(__VN_NurbsCrv *, __VN_NurbsCrv *)> curves;
        std::function<VN_NurbsSrf *(VN_NurbsSrf *, VN_NurbsSrf *)> surfaces;
    } methods[] = {
        {[](auto *a, auto *b) { return VN_nurbsCrvMerge(a, b, 0.7, 1.1, 0.3); },
         [](auto *a, auto *b) { return VN_nurbsSrfMerge(a, b, 0.7, 1.1, 0.3); }},
        {[](auto *a, auto *b) { return VN_nurbsCrvBlend(a, b, 0.7, 0.5, 0.3); },
         [](auto *a, auto *b) { return VN_nurbsSrfBlend(a, b, 0.7, 0.5, 0.3); }},
        {[](auto *a, auto *b) { return VN_nurbsCrvMergeLinear(a, b, 1.1); },
         [](auto *a, auto *b) { return VN_nurbsSrfMergeLinear(a, b, 1.1); }},
        {VN_nurbsCrvMergeJoin, VN_nurbsSrfMergeJoin},
    };
    for (int i = 0; i < 1000; ++i) {
        const auto &method = methods[i % 4];
        // The temporary inputs live until the whole statement ends, so their raw pointers hold
        // during the merge.
        add("curve", VN_MODELTYPE_NURBS_CURVE, method.curves(stroke(random).get(), stroke(random).get()));
        add("surface", VN_MODELTYPE_NURBS_SURFACE, method.surfaces(sheet().get(), sheet().get()));
    }
    // A null pointer means that no fault was found; otherwise the failure prints the text.
    EXPECT_STREQ(vn_sceneFault(), nullptr);
}
