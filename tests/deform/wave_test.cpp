/*
 * Checks how waves move the points of models, from single ripples to scenes, icons, curves and
 * files. A test builds a wave with addWave, attaches it to a model with VN_waveAddMdl, evaluates
 * the scene and compares the model's definition with the place that it had before. Waves hang in a
 * global list, which the fixture empties after each test. WaveFiles adds a temporary file, through
 * which waves are written and read back. Attaching comes before evaluating, and the wave's centre,
 * direction and size are those of its icon.
 */
#include "core/deform/wave.h"

#include <cmath>
#include <functional>
#include <unistd.h>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/scenefile.h"
#include "core/model/transform.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"
#include "tests/anim/item_scene.h"
#include "tests/deform/moving_geometry.h"

// Waves with a ripple of height 1 and length 2 that doesn't fade
class Waves : public ItemScene
{
  protected:
    void TearDown() override
    {
        // The head of the list is read anew in each round, so VN_waveDispose has to take the wave
        // out of the list for the loop to end. The waves go before the base class clears up its
        // scene.
        while (wave_list_struct *wave = vn_waveStatus.waves)
            VN_waveDispose(&wave);
        ItemScene::TearDown();
    }

    // The graph holds pairs of x and height. The default -1, 1, 1, 1 is a height of 1 from x = -1
    // to 1, measured from the middle of the ripple.
    wave_list_struct *addWave(VN_WaveType type, std::vector<float> graph = {-1, 1, 1, 1})
    {
        wave_list_struct *wave = vn_waveAllocate();
        wave->type = type;
        setGraph(&wave->amplitude, graph);
        vn_waveInitHorizProf(wave);
        vn_waveCreateIconMdl(wave);
        VN_waveInitSpread(wave);
        VN_waveInitDecay(wave);
        fcurve *decay = VN_getWaveFcurvePointer(wave, VN_FCV_WAVE_DECAY);
        // The curve that VN_waveInitDecay makes starts with a rise. A single key of 1 keeps the
        // ripple at full height at all times, so tests can expect exact heights.
        VN_fcurveRemoveAllKeys(decay);
        fill(decay, {{0, 1}});
        return wave;
    }

    static void setGraph(VN_WaveGraph *graph, const std::vector<float> &pairs)
    {
        ::free(graph->points);
        graph->nbPoints = int(pairs.size() / 2);
        // One float more than the pairs need, so that an empty graph gets memory as well.
        graph->points = static_cast<float *>(calloc(pairs.size() + 1, sizeof(float)));
        std::copy(pairs.begin(), pairs.end(), graph->points);
    }

    __VN_Model *addShape(VN_ModelType type, void *geometry, __VN_Model *father = nullptr)
    {
        __VN_Model *model = addModel("shape", father);
        VN_modelAddDefinition(model, type, geometry);
        return model;
    }

    // A model with one triangle, whose first corner is the point
    __VN_Model *addPoint(VN_Vector point, __VN_Model *father = nullptr)
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(3);
        mesh->nbVertices = 3;
        mesh->vertices[0].position = point;
        // The other corners lie so close that the wave moves them nearly like the first. In this
        // order the corners give a normal along +Y, which the tests of moves out of the surface
        // and of shading rely on.
        mesh->vertices[1].position = point + VN_Vector{0, 0, 0.001f};
        mesh->vertices[2].position = point + VN_Vector{0.001f, 0, 0};
        mesh->polygons = VN_polygonAllocate(1);
        mesh->nbPolygons = 1;
        VN_polygonInitialize(mesh->polygons, 3, /*left=*/0, /*right=*/1, 2);
        VN_meshUpdate(mesh);
        return addShape(VN_MODELTYPE_MESH, mesh, father);
    }

    static VN_Vector firstPoint(const __VN_Model *model)
    {
        // Reads the definition, which holds the points as moved by the waves.
        return static_cast<VN_Mesh *>(model->definition)->vertices[0].position;
    }

    // Turns a frame number into seconds, the unit that VN_waveTransform takes.
    static float frame(float number) { return number / VN_frameRate; }
};

static void expectNear(VN_Vector wanted, VN_Vector actual, const std::string &what)
{
    EXPECT_NEAR(wanted.x, actual.x, 1e-3) << what;
    EXPECT_NEAR(wanted.y, actual.y, 1e-3) << what;
    EXPECT_NEAR(wanted.z, actual.z, 1e-3) << what;
}

