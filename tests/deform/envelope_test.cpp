// Skins follow their skeletons

#include "core/deform/envelope.h"

#include <gtest/gtest.h>
#include <math.h>

#include <functional>
#include <vector>

#include "core/database/settings.h"
#include "core/deform/envelope/bind.h"
#include "core/deform/envelope/pose.h"
#include "core/deform/proportion.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/brothers.h"
#include "core/model/control_points.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/process.h"
#include "core/system/scaling_method.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "samples/shapes.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"
#include "tests/geometry/sample_spline.h"

namespace
{

// Kept as a float, so that pi / 2 is the very value the joints hold. One test below compares such
// an angle exactly.
constexpr float pi = float(M_PI);

// A chain that is moved and turned, with joints at 0, 1 and 2 along its X axis and an effector at 3, and a mesh of loose
// points, which belongs to the first joint
class Skin : public testing::Test
{
  protected:
    // Each joint is parented before the next one is made, since joints[i - 1] is the father of the
    // next. The first stands at 0 below the root, the others 1 further along, so the bones run
    // from 0 to 1, 1 to 2 and 2 to 3. Places expected in the tests are those of the skin, which
    // lies below joints[0], so the translation and turn of the root don't enter into them.
    void SetUp() override
    {
        root = add("arm", nullptr, VN_MODELTYPE_NULL, VN_ALGO_CHAIN, 0);
        root->trans = {5, -20, 7};
        root->vrot = {0.3f, 1, -2};
        for (int i = 0; i < 3; ++i)
            joints[i] = add("joint", i ? joints[i - 1] : root, VN_MODELTYPE_JOINT, VN_ALGO_CHAIN, i ? 1 : 0);
        add("end", joints[2], VN_MODELTYPE_NULL, VN_ALGO_EFFECTOR, 1);
    }
    // Disposes the whole tree, with the skin if it still hangs on its joint. A test that cuts a
    // part off the tree has to dispose of that part itself.
    void TearDown() override { VN_modelDispose(&root, VN_WITHOUT_BROTHERS); }

    // x is measured from the father, not from the start of the chain. Without a father, the model
    // stays the root of a tree of its own.
    static __VN_Model *add(const char *name, __VN_Model *father, VN_ModelType type, VN_AlgoType role, float x)
    {
        __VN_Model *model = VN_modelAllocate(name);
        model->type = type;
        model->role = role;
        model->trans = {x, 0, 0};
        if (father)
            VN_modelCreateParentship(father, model);
        return model;
    }

    // Makes a mesh that has vertices but neither edges nor polygons. That is enough for tests that
    // look at positions only. Tests of normals or render triangles pass a full mesh to the other
    // overload.
    void bind(const std::vector<VN_Vector> &points, VN_AssMthd method = VN_ASSMTHD_NEAREST)
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(int(points.size()));
        mesh->nbVertices = int(points.size());
        for (size_t i = 0; i < points.size(); ++i)
            mesh->vertices[i].position = points[i];
        bind(VN_MODELTYPE_MESH, mesh, method);
    }

    // The skin takes over the geometry. It must be in the hierarchy and the matrices must be up to
    // date before the assignment, which measures points against bones. The pose of that moment
    // counts as the rest. Afterwards data[0] holds the shape at rest and definition the bent one.
    // A second call makes another skin, and the one before stays below the joint unless the test
    // removes it.
    void bind(VN_ModelType type, void *geometry, VN_AssMthd method)
    {
        skin = VN_modelGetNode(geometry, type, "skin");
        VN_modelCreateParentship(joints[0], skin);
        skin->envRole = VN_ENV_LOCAL;
        update();
        VN_envelopSkelAssign(skin, root, /*levels=*/100, method);
    }

    // Only the tree below `root` is brought up to date, so a copy of the chain needs a call of its
    // own.
    void update() { VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE); }

    // Replaces the angles, in radians, rather than adding to them; {} therefore straightens the
    // joint. The matrices have to be new before the skin is evaluated, as it is bent by them.
    void turn(__VN_Model *model, VN_Vector angles)
    {
        model->vrot = angles;
        update();
        VN_envelopCompUpdate(skin);
    }

    // Reads the bent shape, not the one at rest. The cast holds for mesh skins only; other
    // geometry is read through vn_pointRun.
    VN_Vector point(int i) const { return static_cast<VN_Mesh *>(skin->definition)->vertices[i].position; }

    // Returns null if the joint has no share in the point. Only the first list of the joint is
    // searched, which is the wanted one as long as the joint serves a single skin. The joint must
    // have a list, or the first access fails.
    static envvert *recordOf(__VN_Model *joint, int point)
    {
        envvert *vertex = joint->envInfo->lists->verts;
        while (vertex && vertex->vertex != point)
            vertex = vertex->next;
        return vertex;
    }

    // `root` is what update() and TearDown work on; the Global fixture below points it at a larger
    // tree. `skin` is the latest one that was bound.
    __VN_Model *root, *joints[3], *skin = nullptr;
};

// The tolerance is for each coordinate by itself, not for the distance between the points.
void expectNear(VN_Vector wanted, VN_Vector actual, const char *what, float tolerance = 1e-5f)
{
    EXPECT_NEAR(wanted.x, actual.x, tolerance) << what;
    EXPECT_NEAR(wanted.y, actual.y, tolerance) << what;
    EXPECT_NEAR(wanted.z, actual.z, tolerance) << what;
}

// Moving the root leaves the points as they are, because they are given in the space of the skin,
// which moves along. A plain quarter turn of the second joint about (1, 0, 0) would take (1.5,
// 0.1, 0) to (0.9, 0.5, 0) and (2.5, 0, 0.1) to (1, 1.5, 0.1), and the two inequalities hold for
// these.
TEST_F(Skin, PointsGoWithTheNearestBoneWhereverTheChainStands)
{
    root->trans = {500, -20, 7};
    root->vrot = {0.3f, 1, -2};
    root->scal = {2, 1, 0.5f};
    bind({{0.5f, 0.1f, 0}, {1.5f, 0.1f, 0}, {2.5f, 0, 0.1f}});
    turn(root, {1, 2, 3});
    expectNear({1.5f, 0.1f, 0}, point(1), "the chain moves as a whole, with its skin");

    turn(joints[1], {0, 0, pi / 2});
    expectNear({0.5f, 0.1f, 0}, point(0), "first bone");
    EXPECT_LT(point(1).x, 1) << "the second bone points up, the point lies on its left";
    EXPECT_GT(point(2).y, 1) << "what hangs on it goes along";

    turn(joints[1], {});
    expectNear({2.5f, 0, 0.1f}, point(2), "back at rest", 1e-4f);
}

