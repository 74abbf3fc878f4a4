/*
 * Checks how a model holds its geometry: the shapes in data[], the current one in definition and
 * an optional original in orgdef. Small splines with known x values are handed to models, changed
 * through the functions for shapes, deformers, transformations and copies, and read back as single
 * numbers. A deformed model has a definition of its own beside data[0]; otherwise the two are the
 * same pointer. Geometry given to a model goes with it on disposal, whereas deformers and lattices
 * that live on the stack must be detached first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>
#include <vector>

#include "core/database/settings.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/geometry/spline.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"

namespace
{

// Puts the keys on the x axis, so that one float per key is enough to tell shapes apart. The
// result is a raw pointer that the tests hand to a model.
VN_Spline *spline(std::vector<float> positions)
{
    VN_Spline *spline = VN_splineAllocate();
    spline->nbKey = int(positions.size());
    spline->keys = VN_splineKeyAllocate(spline->nbKey);
    for (int i = 0; i < spline->nbKey; ++i)
        spline->keys[i].position = {positions[i], 0, 0};
    return spline;
}

// Takes an untyped pointer because definition, data[] and orgdef are untyped. Nothing is checked:
// the geometry must be a spline and key must be below its nbKey.
float positionOf(const void *geometry, int key = 0)
{
    return static_cast<const VN_Spline *>(geometry)->keys[key].position.x;
}

// With a father, the new model becomes part of his branch, so disposing the root is enough at the
// end of a test.
__VN_Model *model(VN_Spline *base, __VN_Model *father = nullptr)
{
    __VN_Model *model = VN_modelGetNode(base, VN_MODELTYPE_SPLINE, "curve");
    if (father)
        VN_modelCreateParentship(father, model);
    return model;
}

// Begins each test with all options for duplicates switched off, and restores the user's options.
struct Copies : testing::Test {
    // Filled while the fixture is constructed, which is before SetUp() clears the global options.
    VN_DuplicSettings options = VN_glbDuplic;

    void SetUp() override { VN_glbDuplic = {}; }
    void TearDown() override { VN_glbDuplic = options; }
};

} // namespace

TEST(Definitions, AreAddedInsertedAndWalked)
{
    VN_Spline *second = spline({2}), *zeroth = spline({0});
    __VN_Model *curve = model(spline({1}));
    EXPECT_EQ(curve->type, VN_MODELTYPE_SPLINE);
    EXPECT_EQ(curve->definition, curve->data[0]);

    // Positions outside the array are clamped. With one shape held, 99 appends and gives 1, 2;
    // then -1 inserts in front and gives 0, 1, 2.
    VN_modelAddIDefinition(curve, 99, VN_MODELTYPE_SPLINE, second);
    VN_modelAddIDefinition(curve, -1, VN_MODELTYPE_SPLINE, zeroth);
    EXPECT_EQ(curve->definition, zeroth); // the first shape has become the base
    curve->orgdef = spline({7});

    std::vector<float> walked;
    // The iterator must start at 0. The function advances it through the pointer and returns null
    // at the end, after handing out orgdef behind the shapes in data[]. That is why 7 comes last
    // and the count is 3 + 1 = 4.
    int iterator = 0;
    while (void *geometry = VN_modelNextDefGet(curve, &iterator))
        walked.push_back(positionOf(geometry));
    EXPECT_EQ(walked, (std::vector<float>{0, 1, 2, 7}));
    EXPECT_EQ(VN_modelDefCount(curve), 4);

    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
}

TEST(Definitions, GoOneByOne)
{
    __VN_Model *curve = model(spline({1}));
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, spline({2}));

    // With two shapes the valid positions are 0 and 1, so 2 is refused with 0 and nothing is
    // removed.
    EXPECT_EQ(VN_modelDeleteIDefinition(curve, 2), 0);
    // Removing the base moves the next shape to position 0 and makes it the definition. Removing
    // the last shape is allowed, too, and leaves the model without type and geometry.
    EXPECT_EQ(VN_modelDeleteIDefinition(curve, 0), 1);
    EXPECT_EQ(positionOf(curve->definition), 2);
    EXPECT_EQ(VN_modelDeleteIDefinition(curve, 0), 1);
    EXPECT_EQ(curve->type, VN_MODELTYPE_NULL);
    EXPECT_EQ(curve->definition, nullptr);
    int iterator = 0;
    EXPECT_EQ(VN_modelNextDefGet(curve, &iterator), nullptr);

    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
}

TEST(Definitions, AreExchangedWithAHeldSet)
{
    __VN_Model *curve = model(spline({1})), *held = model(spline({5}));
    void *orgdef = nullptr;
    EXPECT_EQ(VN_modelSwapGeometry(curve, &held->type, &held->nbdef, &held->data, &orgdef), 1);
    EXPECT_EQ(positionOf(curve->definition), 5);
    EXPECT_EQ(positionOf(held->data[0]), 1);
    // The exchange got only the type, the count and the array of the held model. Its definition
    // would still point at the spline with 5, which now belongs to the other model.
    held->definition = held->data[0];

    // A model without geometry has nothing to give, so the exchange is refused with 0.
    __VN_Model *empty = VN_modelAllocate("empty");
    EXPECT_EQ(VN_modelSwapGeometry(empty, &held->type, &held->nbdef, &held->data, &orgdef), 0);

    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
    VN_modelDispose(&held, VN_WITHOUT_BROTHERS);
    VN_modelDispose(&empty, VN_WITHOUT_BROTHERS);
}

// A user sets types and steps of the shown surface. Each shape must then look as if it was made with them.
TEST(Definitions, AllShapesOfASurfaceTakeItsSettings)
{
    // The two shapes have different points, so the comparison below would notice if one shape's
    // points were used for both. For u = 2 and v = 3, shape 0 has (2, 6, 6) and shape 1 has (9, 2,
    // 3).
    const auto newPatch = [](int shape, VN_SplineType uType, VN_SplineType vType) {
        return makePatch({uType, vType, 6, 7, false, false}, [=](int u, int v) {
            return shape == 0 ? VN_Vector{float(u), 2.0f * float(v), float(u * v)}
                              : VN_Vector{float(v * v), float(u), 3};
        });
    };
    const auto refine = [](VN_Patch *patch) {
        patch->uStep = 7;
        patch->vStep = 5;
    };
    __VN_Model *model = VN_modelAllocate("patch");
    for (const int shape : {0, 1})
        VN_modelAddDefinition(model, VN_MODELTYPE_PATCH,
                              newPatch(shape, VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BSPLINE).release());
    // Only the current shape is changed by hand. The update has to carry its types and steps to
    // the other one.
    auto *shown = static_cast<VN_Patch *>(model->definition);
    shown->uType = VN_SPLINETYPE_BSPLINE;
    shown->vType = VN_SPLINETYPE_CARDINAL;
    refine(shown);
    VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
    for (const int shape : {0, 1}) {
        // The reference is made with the new types from the start and never had the old ones. Its
        // steps must be set before the update, which computes the lines that are compared.
        const PatchPtr expected = newPatch(shape, VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_CARDINAL);
        refine(expected.get());
        VN_patchUpdateMatrix(expected.get());
        VN_patchUpdateSurface(expected.get());
        const auto *actual = static_cast<VN_Patch *>(model->data[shape]);
        // These must be assertions that end the test, since both sizes bound the loop that reads
        // the two arrays.
        ASSERT_EQ(expected->nbULines, actual->nbULines);
        ASSERT_EQ(expected->uLinePoints, actual->uLinePoints);
        for (int i = 0; i < actual->nbULines * actual->uLinePoints; ++i)
            ASSERT_LT(length(expected->uLines[i] - actual->uLines[i]), 1e-5f) << shape << " " << i;
    }
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);

    model = VN_modelAllocate("surface");
    for (int shape = 0; shape < 2; ++shape)
        VN_modelAddDefinition(model, VN_MODELTYPE_NURBS_SURFACE,
                              makeSurface({4, 5, 0, {}}, {3, 4, 0, {}}).release());
    // std::tie yields references into the surface, so the same lambda writes the settings of shape
    // 0 and reads those of shape 1.
    const auto settingsOf = [&](int shape) {
        auto &srf = *static_cast<VN_NurbsSrf *>(model->data[shape]);
        return std::tie(srf.uNoStep, srf.vNoStep, srf.uCurveDraw, srf.vCurveDraw);
    };
    settingsOf(0) = std::tuple{4, 5, 6, 7};
    VN_modelUpdateAll(model, /*surfaces=*/1, /*definitions=*/1);
    EXPECT_EQ(settingsOf(1), (std::tuple{4, 5, 6, 7}));
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST(Lattices, AreInsertedWhereTheirKeyBelongs)
{
    VN_Lattice lattices[4] = {};
    __VN_Model *curve = VN_modelAllocate("curve");
    // The key is the wanted position, limited to the present length. By index in the local array,
    // the list grows as 1; then 1, 3; then 0, 1, 3; and finally 0, 1, 2, 3. Branch 0 chooses the
    // node's own list, so nbBranchLat stays 0.
    VN_modelAddILattice(curve, /*branch=*/0, 7, &lattices[1]);
    VN_modelAddILattice(curve, /*branch=*/0, 99, &lattices[3]);
    VN_modelAddILattice(curve, /*branch=*/0, -1, &lattices[0]);
    VN_modelAddILattice(curve, /*branch=*/0, 2, &lattices[2]);

    ASSERT_EQ(curve->nbNodeLat, 4);
    EXPECT_EQ(curve->nbBranchLat, 0);
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(curve->nodeLat[i], &lattices[i]);

    // The lattices live on the stack, so the model must not find them when it frees its own.
    std::fill_n(curve->nodeLat, 4, nullptr);
    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
}

