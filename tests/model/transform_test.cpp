/*
 * Checks how scaling, rotation and translation of a model turn into its matrices and pass down to
 * its descendants. Family builds three generations with a father that scales, turns and moves, so
 * a mix-up of spaces shows in the numbers. The tests set local or global values, move a father
 * with or without its children, change fathers, freeze placements and ask which changes chain
 * parts refuse. They steer this through the global settings VN_glbManip and VN_viewerUpdOpt, which
 * the fixture saves and restores around each test. Values written straight into a model's fields
 * reach its matrices only with a later update.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/database/relation_types.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/process.h"
#include "core/system/scaling_method.h"
#include "tests/near.h"

namespace
{

constexpr float QUARTER = 1.57079633f;

// A father scaled by 2, turned by 90 degrees about Z and placed at (10, 0, 0), with a son and a grandson
struct Family : testing::Test {
    // Taken before the constructor body clears the globals, since members are initialised first;
    // the destructor puts them back.
    VN_Manipulation settings = VN_glbManip;
    int32_t options = VN_viewerUpdOpt;
    __VN_Model *father = VN_modelAllocate("father"), *son = VN_modelAllocate("son"),
               *grandson = VN_modelAllocate("grandson");

    Family()
    {
        VN_glbManip = {};
        VN_viewerUpdOpt = 0;
        VN_modelCreateParentship(father, son);
        VN_modelCreateParentship(son, grandson);
        place(son, {1, 1, 1}, {0, 0, 0}, {1, 0, 0});
        place(grandson, {1, 1, 1}, {0, 0, 0}, {0, 0, 3});
        place(father, {2, 2, 2}, {0, 0, QUARTER}, {10, 0, 0});
    }
    ~Family() override
    {
        // Takes the descendants along, so a local object tied to one of them has to be untied
        // before the test ends.
        VN_modelDispose(&father, VN_WITHOUT_BROTHERS);
        VN_glbManip = settings;
        VN_viewerUpdOpt = options;
    }

    static void place(__VN_Model *model, VN_Vector scaling, VN_Vector rotation, VN_Vector translation)
    {
        VN_modelSetState(model, &scaling, &rotation, &translation);
    }
};

} // namespace

TEST_F(Family, InheritsPlacementFromItsFather)
{
    // The son's (1, 0, 0) is scaled to (2, 0, 0), turned to (0, 2, 0) and moved to (10, 2, 0). The
    // grandson is at (1, 0, 3) in the father's space, which becomes (2, 0, 6), then (0, 2, 6),
    // then (10, 2, 6).
    EXPECT_TRUE(near(son->gtrs, {10, 2, 0}));
    EXPECT_TRUE(near(son->gscl, {2, 2, 2}));
    EXPECT_TRUE(near(grandson->gtrs, {10, 2, 6}));

    // Object space to world space, and to the father's space
    const VN_Vector tip = {1, 0, 0};
    VN_Vector world, local;
    VN_vectorMultiplyMatrix(&tip, son->gmat, &world, 1);
    VN_vectorMultiplyMatrix(&tip, son->lmat, &local, 1);
    EXPECT_TRUE(near(world, {10, 4, 0}));
    EXPECT_TRUE(near(local, {2, 0, 0}));
}

TEST_F(Family, ClassicScalingShearsAndStillKnowsTheSize)
{
    VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
    place(son, {1, 1, 1}, {0, 0, QUARTER / 2}, {1, 0, 0});
    place(father, {4, 1, 1}, {0, 0, 0}, {0, 0, 0});

    const float half = std::sqrt(0.5f);
    // The son's X axis, turned by 45 degrees, is (half, half, 0), and the father stretches its
    // first part to 4 * half. Its length is then the root of 16 / 2 + 1 / 2 = 8.5, the size
    // expected below. The axes no longer stand at right angles.
    EXPECT_NEAR(son->gmat[0][0], 4 * half, 1e-4f);
    EXPECT_NEAR(son->gmat[0][1], half, 1e-4f);
    EXPECT_TRUE(near(son->gtrs, {4, 0, 0}));
    EXPECT_TRUE(near(son->hscl, {1, 1, 1}));
    EXPECT_NEAR(son->gscl.x, std::sqrt(8.5f), 1e-4f);
}

TEST_F(Family, ScalingNeverReachesZero)
{
    place(father, {0, -1e-7f, 3}, {0, 0, 0}, {0, 0, 0});
    // Sizes closer to zero than 1e-5 are pushed out to it with their sign kept, and zero becomes
    // positive. The narrow tolerance is needed to tell 1e-5 from 0.
    EXPECT_TRUE(near(father->scal, {1e-5f, -1e-5f, 3}, 1e-9f));
}

TEST_F(Family, UpdatesLaterBrothersUnlessToldNotTo)
{
    __VN_Model *brother = VN_modelAllocate("brother");
    VN_modelCreateParentship(father, brother);

    brother->trans = {0, 5, 0};
    VN_viewerUpdOpt = 2; // transformations reach only the subtree
    VN_modelUpdateSonState(father, son, VN_WITH_SUBTREE);
    EXPECT_TRUE(near(brother->gtrs, {0, 0, 0}));

    VN_viewerUpdOpt = 0;
    VN_modelUpdateSonState(father, son, VN_WITH_SUBTREE);
    // (0, 5, 0) is scaled to (0, 10, 0), turned to (-10, 0, 0) and moved by the father's 10 onto
    // the world's origin.
    EXPECT_TRUE(near(brother->gtrs, {0, 0, 0}));
    EXPECT_EQ(brother->flags & VN_MARK_UPDATING, 0u);
    EXPECT_EQ(grandson->flags & VN_MARK_UPDATING, 0u);
}

TEST_F(Family, GlobalSettersFindTheLocalValues)
{
    const VN_Vector position = {10, 4, 0}, size = {1, 4, 2}, angles = {0, 0, QUARTER};
    VN_modelSetGlobalTranslation(son, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    // Undoing the father: (10, 4, 0) less (10, 0, 0) is (0, 4, 0), turned back (4, 0, 0), halved
    // (2, 0, 0).
    EXPECT_TRUE(near(son->trans, {2, 0, 0}));
    EXPECT_TRUE(near(son->gtrs, position));

    VN_modelSetGlobalScaling(son, &size, VN_WHOLE_BRANCH, /*compensate=*/0);
    EXPECT_TRUE(near(son->scal, {0.5f, 2, 1}));

    VN_modelSetGlobalRotation(son, &angles, VN_WHOLE_BRANCH, /*compensate=*/0);
    // The father already turns by the wanted quarter, so nothing is left for the son.
    EXPECT_TRUE(near(son->vrot, {0, 0, 0}));

    VN_Vector scaling, rotation, translation;
    VN_modelGlobalState(son, &scaling, &rotation, &translation);
    EXPECT_TRUE(near(scaling, size));
    EXPECT_TRUE(near(rotation, angles));
    EXPECT_TRUE(near(translation, position));

    VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL; // the matrix may be sheared
    VN_modelGlobalState(son, &scaling, &rotation, &translation);
    // With classical scaling no size or angle is read out of such a matrix: ones and zeros come
    // back, and only the translation is real.
    EXPECT_TRUE(near(scaling, {1, 1, 1}));
    EXPECT_TRUE(near(rotation, {0, 0, 0}));
    EXPECT_TRUE(near(translation, position));
}

