// Relations between elements, and the records that come with them

#include "core/anim/updlist.h"
#include "core/construction/extrusion.h"
#include "core/construction/skinning.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/geometry/spline.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/texture3d.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/cluster.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/fcurve_key.h"
#include "sceneapi/light.h"
#include "sceneapi/light_properties.h"
#include "sceneapi/material.h"
#include "sceneapi/nurbs_surface.h"
#include "sceneapi/relation.h"
#include "sceneapi/relation_dictionary.h"
#include "sceneapi/texture.h"
#include "tests/sceneapi/models.h"

namespace
{

// Tests how relations between scene elements are made, listed, switched, animated and removed, and
// how the records behind the elements follow. The fixture adds helpers that build a spline path,
// collect the ids at the far end of a relation and run a frame update. Tests make elements in the
// scene `other`, relate them through QLN calls, then check returned codes, listed ids, record
// counters or positions. A constrained position is read only after a frame update, so the order
// there is to move the active element, update, then read. Frame numbers rise from one update to
// the next within a test.
class Related : public Models
{
  protected:
    // The points lie at z = 0, 5 and 10 with x and y at 0, so the path is straight. The spot
    // interest test counts on the end at z = 10, and the skinning test on x being 0.
    QLN_Elem line()
    {
        VN_Spline *spline = VN_splineAllocate();
        for (int i = 0; i < 3; ++i) {
            const VN_Vector point = {0, 0, 5 * float(i)};
            VN_splineAddPoint(spline, i, &point);
        }
        return makeModel(VN_MODELTYPE_SPLINE, spline);
    }

    // Direction 0 lists the active elements of a passive one, and direction 1 the passive elements
    // of an active one. For a leader with two followers, direction 1 on the leader gives both
    // followers, and direction 0 on a follower gives the leader.
    std::vector<int> elements(const QLN_Elem &element, int direction, int relation, bool repeats = true)
    {
        // Listing takes two calls: the first counts and hands out the list, and the second turns
        // that same list into elements. Both must get the same relation, repeats and fcurves
        // arguments.
        VN_RelList *list = nullptr;
        // If the count call fails and leaves -1 here, the vector below gets size 0 and the loop
        // doesn't run. With a count of 0 the vector still has one slot, so data() points to real
        // storage.
        int count = -1;
        EXPECT_EQ(0, QLN_relationGetNbElementsExtended(&other, &element, direction, relation, repeats,
                                                       /*fcurves=*/1, &list, &count))
            << said();
        std::vector<QLN_Elem> result(count + 1);
        EXPECT_EQ(0, QLN_relationGetElementsExtended(&other, &element, relation, repeats, /*fcurves=*/1, list,
                                                     count, result.data()))
            << said();
        std::vector<int> indexes;
        for (int i = 0; i < count; ++i)
            indexes.push_back(result[i].elemid);
        return indexes;
    }

