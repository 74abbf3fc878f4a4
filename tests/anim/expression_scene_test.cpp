/*
 * Drives models, clusters, shapes, a camera and a light by formulas and checks the values after
 * whole scene updates. The usual course is to install formulas with drive(), often in the reverse
 * of the order in which they have to be evaluated, then to show some frames and compare. Frames
 * are shown out of order or twice, because a result must depend on the frame alone and not on what
 * was shown before. Formulas count angles in degrees while the models hold radians, so the checks
 * convert. Further tests cover circles, copying, removal and undo.
 */
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/matter/light_types.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "tests/anim/expression_fixture.h"

using ExpressionScene = ExpressionTest;

// An element is evaluated after all elements that its expressions read, whatever the order in which they were made.
TEST_F(ExpressionScene, TurnsAGearTrain)
{
    __VN_Model *last = addModel("last");
    drive("last.rotz = -0.5 * wheel.rotz");
    // A is zero at all frames, since T seconds times 30 is the frame again. At frame 10 the ball
    // has turned by 30 degrees, the wheel by -60, and the last gear by -0.5 * -60 = 30, which is 3
    // * 10.
    drive("wheel.rotz = -2 * ball.rotz + A", {variable("A", "Fc - T * 30")});
    animate(ball, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {1, 90}});
    for (const int frame : {30, 10, 20}) {
        showFrame(frame);
        EXPECT_NEAR(3 * frame, last->vrot.z * 180 / M_PI, 1e-4);
        EXPECT_NEAR(sin(last->vrot.z), last->gmat[0][1], 1e-5) << "the matrices follow";
    }
}

TEST_F(ExpressionScene, FollowsALongRow)
{
    // Each model reads the one before it, so the chain is 299 links long and the sort has to cope
    // with that depth.
    constexpr int count = 300;
    std::vector<__VN_Model *> row = {ball};
    for (int i = 1; i < count; ++i) {
        row.push_back(addModel(("m" + std::to_string(i)).c_str()));
        drive("m" + std::to_string(i) + ".etrnx = " + (i > 1 ? "m" + std::to_string(i - 1) : "ball") +
              ".etrnx + 1");
    }
    // The start of the chain is driven last of all. At frame 5 the models stand at 5, 6, 7 and so
    // on up to 5 + 299 = 304.
    drive("ball.etrnx = Fc");
    showFrame(5);
    EXPECT_EQ(5 + count - 1, row.back()->trans.x);
}

// A wheel that rolls as far as it is moved: its expressions read each other.
TEST_F(ExpressionScene, OrdersTheExpressionsOfOneElement)
{
    // Installed in the reverse of the order needed: the scale and the rotation both depend on the
    // translation that the third formula sets. At frame 10 the wheel is at 5, turned by -50
    // degrees, with a scale of 1 + 5 / 10 = 1.5.
    drive("wheel.scalx = 1 + ctr_dist(wheel., ball.) / 10");
    drive("wheel.rotz = -10 * wheel.etrnx");
    drive("wheel.etrnx = 0.5 * Fc");
    for (const int frame : {10, 4}) {
        showFrame(frame);
        EXPECT_NEAR(frame / 2.0, wheel->trans.x, 1e-5);
        EXPECT_NEAR(-5 * frame, wheel->vrot.z * 180 / M_PI, 1e-4);
        EXPECT_NEAR(1 + frame / 20.0, wheel->scal.x, 1e-5);
    }
}

TEST_F(ExpressionScene, ReadsWhereAFatherHasBroughtAModel)
{
    __VN_Model *hub = addModel("hub", wheel);
    link(hub, wheel);
    hub->trans = {1, 0, 0};
    // The hub has no formula of its own and moves only because its father turns. The ball must
    // therefore wait for the wheel, which the formula doesn't name. At frame 10 the wheel has
    // turned by 30 degrees and the hub is at height sin(30) = 0.5.
    drive("ball.etrny = hub.G.etrny");
    drive("wheel.rotz = 3 * Fc");
    showFrame(10);
    EXPECT_NEAR(0.5, ball->trans.y, 1e-5);
    showFrame(30);
    EXPECT_NEAR(1, ball->trans.y, 1e-5);
}

