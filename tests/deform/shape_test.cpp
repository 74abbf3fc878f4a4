// Models blend between shapes

#include "core/deform/shape.h"

#include <malloc.h>

#include <cmath>
#include <functional>
#include <set>
#include <utility>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/record_file.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/deform/move_points.h"
#include "core/geometry/primitive.h"
#include "core/matter/camera.h"
#include "core/model/duplicate.h"
#include "core/model/geometry_kind.h"
#include "core/model/transform/edited_points.h"
#include "core/system/vector_operators.h"
#include "tests/deform/moving_geometry.h"
#include "tests/formula.h"

// Shared ground for the tests of shape blending. A model keeps the geometry that is shown in
// data[0] and its keys from data[1] on, while orgdef holds the rest geometry, against which
// movedBy measures. Tests change curves or weights, evaluate the scene with at, and then look at
// data[0].
class Shapes : public AnimatedScene
{
  protected:
    void SetUp() override
    {
        AnimatedScene::SetUp();
        VN_frameCurrent = 1;
    }
    void TearDown() override
    {
        // The current frame is global, so a test that moves it would change the start of later
        // tests if it were not put back here.
        VN_frameCurrent = formerFrame;
        AnimatedScene::TearDown();
    }

    // Takes seconds, not frames; VN_frameToSec converts where a test thinks in frames.
    static void at(float time) { VN_sceneUpdateItems(time); }

    // A model with shape 0 and keys, moved to these places along X
    __VN_Model *addShapes(Kind kind, const std::vector<float> &positions)
    {
        // The unmoved geometry becomes data[0], and the copies follow as keys 1, 2 and so on in
        // the order of the positions. All copies are made from the same unmoved geometry, so the
        // positions are absolute and don't add up.
        __VN_Model *model = addModel("model");
        void *geometry = newGeometry(kind);
        VN_modelAddDefinition(model, typeOf(kind), geometry);
        for (float x : positions)
            VN_modelAddDefinition(model, typeOf(kind), movedCopy(kind, geometry, x));
        // The rest geometry is taken while data[0] is still unmoved; later evaluations overwrite
        // the points of data[0].
        VN_modelCopyOrgDef(model, geometry);
        VN_edAddShape(model);
        return model;
    }

    // Index of the model's shape element, under which animate files the shape curves. It needs
    // VN_edAddShape to have run, as in addShapes.
    int shapesOf(__VN_Model *model) { return vn_indexOf(VN_edGetElemFromShape(model, nullptr)); }

    std::vector<fcurve *> curves(__VN_Model *model, int relation)
    {
        // Room for eight curves, which is also the limit passed to the search. The tests that call
        // this have at most four weight curves at a time.
        fcurve *result[8];
        const int count =
            VN_edFindFcvs(VN_edGetElemFromShape(model, nullptr), VN_RELGR_PARAM, relation, 8, result);
        return {result, result + count};
    }

    // The keys of a curve, each as "value@frame"
    static std::string text(const fcurve *fcv)
    {
        std::string keys;
        for (int i = 0; i < fcv->nbKeys; ++i) {
            // The longest key needs a blank, 13 characters for %g, the @, 11 for %d and the final
            // zero, so 40 bytes are enough.
            char key[40];
            snprintf(key, sizeof key, "%s%g@%d", i ? " " : "", fcv->keys[i].value,
                     VN_fkeyFrame(&fcv->keys[i]));
            keys += key;
        }
        return keys;
    }

    // Needs a model that has an interpolation curve: without one the list is empty and has no
    // first element.
    std::string shapeKeys(__VN_Model *model) { return text(curves(model, VN_ATTR_SHAPE_INTERPOLATION)[0]); }

    // Initialized when the fixture is constructed, thus before SetUp sets the frame to 1.
    const int formerFrame = VN_frameCurrent;
};