// Starts by clearing the weights that the binding gave. Point 0 then gets half of a quarter turn
// about (1, 0, 0). Point 1 gets 40 from joints[1] and 100 from joints[2]: the second joint now
// stands at (1, 1, 0) and its bone points along -X, so the point ends at (0.5, 1, 0), and the 40
// leave no trace.
TEST_F(Skin, WeightsBlendWhatTheJointsDo)
{
    bind({{1.5f, 0, 0}, {2.5f, 0, 0}, {2.5f, 0, 0}});
    for (int i = 0; i < 3; ++i)
        for (__VN_Model *joint : joints)
            VN_envelopVertWeightUpdate(skin, root, joint, i, /*weight=*/0, VN_WEIGHT_SET, /*reach=*/nullptr);

    // The first point stays half where it is, the second follows only the later joint, and the third belongs to no
    // joint.
    VN_envelopVertWeightUpdate(skin, root, joints[1], 0, /*weight=*/50, VN_WEIGHT_SET, /*reach=*/nullptr);
    VN_envelopVertWeightUpdate(skin, root, joints[1], 1, /*weight=*/40, VN_WEIGHT_SET, /*reach=*/nullptr);
    // Written into the record directly, for VN_envelopVertWeightUpdate would have lowered the
    // share of joints[1] to keep the sum within 100. Here the two add up to 140.
    recordOf(joints[2], 1)->weight = 100;
    // Weights that are changed behind the back of the envelope functions have to be announced, or
    // the next evaluation may go on with the former ones.
    vn_envelopRecordsChanged();
    // Set without an update of its own; the turn of joints[2] in the next line brings both joints
    // up to date at once.
    joints[1]->vrot.z = pi / 2;
    turn(joints[2], {0, 0, pi / 2});
    expectNear({1.25f, 0.25f, 0}, point(0), "half way between (1.5, 0) and (1, 0.5)");
    expectNear({0.5f, 1, 0}, point(1), "a whole weight takes the point from earlier joints");
    expectNear({2.5f, 0, 0}, point(2), "no joint");
}

// The result is the place along the bone as a share of its length, 0.002 / 0.004 = 0.5, and the
// distance from its axis is returned through the pointer. A fixed threshold for bones without
// length would catch one of 0.004 units.
TEST(Bone, HasALengthInSmallFiguresToo)
{
    float distance;
    EXPECT_FLOAT_EQ(vn_envelopBoneDist({0.002f, 0.001f, 0}, {0, 0, 0}, {0.004f, 0, 0}, &distance), 0.5f);
    EXPECT_FLOAT_EQ(distance, 0.001f);
}

// The weighted method gives a point to several bones by their distance, and the shares make 100
// together. Later edits of one share may leave the sum below 100, but not above it.
TEST_F(Skin, SharesGrowAsTheBoneIsNearerAndStayWithinTheWhole)
{
    bind({{0.5f, 1, 0}}, VN_ASSMTHD_WEIGHTED);
    float sum = 0;
    // A bone that is too far away has no record for the point, so null is an ordinary result here.
    for (__VN_Model *joint : joints)
        if (const envvert *vertex = recordOf(joint, 0))
            sum += vertex->weight;
    EXPECT_NEAR(100, sum, 1e-3f);
    // Shares fall with the fourth power of the distance. The first bone is 1 away and counts 1;
    // the second is nearest at its joint, 1.118 away, and counts 0.64. So the first gets 100 /
    // 1.64, about 61. The third bone doesn't enter the sum.
    const double far = 1 / pow(hypot(0.5, 1), 4);
    EXPECT_NEAR(100 / (1 + far), recordOf(joints[0], 0)->weight, 1e-3f);

    // `weight` is what the edit is given; `own` and `other` are the shares expected afterwards for
    // the first and the second joint.
    struct Edit {
        VN_WeightEdit edit;
        float weight, own, other;
        const char *what;
    };
    // Each edit starts from 40 and 60. Setting 30 leaves the other its 60, as the sum is only 90.
    // Setting 70 pushes it down to 30. 250 is cut to 100 and leaves nothing. Adding 30 makes 70
    // and 30. Scaling takes per cent on top, so 50 means 40 * 1.5 = 60.
    for (const Edit &each :
         {Edit{VN_WEIGHT_SET, 30, 30, 60, "room for both"},
          Edit{VN_WEIGHT_SET, 70, 70, 30, "the other gives way"},
          Edit{VN_WEIGHT_SET, 250, 100, 0, "more than all"}, Edit{VN_WEIGHT_ADD, 30, 70, 30, "40 and 30"},
          Edit{VN_WEIGHT_SCALE, 50, 60, 40, "half as much again"}}) {
        // The records are set back before each edit, so the results don't build on each other and
        // the order of the table doesn't matter.
        recordOf(joints[0], 0)->weight = 40;
        recordOf(joints[1], 0)->weight = 60;
        VN_envelopVertWeightUpdate(skin, root, joints[0], 0, each.weight, each.edit, /*reach=*/nullptr);
        EXPECT_NEAR(each.own, recordOf(joints[0], 0)->weight, 1e-3f) << each.what;
        EXPECT_NEAR(each.other, recordOf(joints[1], 0)->weight, 1e-3f) << each.what;
    }
}