    void update(int frame)
    {
        // VN_sceneFrameUpdate takes no scene argument, so it is called through qln_inScene, which
        // is given `other`. The 0 is the status that the callback returns.
        qln_inScene(&other, [=] {
            VN_sceneFrameUpdate(frame);
            return 0;
        });
    }
};

TEST_F(Related, AreMadeListedSwitchedAndRemoved)
{
    const QLN_Elem leader = cube(), follower = cube(), second = cube();
    const QLN_Elem followers[] = {follower, second};
    // One active element and two passive ones make two pairs in a single call, with no data record
    // for the relation.
    ASSERT_EQ(0, QLN_relationCreate(&other, 1, &leader, 2, followers, VN_REL_POSITION_CONSTRAINT, nullptr))
        << said();
    EXPECT_EQ(std::vector<int>{leader.elemid}, elements(follower, 0, VN_REL_POSITION_CONSTRAINT));
    EXPECT_EQ((std::vector<int>{follower.elemid, second.elemid}),
              elements(leader, 1, VN_REL_POSITION_CONSTRAINT));
    VN_RelList *list;
    int count = 0;
    // Both slots start as the leader, which isn't among its own followers, so a slot that was not
    // written can be told from one that was.
    QLN_Elem found[] = {leader, leader};
    EXPECT_EQ(0, QLN_relationGetNbElements(&other, &leader, 1, VN_REL_POSITION_CONSTRAINT, &list, &count));
    EXPECT_EQ(2, count);
    // The list holds two elements but the room given is 1. The call reports the count error and
    // still fills the first slot, while the second keeps the leader's id.
    EXPECT_EQ(QLN_ERR_COUNT,
              QLN_relationGetElements(&other, &leader, VN_REL_POSITION_CONSTRAINT, list, 1, found));
    EXPECT_EQ(std::pair(follower.elemid, leader.elemid), std::pair(found[0].elemid, found[1].elemid))
        << "there is room for one";

    // Moving the leader alone is not what the test reads: the follower's global position is taken
    // after the frame update, when the constraint has carried it to 7.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &leader, /*withGeometry=*/1, /*branch=*/1,
                                         QLN_COORDSYS_LOCAL, {7, 0, 0, 0}));
    update(2);
    float x = 0, y, z;
    ASSERT_EQ(0, QLN_modelGetTranslation(&other, &follower, QLN_COORDSYS_GLOBAL, &x, &y, &z));
    EXPECT_EQ(7, x);

    // Starting at -1 shows that both flags are really written, since 0 and 1 are the values
    // expected.
    int flags[] = {-1, -1};
    // There is one flag for each pair, in the order of the followers: 0 switches the first off and
    // 1 leaves the second on.
    const int onlySecond[] = {0, 1};
    ASSERT_EQ(
        0, QLN_relationSetActive(&other, 1, &leader, 2, followers, VN_REL_POSITION_CONSTRAINT, onlySecond));
    ASSERT_EQ(0, QLN_relationGetActive(&other, 1, &leader, 2, followers, VN_REL_POSITION_CONSTRAINT, flags));
    EXPECT_EQ(std::pair(0, 1), std::pair(flags[0], flags[1]));
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &leader, /*withGeometry=*/1, /*branch=*/1,
                                         QLN_COORDSYS_LOCAL, {9, 0, 0, 0}));
    update(3);
    ASSERT_EQ(0, QLN_modelGetTranslation(&other, &follower, QLN_COORDSYS_GLOBAL, &x, &y, &z));
    // A relation that is switched off leaves its element where it last was. The leader is at 9,
    // the second follower went along, and the first stays at 7.
    EXPECT_EQ(7, x);
    ASSERT_EQ(0, QLN_modelGetTranslation(&other, &second, QLN_COORDSYS_GLOBAL, &x, &y, &z));
    EXPECT_EQ(9, x);

    // One activation curve is made for each pair, in the order of the followers, so curves[1]
    // belongs to `second`. The lookup further down confirms this by id.
    QLN_Elem curves[2];
    ASSERT_EQ(0, QLN_relationFcurveCreateActivation(&other, 1, &leader, 2, followers,
                                                    VN_REL_POSITION_CONSTRAINT, curves))
        << said();
    EXPECT_EQ(VN_ERR_FCURVE_EXISTS, QLN_relationFcurveCreateActivation(&other, 1, &leader, 1, &second,
                                                                       VN_REL_POSITION_CONSTRAINT, curves));
    QLN_Elem result;
    ASSERT_EQ(0, QLN_relationFcurveGetActivation(&other, 1, &leader, 1, &second, VN_REL_POSITION_CONSTRAINT,
                                                 &result));
    EXPECT_EQ(curves[1].elemid, result.elemid);

    // A curve at 0 switches the relation off until the curve is destroyed.
    QLN_SubElem key;
    const float off = 0;
    // The curve already has a key when it is created, so the test changes the value of that key
    // instead of adding one.
    ASSERT_EQ(0, QLN_fcurveGetKeys(&other, &curves[1], 1, &key)) << said();
    ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &curves[1], 1, &key, &off)) << said();
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &leader, /*withGeometry=*/1, /*branch=*/1,
                                         QLN_COORDSYS_LOCAL, {13, 0, 0, 0}));
    update(4);
    ASSERT_EQ(0, QLN_modelGetTranslation(&other, &second, QLN_COORDSYS_GLOBAL, &x, &y, &z));
    // The leader is now at 13, but the curve at 0 holds the second follower at 9, although its
    // active flag was set to 1 above.
    EXPECT_EQ(9, x);
    ASSERT_EQ(0, QLN_fcurveDestroy(&other, &curves[1])) << said();
    update(5);
    ASSERT_EQ(0, QLN_modelGetTranslation(&other, &second, QLN_COORDSYS_GLOBAL, &x, &y, &z));
    EXPECT_EQ(13, x);

    // Only the pair of leader and first follower is removed. The other pair of the same relation
    // must survive, and removing the same pair again is an error.
    ASSERT_EQ(0, QLN_relationDestroy(&other, 1, &leader, 1, &follower, VN_REL_POSITION_CONSTRAINT)) << said();
    EXPECT_EQ(std::vector<int>{second.elemid}, elements(leader, 1, VN_REL_POSITION_CONSTRAINT));
    EXPECT_EQ(VN_ERR_REMOVE_RELATION_PAIR,
              QLN_relationDestroy(&other, 1, &leader, 1, &follower, VN_REL_POSITION_CONSTRAINT));
}

