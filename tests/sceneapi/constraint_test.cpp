// Constraints, paths, deformations by other models, and skeletons

#include <cmath>
#include <tuple>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/sceneelem.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/kinematics/chain_types.h"
#include "core/model/model_types.h"
#include "core/model/scene_valid.h"
#include "sceneapi/chain.h"
#include "sceneapi/cluster.h"
#include "sceneapi/constraint.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/relation.h"
#include "tests/sceneapi/models.h"

namespace
{

// Checks how relations between models act: position and rotation limits, paths, deformations by
// curves and surfaces, boolean operands and chains. A test makes its models in the scene `other`,
// relates them and reads the settings back through the matching getters. Where motion matters it
// evaluates a frame with update() before it compares positions. Refused calls stand next to
// accepted ones, because the error code is part of what is tested. wavySheet() builds the uneven 4
// by 4 patch of the surface test, which serves both as a model and as the source of the expected
// positions.
VN_Patch *wavySheet()
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;
    patch->uNbPoints = patch->vNbPoints = 4;
    // Sixteen entries match the 4 by 4 counts above; both arrays must grow with them.
    patch->points = static_cast<VN_Hvector *>(calloc(16, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(calloc(16, sizeof(uint16_t)));
    for (int i = 0; i < 16; ++i)
        patch->points[i] = {float(i % 4), float(i / 4), float(i * i % 5), 1};
    // Both updates come after the types, counts and points are set, so that they work on the
    // finished sheet.
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    return patch;
}

class Constraints : public Models
{
  protected:
    // A bound of a limit, with a value for each axis
    template <class Value>
    struct Bound {
        // Value is float for the bounds themselves and int for the switches that activate them, so
        // one helper covers both.
        int (*set)(const QLN_Scene *, const QLN_Elem *, const QLN_Elem *, Value, Value, Value);
        int (*get)(const QLN_Scene *, const QLN_Elem *, const QLN_Elem *, Value *, Value *, Value *);
        Value x, y, z;
    };

    // Sets all bounds first and reads them back in a second pass. A setter that wrote into the
    // place of another bound would go unnoticed if each bound were read right after it was set.
    // For this to work, the bounds of one call must differ from each other.
    template <class Value>
    void keepApart(const QLN_Elem &reference, const QLN_Elem &model,
                   std::initializer_list<Bound<Value>> bounds)
    {
        for (const auto &bound : bounds)
            EXPECT_EQ(0, bound.set(&other, &reference, &model, bound.x, bound.y, bound.z)) << said();
        for (const auto &bound : bounds) {
            // No bound passed in is -1 on all three axes, so a getter that writes nothing fails
            // the comparison.
            Value x = -1, y = -1, z = -1;
            EXPECT_EQ(0, bound.get(&other, &reference, &model, &x, &y, &z)) << said();
            EXPECT_EQ(std::tuple(bound.x, bound.y, bound.z), std::tuple(x, y, z));
        }
    }

    // Makes a straight spline along z whose three points are half the length apart: line(10) has
    // them at z 0, 5 and 10.
    QLN_Elem line(float length)
    {
        VN_Spline *spline = VN_splineAllocate();
        for (int i = 0; i < 3; ++i) {
            const VN_Vector point = {0, 0, 0.5f * length * float(i)};
            VN_splineAddPoint(spline, i, &point);
        }
        return makeModel(VN_MODELTYPE_SPLINE, spline);
    }

    // VN_sceneFrameUpdate takes no scene, so it is called through qln_inScene, which is given
    // `other`. Constraints are expected to show in a position only after this.
    void update(int frame)
    {
        qln_inScene(&other, [=] {
            VN_sceneFrameUpdate(frame);
            return 0;
        });
    }

    // Reads the position in global coordinates. The check is an EXPECT because a fatal ASSERT
    // cannot be used in a function that returns a value; v starts at zero so that a failed call
    // does not return random numbers.
    QLN_Vector positionOf(const QLN_Elem &model)
    {
        QLN_Vector v = {};
        EXPECT_EQ(0, QLN_modelGetTranslation(&other, &model, QLN_COORDSYS_GLOBAL, &v.x, &v.y, &v.z));
        return v;
    }
};

// One position limit is used first as a box with a switch for each axis, then as a distance from
// the reference.
TEST_F(Constraints, LimitsHoldAModelBack)
{
    const QLN_Elem model = cube(), reference = cube();
    ASSERT_EQ(0, qln_modelRelationCreateCnsPosLim(&other, &reference, &model)) << said();
    int type = -1, coordSys = -1;
    float radius = -1, x = 0, y = 0, z = 0;
    EXPECT_EQ(0, QLN_modelRelationGetCnsPosLimType(&other, &reference, &model, &type)) << said();
    EXPECT_EQ(1, type) << "a box";
    EXPECT_EQ(0, QLN_modelRelationGetCnsPosLimCoordSys(&other, &reference, &model, &coordSys));
    EXPECT_EQ(QLN_COORDSYS_GLOBAL, coordSys);
    // A box has no radius: the getter fails and must leave the -1 in place.
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelRelationGetCnsPosLimRadius(&other, &reference, &model, &radius));
    EXPECT_EQ(-1, radius);

    ASSERT_EQ(0, QLN_modelRelationSetCnsPosLimMax(&other, &reference, &model, 2, 3, 4));
    // The maximum is set on all axes but active on x alone. The model is moved to (9, 9, 0), so x
    // is held at 2 while y stays 9, although its maximum is 3.
    ASSERT_EQ(0, QLN_modelRelationSetCnsPosLimMaxActive(&other, &reference, &model, 1, 0, 0));
    // Setting the maximum must leave the minimum at its default, -999.
    EXPECT_EQ(0, QLN_modelRelationGetCnsPosLimMin(&other, &reference, &model, &x, &y, &z));
    EXPECT_EQ(-999, y);
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &model, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {9, 9, 0, 0}));
    update(2);
    EXPECT_EQ(2, positionOf(model).x);
    EXPECT_EQ(9, positionOf(model).y);

    // The type changes before the radius is set, as a box refuses to give one.
    ASSERT_EQ(0, QLN_modelRelationSetCnsPosLimType(&other, &reference, &model, /*type=*/0));
    ASSERT_EQ(0, QLN_modelRelationSetCnsPosLimRadius(&other, &reference, &model, 5)) << said();
    // With x back at 0 the whole distance lies along y, so a radius of 5 brings y from 9 to 5. Had
    // x stayed at 9, the distance would be shared between the two axes.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &model, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {0, 9, 0, 0}));
    update(3);
    EXPECT_NEAR(5, positionOf(model).y, 1e-4);

    // The relation has a direction: with reference and model exchanged, none is found.
    EXPECT_EQ(VN_ERR_RELATION_INDEX, QLN_modelRelationGetCnsPosLimType(&other, &model, &reference, &type));
}

