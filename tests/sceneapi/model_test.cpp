// Models as clients use them: hierarchies, positions, properties and appearance

#include <string.h>

#include <vector>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/geometry/spline.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/transform.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/fcurve_key.h"
#include "sceneapi/texture.h"
#include "tests/sceneapi/models.h"

namespace
{

// Positions, angles and scalings can come out of products of float matrices, so they are compared
// with a small tolerance instead of exactly.
void expectNear(double x, double y, double z, const QLN_Vector &actual)
{
    EXPECT_NEAR(x, actual.x, 1e-4);
    EXPECT_NEAR(y, actual.y, 1e-4);
    EXPECT_NEAR(z, actual.z, 1e-4);
}

// The three readers below have the same form: they start from zeros, report a failed call together
// with its message and return the vector, so that the tests can compare whole vectors in one line.
class ModelHandles : public Models
{
  protected:
    QLN_Vector positionOf(const QLN_Elem &model, int coordSys)
    {
        QLN_Vector v = {};
        EXPECT_EQ(0, QLN_modelGetTranslation(&other, &model, coordSys, &v.x, &v.y, &v.z)) << said();
        return v;
    }
    QLN_Vector rotationOf(const QLN_Elem &model, int coordSys)
    {
        QLN_Vector v = {};
        EXPECT_EQ(0, QLN_modelGetRotation(&other, &model, coordSys, &v.x, &v.y, &v.z)) << said();
        return v;
    }
    QLN_Vector scalingOf(const QLN_Elem &model, int coordSys)
    {
        QLN_Vector v = {};
        EXPECT_EQ(0, QLN_modelGetScaling(&other, &model, coordSys, &v.x, &v.y, &v.z)) << said();
        return v;
    }