// The curve value counts keys from 0, so 1.25 lies a quarter of the way from the second key to the
// third: 20 + 0.25 * 20 = 25. Linear blending runs on backwards (10 - 0.5 * 10 = 5) but stops at
// the last key. Cardinal blending at 1.5 weighs four keys: (-10 + 9 * 20 + 9 * 40 - 80) / 16 =
// 28.125. At 0.5 the curve starts flat: the middle 15, less an eighth of the slope 15 at the
// second key, is 13.125.
TEST_F(Shapes, EveryKindIsBlendedBetweenItsKeys)
{
    // The keys lie at 10, 20, 40 and 80 along X
    const struct {
        VN_ShapeInterpolation how;
        float value, x;
        const char *guards;
    } cases[] = {{VN_SHAPES_LINEAR, 0, 10, "the first key"},
                 {VN_SHAPES_LINEAR, 1.25f, 25, "between keys"},
                 {VN_SHAPES_LINEAR, -0.5f, 5, "backwards beyond the first key"},
                 {VN_SHAPES_LINEAR, 1e30f, 80, "far beyond the last key"},
                 {VN_SHAPES_CARDINAL, 2, 40, "on a key"},
                 {VN_SHAPES_CARDINAL, 1.5f, 28.125f, "between inner keys"},
                 {VN_SHAPES_CARDINAL, 0.5f, 13.125f, "at the start"},
                 {VN_SHAPES_CARDINAL, 3.5f, 85, "beyond the last key it swings"}};

    for (int kind = 0; kind < KINDS; ++kind) {
        __VN_Model *model = addShapes(Kind(kind), {10, 20, 40, 80});
        // With a single key the curve has the same value at all times, so the cases can set the
        // blend by overwriting that key.
        fcurve *fcv = fill(animate(VN_CHAP_SHAPES, shapesOf(model), VN_FCV_SHAPE_INTERPOLATION), {{0, 0}});
        for (const auto &each : cases) {
            model->shapeInterp = each.how;
            fcv->keys[0].value = each.value;
            // Faces of curves have no cardinal blending: they keep the points that they had. The
            // last linear case leaves them at 80, and there they must stay.
            const bool stays = kind == CURVE_FACE && each.how == VN_SHAPES_CARDINAL;
            // Has to be read before the evaluation, which moves the points of the other kinds.
            const float before = movedBy(Kind(kind), model->data[0], model->orgdef);
            at(0);
            EXPECT_NEAR(stays ? before : each.x, movedBy(Kind(kind), model->data[0], model->orgdef), 1e-3)
                << "kind " << kind << ": " << each.guards;
        }
    }
}