// With velocity 10, the ripple is 5 units from its start after half a second.
TEST_F(Waves, PointsMoveWhereTheRippleIs)
{
    // The ripple covers distances 4 to 6. The point (3, 0, 4) is 5 from the centre and moves by 1,
    // while 6.5 and 3.5 lie outside. Moving on follows the direction from the centre, (3, 4) / 5 =
    // (0.6, 0.8), and a circular wave ignores the height 7 for the distance. Acceleration alone
    // gets there too: 40 * 0.5 * 0.5 / 2 = 5. Between falloff 2 and 4 a point at height -3 is half
    // way, so it moves by 0.5.
    const struct {
        const char *what;
        VN_WaveType type;
        VN_WaveDisplacement displacement;
        VN_Vector point, moved;
        // Changes the wave after addWave has prepared it; an empty function leaves it as it is. In
        // the centre of a spherical wave there is no direction to move in, so the point has to
        // stay.
        std::function<void(wave_list_struct *)> set;
    } cases[] = {
        {"circular, up", VN_WAVE_CIRCULAR, VN_WAVE_MOVES_UP, {3, 0, 4}, {0, 1, 0}, {}},
        {"circular, before the ripple", VN_WAVE_CIRCULAR, VN_WAVE_MOVES_UP, {6.5f, 0, 0}, {}, {}},
        {"circular, behind it", VN_WAVE_CIRCULAR, VN_WAVE_MOVES_UP, {0, 0, 3.5f}, {}, {}},
        {"circular, on", VN_WAVE_CIRCULAR, VN_WAVE_MOVES_ON, {3, 7, 4}, {0.6f, 0, 0.8f}, {}},
        {"circular, out of the surface", VN_WAVE_CIRCULAR, VN_WAVE_MOVES_OUT, {3, 7, 4}, {0, 1, 0}, {}},
        {"planar, up", VN_WAVE_PLANAR, VN_WAVE_MOVES_UP, {5, 0, 1}, {0, 1, 0}, {}},
        {"planar, on", VN_WAVE_PLANAR, VN_WAVE_MOVES_ON, {5, 0, -1}, {1, 0, 0}, {}},
        {"planar, near its side", VN_WAVE_PLANAR, VN_WAVE_MOVES_UP, {5, 0, 1.8f}, {0, 0.5f, 0}, {}},
        {"planar, beside it", VN_WAVE_PLANAR, VN_WAVE_MOVES_UP, {5, 0, -2.1f}, {}, {}},
        {"spherical", VN_WAVE_SPHERICAL, VN_WAVE_MOVES_UP, {3, 4, 0}, {0.6f, 0.8f, 0}, {}},
        {"in its centre", VN_WAVE_SPHERICAL, VN_WAVE_MOVES_UP, {}, {}, [](auto *w) { w->velocity = 0; }},
        {"with acceleration alone",
         VN_WAVE_CIRCULAR,
         VN_WAVE_MOVES_UP,
         {5, 0, 0},
         {0, 1, 0},
         [](auto *w) { w->velocity = 0, w->acceleration = 40; }},
        {"half faded",
         VN_WAVE_CIRCULAR,
         VN_WAVE_MOVES_UP,
         {5, -3, 0},
         {0, 0.5f, 0},
         [](auto *w) { w->falloff_start = 2, w->falloff_end = 4; }},
        {"faded",
         VN_WAVE_CIRCULAR,
         VN_WAVE_MOVES_UP,
         {5, 4, 0},
         {},
         [](auto *w) { w->falloff_start = 2, w->falloff_end = 4; }},
        {"an icon twice as high",
         VN_WAVE_CIRCULAR,
         VN_WAVE_MOVES_UP,
         {5, 0, 0},
         {0, 2, 0},
         [](auto *w) { w->icon->scal.y = 2; }},
        {"an icon twice as wide",
         VN_WAVE_PLANAR,
         VN_WAVE_MOVES_UP,
         {5, 0, 3},
         {0, 1, 0},
         [](auto *w) { w->icon->scal.z = -2; }},
        {"a graph that isn't there",
         VN_WAVE_CIRCULAR,
         VN_WAVE_MOVES_UP,
         {5, 0, 0},
         {},
         [](auto *w) { w->amplitude.nbPoints = 0; }},
    };

    for (const auto &each : cases) {
        // Each case has its own wave and model, so no point carries a move from an earlier case.
        wave_list_struct *wave = addWave(each.type);
        wave->displacement = each.displacement;
        if (each.set)
            each.set(wave);
        __VN_Model *model = addPoint(each.point);
        VN_waveAddMdl(wave, model, /*branch=*/0, /*fromFile=*/1);
        // The wave was attached to the model alone, so a pass for branch waves must skip it. This
        // pass comes first, as a move made here would otherwise hide in the next result.
        VN_waveTransform(model->waves, model, /*branch=*/1, frame(1) + 0.5f, /*unused=*/0);
        expectNear(each.point, firstPoint(model), std::string(each.what) + ", taken as a branch wave");
        VN_waveTransform(model->waves, model, /*branch=*/0, frame(1) + 0.5f, /*unused=*/0);
        expectNear(each.point + each.moved, firstPoint(model), each.what);
    }
}