    // Returns the element numbers of the model's children.
    std::vector<int> childrenOf(const QLN_Elem &model)
    {
        // If the number can't be read, it stays -1. The array below is then empty and the loop
        // doesn't run, so the test fails without reading bad handles. The extra entry keeps data()
        // from being null for a model without children.
        int count = -1;
        EXPECT_EQ(0, QLN_modelGetNbChildren(&other, &model, &count));
        std::vector<QLN_Elem> handles(count + 1);
        EXPECT_EQ(0, QLN_modelGetChildren(&other, &model, count, handles.data())) << said();
        std::vector<int> children;
        for (int i = 0; i < count; ++i)
            children.push_back(handles[i].elemid);
        return children;
    }
};

TEST_F(ModelHandles, FindTheirRelatives)
{
    const QLN_Elem root = cube(), a = cube(), b = cube(), c = cube();
    // Children keep the order in which they were attached, and the tests of children and siblings
    // below rely on it.
    for (const QLN_Elem *child : {&a, &b, &c})
        ASSERT_EQ(0, QLN_modelSetParent(&other, child, &root)) << said();
    EXPECT_EQ((std::vector{a.elemid, b.elemid, c.elemid}), childrenOf(root));

    QLN_Elem result[3] = {};
    EXPECT_EQ(0, QLN_modelGetParent(&other, &b, result));
    EXPECT_EQ(root.elemid, result->elemid);
    EXPECT_EQ(0, QLN_modelGetRoot(&other, &c, result));
    EXPECT_EQ(root.elemid, result->elemid);
    int count = 0;
    // A model isn't its own sibling, so b has two of them, a and c.
    EXPECT_EQ(0, QLN_modelGetNbSiblings(&other, &b, &count));
    EXPECT_EQ(2, count);
    EXPECT_EQ(0, QLN_modelGetSiblings(&other, &b, 2, result));
    EXPECT_EQ(a.elemid, result[0].elemid);
    EXPECT_EQ(c.elemid, result[1].elemid);
    // Calls that succeed leave no message behind.
    EXPECT_EQ("", said());

    // Too small an array is filled as far as possible; in too large a one, the rest is left unchanged.
    result[0].elemid = result[1].elemid = result[2].elemid = -7;
    // The siblings of a are b and c. With room for one, b is written and the next entry keeps its
    // -7. With room for three, both are written and the third entry keeps it. The error is the
    // same in both cases.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_modelGetSiblings(&other, &a, 1, result));
    EXPECT_EQ(b.elemid, result[0].elemid);
    EXPECT_EQ(-7, result[1].elemid);
    EXPECT_EQ(QLN_ERR_COUNT, QLN_modelGetSiblings(&other, &a, 3, result));
    EXPECT_EQ(-7, result[2].elemid);
    // A root has no parent, which is an error of its own and not an empty handle.
    EXPECT_EQ(QLN_ERR_ROOT, QLN_modelGetParent(&other, &root, result));
    EXPECT_TRUE(isCurrent(own));
}

TEST_F(ModelHandles, StayWhereTheyAreWhenTheyChangeParents)
{
    const QLN_Elem father = plainCube(), son = plainCube(), grandson = plainCube();
    // Father and son are moved while both are still roots, so 5 and 7 are places in the world.
    // Once the son is attached, its local place has to become 7 - 5 = 2.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &father, /*withGeometry=*/1, /*branch=*/1,
                                         QLN_COORDSYS_LOCAL, {5, 0, 0, 0}));
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &son, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {7, 0, 0, 0}));
    ASSERT_EQ(0, QLN_modelSetParent(&other, &son, &father)) << said();
    ASSERT_EQ(0, QLN_modelSetParent(&other, &grandson, &son)) << said();
    expectNear(7, 0, 0, positionOf(son, QLN_COORDSYS_GLOBAL));
    expectNear(2, 0, 0, positionOf(son, QLN_COORDSYS_LOCAL));

    // A model can't be its own ancestor.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelSetParent(&other, &father, &grandson));
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelSetParent(&other, &father, &father));
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelSetParent(&other, &son, &father));

    EXPECT_EQ(0, QLN_modelCutParent(&other, &son)) << said();
    // Without a parent, the local place is the place in the world, so the son is back at 7. The
    // grandson stays attached to it.
    expectNear(7, 0, 0, positionOf(son, QLN_COORDSYS_LOCAL));
    EXPECT_EQ(QLN_ERR_ROOT, QLN_modelCutParent(&other, &son));
    EXPECT_EQ(std::vector<int>(), childrenOf(father));
    EXPECT_EQ(std::vector{grandson.elemid}, childrenOf(son));
}

TEST_F(ModelHandles, GoWithAllBelowThem)
{
    const QLN_Elem root = cube(), son = cube(), secondSon = cube(), grandson = cube(), bystander = cube();
    ASSERT_EQ(0, QLN_modelSetParent(&other, &son, &root));
    ASSERT_EQ(0, QLN_modelSetParent(&other, &secondSon, &root));
    ASSERT_EQ(0, QLN_modelSetParent(&other, &grandson, &son));
    // This removes the son and the grandson and must take the son out of the root's list of
    // children. Destroying the root's branch then removes the other two, and of five models the
    // bystander is left.
    ASSERT_EQ(0, QLN_modelDestroyBranch(&other, &son)) << said();
    EXPECT_EQ(std::vector{secondSon.elemid}, childrenOf(root));
    ASSERT_EQ(0, QLN_modelDestroyBranch(&other, &root)) << said();

    int left = 0, x = 0;
    EXPECT_EQ(0, QLN_sceneGetNbModels(&other, &left));
    EXPECT_EQ(1, left);
    // Handles of deleted models must be refused, whether handles are verified or not.
    for (const QLN_Elem *gone : {&root, &son, &grandson}) {
        // The bystander is a good parent, so the handle of the deleted model is the one reason for
        // a refusal. The exact error may differ from call to call, so it is enough that there is
        // one.
        EXPECT_NE(0, QLN_modelSetParent(&other, gone, &bystander));
        EXPECT_NE(0, QLN_modelGetNbChildren(&other, gone, &x));
        EXPECT_NE(0, QLN_modelSetTranslation(&other, gone, /*withGeometry=*/1, /*branch=*/1,
                                             QLN_COORDSYS_LOCAL, {1, 1, 1, 1}));
    }
}