// The same pair gets a position limit and a rotation limit, so that a mix-up between the two kinds
// would show as well as one between minimum and maximum.
TEST_F(Constraints, LimitsKeepTheirBoundsApart)
{
    const QLN_Elem model = cube(), reference = cube();
    ASSERT_EQ(0, qln_modelRelationCreateCnsPosLim(&other, &reference, &model)) << said();
    ASSERT_EQ(0, qln_modelRelationCreateCnsRotLim(&other, &reference, &model)) << said();
    // All twelve numbers differ, so a wrong axis or a wrong bound cannot pass by chance.
    keepApart<float>(reference, model,
                     {{QLN_modelSetCnsPosLimMin, QLN_modelRelationGetCnsPosLimMin, -1, -2, -3},
                      {QLN_modelRelationSetCnsPosLimMax, QLN_modelRelationGetCnsPosLimMax, 4, 5, 6},
                      {QLN_modelSetCnsRotLimMin, QLN_modelRelationGetCnsRotLimMin, -10, -20, -30},
                      {QLN_modelSetCnsRotLimMax, QLN_modelRelationGetCnsRotLimMax, 40, 50, 60}});
    // Switches can only be 0 or 1, so here the pattern over the three axes tells the bounds apart.
    keepApart<int>(reference, model,
                   {{QLN_modelRelationSetCnsPosLimMinActive, QLN_modelRelationGetCnsPosLimMinActive, 1, 0, 0},
                    {QLN_modelRelationSetCnsPosLimMaxActive, QLN_modelRelationGetCnsPosLimMaxActive, 0, 1, 0},
                    {QLN_modelSetCnsRotLimMinActive, QLN_modelRelationGetCnsRotLimMinActive, 0, 0, 1},
                    {QLN_modelSetCnsRotLimMaxActive, QLN_modelRelationGetCnsRotLimMaxActive, 1, 1, 0}});

    float width = 0, strength = 0;
    int coordSys = -1;
    ASSERT_EQ(0, QLN_modelRelationSetCnsPosLimDamping(&other, &reference, &model, 2, 0.5f));
    EXPECT_EQ(0, QLN_modelRelationGetCnsPosLimDamping(&other, &reference, &model, &width, &strength));
    EXPECT_EQ(2, width);
    EXPECT_EQ(0.5f, strength);
    // A new limit is global, as the test above checks, so local is a real change.
    ASSERT_EQ(0, QLN_modelRelationSetCnsPosLimCoordSys(&other, &reference, &model, QLN_COORDSYS_LOCAL));
    EXPECT_EQ(0, QLN_modelRelationGetCnsPosLimCoordSys(&other, &reference, &model, &coordSys));
    EXPECT_EQ(QLN_COORDSYS_LOCAL, coordSys);
}