// A formula sets a model's world position along one axis, below a father that turns. Along the other axes the model is
// where its father and its own keys bring it. All of this is the same whatever frame was shown before.
TEST_F(ExpressionScene, SetsAPlaceInTheWorld)
{
    __VN_Model *hub = addModel("hub", wheel);
    link(hub, wheel);
    hub->trans = {1, 2, 0};
    // The second term adds nothing to the value, but it makes the formula read another element, so
    // it isn't a constant.
    drive("hub.G.etrnx = 5 + 0 * ball.etrnx");
    animate(wheel, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {1, 90}});
    animate(hub, VN_FCV_MODEL_TRANSLATION_Z, {{0, 0}, {1, 30}});
    for (const int frame : {30, 10, 10, 1, 30}) {
        showFrame(frame);
        // The wheel turns by 3 degrees a frame, which is pi / 60. At frame 30 the hub's own place
        // (1, 2) would be turned to (-2, 1): the formula replaces the -2 by 5, and the 1 has to
        // stay.
        const double turn = frame * M_PI / 60;
        EXPECT_NEAR(5, hub->gtrs.x, 1e-4) << frame;
        EXPECT_NEAR(sin(turn) + 2 * cos(turn), hub->gtrs.y, 1e-4) << frame;
        EXPECT_NEAR(frame, hub->gtrs.z, 1e-4) << frame;
    }
}

// One formula sets a world coordinate, another adds to one. What was added at the previous frame must not stay.
TEST_F(ExpressionScene, AddsOnceToAPlaceInTheWorldBesideOthers)
{
    __VN_Model *hub = addModel("hub", wheel);
    link(hub, wheel);
    wheel->vrot.z = 0.3f;
    hub->trans = {1, 2, 3};
    // Computes the matrices before there are formulas, so that the height read next is the plain
    // one, without anything added.
    VN_modelUpdateSonState(nullptr, wheel, VN_WITH_SUBTREE);
    const float height = hub->gtrs.y;
    // The wheel moves along x only. This shifts the hub's world x, which the one formula
    // overrides, and leaves its height alone. The ball's x equals the frame number.
    for (__VN_Model *model : {wheel, ball})
        animate(model, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, 30}});
    const char *const sets = "hub.G.etrnx = ball.etrnx", *const adds = "hub.G.etrny += ball.etrnx";
    // Either formula may come first. Frame 11 after 10 would show a sum that was carried over: the
    // height must have grown by 11, not by 21.
    for (const auto &[first, second] : {std::pair(sets, adds), std::pair(adds, sets)}) {
        drive(first);
        drive(second);
        for (const int frame : {10, 11, 30, 10}) {
            showFrame(frame);
            EXPECT_NEAR(frame, hub->gtrs.x, 1e-4) << frame;
            EXPECT_NEAR(height + float(frame), hub->gtrs.y, 1e-4) << frame;
        }
        VN_edRemoveElemExpressions(dict, vn_elementOf(hub), chapter(VN_CHAP_MODELS),
                                   vn_elementOf(hub)->index);
    }
}

TEST_F(ExpressionScene, DrivesShapesBeforeTheyAct)
{
    relate(VN_CHAP_MODELS, vn_elementOf(ball)->index, VN_CHAP_SHAPES, add(VN_CHAP_SHAPES, "shapes", ball),
           VN_REL_SHAPE_ANIMATION);
    ball->shapeInterp = VN_SHAPES_WEIGHTED;
    ball->nbdef = 3; // formulas may only name weights of shapes that exist
    drive("ball.shpwgt_1 = 0.5");
    // The model has no real shapes, so the count is put back once the formula is accepted. From
    // here on the scene is only sorted, not evaluated.
    ball->nbdef = 0;
    VN_sceneUpdateTopolist();
    std::vector<int> order;
    for (int i = 0; i < dict->updList.count; ++i)
        order.push_back(dict->updList.nodes[i].relation);
    // The weights must be set before the shapes are mixed, and both must be done before the
    // geometry counts as finished.
    EXPECT_EQ((std::vector<int>{VN_REL_EXPRESSION_LINK, VN_REL_SHAPE_ANIMATION, VN_UPD_END_OF_GEOMETRY}),
              order);
}

