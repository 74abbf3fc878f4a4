// A saved scene with both sample effects: loaded by another process, they must go on.

#include <string.h>

#include <cmath>
#include <map>
#include <set>

#include "core/anim/custom_value.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/channel/setup.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/model/active_module.h"
#include "core/model/duplicate.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/opensyst/custom_dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/value_changes.h"
#include "core/opensyst/custom_icon.h"
#include "core/opensyst/custom_icon/user_data.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/alloc.h"
#include "editor/anim/plot_commands.h"
#include "editor/devices/dialogs.h"
#include "editor/devices/live_connections.h"
#include "editor/effects/custom_effect.h"
#include "editor/fcurve_editor.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "sceneapi/context.h"
#include "tests/editor/dialog_user.h"
#include "tests/formula.h"
#include "tests/one_command.h"
#include "tests/sceneapi/saved_sample.h"

// The tests share one saved scene in which an effect twists the model "column" and another one
// swings "bob"; their icons are "twister" and "pivot". Most tests change the scene inside `after`
// or evaluate a frame with `at`, then compare the points of the models, which both return by name.
// Changes stay for the later calls of the same test, so the order of the steps matters. The
// helpers here look up, copy and delete by way of the current graf list, so they are called only
// from code that runs within the scene.
class CustomEffects : public SavedSample
{
  protected:
    CustomEffects() : SavedSample("custom_effects") {}

    // Returns the angle of a corner at the top relative to the one at the bottom.
    static double twistOf(const Points &column)
    {
        // Points are flat rows of x, y and z, so this is the index of the x of the first of the
        // last 48 points. The point at index 0 is its counterpart at the bottom.
        const size_t top = column.size() - 3 * 48;
        const double turn = std::atan2(column[2], column[0]) - std::atan2(column[top + 2], column[top]);
        // The difference of two atan2 results can lie beyond half a turn, so it is brought into
        // -180 to 180. A bottom corner at 170 degrees and a top one at -170 differ by 340, which
        // becomes -20. Whole turns are lost: a twist of 450 is returned as 90.
        return std::remainder(turn * 180 / M_PI, 360);
    }

    static __VN_Model *find(const char *name)
    {
        // The icons of effects are found in the same way as ordinary models. The result is null if
        // nothing has that name, which some tests use to check that an icon is gone.
        return static_cast<__VN_Model *>(VN_itemGetByName(vn_currentGrafList(), name, VN_GRAF_SUBMODEL));
    }

    // Makes one copy in place, with factors of 1 and two zero vectors, and returns its model.
    // Unlike `vn_duplicateSelection`, it takes the icon as an argument, so tests needn't select
    // anything first.
    static __VN_Model *duplicate(__VN_Model *icon)
    {
        const VN_Vector one = {1, 1, 1}, none = {};
        __VN_GrafNode *node = VN_findGlData(vn_currentGrafList(), icon, VN_GRAF_MODEL);
        return vn_modelOf(VN_duplicAndConnectGrafnode(node, nullptr, icon, one, none, none, VN_SELECTED_NODE,
                                                      /*link=*/0, /*always=*/0, /*roots=*/0, /*steps=*/0,
                                                      /*unused=*/0, /*select=*/0, /*instance=*/0));
    }

    // Deletes by way of the node that holds the model, so that whatever depends on the model can
    // react as it does when a user deletes it.
    static void remove(__VN_Model *model)
    {
        VN_graflistDeleteGrafnode(vn_currentGrafList(),
                                  VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL));
    }
    static void remove(const char *name) { remove(find(name)); }
};

TEST_F(CustomEffects, GoOnAfterALoad)
{
    // The last frame comes first, so a result that builds on the frame evaluated before would be
    // noticed.
    for (const int frame : {48, 1, 24}) {
        const double angle = 6 * 75 * (frame - 1) / 47.0;
        // The column is 6 high and turns by up to 75 degrees per unit, so at frame 48 the angle is
        // 450, while `twistOf` returns 90. Taking the remainder of the difference, -360, gives 0,
        // so whole turns don't count.
        EXPECT_NEAR(0, std::remainder(twistOf(at(frame)["column"]) - angle, 360), 0.01) << frame;
        qln_inScene(&scene, [=] {
            // The swing has a period of 48 frames: at frame 48 the cosine is 1 and the angle 35
            // degrees, at frame 24 it is -35. `vrot` is in radians.
            EXPECT_NEAR(35 * M_PI / 180 * std::cos(M_PI * frame / 24.0), find("bob")->vrot.z, 1e-4) << frame;
            return 0;
        });
    }

    const int database = makeDatabase("again");
    const auto former = at(30);
    ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
    ASSERT_EQ(0, QLN_sceneClear(&scene));
    ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
    // All points of all models are compared exactly, without a tolerance, because saving and
    // loading must not change any value.
    EXPECT_EQ(former, at(30));
}

// However often the scene is evaluated, the formula adds to the user's value, not to its own result.
TEST_F(CustomEffects, ValuesThatFormulasAddToStayAsTheyAreAfterALoad)
{
    after([] {
        const custom_effect_list_struct *effect = VN_cusModel.sceneEffects->next;
        // Without keys, the curve no longer sets the angle, so the formula adds its 10 to the
        // plain value of the effect.
        VN_fcurveRemoveAllKeys(effect->dialog.values.next->fcv[0]);
        addFormula("custom_effects-twister.angle += 10");
    });
    const int database = makeDatabase("sums");
    for (const char *when : {"typed", "loaded", "loaded again"}) {
        // The angle counts per unit of height, so 10 gives 6 x 10 = 60 degrees. If the sum were
        // written back as the user's value, the second evaluation would give 120 and the third
        // 180. Saving such a sum would show in the next round.
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(60, twistOf(at(2)["column"]), 0.01) << when << ": the column is 6 high";
        ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
        ASSERT_EQ(0, QLN_sceneClear(&scene));
        ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
    }
}