// While somebody models a new shape, other commands evaluate the scene at the same frame.
TEST_F(Shapes, PointsWithoutAKeyStayUntilAnotherFrameOrKeyIsShown)
{
    __VN_Model *model = addShapes(MESH, {10, 20});
    fcurve *keys =
        fill(animate(VN_CHAP_SHAPES, shapesOf(model), VN_FCV_SHAPE_INTERPOLATION), {{0, 0}, {1, 1}});
    model->shapeInterp = VN_SHAPES_LINEAR;
    // The frame is 1, a little later than the key at time 0, so the first blend gives 10 or
    // slightly more.
    const float now = VN_frameToSec(VN_frameCurrent);
    const auto displacement = [&] { return movedBy(MESH, model->data[0], model->orgdef); };
    // Plays the part of the user who models: the shown points go back to rest while curves and
    // time stay the same, so the tests can see whether an evaluation blends again.
    const auto moveBack = [&] {
        vn_geometryKind(model->type)->transferPoints(model->orgdef, model->data[0]);
        vn_pointsSettled(model);
    };

    at(now);
    EXPECT_GE(displacement(), 10);
    moveBack();
    // Same time and same curve value as before, so the points must be left at rest. Blending again
    // would wipe out what the user has just modelled.
    at(now);
    EXPECT_EQ(0, displacement());
    // Both keys now choose the second shape, so the value at this same time changes from about 0
    // to 1, and that is enough to blend again.
    keys->keys[0].value = keys->keys[1].value = 1;
    at(now);
    EXPECT_NEAR(20, displacement(), 1e-3) << "the user edits the keys";
    moveBack();
    // The curve is 1 at both times, so it is the change of time alone that must bring the points
    // back to 20.
    at(1);
    at(now);
    EXPECT_NEAR(20, displacement(), 1e-3);

    __VN_Model *slider = addModel("slider");
    // From here on a formula instead of the curve gives the blend, so a change can come from
    // another model without any key being touched.
    addFormula(std::string(model->name) + ".shpint = " + slider->name + ".etrnx");
    slider->trans.x = 1;
    at(now);
    moveBack();
    // The slider still stands at 1, so nothing has changed since the last blend and the points
    // stay at rest.
    at(now);
    EXPECT_EQ(0, displacement());
    slider->trans.x = 0;
    at(now);
    EXPECT_NEAR(10, displacement(), 1e-3) << "the user moves a slider for the shapes";

    moveBack();
    VN_Camera camera = {};
    // Time and slider are as before, which at line by line with the calls above would leave the
    // points alone. An evaluation with a camera must blend nevertheless, because a film has to
    // show what the curves say.
    VN_sceneUpdateItems(now, 1, &camera, 0);
    EXPECT_NEAR(10, displacement(), 1e-3) << "a film is rendered";
    // The formula goes while the model and the slider that it names still exist.
    VN_edRemoveElemExpressions(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), model->elem);
}

// Without the relative flag the result is the mean of the keys by weight: (1 * 10 + 1 * 20) / 2 =
// 15, and a weight of -1 counts as 0, which leaves 10. With the flag each weight scales a key's
// offset from the rest geometry and the offsets are summed: 0.5 * 10 + 0.5 * 20 = 15, and 10 + 20
// = 30. There negative weights do count.
TEST_F(Shapes, WeightsMixAllKeys)
{
    const struct {
        int relative;
        float first, second, x;
        const char *guards;
    } cases[] = {{0, 1, 1, 15, "the mean"},
                 {0, 2, -1, 10, "negative weights count for nothing"},
                 {1, 0.5f, 0.5f, 15, "offsets from the rest geometry"},
                 {1, 1, 1, 30, "offsets add up"},
                 {1, -1, 0, -10, "an offset turned round"},
                 {1, 0, 0, 0, "without weights it has its rest geometry"}};

    for (int kind = 0; kind < KINDS; ++kind) {
        if (kind == CURVE_FACE)
            continue;
        __VN_Model *model = addShapes(Kind(kind), {10, 20});
        model->shapeInterp = VN_SHAPES_WEIGHTED;
        fcurve *weights[2];
        // Weight curves are numbered like the keys in data, from 1, since data[0] is the shown
        // geometry.
        for (int i = 0; i < 2; ++i)
            weights[i] =
                fill(animate(VN_CHAP_SHAPES, shapesOf(model), VN_FCV_SHAPE_WEIGHTS, i + 1), {{0, 0}});
        // The cases share one model and run one after the other, so a result that depended on the
        // points of the previous case would show up here.
        for (const auto &each : cases) {
            model->shapeWeight = int16_t(each.relative);
            weights[0]->keys[0].value = each.first;
            weights[1]->keys[0].value = each.second;
            at(0);
            EXPECT_NEAR(each.x, movedBy(Kind(kind), model->data[0], model->orgdef), 1e-3)
                << "kind " << kind << ": " << each.guards;
        }
    }
}