// The strength is cut to 1 when it is set to 1.5. The width of 45 is kept as long as no limit is
// active, and is cut to 30 once the maximum of x is switched on. The maximum of y is 0 but
// inactive, so it must not narrow the band to nothing.
TEST_F(Constraints, BandsAreNeverWiderThanRotationLimits)
{
    const QLN_Elem model = cube();
    // The model serves as its own reference, which a rotation limit accepts.
    ASSERT_EQ(0, qln_modelRelationCreateCnsRotLim(&other, &model, &model)) << said();
    ASSERT_EQ(0, QLN_modelSetCnsRotLimMax(&other, &model, &model, 30, 0, 90)) << said();
    ASSERT_EQ(0, QLN_modelSetCnsRotLimDamping(&other, &model, &model, 45, 1.5f));
    float width = 0, strength = 0;
    EXPECT_EQ(0, QLN_modelRelationGetCnsRotLimDamping(&other, &model, &model, &width, &strength));
    EXPECT_EQ(45, width);
    EXPECT_EQ(1, strength);
    ASSERT_EQ(0, QLN_modelSetCnsRotLimMaxActive(&other, &model, &model, 1, 0, 0));
    EXPECT_EQ(0, QLN_modelRelationGetCnsRotLimDamping(&other, &model, &model, &width, &strength));
    EXPECT_EQ(30, width);
}

// Each kind of relation accepts only some kinds of elements, and the order of the arguments
// decides which element has which role.
TEST_F(Constraints, TheRightOnesAreMadeForTheRightModels)
{
    // The camera is not made here: its handle is put together from the dictionary and the camera
    // chapter of `other`, so the scene must already have one.
    const QLN_Elem model = cube(), curve = line(10),
                   camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    EXPECT_EQ(0, qln_modelRelationCreateCnsDir(&other, &camera, &model)) << said();
    EXPECT_EQ(0, qln_modelRelationCreateCnsTang(&other, &curve, &model)) << said();
    const int corner = 0;
    QLN_Elem cluster;
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &model, 1, &corner, &cluster));
    // The cluster belongs to the cube, so the call that names the curve as its owner is refused.
    EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreateClusterCtr(&other, &model, &cluster, &curve));
    ASSERT_EQ(0, qln_modelRelationCreateClusterCtr(&other, &curve, &cluster, &model)) << said();

    // Moving the curve moves the corner.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &curve, /*withGeometry=*/1, /*branch=*/1, QLN_COORDSYS_LOCAL,
                                         {0, 0, 7, 0}));
    update(2);
    // The original geometry keeps the corner where it was and the current one holds the result, so
    // a difference in z proves that the corner followed.
    EXPECT_NE(vertex(model, QLN_GEOM_ORIGINAL, 0).z, vertex(model, QLN_GEOM_CURRENT, 0).z);

    // Two points give a root, one joint and an effector. The first point is all zero and is also
    // passed as the rotation.
    QLN_Vector bones[] = {{0, 0, 0, 0}, {4, 1, 0, 0}};
    QLN_Elem chain, joint;
    ASSERT_EQ(0, QLN_chainCreateByPosition(&other, /*kind=*/0, bones, 2, bones, &chain)) << said();
    ASSERT_EQ(0, QLN_chainGetNextLimb(&other, &chain, &joint));
    // A joint refuses a position limit but accepts a rotation limit, and the root of a chain
    // refuses a tangency constraint.
    EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreateCnsPosLim(&other, &model, &joint));
    EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreateCnsTang(&other, &curve, &chain));
    EXPECT_EQ(0, qln_modelRelationCreateCnsRotLim(&other, &model, &joint)) << said();
}