// Points lie along the bones, a little above them, while the second joint bends in its own plane and out of it
TEST_F(Skin, ABendIsSharedByBothBonesWithoutACrease)
{
    std::vector<VN_Vector> points;
    // 201 points from x = 0.5 to 1.5 in steps of 0.005. Point 100 therefore lies right above the
    // joint at x = 1.
    for (int i = 0; i <= 200; ++i)
        points.push_back({0.5f + 0.005f * float(i), 0.1f, 0});
    bind(points);
    for (__VN_Model *joint : joints)
        joint->envInfo->areaLimit = 0.4f;

    // The last turn, of 7 radians, is more than a full one. The skin has to treat it like 7 - 2 *
    // pi, about 0.72.
    for (VN_Vector angles :
         {VN_Vector{0, 0, 1}, VN_Vector{0, 0.8f, 0}, VN_Vector{0.5f, -1, 2}, VN_Vector{0, 0, 7}}) {
        turn(joints[1], angles);
        for (int i = 1; i <= 200; ++i) {
            // The bound is four times the spacing at rest. If each point simply went with one
            // bone, a bend by 1 radian would open a gap of 2 * 0.1 * sin(0.5), about 0.096, at the
            // joint.
            const VN_Vector from = point(i - 1), to = point(i);
            ASSERT_LT(VN_vectorDistance(&from, &to), 0.02f) << "between " << i - 1 << " and " << i;
        }

        // At the joint, the skin turns by half the angle.
        const float half = remainderf(angles.z, 2 * pi) / 2;
        // The closed form holds for turns about Z alone. For 7 radians, half is about 0.36, so the
        // point stays above the bones at (0.965, 0.094, 0). Half of the raw angle, 3.5, would put
        // it below them.
        if (angles.x == 0 && angles.y == 0)
            expectNear({1 - 0.1f * sinf(half), 0.1f * cosf(half), 0}, point(100), "at the joint", 1e-3f);
    }
}

// A line of points beside the bones must not tear, whichever bone is stretched, even if the bones were bent when the
// skin was bound.
TEST_F(Skin, TheScalingOfAJointBeginsGradually)
{
    // The last bone is already bent by this angle when the skin is bound, so the rest pose is not
    // a straight chain.
    constexpr float atRest = 0.5f;
    std::vector<VN_Vector> line;
    // The line runs from x = 1 along the second bone to the joint at 2, then on along the bent
    // third bone, at a height of 0.3 beside them. The points are 0.005 apart along the bones.
    for (float along = -1; along < 1; along += 0.005f)
        line.push_back(
            {2 + along * (along > 0 ? cosf(atRest) : 1), along > 0 ? along * sinf(atRest) : 0, 0.3f});
    // Has to come before the binding, which takes the present pose as the rest.
    joints[2]->vrot = {0, 0, atRest};
    bind(line);
    joints[2]->envInfo->areaLimit = 0.4f;

    // Eight cases: both scaling methods, with the second bone plain or stretched, and with the
    // last joint at its rest angle or bent by 1 more.
    for (const VN_ScalingMethod method : {VN_SCALING_DEFAULT, VN_SCALING_CLASSICAL})
        for (const VN_Vector bone : {VN_Vector{1, 1, 1}, {1.5f, 1, 1.5f}})
            for (const float bend : {0.0f, 1.0f}) {
                VN_glbManip.scalingMethod = method;
                joints[1]->scal = bone;
                joints[2]->scal = {1.2f, 1.4f, 2};
                turn(joints[2], {0, 0, atRest + bend});
                for (size_t i = 1; i < line.size(); ++i)
                    ASSERT_LT(length(point(int(i)) - point(int(i) - 1)), 0.03f)
                        << "after point " << i << (method ? ", classical" : "") << ", bent by " << bend
                        << ", the bone before stretched by " << bone.x;
            }
    VN_glbManip.scalingMethod = VN_SCALING_DEFAULT;
}

// The swelling belongs to the first bone but is driven by the bend of the joint at its end. That
// joint bends towards +Y, so +Y is the inner side. An amplitude of 0.5 takes the height there from
// 0.2 to 0.3 at a quarter turn, and 0.25 takes the outer one to -0.25. The point at the side, on
// Z, keeps its place.
TEST_F(Skin, AMuscleSwellsOnTheInnerSideAsTheJointBends)
{
    bind({{0.5f, 0.2f, 0}, {0.5f, -0.2f, 0}, {0.5f, 0, 0.2f}});
    envdefcrv &inner = joints[0]->envInfo->innerSwelling;
    envdefcrv &outer = joints[0]->envInfo->outerSwelling;
    inner.mode = outer.mode = 2;
    inner.swellAmplitude = 0.5f;
    outer.swellAmplitude = 0.25f;
    turn(joints[1], {});
    expectNear({0.5f, 0.2f, 0}, point(0), "straight");

    turn(joints[1], {0, 0, pi / 2});
    expectNear({0.5f, 0.3f, 0}, point(0), "half as high again");
    expectNear({0.5f, -0.25f, 0}, point(1), "outside, by its own curve");
    expectNear({0.5f, 0, 0.2f}, point(2), "at the side");
}

// An edit changes the bent shape, but the next evaluation makes that shape anew from the one at
// rest. VN_envelopUpdateInitDef therefore has to take the edit back through blending and swelling,
// so that bending it again ends at the same place. Point 2 isn't marked and must come out as it
// was.
TEST_F(Skin, EditedPointsStayWhereTheUserPutsThem)
{
    bind({{0.9f, 0.1f, 0}, {1.5f, 0.1f, 0}, {2.4f, 0, 0}}, VN_ASSMTHD_WEIGHTED);
    joints[0]->envInfo->areaLimit = joints[1]->envInfo->areaLimit = 0.3f;
    joints[0]->envInfo->innerSwelling.mode = VN_SWELLING_COSINE;
    joints[0]->envInfo->innerSwelling.swellAmplitude = 0.5f;
    turn(joints[1], {0, 0, 1});

    auto *mesh = static_cast<VN_Mesh *>(skin->definition);
    const VN_Vector wanted[2] = {{1, 0.3f, 0.1f}, {1.2f, 0.6f, 0}}, kept = point(2);
    for (int i = 0; i < 2; ++i) {
        mesh->vertices[i].position = wanted[i];
        // Tells which points the user has moved. It has to be done before VN_envelopUpdateInitDef,
        // which carries the marked points over to the rest geometry.
        vn_envelopMarkMoved(skin, i);
    }
    VN_envelopUpdateInitDef(skin);
    VN_envelopCompUpdate(skin);
    for (int i = 0; i < 2; ++i)
        expectNear(wanted[i], point(i), "edited", 1e-4f);
    expectNear(kept, point(2), "not edited");
}