// Compares a model with its copy under each way of blending, at a time when the curves have moved
// both away from where they were copied.
TEST_F(Shapes, ACopyGoesAsItsSource)
{
    const VN_DuplicSettings former = VN_glbDuplic;
    // Asks for the shape animation to be duplicated as well. The setting is global, so it is put
    // back at the end.
    VN_glbDuplic.shapeAnim = 1;
    __VN_Model *model = addShapes(MESH, {10, 20, 40});
    fill(animate(VN_CHAP_SHAPES, shapesOf(model), VN_FCV_SHAPE_INTERPOLATION), {{0, 0}, {2, 2}});
    // The weights of the keys rise to 1, 2 and 3, so each key has a different influence. As long
    // as the curves rise alike, the mean is (10 + 2 * 20 + 3 * 40) / 6, about 28.3, while the
    // relative sum grows with time.
    for (const int key : {1, 2, 3})
        fill(animate(VN_CHAP_SHAPES, shapesOf(model), VN_FCV_SHAPE_WEIGHTS, key), {{0, 0}, {2, float(key)}});

    const struct {
        VN_ShapeInterpolation how;
        int relative;
    } methods[] = {
        {VN_SHAPES_LINEAR, 0}, {VN_SHAPES_CARDINAL, 0}, {VN_SHAPES_WEIGHTED, 0}, {VN_SHAPES_WEIGHTED, 1}};
    std::set<float> positions;
    for (const auto &method : methods) {
        model->shapeInterp = method.how;
        model->shapeWeight = int16_t(method.relative);
        // The copy is taken at time 0 and compared at 0.7, so it can't pass by just keeping the
        // points that it was copied with.
        at(0);
        __VN_Model *copy = VN_modelCopy(model, /*father=*/nullptr);
        models.push_back(copy);
        VN_graflistAddData(list, copy, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // Runs when the copy is already in the list of the scene, and before the first evaluation
        // that is to move it.
        VN_modelCopyFromSetup(model, copy);
        at(0.7f);
        const float position = movedBy(MESH, model->data[0], model->orgdef);
        // Both are measured against the rest geometry of the source, so an offset of the copy as a
        // whole would be noticed too.
        EXPECT_NEAR(position, movedBy(MESH, copy->data[0], model->orgdef), 1e-3)
            << method.how << method.relative;
        // Four different positions prove that the methods really differ here. If the model ignored
        // its method, source and copy would still agree and the check above would say nothing.
        positions.insert(position);
    }
    EXPECT_EQ(std::size(methods), positions.size()) << "each way is another";
    VN_glbDuplic = former;
}

TEST_F(Shapes, NormalsFollowAndOtherPointsAreRefused)
{
    // Both keys lie at rest, so they differ in nothing but the normal of one corner.
    __VN_Model *model = addShapes(MESH, {0, 0});
    auto **shapes = reinterpret_cast<VN_Mesh **>(model->data);
    shapes[1]->polygons[0].nodes[2].normal = {1, 0, 0};
    shapes[2]->polygons[0].nodes[2].normal = {0, 1, 0};
    // A quarter of the way, the normal is 0.75 of the first and 0.25 of the second. The blend
    // isn't brought back to length 1.
    fcurve *fcv = fill(animate(VN_CHAP_SHAPES, shapesOf(model), VN_FCV_SHAPE_INTERPOLATION), {{0, 0.25f}});
    at(0);
    EXPECT_FLOAT_EQ(0.75f, shapes[0]->polygons[0].nodes[2].normal.x);
    EXPECT_FLOAT_EQ(0.25f, shapes[0]->polygons[0].nodes[2].normal.y);

    // Key 1 becomes a mesh that doesn't match the others. Value 0 asks for just this key, so the
    // normal from the previous evaluation shows that the blend was refused as a whole.
    VN_modelSubstituteIDefinition(model, 1, newMesh(7));
    fcv->keys[0].value = 0;
    at(0);
    EXPECT_FLOAT_EQ(0.75f, shapes[0]->polygons[0].nodes[2].normal.x);
    EXPECT_EQ(0, VN_shapeanimCheckTopoValidity(model));
}

TEST_F(Shapes, SurfacesLookOutwardWhateverTheWeights)
{
    // Weight -1 carries the mesh to -10 and weight 0.01 to 0.1. Normals that were scaled by the
    // weights would point inward in the first case and be almost zero in the second, so they are
    // compared with those of the rest geometry.
    __VN_Model *model = addShapes(MESH, {10});
    const VN_Vector outward = static_cast<VN_Mesh *>(model->orgdef)->polygons[0].nodes[0].normal;
    model->shapeInterp = VN_SHAPES_WEIGHTED;
    model->shapeWeight = 1;
    fill(animate(VN_CHAP_SHAPES, shapesOf(model), VN_FCV_SHAPE_WEIGHTS, 1), {{0, -1}, {1, 0.01f}});
    for (float time : {0.0f, 1.0f}) {
        at(time);
        EXPECT_NEAR(time == 0 ? -10 : 0.1f, movedBy(MESH, model->data[0], model->orgdef), 1e-3);
        const VN_Vector normal = static_cast<VN_Mesh *>(model->data[0])->polygons[0].nodes[0].normal;
        EXPECT_NEAR(outward.x, normal.x, 1e-5);
        EXPECT_NEAR(outward.z, normal.z, 1e-5);
    }
}

// Keys are kept in order of time, and the values of the interpolation curve number them from 0.
// Each insertion or removal must therefore renumber that curve, shift the shapes in data and adapt
// the weight curves together.
TEST_F(Shapes, KeysStayInStepWithTheirCurves)
{
    __VN_Model *model = addModel("model");
    void *geometry = newGeometry(SPLINE);
    VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, geometry);
    // Each call starts from the shown points and moves them on by x. With x = 1 the first point
    // thus counts the calls, which tells later which call made a shape: "3 1 2" means that the
    // third call made the first key.
    const auto keyAt = [&](int frame, float x) {
        auto *moved = static_cast<VN_Spline *>(movedCopy(SPLINE, model->data[0], x));
        VN_splineTransferPoints(moved, static_cast<VN_Spline *>(model->data[0]));
        VN_splineDispose(&moved);
        VN_frameCurrent = frame;
        VN_shapeAddKey(model, VN_REPLACE_KEY, VN_KEY_FROM_SHAPE);
    };
    const auto shapes = [&] {
        std::string text;
        for (int i = 1; i < model->nbdef; ++i)
            text += (i > 1 ? " " : "") + std::to_string(int(pointOf(SPLINE, model->data[i], 0).x));
        return text;
    };

    keyAt(10, 1);
    EXPECT_EQ("0@10", shapeKeys(model));
    keyAt(20, 1);
    keyAt(5, 1); // before all other keys
    // The new key takes value 0, and the keys that were 0 and 1 move up by one, as do their
    // shapes.
    EXPECT_EQ("0@5 1@10 2@20", shapeKeys(model));
    EXPECT_EQ("3 1 2", shapes());
    keyAt(15, 1); // between two keys
    EXPECT_EQ("0@5 1@10 2@15 3@20", shapeKeys(model));
    EXPECT_EQ("3 1 4 2", shapes());
    keyAt(15, 1); // replaces the key
    EXPECT_EQ("3 1 5 2", shapes());

    const auto weightNames = [&] {
        std::string names;
        for (fcurve *weight : curves(model, VN_ATTR_SHAPE_WEIGHTS))
            names += vn_elementOf(weight)->listNode->name + std::string(" ");
        return names;
    };
    EXPECT_EQ("shpwgt0 shpwgt1 shpwgt2 shpwgt3 ", weightNames());

    // Each weight is 1 at its own key, and 0 at all others.
    const std::vector<fcurve *> weights = curves(model, VN_ATTR_SHAPE_WEIGHTS);
    // Ends the test if the number is wrong, since the loops below index four curves.
    ASSERT_EQ(4u, weights.size());
    const int frames[] = {5, 10, 15, 20};
    for (int key = 0; key < 4; ++key)
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(i == key, VN_fcurveFrameValue(weights[i], frames[key]))
                << key << ", " << text(weights[i]);

    // Key 2 is the one at frame 10, with the shape of the first call. Its weight curve is removed
    // in a call of its own; after that the numbers of keys, shapes and weight names close up.
    VN_removeShapeWeightFcurve(model, 2);
    VN_shapeRemoveKey(model, 2);
    EXPECT_EQ("0@5 1@15 2@20", shapeKeys(model));
    EXPECT_EQ("3 5 2", shapes());
    EXPECT_EQ(3u, curves(model, VN_ATTR_SHAPE_WEIGHTS).size());

    EXPECT_EQ("shpwgt0 shpwgt1 shpwgt2 ", weightNames());
    // With no weight curves left, the next key must create them for the older keys too, hence four
    // names and not one.
    vn_shapeWeightFcurveDispose(model);
    keyAt(25, 1); // needs new ones
    EXPECT_EQ("shpwgt0 shpwgt1 shpwgt2 shpwgt3 ", weightNames());
    VN_shapeRemoveKey(model, 4);

    // Keys keep their time in seconds, so a higher rate moves them to other frames: 20 * 4 / 3 =
    // 26.7. Frame 27 is the nearest, and a key set there must replace that one rather than stand
    // beside it.
    const float rate = std::exchange(VN_frameRate, VN_frameRate * 4 / 3);
    keyAt(27, 1); // replaces the last key, which is now at 26.7
    EXPECT_EQ("3 5 7", shapes());
    VN_frameRate = rate;

    // Removing key 1 lets the next one take its place, until just the shown geometry is left. The
    // curves must go with the last key.
    while (model->nbdef > 1)
        VN_shapeRemoveKey(model, 1);
    EXPECT_TRUE(curves(model, VN_ATTR_SHAPE_INTERPOLATION).empty());
    EXPECT_TRUE(curves(model, VN_ATTR_SHAPE_WEIGHTS).empty());
}

