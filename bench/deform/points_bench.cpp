// Deformers on a mesh of a million points: the time of each for one frame, beside a plain pass over the same points.

#include <benchmark/benchmark.h>
#include <string.h>

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/move_points.h"
#include "core/deform/shape.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/qstretch/stretch_deform.h"
#include "core/system/parallel.h"
#include "core/system/thread.h"
#include "samples/shapes.h"

namespace
{
// Times deformers on a flat sheet of SIDE x SIDE points. The library may call a benchmark's
// function several times, so the scenes are static and their costly setup runs once. PlainPass,
// Shapes, Lattice, AlongCurve and OverSurface share the scene of withShapes, and what one leaves
// in its mesh the next one finds. Clusters, Waves, QuickStretch and Normals each keep a scene of
// their own. Setup comes before the timed loop, and countPoints reports the speed after it.
constexpr int SIDE = 1000;

// A scene with the mesh. Threads are kept between frames, as in a render.
class Deformed
{
  public:
    // Each scene adds its own dictionary and graf list and makes them current, so VN_procData
    // names those of the scene built last.
    Deformed()
    {
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        VN_ElemDict *dict = VN_elemDicts[VN_procData->dictIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
        // All scenes share VN_RD, so it is loaded only while it is still empty.
        if (VN_RD.count == 0)
            VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", /*report=*/1);
        model = VN_modelAllocate("sheet");
        VN_edAddModel(model, /*node=*/nullptr, /*rename=*/0);
        VN_modelAddDefinition(
            model, VN_MODELTYPE_MESH,
            meshOver(SIDE - 1, SIDE - 1, false, [](double x, double y) { return vector(x, y, 0); }));
    }

    VN_Mesh *mesh() { return static_cast<VN_Mesh *>(model->data[0]); }

    __VN_Model *model;

  private:
    const VN_KeepThreads threads;
};

Deformed &withShapes()
{
    static Deformed scene;
    // At nbdef 1, 2 and 3 the keys go to frames 10, 20 and 30; later calls find 4 and add nothing.
    // Each key has to add a definition, or the loop wouldn't end.
    while (scene.model->nbdef < 4) {
        VN_frameCurrent = 10 * scene.model->nbdef;
        VN_shapeAddKey(scene.model, VN_REPLACE_KEY, VN_KEY_FROM_SHAPE);
    }
    return scene;
}

void countPoints(benchmark::State &state)
{
    // kIsRate divides by the elapsed time, which UseRealTime makes wall time: 100 iterations in 2
    // seconds give 50 million points a second.
    state.counters["points"] =
        benchmark::Counter(double(state.iterations()) * SIDE * SIDE, benchmark::Counter::kIsRate);
}
} // namespace

// Changes one coordinate of each point, on one thread. The lift stays in the shared scene: 1000
// iterations raise the sheet by about 1.
static void PlainPass(benchmark::State &state)
{
    VN_Mesh *mesh = withShapes().mesh();
    for (auto _ : state)
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position.z += 0.001f;
    countPoints(state);
}
BENCHMARK(PlainPass)->UseRealTime()->Unit(benchmark::kMillisecond);

static void Shapes(benchmark::State &state)
{
    __VN_Model *model = withShapes().model;
    model->shapeInterp = int16_t(state.range(0));
    // Weighted blending is given a time, the other two a shape number. Frame 14 lies between the
    // keys at 10 and 20, and 1.25 isn't whole, so neither falls on a single shape.
    for (auto _ : state)
        if (model->shapeInterp == VN_SHAPES_WEIGHTED)
            vn_shapesBlendByWeights(model, VN_frameToSec(14));
        else
            vn_shapesBlendAt(model, 1.25f);
    countPoints(state);
}
BENCHMARK(Shapes)
    ->Arg(VN_SHAPES_LINEAR)
    ->Arg(VN_SHAPES_CARDINAL)
    ->Arg(VN_SHAPES_WEIGHTED)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

static void Clusters(benchmark::State &state)
{
    static Deformed scene;
    if (!scene.model->klusters) {
        // Tags the points with odd numbers, half a million, for the cluster to take.
        for (int i = 0; i < scene.mesh()->nbVertices; ++i)
            scene.mesh()->vertices[i].flags = i % 2;
        vn_klusterSetFromTagged(scene.model,
                                VN_klusterAddToList(scene.model, strdup("half"), /*makesElement=*/1));
        // vn_clusterAddKey takes no frame, so VN_frameCurrent has to be set before each key. The
        // timed frame, 14, lies between the keys at 11 and 21.
        for (int frame : {1, 11, 21}) {
            VN_frameCurrent = frame;
            vn_clusterAddKey(scene.model);
        }
    }
    for (auto _ : state)
        vn_clustersMovePoints(scene.model, VN_frameToSec(14));
    countPoints(state);
}
BENCHMARK(Clusters)->UseRealTime()->Unit(benchmark::kMillisecond);

// These benchmarks read the points of one mesh and write those of another.

static void Lattice(benchmark::State &state)
{
    // rest is the shared mesh itself, while target is a copy that belongs to this call. As the
    // results go to target, they don't pile up from one iteration to the next.
    VN_Mesh *rest = withShapes().mesh(), *target = VN_meshCopy(rest);
    const auto interpolation = VN_LatInterp(state.range(0));
    VN_Lattice *lattice = VN_latticeInitialize(6, 6, 6, interpolation, interpolation, interpolation,
                                               vector(0, 0, -1), vector(1, 1, 1));
    for (auto _ : state)
        VN_latticeTransform(lattice, VN_MODELTYPE_MESH, rest, target);
    countPoints(state);
    VN_latticeDispose(&lattice);
    VN_meshDispose(&target);
}
BENCHMARK(Lattice)
    ->Arg(VN_LATINTERP_LINEAR)
    ->Arg(VN_LATINTERP_BSPLINE)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

// AlongCurve makes its spline from these points, but its NURBS curve takes them as control points,
// so the two curves needn't have the same shape.
static const std::vector<VN_Vector> bends = {{0, 0, 0}, {1, 1, 0}, {0, 2, 1},
                                             {2, 3, 1}, {3, 3, 0}, {3, 5, 0}};

static void AlongCurve(benchmark::State &state)
{
    VN_Mesh *rest = withShapes().mesh(), *target = VN_meshCopy(rest);
    __VN_Model *curve = VN_modelAllocate("curve");
    if (state.range(0) == VN_MODELTYPE_SPLINE) {
        VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, splineThrough(bends));
    } else {
        __VN_NurbsCrv *nurbs = VN_nurbsCrvAllocate();
        // The count comes first, since the points are allocated from it, and the knots last, since
        // VN_knotsCrvReparametrization has only the curve to go by. The order stays as
        // VN_nurbsCrvAllocate leaves it.
        nurbs->dir.noPoints = int(bends.size());
        nurbs->points = VN_nurbsPointsAllocate(nurbs->dir.noPoints);
        for (size_t i = 0; i < bends.size(); ++i)
            nurbs->points[i] = {bends[i].x, bends[i].y, bends[i].z, 1, 0};
        VN_knotsCrvReparametrization(nurbs);
        VN_modelAddDefinition(curve, VN_MODELTYPE_NURBS_CURVE, nurbs);
    }

