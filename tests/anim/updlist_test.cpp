#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/relation_types.h"

#include <algorithm>
#include <random>
#include <set>
#include <string>

#include "core/anim/updlist/many_followers.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/reldata.h"
#include "core/database/scenefile/load_steps.h"
#include "core/deform/fitting.h"
#include "core/kinematics/algo_type.h"
#include "core/system/alloc.h"
#include "core/system/process.h"
#include "tests/anim/animated_scene.h"

// Position constraints between models, and hierarchies, are enough to require any order.
class UpdateList : public AnimatedScene
{
  protected:
    void relate(__VN_Model *from, __VN_Model *to, int id = VN_REL_POSITION_CONSTRAINT, int serial = -1,
                void *data = nullptr, bool active = true)
    {
        // Like AnimatedScene::relate, but with a serial number for the relation
        const int models = chapter(VN_CHAP_MODELS);
        VN_elemdictAddSerialRelation(dict, &VN_RD, models, models, VN_RELGR_TRANSFO, VN_RELGR_TRANSFO,
                                     vn_elementOf(from)->index, vn_elementOf(to)->index, id, serial,
                                     /*rule=*/1, /*position=*/0, data, active, /*checkFanout=*/0);
    }

    bool sort() { return VN_elemdictTopoSort(&VN_RD, dict, &dict->updList, VN_MAKE_LIST, VN_SORT_SCENE); }

    // The nodes of an update list as text: relation and element, then the inputs behind a slash: "111 b/a, -100 b"
    std::string listed(const VN_UpdList &nodes)
    {
        std::string text;
        for (int i = 0; i < nodes.count; ++i) {
            const VN_UpdNode &node = nodes.nodes[i];
            text += (i > 0 ? ", " : "") + std::to_string(node.relation) + " " +
                    nameOf(node.chapter, node.element);
            for (int k = 0; k < node.nbInputs; ++k)
                text += "/" + nameOf(node.inputs[k].chapter, node.inputs[k].element);
        }
        return text;
    }
    std::string listed() { return listed(dict->updList); }

  private:
    std::string nameOf(int chapter, int index)
    {
        return VN_elemdictGetElem(dict, chapter, index)->listNode->name;
    }
};

TEST_F(UpdateList, WhatAModelReadsComesFirst)
{
    __VN_Model *a = addModel("a"), *b = addModel("b"), *c = addModel("c"), *father = addModel("father");
    relate(a, b);
    relate(b, c);
    animate(father, VN_FCV_MODEL_TRANSLATION_X);
    link(c, father);

    ASSERT_EQ(1, sort());
    EXPECT_EQ("113 father/etrnx, -100 father, 111 b/c, -100 b, 111 a/b, -100 a", listed());
    EXPECT_EQ(0, dict->updList.dirty);
}

TEST_F(UpdateList, RelationsOfOneRunAreOneNode)
{
    __VN_Model *a = addModel("a"), *b = addModel("b"), *c = addModel("c"), *d = addModel("d");
    relate(a, b);
    relate(a, c, VN_REL_POSITION_CONSTRAINT, /*serial=*/-1, nullptr, /*active=*/false);
    relate(a, d);
    relate(b, d, VN_REL_UP_VECTOR_CONSTRAINT, 7);
    relate(b, c, VN_REL_UP_VECTOR_CONSTRAINT, 8);

    ASSERT_EQ(1, sort());
    EXPECT_EQ("128 b/d, 128 b/c, -100 b, 111 a/b/c/d, -100 a", listed());
    EXPECT_EQ(0, dict->updList.nodes[3].inputs[1].active);

    // When an input is deleted, the others stay, wherever it stood. A node that has only inactive inputs is left out.
    auto without = [&](__VN_Model *gone) {
        vn_elementOf(gone)->deleteState = VN_ELEM_DELETED;
        VN_elemdictUpdListSetDirty(dict);
        EXPECT_EQ(1, sort());
        return listed();
    };
    EXPECT_EQ("128 b/c, -100 b, 111 a/b/c, -100 a", without(d));
    EXPECT_EQ("", without(b));
}