TEST_F(Constraints, ModelsFollowCurves)
{
    const QLN_Elem model = cube(), path = line(10);
    // A curve cannot follow itself, and a cube cannot serve as a path.
    EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreatePath(&other, &path, &path));
    EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreatePath(&other, &model, &path));
    ASSERT_EQ(0, qln_modelRelationCreatePath(&other, &path, &model)) << said();
    ASSERT_EQ(0, QLN_modelRelationSetPathTiming(&other, &path, &model, 0, 2)) << said();
    // Start and end at one time must not melt the two keys of the timing into one. Setting 0 and 2
    // again has to restore both, which the count of 2 below confirms.
    EXPECT_EQ(0, QLN_modelRelationSetPathTiming(&other, &path, &model, 1, 1)) << "at one time";
    EXPECT_EQ(0, QLN_modelRelationSetPathTiming(&other, &path, &model, 0, 2)) << "and back";
    float start = -1, end = -1;
    EXPECT_EQ(0, QLN_modelRelationGetPathTiming(&other, &path, &model, &start, &end)) << said();
    EXPECT_EQ(0, start);
    EXPECT_EQ(2, end);
    // By frame 60 the end time of 2 is reached, so the model stands at the end of the line, at z
    // 10.
    update(60);
    EXPECT_NEAR(10, positionOf(model).z, 1e-3);

    QLN_Elem curve;
    float value = 0;
    int nbKeys = 0;
    ASSERT_EQ(0, QLN_modelFcurveGetPathPercentage(&other, &model, &curve)) << said();
    EXPECT_EQ(0, QLN_fcurveGetNbKeys(&other, &curve, &nbKeys));
    EXPECT_EQ(2, nbKeys);
    // The timing is kept as a percentage of the path, so the key at the end time holds 100 and not
    // a length.
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curve, 2, &value)) << said();
    EXPECT_EQ(100, value);
}

// The curve has two relations with its follower, stored among its relations with other models.
TEST_F(Constraints, PathsThatOthersLookAtLetGoOfTheirFollower)
{
    const QLN_Elem path = line(10), follower = cube();
    // Four constraints on the same curve come first, so the relations of the path are not the only
    // ones it has with models.
    for (int i = 0; i < 4; ++i) {
        const QLN_Elem looking = cube();
        ASSERT_EQ(0, qln_modelRelationCreateCnsDir(&other, &path, &looking)) << said();
    }
    ASSERT_EQ(0, qln_modelRelationCreatePath(&other, &path, &follower)) << said();
    ASSERT_EQ(0, qln_relationDestroyPath(&other, &path, &follower, VN_REL_MODEL_PATH, VN_FCV_MODEL_PATH));
    const char *fault = nullptr;
    qln_inScene(&other, [&] {
        fault = vn_sceneFault();
        return 0;
    });
    // The message is streamed only if the check fails, which means that the pointer is not null.
    EXPECT_FALSE(fault) << fault;
}