TEST_F(Waves, RunInTheirTimeOnly)
{
    // The graph climbs from 0 to 2 over a long way, so the height at the centre tells how far the
    // ripple has gone: 1 when it starts, and a little less the further it has moved on.
    wave_list_struct *wave = addWave(VN_WAVE_CIRCULAR, {-1000, 0, 1000, 2});
    wave->frame_start = 11;
    wave->frame_end = 61;
    __VN_Model *model = addPoint({0, 0, 0});
    VN_waveAddMdl(wave, model, /*branch=*/0, /*fromFile=*/0);
    const auto heightAt = [&](float number) {
        at(number);
        return firstPoint(model).y;
    };

    // Frame 10 comes before the start and 62 after the end; outside its time the wave has no
    // effect.
    EXPECT_EQ(0, heightAt(10));
    EXPECT_NEAR(1, heightAt(11), 1e-5);
    const float later = heightAt(31);
    EXPECT_GT(1, later);
    EXPECT_EQ(0, heightAt(62));

    wave->periodic = 1;
    // The wave lasts 50 frames, so frame 81 looks like frame 31. After 20000 repeats the time is
    // so large that a float holds it coarsely, hence the wider tolerance.
    EXPECT_NEAR(later, heightAt(81), 1e-5);
    EXPECT_NEAR(later, heightAt(31 + 50 * 20000), 1e-2);
    // With a length of 0 there is nothing to take the remainder by. Frame 81 is then simply after
    // the end.
    wave->frame_end = wave->frame_start; // a wave without length can't repeat
    EXPECT_EQ(0, heightAt(81));
}

TEST_F(Waves, LeaveNoShadingBehind)
{
    // The graph falls by 1 over a length of 2. A slope of 1 in 2 already brings the Y of a normal
    // down to 1 / sqrt(1.25), about 0.894, which is under the limit of 0.9 below.
    wave_list_struct *wave = addWave(VN_WAVE_PLANAR, {-1, 1, 1, 0}); // tilts the triangle
    wave->icon->scal = {1000, 1000, 1000};
    wave->frame_end = 20;
    __VN_Model *sea = addPoint({0, 0, 0}), *model = addPoint({0, 0, 0}, sea);
    // The wave is attached to the father as a branch wave, but the normal is read from the son,
    // which has no wave of its own.
    VN_waveAddMdl(wave, sea, /*branch=*/1, /*fromFile=*/0);
    const auto normal = [&] { return static_cast<VN_Mesh *>(model->definition)->polygons[0].normal; };
    at(2);
    EXPECT_LT(normal().y, 0.9f);
    // The wave is over, so the points are back; the normal has to be computed once more, or the
    // triangle would stay shaded as if tilted.
    at(30);
    expectNear({0, 1, 0}, normal(), "after the wave");
}