TEST_F(UpdateList, ACycleEndsTheList)
{
    __VN_Model *a = addModel("a"), *b = addModel("b");
    relate(a, b);
    ASSERT_EQ(0, VN_elemdictCheckCycle(&VN_RD, dict));
    relate(b, a);
    EXPECT_EQ(1, VN_elemdictCheckCycle(&VN_RD, dict));
    EXPECT_EQ(0, sort());
    EXPECT_EQ(1, dict->updList.dirty);

    // An inactive relation doesn't take part in the order.
    vn_elementOf(b)->forward.groups[VN_RELGR_TRANSFO].rels[0]->active = 0;
    EXPECT_EQ(1, sort());
    EXPECT_EQ("111 a/b, -100 a", listed());

    vn_elementOf(b)->forward.groups[VN_RELGR_TRANSFO].rels[0]->active = 1;
    EXPECT_EQ(1, sort()) << "a clean list is not looked at";
}

// A model on a plane is placed by the positions of all its parts. So a model that follows one of the parts is evaluated
// after the whole.
TEST_F(UpdateList, WhatFollowsPartsOfAModelOnAPlaneMayBeListedFirst)
{
    for (const std::string name : {"table", "leg", "foot"}) {
        __VN_Model *before = addModel("before"), *floor = addModel("floor"), *table = addModel("table"),
                   *leg = addModel("leg", table), *foot = addModel("foot", leg), *behind = addModel("behind");
        link(leg, table);
        link(foot, leg);
        animate(leg, VN_FCV_MODEL_TRANSLATION_X);
        relate(table, floor, VN_REL_PIVOT_PLANE);
        for (__VN_Model *model : {table, leg, foot})
            if (name == model->name) {
                relate(before, model);
                relate(behind, model);
            }

        const std::string atRest = "-100 table, 113 leg/etrnx, -100 leg, 118 table/floor, -100 table",
                          followers =
                              ", 111 before/" + name + ", -100 before, 111 behind/" + name + ", -100 behind";
        for (const auto &[model, own] : {std::pair(foot, ""), {before, ", 111 before/"}}) {
            EXPECT_EQ(1, VN_elemdictTopoSortElement(&VN_RD, dict, chapter(VN_CHAP_MODELS),
                                                    vn_elementOf(model)->index, VN_ALL_GROUPS, VN_MAKE_LIST));
            EXPECT_TRUE(listed(dict->localUpdList).starts_with(atRest + own)) << listed(dict->localUpdList);
        }
        ASSERT_EQ(1, sort()) << name;
        EXPECT_TRUE(listed().starts_with(atRest) && listed().ends_with(followers)) << listed();

        VN_elemdictSetSelection(dict, VN_SELECTED_NOT);
        vn_elementOf(table)->selected = 1;
        EXPECT_EQ(
            1, VN_elemdictTopoSortSelectedElements(&VN_RD, dict, /*group=*/-1, /*implicit=*/1, VN_MAKE_LIST))
            << name;
        EXPECT_EQ(atRest + followers, listed(dict->localUpdList));
    }
}

TEST_F(UpdateList, PartsOfAModelOnAPlaneMayNotFollowWhatFollowsThem)
{
    __VN_Model *before = addModel("before"), *floor = addModel("floor"), *table = addModel("table"),
               *foot = addModel("foot", table), *behind = addModel("behind");
    link(foot, table);
    relate(table, floor, VN_REL_BOUND_PLANE);
    for (__VN_Model *follower : {before, behind}) {
        relate(follower, foot);
        EXPECT_FALSE(vn_elemdictClosesCycle(&VN_RD, dict, vn_elementOf(follower)));
    }
    relate(foot, behind);
    for (__VN_Model *model : {foot, behind})
        EXPECT_TRUE(vn_elemdictClosesCycle(&VN_RD, dict, vn_elementOf(model))) << model->name;
}

TEST_F(UpdateList, WhatIsAboveAModelOnAPlaneMayNotFollowItsParts)
{
    __VN_Model *floor = addModel("floor"), *group = addModel("group"), *table = addModel("table", group),
               *leg = addModel("leg", table);
    link(table, group);
    link(leg, table);
    relate(table, floor, VN_REL_PIVOT_PLANE);
    EXPECT_EQ(0, VN_elemdictCheckCycle(&VN_RD, dict));
    relate(group, leg);
    EXPECT_EQ(1, VN_elemdictCheckCycle(&VN_RD, dict));
}