// The active elements are distributed over the parts of a relation type, up to the limit of each part.
TEST_F(Related, ElementsTakeTurnsAsPartsOfAType)
{
    constexpr int type = 987;
    char name[] = "TwoParts";
    const int models = other.chapIds.id[VN_CHAP_MODELS];
    // Adding the same type twice gives it two parts: the first takes one active element for each
    // passive one, the second takes two.
    for (const int most : {1, 2})
        VN_reldictAddRelation(&VN_RD, name, type, models, models, VN_RELGR_TRANSFO, VN_RELGR_TRANSFO, 900,
                              most, /*dope=*/0, 0, 0, /*copy=*/1, nullptr, /*render=*/0);
    const QLN_Elem passive = cube();
    std::vector<QLN_Elem> actives;
    for (int i = 0; i < 5; ++i)
        actives.push_back(cube());
    // Turns go part 1, part 2, part 1 and so on. Element 0 goes to part 1 and element 1 to part 2;
    // element 2 finds part 1 full and is dropped; element 3 fills part 2; element 4 is dropped as
    // well. The call still returns 0.
    ASSERT_EQ(0, QLN_relationCreate(&other, 5, actives.data(), 1, &passive, type, nullptr)) << said();
    std::vector<int> result = elements(passive, 0, type);
    // Sorting makes the check independent of the order in which the parts are listed. The expected
    // ids are in order of creation, so this relies on ids that rise as elements are made.
    std::sort(result.begin(), result.end());
    EXPECT_EQ((std::vector<int>{actives[0].elemid, actives[1].elemid, actives[3].elemid}), result);
    // Parts are counted from 1 here: part 2 has the limit 2, and part 3 doesn't exist, which gives
    // -1.
    EXPECT_EQ(2, QLN_reldctRelMaxArg(type, 2));
    EXPECT_EQ(-1, QLN_reldctRelMaxArg(type, 3));
    // All five are passed, including the two that were dropped, and the call succeeds because the
    // others are there to remove.
    ASSERT_EQ(0, QLN_relationDestroy(&other, 5, actives.data(), 1, &passive, type)) << said();
    EXPECT_TRUE(elements(passive, 0, type).empty());
}

TEST_F(Related, BringTheirRecordsAlong)
{
    const QLN_Elem model = cube(), path = line();
    QLN_Elem material, texture, solid, spot;
    ASSERT_EQ(0, QLN_materialCreate(&other, &material)) << said();
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture));
    ASSERT_EQ(0, QLN_texture3DCreate(&other, &solid));
    ASSERT_EQ(0, QLN_lightCreate(&other, VN_LIGHT_SPOT, &spot));

    ASSERT_EQ(0, QLN_relationCreate(&other, 1, &material, 1, &model, VN_REL_MODEL_MATERIAL, nullptr))
        << said();
    // The relation alone isn't enough: the model's record must count the material too, and the
    // texture checks below reach the material through that record.
    EXPECT_EQ(1, record(model)->nbMtrl);
    ASSERT_EQ(0, QLN_relationCreate(&other, 1, &texture, 1, &material, VN_REL_LOCAL_TEXTURE2D, nullptr));
    EXPECT_EQ(1, record(model)->mtrl[0]->nbTexture2D);
    ASSERT_EQ(0, QLN_relationDestroy(&other, 1, &texture, 1, &material, VN_REL_LOCAL_TEXTURE2D)) << said();
    EXPECT_EQ(0, record(model)->mtrl[0]->nbTexture2D);

    // With two active elements for each passive one, the first of them is the path.
    const QLN_Elem pair[] = {path, path, path};
    // The same spot is listed twice, yet the single destroy at the end must leave no timing to
    // read.
    const QLN_Elem lights[] = {spot, spot};
    ASSERT_EQ(0, QLN_relationCreate(&other, 3, pair, 2, lights, VN_REL_LIGHT_INTEREST_PATH, nullptr))
        << said();
    ASSERT_EQ(0, QLN_lightRelationSetLigIntPathTiming(&other, &path, &spot, 1, 2)) << said();
    float start = -1, end = -1;
    // The timing was set for the interest path. The path of the light itself is a separate
    // relation, which this spot doesn't have, so reading its timing fails.
    EXPECT_EQ(VN_ERR_ERROR, QLN_lightRelationGetLigPathTiming(&other, &path, &spot, &start, &end));
    update(60);
    float x, y, z = 0;
    ASSERT_EQ(0, QLN_spotLightGetInterest(&other, &spot, &x, &y, &z));
    // By this frame the interest has reached the end of the path, whose last point is at z = 5 * 2
    // = 10.
    EXPECT_NEAR(10, z, 0.1);
    ASSERT_EQ(0, QLN_relationDestroy(&other, 2, pair, 1, &spot, VN_REL_LIGHT_INTEREST_PATH)) << said();
    EXPECT_EQ(VN_ERR_ERROR, QLN_lightRelationGetLigIntPathTiming(&other, &path, &spot, &start, &end));
}

