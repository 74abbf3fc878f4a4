/*
 * Checks how animation curves hang on elements in the dictionary: they are found by relation,
 * removed, renamed, and gathered in files, one for each hierarchy of models. A file and its curves
 * are elements of the same chapter, numbered in the order in which they are made; the first curve
 * of a hierarchy makes its file just before itself. The tests therefore address them by index, and
 * hierRoot leads from a curve to its file. The scene hierarchy and the parent relations in the
 * dictionary are kept apart, so tests that change one also change the other where files depend on
 * it.
 */
#include <set>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation_types.h"
#include "core/deform/cluster.h"
#include "core/matter/light.h"
#include "tests/anim/animated_scene.h"

namespace
{

using Curves = AnimatedScene;

TEST_F(Curves, TheFirstCurveOfAHierarchyBringsItsFile)
{
    __VN_Model *arm = addModel("arm"), *hand = addModel("hand", arm);
    link(hand, arm);
    // The son is animated first, yet the file is named after the root and hangs on it. The file is
    // element 0, and the curves of hand and arm are 1 and 2.
    animate(hand, VN_FCV_MODEL_SCALING_X);
    animate(arm, VN_FCV_MODEL_SCALING_Y);

    __VN_Elem *file = elem(VN_CHAP_ANIMATION, 0);
    EXPECT_EQ(relations(vn_elementOf(arm)).substr(0, 9), "15000 arm");
    EXPECT_STREQ(file->listNode->name, "arm");
    ASSERT_NE(file->grafNode, nullptr);
    EXPECT_EQ(file->grafNode->type, VN_GRAF_ANIMATION);
    EXPECT_EQ(file->grafNode->data, static_cast<void *>(file->data));
    for (int curve : {1, 2})
        EXPECT_EQ(elem(VN_CHAP_ANIMATION, curve)->hierRoot, file->index);
    // The prefix of a curve names the model that it moves, not the root of the hierarchy.
    EXPECT_STREQ(elem(VN_CHAP_ANIMATION, 1)->listNode->prefix, "hand");

    // A name that is taken is made unique. Elements other than models add letters to theirs.
    __VN_Model *twin = newModel("arm");
    add(VN_CHAP_MODELS, "arm", twin);
    // The third element of the models' chapter, after arm and hand.
    twin->elem = 2;
    animate(twin, VN_FCV_MODEL_SCALING_X);
    EXPECT_STRNE(file->listNode->name, elem(VN_CHAP_ANIMATION, 3)->listNode->name);
    VN_Camera camera = {};
    add(VN_CHAP_CAMERAS, "cam1", &camera);
    animate(VN_CHAP_CAMERAS, 0, VN_FCV_CAMERA_ROLL);
    // The twin took elements 3 and 4 for its file and curve, so the camera's file is 5.
    EXPECT_STREQ(elem(VN_CHAP_ANIMATION, 5)->listNode->name, "cam1Cam");
}

TEST_F(Curves, SearchesGiveCurvesAlone)
{
    __VN_Model *model = addModel("box");
    __VN_Elem *box = vn_elementOf(model);
    fcurve *hidden = animate(model, VN_FCV_NODE_VISIBLE), *branch = animate(model, VN_FCV_BRANCH_VISIBLE);

    // The range also covers 15000, the relation between a model and its animation file. The third
    // search gives null and not that file.
    EXPECT_EQ(VN_edFindRangeFcv(box, VN_RELGR_PARAM, 0, 20000), hidden);
    // The next searches go on from where the one before stopped, so their order matters.
    EXPECT_EQ(VN_edFindRangeNextFcv(box, VN_RELGR_PARAM, 0, 20000), branch);
    EXPECT_EQ(VN_edFindRangeNextFcv(box, VN_RELGR_PARAM, 0, 20000), nullptr);

    fcurve *x = animate(model, VN_FCV_MODEL_SCALING_X), *y = animate(model, VN_FCV_MODEL_SCALING_Y),
           *z = animate(model, VN_FCV_MODEL_SCALING_Z);
    int relid, rule, serial;
    // The three scaling curves share one relation id, so a search with the id of x also finds y
    // and z.
    VN_fcvGetRelInfo(VN_FCV_MODEL_SCALING_X, &relid, &rule, &serial);
    const int group = VN_fcvGetRelGrpFromType(VN_FCV_MODEL_SCALING_X);
    EXPECT_EQ(VN_edFindFcv(box, group, relid), x);
    EXPECT_EQ(VN_edFindNextFcv(box, group, relid), y);
    fcurve *curves[3] = {};
    // The number is an upper limit and the result is how many were found. With 2, the third entry
    // must stay untouched.
    EXPECT_EQ(VN_edFindFcvs(box, group, relid, 0, curves), 0);
    EXPECT_EQ(VN_edFindFcvs(box, group, relid, 2, curves), 2);
    EXPECT_EQ(curves[1], y);
    EXPECT_EQ(curves[2], nullptr);
    EXPECT_EQ(VN_edFindFcvs(box, group, relid, 3, curves), 3);
    EXPECT_EQ(curves[2], z);

    VN_ARelation rel = {};
    // A negative index stands for no curve. Element 0 is the file, so the first curve is 1.
    rel.fcvElem = -1;
    EXPECT_EQ(VN_edGetFcvFromRelation(&rel), nullptr);
    rel.fcvElem = 1;
    EXPECT_EQ(VN_edGetFcvFromRelation(&rel), hidden);
}

TEST_F(Curves, AHierarchyIsAnimatedWhenAnyOfItsModelsIs)
{
    __VN_Model *root = addModel("root"), *son = addModel("son", root), *last = addModel("last", son);
    const auto isAnimated = [&](__VN_Model *model, bool related) {
        return VN_edIsElementAnimated(dict, chapter(VN_CHAP_MODELS), vn_elementOf(model), related,
                                      VN_WITH_INTEREST);
    };
    EXPECT_FALSE(isAnimated(root, true));
    // The curve is on the grandson: asking the root finds it only when related models are
    // included.
    animate(last, VN_FCV_MODEL_SCALING_X);
    EXPECT_TRUE(isAnimated(root, true));
    EXPECT_FALSE(isAnimated(root, false));
    EXPECT_TRUE(isAnimated(last, false));
}

TEST_F(Curves, ManyBrothersAndDeepHierarchiesAreSearchedWithoutRecursion)
{
    __VN_Model *root = addModel("root"), *deep = VN_modelAllocate("lowest");
    // Each turn adds a brother below the root and puts one more father above the chain, which ends
    // up 20001 models deep. Recursion along either would need thousands of stack frames.
    for (int i = 0; i < 20000; ++i) {
        newModel("brother", root);
        __VN_Model *father = VN_modelAllocate("above");
        VN_modelCreateParentship(father, deep);
        deep = father;
    }
    VN_modelCreateParentship(root, deep);
    // Nothing is animated, so the search can't stop early and has to walk through all the models.
    EXPECT_FALSE(VN_edIsElementAnimated(dict, chapter(VN_CHAP_MODELS), vn_elementOf(root),
                                        VN_ELEMENT_WITH_OTHERS, VN_WITH_INTEREST));
}

// The curves of a camera and of its interest all belong to the element of the interest, but each is asked for by
// itself.
TEST_F(Curves, ACameraAndItsInterestAreAnimatedApart)
{
    VN_Camera camera = {};
    __VN_GrafNode interest = {}, body = {};
    interest.type = VN_GRAF_CAMERA_INTEREST;
    body.type = VN_GRAF_CAMERA;
    interest.data = body.data = &camera;
    // The body becomes element 0 and the interest element 1, both for the same camera. The type of
    // the node tells which of the two is asked for.
    add(VN_CHAP_CAMERAS, "cam", &camera, &body);
    add(VN_CHAP_CAMERAS, "cam_int", &camera, &interest);
    VN_elemdictAddRelation(dict, &VN_RD, 0, 1, VN_REL_CAMERA_PAIR);
    animate(VN_CHAP_CAMERAS, 1, VN_FCV_CAMERA_INTEREST_X);

    const auto isAnimated = [&](int index, int apart) {
        return VN_edIsElementAnimated(dict, chapter(VN_CHAP_CAMERAS), elem(VN_CHAP_CAMERAS, index),
                                      VN_ELEMENT_ALONE, apart);
    };
    EXPECT_FALSE(isAnimated(0, 1));
    EXPECT_TRUE(isAnimated(1, 1));
    EXPECT_TRUE(isAnimated(1, 0));

    // This curve is also added to the element of the interest, but it moves the body, so the body
    // now counts as animated.
    animate(VN_CHAP_CAMERAS, 1, VN_FCV_CAMERA_POSITION_X);
    EXPECT_TRUE(isAnimated(0, 1));
    // The nodes are locals of this test, so the elements must forget them before it ends.
    for (int i = 0; i < 2; ++i)
        elem(VN_CHAP_CAMERAS, i)->grafNode = nullptr;
}

TEST_F(Curves, CurvesAreTakenOutByTypeAndPlace)
{
    int relid, rule, serial;
    VN_fcvGetRelInfo(VN_FCV_MODEL_SCALING_X, &relid, &rule, &serial);
    const int group = VN_fcvGetRelGrpFromType(VN_FCV_MODEL_SCALING_X);
    // Curve i gets the place i + 1. A match of 2 takes the curve at the second place if its type
    // fits: {1, 1, 2, 1} loses index 1, while {1, 2, 1} loses nothing, as its second place has
    // another type. A match of 0 takes every place with the type, here 0 and 2.
    const struct {
        std::vector<int> types;
        int match;
        std::set<int> gone;
    } cases[] = {{{1, 1, 2, 1}, 2, {1}}, {{1, 2, 1}, 2, {}}, {{1, 2, 1}, 0, {0, 2}}, {{2, 2}, 0, {}}};

    for (const auto &c : cases) {
        __VN_Model *model = addModel("box");
        std::vector<fcurve *> curves;
        for (int type : c.types)
            curves.push_back(animate(model, type, int(curves.size()) + 1));
        VN_edFcvFilterDispose(model, chapter(VN_CHAP_MODELS), group, relid, VN_FCV_MODEL_SCALING_X, c.match);
        for (size_t i = 0; i < curves.size(); ++i) {
            // A curve that is taken out loses its element but not its memory, which the test has
            // to free.
            const bool gone = vn_elementOf(curves[i]) == nullptr;
            EXPECT_EQ(gone, c.gone.count(int(i)) > 0) << i;
            if (gone)
                VN_fcurveDispose(&curves[i]);
        }
    }
}

TEST_F(Curves, TheFileGoesWithItsLastCurve)
{
    __VN_Model *model = addModel("box"), *other = addModel("other");
    // The elements are now: 0 the file of box, 1 its scaling curve, 2 its visibility curve, 3 the
    // file of other and 4 its curve.
    animate(model, VN_FCV_MODEL_SCALING_X);
    animate(model, VN_FCV_NODE_VISIBLE);
    animate(other, VN_FCV_MODEL_SCALING_X);

    // When a shared curve is removed from one model, only the relation goes.
    VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(other)->index, 1, relationOf(VN_FCV_MODEL_SCALING_X),
                           /*rule=*/1, 2);
    // The curve at 1 is now used by both models and so survives. Box still has its visibility
    // curve, so its relations are not empty.
    vn_edFcvRemove(model, chapter(VN_CHAP_MODELS), VN_fcvGetRelGrpFromType(VN_FCV_MODEL_SCALING_X), 0, 14999);
    EXPECT_EQ(elem(VN_CHAP_ANIMATION, 1)->deleteState, 0);
    EXPECT_FALSE(relations(vn_elementOf(model)).empty());