TEST_F(Copies, AShapeIsAppliedToTheBaseWhenItFits)
{
    __VN_Model *curve = model(spline({1, 2}));
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, spline({3, 4}));
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, spline({5, 6, 7})); // a point more than the base

    // Applying a shape writes its points into the base, which therefore holds 4 at key 1
    // afterwards. It needs equal numbers of points: shape 2 has three against two, and position 3
    // doesn't exist. Both are refused with 0 and leave the base as it was.
    EXPECT_EQ(VN_modelSetCurrentDefinition(curve, 1), 1);
    EXPECT_EQ(positionOf(curve->data[0], 1), 4);
    EXPECT_EQ(VN_modelSetCurrentDefinition(curve, 2), 0);
    EXPECT_EQ(VN_modelSetCurrentDefinition(curve, 3), 0);
    EXPECT_EQ(positionOf(curve->data[0], 1), 4);
    EXPECT_EQ(VN_modelValidateShape(curve), 0);

    // A base with another number of points than the shapes is replaced by a copy of the first shape.
    EXPECT_EQ(VN_modelSubstituteIDefinition(curve, 0, spline({9})), 1);
    // The new base has one key and shape 1 has two, so the base is replaced and 1 is returned. It
    // must be a copy: with a shared pointer, disposing the model would free the same spline twice.
    EXPECT_EQ(VN_modelValidateShape(curve), 1);
    EXPECT_EQ(positionOf(curve->definition, 1), 4);
    EXPECT_NE(curve->data[0], curve->data[1]);

    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
}