TEST_F(ModelHandles, AreScaledTurnedAndMoved)
{
    const QLN_Elem model = plainCube();
    // A scaling of zero could not be undone, so factors that are too small are expected to be
    // moved away from it: 0 to -0.0001 and 0.00005 to 0.0001.
    ASSERT_EQ(0, QLN_modelSetScaling(&other, &model, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                     {1, 0, 0.00005f, 0}));
    expectNear(1, -0.0001, 0.0001, scalingOf(model, QLN_COORDSYS_LOCAL));
    ASSERT_EQ(0, QLN_modelSetScaling(&other, &model, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                     {1, 0.5f, 3, 0}));
    // Adding a scaling multiplies the factors: 1, 0.5 and 3 become 2, 1 and 6. A sum would give 3,
    // 2.5 and 5.
    ASSERT_EQ(0, QLN_modelAddScaling(&other, &model, /*withGeometry=*/1, /*branch=*/1, {2, 2, 2, 0}));
    expectNear(2, 1, 6, scalingOf(model, QLN_COORDSYS_GLOBAL));

    ASSERT_EQ(0, QLN_modelSetRotation(&other, &model, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                      {0, 90, 0, 0}));
    expectNear(0, 90, 0, rotationOf(model, QLN_COORDSYS_LOCAL));

    // The model's own x axis is now the world's -z axis.
    ASSERT_EQ(0, QLN_modelAddTranslation(&other, &model, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {3, 0, 0, 0}));
    expectNear(0, 0, -3, positionOf(model, QLN_COORDSYS_GLOBAL));
    ASSERT_EQ(0, QLN_modelAddTranslation(&other, &model, /*withGeometry=*/1, /*branch=*/1,
                                         QLN_COORDSYS_GLOBAL, {3, 0, 0, 0}));
    expectNear(3, 0, -3, positionOf(model, QLN_COORDSYS_GLOBAL));

    // The 7 is a mark. There is no coordinate system with the number 2, and the refused call must
    // not have written to the matrix.
    float matrix[4][4] = {{7}}, global[4][4];
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_modelGetMatrix(&other, &model, 2, matrix));
    EXPECT_EQ(7, matrix[0][0]);
    ASSERT_EQ(0, QLN_modelGetMatrix(&other, &model, QLN_COORDSYS_LOCAL, matrix));
    ASSERT_EQ(0, QLN_modelGetMatrix(&other, &model, QLN_COORDSYS_GLOBAL, global));
    // The model is a root, so both coordinate systems must give the same matrix.
    for (int i = 0; i < 16; ++i)
        EXPECT_NEAR(matrix[i / 4][i % 4], global[i / 4][i % 4], 1e-4) << i;

    const QLN_Elem twin = plainCube();
    // The matrix has to be taken apart into scaling, rotation and translation. The twin must end
    // up with the same values that the first model got in single steps.
    ASSERT_EQ(
        0, QLN_modelSetMatrix(&other, &twin, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_GLOBAL, global))
        << said();
    expectNear(3, 0, -3, positionOf(twin, QLN_COORDSYS_LOCAL));
    expectNear(2, 1, 6, scalingOf(twin, QLN_COORDSYS_LOCAL));
    expectNear(0, 90, 0, rotationOf(twin, QLN_COORDSYS_LOCAL));
}