TEST_F(CustomEffects, KeepTheirKeysOnTheirFramesAtAnotherRate)
{
    const double twist = twistOf(at(30)["column"]);
    const auto kept = after([] {
        const float former = std::exchange(VN_frameRate, 10);
        // Keys are stored in seconds, so their times must be scaled when the rate changes. With a
        // former rate of 30, the factor is 3: a key at 1 second, 30 frames from the start, goes to
        // 3 seconds, which is again 30 frames at a rate of 10.
        vn_dictFcurvesScale(vn_currentDict(), former / VN_frameRate);
        VN_sceneFrameUpdate(30);
    });
    EXPECT_NEAR(twist, twistOf(kept.at("column")), 0.01);
}

// Also after a save on a machine without the effects, and after one with them
TEST_F(CustomEffects, StayDetached)
{
    const int database = makeDatabase("detached");
    const auto attached = at(30);
    const auto attach = [](bool on) {
        for (const char *icon : {"twister", "pivot"}) {
            // `VN_cusActivateEffect` takes no icon but works on the node that was selected last,
            // so this must be set before each call.
            vn_currentGrafList()->lastSelected =
                VN_findGlData(vn_currentGrafList(), find(icon), VN_GRAF_MODEL);
            VN_cusActivateEffect(on);
        }
    };
    after([=] { attach(/*on=*/false); });
    // The corners at the top and bottom lie exactly above each other without the effect, so no
    // tolerance is needed.
    EXPECT_EQ(0, twistOf(at(30)["column"]));
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
        ASSERT_EQ(0, QLN_sceneClear(&scene));
        // The first round loads without any known effect, the second one with them. The list comes
        // back at the end of each round, so the second save writes a scene that was loaded while
        // the effects were missing.
        const TemporaryValue noEffects(VN_cusModel.menus.next, i ? VN_cusModel.menus.next : nullptr);
        ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
        EXPECT_EQ(0, twistOf(at(30)["column"]));
    }
    after([=] { attach(/*on=*/true); });
    // Exact equality shows that the keys and values have also survived both rounds, not only the
    // detached state.
    EXPECT_EQ(attached, at(30));
}

// A machine without the effect must show the scene and save it without losing the effect.
TEST_F(CustomEffects, AreKeptWhereTheyAreMissing)
{
    const int database = makeDatabase("travelling");
    const auto there = at(30);
    ASSERT_EQ(0, QLN_sceneSave(&database, &scene));
    ASSERT_EQ(0, QLN_sceneClear(&scene));
    {
        // An empty list of custom menus makes the effects unknown. The block ends before the next
        // load, which needs them again.
        const TemporaryValue noEffects(VN_cusModel.menus.next,
                                       static_cast<custom_menu_list_struct *>(nullptr));
        ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
        EXPECT_EQ(0, twistOf(at(30)["column"]));
        // This save must happen while the effects are still unknown, because only then does it
        // depend on the data that the icons carry along.
        ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
        ASSERT_EQ(0, QLN_sceneClear(&scene));
    }
    ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
    EXPECT_EQ(there, at(30));

    // The keys of a missing effect must be moved with all others, and undone.
    ASSERT_EQ(0, QLN_sceneClear(&scene));
    {
        const TemporaryValue noEffects(VN_cusModel.menus.next,
                                       static_cast<custom_menu_list_struct *>(nullptr));
        ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
        after([] {
            VN_historySetActive(1);
            // Two commands are made and one is undone. The key times are doubled twice, so what
            // belongs to frame 30 goes to 60 and then to 120, and the undo must bring it back to
            // 60. Keys that ignored either the commands or the undo would end elsewhere.
            for (int i = 0; i < 2; ++i) {
                vn_historyBeginCommand("Sequence");
                vn_sequenceOffsetAndScale(/*all=*/1, /*start=*/0, /*pivot=*/0, /*end=*/100, /*offset=*/0,
                                          /*scale=*/2);
                vn_historyEndCommand();
            }
            EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
            VN_historyDispose();
            VN_historySetActive(0);
        });
        ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
        ASSERT_EQ(0, QLN_sceneClear(&scene));
    }
    ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
    // With the effects back, frame 60 must show what frame 30 showed before the keys were moved.
    EXPECT_NEAR(twistOf(there.at("column")), twistOf(at(60)["column"]), 0.01);
}

