/*
 * Exercises the classical scaling method, under which scaling a father alone leaves its children
 * where they are and shears their local matrices. Most tests build a father and a son, or a bone
 * chain, change scalings, and compare matrices or positions from before and after. Several then
 * rebuild the tree from its root, so that the stored states and compensation have to give the same
 * result again. The code works on global settings and the global current frame, so each test has
 * to put back what it changes.
 */
#include "core/kinematics/classic_scaling.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "core/anim/savekey/keying.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/kinematics/inverse_kinematics/chain_edit.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/scaling_method.h"
#include "tests/anim/animated_scene.h"
#include "tests/kinematics/chain_fixture.h"

namespace
{
// Gives the largest absolute difference between matching elements, so one tolerance bounds all 16.
// The index splits into row and column: i = 6 is row 1, column 2.
float difference(const float a[4][4], const float b[4][4])
{
    float most = 0;
    for (int i = 0; i < 16; ++i)
        most = std::max(most, std::fabs(a[i / 4][i % 4] - b[i / 4][i % 4]));
    return most;
}

// Copies the globals in its member initializers, which run before the constructor body changes
// them; the destructor writes the copies back. Tests may therefore set the frame or the evaluating
// flag freely.
struct ClassicScaling : testing::Test {
    const VN_Manipulation settings = VN_glbManip;
    const VN_AnimSettings animation = VN_glbAnim;
    const int32_t frame = VN_frameCurrent;
    __VN_Model *father = VN_modelAllocate("father"), *son = VN_modelAllocate("son");

    ClassicScaling()
    {
        // Clears the other manipulation settings first, so the results don't depend on what was
        // set before.
        VN_glbManip = {};
        VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
        VN_modelCreateParentship(father, son);
        place(son, {1, 2, 1}, {0.4f, -0.3f, 0.8f}, {1, 2, 3});
        place(father, {1, 1, 1}, {0.1f, 0.2f, 0.3f}, {5, 0, 0});
    }
    ~ClassicScaling() override
    {
        VN_modelDispose(&father, VN_WITHOUT_BROTHERS);
        VN_glbManip = settings;
        VN_glbAnim = animation;
        VN_frameCurrent = frame;
    }