    VN_SplFitting *fitting = VN_fittingAllocate();
    fitting->curve = curve;
    for (auto _ : state)
        VN_splineFit(fitting, curve, VN_MODELTYPE_MESH, rest, target);
    countPoints(state);
    // The fitting holds a pointer to the curve, so it goes before the curve.
    VN_fittingDispose(nullptr, &fitting, /*branch=*/0);
    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
    VN_meshDispose(&target);
}
BENCHMARK(AlongCurve)
    ->Arg(VN_MODELTYPE_SPLINE)
    ->Arg(VN_MODELTYPE_NURBS_CURVE)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

static void OverSurface(benchmark::State &state)
{
    VN_Mesh *rest = withShapes().mesh(), *target = VN_meshCopy(rest);
    // As up goes from 0 to 1, the second number falls from 3 to 2 and the third rises from 0 to 4.
    // Both kinds of surface are built from this one function, so their times can be compared.
    const auto barrel = [](double round, double up) { return turned(round, 3 - up, 4 * up); };
    __VN_Model *surface = VN_modelAllocate("surface");
    if (state.range(0) == VN_MODELTYPE_PATCH)
        VN_modelAddDefinition(surface, VN_MODELTYPE_PATCH, patchRound(8, 8, barrel));
    else
        VN_modelAddDefinition(surface, VN_MODELTYPE_NURBS_SURFACE, nurbsRound(8, 8, barrel));

    VN_PtchFitting *fitting = VN_pfittingAllocate();
    fitting->surface = surface;
    for (auto _ : state)
        VN_patchFit(fitting, surface, VN_MODELTYPE_MESH, rest, target);
    countPoints(state);
    VN_pfittingDispose(nullptr, &fitting, /*branch=*/0);
    VN_modelDispose(&surface, VN_WITHOUT_BROTHERS);
    VN_meshDispose(&target);
}
BENCHMARK(OverSurface)
    ->Arg(VN_MODELTYPE_PATCH)
    ->Arg(VN_MODELTYPE_NURBS_SURFACE)
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