TEST_F(Waves, EveryKindOfGeometryButFacesIsMoved)
{
    for (int kind = 0; kind < KINDS; ++kind) {
        const auto of = Kind(kind);
        // The height is 2 over the whole length and the icon is made very wide, so each point of
        // the geometry gets the same move of 2 along X.
        wave_list_struct *wave = addWave(VN_WAVE_PLANAR, {-1000, 2, 1000, 2});
        wave->displacement = VN_WAVE_MOVES_ON;
        wave->icon->scal = {1, 1, 1000};
        __VN_Model *model = addShape(typeOf(of), newGeometry(of));
        VN_waveAddMdl(wave, model, /*branch=*/0, /*fromFile=*/0);
        at(5);
        const bool isFace = typeOf(of) == VN_MODELTYPE_FACE;
        // Faces are left where they are. For the others data[0] holds the points without the wave,
        // against which the definition is measured.
        EXPECT_NEAR(isFace ? 0 : 2, movedBy(of, model->definition, model->data[0]), 1e-4) << "kind " << kind;
    }
}

TEST_F(Waves, OutOfASurfaceGoesAlongItsNormals)
{
    for (const Kind kind : {MESH, PATCH, SURFACE}) {
        wave_list_struct *wave = addWave(VN_WAVE_CIRCULAR, {-1000, 1, 1000, 1});
        wave->displacement = VN_WAVE_MOVES_OUT;
        void *geometry = newGeometry(kind);
        // Presses the geometry into the plane z = 0, so its normals run along Z, whatever its form
        // was before.
        const float flat[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 1}};
        vn_geometryKind(typeOf(kind))->transform(geometry, flat, VN_identite);
        // A mesh stores its normals, and after flattening they have to be computed anew. The patch
        // and the surface get no such call.
        if (kind == MESH) {
            VN_meshComputesPolygonNormal(static_cast<VN_Mesh *>(geometry), VN_MESH_ALL);
            VN_meshComputesVertexNormal(static_cast<VN_Mesh *>(geometry), VN_MESH_ALL);
        }
        __VN_Model *model = addShape(typeOf(kind), geometry);
        VN_waveAddMdl(wave, model, /*branch=*/0, /*fromFile=*/0);
        at(5);
        const VN_Vector moved = pointOf(kind, model->definition, 5) - pointOf(kind, model->data[0], 5);
        EXPECT_NEAR(0, moved.x, 1e-4) << "kind " << kind;
        EXPECT_NEAR(0, moved.y, 1e-4) << "kind " << kind;
        // The surface may face either way, so the size of the move counts but not its sign.
        EXPECT_NEAR(1, std::fabs(moved.z), 1e-4) << "kind " << kind;
    }
}

// The wave on a branch also passes through the sons of the model, in the model's coordinates.
TEST_F(Waves, BranchWavesReachSonsInTheAxesOfTheirModel)
{
    __VN_Model *father = addPoint({0, 0, 0});
    __VN_Model *son = addPoint({0, 0, 0});
    // The son leaves the fixture's list of models, since it is hung under the father next.
    models.pop_back();
    VN_modelCreateParentship(father, son);
    link(son, father);
    // Son and wave are placed so that the son stands 5 from the centre, where the ripple is after
    // half a second. The father stands in the centre itself, which the ripple has left by then.
    father->trans = {100, 0, 0};
    son->trans = {5, 0, 0};
    son->scal = {2, 2, 2};
    VN_modelUpdateSonState(nullptr, father, VN_WITH_SUBTREE);

    wave_list_struct *wave = addWave(VN_WAVE_CIRCULAR);
    wave->icon->trans = {100, 0, 0};
    VN_waveAddMdl(wave, father, /*branch=*/1, /*fromFile=*/0);
    // Half a second after frame 1, so the ripple has travelled 10 * 0.5 = 5.
    at(1 + VN_frameRate / 2);

    // Brings the evaluated points into the son's own axes. The son is scaled by 2, so a move of 1
    // along the father's Y is 0.5 there.
    vn_modelToOwnSpace(son, son->type, son->definition);
    expectNear({0, 0.5f, 0}, firstPoint(son), "son");
    expectNear({0, 0, 0}, firstPoint(father), "father");
}