// The surface is made from the track. If the track turned by the surface, the surface would change with it, and each
// evaluation would give another result.
TEST_F(UpdateList, NobodyTurnsByASurfaceThatIsMadeOfHim)
{
    for (const int relation : {VN_REL_NORMAL_CONSTRAINT, VN_REL_TANGENT_CONSTRAINT}) {
        __VN_Model *track = addModel("track"), *rail = addModel("rail"), *side = addModel("side", rail),
                   *rider = addModel("rider");
        link(side, rail);
        relate(rail, track, VN_REL_EXTRUDED_SURFACE, 2);
        relate(rider, side, relation);
        EXPECT_FALSE(vn_elemdictClosesCycle(&VN_RD, dict, vn_elementOf(rider))) << relation;
        relate(track, side, relation);
        EXPECT_TRUE(vn_elemdictClosesCycle(&VN_RD, dict, vn_elementOf(track))) << relation;
    }
}

// A quick look at what may depend on what clears most new relations. It may not overlook a cycle that a sort of the
// whole scene finds, although chains and bent branches have dependencies that aren't stored.
TEST_F(UpdateList, NoRelationClosesACycleUnseen)
{
    constexpr int ids[] = {VN_REL_POSITION_CONSTRAINT, VN_REL_BOUND_PLANE, VN_REL_EXTRUDED_SURFACE,
                           VN_REL_EXTRACTED_CURVE, VN_REL_SURFACE_ZIP};
    std::mt19937 random(7);
    const auto below = [&](size_t end) { return random() % end; };
    const int models = chapter(VN_CHAP_MODELS);
    VN_SplFitting bend = {};
    int circles = 0;
    for (int scene = 0; scene < 1000; ++scene) {
        std::vector<__VN_Model *> all;
        const bool hasChain = below(4) == 0; // a root, a joint and a hand
        for (size_t i = 0; i < 5; ++i) {
            const bool isOfChain = hasChain && i < 3;
            __VN_Model *father = i == 0      ? nullptr
                                 : isOfChain ? all[i - 1]
                                 : below(3)  ? all[below(i)]
                                             : nullptr;
            __VN_Model *model = addModel("m", father);
            all.push_back(model);
            if (father)
                link(model, father);
            if (isOfChain) {
                model->type = i == 1 ? VN_MODELTYPE_JOINT : VN_MODELTYPE_NULL;
                model->role = i == 0 ? VN_ALGO_CHAIN : i == 2 ? VN_ALGO_EFFECTOR : VN_ALGO_NONE;
            }
            model->branchSplFit = below(8) ? nullptr : &bend;
        }
        std::string before;
        for (int i = 0; i < 6; ++i) {
            const int from = vn_elementOf(all[below(all.size())])->index,
                      to = vn_elementOf(all[below(all.size())])->index, id = ids[below(std::size(ids))];
            if (from == to || !AnimatedScene::relate(VN_CHAP_MODELS, from, VN_CHAP_MODELS, to, id))
                continue;
            const bool closes = VN_elemdictCheckCycle(&VN_RD, dict);
            const std::string added =
                std::to_string(from) + " " + std::to_string(id) + " " + std::to_string(to);
            const bool found = vn_elemdictClosesCycle(&VN_RD, dict, elem(VN_CHAP_MODELS, from));
            EXPECT_TRUE(found || !closes) << added << " after " << before;
            circles += closes;
            if (found)
                VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, models, models, from, to, id);
            else
                before += added + ", ";
        }
        for (__VN_Model *model : all) {
            model->branchSplFit = nullptr;
            vn_elementOf(model)->deleteState = VN_ELEM_DELETED;
        }
    }
    EXPECT_GT(circles, 100);
}