// Proportional editing takes the points round the tagged one along.
TEST_F(Skin, PointsThatFollowAnEditedOneStayThereToo)
{
    // A copy of the present settings with a wider reach, so that the points near the tagged one
    // move as well. It applies for the length of this test only.
    VN_ProportionSettings wide = vn_proportion;
    wide.limit = 2;
    for (const int distance : {0, 2, 4})
        wide.profile[distance] *= 2;
    const TemporaryValue reach(vn_proportion, wide);
    const Loop line = {{0.2f, 0.1f, 0}, {0.8f, 0.2f, 0}, {1.3f, 0.1f, 0}, {1.9f, 0.2f, 0}, {2.6f, 0.1f, 0}};
    const std::pair<VN_ModelType, void *> kinds[] = {
        {VN_MODELTYPE_MESH, VN_meshCube({2, 1, 1}, {1, 0, 0})},
        {VN_MODELTYPE_SPLINE, makeSpline(VN_SPLINETYPE_CARDINAL, line).release()},
        {VN_MODELTYPE_NURBS_CURVE, makeCurve({4, 6, 0, {}}).release()},
        {VN_MODELTYPE_PATCH, makePatch(patchKinds[0]).release()}};
    // Each kind is bound to the straight chain, as the loop straightens the joint at its end. The
    // skins before it stay below the joint and go with the tree in TearDown.
    for (const auto &[type, geometry] : kinds) {
        bind(type, geometry, VN_ASSMTHD_NEAREST);
        turn(joints[1], {0, 0, 1});
        vn_PointRun run;
        ASSERT_TRUE(vn_pointRun(skin->definition, type, /*runIndex=*/0, &run));
        vn_setTagged(run, 1, /*tagged=*/true);
        // One record for each point that the edit moves. The caller frees the array.
        VN_Proportion *records = vn_proportionOfTagged(skin);
        ASSERT_TRUE(records);
        VN_applyProportion(records, type, skin->definition, {0, 0, 0}, {0.1f, 0.2f, 0.3f});
        free(records);
        // Read after the edit and before the update, for the points that follow as well as the
        // tagged one. These are the places that must survive the way to the rest shape and back.
        std::vector<VN_Vector> edited;
        for (int i = 0; i < run.count; ++i)
            edited.push_back(vn_readPosition(run, i));

        VN_envelopUpdateInitDef(skin);
        VN_envelopCompUpdate(skin);
        ASSERT_TRUE(vn_pointRun(skin->definition, type, /*runIndex=*/0, &run));
        for (int i = 0; i < run.count; ++i)
            expectNear(edited[size_t(i)], vn_readPosition(run, i), std::to_string(type).c_str(), 1e-4f);
        turn(joints[1], {0, 0, 0});
    }
}

// The edit is made in the bent mesh, but the check is of data[0]. Once the moved corner is carried
// over, the normals of the rest shape round it are out of date and have to be computed again.
TEST_F(Skin, TheRestOfAnEditedMeshKnowsItsNormals)
{
    bind(VN_MODELTYPE_MESH, VN_meshCube({2, 1, 1}, {1, 0, 0}), VN_ASSMTHD_NEAREST);
    turn(joints[1], {0, 0, 1});
    auto *mesh = static_cast<VN_Mesh *>(skin->definition);
    mesh->vertices[0].position = {3, 3, 3};
    mesh->vertices[0].flags |= VN_VERTEX_MOVED;
    VN_envelopUpdateInitDef(skin);
    EXPECT_TRUE(VN_validMesh(static_cast<VN_Mesh *>(skin->data[0]), /*verbose=*/1));
}

// The normals must be right even if the evaluation first asks which skins have moved
TEST_F(Skin, ABentSkinIsLitAsItLies)
{
    bind(VN_MODELTYPE_MESH, VN_meshCube({2, 1, 1}, {1, 0, 0}), VN_ASSMTHD_NEAREST);
    // The settings are kept as a whole and put back as a whole, so that only the turn runs with
    // the changed ones.
    const VN_AnimSettings former = VN_glbAnim;
    VN_glbAnim.envOptim = VN_glbAnim.evaluating = 1;
    turn(joints[1], {0, 0, 1});
    VN_glbAnim = former;
    EXPECT_TRUE(VN_validMesh(static_cast<VN_Mesh *>(skin->definition), /*verbose=*/1));
}

// Bounds hang on the joint whose bone they rule. The point at (0.5, 0.1, 0) is 1 away from the
// middle of this one at (1.5, 0, 0), which is scaled by 4, so it lies inside. The forcing bound
// gives the second joint the whole weight, and the first gets no record at all.
TEST_F(Skin, ABoneIsAskedOnlyOnceItsBoundsLetIt)
{
    // An ellipsoid round the second bone takes the point, though the first bone is nearer.
    __VN_Model *bound = add("bound", joints[1], VN_MODELTYPE_NULL, VN_ALGO_ELLIPSOID_FORCING, 0.5f);
    bound->scal = {4, 4, 4};
    bind({{0.5f, 0.1f, 0}}, VN_ASSMTHD_WEIGHTED);
    ASSERT_TRUE(recordOf(joints[1], 0));
    EXPECT_EQ(100, recordOf(joints[1], 0)->weight);
    EXPECT_FALSE(recordOf(joints[0], 0));

    // The role alone changes no weights; they are worked out again only by the reassignment. With
    // the excluding bound, the same place inside now keeps the point from the second joint.
    bound->role = VN_ALGO_ELLIPSOID_EXCLUDING;
    vn_envelopReassign(skin, /*selected=*/false, VN_ASSMTHD_WEIGHTED);
    EXPECT_TRUE(recordOf(joints[0], 0));
    EXPECT_FALSE(recordOf(joints[1], 0));
}