// No frame is evaluated here: the current geometry must follow as soon as the deformation is made
// or removed.
TEST_F(Constraints, ModelsBendAlongCurves)
{
    const QLN_Elem model = plainCube(), flat = plainCube(), curve = line(50), secondCurve = line(20);
    QLN_DVector points[8];
    ASSERT_EQ(0, QLN_modelGetVertices(&other, &flat, QLN_GEOM_ORIGINAL, /*index=*/0, 8, points));
    // With y at 0 everywhere this model has no extent on that axis, and deforming it must still
    // succeed.
    for (QLN_DVector &point : points)
        point.y = 0;
    ASSERT_EQ(0, QLN_modelSetVertices(&other, &flat, QLN_GEOM_ORIGINAL, /*index=*/0, 8, points));

    ASSERT_EQ(0, qln_modelRelationCreateSplDeform(&other, &curve, &model, /*branch=*/0)) << said();
    EXPECT_EQ(0, qln_modelRelationCreateSplDeform(&other, &curve, &flat, /*branch=*/0)) << said();
    // A model that one curve already bends takes no second one, and a model that is not a curve
    // cannot bend another.
    EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreateSplDeform(&other, &secondCurve, &model, /*branch=*/0));
    EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreateSplDeform(&other, &flat, &model, /*branch=*/1));

    // The height of the model covers the first fifth of the curve.
    EXPECT_NEAR(0, vertex(model, QLN_GEOM_CURRENT, 0).z, 1e-3);
    // The curve is 50 long, so a fifth of it ends at z 10.
    EXPECT_NEAR(10, vertex(model, QLN_GEOM_CURRENT, 2).z, 1e-3);
    // Neither another curve nor the wrong kind of deformation may remove the relation. That the
    // third call succeeds shows that it survived both attempts.
    EXPECT_EQ(VN_ERR_ERROR,
              qln_modelRelationDestroyDeform(&other, &secondCurve, &model, /*surface=*/0, /*branch=*/0));
    EXPECT_EQ(VN_ERR_ERROR,
              qln_modelRelationDestroyDeform(&other, &curve, &model, /*surface=*/1, /*branch=*/0));
    EXPECT_EQ(0, qln_modelRelationDestroyDeform(&other, &curve, &model, /*surface=*/0, /*branch=*/0))
        << said();
    EXPECT_EQ(-1, vertex(model, QLN_GEOM_CURRENT, 0).z);
}

// The same sheet as a patch and converted to a NURBS surface, whose u runs the other way
TEST_F(Constraints, ModelsLieOverSurfaces)
{
    VN_Patch *patch = wavySheet();
    // The conversion comes first in the list, before the patch is handed to its own model. The
    // pointer is used again below to compute expected positions, so that model must outlive the
    // loop.
    const QLN_Elem surfaces[] = {makeModel(VN_MODELTYPE_NURBS_SURFACE, VN_patchConvertToNurbsSrf(patch)),
                                 makeModel(VN_MODELTYPE_PATCH, patch)};
    const QLN_Elem curve = line(10);
    for (const QLN_Elem &surface : surfaces) {
        const QLN_Elem model = plainCube();
        EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreatePtchDeform(&other, &curve, &model, /*branch=*/0));
        ASSERT_EQ(0, qln_modelRelationCreatePtchDeform(&other, &surface, &model, /*branch=*/0)) << said();
        EXPECT_EQ(VN_ERR_ERROR, qln_modelRelationCreatePtchDeform(&other, &surface, &model, /*branch=*/0));

        // The sides of the model stand on the surface and are 0.6 high.
        const QLN_DVector foot = vertex(model, QLN_GEOM_CURRENT, 0),
                          head = vertex(model, QLN_GEOM_CURRENT, 3);
        EXPECT_NEAR(0.6, std::hypot(head.x - foot.x, head.y - foot.y, head.z - foot.z), 1e-3);
        VN_Vector on, alongU, alongV;
        // The address tells which surface is in use, which works only because the loop takes
        // references. The NURBS surface comes first, and with its u reversed the foot lies at 1 -
        // 0.2 = 0.8 on the patch.
        ASSERT_TRUE(
            VN_patchValueAndTangent(patch, &surface == surfaces ? 0.8f : 0.2f, 0.2f, &on, &alongU, &alongV));
        EXPECT_NEAR(on.x, foot.x, 1e-3);
        EXPECT_NEAR(on.y, foot.y, 1e-3);
        EXPECT_NEAR(on.z, foot.z, 1e-3);

        EXPECT_EQ(0, qln_modelRelationDestroyDeform(&other, &surface, &model, /*surface=*/1, /*branch=*/0))
            << said();
        // Without the deformation the vertex is back at its own x.
        EXPECT_EQ(-1, vertex(model, QLN_GEOM_CURRENT, 0).x);
    }
}