TEST_F(ExpressionScene, MixesShapesAndMovesClusters)
{
    // Three splines that differ only in x. The first is the one that is shown, the other two are
    // the shapes to be mixed.
    for (float x : {0.0f, 10.0f, 20.0f}) {
        VN_Spline *spline = VN_splineAllocate();
        for (int i = 0; i < 2; ++i) {
            const VN_Vector point = {x, float(i), 0};
            VN_splineAddPoint(spline, i, &point);
        }
        VN_modelAddDefinition(ball, VN_MODELTYPE_SPLINE, spline);
    }
    auto *seen = static_cast<VN_Spline *>(ball->data[0]);
    VN_modelCopyOrgDef(ball, seen);
    VN_edAddShape(ball);
    VN_checkShapeWeightFcurve(ball, 2);
    ball->shapeInterp = VN_SHAPES_WEIGHTED;
    drive("ball.shpwgt_0 = Fc / 10");
    drive("ball.shpwgt_1 = 1 - Fc / 10");
    for (const int frame : {8, 2}) {
        showFrame(frame);
        // At frame 8 the weights are 0.8 and 0.2, which gives 0.8 * 10 + 0.2 * 20 = 12.
        EXPECT_NEAR(20 - frame, seen->keys[0].position.x, 1e-4);
    }

    kluster *tip = VN_klusterAddToList(ball, strdup("tip"), /*makesElement=*/1);
    // Only the second point is tagged, so the cluster holds this one alone.
    seen->keys[1].flags |= VN_POINT_TAGGED;
    vn_klusterSetFromTagged(ball, tip);
    // A key stores the place where the point is at that moment, so the point is moved before each
    // key is added.
    for (int frame : {1, 11}) {
        seen->keys[1].position.y = float(frame);
        VN_frameCurrent = frame;
        vn_clusterAddKey(ball);
    }
    drive("ball.clsint_tip = 0.1 * Fc");
    showFrame(4);
    // The formula gives 0.4 at frame 4, and that far from the key at 1 to the key at 11 is 1 + 0.4
    // * 10 = 5.
    EXPECT_NEAR(5, seen->keys[1].position.y, 1e-4);

    VN_edRemoveElemExpressions(dict, vn_elementOf(ball), chapter(VN_CHAP_MODELS), vn_elementOf(ball)->index);
    drive("ball.shpwgt_0 += 0.1");
    showFrame(1);
    // The vector chooses the weight by its first component, and the amount added comes back in x.
    EXPECT_NEAR(0.1, vn_exprAdded(vn_elementOf(ball), VN_FCV_SHAPE_WEIGHTS, {0, 0, 0}).x, 1e-5);
    EXPECT_EQ(0, vn_exprAdded(vn_elementOf(ball), VN_FCV_SHAPE_WEIGHTS, {1, 0, 0}).x) << "another one";
    VN_klusterDisposeAll(ball);
}

TEST_F(ExpressionScene, CompoundAssignmentsStartFromWhatTheParameterIs)
{
    const struct {
        const char *formula;
        float value;
    } cases[] = {
        {"ball.etrnx += 2", 12}, {"ball.etrnx -= 2", 8}, {"ball.etrnx *= 2", 20}, {"ball.etrnx /= 4", 2.5}};
    // Both keys have the value 10, so the curve gives the same start value at both frames.
    animate(ball, VN_FCV_MODEL_TRANSLATION_X, {{0, 10}, {1, 10}});
    for (const auto &c : cases) {
        drive(c.formula);
        showFrame(1);
        showFrame(2); // must not add to the result of the last frame
        EXPECT_EQ(c.value, ball->trans.x) << c.formula;
        // Each case needs the parameter to itself, or the next formula would act beside this one.
        VN_edRemoveElemExpressions(dict, vn_elementOf(ball), chapter(VN_CHAP_MODELS),
                                   vn_elementOf(ball)->index);
    }
}

