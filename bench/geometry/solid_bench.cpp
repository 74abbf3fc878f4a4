/*
 * Times four ways of turning one closed, wavy outline of 1000 points into a mesh: straight
 * extrusion, bevelled extrusion, sweep along a path and revolution. Four small adapters give these
 * makers a common signature, so that a single driver can run them all. The driver makes a first
 * mesh, then in each iteration either replaces it or only renews its links. It raises the global
 * polygon limit VN_nbPolMax before the first build and puts it back at the end.
 */
#include <benchmark/benchmark.h>

#include <functional>

#include "core/geometry/extrusion/extrude.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/revolution/revolve.h"
#include "samples/shapes.h"

// Making solids of a million polygons, and for comparison only linking such a mesh

static vn_Profile wavyProfile(int points)
{
    vn_Profile profile;
    profile.loops.push_back({0, points, true});
    for (int i = 0; i < points; ++i) {
        // Nine waves let the radius swing between 4.5 and 5.5. With the centre at x = 10, no point
        // comes nearer to x = 0 than 4.5.
        const double angle = 2 * M_PI * i / points, radius = 5 + 0.5 * sin(9 * angle);
        profile.points.push_back(vector(10 + radius * cos(angle), radius * sin(angle), 0));
    }
    return profile;
}

static void solid(benchmark::State &state,
                  const std::function<VN_Mesh *(const vn_Profile &, bool *tooMany)> &build, bool linkOnly)
{
    const int former = VN_nbPolMax;
    VN_nbPolMax = 2'000'000;
    const vn_Profile profile = wavyProfile(1000);
    bool tooMany;
    // This build stays outside the timing. It gives the link variant its mesh and the other
    // variant something to dispose of.
    VN_Mesh *mesh = build(profile, &tooMany);
    for (auto _ : state)
        if (linkOnly) {
            vn_meshFreeLinks(mesh);
            VN_meshUpdate(mesh);
        } else {
            VN_meshDispose(&mesh);
            mesh = build(profile, &tooMany);
        }
    state.counters["polygons"] = mesh->nbPolygons;
    VN_meshDispose(&mesh);
    VN_nbPolMax = former;
}

static VN_Mesh *extruded(const vn_Profile &profile, bool *tooMany)
{
    return vn_extrudeStraight(profile, VN_EXTRUDE_Z, 30, 1000, /*caps=*/true, tooMany);
}

static VN_Mesh *bevelled(const vn_Profile &profile, bool *tooMany)
{
    // 800 steps and two bevels of 100 add up to 1000, the number used in extruded.
    return vn_extrudeBevelled(profile, VN_EXTRUDE_Z, 30, 800,
                              {.radius = 0.2f, .steps = 100, .top = true, .side = false, .bottom = true},
                              tooMany);
}

static VN_Mesh *swept(const vn_Profile &profile, bool *tooMany)
{
    // Made in the first call, which solid does before its loop, and kept for all later ones, so
    // the timing leaves it out.
    static VN_Spline *path =
        splineThrough({{0, 0, 0}, {0, 0, 20}, {5, 20, 60}, {20, 60, 90}, {50, 80, 90}, {90, 90, 90}});
    return vn_sweep(profile, path, 850, /*caps=*/true, tooMany);
}

static VN_Mesh *revolved(const vn_Profile &profile, bool *tooMany)
{
    vn_RevolutionAxis axis;
    vn_revolutionAxis(VN_REVOL_Y, nullptr, &axis);
    return vn_revolveToMesh(profile, 1000, float(2 * M_PI), axis, /*caps=*/false, tooMany);
}

#define BOTH(kind)                                                                                           \
    BENCHMARK_CAPTURE(solid, kind, kind, false)->Unit(benchmark::kMillisecond);                              \
    BENCHMARK_CAPTURE(solid, kind##_link, kind, true)->Unit(benchmark::kMillisecond)
BOTH(extruded);
BOTH(bevelled);
BOTH(swept);
BOTH(revolved);