// The evaluation skips a skin if neither the skeleton nor the geometry is known to have changed,
// so code that writes to either shape has to touch it. A touched definition is made again from the
// rest shape. When the rest point itself moves to (2, 0, 0), it keeps its weights and lands 1 away
// from the joint, at (1 + cos 1, sin 1, 0).
TEST_F(Skin, AStillSkinIsLeftAloneUntilSomethingChangesIt)
{
    bind({{1.5f, 0, 0}});
    turn(joints[1], {0, 0, 1});
    const VN_Vector posed = point(0);
    static_cast<VN_Mesh *>(skin->definition)->vertices[0].position = {9, 9, 9};
    VN_envelopCompUpdate(skin);
    expectNear({9, 9, 9}, point(0), "nothing said that it changed");
    VN_modelTouchDefinition(skin);
    VN_envelopCompUpdate(skin);
    expectNear(posed, point(0), "touched");

    static_cast<VN_Mesh *>(skin->data[0])->vertices[0].position = {2, 0, 0};
    VN_modelTouchGeometry(skin);
    VN_envelopCompUpdate(skin);
    expectNear({1 + cosf(1), sinf(1), 0}, point(0), "another place at rest");
}

// A skin can have several shapes, of which one is current. The new one is a copy of the rest, not
// of the bent mesh, and is handed to the skin. When it becomes current it must be bent by the pose
// of the skeleton at that time.
TEST_F(Skin, AnotherShapeIsBentAsTheSkeletonIs)
{
    bind({{0.5f, 0.1f, 0}, {1.5f, 0.1f, 0}, {2.5f, 0, 0.1f}});
    VN_Mesh *thicker = VN_meshCopy(static_cast<VN_Mesh *>(skin->data[0]));
    for (int i = 0; i < 3; ++i)
        thicker->vertices[i].position.z += 0.25f;
    VN_modelAddDefinition(skin, VN_MODELTYPE_MESH, thicker);
    turn(joints[1], {0, 0, pi / 2});
    const VN_Vector bent[] = {point(0), point(1), point(2)};
    ASSERT_EQ(1, VN_modelSetCurrentDefinition(skin, 1));
    for (int i = 0; i < 3; ++i)
        expectNear(bent[i] + VN_Vector{0, 0, 0.25f}, point(i), "the axis of the bend is Z");
}

TEST_F(Skin, EveryKindOfGeometryFollows)
{
    // A tiny shape round (1.5, 0, 0), in the middle of the second bone and far from both its
    // joints. A quarter turn of the second joint therefore moves it as a whole.
    const auto ring = [](double round, double up) {
        return vector(1.5, 0, 0) + turned(round, 0.01, 0.02 * up);
    };
    VN_Spline *spline = splineThrough({{1.5f, 0, 0}, {3, 0, 0}});
    spline->type = VN_SPLINETYPE_BEZIER;
    spline->keys[0].outHandle = {2, 0, 0};
    VN_NurbsSrf *surface = nurbsRound(6, 5, ring);
    for (int i = 0; i < surface->noPoints; ++i) { // the points get weights, but stay in their places
        VN_NurbsPoint &point = surface->points[i];
        // The coordinates of a NURBS point are stored multiplied by its weight, so (3, 0, 0) with
        // a weight of 2 is still the place (1.5, 0, 0). A skin that ignored the weight would bend
        // the wrong place.
        point = {2 * point.x, 2 * point.y, 2 * point.z, 2, 0};
    }

    const std::pair<VN_ModelType, void *> kinds[] = {{VN_MODELTYPE_PATCH, patchRound(6, 5, ring)},
                                                     {VN_MODELTYPE_SPLINE, spline},
                                                     {VN_MODELTYPE_NURBS_SURFACE, surface}};
    for (const auto &[type, geometry] : kinds) {
        // Straightened before the binding, since the kind before it left the joint at a quarter
        // turn.
        joints[1]->vrot = {};
        bind(type, geometry, VN_ASSMTHD_NEAREST);
        turn(joints[1], {0, 0, pi / 2});
        vn_PointRun rest, posed;
        ASSERT_TRUE(vn_pointRun(skin->data[0], type, 0, &rest));
        ASSERT_TRUE(vn_pointRun(skin->definition, type, 0, &posed));
        for (int i = 0; i < rest.count; ++i) {
            const VN_Vector from = vn_readPosition(rest, i);
            // The quarter turn about the joint at (1, 0, 0), written out: (1.5, 0, 0) goes to (1,
            // 0.5, 0).
            expectNear({1 - from.y, from.x - 1, from.z}, vn_readPosition(posed, i), "a point");
        }
        // Handles are not among the points of the run, so they are checked apart. They are places,
        // not offsets: the one at (2, 0, 0) has to arrive at (1, 1, 0).
        if (type == VN_MODELTYPE_SPLINE)
            for (VN_Vector VN_SplineKey::*const handle :
                 {&VN_SplineKey::inHandle, &VN_SplineKey::outHandle}) {
                const VN_Vector from = static_cast<VN_Spline *>(skin->data[0])->keys[0].*handle;
                expectNear({1 - from.y, from.x - 1, from.z},
                           static_cast<VN_Spline *>(skin->definition)->keys[0].*handle, "its handle");
            }
        // Cut off first, so that the tree no longer leads to the skin once it is disposed of.
        VN_modelCutFather(skin);
        VN_modelDispose(&skin, VN_WITHOUT_BROTHERS);
    }
}