// Cycles are searched in one pass for all followers of an element, or once for each follower. Both must find the same
// cycles, here in random scenes of hierarchies, some with joints or on planes.
TEST_F(UpdateList, ManyFollowersCloseTheSameCyclesAsOneByOne)
{
    std::mt19937 random(7);
    const auto below = [&](int end) { return int(random() % unsigned(end)); };
    const int chapterOfModels = chapter(VN_CHAP_MODELS);
    const auto closes = [&](__VN_Model *follower, __VN_Model *leader, int id,
                            const vn_ManyFollowers *followers = nullptr) {
        const int from = vn_elementOf(follower)->index;
        relate(follower, leader, id, 1000);
        const bool found = vn_elemdictClosesCycle(&VN_RD, dict, vn_elementOf(follower), followers);
        VN_elemdictRemoveSerialRelId(dict, &VN_RD, chapterOfModels, from, id, 1000);
        return found;
    };
    int circles = 0, others = 0;
    for (int scene = 0; scene < 60; ++scene) {
        std::vector<__VN_Model *> all;
        for (int i = 0; i < 12; ++i) {
            __VN_Model *father = i > 0 && below(3) ? all[size_t(below(i))] : nullptr;
            all.push_back(addModel("m", father));
            if (father)
                link(all.back(), father);
            else if (below(4) == 0 && i > 0)
                relate(all.back(), all[0], VN_REL_PIVOT_PLANE);
            if (below(12) == 0)
                all.back()->type = VN_MODELTYPE_JOINT;
        }
        constexpr int ids[] = {VN_REL_POSITION_CONSTRAINT, VN_REL_ORIENTATION_CONSTRAINT,
                               VN_REL_DIRECTION_CONSTRAINT};
        for (int i = 0; i < 8; ++i) {
            __VN_Model *from = all[size_t(below(12))], *to = all[size_t(below(12))];
            const int id = ids[below(3)];
            if (from != to && !closes(from, to, id))
                relate(from, to, id);
        }
        __VN_Model *leader = all[size_t(below(12))];
        std::vector<bool> expected, actual;
        for (__VN_Model *follower : all)
            expected.push_back(follower != leader && closes(follower, leader, ids[0]));
        {
            const vn_ManyFollowers followers(dict, {vn_elementOf(leader)});
            for (__VN_Model *follower : all)
                actual.push_back(follower != leader && closes(follower, leader, ids[0], &followers));
            for (__VN_Model *follower : all)
                others += !followers.mayCloseCycle(vn_elementOf(follower));
        }
        EXPECT_EQ(expected, actual) << scene;
        circles += int(std::count(expected.begin(), expected.end(), true));
        for (__VN_Model *model : all)
            vn_elementOf(model)->deleteState = VN_ELEM_DELETED;
    }
    EXPECT_GT(circles, 50);
    EXPECT_GT(others, 50);
}

// A chain of constraints may have up to a hundred links. Links to fathers don't count.
TEST_F(UpdateList, LongWaysThroughTheScene)
{
    std::vector<__VN_Model *> chain = {addModel("first")};
    for (int i = 0; i < 101; ++i) {
        chain.push_back(addModel("next"));
        relate(chain[i], chain[i + 1]);
    }
    EXPECT_EQ(0, sort());

    const int models = chapter(VN_CHAP_MODELS);
    VN_elemdictRemoveUncompleteRelPair(dict, &VN_RD, models, models, vn_elementOf(chain[100])->index,
                                       vn_elementOf(chain[101])->index, VN_REL_POSITION_CONSTRAINT);
    EXPECT_EQ(1, sort());
}

TEST_F(UpdateList, DeepHierarchiesMayBeListedFromBelow)
{
    constexpr int depth = 20000;
    const int models = chapter(VN_CHAP_MODELS);
    std::vector<__VN_Model> records(depth);
    for (__VN_Model &record : records)
        record.elem = add(VN_CHAP_MODELS, "m", &record);
    for (int i = 0; i + 1 < depth; ++i)
        VN_elemdictAddRelation(dict, &VN_RD, i, i + 1, VN_REL_PARENT_LINK);
    animate(VN_CHAP_MODELS, 0, VN_FCV_MODEL_TRANSLATION_X);
    animate(VN_CHAP_MODELS, depth - 1, VN_FCV_MODEL_TRANSLATION_X);

    ASSERT_EQ(1, sort());
    ASSERT_EQ(4, dict->updList.count);
    EXPECT_EQ(depth - 1, dict->updList.nodes[0].element);

    VN_elemdictUpdateModelHierarchy(dict);
    EXPECT_EQ(0, dict->chapters[models].hierOrder[0]);
    EXPECT_EQ(depth - 1, dict->chapters[models].hierCounts[depth - 1]);
    int root = -1;
    EXPECT_EQ(elem(VN_CHAP_MODELS, depth - 1), VN_elemdictFindRoot(&dict->chapters[models], 5, &root));
    EXPECT_EQ(depth - 1, root);
}