static void Waves(benchmark::State &state)
{
    static Deformed scene;
    static wave_list_struct *wave = nullptr;
    // Later calls reuse this wave and change only its displacement; without the test, each would
    // add another wave to the model.
    if (!wave) {
        wave = vn_waveAllocate();
        wave->frame_start = -100;
        wave->amplitude = {.nbPoints = 64,
                           .extrapolation = VN_WAVEGRAPH_REPEATS,
                           .minX = 0,
                           .maxX = 0.1f,
                           .minY = 0,
                           .maxY = 1,
                           .points = static_cast<float *>(malloc(64 * 2 * sizeof(float)))};
        // Two floats a point: even places hold x, from 0 to 126 / 1280 = 0.098, just under maxX.
        // Odd places hold y, which runs 1, 3, 5, 0, 2, 4, 6 and repeats.
        for (int i = 0; i < 128; ++i)
            wave->amplitude.points[i] = i % 2 ? float(i % 7) : float(i) / 1280;
        vn_waveCreateIconMdl(wave);
        VN_waveInitDecay(wave);
        VN_waveInitSpread(wave);
        VN_waveAddMdl(wave, scene.model, /*branch=*/0, /*fromFile=*/0);
    }
    wave->displacement = int32_t(state.range(0));
    for (auto _ : state)
        VN_waveTransform(scene.model->waves, scene.model, /*branch=*/0, VN_frameToSec(10));
    countPoints(state);
}
BENCHMARK(Waves)->Arg(VN_WAVE_MOVES_UP)->Arg(VN_WAVE_MOVES_OUT)->UseRealTime()->Unit(benchmark::kMillisecond);

static void QuickStretch(benchmark::State &state)
{
    static Deformed scene;
    const vn_StretchMotion motion = {{{1, 2, 3}, {1, 0, 0}, {1, 1, 0}, {0, 0, 1}}, {}, {}};
    VN_RelQSData settings = {};
    // The first state.range(0) effects get mode 1, so one of them or all 12; the rest get mode 0.
    for (int k = 0; k < 12; ++k)
        settings.effect[k] = {.mode = k < state.range(0),
                              .option = 0,
                              .constraint = {},
                              .sensitivity = 0.001f,
                              .maxDeform = 100};
    VN_modelCheckCreateDefinition(scene.model);
    for (auto _ : state)
        vn_stretchPoints(scene.model, scene.model, settings, motion, /*taggedOnly=*/false, {});
    countPoints(state);
}
BENCHMARK(QuickStretch)->Arg(1)->Arg(12)->UseRealTime()->Unit(benchmark::kMillisecond);

// The normals, which are computed after each deformer of a mesh
static void Normals(benchmark::State &state)
{
    // No deformer runs in this scene, so vn_finishMove is timed alone, on a sheet that stays flat.
    static Deformed scene;
    for (auto _ : state)
        vn_finishMove(VN_MODELTYPE_MESH, scene.mesh());
    countPoints(state);
}
BENCHMARK(Normals)->UseRealTime()->Unit(benchmark::kMillisecond);