    // The range ends just below the relation 15000 to the file. With the last curve of box gone,
    // the file must go by itself, together with its node, and the shared curve moves to the file
    // of the other model.
    vn_edFcvRemove(model, chapter(VN_CHAP_MODELS), VN_RELGR_PARAM, 0, 14999);
    EXPECT_EQ(relations(vn_elementOf(model)), "");
    EXPECT_EQ(VN_elemdictGetElem(dict, chapter(VN_CHAP_ANIMATION), 0), nullptr);
    EXPECT_EQ(VN_graflistFault(list), nullptr);
    EXPECT_EQ(countFileNodes(), 1);
    EXPECT_EQ(elem(VN_CHAP_ANIMATION, 1)->hierRoot, 3) << "the shared curve is saved with its other user";
}

TEST_F(Curves, FilesAndCurvesFollowTheNamesOfTheirOwners)
{
    __VN_Model *arm = addModel("arm"), *hand = addModel("hand", arm);
    link(hand, arm);
    animate(arm, VN_FCV_MODEL_SCALING_X);
    animate(hand, VN_FCV_MODEL_SCALING_X);
    const auto curveOwner = [&](int i) { return std::string(elem(VN_CHAP_ANIMATION, i)->listNode->prefix); };

    fcurve *shown = vn_curveOf(elem(VN_CHAP_ANIMATION, 2));
    // Gives the curve the name under which it is shown, which begins with its owner and a dot. The
    // renaming below must bring it up to date.
    VN_getFcurveDname(shown, "hand");

    const int models = chapter(VN_CHAP_MODELS);
    // Hand is not the root, so the file keeps the name of arm and only the curve of hand changes.
    vn_edAnimElemChangeName(vn_elementOf(hand), models, "hand", nullptr, "fist");
    EXPECT_EQ(std::string(shown->name).substr(0, 5), "fist.") << "the curve editor lists it by its owner";
    EXPECT_STREQ(elem(VN_CHAP_ANIMATION, 0)->listNode->name, "arm");
    EXPECT_EQ(curveOwner(1) + curveOwner(2), "armfist");

    kluster cluster = {};
    char c1[] = "c1";
    // The element of a cluster is named by the model's name followed by the cluster's own, here
    // "arm" and "c1". Renaming the model replaces just the first part.
    cluster.name = c1;
    add(VN_CHAP_SHAPES, "armShp", arm);
    add(VN_CHAP_CLUSTERS, "armc1", &cluster);
    VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(arm)->index, 0, VN_REL_SHAPE_ANIMATION);
    VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(arm)->index, 0, VN_REL_MODEL_CLUSTER);
    animate(VN_CHAP_CLUSTERS, 0, VN_FCV_CLUSTER_INTERPOLATION);

    // The new name passes from the root to its file, its shape and its cluster, and from the
    // cluster on to elements 3 and 4, the file and curve of the cluster.
    vn_edAnimElemChangeName(vn_elementOf(arm), models, "arm", nullptr, "leg");
    EXPECT_STREQ(elem(VN_CHAP_ANIMATION, 0)->listNode->name, "leg");
    EXPECT_EQ(curveOwner(1) + curveOwner(2), "legfist");
    EXPECT_EQ(names(VN_CHAP_SHAPES), "legShp");
    EXPECT_EQ(names(VN_CHAP_CLUSTERS), "legc1");
    EXPECT_STREQ(elem(VN_CHAP_ANIMATION, 3)->listNode->name, "legc1");
    EXPECT_EQ(curveOwner(4), "legc1");
}