TEST_F(Waves, TheIconGoesAlongWithTheModelAndComesBack)
{
    __VN_Model *model = addPoint({1, 0, 0});
    model->trans = {10, 20, 30};
    model->vrot = {0, float(M_PI / 2), 0};
    // A scaling of 0 along Z can't be inverted, so this model is a hard case for bringing the icon
    // into its axes.
    model->scal = {2, 4, 0};
    VN_modelUpdateSonState(nullptr, model, VN_WITH_SUBTREE);
    wave_list_struct *wave = addWave(VN_WAVE_CIRCULAR);
    const auto *arrows = static_cast<const VN_Mesh *>(wave->icon->definition);
    // The vertices of the circular icon lie within a radius of 1, so the icon's scaling gives its
    // size directly. The small excess allows for rounding.
    for (int i = 0; i < arrows->nbVertices; ++i)
        EXPECT_LE(length(arrows->vertices[i].position), 1.0001f) << i;
    for (const VN_WaveType type : {VN_WAVE_CIRCULAR, VN_WAVE_PLANAR, VN_WAVE_SPHERICAL})
        EXPECT_TRUE(VN_validMesh(static_cast<VN_Mesh *>(addWave(type)->icon->definition), /*verbose=*/1))
            << type;
    // Kept in variables, so that the icon can be compared with them after it has been detached.
    VN_Vector scaling = {1, 2, 3}, rotation = {0.1f, 0.2f, 0.3f}, translation = {10, 28, 30};
    VN_modelSetState(wave->icon, &scaling, &rotation, &translation);

    VN_waveAddMdl(wave, model, /*branch=*/0, /*fromFile=*/0);
    // Dividing by the model's Z scaling of 0 would give infinity or NaN in the icon. Along X the
    // icon's 1 becomes 1 / 2 in the axes of the model.
    EXPECT_TRUE(std::isfinite(wave->icon->scal.z + wave->icon->trans.z));
    EXPECT_NEAR(0.5f, wave->icon->scal.x, 1e-5);
    VN_waveAddMdl(wave, addPoint({}), /*branch=*/0, /*fromFile=*/0); // refused: the wave has a model already
    EXPECT_EQ(model, wave->model);

    VN_waveDetachMdl(wave, model);
    // The Z scaling of 3 must come back as well. Multiplying by the model's 0 could not give it.
    expectNear(scaling, wave->icon->scal, "scaling");
    expectNear(rotation, wave->icon->vrot, "rotation");
    EXPECT_EQ(nullptr, model->waves);
    EXPECT_EQ("", relations(vn_elementOf(model)));
    expectNear({1, 0, 0}, firstPoint(model), "the model is as it was");
}

TEST_F(Waves, FrozenOnesLeaveWhatTheyDid)
{
    __VN_Model *model = addPoint({0, 0, 0});
    wave_list_struct *wave = addWave(VN_WAVE_CIRCULAR);
    VN_waveAddMdl(wave, model, /*branch=*/0, /*fromFile=*/0);
    // At frame 1 the ripple has just started, so its middle lies over the centre and lifts the
    // point by 1.
    VN_frameCurrent = 1;
    vn_waveFreezeWave(wave);
    EXPECT_EQ(nullptr, wave->model);
    // Long after the wave was taken off, the lifted point must still be there: freezing made the
    // move part of the model.
    at(90);
    expectNear({0, 1, 0}, firstPoint(model), "frozen");
}

TEST_F(Waves, GraphsEndOrRepeat)
{
    // Two points share x = 1, which makes a step from 10 to 20; at the step itself the later point
    // counts.
    wave_list_struct *wave = addWave(VN_WAVE_CIRCULAR, {0, 0, 1, 10, 1, 20, 2, 30});
    // An ending graph is 0 from its last x on. A repeating one has a period of 2, so 5 is read at
    // 1 and gives 20, and -1.5 is read at 0.5 and gives 5. Huge values and NaN must give 0 too,
    // without a search beyond the points.
    const struct {
        float x, ends, repeats;
    } cases[] = {{0, 0, 0},  {0.5f, 5, 5},  {1, 20, 20},   {1.5f, 25, 25}, {2, 0, 0},
                 {5, 0, 20}, {-1.5f, 0, 5}, {1e30f, 0, 0}, {NAN, 0, 0}};
    for (const auto &each : cases)
        for (const int mode : {VN_WAVEGRAPH_ENDS, VN_WAVEGRAPH_REPEATS}) {
            wave->amplitude.extrapolation = mode;
            EXPECT_FLOAT_EQ(mode == VN_WAVEGRAPH_ENDS ? each.ends : each.repeats,
                            vn_waveFindGraphValue(&wave->amplitude, each.x))
                << each.x;
        }

    wave->frame_start = 10;
    wave->frame_end = 30;
    // Stretches x from 0..2 to the frames 10..30, so 1 becomes 20. The even places of the array
    // hold x, and place 6 is the x of the fourth point.
    waveResizeFunctionCurve(wave, &wave->amplitude);
    EXPECT_EQ(10, wave->amplitude.points[0]);
    EXPECT_EQ(20, wave->amplitude.points[2]);
    EXPECT_EQ(30, wave->amplitude.points[6]);
}