    static void place(__VN_Model *model, VN_Vector scaling, VN_Vector rotation, VN_Vector translation)
    {
        VN_modelSetState(model, &scaling, &rotation, &translation);
    }
    void scaleFatherAlone(VN_Vector scaling)
    {
        VN_modelSetScaling(father, &scaling, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    }

    // The cosine of the angle between the son's Y and Z axes, in its father's space
    float shear() const
    {
        // The rows of the local matrix are the son's axes. Dividing by their lengths takes plain
        // scaling out, so perpendicular axes give 0 however long they are.
        const auto axis = [&](int i) { return VN_Vector{son->lmat[i][0], son->lmat[i][1], son->lmat[i][2]}; };
        return dot(axis(1), axis(2)) / (length(axis(1)) * length(axis(2)));
    }
    // Rebuilds the tree from the father down before measuring, because the shear is read from the
    // son's local matrix. The frame stays changed afterwards.
    float shearAt(int keyFrame)
    {
        VN_frameCurrent = keyFrame;
        VN_modelUpdateSonState(/*father=*/nullptr, father, VN_WITH_SUBTREE);
        return shear();
    }
};
} // namespace

TEST_F(ClassicScaling, ScaledChainsReachTheirGoals)
{
    const struct {
        VN_Vector root, first, second;
    } cases[] = {
        {{2, 1, 0.5f}, {1, 1, 1}, {1, 1, 1}}, // solved at once
        {{-1, 1, 1}, {1, 1, 1}, {2, 2, 2}},   // mirrored, with longer bones
        {{1, 1, 1}, {1, 2, 1}, {1, 1, 1}},    // sheared by a joint
        {{1, 3, 1}, {1, 1, 1}, {0.5f, 1, 2}}, // sheared by the root and a joint
    };
    Dice dice(7);
    for (const auto &scaling : cases)
        for (int i = 0; i < 100; ++i) {
            const bool spatial = i % 2;
            Chain chain({2, 1.5f, 1, 1}, spatial);
            place(chain.root(), scaling.root, dice.vector(3), dice.vector(5));
            chain.joint(0)->scal = scaling.first;
            chain.joint(1)->scal = scaling.second;

            std::vector<VN_Vector> pose(chain.count());
            // Chains that aren't spatial turn about Z only, which keeps their bending in one
            // plane.
            for (VN_Vector &angles : pose)
                angles = spatial ? dice.vector(1) : VN_Vector{0, 0, dice.between(-1, 1)};
            chain.bend(pose);
            // The goal is the end of a pose the scaled chain has just taken, so it is known to be
            // within reach.
            const VN_Vector goal = chain.end();

            // Bends the chain into another pose, so that it has to find its way back to the goal.
            // The tolerance below comes to 0.024.
            chain.bend(std::vector<VN_Vector>(chain.count(), {0, 0, 0.3f}));
            EXPECT_LE(chain.reach(goal), 0.0008f * 3 * 10) << &scaling - cases << " " << i;
        }
}

TEST_F(ClassicScaling, JointsGoWhereTheyAreMoved)
{
    for (const bool branch : {false, true}) {
        Chain chain({2, 1.5f, 1}, /*spatial=*/true);
        place(chain.root(), {1, 3, 0.5f}, {0.2f, 0.5f, 1}, {1, 2, 3});
        chain.joint(0)->scal = {1, 2, 1};
        chain.bend({{0.1f, 0.4f, 0.5f}, {0, 0.3f, -0.7f}, {0, 0, 0.5f}});

        VN_Vector offset = {0.5f, 1, -0.7f};
        // Both positions are copied before the move, since the call changes the joints they are
        // read from.
        const VN_Vector target = chain.joint(1)->gtrs + offset, next = chain.joint(2)->gtrs;
        vn_skeJointBranchTranslate(chain.joint(1), &offset, /*aim=*/true, branch);
        EXPECT_LE(length(chain.joint(1)->gtrs - target), 0.0001f);
        // Without the branch, the next joint must stay within 0.0001 of its place; with it, the
        // joint must move farther than that.
        EXPECT_EQ(!branch, length(chain.joint(2)->gtrs - next) <= 0.0001f);
    }
}

TEST_F(ClassicScaling, ChildrenStayWhereTheyAreAndKeepTheirShape)
{
    // With the second angles, the son's axes are parallel to those of its father.
    for (const VN_Vector angles : {VN_Vector{0.4f, -0.3f, 0.8f}, VN_Vector{-0.7f, 0, 0}}) {
        place(son, {1, 2, -1}, angles, {1, 2, 3});
        place(father, {1, 1, 1}, {0.7f, 0, 0}, {5, 0, 0});
        float before[4][4];
        std::copy_n(&son->gmat[0][0], 16, &before[0][0]);

        const VN_Vector turn = {0, 0, 0};
        VN_modelSetRotation(father, &turn, VN_ONLY_NODE, VN_POINTS_FOLLOW);
        scaleFatherAlone({1, 3, 0.5f});
        EXPECT_LE(difference(before, son->gmat), 0.0001f);
        // The first comparison covers the matrix as the edit left it. This update computes it anew
        // from the father down, so the second one fails if the compensation wasn't stored
        // properly.
        VN_modelUpdateSonState(/*father=*/nullptr, father, VN_WITH_SUBTREE);
        EXPECT_LE(difference(before, son->gmat), 0.0001f);

        // When the son is turned, it keeps its shape in its father's space.
        const float formerShear = shear();
        // Makes sure there is a clear shear to keep; otherwise the comparison after the turn could
        // pass with 0 on both sides.
        EXPECT_GT(std::fabs(formerShear), 0.1f);
        const VN_Vector turned = son->vrot + VN_Vector{0, 0, 1};
        VN_modelSetRotation(son, &turned, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        EXPECT_NEAR(formerShear, shear(), 0.0001f);
    }
}

TEST_F(ClassicScaling, ShearFollowsTheKeysOfTheFather)
{
    scaleFatherAlone({1, 1.2f, 1});
    const float sheared = shear();
    // The shear is the divisor of the shares below, so it must not be close to 0.
    ASSERT_GT(std::fabs(sheared), 0.01f);
    VN_frameCurrent = 20;
    VN_savekeyCompensateInfo(father, /*fcv=*/nullptr);

    scaleFatherAlone({1, 1, 1});
    // Keying frame 10 twice must replace its key, not add another: with the one at frame 20, the
    // list holds 2.
    for (int i = 0; i < 2; ++i) {
        VN_frameCurrent = 10;
        VN_savekeyCompensateInfo(father, /*fcv=*/nullptr);
    }
    ASSERT_EQ(2, son->cCompList->count);

    EXPECT_NEAR(0, shearAt(20), 0.0001f); // while the user works, keys don't count
    VN_glbAnim.evaluating = 1;
    // A share is the shear relative to that keyed at frame 20. It holds at 0 up to the key at 10
    // and at 1 from the key at 20. Halfway, at 15, the tolerance is wider, as the cosine needn't
    // change linearly.
    const struct {
        int frame;
        float share, tolerance;
    } cases[] = {{5, 0, 0.0001f}, {10, 0, 0.0001f}, {15, 0.5f, 0.1f}, {20, 1, 0.0001f}, {30, 1, 0.0001f}};
    for (const auto &keyFrame : cases)
        EXPECT_NEAR(keyFrame.share, shearAt(keyFrame.frame) / sheared, keyFrame.tolerance) << keyFrame.frame;
}

// The same scaling in a scene
class ClassicScene : public AnimatedScene
{
};

// This fixture isn't the one that restores the globals, so the test does it at its end. The checks
// are EXPECT ones, which let it run on to there after a failure.
TEST_F(ClassicScene, KeyedChildrenStayWhereTheyWere)
{
    const VN_Manipulation settings = VN_glbManip;
    VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
    __VN_Model *father = addModel("father"), *son = addModel("son", father);
    const VN_Vector turn = {0.4f, -0.3f, 0.8f}, position = {1, 2, 3}, size = {1, 3, 0.5f};
    VN_modelSetRotation(son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetTranslation(son, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    float before[4][4];
    std::copy_n(&son->gmat[0][0], 16, &before[0][0]);

    const int32_t frame = VN_frameCurrent;
    for (const int keyFrame : {10, 20}) {
        VN_frameCurrent = keyFrame;
        // The father has its first size at key 10 and is three times as high at key 20. The son's
        // placement is keyed at both, after the scaling has adjusted it.
        if (keyFrame == 20)
            VN_modelSetScaling(father, &size, VN_ONLY_NODE, VN_POINTS_FOLLOW);
        for (__VN_Model *model : {father, son})
            for (const int attribute :
                 {VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_ROTATION, VN_ATTR_MODEL_TRANSLATION})
                vn_keyPlacement(model, attribute);
    }

    // Jumps back and forth, before the first key and past the last, and returns to 20, so a result
    // left over from the frame before would show.
    for (const int keyFrame : {20, 10, 30, 5, 20}) {
        VN_frameCurrent = keyFrame;
        VN_sceneUpdateItems(VN_frameToSec(keyFrame));
        EXPECT_EQ(keyFrame < 20 ? 1 : 3, father->scal.y);
        EXPECT_LE(difference(before, son->gmat), 0.001f) << keyFrame;
    }
    VN_frameCurrent = frame;
    VN_glbManip = settings;
}

// The copy must keep its own flag and gain the compensated one, but not take over the bounded flag
// set on the son. Its key list must be separate memory holding the same values.
TEST_F(ClassicScaling, CopiesHaveTheShearAndTheirOwnMarks)
{
    scaleFatherAlone({1, 3, 1});
    VN_savekeyCompensateInfo(father, /*fcv=*/nullptr);
    __VN_Model *copy = VN_modelAllocate("copy");
    copy->flags = VN_MARK_SHARES_GEOMETRY;
    son->flags |= VN_MARK_BOUNDED;
    VN_classicModelCompInfoCopy(son, copy);
    EXPECT_EQ(uint32_t(VN_MARK_SHARES_GEOMETRY | VN_MARK_COMPENSATED), copy->flags);
    EXPECT_NE(son->cCompList->items, copy->cCompList->items);
    EXPECT_EQ(son->cComp[1].x, copy->cCompList->items[0].deltaZ.x);
    VN_modelDispose(&copy, VN_WITHOUT_BROTHERS);
}

TEST_F(ClassicScaling, MirroringTakesTheShearAlong)
{
    // The image is mirrored along Z in its own space, and along X in the world.
    const auto expectImage = [&](const __VN_Model *image) {
        float expected[4][4];
        // Row 2 is the model's Z axis and column 0 the world's X. Element [2][0] is negated twice
        // and keeps its sign, while [3][0], the X position, is negated once.
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                expected[row][column] = son->gmat[row][column] * (row == 2 ? -1 : 1) * (column == 0 ? -1 : 1);
        EXPECT_LE(difference(expected, image->gmat), 0.0001f);
    };
    // The plane passes through the origin; its normal has length 2, so the result must not depend
    // on a unit normal.
    VN_Plane plane = {{}, {2, 0, 0}};
    __VN_Model *given = son;
    place(son, {2, 2, 2}, {0.4f, -0.3f, 0.8f}, {1, 2, 3});
    __VN_Model *image = VN_classicModelSymmetry(&given, &plane, /*branch=*/1);
    EXPECT_EQ(son, given); // the same model, since nothing shears it
    expectImage(image);
    VN_modelDispose(&image, VN_WITHOUT_BROTHERS);

    place(father, {1, 3, 1}, {0.1f, 0.2f, 0.3f}, {5, 0, 0});
    image = VN_classicModelSymmetry(&given, &plane, /*branch=*/1);
    // A sheared matrix can't be made from one scaling, rotation and translation, so here the call
    // puts a new model in given, with a child that matches the son. This must be an ASSERT: were
    // given still the son, the lines below would read its missing child and dispose of a model the
    // fixture also owns.
    ASSERT_NE(son, given);
    EXPECT_LE(difference(son->gmat, given->son->gmat), 0.0001f);
    expectImage(image->son);
    VN_modelDispose(&image, VN_WITHOUT_BROTHERS);
    VN_modelDispose(&given, VN_WITHOUT_BROTHERS);
}

TEST_F(ClassicScaling, FreezingLeavesNoScalingInASkeleton)
{
    Chain chain({2, 1.5f, 1}, /*spatial=*/true);
    place(chain.root(), {1, 3, 0.5f}, {0.2f, 0.5f, 1}, {1, 2, 3});
    chain.joint(1)->scal = {2, 1, 1};
    chain.bend({{0.1f, 0.4f, 0.5f}, {0, 0.3f, -0.7f}, {0, 0, 0.5f}});
    std::vector<VN_Vector> positions;
    for (__VN_Model *part = chain.root(); part; part = part->son)
        positions.push_back(part->gtrs);

    vn_envAdjustBeforeSet(son, chain.root());
    VN_modelUpdateSonState(/*father=*/nullptr, chain.root(), VN_WITH_SUBTREE);
    // The fixture gave the son a Y scaling of 2, so 1 shows that it was frozen too.
    EXPECT_EQ(1, son->scal.y);
    size_t i = 0;
    for (__VN_Model *part = chain.root(); part; part = part->son) {
        // The smallest and largest both being 1 means that all three scalings are exactly 1.
        EXPECT_EQ(1, std::min({part->scal.x, part->scal.y, part->scal.z}));
        EXPECT_EQ(1, std::max({part->scal.x, part->scal.y, part->scal.z}));
        EXPECT_LE(length(part->gtrs - positions[i++]), 0.0001f) << i;
        // The index has already been advanced, so this skips the root and its first child and
        // starts with the third part.
        if (i > 2) { // all bones lie along X
            EXPECT_NEAR(0, std::hypot(part->trans.y, part->trans.z), 0.0001f) << i;
        }
    }
}