// In a copy, and after a load, joints and skins belong together only by their order, until the envelopes are rebuilt.
TEST_F(Skin, ACopyHasASkinOfItsOwn)
{
    bind({{1.5f, 0, 0}});
    // The skin has one point, so the joint has one record and nothing is lost by setting its
    // `next`. The rebuild has to drop the stale record in the copy.
    recordOf(joints[1], 0)->next = VN_envelopVertAllocate();
    recordOf(joints[1], 0)->next->vertex = 7; // a point that doesn't exist any more
    __VN_Model *copy = VN_modelCopy(root, /*father=*/nullptr);
    VN_envelopRebuild(copy, /*afterLoad=*/0, /*oldFormat=*/0);

    // The second joint was attached to the first before the skin was, so the skin is its next
    // brother. The copy keeps that order.
    __VN_Model *joint = copy->son->son, *itsSkin = copy->son->son->brother;
    ASSERT_TRUE(itsSkin);
    ASSERT_EQ(itsSkin, joint->envInfo->lists->model);
    EXPECT_FALSE(recordOf(joint, 7));
    joint->vrot.z = pi / 2;
    // The copy is a tree of its own and isn't reached by update(). Bending it must leave the
    // original at rest, which is checked last.
    VN_modelUpdateSonState(nullptr, copy, VN_WITH_SUBTREE);
    VN_envelopCompUpdate(itsSkin);
    expectNear({1, 0.5f, 0}, static_cast<VN_Mesh *>(itsSkin->definition)->vertices[0].position, "the copy");
    VN_envelopCompUpdate(skin);
    expectNear({1.5f, 0, 0}, point(0), "the original");
    VN_modelDispose(&copy, VN_WITHOUT_BROTHERS);
}

// For an old file, the reader stores a matrix for each point in the user data of the joint. This one lifts the point.
TEST_F(Skin, OldFilesGetTheirRestGeometryFromTheirMatrices)
{
    bind({{1.5f, 0, 0}});
    struct Parked {
        void *matrices;
        float lift[4][4];
    };
    // `matrices` points at the array in the same block, so one free releases both. The block comes
    // from malloc because the joint takes it over.
    auto *parked = static_cast<Parked *>(malloc(sizeof(Parked)));
    *parked = {parked->lift, {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0.25f, 0, 1}}};
    joints[1]->userData = static_cast<__VN_UserNode *>(calloc(1, sizeof(__VN_UserNode)));
    joints[1]->userData->data = parked;
    joints[1]->userData->size = sizeof(Parked);

    // Works out the rest shape and uses up the user data. The translation stands in the last row
    // of the matrix, so the point rises by 0.25. From the joint it is then at (0.5, 0.25), which a
    // quarter turn takes to (-0.25, 0.5), that is to (0.75, 0.5, 0).
    VN_envelopRebuild(root, /*afterLoad=*/1, /*oldFormat=*/1);
    EXPECT_FALSE(joints[1]->userData);
    expectNear({1.5f, 0.25f, 0}, point(0), "at rest");
    turn(joints[1], {0, 0, pi / 2});
    expectNear({0.75f, 0.5f, 0}, point(0), "bent");
}

// Writes out three vertices for each triangle. Two sets of triangles can so be compared corner by
// corner, even if they share or number their vertices differently.
std::vector<VN_RVertex> cornersOf(const __VN_Model &model)
{
    std::vector<VN_RVertex> corners;
    for (const tn *triangle = model.renTri; triangle < model.renTri + model.nbRenTri; ++triangle)
        for (const VN_RVertex *vertex : triangle->vertex)
            corners.push_back(*vertex);
    return corners;
}

// While a skin moves, its render triangles get new positions and normals. They are made anew only if something else has
// changed. In a renderer, the normals of the corners are computed later
class FollowingTriangles : public Skin, public testing::WithParamInterface<int32_t>
{
  protected:
    void SetUp() override
    {
        Skin::SetUp();
        VN_standaloneRenderer = GetParam();
    }
    // The global goes back to its former value before the tree is disposed of, so the next test
    // starts from the setting it had.
    void TearDown() override
    {
        VN_standaloneRenderer = before;
        Skin::TearDown();
    }

  private:
    // Initialised when the fixture is constructed, before SetUp changes the global, so it holds
    // the former value.
    const int32_t before = VN_standaloneRenderer;
};
INSTANTIATE_TEST_SUITE_P(, FollowingTriangles, testing::Values(0, 1));