// Of every type with a function of its own, one is made, listed and removed again.
TEST_F(Related, OfEachTypeAreMadeAndRemoved)
{
    // The camera isn't created here. Its handle is filled in by hand from the dictionary index and
    // the camera chapter, so the test relies on the scene having one already.
    const QLN_Elem model = cube(), path = line(), camera = {other.dictIndex, chapters::cameras, 0, -1, 0};
    QLN_Elem surface, cluster, paint, material, texture, solid, lamp;
    constexpr int degrees[] = {3, 2}, counts[] = {4, 4}, corner = 0;
    constexpr short open[] = {0, 0};
    QLN_DVector grid[16];
    // Four by four points, with x running fastest. For i = 7, x is 3 * 2 = 6, y is 1 * 3 = 3 and z
    // is 0.1 * (49 % 5) = 0.4; the uneven z keeps the surface from being flat.
    for (int i = 0; i < 16; ++i)
        grid[i] = {i % 4 * 2.0, i / 4 * 3.0, 0.1 * (i * i % 5), 1};
    ASSERT_EQ(0, QLN_nurbsSurfaceCreate(&other, degrees, /*param=*/0, open, counts, grid, &surface))
        << said();
    ASSERT_EQ(0, QLN_modelAddCluster(&other, &model, 1, &corner, &cluster)) << said();
    ASSERT_EQ(0, QLN_materialCreate(&other, &paint));
    ASSERT_EQ(0, QLN_modelRelationCreateMat(&other, &model, &paint)) << "textures need one";
    ASSERT_EQ(0, QLN_materialCreate(&other, &material));
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture));
    ASSERT_EQ(0, QLN_texture3DCreate(&other, &solid));
    ASSERT_EQ(0, QLN_lightCreate(&other, VN_LIGHT_SPOT, &lamp));
    // The lamp is made selective before the case that relates a model to it through
    // VN_REL_SELECTIVE_MODELS.
    ASSERT_EQ(0, QLN_lightSetSelective(&other, &lamp, 1));

    // The first active element of each case is the one looked up afterwards, so the element that
    // must appear in the list has to come first. Types that take two active elements get both in
    // one call.
    const struct {
        int type;
        std::vector<QLN_Elem> active;
        QLN_Elem passive;
    } cases[] = {{VN_REL_POSITION_LIMIT, {path}, model},
                 {VN_REL_ROTATION_LIMIT, {path}, model},
                 {VN_REL_DIRECTION_CONSTRAINT, {path}, model},
                 {VN_REL_TANGENT_CONSTRAINT, {path}, model},
                 {VN_REL_CLUSTER_CENTRE_MATRIX, {path, cluster}, model},
                 {VN_REL_NODE_CURVE_FITTING, {path, path}, model},
                 {VN_REL_BRANCH_CURVE_FITTING, {path, path}, model},
                 {VN_REL_NODE_SURFACE_FITTING, {surface, surface}, model},
                 {VN_REL_BRANCH_SURFACE_FITTING, {surface, surface}, model},
                 {VN_REL_MODEL_PATH, {path, path}, model},
                 {VN_REL_CAMERA_PATH, {path, path}, camera},
                 {VN_REL_INTEREST_PATH, {path, path}, camera},
                 {VN_REL_LIGHT_PATH, {path, path}, lamp},
                 {VN_REL_LIGHT_INTEREST_PATH, {path, path}, lamp},
                 {VN_REL_SELECTIVE_MODELS, {model}, lamp},
                 {VN_REL_MODEL_MATERIAL, {material}, model},
                 {VN_REL_GLOBAL_TEXTURE2D, {texture}, model},
                 {VN_REL_GLOBAL_TEXTURE3D, {solid}, model},
                 {VN_REL_LOCAL_TEXTURE2D, {texture}, material},
                 {VN_REL_LOCAL_TEXTURE3D, {solid}, material}};
    for (const auto &[type, active, passive] : cases) {
        SCOPED_TRACE(QLN_reldctRelName(type));
        const int count = int(active.size());
        // The list needn't be empty at the start: `paint` stays on the model for the whole test,
        // so the material case begins with one entry. Comparing with the former list also shows
        // that destroying takes away no more than was added.
        const std::vector<int> former = elements(passive, 0, type);
        // Cleared so that the check at the end of the loop sees only what this case reported. A
        // call may return 0 and still leave a message.
        said().clear();
        ASSERT_EQ(0, QLN_relationCreate(&other, count, active.data(), 1, &passive, type, nullptr)) << said();
        const std::vector<int> found = elements(passive, 0, type);
        EXPECT_NE(found.end(), std::ranges::find(found, active[0].elemid));
        ASSERT_EQ(0, QLN_relationDestroy(&other, count, active.data(), 1, &passive, type)) << said();
        EXPECT_EQ(former, elements(passive, 0, type));
        EXPECT_EQ("", said());
    }
}