TEST_F(Curves, FilesJoinAndPartWithTheirHierarchies)
{
    __VN_Model *arm = addModel("arm"), *hand = addModel("hand");
    // Two separate hierarchies give two files: element 0 for arm with curve 1, and element 2 for
    // hand with curves 3 and 4.
    animate(arm, VN_FCV_MODEL_SCALING_X);
    animate(hand, VN_FCV_MODEL_SCALING_X);
    animate(hand, VN_FCV_MODEL_SCALING_Y);
    const int models = chapter(VN_CHAP_MODELS), armIndex = vn_elementOf(arm)->index,
              handIndex = vn_elementOf(hand)->index;
    const auto fileOf = [&](int curve) { return elem(VN_CHAP_ANIMATION, curve)->hierRoot; };
    ASSERT_NE(fileOf(1), fileOf(3));

    // The hierarchy is joined in the scene and in the dictionary before the files are merged into
    // that of the father, element 0.
    VN_modelCreateParentship(arm, hand);
    link(hand, arm);
    EXPECT_EQ(vn_edMergeAnimFiles(models, armIndex, handIndex), 1);
    for (int curve : {1, 3, 4})
        EXPECT_EQ(fileOf(curve), 0);
    EXPECT_EQ(elem(VN_CHAP_ANIMATION, 2), nullptr);
    EXPECT_EQ(countFileNodes(), 1);
    EXPECT_EQ(vn_edMergeAnimFiles(models, armIndex, handIndex), 0) << "nothing left to merge";

    // The models are parted in the scene and in the dictionary, and the hierarchy is brought up to
    // date, before the files are separated.
    VN_modelCutFather(hand);
    VN_elemdictRemoveRelationPair(dict, &VN_RD, handIndex, armIndex, VN_REL_PARENT_LINK);
    VN_elemdictUpdateModelHierarchy(dict);
    __VN_GrafNode node = {};
    node.data = hand;
    EXPECT_EQ(vn_edSeparateAnimFiles(models, armIndex, handIndex, &node), 1);
    EXPECT_EQ(fileOf(1), 0);
    // Both curves of hand go to one new file, while the curve of arm stays in the old one.
    EXPECT_EQ(fileOf(3), fileOf(4));
    EXPECT_NE(fileOf(3), 0);
    EXPECT_EQ(countFileNodes(), 2);
}