TEST_F(Copies, ABranchDeformerReachesAllBelowAndSparesTheBase)
{
    __VN_Model *root = model(spline({0})), *son = model(spline({1}), root),
               *grandson = model(spline({2}), son);
    son->trans = {10, 0, 0};
    grandson->trans = {20, 0, 0};
    // The translations were written straight into the fields, so the state of the branch is
    // brought up to date before the deformer depends on it.
    VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);

    VN_SplFitting bend = {};
    // Apart from this switch the deformer is all zero and moves no point. A deformed position thus
    // shows just the change into the root's space: 2 + 20 + 10 = 32.
    bend.active = 1;
    root->branchSplFit = &bend;
    VN_modelUpdateDependency(root, nullptr);

    // latdep names the model whose deformer acts on this one. Without an active deformer it is the
    // model itself, as the end of this test shows.
    EXPECT_EQ(root->latdep, root);
    EXPECT_EQ(son->latdep, root);
    EXPECT_EQ(grandson->latdep, root);
    EXPECT_TRUE(VN_isModelDeformed(grandson));
    // The deformer works in the root's space, on a base that stays unchanged.
    EXPECT_EQ(positionOf(grandson->definition), 32);
    EXPECT_EQ(positionOf(grandson->data[0]), 2);
    // The count takes in the base and the deformed copy.
    EXPECT_EQ(VN_modelDefCount(grandson), 2);

    VN_modelAddDefinition(grandson, VN_MODELTYPE_SPLINE, spline({5}));
    // The deformed copy is computed again from the new points: 5 + 20 + 10 = 35.
    EXPECT_EQ(VN_modelSetCurrentDefinition(grandson, 1), 1);
    EXPECT_EQ(positionOf(grandson->definition), 35) << "another shape is deformed, too";
    EXPECT_EQ(VN_modelDeleteIDefinition(grandson, 1), 1);
    // Applying the shape had written 5 into the base, and deleting the shape doesn't undo that.
    // With 2 put back, the next position is 2 + 20 + 11 = 33.
    static_cast<VN_Spline *>(grandson->data[0])->keys[0].position.x = 2;

    // Moving a model below the deformer changes its deformed shape; moving the deformer itself doesn't.
    const VN_Vector there = {11, 0, 0};
    VN_modelSetTranslation(son, &there, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    EXPECT_EQ(positionOf(grandson->definition), 33);
    VN_modelSetTranslation(root, &there, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    EXPECT_EQ(positionOf(grandson->definition), 33);

    bend.active = 0;
    // Clearing the switch alone changes nothing yet. This call drops the deformed copy and lets
    // definition point at the base again.
    VN_modelUpdateDependency(root, nullptr);
    EXPECT_EQ(grandson->latdep, grandson);
    EXPECT_EQ(grandson->definition, grandson->data[0]);
    EXPECT_FALSE(VN_isModelDeformed(root));

    // The deformer is a local variable, so it is detached before the model is freed.
    root->branchSplFit = nullptr;
    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
}

TEST_F(Copies, AWorkingCopyFollowsABaseOfAnotherSize)
{
    __VN_Model *curve = model(spline({1, 2}));
    VN_SplFitting bend = {};
    bend.active = 1;
    curve->nodeSplFit = &bend;
    VN_modelUpdateDependency(curve, nullptr);
    // The steps below free the base by hand, which is possible only while definition is a separate
    // copy.
    ASSERT_NE(curve->definition, curve->data[0]);

    VN_Spline *longer = spline({3, 4, 5});
    auto *old = static_cast<VN_Spline *>(curve->data[0]);
    VN_splineDispose(&old);
    curve->data[0] = longer;
    // The base was exchanged behind the model's back, so the copy still has two keys until this
    // call fits it to three.
    VN_modelReadjustDefinition(curve);
    EXPECT_EQ(static_cast<VN_Spline *>(curve->definition)->nbKey, 3);

    curve->nodeSplFit = nullptr;
    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
}

TEST_F(Copies, TheCentreMovesUnderTheGeometry)
{
    __VN_Model *curve = model(spline({1}));
    const VN_Vector there = {5, 0, 0}, twice = {2, 2, 2};
    // With the points staying in place, the local position makes up for each change: 1 - 5 = -4
    // after the move, then -4 / 2 = -2 after the scaling. Back in the world this is -2 * 2 + 5 =
    // 1, with the translation in row 3 of the matrix.
    VN_modelSetTranslation(curve, &there, VN_WHOLE_BRANCH, VN_POINTS_STAY);
    VN_modelSetScaling(curve, &twice, VN_WHOLE_BRANCH, VN_POINTS_STAY);

    EXPECT_FLOAT_EQ(positionOf(curve->definition), -2);
    EXPECT_FLOAT_EQ(positionOf(curve->definition) * curve->gmat[0][0] + curve->gmat[3][0], 1);
    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
}

TEST_F(Copies, TakeTheGeometryThatTheOptionsLeave)
{
    __VN_Model *curve = model(spline({1}));
    // Three values tell the sources apart: 1 is the current geometry, 7 the original and 2 an
    // added shape.
    curve->orgdef = spline({7});

    // A model without shapes has one geometry. Of a model with shapes, the copy gets the original or the current
    // geometry.
    const struct {
        int shapes, copyShapes, copyEvaluated;
        float expected;
    } cases[] = {{0, 0, 0, 1}, {0, 0, 1, 1}, {1, 0, 0, 7}, {1, 0, 1, 1}, {1, 1, 0, 1}};
    for (const auto &given : cases) {
        // Shapes are added but not removed again, so the cases must be sorted by their number of
        // shapes. The first two run with the base alone, the others with one shape more.
        while (curve->nbdef <= given.shapes)
            VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, spline({2}));
        VN_glbDuplic.shapeAnim = given.copyShapes;
        VN_glbDuplic.copyDeformed = given.copyEvaluated;

        __VN_Model *copy = VN_modelCopyNode(curve, /*single=*/0);
        EXPECT_EQ(copy->nbdef, 1);
        EXPECT_EQ(positionOf(copy->data[0]), given.expected)
            << given.shapes << given.copyShapes << given.copyEvaluated;
        // The original is passed on in each case. The copy is freed in each round while the source
        // lives on, so the two must not share geometry.
        EXPECT_EQ(positionOf(copy->orgdef), 7);
        VN_modelDispose(&copy, VN_WITHOUT_BROTHERS);
    }
    VN_modelDispose(&curve, VN_WITHOUT_BROTHERS);
}