TEST_F(UpdateList, HierarchyOrderListsEveryElementOnce)
{
    __VN_Model *p = addModel("p"), *a = addModel("a"), *b = addModel("b"), *x = addModel("x"),
               *y = addModel("y");
    link(a, p);
    link(b, p);
    link(x, y); // a cycle of fathers, as in a damaged scene
    link(y, x);

    const VN_ElemList &list = dict->chapters[chapter(VN_CHAP_MODELS)];
    EXPECT_EQ((std::vector<int>{1, 2, 0, 4, 3}), std::vector<int>(list.hierOrder, list.hierOrder + 5));
    EXPECT_EQ((std::vector<int>{0, 0, 2, 0, 1}), std::vector<int>(list.hierCounts, list.hierCounts + 5));
}

TEST_F(UpdateList, OneElementOrASelectionHasAListOfItsOwn)
{
    __VN_Model *a = addModel("a"), *b = addModel("b"), *c = addModel("c"), *other = addModel("other");
    relate(a, b);
    relate(b, c);
    relate(other, c);
    ASSERT_EQ(1, sort());
    dict->modified = 0;

    ASSERT_EQ(1, VN_elemdictTopoSortElement(&VN_RD, dict, chapter(VN_CHAP_MODELS), vn_elementOf(b)->index,
                                            VN_ALL_GROUPS, VN_MAKE_LIST));
    EXPECT_EQ("111 b/c, -100 b", listed(dict->localUpdList));

    VN_elemdictSetSelection(dict, VN_SELECTED_NOT);
    vn_elementOf(b)->selected = 1;
    ASSERT_EQ(1,
              VN_elemdictTopoSortSelectedElements(&VN_RD, dict, /*group=*/-1, /*implicit=*/1, VN_MAKE_LIST));
    EXPECT_EQ("111 b/c, -100 b, 111 a/b, -100 a", listed(dict->localUpdList));
    EXPECT_EQ(1, vn_elementOf(a)->selected) << "it depends on the selection";
    EXPECT_EQ(0, vn_elementOf(other)->selected);
    EXPECT_EQ(0, dict->updList.dirty | dict->modified) << "a sort changes nothing in the scene";

    VN_UpdList runs = {};
    VN_elemdictGetAffectsRelations(dict, chapter(VN_CHAP_MODELS), vn_elementOf(c)->index, VN_RELGR_TRANSFO,
                                   &runs);
    EXPECT_EQ("111 c/b/other", listed(runs));
    VN_updlistDispose(&runs);
}

// The update list of a single element is taken from that of the scene if the latter is up to date, else it is sorted by
// itself. Both must give the same.
TEST_F(UpdateList, BothWaysToThePartOfAnElementGiveTheSame)
{
    __VN_Model *father = addModel("father"), *son = addModel("son"), *held = addModel("held"),
               *bent = addModel("bent"), *other = addModel("other");
    link(son, father);
    animate(father, VN_FCV_MODEL_TRANSLATION_X);
    // A model's visibility is evaluated before its position, although no relation says so
    animate(son, VN_FCV_NODE_VISIBLE);
    animate(son, VN_FCV_MODEL_ROTATION_X);
    animate(other, VN_FCV_MODEL_ROTATION_X);
    relate(held, son);
    relate(held, other, VN_REL_POSITION_CONSTRAINT, /*serial=*/-1, nullptr,
           /*active=*/false); // an inactive relation
    AnimatedScene::relate(bent, held, VN_REL_NODE_CURVE_FITTING);

    const size_t sizes[] = {2, 5, 7, 2, 2};
    const size_t *size = sizes;
    for (__VN_Model *model : {father, son, held, bent, other}) {
        const auto sortPart = [&] {
            EXPECT_EQ(1, VN_elemdictTopoSortElement(&VN_RD, dict, chapter(VN_CHAP_MODELS),
                                                    vn_elementOf(model)->index, VN_ALL_GROUPS, VN_MAKE_LIST));
            EXPECT_EQ(0, dict->localUpdList.dirty);
            const VN_UpdNode *nodes = dict->localUpdList.nodes;
            std::multiset<std::pair<int, int>> result;
            for (int i = 0; i < dict->localUpdList.count; ++i)
                result.insert({nodes[i].relation, nodes[i].element});
            return result;
        };
        VN_elemdictUpdListSetDirty(dict);
        const auto sorted = sortPart();
        ASSERT_EQ(1, sort());
        EXPECT_EQ(sorted, sortPart());
        EXPECT_EQ(*size++, sorted.size());
    }
}