TEST_F(Curves, SavingTheSelectionFindsAnimatedRoots)
{
    __VN_Model *arm = addModel("arm"), *hand = addModel("hand", arm), *still = addModel("still");
    link(hand, arm);
    animate(hand, VN_FCV_MODEL_SCALING_X);
    // Neither of these counts: hand is animated but not a root, and still is a root without
    // animation.
    vn_elementOf(hand)->selected = vn_elementOf(still)->selected = 1;
    EXPECT_EQ(vn_edIsAnimRootElemSelected(dict), 0);
    // The root itself has no curve; the one on its son is enough.
    vn_elementOf(arm)->selected = 1;
    EXPECT_EQ(vn_edIsAnimRootElemSelected(dict), 1);
}

TEST_F(Curves, AFileInUseIsNotDeletedByItself)
{
    __VN_Model *model = addModel("box");
    animate(model, VN_FCV_MODEL_SCALING_X);
    __VN_Elem *file = elem(VN_CHAP_ANIMATION, 0);
    __VN_GrafNode *node = file->grafNode;

    // The capture has to start before the call, since the refusal is told on stderr.
    testing::internal::CaptureStderr();
    EXPECT_EQ(VN_edDisposeAnimFile(node), 0);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Delete using Reset in Motion."),
              std::string::npos);
    EXPECT_EQ(file->deleteState, 0);

    // A file without an owner is deleted with its curves.
    VN_elemdictRemoveRelationPair(dict, &VN_RD, 0, 0, VN_REL_MOD_ANIMATION);
    EXPECT_EQ(VN_edDisposeAnimFile(node), 1);
    EXPECT_EQ(names(VN_CHAP_ANIMATION), "- -");
    VN_grafnodeSetData(list, node, nullptr);
}

} // namespace