TEST_F(Constraints, BooleansFollowTheirOperandsOrNot)
{
    const QLN_Elem a = cube(), b = cube(), result = cube();
    __VN_Model *models[] = {record(result), record(a), record(b)};
    qln_inScene(&other, [&] {
        // The boolean is set up with the core function on the records themselves, in the order
        // result, first operand, second operand.
        VN_edModelSetBoolean(models[0], models[1], models[2], VN_animBoolAllocate());
        return 0;
    });
    // 7 is neither on nor off, so a getter that writes nothing is noticed.
    int first = 7, second = 7;
    ASSERT_EQ(0,
              QLN_modelRelationSetBoolActive(&other, &a, &b, &result, /*firstActive=*/0, /*secondActive=*/1))
        << said();
    ASSERT_EQ(0, QLN_modelRelationGetBoolActive(&other, &a, &b, &result, &first, &second)) << said();
    EXPECT_EQ(0, first);
    EXPECT_EQ(1, second);

    QLN_Elem curves[2];
    // Asking for curves that do not exist is no error: the call returns 0 and marks the handle
    // with -1.
    EXPECT_EQ(0, QLN_modelRelationFcurveGetBoolActivation(&other, &a, &b, &result, curves, curves + 1));
    EXPECT_EQ(-1, curves[1].elemid);
    ASSERT_EQ(0, QLN_modelRelationFcurveCreateBoolActivation(&other, &a, &b, &result, curves, curves + 1))
        << said();
    EXPECT_EQ(VN_ERR_FCURVE_EXISTS,
              QLN_modelRelationFcurveCreateBoolActivation(&other, &a, &b, &result, curves, curves + 1));
    float value = 0;
    // The new curve takes over the state set above, in which the second operand is active.
    EXPECT_EQ(0, QLN_fcurveEval(&other, &curves[1], 1, &value)) << said();
    EXPECT_EQ(1, value);
    // The operands must be named in their own roles; with the result in place of the second one no
    // relation is found.
    EXPECT_EQ(VN_ERR_RELATION_INDEX,
              QLN_modelRelationGetBoolActive(&other, &a, &result, &b, &first, &second));
}