// Goes through a series of changes and compares the render triangles of the skin each time with
// ones made from nothing. `follow` says whether the vertices are expected to be the former ones,
// moved along, or new. The steps build on one another: after hard edges or a colour, one more
// filling is needed before the triangles can follow again.
TEST_P(FollowingTriangles, AreAsIfMadeAnew)
{
    bind(VN_MODELTYPE_MESH,
         meshOver(6, 4, /*round=*/false,
                  [](double u, double v) {
                      return VN_Vector{float(3 * u), float(v), float(0.2 * u * v)};
                  }),
         VN_ASSMTHD_NEAREST);
    skin->shown = 1;
    auto &bent = *static_cast<VN_Mesh *>(skin->definition);
    const auto nothing = [] {};
    __VN_LclMap texture = VN_defaultMap;
    const struct {
        const char *what;
        bool follow;
        std::function<void()> change;
    } steps[] = {
        {"made", false, nothing},
        {"filled again", false, nothing},
        {"remembered", false, nothing},
        {"bent", true, nothing},
        {"bent on", true, nothing},
        {"edges are hard", false,
         [&] {
             // Edges are numbered from 1 up to and including nbEdges.
             for (int i = 1; i <= bent.nbEdges; ++i)
                 vn_meshEdge(&bent, i).flags |= VN_EDGE_HARD_BY_HAND;
             vn_meshChanged(&bent);
         }},
        {"remembered with them", false, nothing},
        {"bent with them", true, nothing},
        {"a colour", false,
         [&] {
             bent.polygons[3].nodes[0].color = 0xff;
             vn_meshChanged(&bent);
         }},
        {"remembered with it", false, nothing},
        {"a picture goes round it, and has a seam", false,
         [&] {
             // The texture lives on the stack of the test and is only lent to the skin, which is
             // why it is taken off again at the end.
             texture.method = VN_T2D_CYLINDRICAL;
             skin->txt = &texture;
             skin->nbTxt = 1;
         }},
        {"bent with its seam", true, nothing},
        {"a polygon bends inwards, and is cut elsewhere", false,
         [&] {
             // Vertex 1 is pulled four fifths of the way to vertex 7. The change is made at rest
             // and reaches the bent mesh with the turn that follows each step. The polygon is then
             // divided along another diagonal, so the former triangles no longer fit.
             auto *rest = static_cast<VN_Mesh *>(skin->data[0]);
             rest->vertices[1].position =
                 rest->vertices[7].position * 0.8f + rest->vertices[1].position * 0.2f;
         }},
        {"cut there again", true, nothing},
    };
    float angle = 0;
    for (const auto &[what, follow, change] : steps) {
        change();
        // The angle grows in each step, so the skin really moves even where the step itself
        // changes nothing.
        turn(joints[1], {0, 0, angle += 0.02f});
        VN_collect(skin);
        ASSERT_EQ(2 * 6 * 4, skin->nbRenTri) << what;
        constexpr float mark = 7; // in a field that is only written when the vertices are made anew
        EXPECT_EQ(follow, skin->renVrt[0].refPosition.x == mark) << what;
        // Left for the next step to find. If the mark is still there, the vertices were kept and
        // only moved; if it is gone, they were made anew.
        skin->renVrt[0].refPosition.x = mark;

        // A shallow copy of the model, which shares most of its data with the skin. The render
        // arrays are set to null so that new ones are allocated rather than the skin's
        // overwritten, and the mesh is copied. Afterwards just these three are freed, for the rest
        // still belongs to the skin.
        __VN_Model rebuilt = *skin;
        rebuilt.renVrt = nullptr;
        rebuilt.renTri = nullptr;
        rebuilt.definition = VN_meshCopy(&bent);
        VN_makeVertices(&rebuilt, /*detail=*/-1);
        const std::vector<VN_RVertex> actual = cornersOf(*skin), wanted = cornersOf(rebuilt);
        ASSERT_EQ(wanted.size(), actual.size()) << what;
        for (size_t i = 0; i < actual.size(); ++i) {
            // Equal to the last bit, without a tolerance: moving the triangles along has to give
            // the same numbers as making them.
            EXPECT_EQ(0, length(wanted[i].position - actual[i].position)) << what << ", corner " << i;
            EXPECT_EQ(0, length(wanted[i].normal - actual[i].normal)) << what << ", corner " << i;
            EXPECT_EQ(wanted[i].color, actual[i].color) << what << ", corner " << i;
        }
        free(rebuilt.renVrt);
        free(rebuilt.renTri);
        auto *copy = static_cast<VN_Mesh *>(rebuilt.definition);
        VN_meshDispose(&copy);
    }
    // Hard edges and the seam give one mesh vertex several render vertices. Were the counts equal,
    // the steps above would not have tested split vertices.
    EXPECT_LT(bent.nbVertices, skin->nbRenVrt);
    skin->txt = nullptr;
    skin->nbTxt = 0;
}

// The chain hangs below its envelopes: three meshes of one point, one below the other, or rigid models.
class Global : public Skin
{
  protected:
    // Puts the chain below parts[0] and makes that the new `root`, so update() and TearDown take
    // in the whole hierarchy. The chain loses its own translation and turn, so its joints stand at
    // 0, 1 and 2 in the space of parts[0] too. A rigid model is assigned by its own place, so
    // parts[1] is moved to the middle of the second bone.
    void bindAs(VN_EnvRole role)
    {
        for (__VN_Model *&part : parts) {
            VN_Mesh *mesh = VN_meshAllocate();
            mesh->vertices = VN_vertexAllocate(mesh->nbVertices = 1);
            mesh->vertices[0].position = {1.5f, 0, 0};
            part = VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "part");
        }
        VN_modelCreateParentship(parts[0], parts[1]);
        VN_modelCreateParentship(parts[1], parts[2]);
        VN_modelCreateParentship(parts[0], root);
        chain = root;
        chain->trans = chain->vrot = {};
        root = parts[0];
        root->trans = {10, 0, 0};
        if (role == VN_ENV_RIGID)
            parts[1]->trans = {1.5f, 0, 0};
        update();
        root->envRole = role;
        VN_envelopSkelAssign(root, chain, /*levels=*/100, VN_ASSMTHD_NEAREST);
    }

    static VN_Vector pointOf(const __VN_Model *part)
    {
        return static_cast<VN_Mesh *>(part->definition)->vertices[0].position;
    }

    __VN_Model *parts[3], *chain;
};

// The three points share one place in the space of their models, so one result serves for all: a
// quarter turn about (1, 0, 0). Moving the hierarchy doesn't show in it. Cutting the chain off
// ends the envelope, and the points go back to rest. The chain is then no longer below `root` and
// has to be disposed of here.
TEST_F(Global, AllSkinsOfAHierarchyFollow)
{
    bindAs(VN_ENV_GLOBAL);
    EXPECT_EQ(chain, VN_envelopSkelRoot(parts[1]));
    joints[1]->vrot.z = pi / 2;
    root->trans = {-3, 1, 0};
    update();
    VN_envelopHierUpdate(chain);
    for (const __VN_Model *part : parts)
        expectNear({1, 0.5f, 0}, pointOf(part), "bent, and the hierarchy moved");

    // A chain that is cut off moves nothing any more.
    VN_modelCutFather(chain);
    for (const __VN_Model *part : parts) {
        EXPECT_EQ(VN_ENV_NONE, part->envRole);
        expectNear({1.5f, 0, 0}, pointOf(part), "free again");
    }
    EXPECT_FALSE(joints[1]->envInfo->lists);
    VN_modelDispose(&chain, VN_WITHOUT_BROTHERS);
}

// The new point belongs on the last bone of the straight skeleton. In the bent pose that bone
// stands from (1, 1, 0) to (1, 2, 0) and would be the farthest of the three from (2.5, 0, 0). The
// assignment must therefore go by the rest pose. Once only the last joint is bent, the point turns
// about (2, 0, 0) to (2, 0.5, 0).
TEST_F(Global, ASkinThatJoinsABentSkeletonFitsItStraight)
{
    bindAs(VN_ENV_GLOBAL);
    joints[1]->vrot.z = pi / 2;
    update();
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices = 1);
    mesh->vertices[0].position = {2.5f, 0, 0}; // along the last bone
    __VN_Model *added = VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "added");
    VN_modelCreateParentship(parts[0], added);
    update();
    vn_envelopeAddSkins(parts[0], vn_newSkins(parts[0], added), VN_ASSMTHD_NEAREST);

    joints[1]->vrot.z = 0;
    joints[2]->vrot.z = pi / 2;
    update();
    VN_envelopHierUpdate(chain);
    expectNear({2, 0.5f, 0}, pointOf(added), "it follows the last bone");
}