// Moves a wave along the mesh, further in each frame
static void bend(VN_Mesh *mesh, int frame)
{
    // The height is set from x and the frame, not added to, so bending the same mesh again leaves
    // no trace of earlier frames.
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position.y = std::sin(mesh->vertices[i].position.x + float(frame));
    vn_finishMove(VN_MODELTYPE_MESH, mesh);
}

// Two meshes count as equal if they would be written to a file alike, so the comparison covers
// flags, normals and polygons as far as the writer stores them.
static std::string contentOf(void *mesh)
{
    char *bytes = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&bytes, &size);
    RecordWriter out{{file, VN_versionOutput}};
    vn_geometryChunk(VN_MODELTYPE_MESH)->write(out, mesh);
    // The buffer and its size are valid once the stream has been flushed or closed, so this comes
    // before they are read.
    fclose(file);
    const std::string content(bytes, size);
    free(bytes);
    return content;
}

TEST(MovedPoints, ViewsShowAPatchWhereItIs)
{
    auto *patch = static_cast<VN_Patch *>(newGeometry(PATCH));
    // The lines have to exist before the points move; otherwise there would be nothing outdated
    // for vn_finishMove to renew. Lines left as they were would lie 3 below the patch.
    VN_patchComputeSurface(patch); // the lines that views show
    for (int i = 0; i < patch->uNbPoints * patch->vNbPoints; ++i)
        patch->points[i].y += 3;
    vn_finishMove(VN_MODELTYPE_PATCH, patch);
    VN_Vector first;
    VN_patchValue(patch, 0, 0, &first);
    EXPECT_LT(length(patch->uLines[0] - first), 1e-5f);
    VN_patchDispose(&patch);
}