TEST_F(Constraints, ChainsAreWalkedFromRootToEffector)
{
    // Four points give five limbs: a root, three joints and an effector, which stands on the last
    // point. The sixth place in limbs only serves the step beyond the effector, which must fail.
    const QLN_Vector bones[] = {{0, 0, 0, 0}, {4, 1, 0, 0}, {8, 0, 0, 0}, {12, 1, 0, 0}}, noTurn = {};
    QLN_Elem root, limbs[6], back;
    ASSERT_EQ(0, QLN_chainCreateByPosition(&other, /*kind=*/0, &noTurn, 4, bones, &root)) << said();
    limbs[0] = root;
    for (int i = 0; i < 4; ++i)
        ASSERT_EQ(0, QLN_chainGetNextLimb(&other, &limbs[i], &limbs[i + 1])) << i << said();
    EXPECT_EQ(VN_ERR_EFFECTOR, QLN_chainGetNextLimb(&other, &limbs[4], &limbs[5]));
    EXPECT_EQ(0, QLN_chainGetPrevLimb(&other, &limbs[4], &back));
    EXPECT_EQ(limbs[3].elemid, back.elemid);
    EXPECT_EQ(VN_ERR_CHAIN_ROOT, QLN_chainGetPrevLimb(&other, &root, &back));
    EXPECT_NEAR(12, positionOf(limbs[4]).x, 1e-3);

    int nbJoints = 0, type = 0;
    // From the root the count covers all three joints. From the last joint it is 1, as that joint
    // counts itself.
    EXPECT_EQ(0, QLN_chainGetNextPseudoEffector(&other, &root, &back, &nbJoints));
    EXPECT_EQ(3, nbJoints);
    EXPECT_EQ(0, QLN_chainGetNextPseudoEffector(&other, &limbs[3], &back, &nbJoints));
    EXPECT_EQ(limbs[4].elemid, back.elemid);
    EXPECT_EQ(1, nbJoints);
    // The first joint has nothing before it but the root, so going back from there is an error.
    EXPECT_EQ(VN_ERR_CHAIN_ROOT, QLN_chainGetPrevPseudoFirstJnt(&other, &limbs[1], &back, &nbJoints));
    EXPECT_EQ(0, QLN_chainGetPrevPseudoFirstJnt(&other, &limbs[4], &back, &nbJoints));
    EXPECT_EQ(limbs[1].elemid, back.elemid);
    EXPECT_EQ(3, nbJoints);
    EXPECT_EQ(0, QLN_chainGetType(&other, &limbs[1], &type)) << said();
    EXPECT_EQ(VN_CHAIN_PLANAR, type);

    float x = -7, y = -7, z = -7;
    // Without a goal the getter fails and leaves the numbers alone.
    EXPECT_EQ(VN_ERR_NO_GOAL, QLN_chainGetGoal(&other, &limbs[4], &x, &y, &z));
    EXPECT_EQ(-7, x);
    // The goal must be within reach. It is about 7.8 from the root, and the three bones of about
    // 4.1 each reach 12.4. Only the effector takes a goal; a joint refuses it.
    ASSERT_EQ(0, QLN_chainSetGoal(&other, &limbs[4], 6, 5, 0)) << said();
    EXPECT_EQ(0, QLN_chainGetGoal(&other, &limbs[4], &x, &y, &z));
    EXPECT_EQ(std::tuple(6, 5, 0), std::tuple(x, y, z));
    EXPECT_EQ(VN_ERR_ERROR, QLN_chainSetGoal(&other, &limbs[1], 6, 5, 0));
    update(2);
    EXPECT_NEAR(6, positionOf(limbs[4]).x, 0.02);
    EXPECT_NEAR(5, positionOf(limbs[4]).y, 0.02);

    ASSERT_EQ(0, QLN_chainSetPreferredRotation(&other, &limbs[1], 90, 0, 45)) << said();
    EXPECT_EQ(0, QLN_chainGetPreferredRotation(&other, &limbs[1], &x, &y, &z));
    EXPECT_NEAR(90, x, 1e-3);
    EXPECT_NEAR(45, z, 1e-3);
    EXPECT_EQ(0, QLN_effectorSetRotationFlag(&other, &limbs[4], 1)) << said();
    EXPECT_EQ(0, QLN_effectorGetRotationFlag(&other, &limbs[4], &type));
    EXPECT_EQ(1, type);
}

TEST_F(Constraints, ChainsAreMadeOfTurnsAndLengths)
{
    // The turns belong to the root and the two joints. From (1, 0), 90 degrees sends the first
    // bone 3 along y to (1, 3), and -90 turns the second back to x, ending at (3, 3). The length
    // of -2 therefore counts as 2.
    const QLN_Vector turns[] = {{0, 0, 0, 0}, {0, 0, 90, 0}, {0, 0, -90, 0}}, start = {1, 0, 0, 0};
    const float lengths[] = {3, -2}, tooShort[] = {3, 0.1f};
    QLN_Elem root, joint, effector;
    ASSERT_EQ(0, QLN_chainCreateByRotation(&other, /*kind=*/1, &start, 3, turns, lengths, &root)) << said();
    ASSERT_EQ(0, QLN_chainGetNextLimb(&other, &root, &joint));
    // The handle is both input and output here, which steps from the first joint to the second.
    ASSERT_EQ(0, QLN_chainGetNextLimb(&other, &joint, &joint));
    ASSERT_EQ(0, QLN_chainGetNextLimb(&other, &joint, &effector));
    EXPECT_NEAR(3, positionOf(effector).x, 1e-3);
    EXPECT_NEAR(3, positionOf(effector).y, 1e-3);
    // A bone of 0.1 is refused as too short.
    EXPECT_EQ(VN_ERR_ERROR, QLN_chainCreateByRotation(&other, /*kind=*/1, &start, 3, turns, tooShort, &root));
}

} // namespace