TEST_F(Global, ASkeletonIsFreeOnceItsLastSkinIsTakenOff)
{
    EXPECT_FALSE(vn_canBeSkin(root, VN_ENV_LOCAL)) << "it is a chain";
    bindAs(VN_ENV_GLOBAL);

    // Takes off this one skin, without the models below it. The skeleton goes on moving parts[0].
    VN_envelopRelax(parts[1], chain, /*keepRelation=*/0, /*recursive=*/0);
    EXPECT_TRUE(vn_canBeSkin(parts[1], VN_ENV_LOCAL));
    joints[1]->vrot.z = pi / 2;
    update();
    VN_envelopHierUpdate(chain);
    expectNear({1, 0.5f, 0}, pointOf(parts[0]), "the other one still follows");

    VN_envelopRelax(parts[0], chain, /*keepRelation=*/0, /*recursive=*/0);
    for (const __VN_Model *joint : joints)
        EXPECT_EQ(VN_ENV_SKEL, joint->envRole);
}

TEST_F(Global, ASkinRestsAsItWasBoundWhateverScalesIt)
{
    bindAs(VN_ENV_GLOBAL);
    for (const VN_ScalingMethod method : {VN_SCALING_DEFAULT, VN_SCALING_CLASSICAL}) {
        VN_glbManip.scalingMethod = method;
        root->scal = {2, 1, 0.5f};
        root->vrot = {1, 2, 3};
        // The round before has left the joint with a full turn, so the angles are cleared before
        // the rest is checked with the next method.
        chain->vrot = joints[1]->vrot = {};
        for (__VN_Model *joint : joints)
            joint->envInfo->areaLimit = 0.5f;
        update();
        VN_envelopHierUpdate(chain);
        expectNear({1.5f, 0, 0}, pointOf(parts[1]), method ? "classical" : "default");

        // Must give the same as no turn. If a part of the raw angle were taken where two bones
        // share a point, half of it would be a turn by pi.
        joints[1]->vrot.z = 2 * pi; // a full turn
        update();
        VN_envelopHierUpdate(chain);
        expectNear({1.5f, 0, 0}, pointOf(parts[1]), method ? "classical, turned" : "default, turned");
    }
    VN_glbManip.scalingMethod = VN_SCALING_DEFAULT;
}

// An eye hangs on a joint, below the levels that the skeleton had when its chain was bound.
TEST_F(Global, AFurtherChainLeavesWhatHangsOnTheOthersInItsPlace)
{
    bindAs(VN_ENV_GLOBAL);
    // Added after the first binding, so it has no rest place of its own yet.
    __VN_Model *eye = add("eye", joints[2], VN_MODELTYPE_NULL, VN_ALGO_NONE, 0.5f);
    eye->scal = {2, 2, 2};
    joints[1]->vrot.z = pi / 2;
    update();
    // Taken while the joint is bent. The second binding must bring the skeleton to its rest and
    // back again without moving the eye in the world.
    const VN_Vector position = eye->gtrs;

    __VN_Model *second = add("second", root, VN_MODELTYPE_NULL, VN_ALGO_CHAIN, -5);
    add("end", add("joint", second, VN_MODELTYPE_JOINT, VN_ALGO_CHAIN, 0), VN_MODELTYPE_NULL,
        VN_ALGO_EFFECTOR, 1);
    vn_modelPlaceBefore(second, root->son); // where chains are attached
    update();
    vn_envelopeBind(root, VN_ENV_GLOBAL, second, /*levels=*/100, VN_ASSMTHD_NEAREST);
    ASSERT_EQ(VN_ENV_SKEL, eye->envRole) << "it belongs to the skeleton now";
    EXPECT_EQ(2, eye->scal.x);
    expectNear({0.5f, 0, 0}, eye->trans, "under its joint");
    expectNear(position, eye->gtrs, "in the world");
    EXPECT_EQ(pi / 2, joints[1]->vrot.z) << "the other chain stays bent";

    // The second binding has recorded (0.5, 0, 0) as the rest of the eye. The reset returns to it
    // from any later place and straightens the joints as well.
    eye->trans = {0.9f, 0.2f, 0};
    VN_envelopSkelPosReset(chain, VN_WITHOUT_SIBLINGS);
    expectNear({0.5f, 0, 0}, eye->trans, "back at rest");
    EXPECT_EQ(0, joints[1]->vrot.z);
}

// Here the translation and the angles of the model change, not the points of its mesh. It stands
// at (1.5, 0, 0), so a quarter turn of the second joint takes it to (1, 0.5, 0) and turns it by
// the same angle. With a weight of 30, it goes 0.3 of that way in a straight line, to (1.35, 0.15,
// 0).
TEST_F(Global, RigidModelsFollowAsAWhole)
{
    bindAs(VN_ENV_RIGID);
    VN_envelopCompUpdate(parts[1]);
    expectNear({1.5f, 0, 0}, parts[1]->trans, "at rest");
    joints[1]->vrot.z = pi / 2;
    update();
    VN_envelopCompUpdate(parts[1]);
    expectNear({1, 0.5f, 0}, parts[1]->trans, "bent");
    EXPECT_NEAR(pi / 2, parts[1]->vrot.z, 1e-5f);

    // With a share of 30 %, it turns and moves by that part only.
    for (const envlist *list = joints[1]->envInfo->lists; list; list = list->next)
        list->verts->weight = 30;
    VN_envelopCompUpdate(parts[1]);
    expectNear({1.5f - 0.3f * 0.5f, 0.3f * 0.5f, 0}, parts[1]->trans, "bent by a share");
    EXPECT_NEAR(0.3f * pi / 2, parts[1]->vrot.z, 1e-5f);
}

} // namespace