TEST_F(ModelHandles, CanLeaveTheirChildrenOrTheirPointsBehind)
{
    const QLN_Elem father = plainCube(), son = plainCube();
    ASSERT_EQ(0, QLN_modelSetParent(&other, &son, &father));
    // Without its branch, the father goes to 4 alone and the son stays at 0 in the world, which
    // makes its local place -4. When the father then goes to 5 with its branch, the son moves
    // along by 1.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &father, /*withGeometry=*/1, /*branch=*/0,
                                         QLN_COORDSYS_LOCAL, {4, 0, 0, 0}));
    expectNear(0, 0, 0, positionOf(son, QLN_COORDSYS_GLOBAL));
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &father, /*withGeometry=*/1, /*branch=*/1,
                                         QLN_COORDSYS_LOCAL, {5, 0, 0, 0}));
    expectNear(1, 0, 0, positionOf(son, QLN_COORDSYS_GLOBAL));

    // Without its geometry, the centre goes from 5 to 8 while the points stay where they are in
    // the world. Relative to the centre they move by -3, so the corner at -1 is at -4 afterwards.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &father, /*withGeometry=*/0, /*branch=*/1,
                                         QLN_COORDSYS_LOCAL, {8, 0, 0, 0}));
    EXPECT_NEAR(-4, vertex(father, QLN_GEOM_ORIGINAL, 0).x, 1e-4);
}

TEST_F(ModelHandles, OfChainsKeepTheirLimbsTogether)
{
    __VN_Model *root = nullptr;
    // The chain is made with functions of the core, which work on the current scene, so they are
    // called from within the scene of the test.
    qln_inScene(&other, [&] {
        root = VN_chainCreate({0, 0, 0}, {0, 0, 0});
        VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_TO_POSITION, {4, 0, 0}, /*length=*/0, VN_IKCNS_NONE);
        return 0;
    });
    const QLN_Elem handle = {other.dictIndex, other.chapIds.id[VN_CHAP_MODELS], root->elem, -1, 0};
    float identity[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    // Even the identity is refused, so the decision doesn't depend on the numbers in the matrix. A
    // matrix holds scaling and rotation, and it is the scaling that is reported.
    EXPECT_EQ(VN_ERR_SKELETON_SCALED_ALONE, QLN_modelSetMatrix(&other, &handle, /*withGeometry=*/1,
                                                               /*branch=*/0, QLN_COORDSYS_LOCAL, identity));
    EXPECT_EQ(VN_ERR_CHAIN_ROOT_TURNED_ALONE,
              QLN_modelSetRotation(&other, &handle, /*withGeometry=*/1, /*branch=*/0, QLN_COORDSYS_LOCAL,
                                   {0, 0, 45, 0}));
    EXPECT_EQ("103 Cannot change NODE scaling of any part of a chain.|"
              "106 Cannot change NODE rotation of a chain root.|",
              said());
    // The same rotation is accepted if the whole branch turns with the root, because the limbs
    // then keep their places relative to each other.
    EXPECT_EQ(0, QLN_modelSetRotation(&other, &handle, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                      {0, 0, 45, 0}));
}

TEST_F(ModelHandles, ReadAndWriteWhatModelsAreLike)
{
    const QLN_Elem model = cube();
    int number = -1;
    EXPECT_EQ(0, QLN_modelGetType(&other, &model, &number));
    EXPECT_EQ(VN_MODELTYPE_MESH, number);
    EXPECT_EQ(0, QLN_modelGetNodeVisibility(&other, &model, &number)) << said();
    EXPECT_EQ(1, number);
    // The test sets the opposite of the default, so a setter without effect would be noticed.
    EXPECT_EQ(0, QLN_modelSetNodeVisibility(&other, &model, 0)) << said();
    EXPECT_EQ(0, QLN_modelGetNodeVisibility(&other, &model, &number));
    EXPECT_EQ(0, number);

    float matte = -1, box[6] = {};
    // 0.25 is exact as a float, so it must come back without any difference.
    EXPECT_EQ(0, QLN_modelSetNodeMatte(&other, &model, 0.25f)) << said();
    EXPECT_EQ(0, QLN_modelGetNodeMatte(&other, &model, &matte));
    EXPECT_EQ(0.25f, matte);
    EXPECT_EQ(0, QLN_modelGetBoundingBox(&other, &model, box, box + 1, box + 2, box + 3, box + 4, box + 5))
        << said();
    // The three lower limits come first and then the three upper ones, for a cube from -1 to 1.
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(i < 3 ? -1 : 1, box[i]) << i;

    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_modelGetNodeMatte(&other, &model, nullptr));
    EXPECT_EQ("16 QLN_modelGetNodeMatte(): matte: Null or Invalid argument|", said());
}