TEST_F(ExpressionScene, DrivesAllKindsOfElements)
{
    camera = VN_procData->camera = VN_newCamera("main", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    lamp = VN_newLight(VN_LIGHT_SPOT);
    // The scene has numbered their names.
    drive("CAM Camera1.cmfov = 40");
    // The light reads the camera, so elements of different chapters are sorted together. The 7
    // expected below is 40 - 33, not the frame.
    drive("LIG default1.lgetnx = CAM Camera1.cmfov - 33");
    showFrame(7);
    EXPECT_NEAR(40, camera->fov * 180 / M_PI, 1e-4);
    EXPECT_EQ(7, lamp->position.x);

    // Formulas belong to the interest, like the curves of its camera or light.
    EXPECT_EQ("20010 expr1, 20010 cam_int1", relations(elem(VN_CHAP_CAMERAS, 1)));
    EXPECT_EQ("20010 expr2, 20010 cam_int1", relations(elem(VN_CHAP_LIGHTS, 1)));
}

TEST_F(ExpressionScene, ACircleIsFoundAndAConstantIsNone)
{
    drive("ball.etrnx = 5");
    // A formula that reads its own element doesn't count as a circle.
    drive("ball.etrny = ball.etrny + 1");
    EXPECT_EQ(0, VN_elemdictCheckCycle(&VN_RD, dict));
    drive("ball.etrnz = wheel.etrnx");
    // No parameter depends on itself here, as ball.etrnz leads to wheel.etrnx and from there to
    // ball.etrnx, which is constant. It is still a circle, because whole elements are sorted, not
    // single parameters.
    drive("wheel.etrnx = ball.etrnx");
    EXPECT_EQ(1, VN_elemdictCheckCycle(&VN_RD, dict));
}

TEST_F(ExpressionScene, IsInstalledOnALiveTargetOnly)
{
    VN_Expression *formula = parse("= 5");
    // This formula has a value but no target. When an expression is refused, it stays with the
    // caller, who must dispose of it.
    EXPECT_EQ(nullptr, VN_edElementSetExpression(formula, nullptr, /*index=*/-1));
    dispose(formula);
    VN_Expression *unknown = parse("nobody.etrnx = 5", {}, /*elementsMustExist=*/false);
    EXPECT_EQ(nullptr, VN_edElementSetExpression(unknown, nullptr, /*index=*/-1));
    dispose(unknown);
    // A refused expression must leave nothing behind, neither an element nor the chapter's file.
    EXPECT_EQ("", names(VN_CHAP_EXPRESSIONS));

    char *name = strdup("a (new) name;");
    EXPECT_TRUE(VN_edElementSetExpression(parse("ball.etrnx = 5"), &name, /*index=*/-1));
    ::free(name);
    EXPECT_EQ("express_file a__new__name_", names(VN_CHAP_EXPRESSIONS)) << "blanks separate words in files";
    // A constant reads no element, so its second relation leads back to the target itself.
    EXPECT_EQ("20010 a__new__name_, 20010 ball", relations(vn_elementOf(ball)));
}

TEST_F(ExpressionScene, GoesWithWhatItDrivesOrReads)
{
    drive("ball.etrnx = wheel.rotz + 1");
    drive("wheel.etrnx = ball.rotz");
    drive("wheel.etrny = 3");
    VN_edRemoveExpressionsFromArg(dict,
                                  vn_elementOf(wheel)); // also removes the element's own constant expression
    // The ball's formula went because it read the wheel. The one that is left reads the ball and
    // only drives the wheel.
    EXPECT_EQ("20010 expr2, 20010 ball", relations(vn_elementOf(wheel)));
    VN_edRemoveElemExpressions(dict, vn_elementOf(wheel), chapter(VN_CHAP_MODELS),
                               vn_elementOf(wheel)->index);
    EXPECT_EQ("", names(VN_CHAP_EXPRESSIONS));
}

TEST_F(ExpressionScene, IsSwitchedOffByItsRelation)
{
    EXPECT_FALSE(VN_modelMove(ball));
    VN_ARelation *rel = drive("ball.etrnx = Fc");
    EXPECT_TRUE(VN_modelMove(ball)) << "motion blur asks whether it moves";
    showFrame(3);
    rel->active = 0;
    // The relation's field is written directly, so the update list has to be told that it is out
    // of date.
    VN_elemdictUpdListSetDirty(dict);
    showFrame(5);
    // Without its formula the model stays where the last evaluation put it, at 3, rather than
    // going to 5.
    EXPECT_EQ(3, ball->trans.x);
}

TEST_F(ExpressionScene, CopiesToWhatNothingDrives)
{
    __VN_Model *other = addModel("other");
    drive("ball.etrnx = A + 1", {variable("A", "2 * Fc")});
    drive("ball.etrny += wheel.etrnz");
    drive("wheel.etrnx = 9");
    drive("wheel.etrnz = 3");
    const auto leavesSomeOut = [&](__VN_Model *model) {
        return VN_copyElemExpression(vn_elementOf(ball), vn_elementOf(model), vn_elementOf(model)->index,
                                     chapter(VN_CHAP_MODELS));
    };
    EXPECT_EQ(0, leavesSomeOut(other));
    EXPECT_EQ(0, leavesSomeOut(wheel));
    // The copied formula adds to what the receiving model has, so 10 + 3 = 13 is expected. The
    // ball's own value isn't copied.
    other->trans.y = 10;
    showFrame(4);
    EXPECT_EQ(9, other->trans.x);
    EXPECT_EQ(13, other->trans.y);
    EXPECT_EQ(9, wheel->trans.x) << "keeps its own";
    EXPECT_EQ(3, wheel->trans.y);

    __VN_Model *reader = addModel("reader");
    // The ball now reads the reader, which reads the other model. If the other model got this
    // formula too, it would depend on itself by way of the reader. Just this formula is left out.
    drive("ball.etrnz = reader.etrnx");
    drive("reader.etrnx = other.etrnx");
    EXPECT_EQ(1, leavesSomeOut(other)) << "would have closed a circle";
    EXPECT_EQ(0, VN_elemdictCheckCycle(&VN_RD, dict));
    (void)reader;
}

// The sum is the same however often the scene is evaluated, and however many formulas add to one value.
TEST_F(ExpressionScene, AddsToTheValueThatTheUserGave)
{
    ball->trans.y = 5;
    drive("ball.etrny += 1");
    drive("ball.etrny = ball.etrny + 2"); // the form that files have
    for (const float given : {5.0f, 7.0f}) {
        // In the first pass the 5 was set before there were formulas. In the second the user
        // overwrites a sum that is already in place, 8, and 7 must be taken as the new start
        // value, which gives 10.
        if (given != 5)
            ball->trans.y = given;
        for (const int frame : {1, 1, 2, 9}) {
            showFrame(frame);
            EXPECT_EQ(ball->trans.y, given + 3) << frame;
        }
        {
            // While this object lives, the parameters hold the user's values without what formulas
            // add. The sums are back as soon as the block ends.
            const vn_WithUsersValues users(dict);
            EXPECT_EQ(ball->trans.y, given);
        }
        EXPECT_EQ(ball->trans.y, given + 3);
    }
}

TEST_F(ExpressionScene, KeepsTheUsersValuesWhileAnotherSceneIsSorted)
{
    ball->trans.y = 5;
    drive("ball.etrny += 3");
    showFrame(1);
    VN_ElemDict *other = VN_elemDicts[VN_elemdictAdd()];
    VN_elemdictLoadChapters(other, &VN_cid, /*isScene=*/1);
    VN_elemdictUpdListSetDirty(other);
    // Sorting a second scene must neither take off what the first one's formulas added nor add it
    // again, so the ball stays at 5 + 3 = 8.
    EXPECT_TRUE(VN_elemdictTopoSort(&VN_RD, other, &other->updList, VN_MAKE_LIST, VN_SORT_SCENE));
    EXPECT_EQ(8, ball->trans.y);
    showFrame(2);
    EXPECT_EQ(8, ball->trans.y);
    VN_elemdictDispose(other, /*keepSelectedNodes=*/0);
    other->live = 0;
}

TEST_F(ExpressionScene, KeepsWhatACommandSetsInPlaceOfAFormula)
{
    drive("ball.etrny += 3");
    showFrame(1);
    vn_historyBeginCommand("Replace");
    VN_edRemoveElemExpressions(dict, vn_elementOf(ball), chapter(VN_CHAP_MODELS), vn_elementOf(ball)->index);
    // Written after the removal, which gives the parameter back its value from before the formula.
    // The new value must survive the end of the command and the next update, without the 3.
    ball->trans.y = 7;
    vn_historyEndCommand();
    showFrame(1);
    EXPECT_EQ(7, ball->trans.y);
}

// When its formulas are removed, the model goes back to the user's value, and its sons follow.
TEST_F(ExpressionScene, LeavesTheUsersValueBehind)
{
    __VN_Model *hub = addModel("hub", wheel);
    link(hub, wheel);
    drive("wheel.etrny += 3");
    drive("wheel.G.rotz += 90");
    showFrame(1);
    // The hub sits at its father's origin, so the wheel's rotation doesn't move it and the whole
    // height comes from the translation.
    EXPECT_NEAR(3, hub->gtrs.y, 1e-5);
    VN_edRemoveElemExpressions(dict, vn_elementOf(wheel), chapter(VN_CHAP_MODELS),
                               vn_elementOf(wheel)->index);
    showFrame(1);
    // Both kinds of sum must be taken off again, the one in the father's space and the one in
    // world space.
    EXPECT_EQ(0, wheel->trans.y);
    EXPECT_EQ(0, wheel->vrot.z);
    EXPECT_EQ(0, hub->gtrs.y);
}

// The clusters' positions among their keys are only in curves.
TEST_F(ExpressionScene, UndoneClustersDontContainWhatFormulasAdd)
{
    __VN_Model *rope = VN_modelAllocate("rope");
    VN_Spline *spline = VN_splineAllocate();
    for (const float y : {0.0f, 1.0f}) {
        const VN_Vector point = {0, y, 0};
        VN_splineAddPoint(spline, int(y), &point);
    }
    VN_modelAddDefinition(rope, VN_MODELTYPE_SPLINE, spline);
    rope->definition = rope->data[0];
    VN_graflistAddData(list, rope, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    kluster *tip = VN_klusterAddToList(rope, strdup("tip"), /*makesElement=*/1);
    spline->keys[1].flags |= VN_POINT_TAGGED;
    vn_klusterSetFromTagged(rope, tip);
    for (const int frame : {1, 11}) {
        spline->keys[1].position.y = float(frame);
        VN_frameCurrent = frame;
        vn_clusterAddKey(rope);
    }
    // The list may have changed the name that the model was allocated with, so the formula uses
    // the name in the list.
    drive(std::string(vn_elementOf(rope)->listNode->name) + ".clsint_tip += 0.25");
    showFrame(4);
    // Taken from a first evaluation, with the formula's share included, so the test needs no
    // knowledge of how the curve runs between its keys.
    const float height = spline->keys[1].position.y;

    // Done twice because an undo that put back a position with the formula's 0.25 in it would let
    // the height creep on with each round. The rename is just a change that can be undone.
    for (const char *name : {"top", "end"}) {
        vn_historyBeginCommand("Rename");
        // Saves the clusters before the name is changed, so that the undo has the earlier state to
        // return to.
        vn_modelSaveHistoryClusters(rope);
        free(std::exchange(tip->name, strdup(name)));
        vn_historyEndCommand();
        VN_historyUndoRedo(VN_UNDO);
        showFrame(4);
        EXPECT_EQ(height, spline->keys[1].position.y) << name;
    }
    VN_historyDispose();
    VN_klusterDisposeAll(rope);
}