TEST_F(Related, ThatWouldContradictTheirRecordsAreRefused)
{
    const QLN_Elem model = cube(), second = cube();
    constexpr int none = 988;
    // Parenting isn't available through the general call; the tests use QLN_modelSetParent for it.
    EXPECT_EQ(VN_ERR_NOT_SUPPORTED,
              QLN_relationCreate(&other, 1, &model, 1, &second, VN_REL_PARENT_LINK, nullptr));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT,
              QLN_relationCreate(&other, 1, &model, 1, &second, VN_REL_SYMMETRY_CONSTRAINT, nullptr));
    EXPECT_EQ(VN_ERR_RELATION_ID, QLN_relationCreate(&other, 1, &model, 1, &second, none, nullptr));
    // With no elements on either side the call succeeds even for an unregistered type, so there is
    // nothing to do before the type matters.
    EXPECT_EQ(0, QLN_relationCreate(&other, 0, &model, 0, &second, none, nullptr));
    // Only the dictionary index differs from `second`, so the refusal comes from the scene the
    // handle names and not from its kind.
    QLN_Elem stranger = second;
    stranger.ed = own.dictIndex;
    EXPECT_EQ(QLN_ERR_OTHER_SCENE,
              QLN_relationCreate(&other, 1, &model, 1, &stranger, VN_REL_POSITION_CONSTRAINT, nullptr));
    QLN_Elem curve, others[2];
    ASSERT_EQ(0, QLN_modelFcurveCreateScaling(&other, &model, &curve, &others[0], &others[1]));
    EXPECT_EQ(VN_ERR_PARAMETER_CHAPTER,
              QLN_relationCreate(&other, 1, &curve, 1, &second, VN_REL_UP_VECTOR_CONSTRAINT, nullptr))
        << "a curve has no place";
    int flag;
    const QLN_Elem camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0};
    said().clear();
    // Reading the active state checks the chapters as well: a camera can't be the passive side of
    // a position constraint.
    EXPECT_EQ(VN_ERR_PARAMETER_CHAPTER,
              QLN_relationGetActive(&other, 1, &model, 1, &camera, VN_REL_POSITION_CONSTRAINT, &flag));
    EXPECT_STREQ("unknown", QLN_reldctRelName(none));
}