TEST_F(ModelHandles, GetTheNameThatIsWantedIfNobodyHasIt)
{
    const QLN_Elem first = cube(), second = cube();
    char name[32] = "";
    // The first model gets the name as it is. For the second one it is taken, so the number at its
    // end is counted up and wheel7 becomes wheel8.
    for (const QLN_Elem *each : {&first, &second})
        EXPECT_EQ(0, QLN_elementSetName(&other, each, "wheel7")) << said();
    EXPECT_EQ(0, QLN_elementGetName(&other, &first, sizeof name, name));
    EXPECT_STREQ("wheel7", name);
    // The record must have the same name as the interface gives, without anything added to it.
    EXPECT_STREQ("wheel7", record(first)->name);
    EXPECT_EQ(0, QLN_elementGetName(&other, &second, sizeof name, name));
    EXPECT_STREQ("wheel8", name);
}

// The components before the one that already has a curve get curves, those after it don't.
TEST_F(ModelHandles, GetCurvesOncePerProperty)
{
    // Element numbers are not negative, so -7 shows that a call hasn't written to a handle.
    const QLN_Elem model = cube(), untouched = {-7, -7, -7, -7, 0};
    QLN_Elem x = untouched, y = untouched, z = untouched;
    ASSERT_EQ(0, QLN_fcurveCreate(&other, &model, VN_FCV_MODEL_SCALING_Y, &y)) << said();
    // The call above has filled y, so it is reset before it is used again.
    y = untouched;
    // The curves are made in the order x, y, z. The one for x is created, the one for y exists
    // already and stops the call, and z is not reached and keeps its mark. What has been made
    // before the error is not taken back.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelFcurveCreateScaling(&other, &model, &x, &y, &z));
    EXPECT_LE(0, x.elemid);
    EXPECT_EQ(-7, z.elemid);

    // A property without a curve isn't an error when curves are read. Its handle gets the element
    // number -1 instead.
    EXPECT_EQ(0, QLN_modelFcurveGetScaling(&other, &model, &x, &y, &z)) << said();
    EXPECT_LE(0, y.elemid);
    EXPECT_EQ(-1, z.elemid);
    EXPECT_EQ(0, QLN_modelFcurveGetNodeMatte(&other, &model, &x));
    EXPECT_EQ(-1, x.elemid);
}

TEST_F(ModelHandles, FollowACurveForEachAxis)
{
    const QLN_Elem model = cube();
    // The three properties have functions with the same parameters, so one table with pointers to
    // them serves all three. The nine values are different, so mixed-up axes or properties are
    // noticed.
    const struct {
        const char *what;
        int (*create)(const QLN_Scene *, const QLN_Elem *, QLN_Elem *, QLN_Elem *, QLN_Elem *);
        int (*get)(const QLN_Scene *, const QLN_Elem *, int, float *, float *, float *);
        float values[3];
    } cases[] = {{"scaling", QLN_modelFcurveCreateScaling, QLN_modelGetScaling, {2, 0.5f, 3}},
                 {"rotation", QLN_modelFcurveCreateRotation, QLN_modelGetRotation, {10, 20, 30}},
                 {"translation", QLN_modelFcurveCreateTranslation, QLN_modelGetTranslation, {-4, 5, 6}}};
    for (const auto &[what, create, get, values] : cases) {
        QLN_Elem curves[3];
        ASSERT_EQ(0, create(&other, &model, &curves[0], &curves[1], &curves[2])) << what << said();
        for (int axis = 0; axis < 3; ++axis) {
            // Each curve gets a single key and has the same value at every frame because of that,
            // so the frame computed below doesn't matter for the result.
            QLN_SubElem key = {};
            ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, &curves[axis], 1, &key)) << said();
            ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &curves[axis], 1, &key, &values[axis])) << said();
        }
    }
    // The keys alone change just the curves. The model takes over their values when a frame is
    // computed.
    qln_inScene(&other, [] {
        VN_sceneFrameUpdate(7);
        return 0;
    });
    // The values are read after one update for all nine curves, so this also shows that the
    // properties don't disturb each other.
    for (const auto &[what, create, get, values] : cases) {
        float found[3];
        ASSERT_EQ(0, get(&other, &model, QLN_COORDSYS_LOCAL, &found[0], &found[1], &found[2])) << what;
        for (int axis = 0; axis < 3; ++axis)
            EXPECT_NEAR(values[axis], found[axis], 1e-4) << what << " " << axis;
    }
    float global[4][4], ofShape[4][4];
    ASSERT_EQ(0, QLN_modelGetMatrix(&other, &model, QLN_COORDSYS_GLOBAL, global));
    ASSERT_EQ(0, QLN_modelGetDeformationMatrix(&other, &model, ofShape)) << said();
    // The comparison is made byte by byte and without tolerance, so the two matrices must be
    // identical and not just close.
    EXPECT_EQ(0, memcmp(global, ofShape, sizeof global)) << "nothing deforms it";
}