TEST_F(Waves, AmplitudesAreDrawnAsSplinesEitherWay)
{
    // Starts without points, so the first graph made here has nothing to replace.
    VN_WaveGraph graphs[2] = {};
    for (const bool back : {false, true}) {
        VN_Spline *spline = VN_splineAllocate();
        for (int i = 0; i < 3; ++i) {
            // The second round adds the same keys from right to left. Both directions must give
            // the same graph, with x rising.
            const int key = back ? 2 - i : i;
            const VN_Vector point = {float(key), key == 1 ? 3.0f : 0.0f, 0};
            VN_splineAddPoint(spline, i, &point);
        }
        __VN_Model *model = addShape(VN_MODELTYPE_SPLINE, spline);
        // The scaling belongs to the graph: the spline ends at x = 2, so the graph must end at 4.
        model->scal = {2, 1, 1};
        EXPECT_EQ(16, vn_waveAmpCreate(&graphs[back], model));
        spline->keys[1].position.x = 9; // the curve turns back, so it is no graph
        // A curve that turns back is refused with 0. The graph made before must survive this,
        // since its values are compared below.
        EXPECT_EQ(0, vn_waveAmpCreate(&graphs[back], model));
    }
    for (const float x : {0.0f, 1.0f, 1.9f, 3.0f})
        EXPECT_NEAR(vn_waveFindGraphValue(&graphs[0], x), vn_waveFindGraphValue(&graphs[1], x), 1e-4);
    // With the scaling, x = 1 is half way to the top key, which stands at x = 2 with height 3, so
    // the height is 1.5.
    EXPECT_NEAR(1.5f, vn_waveFindGraphValue(&graphs[0], 1), 1e-4);
    EXPECT_EQ(4, graphs[1].maxX);
    for (const VN_WaveGraph &graph : graphs)
        ::free(graph.points);
}

TEST_F(Waves, RippleRisesAndFadesByItsCurves)
{
    wave_list_struct *wave = addWave(VN_WAVE_CIRCULAR);
    // addWave has replaced this curve with a constant, so it is made anew to see its own three
    // keys.
    VN_waveInitDecay(wave);
    const fcurve *decay = VN_getWaveFcurvePointer(wave, VN_FCV_WAVE_DECAY);
    ASSERT_EQ(3, decay->nbKeys);
    EXPECT_EQ(10, VN_fkeyFrame(&decay->keys[1]));
    EXPECT_EQ(1, decay->keys[1].value);
    // A number past the last kind of wave curve must give null and not read beyond the table of
    // curves.
    EXPECT_EQ(nullptr, VN_getWaveFcurvePointer(wave, VN_FCV_WAVE_SPREAD + 1));

    wave->icon->vrot = {0, float(M_PI / 2), 0};
    VN_frameCurrent = 7;
    VN_saveKeyWaveRotate(wave);
    VN_saveKeySingleWaveFcv(wave, VN_FCV_WAVE_TRANSLATION_X);
    const fcurve *turn = VN_getWaveFcurvePointer(wave, VN_FCV_WAVE_ROTATION_Y);
    ASSERT_NE(nullptr, turn);
    // The icon keeps its angles in radians, but the curve holds degrees: pi / 2 is stored as 90.
    EXPECT_NEAR(90, turn->keys[0].value, 1e-4);
    // The key for X above has already made a translation curve. A path besides it would give the
    // icon two sources for its position, so none is made.
    VN_saveKeyWaveTranslate(wave, VN_SPLINETYPE_LINEAR, /*link=*/0); // no path: it has curves already
    EXPECT_EQ(nullptr, wave->icon->path);
    VN_frameCurrent = 1;
}