TEST_F(Family, MovedAloneLeavesItsChildrenWhereTheyAre)
{
    for (int method : {0, 1}) {
        VN_glbManip.scalingMethod = method;
        place(father, {2, 2, 2}, {0, 0, QUARTER}, {10, 0, 0});
        // Read in each round after the father is placed, because the first round leaves the son
        // with compensated local values.
        const VN_Vector sonAt = son->gtrs, grandsonAt = grandson->gtrs, sonSize = son->gscl;
        const VN_Vector there = {-3, 5, 1}, turn = {0.3f, -0.2f, 1.1f}, size = {3, 3, 3};

        VN_modelSetTranslation(father, &there, VN_ONLY_NODE, VN_POINTS_FOLLOW);
        VN_modelSetRotation(father, &turn, VN_ONLY_NODE, VN_POINTS_FOLLOW);
        VN_modelSetScaling(father, &size, VN_ONLY_NODE, VN_POINTS_FOLLOW);

        EXPECT_TRUE(near(father->gtrs, there)) << method;
        EXPECT_TRUE(near(son->gtrs, sonAt, 1e-3f)) << method;
        EXPECT_TRUE(near(grandson->gtrs, grandsonAt, 1e-3f)) << method;
        EXPECT_TRUE(near(son->gscl, sonSize, 1e-3f)) << method;
    }
}