// Otherwise the model would climb with each frame.
TEST_F(Related, ModelsDontRestOnPlanesThatFollowThem)
{
    const QLN_Elem model = cube(), plane = cube();
    // First the control: while the plane is independent of the model, both relations can be made
    // and removed. The refusals below are then due to the parent alone.
    for (const int relation : {VN_REL_BOUND_PLANE, VN_REL_PIVOT_PLANE}) {
        ASSERT_EQ(0, QLN_relationCreate(&other, 1, &plane, 1, &model, relation, nullptr)) << said();
        ASSERT_EQ(0, QLN_relationDestroy(&other, 1, &plane, 1, &model, relation)) << said();
    }
    // The child comes first and the parent second, so from here on the plane moves along with the
    // model.
    ASSERT_EQ(0, QLN_modelSetParent(&other, &plane, &model)) << said();
    for (const int relation : {VN_REL_BOUND_PLANE, VN_REL_PIVOT_PLANE}) {
        EXPECT_EQ(VN_ERR_ERROR, QLN_relationCreate(&other, 1, &plane, 1, &model, relation, nullptr))
            << relation;
        // A refused relation must leave nothing behind in the lists.
        EXPECT_TRUE(elements(model, 0, relation).empty()) << relation;
    }
}

// A live surface made by a program must move with its group just once, as one made in the editor does. That must hold
// after it gets another curve, too.
TEST_F(Related, SurfacesOfCurvesGoWithTheirGroupOnce)
{
    // The first surface is extruded from lines[0], and the second is skinned over lines[1] and
    // later lines[2]. Surfaces and curves all become children of the group, so a move of the group
    // could reach a surface both by its own matrix and through its curves.
    const QLN_Elem group = plainCube(), surfaces[] = {plainCube(), plainCube()},
                   lines[] = {line(), line(), line()};
    for (const QLN_Elem &member : {surfaces[0], surfaces[1], lines[0], lines[1], lines[2]})
        ASSERT_EQ(0, QLN_modelSetParent(&other, &member, &group)) << said();
    // The lines are otherwise identical, so this one is moved to y = 4 to keep the two skinning
    // sections apart.
    ASSERT_EQ(0, QLN_modelSetTranslation(&other, &lines[2], /*withGeometry=*/1, /*branch=*/1,
                                         QLN_COORDSYS_LOCAL, {0, 4, 0, 0}));
    ASSERT_EQ(0, QLN_relationCreate(&other, 1, &lines[0], 1, &surfaces[0], VN_REL_EXTRUDED_SURFACE,
                                    VN_extrusionDataAllocate()))
        << said();
    // ASSERT_EQ returns from the lambda only, so a failure in here is recorded but the test
    // carries on.
    const auto addSection = [&](const QLN_Elem &section) {
        for (int part = 0; part < 2; ++part) { // its geometry and its position
            // Each call gets a data record of its own, as two relations are made for each section.
            __VN_SkinningData *skin = VN_skinningDataAllocate();
            skin->NB_SPLINE = 2;
            ASSERT_EQ(0,
                      QLN_relationCreate(&other, 1, &section, 1, &surfaces[1], VN_REL_SKINNED_SURFACE, skin))
                << said();
        }
    };
    // Incremented before use, so the first update runs at frame 2 and each move has a new frame.
    int frame = 1;
    const auto moveTo = [&](float x) {
        ASSERT_EQ(0, QLN_modelSetTranslation(&other, &group, /*withGeometry=*/1, /*branch=*/1,
                                             QLN_COORDSYS_LOCAL, {x, 0, 0, 0}));
        update(++frame);
    };
    addSection(lines[1]);
    // The surface is updated with the group already away from the origin before it gets its second
    // curve, so the curve is added to a surface that has been moved.
    moveTo(3);
    addSection(lines[2]);
    // The first round repeats x = 3, so the new curve is the only change; the second moves the
    // group on to 8.
    for (const float x : {3.0f, 8.0f}) {
        moveTo(x);
        for (const QLN_Elem &surface : surfaces) {
            const __VN_Model *model = record(surface);
            EXPECT_EQ(x, model->gmat[3][0]);
            // The matrix carries the whole shift, so the original geometry must stay at x = 0. If
            // the move were in the vertices too, a group at 8 would show the surface at 16.
            EXPECT_EQ(0, vertex(surface, QLN_GEOM_ORIGINAL, 0).x) << model->name;
        }
    }
}