// Hundreds of keys may be plotted for a large mesh, so keys share the polygons.
TEST_F(Shapes, KeysOfAMeshTakeLittleMoreThanTheirPoints)
{
    __VN_Model *model = addModel("model");
    VN_Mesh *mesh = VN_meshGrid(100, 100, 100, 100);
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
    // Large arrays may be mapped separately instead of coming from the heap, and mallinfo2 counts
    // those in hblkhd, so both numbers are needed.
    const auto bytes = [] {
        const struct mallinfo2 memory = mallinfo2();
        return memory.uordblks + memory.hblkhd;
    };
    const auto plot = [&](int first, int last) {
        // The global frame itself is the counter, since VN_shapeAddKey sets the key at the current
        // frame.
        for (VN_frameCurrent = first; VN_frameCurrent <= last; ++VN_frameCurrent) {
            bend(mesh, VN_frameCurrent);
            VN_shapeAddKey(model, VN_REPLACE_KEY, VN_KEY_FROM_SHAPE);
            at(float(VN_frameCurrent));
        }
    };
    // Two keys come first, so that whatever the keys share exists before the memory is measured.
    plot(1, 2);
    const size_t before = bytes();
    plot(3, 12);
    plot(1, 12); // replaces all keys
    EXPECT_EQ(13, model->nbdef);
    // Ten keys were added since the measurement. Each may take one and a half times the size of
    // its points, and replacing all twelve must not leave the old ones behind.
    EXPECT_LT(bytes(), before + 10 * size_t(mesh->nbVertices) * sizeof(VN_Vector) * 3 / 2);
}