TEST_F(UpdateList, NodesAreFoundByTheirObject)
{
    __VN_Model *a = addModel("a"), *b = addModel("b"), *c = addModel("c");
    relate(b, c, VN_REL_POSITION_CONSTRAINT, 1);
    relate(a, c, VN_REL_POSITION_CONSTRAINT, 2);
    relate(a, b, VN_REL_POSITION_CONSTRAINT, 3);
    ASSERT_EQ(1, sort());

    int cursor = 0, count = 0;
    while (const VN_UpdNode *node =
               VN_edFindUpdateNode(&dict->updList, a, VN_REL_POSITION_CONSTRAINT, &cursor)) {
        EXPECT_EQ(node, &dict->updList.nodes[cursor - 1]);
        ++count;
    }
    EXPECT_EQ(2, count);
    EXPECT_EQ(dict->updList.count, cursor);
    EXPECT_EQ(nullptr, VN_edFindUpdateNode(&dict->updList, c, VN_REL_POSITION_CONSTRAINT, nullptr));
}

TEST_F(UpdateList, AnEvaluationLeavesNodesWhereTheyAreFound)
{
    __VN_Model *model = addModel("model");
    animate(model, VN_FCV_MODEL_TRANSLATION_X);
    VN_elemdictCreateDefaultDsc(dict);
    fill(animate(VN_CHAP_SCENES, 0, VN_FCV_FOG_DENSITY),
         {{0, 0.5f}}); // the fog belongs to the scene's element
    ASSERT_EQ(1, sort());
    for (int i = 0; i < 2; ++i) {
        EXPECT_NE(nullptr, VN_edFindUpdateNode(&dict->updList, model, VN_ATTR_MODEL_TRANSLATION, nullptr));
        VN_updListUpdate(&dict->updList, 0);
    }
}

TEST_F(UpdateList, ASentinelStandsBehindTheLastNode)
{
    relate(addModel("a"), addModel("b"));
    const int former = VN_viewerUpdOpt;
    VN_viewerUpdOpt |= 4; // asks for the sentinel
    ASSERT_EQ(1, sort());
    VN_viewerUpdOpt = former;
    ASSERT_EQ(2, dict->updList.count);
    EXPECT_EQ(-1, dict->updList.nodes[2].chapter);
}

TEST_F(UpdateList, IsPrintedWithNames)
{
    __VN_Model *a = addModel("a"), *b = addModel("b"), *c = addModel("c");
    relate(a, b, VN_REL_POSITION_LIMIT, -1, VN_calloc(1, sizeof(VN_RelPosLimData)));
    relate(a, b);
    relate(a, c, VN_REL_POSITION_CONSTRAINT, /*serial=*/-1, nullptr, /*active=*/false);
    ASSERT_EQ(1, sort());

    testing::internal::CaptureStdout();
    VN_updlistDump(dict, &VN_RD, &dict->updList, /*verbose=*/1);
    EXPECT_EQ(" \n\n UPDATE LIST: \n"
              "0) MODELS a.1-0 (grp 1) = PositionConstraint (MODELS b (g 1),MODELS c (g 1)-> INACTIVE,)\n"
              "1) MODELS a.1-0 (grp 1) = unknown ()\n"
              "2) MODELS a.1-0 (grp 1) = PositionLimit+(MODELS b (g 1),)\n"
              "3) MODELS a.1-0 (grp 1) = unknown ()\n\n\n",
              testing::internal::GetCapturedStdout());
}