TEST_F(Related, NewElementsAreNumbered)
{
    struct Case {
        int type;
        const char *first, *second;
    };
    // The names expected begin at 1, so the scene must hold no lights with these names at the
    // start. A spot has two numbers in its name, and only the first one rises.
    for (const Case &c :
         {Case{VN_LIGHT_POINT, "light1", "light2"}, Case{VN_LIGHT_SPOT, "spot1_int1", "spot2_int1"},
          Case{VN_LIGHT_INFINITE, "inf_light1", "inf_light2"}, Case{VN_LIGHT_SUN, "sun1", "sun2"}})
        for (const char *name : {c.first, c.second}) {
            QLN_Elem made;
            int type = 0;
            ASSERT_EQ(0, QLN_lightCreate(&other, c.type, &made)) << said();
            ASSERT_EQ(0, QLN_lightGetType(&other, &made, &type));
            EXPECT_EQ(c.type, type);
            char result[40] = "";
            EXPECT_EQ(0, QLN_elementGetName(&other, &made, sizeof result, result));
            EXPECT_STREQ(name, result);
        }
    QLN_Elem none;
    EXPECT_EQ(QLN_ERR_LIGHT_TYPE, QLN_lightCreate(&other, 5, &none));

    // The three functions share one signature, so the pairs have one type and can stand in the
    // same braced list.
    for (const auto &[create, name] :
         {std::pair(&QLN_texture2DCreate, "t2d"), std::pair(&QLN_texture3DCreate, "t3d"),
          std::pair(&QLN_materialCreate, "mat")})
        for (const char *number : {"1", "2"}) {
            QLN_Elem made;
            char result[40] = "";
            ASSERT_EQ(0, create(&other, &made)) << said();
            EXPECT_EQ(0, QLN_elementGetName(&other, &made, sizeof result, result));
            EXPECT_EQ(std::string(name) + number, result);
        }
}

TEST_F(Related, MaterialsKeepTheirTexturesInOrder)
{
    QLN_Elem material, second, textures[3], solid, result[5];
    ASSERT_EQ(0, QLN_materialCreate(&other, &material));
    ASSERT_EQ(0, QLN_materialCreate(&other, &second));
    // A material without textures gives an error of its own, not an empty result.
    EXPECT_EQ(QLN_ERR_NO_TEXTURE, QLN_materialRelationGetT2DLocElements(&other, &material, 5, result));
    for (QLN_Elem &texture : textures) {
        ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture));
        ASSERT_EQ(0, QLN_materialRelationCreateT2DLoc(&other, &material, &texture)) << said();
    }
    // The texture already belongs to the first material, and a local texture can't be given to
    // another one as well.
    EXPECT_EQ(VN_ERR_ERROR, QLN_materialRelationCreateT2DLoc(&other, &second, &textures[0]));
    // Removing a texture closes the gap and adding it again puts it last, so the order goes from
    // 0, 1, 2 to 1, 2, 0.
    ASSERT_EQ(0, QLN_materialRelationDestroyT2DLoc(&other, &material, &textures[0])) << said();
    ASSERT_EQ(0, QLN_materialRelationCreateT2DLoc(&other, &material, &textures[0]));
    ASSERT_EQ(0, QLN_materialRelationGetT2DLocElements(&other, &material, 3, result));
    EXPECT_EQ(textures[1].elemid, result[0].elemid);
    EXPECT_EQ(textures[0].elemid, result[2].elemid);
    // Asking for more textures than the material has is an error: there are three and five are
    // wanted.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_materialRelationGetT2DLocElements(&other, &material, 5, result));
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_materialRelationGetT2DLocElements(&other, &textures[0], 5, result))
        << "no material";

    ASSERT_EQ(0, QLN_texture3DCreate(&other, &solid));
    __VN_Elem *elem;
    ASSERT_EQ(0, QLN_elemQLN2VANT(&solid, &elem));
    EXPECT_TRUE(vn_texture3DOf(elem)->txt3d) << "renders need its pattern";
    ASSERT_EQ(0, QLN_materialRelationCreateT3DLoc(&other, &material, &solid)) << said();
    EXPECT_EQ(VN_ERR_ERROR, QLN_materialRelationCreateT3DLoc(&other, &material, &solid));
    // The solid texture is on the first material, so there is no such pair to remove from the
    // second. The failed call must leave the real pair alone, as the next line removes it.
    EXPECT_EQ(VN_ERR_REMOVE_RELATION_PAIR, QLN_materialRelationDestroyT3DLoc(&other, &second, &solid));
    EXPECT_EQ(0, QLN_materialRelationDestroyT3DLoc(&other, &material, &solid));
}

} // namespace