TEST_F(Waves, FollowPaths)
{
    wave_list_struct *wave = addWave(VN_WAVE_CIRCULAR);
    VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
    // Sets two keys, at frames 1 and 25, with scaling, rotation and place changed together. Frame
    // 13 is exactly between them, so each value must be half way: 5 along X, a Y scaling of 2 and
    // a turn of 0.4.
    for (int i = 0; i < 2; ++i) {
        VN_frameCurrent = 1 + 24 * i;
        const VN_Vector scaling = {1, 1 + 2.0f * float(i), 1}, rotation = {0.8f * float(i), 0, 0},
                        position = {10.0f * float(i), 0, 0};
        VN_modelSetState(wave->icon, &scaling, &rotation, &position);
        saveKeyWaveAll(wave);
    }
    // The tests below make no sense without a path, so a missing one ends the test here.
    ASSERT_NE(nullptr, wave->icon->path);
    at(13);
    expectNear({5, 0, 0}, wave->icon->trans, "half way");
    expectNear({1, 2, 1}, wave->icon->scal, "scaled half way");
    expectNear({0.4f, 0, 0}, wave->icon->vrot, "turned half way");
    VN_saveKeyWaveETranslate(wave); // the wave is on a path, so it gets no curves
    EXPECT_EQ(nullptr, VN_getWaveFcurvePointer(wave, VN_FCV_WAVE_TRANSLATION_X));
}

TEST_F(Waves, CopiesHaveTheirOwnGraphAndIcon)
{
    wave_list_struct *wave = addWave(VN_WAVE_PLANAR);
    wave->velocity = 3;
    wave_list_struct *copy = VN_waveDuplicate(wave);
    ASSERT_NE(nullptr, copy);
    // The source goes first, so a graph or icon that the copy merely shared would be gone when it
    // is read below.
    VN_waveDispose(&wave);
    EXPECT_EQ(3, copy->velocity);
    EXPECT_EQ(1, vn_waveFindGraphValue(&copy->amplitude, 0));
    EXPECT_EQ(79, static_cast<VN_Mesh *>(copy->icon->definition)->nbVertices);
    // The copy must also be found by its icon and by its name, so it has to be in the global list
    // of waves.
    EXPECT_EQ(copy, waveFindFromIcon(copy->icon));
    EXPECT_EQ(copy, VN_getWaveByName(copy->name));
}

// --- files

class WaveFiles : public Waves
{
  protected:
    wave_list_struct *readText(const std::string &text)
    {
        // The temporary stream is destroyed at the end of this statement, which closes the file,
        // so the text is complete when it is read in the next one.
        std::ofstream(path) << text;
        return VN_dbwaveAsciiRead(path.c_str());
    }