TEST_F(ModelHandles, UseMaterialsAndTextures)
{
    const QLN_Elem mesh = cube(), red = material(), green = material(), blue = material();
    for (const QLN_Elem *each : {&red, &green, &blue})
        EXPECT_EQ(0, QLN_modelRelationCreateMat(&other, &mesh, each)) << said();
    EXPECT_EQ(3, record(mesh)->nbMtrl);
    // Red was attached first and can't be taken away while others follow it, but green from the
    // middle can. Taking green away again gives a different error, because that relation no longer
    // exists.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelRelationDestroyMat(&other, &mesh, &red));
    EXPECT_EQ(0, QLN_modelRelationDestroyMat(&other, &mesh, &green)) << said();
    EXPECT_EQ(VN_ERR_REMOVE_RELATION_PAIR, QLN_modelRelationDestroyMat(&other, &mesh, &green));

    VN_Spline *spline = VN_splineAllocate();
    const VN_Vector origin = {};
    // One point is enough here, since the spline just has to be a model of a kind that takes a
    // single material.
    VN_splineAddPoint(spline, 0, &origin);
    const QLN_Elem curve = makeModel(VN_MODELTYPE_SPLINE, spline);
    EXPECT_EQ(0, QLN_modelRelationCreateMat(&other, &curve, &red)) << said();
    // A mesh took three materials above, but the curve already has red and must refuse a second
    // one.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelRelationCreateMat(&other, &curve, &blue));

    QLN_Elem textures[2], result[3] = {};
    for (QLN_Elem &texture : textures) {
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture)) << said();
        EXPECT_EQ(0, QLN_modelRelationCreateT2DGlb(&other, &mesh, &texture)) << said();
    }
    // The texture still belongs to the mesh at this point. Once it is detached there, the same
    // call with the same curve succeeds further down.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelRelationCreateT2DGlb(
                                &other, &curve, &textures[0])); // only one position for each texture
    EXPECT_EQ(0, QLN_modelRelationGetT2DGlbElements(&other, &mesh, 2, result)) << said();
    EXPECT_EQ(textures[0].elemid, result[0].elemid);
    EXPECT_EQ(textures[1].elemid, result[1].elemid);
    EXPECT_EQ(0, QLN_modelRelationDestroyT2DGlb(&other, &mesh, &textures[0])) << said();
    // One texture is left where three are asked for. The number is reported as wrong, but the one
    // that exists is still written.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_modelRelationGetT2DGlbElements(&other, &mesh, 3, result));
    EXPECT_EQ(textures[1].elemid, result[0].elemid);
    EXPECT_EQ(0, QLN_modelRelationCreateT2DGlb(&other, &curve, &textures[0])) << said();
    EXPECT_EQ(0, QLN_modelRelationDestroyT2DGlb(&other, &curve, &textures[0])) << said();
    // Asking for no textures of a model that has none is an error of its own and not a success.
    EXPECT_EQ(QLN_ERR_NO_MODEL_TEXTURE, QLN_modelRelationGetT2DGlbElements(&other, &curve, 0, result));
}

} // namespace