// One older version stored the curves of effects that run programs only by their keys, a later one with all data. Both
// leave data in the file that they don't know.
TEST_F(CustomEffects, ShowTheCurvesThatAnOlderVersionHasChanged)
{
    // `unknown` holds the tags of the data that a version leaves untouched. `shown` is the
    // interpolation after reading: the keys are made linear, but where only the keys are up to
    // date, they come back as splines.
    const struct {
        std::set<std::string> unknown;
        int keysOfSecond; // without as many keys as the first, the oldest version shows none
        VN_Interpolation shown;
    } versions[] = {{{"CUSD", "CUSG"}, 2, VN_INTERP_SPLINE}, {{"CUSG"}, 3, VN_INTERP_LINEAR}};
    after([&] {
        __VN_CustomStatus *module;
        __VN_Model *icon = find("pivot");
        custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
        ASSERT_TRUE(effect);
        custom_value_struct *swing = effect->dialog.values.next, *period = swing->next;
        // Gives both values a new curve with keys at frames 0, 10 and so on, which all have the
        // value `number`, and then stores the curves in the user data of the icon. The first curve
        // gets two keys, the second one `keysOfSecond`.
        const auto key = [=](float number, int keysOfSecond) {
            for (custom_value_struct *value : {swing, period}) {
                VN_fcurveRemove(&value->fcv[0]);
                value->fcv[0] = VN_fcurveAllocate(0, value);
                for (int i = 0; i < (value == swing ? 2 : keysOfSecond); ++i)
                    VN_fcurveAddKey(value->fcv[0], VN_fkeyFrameCreate(10 * i, number, /*slope=*/0,
                                                                      /*slopeFlags=*/0, VN_INTERP_LINEAR));
            }
            VN_cusAddUserData(icon);
        };
        for (const auto &[unknown, keysOfSecond, shown] : versions) {
            key(10, 2);
            std::map<std::string, std::string> former;
            // Copies each block with its size, as the data is binary and may contain zeros. These
            // blocks hold the value 10.
            for (const __VN_UserNode *node = icon->userData; node; node = node->next)
                former[node->tag] = {static_cast<const char *>(node->data), size_t(node->size)};
            key(20, keysOfSecond);
            // The icon now has 20 in all blocks. Those that the older version doesn't know get
            // their data with 10 back, so the blocks disagree as they do after that version has
            // saved the scene.
            for (__VN_UserNode *node = icon->userData; node; node = node->next)
                if (unknown.count(node->tag)) {
                    node->size = int32_t(former[node->tag].size());
                    // The new buffer is allocated before the old one is freed, and its length
                    // comes from the size set just before. The node goes on owning its data.
                    free(std::exchange(node->data, VN_malloc(size_t(node->size))));
                    memcpy(node->data, former[node->tag].data(), size_t(node->size));
                }
            // The curves in memory are removed, so what is checked next can only come from the
            // user data.
            for (custom_value_struct *value : {swing, period})
                VN_fcurveRemove(&value->fcv[0]);
            EXPECT_TRUE(vn_iconReadCurves(icon, effect));
            ASSERT_TRUE(swing->fcv[0] && period->fcv[0] && swing->fcv[0]->nbKeys == 2);
            EXPECT_EQ(keysOfSecond, period->fcv[0]->nbKeys);
            // A value of 10 would mean that the outdated block was preferred to the one that the
            // older version has written.
            EXPECT_EQ(20, swing->fcv[0]->keys[1].value);
            EXPECT_EQ(shown, swing->fcv[0]->keys[1].interp);
        }

        // The later version has removed the curve of the first value, but left the new data of the version before it in
        // the file.
        key(10, 2);
        // Finds the block with this tag, or returns null if the icon has none.
        const auto dataOf = [=](std::string_view tag) {
            __VN_UserNode *node = icon->userData;
            while (node && node->tag != tag)
                node = node->next;
            return node;
        };
        const __VN_UserNode *mark = dataOf("CUSG");
        // A copy is needed because the block is written anew below, once the first curve is gone.
        const std::string former(static_cast<const char *>(mark->data), size_t(mark->size));
        VN_fcurveRemove(&swing->fcv[0]);
        VN_cusAddUserData(icon);
        // The block is looked up again after the write instead of using `mark`, which may no
        // longer point to current data. It then gets back its content from when both values had
        // curves.
        __VN_UserNode *kept = dataOf("CUSG");
        kept->size = int32_t(former.size());
        free(std::exchange(kept->data, VN_malloc(former.size())));
        memcpy(kept->data, former.data(), former.size());
        // The second curve is removed from memory too, so that it must come back from the data,
        // while the first one must stay away although the old block still describes it.
        VN_fcurveRemove(&period->fcv[0]);
        EXPECT_TRUE(vn_iconReadCurves(icon, effect));
        EXPECT_FALSE(swing->fcv[0]);
        EXPECT_TRUE(period->fcv[0]);

        // Without the effect, keys are moved for all versions of the data.
        key(30, 2);
        // This goes through the curves in the user data, not those of the effect. The key at frame
        // 10 moves to 20, and the curves in memory follow only when they are read again.
        vn_iconEachCurve(icon, [](fcurve *curve) {
            vn_fcurveOffsetAndScale(curve, /*start=*/0, /*origin=*/0, /*end=*/9, /*offset=*/0, /*scale=*/2);
        });
        // The first pass reads with all blocks in place. The second one spoils the tag "CUSD" so
        // that this block isn't found, and reading has to rely on what is left. Both must give the
        // moved keys.
        for (const bool isEldest : {false, true}) {
            for (__VN_UserNode *node = icon->userData; node && isEldest; node = node->next)
                if (std::string_view(node->tag) == "CUSD")
                    node->tag[0] = '-';
            EXPECT_TRUE(vn_iconReadCurves(icon, effect));
            for (const custom_value_struct *value : {swing, period})
                EXPECT_EQ(20, VN_secToFrame(value->fcv[0]->keys[1].time));
        }

        // A local list takes the place of the one that the motion editor fills, so the test can
        // see which curves the menu command adds.
        VN_GrafList editor = {};
        const TemporaryValue shown(VN_scngl, &editor);
        const TemporaryValue motion(VN_network[VN_MODULE_MOTION].canvas, modulePages()[VN_MODULE_MOTION]);
        ASSERT_EQ(1, VN_cusSetupDynamicMenus());
        constexpr int showMenu = 2050;
        const __VN_Menu *menu = vn_menuFindMenu(VN_MODULE_MOTION, showMenu);
        VN_graflistUnselectAll(vn_currentGrafList());
        // The menu is built from the selection, so the icon must be selected before `build` is
        // called.
        VN_findGlData(vn_currentGrafList(), find("twister"), VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        ASSERT_EQ(0, menu->build(VN_MODULE_MOTION, showMenu));
        VN_cusMotionMenu(menu->entries[0].submenu->id, /*entry=*/1);
        ASSERT_TRUE(editor.first);
        // In the editor, a curve is named after its icon and its value, joined by a dot.
        EXPECT_STREQ("twister.angle", static_cast<fcurve *>(editor.first->data)->name);
        // The nodes belong to the local list, which has to be emptied before it goes out of scope.
        VN_graflistClear(&editor);
    });
}

// Effects work relative to the centres of their models, which a freeze would move.
TEST_F(CustomEffects, KeepTheirModelsFromAFreeze)
{
    const auto before = at(30);
    after([] {
        VN_GrafList *list = vn_currentGrafList();
        for (const char *model : {"column", "bob"}) {
            VN_graflistUnselectAll(list);
            VN_findGlData(list, find(model), VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
            vn_freezeSelection(VN_FREEZE_ALL);
            // A freeze would set the translation to zero. Both models are placed away from zero,
            // so a value other than 0 shows that they were left out.
            EXPECT_NE(0, find(model)->trans.x) << model;
        }
    });
    EXPECT_EQ(before, at(30));
}

TEST_F(CustomEffects, LeaveWithTheirIconsAndModels)
{
    const auto shown = after([] {
        // The column is twisted when its effect goes. The update after the removal must bring back
        // the original shape instead of leaving the last twisted one.
        VN_sceneFrameUpdate(48);
        remove("twister");
        VN_sceneFrameUpdate(48);
    });
    EXPECT_EQ(0, twistOf(shown.at("column")));
    after([] {
        remove("bob");
        EXPECT_EQ(nullptr, find("pivot"));
        // The twister was removed in the step before and the pivot went with its model, so no
        // effect is left.
        EXPECT_FALSE(vn_cusHasInstances());
    });
}

// One effect uses a shared object, the other one a program. Models lose their effect with its icon, and an effect is
// deleted with its models.
TEST_F(CustomEffects, ComeBackWithTheirIconsAndModels)
{
    // Undoes with false and redoes with true, then returns the shapes at frame 30, so each replay
    // is judged by what an evaluation shows.
    const auto replay = [this](bool redo) {
        after([=] { EXPECT_TRUE(VN_historyUndoRedo(redo)); });
        return at(30);
    };
    after([] { VN_historySetActive(1); });
    const auto there = at(30);
    const auto expectBack = [&](const char *name) {
        SCOPED_TRACE(name);
        // Whatever goes along with the named model is put into a single command, so that one undo
        // must bring back all of it.
        after([&] { inOneCommand([=] { remove(name); }); });
        const auto without = at(30);
        EXPECT_NE(there, without);
        EXPECT_EQ(there, replay(false));
        EXPECT_EQ(without, replay(true));
        // The last undo restores the scene, so the next name starts from the same state and can be
        // compared with `there` again.
        EXPECT_EQ(there, replay(false));
    };
    for (const char *name : {"twister", "pivot", "column", "bob"})
        expectBack(name);
    after([] {
        VN_GrafList *list = vn_currentGrafList();
        __VN_GrafNode *group =
            VN_graflistAddData(list, VN_modelAllocate("group"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // The column and its icon get a common parent, which is then deleted under the name
        // "group1". The effect must come back even if both of its sides go in the same command.
        for (const char *name : {"column", "twister"})
            VN_modelCreateParent(group, VN_findGlData(list, find(name), VN_GRAF_MODEL), VN_KEEP_SELECTION);
    });
    expectBack("group1");

    // The copied icon has an effect of its own, which adds a second twist to the column. Undo must
    // take away that effect, too, not only the icon.
    after([&] { inOneCommand([] { duplicate(find("twister")); }); });
    const auto twice = at(30);
    EXPECT_NE(there, twice);
    EXPECT_EQ(there, replay(false));
    EXPECT_EQ(twice, replay(true));
    after([] {
        VN_historyDispose();
        VN_historySetActive(0);
    });
}

TEST_F(CustomEffects, OfRankPostDefFollowTheDeformationsOfTheirModel)
{
    qln_inScene(&scene, [] {
        VN_UpdElem icon = {};
        icon.chapter = chapters::models;
        icon.element = vn_edModelIndex(find("twister"));
        const auto node = [&](int element, int relation) {
            VN_UpdNode made = {};
            made.chapter = chapters::models;
            made.group = VN_RELGR_GEOM;
            made.element = element;
            made.relation = relation;
            // The comparison gives 1 for effects and 0 for all others. `inputs` points to the icon
            // in each node, but counts only where there is an input.
            made.nbInputs = relation == VN_REL_CUSTOM_EFFECT;
            made.inputs = &icon;
            return made;
        };
        const int effect = VN_REL_CUSTOM_EFFECT, end = VN_UPD_END_OF_GEOMETRY, wave = VN_REL_NODE_WAVE;
        // The effect on model 1 must wait until the model is finished, though the one on model 2 lies between. Model 3
        // has no end entry.
        VN_UpdNode nodes[] = {node(3, effect), node(1, effect), node(2, effect), node(1, wave),
                              node(1, end),    node(2, end),    node(4, wave)};
        VN_UpdList list = {};
        list.count = 7;
        list.nodes = nodes;
        // The result 1 tells that the order was changed. The nodes are moved within the array
        // itself, so the array is read again afterwards.
        EXPECT_EQ(1, VN_cusResortUpdList(&list));
        std::vector<std::pair<int, int>> order;
        for (const VN_UpdNode &one : nodes)
            order.push_back({one.element, one.relation});
        // The effects on models 1 and 2 go directly behind the end entries of their models. The
        // one on model 3 finds no such entry and goes to the end of the list, behind the wave of
        // model 4. The other nodes keep their order.
        EXPECT_EQ((std::vector<std::pair<int, int>>{
                      {1, wave}, {1, end}, {1, effect}, {2, end}, {2, effect}, {4, wave}, {3, effect}}),
                  order);
        return 0;
    });
}

// The user changes effects, and each frame must show the result.
TEST_F(CustomEffects, ChangeWhenTheUserEditsThem)
{
    PresentUser user;
    const auto edit = [&](const char *icon, const char *number) {
        vn_currentGrafList()->lastSelected = VN_findGlData(vn_currentGrafList(), find(icon), VN_GRAF_MODEL);
        enum { OK = 1, ANGLE = 9 }; // in the dialogs of both effects
        // The actions for the dialog must be queued before the command opens it: the number is
        // typed into the field, then OK is clicked. Without a queued dialog, none would open.
        user.dialogs = {{user.typed(ANGLE, number), {OK}}};
        VN_cusEditParameters();
    };
    const auto swing = [] { return find("bob")->vrot.z * 180 / M_PI; };
    after([&] {
        VN_sceneFrameUpdate(48);
        EXPECT_NEAR(35, swing(), 1e-3);
        edit("pivot", "10");
        // Evaluating frame 48 hasn't changed the current frame, which is still 1. The edit shows
        // that frame at once, hence 10 x cos(7.5 degrees) = 9.914 and not 10.
        EXPECT_NEAR(10 * std::cos(M_PI / 24), swing(), 1e-3) << "at once, in the current frame";
        VN_sceneFrameUpdate(48);
        EXPECT_NEAR(10, swing(), 1e-3);
    });
    const auto twisted = at(30);
    after([&] { edit("twister", "5"); });
    EXPECT_EQ(twisted, at(30)) << "keys aren't changed that way";

    // The copy must have the visible shape and no effect.
    const auto copied = after([] {
        VN_sceneFrameUpdate(30);
        __VN_Model *copy = VN_modelCopyNode(find("column"), /*single=*/1);
        // Names aren't made unique for a moment, so the model is really called "copy" and can be
        // found by that name below.
        const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
        VN_modelChangeName(copy, "copy");
        VN_graflistAddData(vn_currentGrafList(), copy, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // The copy was made at frame 30. At frame 48, the original has gone on to 450 degrees,
        // which count as 90, while the copy must still have the twist of frame 30.
        VN_sceneFrameUpdate(48);
    });
    EXPECT_NEAR(std::remainder(6 * 75.0, 360), twistOf(copied.at("column")), 0.01);
    EXPECT_NEAR(twistOf(twisted.at("column")), twistOf(copied.at("copy")), 0.01);
    after([] { remove("column"); });
    EXPECT_EQ(copied.at("copy"), at(48)["copy"]);

    VN_standaloneRenderer = 1;
    const int database = makeDatabase("changed");
    const auto last = at(20);
    // The second round saves what the first one has loaded, so a change that is lost only at the
    // second save is noticed, too.
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(0, QLN_sceneSave(&database, &scene)) << said();
        ASSERT_EQ(0, QLN_sceneClear(&scene));
        ASSERT_EQ(0, QLN_sceneLoad(&database, name, &scene)) << said();
        EXPECT_EQ(last, at(20));
        after([&] {
            VN_sceneFrameUpdate(48);
            EXPECT_NEAR(10, swing(), 1e-3);
        });
    }
}

// Callbacks are called in the order of their registration. If one refuses the change, the others aren't called.
TEST_F(CustomEffects, AskTheFirstCallbackFirst)
{
    // The callback is a plain function pointer and can't capture anything, so the text is static.
    // It has to be cleared because it outlives a run of the test.
    static std::string asked;
    asked.clear();
    after([] {
        __VN_CustomStatus *module;
        custom_effect_list_struct *effect = VN_cusGetEffectByIcon(find("twister"), &module);
        custom_value_struct *angle = VN_cusFetchCustomValue(effect->icon, "angle", nullptr);
        static const char *const names[] = {"a", "b", "c"};
        for (const char *name : names)
            ASSERT_EQ(0, VN_customValueCallbackAdd(
                             angle, VN_procData->dictIndex, VN_procData->grafIndex, effect,
                             [](const __VN_CustomContext *, const char *, void *data) -> int {
                                 asked += static_cast<const char *>(data);
                                 // The second callback refuses. The result "ab" therefore shows
                                 // both rules: the reverse order would give "cba", and going on
                                 // after the refusal "abc".
                                 return asked == "ab" ? VN_CUS_FATAL : VN_CUS_FINE;
                             },
                             const_cast<char *>(name)));
        // Callbacks run only for values marked as changed, so the flag must be set before the
        // changes are told.
        angle->changed = 1;
        vn_cusTellChanges();
    });
    EXPECT_EQ("ab", asked);
}

// The values of an effect are among the parameters of its icon that can be connected.
TEST_F(CustomEffects, AreDrivenByDevices)
{
    const auto shown = after([] {
        VN_GrafList *list = vn_currentGrafList();
        __VN_GrafNode *icon = VN_findGlData(list, find("twister"), VN_GRAF_MODEL);
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, icon, VN_ONLY_NODE);
        _vn_Chns setup;
        _vn_ChnDrv dial;
        dial.name = "dial";
        dial.dofs.emplace_back().name = "a";
        ASSERT_TRUE(vn_chnAddDriver(setup, dial));
        // The global pointer leads to the local setup only within this function, and is restored
        // before the setup goes away.
        const TemporaryValue devices(vn_vantChn, &setup);
        channel_item_strct connection;
        // The angle is the last parameter of the icon. The connection gives it the value of the
        // channel "a" of the driver "dial".
        connection.formula = vn_ChnFormula(vn_chnParse(vn_chnParameters(icon).back() + " = CHN dial.a"));
        ASSERT_TRUE(vn_chnAddConnection(setup, connection));
        EXPECT_STREQ("custom_effects-twister.angle", vn_chnParameters(icon).back().c_str());
        LiveConnections live(setup);
        ASSERT_TRUE(live.start());
        // The value is set in the driver held by the setup, not in `dial`, and only after the
        // start. The 10 must reach the effect with the next evaluation and gives 6 x 10 = 60
        // degrees.
        setup.drivers[0].dofs[0].value = 10;
        live.evaluate(0.5f);
        // The shapes are gathered after this function has ended, when `live` is gone, so the
        // result must be kept beyond it.
        live.keep();
    });
    EXPECT_NEAR(60, twistOf(shown.at("column")), 0.01) << "the column is 6 high";
}

// The changes must be visible without going to another frame. The effect turns by 6 x 75 degrees up to the last frame.
TEST_F(CustomEffects, ShowWhatTheirCommandsDid)
{
    PresentUser user;
    const auto node = [](const char *name) {
        return VN_findGlData(vn_currentGrafList(), find(name), VN_GRAF_MODEL);
    };
    const auto select = [&](const char *name) {
        VN_graflistUnselectAll(vn_currentGrafList());
        VN_selectGrafnode(vn_currentGrafList(), node(name), VN_ONLY_NODE);
    };
    // The twist at frame 24, about 220.2 degrees. Two effects give 440.4, which count as 80.4, so
    // they can be told from one.
    const double once = 6 * 75 * 23 / 47.0;
    const auto expect = [&](double angle, const char *what, const std::map<std::string, Points> &shown) {
        EXPECT_NEAR(0, std::remainder(twistOf(shown.at("column")) - angle, 360), 0.02) << what;
    };
    expect(2 * once, "duplicated", after([&] {
               // Only the current frame is set. No step up to the freeze evaluates the scene
               // itself, so each command has to do it, and each step builds on the state and
               // selection left by the one before.
               VN_frameCurrent = 24;
               select("twister");
               vn_duplicateSelection();
           }));
    // Duplicating has left the copy selected, so this deletes the copy and one twist stays.
    expect(once, "deleted", after([] { VN_deleteSelection(/*noQuestions=*/1); }));
    expect(0, "detached", after([&] {
               select("twister");
               VN_cusActivateEffect(/*on=*/0);
           }));
    expect(once, "attached", after([] { VN_cusActivateEffect(/*on=*/1); }));
    expect(once, "given up", after([&] {
               select("column");
               EXPECT_EQ(-1,
                         vn_cusApply("Model", "twist", /*picked=*/nullptr, /*count=*/0, /*instance=*/nullptr))
                   << "nothing is picked";
               EXPECT_EQ(node("column"), vn_currentGrafList()->lastSelected);
               EXPECT_TRUE(VN_grafNodeIsSelected(node("column")));
           }));
    const auto besideAnother = after([&] {
        select("twister");
        vn_duplicateSelection();
        // The selected copy is frozen into the column while the original effect goes on working on
        // it. The shape seen right after the command must equal that of a new evaluation of frame
        // 24.
        VN_cusFreeze();
    });
    const auto former = at(24);
    EXPECT_EQ(besideAnother, former) << "the other one is seen at once";
    Points ofSon;
    const auto shapeOfSon = [] {
        const auto *mesh = static_cast<const VN_Mesh *>(find("bob")->data[0]);
        Points points;
        for (int i = 0; i < mesh->nbVertices; ++i)
            points.insert(points.end(), &mesh->vertices[i].position.x, &mesh->vertices[i].position.x + 3);
        return points;
    };
    expect(twistOf(former.at("column")), "frozen", after([&] {
               const int cells[3] = {1, 1, 1};
               const VN_LatInterp kinds[3] = {};
               VN_Lattice *cage = vn_latticeAround(find("bob"), /*branch=*/0, cells, kinds);
               // One corner of the cage is pulled far away, so the lattice visibly bends the
               // model. Otherwise a lattice that was lost or applied twice couldn't be noticed.
               cage->points[0] = {-9, -9, -9};
               vn_modelPutIntoLattice(find("bob"), /*branch=*/0, cage);
               VN_modelCreateParent(node("column"), node("bob"), VN_KEEP_SELECTION);
               VN_sceneRefresh();
               // The shape is taken just before the freeze. "bob" is now a child of the column,
               // and freezing the effect of the parent must not freeze the lattice of the child,
               // too.
               ofSon = shapeOfSon();
               select("twister");
               VN_cusFreeze();
               EXPECT_EQ(ofSon, shapeOfSon()) << "its lattice goes on bending it";
               EXPECT_EQ(nullptr, find("twister"));
               EXPECT_EQ(nullptr, vn_sceneFault());
               // Both twists now belong to the mesh, so even at frame 48 the column must keep the
               // twist of frame 24.
               VN_sceneFrameUpdate(48);
               EXPECT_EQ(nullptr, vn_sceneFault());
           }));
}

// One effect turns by 6 x 75 degrees up to the last frame, the other one swings by 35.
TEST_F(CustomEffects, CopiesOfIconsHaveTheirOwn)
{
    const auto twice = after([&] {
        for (const char *icon : {"twister", "pivot"}) {
            __VN_CustomStatus *module;
            const __VN_Model *copy = duplicate(find(icon));
            ASSERT_TRUE(copy) << icon;
            const custom_effect_list_struct *effect =
                VN_cusGetEffectByIcon(const_cast<__VN_Model *>(copy), &module);
            ASSERT_TRUE(effect) << icon;
            EXPECT_TRUE(effect->active) << icon;
        }
        VN_sceneFrameUpdate(24);
    });
    const double angle = 6 * 75 * 23 / 47.0;
    // Both icons twist the column, and their angles add up to 440.4 degrees, compared without
    // whole turns.
    EXPECT_NEAR(0, std::remainder(twistOf(twice.at("column")) - 2 * angle, 360), 0.02);

    const auto left = after([&] {
        remove("twister");
        remove("pivot");
        VN_sceneFrameUpdate(24);
        // The copy of the pivot goes on alone: the cosine at frame 24 is -1, so the angle is -35.
        // One twist is left for the column.
        EXPECT_NEAR(-35, find("bob")->vrot.z * 180 / M_PI, 1e-2);
    });
    EXPECT_NEAR(0, std::remainder(twistOf(left.at("column")) - angle, 360), 0.01);
}

// The originals stay as they are.
TEST_F(CustomEffects, CopiedWithTheirModelsWorkOnTheCopies)
{
    const auto copied = after([] {
        VN_GrafList *list = vn_currentGrafList();
        // Several nodes can be selected together only in this mode; otherwise each call in the
        // loop below would replace the selection before.
        VN_graflistSetMultiSelection(list, /*on=*/1);
        VN_sceneFrameUpdate(30); // a copy must not keep the twist of this frame
        // Both ways of duplicating start from the originals, so these would turn two or three
        // times as far if the effects of the copies worked on them.
        for (const bool fromAnimation : {false, true}) {
            VN_graflistUnselectAll(list);
            for (const char *name : {"twister", "column", "pivot", "bob"})
                VN_selectGrafnode(list, VN_findGlData(list, find(name), VN_GRAF_MODEL), VN_ONLY_NODE);
            if (fromAnimation)
                VN_duplicateFromAnim(/*step=*/50, /*instance=*/0);
            else
                vn_duplicateSelection();
        }
        VN_sceneFrameUpdate(24);
        for (const char *name : {"bob", "bob_1"})
            EXPECT_NEAR(-35, find(name)->vrot.z * 180 / M_PI, 1e-2) << name;
    });
    for (const char *name : {"column", "column_1"})
        EXPECT_NEAR(0, std::remainder(twistOf(copied.at(name)) - 6 * 75 * 23 / 47.0, 360), 0.01) << name;
}

// By default, the copy of a model with shape keys only gets its present shape.
TEST_F(CustomEffects, CopiedWithAModelThatHasShapesWorkOnce)
{
    const auto copied = after([] {
        VN_GrafList *list = vn_currentGrafList();
        // Two shape keys are enough to make the column a model with shapes.
        for (const float time : {0.0f, 1.0f})
            vn_shapeInsertKey(find("column"), time);
        VN_sceneFrameUpdate(30);
        VN_graflistSetMultiSelection(list, /*on=*/1);
        for (const char *name : {"twister", "column"})
            VN_selectGrafnode(list, VN_findGlData(list, find(name), VN_GRAF_MODEL), VN_ONLY_NODE);
        vn_duplicateSelection();
        VN_sceneFrameUpdate(24);
    });
    // If the copy had got the twisted shape of frame 30, its own effect would add to those 277.7
    // degrees. It must show only the 220.2 of frame 24.
    EXPECT_NEAR(0, std::remainder(twistOf(copied.at("column_1")) - 6 * 75 * 23 / 47.0, 360), 0.01);
}

// A copy stands still if the effect's icon isn't copied, too.
TEST_F(CustomEffects, AreNotCopiedWithoutTheirIconAndAMessageTellsIt)
{
    after([] {
        VN_GrafList *list = vn_currentGrafList();
        VN_graflistSetMultiSelection(list, /*on=*/1);
        const std::pair<std::vector<const char *>, const char *> cases[] = {
            {{"column"}, "Not copied: the effects of \"column\".\n"}, {{"column", "twister"}, ""}};
        for (const auto &[selected, told] : cases) {
            VN_graflistUnselectAll(list);
            for (const char *name : selected)
                VN_selectGrafnode(list, VN_findGlData(list, find(name), VN_GRAF_MODEL), VN_ONLY_NODE);
            // The output is captured for each case separately, so the message of the first one
            // can't appear in the second, which must be silent.
            testing::internal::CaptureStderr();
            vn_duplicateSelection();
            EXPECT_EQ(testing::internal::GetCapturedStderr(), told);
        }
    });
}

// Callbacks registered by the init function belong to one icon only, whether the original or the copy is deleted.
TEST_F(CustomEffects, CopiesOfIconsHaveTheirOwnCallbacks)
{
    // The counter is static because the callback is a plain function without captures. It is set
    // to 0 in each round before the frame is evaluated.
    static int calls;
    const VN_CustomValueFunc count = [](const __VN_CustomContext *, const char *, void *) {
        ++calls;
        return 0;
    };
    __VN_Model *icon = nullptr;
    for (const bool originalGoes : {true, false})
        after([&] {
            __VN_CustomStatus *module;
            icon = icon ? icon : find("twister");
            custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
            ASSERT_TRUE(effect);
            // The callback is added before the icon is duplicated, which would show if the copy
            // took it over.
            ASSERT_EQ(0, VN_customValueCallbackAdd(effect->dialog.values.next, VN_procData->dictIndex,
                                                   VN_procData->grafIndex, effect, count, nullptr));
            __VN_Model *copy = duplicate(icon);
            ASSERT_TRUE(copy);
            remove(originalGoes ? icon : copy);
            // The survivor is used in the next round. In the first round this is the copy, which
            // then gets a callback and is duplicated itself.
            icon = originalGoes ? copy : icon;

            calls = 0;
            // The effect must be looked up again, because the one found before may have been
            // deleted with its icon.
            effect = VN_cusGetEffectByIcon(icon, &module);
            ASSERT_TRUE(effect);
            vn_fcurveSetChanged(effect->dialog.values.next->fcv[0]);
            VN_sceneFrameUpdate(24);
            // If the original goes, its callback must go with it and the copy must not call it. If
            // the copy goes, the callback of the original must still work.
            EXPECT_EQ(!originalGoes, calls > 0);
        });
}

// The icon is an argument of the operator, but isn't passed to the effect.
TEST_F(CustomEffects, LearnFromTheirContext)
{
    qln_inScene(&scene, [] {
        __VN_CustomStatus *module;
        __VN_CustomContext context = {};
        context.effect = VN_cusGetEffectByIcon(find("twister"), &module);
        // The values of -1 show which entries a call has written.
        int lines, count, occurrences[3] = {-1, -1, -1};
        QLN_Elem elems[3];
        EXPECT_EQ(0, QLN_customContextGetNbArgumentLines(&context, &lines));
        EXPECT_EQ(0, QLN_customContextGetNbArguments(&context, &count));
        EXPECT_EQ(1, lines);
        EXPECT_EQ(1, count);
        // Asking for 3 occurrences is an error as there is one argument. The one that exists is
        // still filled in, and the next entry stays -1.
        EXPECT_EQ(QLN_ERR_COUNT, QLN_customContextGetArgumentOccurrences(&context, 3, occurrences));
        EXPECT_EQ(1, occurrences[0]);
        EXPECT_EQ(-1, occurrences[1]);
        EXPECT_EQ(0, QLN_customContextGetArguments(&context, 1, elems));
        EXPECT_EQ(vn_edModelIndex(find("column")), elems[0].elemid);
        EXPECT_EQ(VN_ERR_NOT_SUPPORTED, QLN_customContextSetResult(&context, 0, elems))
            << "only while it begins";
        return 0;
    });

    int nb = 0, length = 0;
    QLN_Elem icon, curve;
    // Room for the five letters of "angle" and the zero at the end.
    char angle[6];
    char *names[] = {angle};
    EXPECT_EQ(0, QLN_cusOperatorGetNbInstances(&scene, "Model", "twist", &nb));
    EXPECT_EQ(1, nb);
    ASSERT_EQ(0, QLN_cusOperatorGetInstances(&scene, "Model", "twist", 1, &icon));
    ASSERT_EQ(0, QLN_cusOperatorGetFcurveNameLengths(&scene, &icon, 1, &length));
    EXPECT_EQ(QLN_ERR_COUNT, QLN_cusOperatorGetFcurveNames(&scene, &icon, 1, &length, names))
        << "no room for its end";
    // The length returned above counts the letters only, here 5. With one more for the zero at the
    // end, the same call succeeds.
    ++length;
    ASSERT_EQ(0, QLN_cusOperatorGetFcurveNames(&scene, &icon, 1, &length, names));
    EXPECT_STREQ("angle", angle);
    ASSERT_EQ(0, QLN_cusOperatorFcurveGet(&scene, &icon, angle, &curve));
    // The curve has the element of the icon, as the value belongs to it.
    EXPECT_EQ(icon.elemid, curve.elemid);
}