    std::string written(wave_list_struct *wave)
    {
        // Writing overwrites the one file of this fixture, so a test has to finish reading an
        // earlier content before it calls this again.
        EXPECT_EQ(1, VN_dbwaveAsciiWrite(path.c_str(), wave));
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    void TearDown() override
    {
        remove(path.c_str());
        Waves::TearDown();
    }

    // The process number keeps tests that run at the same time from using each other's file.
    const std::string path = testing::TempDir() + "wave_test_" + std::to_string(getpid()) + ".wav";
};

TEST_F(WaveFiles, ReadBackAsTheyWere)
{
    wave_list_struct *wave = addWave(VN_WAVE_PLANAR, {0, -1.5f, 1, 0.25f});
    // The blank in the name must survive in the file, although the scene's element shows it as an
    // underscore.
    VN_strSet(&wave->name, "long ripple");
    wave->acceleration = -2.5f;
    wave->icon->trans = {1, 2, 3};
    // Values that are easily lost in text: an angle of an eighth of a degree, and below a falloff
    // of 1e-7, which four decimals would turn into 0.
    wave->icon->vrot = {0.5f, 0.125f * float(M_PI / 180), 0};
    wave->falloff_end = 1e-7f;
    const std::string text = written(wave);
    EXPECT_NE(std::string::npos, text.find("  velocity  10.0000\n  acceleration  -2.5000\n"));
    EXPECT_NE(std::string::npos, text.find("  amplitude 2\n      0.0000   -1.5000\n      1.0000   0.2500\n"));

    wave_list_struct *read = VN_dbwaveAsciiRead(path.c_str());
    ASSERT_NE(nullptr, read);
    EXPECT_STREQ("long ripple.0", wave->name); // renamed, since the loaded wave has this name
    EXPECT_EQ("long_ripple.0 long_ripple", names(VN_CHAP_WAVES));
    // Writes the wave that was read and compares it with the first text, so a value that is lost
    // or changed on the way shows up without being named here.
    EXPECT_EQ(text, written(read));
    // The file gives angles, so the rotation matrix of the icon has to be computed while reading,
    // not at the first evaluation.
    EXPECT_NEAR(std::cos(0.5f), read->icon->mrot[1][1], 1e-5);
    EXPECT_FLOAT_EQ(0.125f * float(M_PI / 180), read->icon->vrot.y);
    EXPECT_FLOAT_EQ(1e-7f, read->falloff_end);
    EXPECT_NE(nullptr, VN_findGlData(list, read, VN_GRAF_WAVE));

    __VN_Model *model = addPoint({0, 0, 0}); // the wave runs through the model that it is attached to
    read->icon->trans = {};
    // Without speed the ripple stays at the origin, over the point, where the graph has the height
    // -1.5.
    read->velocity = read->acceleration = 0;
    VN_waveAddMdl(read, model, /*branch=*/0, /*fromFile=*/0);
    at(10);
    EXPECT_NE(0, firstPoint(model).y);
}

TEST_F(WaveFiles, DamagedOnesGiveWhatTheyHold)
{
    // The count before the points isn't relied on: with 2000000000 the reader takes the two pairs
    // that are there and stops at the next word. A graph needs at least two points, so a single
    // pair gives 0. Unknown words and their numbers are passed over, and a text that breaks off
    // still gives a wave.
    const struct {
        const char *text;
        int nbPoints, type;
    } cases[] = {
        {"Wave End", 0, 0},
        {"Wave type 2", 0, 2},
        {"words Wave amplitude 3 0 1 1 1 2 1 type 1 End", 3, 1},
        {"Wave amplitude 2000000000 0 1 1 1 type 1 End", 2, 1},
        {"Wave amplitude 2000000000 0 1 1", 0, 0},
        {"Wave amplitude -5 type 1 End", 0, 1},
        {"Wave amplitude 1 0 1 type 1 End", 0, 1},
        {"Wave nonsense 5 type 1 End", 0, 1},
    };
    for (const auto &each : cases) {
        const wave_list_struct *wave = readText(each.text);
        ASSERT_NE(nullptr, wave) << each.text;
        EXPECT_EQ(each.nbPoints, wave->amplitude.nbPoints) << each.text;
        EXPECT_EQ(each.type, wave->type) << each.text;
    }
    // Without any wave in the text, or without a file, there is nothing to return but null.
    EXPECT_EQ(nullptr, readText(""));
    EXPECT_EQ(nullptr, VN_dbwaveAsciiRead("/nowhere/wave"));
}

TEST_F(WaveFiles, ShareOneStreamWithOtherElements)
{
    wave_list_struct *wave = addWave(VN_WAVE_PLANAR);
    // With VN_pipedFiles set, reading and writing use this open stream, and the path stays empty.
    VN_pipe = tmpfile();
    VN_pipedFiles = 1;
    // The same wave is written twice with different types, so the order of the two can be
    // recognized when they are read.
    for (const int type : {VN_WAVE_PLANAR, VN_WAVE_SPHERICAL}) {
        wave->type = type;
        EXPECT_EQ(1, VN_dbwaveAsciiWrite("", wave));
    }
    // Stands for another element that follows in the stream.
    fputs("next", VN_pipe);
    rewind(VN_pipe);
    for (const int type : {VN_WAVE_PLANAR, VN_WAVE_SPHERICAL}) {
        const wave_list_struct *read = VN_dbwaveAsciiRead("");
        EXPECT_TRUE(read && read->type == type);
    }
    // The reader must stop directly behind its wave. If it had read ahead, the next element would
    // lack its first characters.
    EXPECT_EQ('n', getc(VN_pipe));
    fclose(VN_pipe);
    // Both globals go back, since later reads would otherwise turn to a closed stream.
    VN_pipe = nullptr;
    VN_pipedFiles = 0;
}