TEST_F(Family, KeepsItsRelationsHoweverSmall)
{
    for (const float size : {1e-2f, 1e-4f, 1e-5f}) {
        // At 1e-5 for both father and son, the grandson's world size is 1e-10 and the determinant
        // 1e-30. A test against a small fixed limit would take such a matrix for singular, yet the
        // local translation must still be found.
        place(son, {size, size, size}, {0.4f, 1.2f, 0.3f}, {1, 0, 0});
        place(father, {size, size, size}, {0, 0, QUARTER}, {10, 0, 0});
        const VN_Vector there = {-3, 5, 1};
        VN_modelSetGlobalTranslation(grandson, &there, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        EXPECT_TRUE(near(grandson->gtrs, there)) << size;

        for (int i = 0; i < 3; ++i) {
            const float *axis = grandson->lmat[i];
            EXPECT_TRUE(near({axis[0], axis[1], axis[2]}, {float(i == 0), float(i == 1), float(i == 2)}))
                << size;
        }
    }
}

TEST_F(Family, KeepsTheOtherMarksOfCompensatedChildren)
{
    son->flags = VN_MARK_SKELETON_MOVED;
    const VN_Vector there = {1, 2, 3};
    // Compensating the children touches the son, and must not overwrite its whole flag word.
    VN_modelSetTranslation(father, &there, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    EXPECT_TRUE(son->flags & VN_MARK_SKELETON_MOVED);
}

TEST_F(Family, ChangingTheFatherKeepsThePlace)
{
    // A point away from the origin shows changes of rotation and scaling as well as of position.
    const VN_Vector tip = {1, 2, 3};
    const auto tipOf = [=](const __VN_Model *model) {
        VN_Vector there;
        VN_vectorMultiplyMatrix(&tip, model->gmat, &there, 1);
        return there;
    };
    __VN_Model *stranger = VN_modelAllocate("stranger");
    place(stranger, {0.5f, 0.5f, 0.5f}, {QUARTER, 0.4f, 0}, {1, 2, 3});
    place(son, {1, 1, 1}, {0.3f, 0.2f, 0.1f}, {1, 0, 0});
    const VN_Vector sonsTip = tipOf(son), grandsonsTip = tipOf(grandson);
    const auto expectInPlace = [&](const char *when) {
        EXPECT_TRUE(near(tipOf(son), sonsTip)) << when;
        EXPECT_TRUE(near(tipOf(grandson), grandsonsTip)) << when;
    };

    for (const int method : {VN_SCALING_DEFAULT, VN_SCALING_CLASSICAL}) {
        SCOPED_TRACE(method);
        VN_glbManip.scalingMethod = method;
        // The father's effect is worked into the local values before the link is cut, and the
        // stranger's is taken out before the new link is made. The second round starts with the
        // son below the stranger. All scalings here are uniform, so changing the method moves
        // nothing.
        VN_modelCompensateCuttingMatrix(son, son->father);
        VN_modelCutFather(son);
        VN_modelUpdateSonState(nullptr, son, VN_WITH_SUBTREE);
        expectInPlace("cut off");
        EXPECT_TRUE(near(son->scal, {2, 2, 2}));

        VN_modelCompensateParentingMatrix(son, stranger);
        VN_modelCreateParentship(stranger, son);
        VN_modelUpdateSonState(stranger, son, VN_WITH_SUBTREE);
        expectInPlace("with another father");
        EXPECT_TRUE(near(son->gscl, {2, 2, 2}));
    }

    // The son hangs below the stranger by now and is disposed of with it.
    VN_modelDispose(&stranger, VN_WITHOUT_BROTHERS);
}

TEST_F(Family, AMatrixSetsOrChangesThePlacement)
{
    // Applying the identity changes nothing and marks nothing as changed.
    son->changed = 0;
    VN_modelTransformationMatrix(son, VN_identite, VN_IN_WORLD, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW,
                                 VN_CHANGE_PLACEMENT);
    EXPECT_EQ(son->changed, 0u);
    EXPECT_TRUE(near(son->trans, {1, 0, 0}));

    float up[4][4];
    const VN_Vector offset = {0, 0, 4};
    VN_matrixTranslation(&offset, up);
    VN_modelTransformationMatrix(son, up, VN_IN_WORLD, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW,
                                 VN_CHANGE_PLACEMENT);
    EXPECT_TRUE(near(son->gtrs, {10, 2, 4}));
    EXPECT_EQ(son->changed, uint32_t(VN_CHANGED_TRANSLATION));

    // Replacing drops the old (1, 0, 2) instead of adding to it.
    VN_modelTransformationMatrix(son, up, VN_IN_FATHER, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW,
                                 VN_REPLACE_PLACEMENT);
    EXPECT_TRUE(near(son->trans, offset));
}

TEST_F(Family, TurnsAndMovesAlongTheChosenAxes)
{
    const VN_Vector turn = {0, 0, 7}, step = {1, 0, 0}, aboutX = {1, 0, 0};

    VN_glbManip.rotateMode = VN_MANIP_ADD;
    VN_modelAddRotation(/*view=*/nullptr, son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelAddRotation(/*view=*/nullptr, son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    EXPECT_TRUE(near(son->vrot, {0, 0, 14})); // whole turns are kept

    const VN_Vector straight = {0, 0, 0};
    VN_modelSetRotation(son, &straight, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_glbManip.rotateMode = VN_MANIP_GBL;
    son->changed = 0;
    VN_modelAddRotation(/*view=*/nullptr, son, &aboutX, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    EXPECT_TRUE(son->changed & VN_CHANGED_ROTATION);
    // A turn about the world's X axis, which is the father's -Y axis
    EXPECT_TRUE(near(son->vrot, {0, -1, 0}));

    const VN_Vector all = {0.3f, 0.5f, 0.7f}, tip = {1, 2, 3};
    float turned[4][4];
    VN_modelSetRotation(son, &straight, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_matrixXyzRotation(&all, turned);
    // Built before the call, as that changes grot: the world turn follows the rotation that the
    // son already has.
    VN_matrixMultiplySub3(son->grot, turned, turned);
    VN_modelAddRotation(/*view=*/nullptr, son, &all, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_Vector there, expected;
    VN_vectorMultiplyMatrix(&tip, son->grot, &there, 1);
    VN_vectorMultiplyMatrix(&tip, turned, &expected, 1);
    EXPECT_TRUE(near(there, expected)) << "first about X, then Y, then Z";

    VN_Camera camera = {};
    // The camera looks down along Z, so a turn in the plane of the view is a turn about the Z
    // axis, which the father's own turn leaves alone.
    camera.position = {3, 4, 25};
    camera.interest = {3, 4, 5};
    __VN_Grafport view = {};
    view.camera = &camera;
    VN_glbManip.rotateMode = VN_MANIP_PLN;
    VN_modelSetRotation(son, &straight, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    const VN_Vector aboutView = {0, 0, 0.7f};
    VN_modelAddRotation(&view, son, &aboutView, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    EXPECT_TRUE(near(son->vrot, aboutView)) << "in the plane of the view";

    // The moves add up, each starting where the last one ended. In the father's space one step is
    // doubled and turned, from (10, 2, 0) to (10, 4, 0); the other two add 1 along the world's X.
    const struct {
        int mode;
        VN_Vector world;
    } moves[] = {{VN_MANIP_PAR, {10, 4, 0}}, {VN_MANIP_GBL, {11, 4, 0}}, {VN_MANIP_DRG, {12, 4, 0}}};
    for (const auto &move : moves) {
        VN_glbManip.translateMode = move.mode;
        VN_modelAddTranslation(son, &step, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        EXPECT_TRUE(near(son->gtrs, move.world)) << move.mode;
    }

    // With a reference that was never picked, or a mode meant for other targets, the model's own axes are used.
    VN_modelSetRotation(son, &straight, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    for (int mode : {int(VN_MANIP_REF), 5, -1}) {
        const VN_Vector from = son->gtrs;
        VN_glbManip.translateMode = mode;
        VN_modelAddTranslation(son, &step, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        // The son's X axis points along the world's Y, and the step keeps its length of 1 instead
        // of being doubled by the father.
        EXPECT_TRUE(near(son->gtrs, {from.x, from.y + 1, from.z})) << mode;
    }
}

TEST_F(Family, AMasterStandsWhereItsInstanceDoes)
{
    const VN_Vector one = {1, 1, 1}, none = {0, 0, 0}, there = {4, 5, 6};
    son->role = VN_ALGO_DYN_MODEL;
    __VN_Model *brother = VN_modelAllocate("brother");
    VN_modelCreateParentship(son->father, brother);
    // Gives the brother its place below the father first; otherwise before would hold a value that
    // no update had computed.
    VN_modelUpdateSonState(son->father, brother, VN_MODEL_ALONE);
    const VN_Vector before = brother->gtrs;
    VN_modelSetMasterTransfoFromInstance(son, &one, &none, &there);
    EXPECT_TRUE(near(brother->gtrs, before));
    EXPECT_TRUE(near(son->gtrs, there)); // it has become a root
    EXPECT_TRUE(near(grandson->gtrs, {4, 5, 9}));
    EXPECT_EQ(son->role, VN_ALGO_DYN_MODEL);
}

TEST_F(Family, ChainPartsAreRefusedWhatWouldTearThem)
{
    // A refusal of 0 means that the change is allowed. The same change can be refused for a part
    // alone and allowed for its whole branch, as for turning a joint; moving a joint is refused
    // even with its branch.
    const struct {
        VN_ModelType type;
        int role, kind;
        VN_SelectMode mode;
        int refusal;
    } cases[] = {
        {VN_MODELTYPE_JOINT, VN_ALGO_CHAIN, VN_ATTR_MODEL_ROTATION, VN_ONLY_NODE, VN_ERR_JOINT_TURNED_ALONE},
        {VN_MODELTYPE_JOINT, VN_ALGO_CHAIN, VN_ATTR_MODEL_ROTATION, VN_WHOLE_BRANCH, 0},
        {VN_MODELTYPE_JOINT, VN_ALGO_CHAIN, VN_ATTR_MODEL_TRANSLATION, VN_WHOLE_BRANCH, VN_ERR_JOINT_MOVED},
        {VN_MODELTYPE_NULL, VN_ALGO_CHAIN, VN_ATTR_MODEL_ROTATION, VN_ONLY_NODE,
         VN_ERR_CHAIN_ROOT_TURNED_ALONE},
        {VN_MODELTYPE_NULL, VN_ALGO_CHAIN, VN_ATTR_MODEL_TRANSLATION, VN_ONLY_NODE,
         VN_ERR_CHAIN_ROOT_MOVED_ALONE},
        {VN_MODELTYPE_NULL, VN_ALGO_EFFECTOR, VN_ATTR_MODEL_SCALING, VN_ONLY_NODE,
         VN_ERR_SKELETON_SCALED_ALONE},
        {VN_MODELTYPE_NULL, VN_ALGO_DYN_EFFECTOR, VN_ATTR_MODEL_TRANSLATION, VN_ONLY_NODE,
         VN_ERR_EFFECTOR_MOVED_ALONE},
        {VN_MODELTYPE_META_SYSTEM, 0, VN_ATTR_MODEL_SCALING, VN_ONLY_NODE, VN_ERR_META_SYSTEM_ALONE},
        {VN_MODELTYPE_META_SYSTEM, 0, VN_ATTR_MODEL_SCALING, VN_WHOLE_BRANCH, 0},
        {VN_MODELTYPE_NULL, 0, VN_ATTR_MODEL_SCALING, VN_ONLY_NODE, 0},
        {VN_MODELTYPE_NULL, 0, 7, VN_ONLY_NODE, VN_ERR_PARAMETER},
    };

    __VN_Model *model = VN_modelAllocate("part");
    for (const auto &given : cases) {
        model->type = given.type;
        model->role = given.role;
        EXPECT_EQ(VN_modelIsTransformable(model, given.kind, given.mode, /*centre=*/0), given.refusal)
            << given.type << " " << given.role << " " << given.kind;
    }
    // Keeps the disposal from depending on the type that the last case left, as no geometry
    // belongs to it.
    model->type = VN_MODELTYPE_NULL;
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

TEST_F(Family, AnEffectorTakesAGoalInPlaceOfAMove)
{
    VN_InvKin kinematics = {};
    son->role = VN_ALGO_EFFECTOR;
    son->invKin = &kinematics;
    const VN_Vector goal = {7, 8, 9}, twice = {2, 2, 2};

    // The goal is stored as given, while the son's own translation stays as it was.
    VN_modelSafeSetTranslation(son, &goal, VN_IN_FATHER, VN_ONLY_NODE, /*centre=*/0);
    EXPECT_TRUE(near(son->trans, {1, 0, 0}));
    EXPECT_TRUE(near(kinematics.goal, goal));
    EXPECT_EQ(kinematics.goalState, 1);
    // kinematics lives on the stack, so the link is cut before the fixture disposes of the son;
    // the rest treats it as an ordinary model.
    son->invKin = nullptr;
    son->role = VN_ALGO_NONE;

    son->scal = {1, 3, 1};
    VN_modelSafeAddScaling(son, &twice, VN_WHOLE_BRANCH, /*centre=*/0);
    // Adding a scaling multiplies: (1, 3, 1) by 2 is (2, 6, 2). A null scaling then changes
    // nothing.
    EXPECT_TRUE(near(son->scal, {2, 6, 2}));
    VN_modelSafeSetScaling(son, nullptr, VN_IN_FATHER, VN_WHOLE_BRANCH, /*centre=*/0);
    EXPECT_TRUE(near(son->scal, {2, 6, 2}));
}

TEST_F(Family, FreezingLeavesChildrenInPlace)
{
    const VN_Vector at = son->gtrs;
    VN_modelFreeze(father);
    EXPECT_TRUE(near(father->scal, {1, 1, 1}));
    EXPECT_TRUE(near(father->vrot, {0, 0, 0}));
    EXPECT_TRUE(near(father->trans, {0, 0, 0}));
    // With the father at the identity, the son's own translation now has to hold (10, 2, 0).
    EXPECT_TRUE(near(son->gtrs, at));

    // Of a chain's root only the scaling can be frozen: the chain depends on the rest.
    place(father, {2, 2, 2}, {0, 0, QUARTER}, {10, 0, 0});
    father->role = VN_ALGO_CHAIN;
    VN_modelFreezeRotation(father);
    VN_modelFreezeTranslation(father);
    EXPECT_TRUE(near(father->scal, {2, 2, 2}));
    VN_modelFreeze(father);
    EXPECT_TRUE(near(father->scal, {1, 1, 1}));
    EXPECT_TRUE(near(father->trans, {10, 0, 0}));
    father->role = VN_ALGO_NONE;
}

TEST_F(Family, FrozenTurnsGoIntoTheTexturesToo)
{
    __VN_LclMap texture = {};
    son->txt = &texture;
    VN_modelAddDefinition(son, VN_MODELTYPE_MESH, VN_meshAllocate());
    VN_modelFreezeScaling(son);
    EXPECT_TRUE(near(texture.rot, {0, 0, 0}));

    const VN_Vector turn = {0, 0, 0.5f};
    VN_modelSetRotation(son, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelFreezeRotation(son);
    EXPECT_TRUE(near(texture.rot, {0, 0, -0.5f})); // turned like the points, without the father's turn
    // texture is local to the test and must not be reached by the disposal.
    son->txt = nullptr;
}

TEST(Transformation, ReachesTheEndOfADeepHierarchy)
{
    __VN_Model *root = VN_modelAllocate("root"), *bottom = root;
    for (int i = 0; i < 10000; ++i) {
        // Linked by hand, so that no update runs until the whole chain stands. At 10000 levels, a
        // function calling itself once per level would weigh heavily on the stack.
        __VN_Model *son = VN_modelAllocate("link");
        son->father = bottom;
        son->trans = {0, 1, 0};
        bottom->son = son;
        bottom = son;
    }

    const VN_Vector one = {1, 1, 1}, none = {0, 0, 0}, there = {5, 0, 0};
    VN_modelSetState(root, &one, &none, &there);
    EXPECT_TRUE(near(bottom->gtrs, {5, 10000, 0}));
    EXPECT_EQ(root->flags & VN_MARK_UPDATING, 0u);
    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
}