TEST_F(Shapes, AnEditOfOneMeshLeavesTheOtherKeysAsTheyWere)
{
    __VN_Model *model = addModel("model");
    VN_Mesh *mesh = VN_meshGrid(10, 10, 8, 8);
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
    // Marks on a vertex and an edge, so that the comparison of contents would notice if a key lost
    // them.
    mesh->vertices[3].flags |= VN_VERTEX_TAGGED;
    vn_meshEdge(mesh, 20).flags |= VN_EDGE_HARD_BY_HAND;
    std::vector<std::string> keyed;
    const std::function<void(VN_Node &)> normals[] = {
        [](VN_Node &) {}, // computed normals
        [](VN_Node &corner) {
            corner.normal = {0, 1, float(corner.vertex)};
        }, // one normal for each vertex
        [](VN_Node &corner) {
            corner.normal = {0, 1, float(corner.edge)};
        },                                         // a normal for each corner
        [](VN_Node &corner) { corner.u = 0.5f; }}; // changed polygons
    // Each round sets a key at a frame of its own and changes the corners in another way, so the
    // keys differ in how much they can share. keyed[k - 1] then belongs to data[k].
    for (const auto &change : normals) {
        bend(mesh, ++VN_frameCurrent);
        for (int i = 0; i < mesh->nbPolygons; ++i)
            std::for_each_n(mesh->polygons[i].nodes, mesh->polygons[i].nbNodes, change);
        VN_shapeAddKey(model, VN_REPLACE_KEY, VN_KEY_FROM_SHAPE);
        keyed.push_back(contentOf(mesh));
    }
    ASSERT_EQ(5, model->nbdef);

    // The returned mesh may be edited, so it must hold all of the key's content and no polygons
    // that another key still uses.
    auto *edited = static_cast<VN_Mesh *>(vn_wholeShape(model, 1));
    EXPECT_EQ(keyed[0], contentOf(edited));
    edited->polygons[5].flags |= VN_POLYGON_SELECTED;
    EXPECT_EQ(1, VN_meshDeletePolygonSelected(edited, /*byTag=*/0));
    // Each remaining key is compared twice: as it is stored, and after it has been made whole.
    for (int key = 2; key <= 4; ++key) {
        EXPECT_EQ(keyed[size_t(key) - 1], contentOf(model->data[key])) << "key " << key;
        void *shape = vn_wholeShape(model, key);
        EXPECT_EQ(keyed[size_t(key) - 1], contentOf(shape)) << "key " << key;
        EXPECT_EQ(1, VN_validMesh(static_cast<VN_Mesh *>(shape), /*verbose=*/1));
    }
}
