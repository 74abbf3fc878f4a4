// Reorganising a scene must not change its film: copies must move like the models that they replace.

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/construction/revolution.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/fitting.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/delete_all.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/matrix.h"
#include "core/system/process.h"
#include "core/system/vector_operators.h"
#include "editor/anim/plot_commands.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate.h"
#include "editor/model/instance_edit.h"
#include "editor/model/transform.h"
#include "editor/motion/paths.h"
#include "platform/gl/gl.h"
#include "tests/anim/animated_scene.h"
#include "tests/construction/curve_scene.h"
#include "tests/editor/view/pointer.h"
#include "tests/formula.h"
#include "tests/one_command.h"

namespace
{

// The fixture puts a small scene into list, runs an editor command on it and compares places at
// several frames. show() makes models, select() picks what a command works on, and selected()
// finds what it made. SetUp() changes the global options and TearDown() sets them again, so a test
// may alter VN_glbDuplic freely.
struct KeptMotion : AnimatedScene {
    void SetUp() override
    {
        // The base goes first, since the next line already writes to list.
        AnimatedScene::SetUp();
        list->multiSelect = 1;
        // With 0, tests may show several models under one name. Tests whose formulas name their
        // targets set it to 1 and read the name back from the object, as it may differ from the
        // one passed to show().
        VN_uniqueNameFlag = 0;
        // Copies are expected without a father, even if the original has one. The exception is a
        // child that is copied with its own keys, which stays beside the original.
        VN_glbDuplic.connectionTo = VN_COPIES_AT_ROOT;
    }
    void TearDown() override
    {
        // Runs while the scene is still whole, so that each test also checks that its commands
        // left the structure consistent.
        EXPECT_STREQ(vn_sceneFault(), nullptr);
        VN_historyDispose();
        // Commands create and delete models behind the fixture's back, so the base's record is
        // rebuilt from what is in the list now. It must be complete before the base's TearDown()
        // runs.
        models.clear();
        // Lights don't fit into models. Their pointers are collected while the list can still be
        // walked, and are used after the base has finished.
        std::vector<light *> lights;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->type == VN_GRAF_MODEL)
                models.push_back(vn_modelOf(node));
            else if (node->type == VN_GRAF_SPOT)
                lights.push_back(vn_lightOf(node));
        VN_glbDuplic = formerOptions;
        VN_uniqueNameFlag = 1;
        AnimatedScene::TearDown();
        std::ranges::for_each(lights, VN_lightDispose);
    }

    // Adds a model to the scene, unselected. Position and turn are set after joining the father,
    // so whatever joining does to the transform, the given values stand in the end. A null father
    // leaves the model at the root.
    __VN_Model *show(const char *name, __VN_Model *father, VN_Vector position, VN_Vector turn = {})
    {
        __VN_Model *model = VN_modelAllocate(name);
        __VN_GrafNode *node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        if (father)
            VN_modelCreateParent(nodeOf(father), node, VN_KEEP_SELECTION);
        const VN_Vector one = {1, 1, 1};
        VN_modelSetState(model, &one, &turn, &position);
        return model;
    }
    // Selection and parenting work on list nodes, while the tests keep models, so the node is
    // looked up at each use.
    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }
    // Drops any earlier selection first, because commands work on everything that is selected. To
    // select several models, call this once and then VN_selectGrafnode() for the others.
    void select(__VN_Model *model)
    {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, nodeOf(model), VN_WHOLE_BRANCH);
    }

    // Returns the model that a command has made and selected, or null if there isn't exactly one.
    const __VN_Model *selected() const
    {
        const __VN_Model *result = nullptr;
        // Nodes that are selected merely as members of a branch are skipped, so a copied branch
        // counts once, by its top model.
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (const __VN_Model *model = vn_modelOf(node);
                node->selected != VN_SELECTED_NOT && node->selected != VN_SELECTED_MEMBER)
                result = result ? nullptr : model;
        return result;
    }

    // Makes an instance without any offset or turn and expands it. If the master stands at the
    // origin too, callers can compare world positions of the copy and the master directly, without
    // seenAt().
    const __VN_Model *expandedInstanceOf(__VN_Model *master)
    {
        __VN_Model *twin = show("twin", nullptr, {});
        // Both steps are needed to make an instance: the role says what the model is, the relation
        // says whose shape it shows.
        twin->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(twin, master);
        select(twin);
        VN_expandInstance(/*all=*/0);
        const __VN_Model *copy = selected();
        // An EXPECT, because the ASSERT macros return without a value and can't stand in a
        // function that returns one. Callers check for null themselves.
        EXPECT_NE(copy, twin);
        return copy;
    }

    // Filled when the fixture is constructed, which is before SetUp() changes the options.
    const VN_DuplicSettings formerOptions = VN_glbDuplic;
};

// Returns a point of the master's part in world space, as the instance shows it.
VN_Vector seenAt(const __VN_Model *part, const __VN_Model *master, const __VN_Model *instance)
{
    // The point goes from the part to the world, from there into the master's space, and out again
    // through the instance. With unturned models, a master at x = 1, its part at 2 and an instance
    // at -5, x = 1 becomes 3, then 2, then -3. If master and instance are the same model, the last
    // two steps cancel out and the part's own place remains. Three unequal coordinates let turns
    // and scales about different axes show.
    VN_Vector point = {1, 2, 3};
    float back[4][4];
    VN_vectorMultiplyMatrix(&point, part->gmat, &point, 1);
    // The matrices must be up to date, so callers update the frame first. The master's scale
    // mustn't be 0, or there is no inverse.
    VN_matrixInverse(master->gmat, back);
    VN_vectorMultiplyMatrix(&point, back, &point, 1);
    VN_vectorMultiplyMatrix(&point, instance->gmat, &point, 1);
    return point;
}

// These are frames, while the keys given to animate() are in seconds. Some tests rely on the
// ascending order: they use the first and last as the ends of a motion, and the middle one as the
// frame to edit at.
constexpr int moments[] = {1, 10, 25};

} // namespace

// The places of the master's parts, as seen through the moving instance, are recorded before the
// expansion. Afterwards the parts of the copy must be there by their own matrices.
TEST_F(KeptMotion, AnExpandedInstanceGoesOnMovingAsItsMaster)
{
    VN_uniqueNameFlag = 1; // the formula uses a name
    // The motion must survive whether or not the options ask for copies of keys. Both rounds share
    // one scene, so the second one meets the models of the first.
    for (const int copiesKeys : {0, 1}) {
        VN_glbDuplic.transfoAnim = copiesKeys;
        // The arm, hand and ring form a chain, so an error in one of them shows in those below.
        // The tied model has no son, which tells its copy from the arm's later on.
        __VN_Model *figure = show("figure", nullptr, {1, 0, 0}), *arm = show("arm", figure, {0, 2, 0}),
                   *hand = show("hand", arm, {1, 0, 0}), *fly = show("fly", nullptr, {3, 3, 3}),
                   *tied = show("tied", figure, {}), *ring = show("ring", hand, {0, 1, 0});
        addFormula(ring->name + std::string(".etrnz = T"));
        animate(figure, VN_FCV_MODEL_TRANSLATION_X, {{0, 1}, {1, 9}});
        animate(arm, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {1, 90}});
        animate(hand, VN_FCV_MODEL_SCALING_Y, {{0, 1}, {1, 2}});
        animate(fly, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 5}});
        // The fly is outside the figure and isn't copied, yet the copy of the tied model has to
        // move as if it were led by it.
        ASSERT_TRUE(
            VN_itemSetConstraint(tied, VN_GRAF_MODEL, fly, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT));
        // The twin has its own offset, turn, keys and formula. The copy must therefore combine the
        // instance's motion with that of the master's parts.
        __VN_Model *twin = show("twin", nullptr, {-5, 0, 2}, {0, 1, 0});
        twin->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(twin, figure);
        animate(twin, VN_FCV_MODEL_TRANSLATION_Z, {{0, 2}, {1, -3}});
        addFormula(twin->name + std::string(".etrny = T"));

        std::vector<VN_Vector> before;
        // Stores twelve points: for each frame the arm, hand, tied model and ring. The comparison
        // below counts through them in the same order.
        for (const int frame : moments) {
            VN_sceneFrameUpdate(frame);
            for (const __VN_Model *part : {arm, hand, tied, ring})
                before.push_back(seenAt(part, figure, twin));
        }
        // The command shall start from the current frame, not from the last one that was measured.
        VN_sceneFrameUpdate(VN_frameCurrent);
        select(twin);
        VN_expandInstance(/*all=*/0);

        const __VN_Model *copy = selected();
        // Without these conditions, the search for the parts below could follow null or end up in
        // the master.
        ASSERT_TRUE(copy && copy != figure && copy->son);
        const __VN_Model *parts[4] = {}; // the copies of arm, hand, tied and ring
        // The copies are told apart by shape, as their names may differ: the son that has a son
        // itself is the arm, the other is the tied model.
        for (const __VN_Model *son = copy->son; son; son = son->brother)
            parts[son->son ? 0 : 2] = son;
        ASSERT_TRUE(parts[0] && parts[2]);
        parts[1] = parts[0]->son;
        parts[3] = parts[1]->son;
        size_t i = 0;
        for (const int frame : moments) {
            VN_sceneFrameUpdate(frame);
            for (const __VN_Model *part : parts) {
                // With the copy as both master and instance, seenAt() gives the part's plain place
                // in the world.
                EXPECT_LT(length(seenAt(part, copy, copy) - before[i]), 1e-3f)
                    << part->name << " at " << frame << (copiesKeys ? " with keys" : "");
                ++i;
            }
        }
        // The next round builds its models at the current frame again.
        VN_sceneFrameUpdate(VN_frameCurrent);
    }
    VN_standaloneRenderer = 1; // no questions
    VN_deleteAll();
    // The flag is global, so it would silence questions in later tests, too.
    VN_standaloneRenderer = 0;
}

// The same rotation can be written with other angles, but not by keys for a single axis.
TEST_F(KeptMotion, AnExpandedInstanceTurnsByItsOwnAngles)
{
    // The father is turned, so the twin's angles in the world differ from its own. Only the X
    // angle has keys; Y and Z stay at 2. If the expansion wrote the same rotation with other Y and
    // Z angles, the X keys would turn the copy about the wrong axes.
    __VN_Model *ball = show("ball", nullptr, {}), *car = show("car", nullptr, {}, {0.5f, 1, 0}),
               *twin = show("twin", car, {4, 0, 0}, {2, 2, 2});
    twin->role = VN_ALGO_INSTANCE;
    VN_instSetRelation(twin, ball);
    animate(twin, VN_FCV_MODEL_ROTATION_X, {{0, 100}, {1, 150}});
    VN_sceneFrameUpdate(10);
    // With the same model three times, the first two steps of seenAt() cancel out, and the twin's
    // own matrix is applied to the point.
    const VN_Vector before = seenAt(twin, twin, twin);
    select(twin);
    VN_expandInstance(/*all=*/0);
    const __VN_Model *copy = selected();
    VN_sceneFrameUpdate(10);
    EXPECT_LT(length(seenAt(copy, copy, copy) - before), 1e-3f);
}

TEST_F(KeptMotion, FormulasGoOnDrivingTheLooksOfExpandedInstances)
{
    VN_uniqueNameFlag = 1; // formulas use the names
    enum MaterialOwner { MASTER, INSTANCE, FATHER };
    // The look of an instance can come from its master, from a material of its own, or from the
    // master's father. The copy has to end up with a driven material in each case.
    for (const MaterialOwner owner : {MASTER, INSTANCE, FATHER}) {
        // Failures name the owner by its number, as the rounds are otherwise alike.
        SCOPED_TRACE(owner);
        __VN_Model *father = show("father", nullptr, {}), *master = show("master", father, {}),
                   *twin = show("twin", nullptr, {});
        twin->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(twin, master);
        __VN_Model *tied = show("tied", master, {}); // makes the scene be evaluated
        ASSERT_TRUE(VN_itemSetConstraint(tied, VN_GRAF_MODEL, show("fly", nullptr, {}), VN_GRAF_MODEL,
                                         VN_REL_POSITION_CONSTRAINT));
        // A copy, since the default material is shared and mustn't be changed by the test.
        __VN_Material *material = vn_materialCopyInScene(&VN_defaultMaterial);
        material->diffuse.green = 0.5f;
        VN_materialAssociate(owner == INSTANCE ? twin
                             : owner == MASTER ? master
                                               : father,
                             material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
        __VN_LclMap *texture = VN_textureAllocate();
        // The texture joins the scene before the material uses it, so that the formula below can
        // refer to it by name.
        VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        vn_materialAddTexture(material, texture);
        // The first formula replaces a value; the next two add to the same one. A copy needs both
        // additions, and each of them just once.
        for (const std::string &text : {"MAT " + std::string(material->name) + ".mtdifr = T",
                                        "MAT " + std::string(material->name) + ".mtdifg += 0.15",
                                        "MAT " + std::string(material->name) + ".mtdifg += 0.1",
                                        "T2D " + std::string(texture->name) + ".t2uoff = T"})
            addFormula(text);

        select(twin);
        // The expansion runs as a step of the history here, as it does when a user starts it.
        vn_historyBeginCommand("Expand");
        VN_expandInstance(/*all=*/0);
        vn_historyEndCommand();
        const __VN_Model *copy = selected();
        // The texture is read below, and a second material would leave open which one is seen.
        ASSERT_TRUE(copy && copy->nbMtrl == 1 && copy->mtrl[0]->texture2D);
        for (const int frame : moments) {
            VN_sceneFrameUpdate(frame);
            EXPECT_FLOAT_EQ(copy->mtrl[0]->diffuse.red, VN_frameToSec(frame));
            // The stored 0.5 plus 0.15 and 0.1 gives 0.75. If the copy had stored the sum and the
            // formulas added to it again, it would be 1. If it had lost them, 0.5 would be left.
            EXPECT_FLOAT_EQ(copy->mtrl[0]->diffuse.green, 0.75f);
            EXPECT_FLOAT_EQ(copy->mtrl[0]->texture2D->uOffset, VN_frameToSec(frame));
        }
    }
    VN_standaloneRenderer = 1; // no questions
    VN_deleteAll();
    VN_standaloneRenderer = 0;
}

// When a model is edited alone or frozen, its sons stay in place. How far a formula has moved the model must not count
// as a part of the edit.
TEST_F(KeptMotion, SonsStayWhenAModelWithAFormulaIsEdited)
{
    VN_uniqueNameFlag = 1; // formulas use the names
    const VN_Vector twice = {2, 2, 2}, turned = {0, 0, 1};
    // Each edit gets the hub, but the last one ignores it and works on the selection, so the hub
    // must be selected before any edit runs.
    const std::pair<const char *, std::function<void(__VN_Model *)>> edits[] = {
        {"rotation",
         [&](__VN_Model *hub) { VN_modelSetRotation(hub, &turned, VN_ONLY_NODE, VN_POINTS_FOLLOW); }},
        {"rotation in the world",
         [&](__VN_Model *hub) { VN_modelSetGlobalRotation(hub, &turned, VN_ONLY_NODE, /*compensate=*/0); }},
        {"two edits",
         [&](__VN_Model *hub) {
             VN_modelSetScaling(hub, &twice, VN_ONLY_NODE, VN_POINTS_FOLLOW);
             VN_modelSetRotation(hub, &turned, VN_ONLY_NODE, VN_POINTS_FOLLOW);
         }},
        {"frozen rotation", [](__VN_Model *) { vn_freezeSelection(VN_FREEZE_ROTATION); }},
    };
    // The hub is at x = 1 in the wheel, so adding 3 shows it at 4. An edit that stored the 4 as
    // the user's value would move it to 7 at the next update.
    for (const char *formula : {".etrnx = 3", ".G.etrnx = 3", ".G.etrnx += 3", ".etrnx += 3"})
        for (const auto &[name, edit] : edits) {
            // Each round adds new models to the same scene. The formula is therefore built from
            // the hub's actual name, not from the literal.
            __VN_Model *hub = show("hub", show("wheel", nullptr, {1, 0, 0}), {1, 2, 3}, {0.1f, 0.2f, 0.3f}),
                       *rim = show("rim", hub, {1, 0, 0});
            addFormula(hub->name + std::string(formula));
            VN_sceneFrameUpdate(VN_frameCurrent);
            // Taken after the update, so both places include what the formula does. The hub's
            // centre has to stay as well, since the edits only turn or scale it.
            const VN_Vector position = hub->gtrs, ofSon = rim->gtrs;

            select(hub);
            // One command makes one step of the history, so a single undo takes back both parts of
            // "two edits".
            inOneCommand([&] { edit(hub); });
            // The formula is evaluated again here. An offset that was counted twice would show
            // only now.
            VN_sceneFrameUpdate(VN_frameCurrent);
            EXPECT_LT(length(rim->gtrs - ofSon), 1e-3f) << formula << ", " << name;
            EXPECT_LT(length(hub->gtrs - position), 1e-3f) << formula << ", " << name;
            ASSERT_EQ(1, VN_historyUndoRedo(VN_UNDO));
            // There is no frame update after the undo: undoing must itself leave the world
            // positions right.
            EXPECT_LT(length(rim->gtrs - ofSon), 1e-3f) << formula << ", " << name << " undone";
        }
    VN_standaloneRenderer = 1; // no questions
    VN_deleteAll();
    VN_standaloneRenderer = 0;
}

// Formulas add to the user's values, and commands compute from what is seen. Neither may count for the other, whatever
// the formula changes and whichever model has it.
TEST_F(KeptMotion, FormulasStayOutOfTheWayOfEdits)
{
    VN_uniqueNameFlag = 1;     // formulas use the names
    VN_standaloneRenderer = 1; // no questions
    const VN_Vector none = {}, one = {1, 1, 1}, twice = {2, 2, 2}, position = {1, 7, 3}, back = {-1, -7, -3},
                    turn = {0, 0, 1};
    // Made anew in each round. The commands capture the variable by reference, so they find the
    // model of their own round.
    __VN_Model *other = nullptr;
    // The rim must stay in place under each command. The flag tells whether the hub must stay,
    // too; "move alone", for example, takes it elsewhere on purpose.
    const struct {
        const char *name;
        bool leavesHub;
        std::function<void(__VN_Model *)> run;
    } commands[] = {
        {"move alone", false,
         [&](auto *hub) { VN_modelSetTranslation(hub, &position, VN_ONLY_NODE, VN_POINTS_FOLLOW); }},
        {"turn alone", false,
         [&](auto *hub) { VN_modelSetRotation(hub, &turn, VN_ONLY_NODE, VN_POINTS_FOLLOW); }},
        {"scale alone", false,
         [&](auto *hub) { VN_modelSetScaling(hub, &twice, VN_ONLY_NODE, VN_POINTS_FOLLOW); }},
        {"freeze", false, VN_modelFreeze},
        {"cut", true, [&](auto *hub) { VN_modelCut(nodeOf(hub), /*reason=*/nullptr); }},
        {"join another father", true,
         [&](auto *hub) {
             // The cut comes first, then the history notes the new father, and then the hub joins
             // it. Undo has to take back both the cut and the joining.
             VN_modelCut(nodeOf(hub), /*reason=*/nullptr);
             VN_modelSaveHistoryParenting(nodeOf(hub), nodeOf(other), VN_SAVE_JOIN);
             VN_modelCreateParent(nodeOf(other), nodeOf(hub), VN_KEEP_SELECTION);
         }},
        {"move back and forth", true,
         [&](auto *hub) {
             // The two moves add up to zero, so whatever is left over comes from a formula that
             // was counted into one of them.
             VN_modelSafeAddTranslation(hub, &position, /*local=*/0, VN_WHOLE_BRANCH, /*centre=*/0);
             VN_modelSafeAddTranslation(hub, &back, /*local=*/0, VN_WHOLE_BRANCH, /*centre=*/0);
         }},
        {"turn alone while its father is away", false,
         [&](auto *hub) {
             // The hub is turned while its father is displaced. What keeps the rim in place is
             // computed there, and must still hold when the father is back.
             VN_modelSafeAddTranslation(hub->father, &position, /*local=*/0, VN_WHOLE_BRANCH, /*centre=*/0);
             VN_modelSafeAddRotation(hub, &turn, /*local=*/0, VN_ONLY_NODE, /*centre=*/0);
             VN_modelSafeAddTranslation(hub->father, &back, /*local=*/0, VN_WHOLE_BRANCH, /*centre=*/0);
         }},
        {"turn by 0", true,
         [&](auto *hub) { VN_modelSafeAddRotation(hub, &none, /*local=*/0, VN_WHOLE_BRANCH, /*centre=*/0); }},
        {"scale by 1", true,
         [&](auto *hub) { VN_modelSafeAddScaling(hub, &one, VN_ONLY_NODE, /*centre=*/0); }},
    };
    // Compares whole matrices, so turns and scales count as well as places. The reference to an
    // array keeps the size of 4 by 4, which makes the 16 values certain.
    const auto isAt = [](const __VN_Model *model, const float(&former)[4][4]) {
        return std::equal(&former[0][0], &former[0][0] + 16, &model->gmat[0][0],
                          [](float a, float b) { return std::fabs(a - b) < 1e-3f; });
    };
    // Eight formulas, ten commands, two owners and two ways of running give 320 rounds. The scene
    // is emptied after each, so they can't affect one another.
    for (const char *formula : {".etrny += 3", ".etrny *= 2", ".rotz += 30", ".scalx += 1", ".scalx *= 2",
                                ".G.etrny += 3", ".G.etrny = 9", ".G.rotz += 30"})
        for (const auto &command : commands)
            for (const bool ofHub : {true, false})
                for (const bool isOpen : {true, false}) { // false: edits by programs belong to no command
                    // The expectations below are the same lines in all rounds, so this text is
                    // what identifies a failure.
                    const std::string what = (ofHub ? "hub" : "rim") + std::string(formula) + ", " +
                                             command.name + (isOpen ? "" : " without a command");
                    // Different offsets and turns keep the spaces of the three models apart. A
                    // value that is used in the wrong space then gives a visibly wrong matrix.
                    __VN_Model *wheel = show("wheel", nullptr, {1, 1, 1}, {0, 0, 0.8f}),
                               *hub = show("hub", wheel, {1, 2, 3}, {0, 0, 0.1f}),
                               *rim = show("rim", hub, {0, 1, 0}, {0, 0, 0.2f});
                    other = show("other", nullptr, {4, 4, 4}, {0, 0, 0.7f});
                    addFormula((ofHub ? hub : rim)->name + std::string(formula));
                    VN_sceneFrameUpdate(VN_frameCurrent);
                    float ofHubBefore[4][4], ofRimBefore[4][4];
                    // Copied by value, because the commands and updates overwrite the matrices in
                    // the models.
                    VN_matrixCopy(hub->gmat, ofHubBefore);
                    VN_matrixCopy(rim->gmat, ofRimBefore);

                    if (isOpen)
                        vn_historyBeginCommand("Edit");
                    command.run(hub);
                    if (isOpen)
                        vn_historyEndCommand();
                    // Evaluates the formula on top of what the command has stored, which reveals
                    // an offset that was stored by mistake.
                    VN_sceneFrameUpdate(VN_frameCurrent);
                    EXPECT_TRUE(isAt(rim, ofRimBefore)) << what;
                    // Holds at once if the command may move the hub.
                    EXPECT_TRUE(isAt(hub, ofHubBefore) || !command.leavesHub) << what;
                    // Edits without a command may leave nothing to undo; then there is nothing to
                    // compare. Otherwise undo must bring back both models without a frame update.
                    if (VN_historyUndoRedo(VN_UNDO)) {
                        EXPECT_TRUE(isAt(rim, ofRimBefore) && isAt(hub, ofHubBefore)) << what << " undone";
                    }
                    // An undo in a later round mustn't reach the edits of this one.
                    VN_historyDispose();
                    VN_deleteAll();
                }
    VN_standaloneRenderer = 0;
}

TEST_F(KeptMotion, CopiesFromTheAnimationTakeWhatTheirFormulasAddTo)
{
    VN_uniqueNameFlag = 1;
    // The copies shall have materials with formulas of their own instead of sharing the ball's.
    // TearDown() restores these options.
    VN_glbDuplic.materialDup = VN_glbDuplic.materialAnim = 1;
    VN_glbDuplic.materialShr = 0;
    VN_glbDuplic.startFrame = 1;
    VN_glbDuplic.endFrame = 3;
    __VN_Model *ball = show("ball", nullptr, {});
    __VN_Material *material = vn_materialCopyInScene(&VN_defaultMaterial);
    // The formula shows 0.5 as 0.75. A copy that took the shown value and also the formula would
    // come out at 1.
    material->diffuse.green = 0.5f;
    VN_materialAssociate(ball, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    addFormula("MAT " + std::string(material->name) + ".mtdifg += 0.25");

    select(ball);
    VN_duplicateFromAnim(/*step=*/1, /*instance=*/0);
    // Formulas take effect at an update, so the copies' colours are compared after one.
    VN_sceneFrameUpdate(1);
    int count = 0;
    for (const __VN_GrafNode *node = list->first; node; node = node->next)
        if (const __VN_Model *model = vn_modelOf(node)) {
            // Also guards the access to the first material below.
            ASSERT_EQ(1, model->nbMtrl);
            EXPECT_FLOAT_EQ(0.75f, model->mtrl[0]->diffuse.green) << model->name;
            ++count;
        }
    // Frames 1 to 3 in steps of 1 give three copies.
    EXPECT_EQ(4, count) << "the ball, and its copies at three frames";
    VN_standaloneRenderer = 1; // no questions
    VN_deleteAll();
    VN_standaloneRenderer = 0;
}

// Only a part of the film is played here. The copy must move beyond it, too, but distant keys of other objects must not
// make its animation longer.
TEST_F(KeptMotion, AnExpandedInstanceMovesBesideThePlayedFramesToo)
{
    // The first and last of the tested moments, 1 and 25, are outside this range, so keys for the
    // played frames alone wouldn't be enough.
    const int formerStart = std::exchange(VN_frameStart, 10), formerEnd = std::exchange(VN_frameEnd, 12);
    __VN_Model *figure = show("figure", nullptr, {}), *tied = show("tied", figure, {}),
               *fly = show("fly", nullptr, {3, 3, 3});
    animate(fly, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 5}});
    // The planet has nothing to do with the figure. If its last key counted, the copy would get
    // keys for 40000 seconds.
    animate(show("planet", nullptr, {}), VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {40000, 360}});
    ASSERT_TRUE(VN_itemSetConstraint(tied, VN_GRAF_MODEL, fly, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT));
    const __VN_Model *copy = expandedInstanceOf(figure);
    ASSERT_TRUE(copy && copy->son);
    const fcurve *height =
        vn_firstCurve(dict, vn_elementOf(copy->son), VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION);
    ASSERT_NE(nullptr, height);
    // One key per frame from second 0 to second 1, where the fly's keys are, with both ends
    // included: 25 keys at 24 frames per second.
    EXPECT_EQ(int(VN_frameRate) + 1, height->nbKeys);
    for (const int frame : moments) {
        VN_sceneFrameUpdate(frame);
        // The figure and its copy are both at the origin, so their sons can be compared in world
        // space.
        EXPECT_LT(length(copy->son->gtrs - tied->gtrs), 1e-3f) << frame;
    }
    VN_frameStart = formerStart;
    VN_frameEnd = formerEnd;
}

// The goal of a chain's end is in world space, where the master's limb reaches for it.
TEST_F(KeptMotion, TheLimbsOfExpandedInstancesBendAsThoseOfTheirMaster)
{
    __VN_Model *limb = VN_chainCreate({1, 0, 0}, {}), *end = limb;
    // Each joint is added to the end that the last call returned. The loop places them at {3, 1,
    // 0} and {5, 0, 0}, so the limb starts out bent.
    for (int i = 0; i < 2; ++i)
        end = VN_chainAddJoint(end, /*is3D=*/0, VN_BONE_TO_POSITION, {float(3 + 2 * i), float(1 - i), 0},
                               /*length=*/0, VN_IKCNS_NONE);
    ASSERT_TRUE(end);
    animate(end, VN_FCV_MODEL_TRANSLATION_X, {{0, 4}, {1, 2}});
    animate(end, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 2}});
    VN_graflistUnselectAll(list);
    // Two twins are expanded by one command, so that it can be interrupted in between. They stand
    // on either side of the limb and are turned, which puts a goal in world space at a different
    // place for each.
    for (const float position : {-5, 5}) {
        __VN_Model *twin = show("twin", nullptr, {position, 0, 2}, {0, 1, 0});
        twin->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(twin, limb);
        // Adds to the selection, which works because SetUp() has allowed more than one selected
        // model.
        VN_selectGrafnode(list, nodeOf(twin), VN_WHOLE_BRANCH);
    }

    std::vector<VN_Vector> before;
    for (const int frame : moments) {
        VN_sceneFrameUpdate(frame);
        // The end's own place in the world, as the limb is given as both master and instance.
        before.push_back(seenAt(end, limb, limb));
    }
    // If the limb didn't move, the comparisons below would hold for a rigid copy, too.
    EXPECT_GT(length(before.back() - before.front()), 1);
    VN_sceneFrameUpdate(VN_frameCurrent);
    // Lists the models without a father except the limb: the twins before the expansion, and their
    // copies after it.
    const auto roots = [&] {
        std::vector<const __VN_Model *> result;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (const __VN_Model *model = vn_modelOf(node); model && !model->father && model != limb)
                result.push_back(model);
        return result;
    };
    const std::vector<const __VN_Model *> twins = roots();
    gl::qenter(gl::ESCKEY, 1); // interrupts the command before all copies have their keys
    VN_expandInstance(/*all=*/0);
    // Removes what is left of the key press, or the next command might be interrupted as well.
    gl::qreset();
    // Compares the pointers and their order: an interrupted expansion must leave the twins
    // themselves, and no half-finished copies.
    EXPECT_EQ(twins, roots());

    // The selection isn't made again, so the interrupted command must have kept it.
    VN_expandInstance(/*all=*/0);
    ASSERT_EQ(roots().size(), 2);
    for (const __VN_Model *copy : roots()) {
        // The chain is followed down to its last model, which corresponds to the master's end.
        const __VN_Model *copiedEnd = copy;
        while (copiedEnd->son)
            copiedEnd = copiedEnd->son;
        ASSERT_NE(copiedEnd, copy);
        size_t i = 0;
        for (const int frame : moments) {
            VN_sceneFrameUpdate(frame);
            // The end is taken out of the copy's space and put into the limb's. So both copies
            // must match the same points, wherever they stand.
            EXPECT_LT(length(seenAt(copiedEnd, copy, limb) - before[i++]), 1e-2f) << frame;
        }
    }
}

TEST_F(KeptMotion, LimbsOfExpandedInstancesAreCarriedAndStretchedAsThoseOfTheirMaster)
{
    __VN_Model *fly = show("fly", nullptr, {}), *figure = show("figure", nullptr, {}),
               *limb = VN_chainCreate({}, {}),
               *end = VN_chainAddJoint(limb, /*is3D=*/0, VN_BONE_TO_POSITION, {2, 0, 0}, /*length=*/0,
                                       VN_IKCNS_NONE);
    // The limb becomes a part of the figure, so that expanding an instance of the figure copies
    // it.
    VN_modelCreateParent(nodeOf(figure), nodeOf(limb), VN_KEEP_SELECTION);
    animate(fly, VN_FCV_MODEL_TRANSLATION_Y, {{0, 0}, {1, 5}});
    // The fly carries the root of the limb from outside the figure.
    ASSERT_TRUE(VN_itemSetConstraint(limb, VN_GRAF_MODEL, fly, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT));
    // The keys scale the model between the limb and its end, so the distance to the end grows up
    // to threefold.
    animate(end->father, VN_FCV_MODEL_SCALING_X, {{0, 1}, {1, 3}});
    const __VN_Model *copy = expandedInstanceOf(figure);
    ASSERT_TRUE(copy && copy->son);
    for (const int frame : moments) {
        VN_sceneFrameUpdate(frame);
        // Below the copy come the limb, the stretched model and the end. Both figures are at the
        // origin, so world positions can be compared directly.
        EXPECT_LT(length(copy->son->son->son->gtrs - end->gtrs), 1e-3f) << frame;
    }
}

TEST_F(KeptMotion, ACopyIsShownWithAWordOnWhatItLacks)
{
    __VN_Model *bird = show("bird", nullptr, {5, 0, 0}), *head = show("head", nullptr, {}),
               *hat = show("hat", head, {0, 1, 0}), *cap = show("cap", head, {0, 1, 0});
    VN_itemSetConstraint(head, VN_GRAF_MODEL, bird, VN_GRAF_MODEL, VN_REL_DIRECTION_CONSTRAINT);
    // Two models have the same kind of keys, which must be named just once in the message.
    for (__VN_Model *each : {hat, cap})
        animate(each, VN_FCV_NODE_VISIBLE, {{0, 0}, {1, 1}});
    // Without copied keys, those of the hat and cap aren't reported as lacking, since nobody asked
    // for them. With them there are two things to report, and the names are left out.
    const std::pair<int, const char *> cases[] = {
        {0, "Not copied: the constraints of \"head\"."},
        {1, "Not copied: constraints, visibility keys."}}; // with names it wouldn't fit into the status line
    for (const auto &[copiesKeys, lacks] : cases) {
        VN_glbDuplic.transfoAnim = copiesKeys;
        select(head);
        // Capturing starts right before the command and ends before the next capture, as only one
        // can be active at a time.
        testing::internal::CaptureStderr();
        vn_duplicateSelection();
        EXPECT_EQ(testing::internal::GetCapturedStderr(), lacks + std::string("\n"));
    }

    // An empty path is enough here, because the message depends on the relation and not on any
    // motion. Copying of keys is still on from the last case above.
    vn_itemSetPath(bird, VN_GRAF_MODEL, VN_pathNew(VN_SPLINETYPE_LINEAR));
    select(bird);
    testing::internal::CaptureStderr();
    vn_duplicateSelection();
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "The copy follows the path of \"bird\". \"Path to Translation\" frees it.\n");

    __VN_Model *vase = show("vase", nullptr, {});
    VN_edModelSetRevolution(vase, show("contour", nullptr, {}), /*axis=*/nullptr,
                            VN_revolutionDataAllocate());
    __VN_Model *jelly = show("jelly", nullptr, {});
    // The same index is used for both ends, so the relation leads from the jelly to itself.
    const int index = vn_elementOf(jelly)->index;
    VN_elemdictAddCompleteRelation(vn_currentDict(), &VN_RD, index, index, VN_REL_QUICK_STRETCH, /*rule=*/1,
                                   /*position=*/0, VN_QuickStretchCreateData(/*source=*/nullptr));
    __VN_Model *leaf = show("leaf", nullptr, {}), *stem = show("stem", nullptr, {});
    // Fitting needs points to bend and a curve to bend them along, so both models get real shapes.
    VN_modelAddDefinition(leaf, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    VN_modelAddDefinition(stem, VN_MODELTYPE_SPLINE,
                          splineOf(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 9, 0}, {3, 9, 0}}));
    // If the fitting failed, the missing message below would be misleading.
    ASSERT_EQ(1, vn_modelFitToCurve(leaf, stem, /*branch=*/0));
    for (const auto &[model, lacks] :
         {std::pair(vase, "construction"), {jelly, "quick stretch"}, {leaf, "deformation"}}) {
        const std::string name = " of \"" + std::string(model->name) + "\".\n";
        // Each model is copied directly first, and then as an instance that is expanded. A direct
        // copy lacks the feature, whereas an expanded one keeps the shape that it brought about.
        for (const int instance : {0, 1}) {
            select(model);
            testing::internal::CaptureStderr();
            vn_duplicateSelection(/*polygons=*/0, instance);
            // Works on the new instance, which the duplication has left selected. The capture
            // spans both commands, so making the instance must print nothing.
            if (instance)
                VN_expandInstance(/*all=*/0);
            EXPECT_EQ(
                testing::internal::GetCapturedStderr(),
                (instance ? "The copy keeps the present shape" : "Not copied: the " + std::string(lacks)) +
                    name);
        }
    }

    __VN_Model *pin = show("pin", nullptr, {});
    VN_dynaLinkRootToGravity(pin);
    // Two obstacles on one model make one entry in the message. The link to gravity isn't
    // reported.
    for (const char *floor : {"stage", "step"})
        vn_dynaConstraintLink(pin, VN_DYNCONS_OBSTACLE, show(floor, nullptr, {}), VN_OBSTACLE_BOX);
    select(pin);
    testing::internal::CaptureStderr();
    vn_duplicateSelection();
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Not copied: the obstacles of \"pin\".\n");

    light *lamp = VN_newLight(VN_LIGHT_SPOT);
    // The constraint is on the lamp's point of interest, not on the lamp itself, but must be
    // reported under the lamp's name.
    VN_itemSetConstraint(lamp, VN_GRAF_SPOT_INTEREST, pin, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    VN_graflistUnselectAll(list);
    // select() takes models, so the light's node is marked directly. TearDown() frees the lamp and
    // its copy.
    VN_findGlData(list, lamp, VN_GRAF_SPOT)->selected = VN_SELECTED_NODE;
    testing::internal::CaptureStderr();
    vn_duplicateSelection();
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Not copied: the constraints of \"" + std::string(lamp->name) + "\".\n");
}

// The keys of a child are relative to its father.
TEST_F(KeptMotion, ACopyWithTheKeysOfAChildMovesAsThat)
{
    __VN_Model *car = show("car", nullptr, {5, 0, 0}), *seat = show("seat", car, {1, 0, 0}),
               *mirror = show("mirror", car, {0, 1, 0});
    const VN_Vector two = {2, 2, 2};
    // The scale makes the keys differ from places in the world: the seat's key of 1 means x = 5 +
    // 2 * 1 = 7. A copy at the root with the same keys would be at 1.
    VN_modelSetScaling(car, &two, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    animate(seat, VN_FCV_MODEL_TRANSLATION_X, {{0, 1}, {1, 3}});
    // The father is the one expected for the copy. The seat's copy stays in the car if it takes
    // the keys. Without keys, or for the mirror, which has none, it goes to the root.
    const struct {
        __VN_Model *model;
        int copiesKeys;
        const __VN_Model *father;
    } cases[] = {{seat, 1, car}, {seat, 0, nullptr}, {mirror, 1, nullptr}};
    for (const auto &[model, copiesKeys, father] : cases) {
        VN_glbDuplic.transfoAnim = copiesKeys;
        // The previous case has left the scene at the last of the moments.
        VN_sceneFrameUpdate(VN_frameCurrent);
        select(model);
        vn_duplicateSelection();
        const __VN_Model *copy = selected();
        ASSERT_TRUE(copy && copy != model);
        EXPECT_EQ(father, copy->father) << model->name << copiesKeys;
        for (const int frame : moments) {
            // A copy without keys stands still, so it can match the moving seat only at the frame
            // where it was made.
            if (model == seat && !copiesKeys && frame != VN_frameCurrent)
                continue;
            VN_sceneFrameUpdate(frame);
            EXPECT_LT(length(copy->gtrs - model->gtrs), 1e-4f) << model->name << " at " << frame;
        }
    }
}

// Keys of positions are on paths. The arm's path is a part of the robot; the cart's path isn't.
TEST_F(KeptMotion, ACopiedBranchMovesOnItsOwnPaths)
{
    VN_glbDuplic.transfoAnim = 1;
    __VN_Model *robot = show("robot", nullptr, {-5, 0, 0}), *arm = show("arm", robot, {0, 4, 0}),
               *cart = show("cart", robot, {}), *rail = VN_pathNew(VN_SPLINETYPE_LINEAR);
    const VN_Vector start = {}, end = {0, 0, 9}, away = {5, 1, 2};
    // Each point is inserted at the front, so the end goes in first for the path to begin at the
    // start.
    for (const VN_Vector *point : {&end, &start})
        VN_splineAddPoint(static_cast<VN_Spline *>(rail->definition), /*index=*/0, point);
    vn_itemFollowPath(cart, VN_GRAF_MODEL, rail, /*start=*/1, /*end=*/30, /*newTiming=*/true);
    // Saving a key uses the current frame, which is why the global is set here. The arm gets x = 1
    // at frame 1 and x = 20 at frame 20.
    for (const int frame : {1, 20}) {
        VN_frameCurrent = frame;
        arm->trans.x = float(frame);
        VN_savekeyObjectAll(arm);
    }

    __VN_Model *original = robot;
    // The second round shows that the first copy has a path of its own that can be copied in turn.
    for (const char *what : {"a copy", "a copy of the copy"}) {
        select(original);
        vn_duplicateSelection();
        // selected() gives a const model, but the copy has to be moved.
        auto *copy = const_cast<__VN_Model *>(selected());
        ASSERT_TRUE(copy && copy != original) << what;
        // The copy is moved as a whole. A part on its own path goes along, while one on a shared
        // path in the world doesn't.
        const VN_Vector position = original->trans + away;
        VN_modelSetTranslation(copy, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        for (const int frame : moments) {
            VN_sceneFrameUpdate(frame);
            // Original and copy are walked in step, which relies on the sons being copied in the
            // same order. The expected distance is zero for a part on the rail, and the full shift
            // for the others.
            for (const __VN_Model *part = original->son, *same = copy->son; part;
                 part = part->brother, same = same->brother)
                EXPECT_LT(length(same->gtrs - part->gtrs - (part->path == rail ? VN_Vector{} : away)), 1e-4f)
                    << what << ": " << part->name << " at " << frame;
        }
        original = copy;
    }
}

// The path may be listed before or behind the model, and belong to a group.
TEST_F(KeptMotion, AModelThatIsCopiedWithItsPathFollowsTheCopy)
{
    VN_glbDuplic.transfoAnim = 1;
    const VN_Vector start = {}, end = {0, 0, 9}, away = {5, 1, 2};
    // The three cases are: cart listed first, rail listed first, and rail in a group that is
    // selected in its place.
    for (const auto &[isFirst, isInGroup] : {std::pair(false, false), {true, false}, {false, true}}) {
        // The variables are initialised in this order, so the cart enters the scene before the
        // rail, unless the rail shall be first. Then it is made just below.
        __VN_Model *group = isInGroup ? show("tracks", nullptr, {}) : nullptr,
                   *cart = isFirst ? nullptr : show("cart", nullptr, {}),
                   *rail = VN_pathNew(VN_SPLINETYPE_LINEAR);
        cart = cart ? cart : show("cart", nullptr, {});
        for (const VN_Vector *point : {&end, &start})
            VN_splineAddPoint(static_cast<VN_Spline *>(rail->definition), /*index=*/0, point);
        vn_itemFollowPath(cart, VN_GRAF_MODEL, rail, /*start=*/1, /*end=*/30, /*newTiming=*/true);
        if (isInGroup)
            VN_modelCreateParent(nodeOf(group), nodeOf(rail), VN_KEEP_SELECTION);

        // Selects the cart together with its rail, or with the group that holds it, and duplicates
        // both in one command. Returns the cart's copy, or null if no selected model has a path.
        const auto copyBoth = [&](bool asInstance) {
            select(cart);
            VN_selectGrafnode(list, nodeOf(isInGroup ? group : rail), VN_WHOLE_BRANCH);
            vn_duplicateSelection(/*polygons=*/0, asInstance);
            __VN_Model *copy = nullptr;
            // After the command the copies are selected. A rail or group has no path itself, so
            // having one identifies the cart's copy.
            for (__VN_GrafNode *node = list->first; node; node = node->next)
                if (__VN_Model *model = vn_modelOf(node); model && node->selected && model->path)
                    copy = model;
            return copy;
        };
        const __VN_Model *instance = copyBoth(/*asInstance=*/true);
        ASSERT_TRUE(instance && instance != cart);
        EXPECT_EQ(rail, instance->path) << "an instance of a curve is no path";

        // A cart copied alone would cause a message about the path that it still follows. Here the
        // path is copied too, so nothing may be printed.
        testing::internal::CaptureStderr();
        const __VN_Model *copy = copyBoth(/*asInstance=*/false);
        EXPECT_EQ("", testing::internal::GetCapturedStderr());
        ASSERT_TRUE(copy && copy != cart && copy->path != rail);
        // Moving the copied rail must take the copied cart along, which proves that the cart
        // really follows it.
        VN_modelSetTranslation(copy->path, &away, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        for (const int frame : moments) {
            VN_sceneFrameUpdate(frame);
            EXPECT_LT(length(copy->gtrs - cart->gtrs - away), 1e-4f) << isFirst << " at " << frame;
        }
    }
}

// A door gets its hinge after it was animated.
TEST_F(KeptMotion, AMovedCentreLeavesTheModelOnItsWay)
{
    // Models here need points, because the test watches a corner and not the centre, which is the
    // very thing that the command moves.
    const auto solid = [&](const char *name, __VN_Model *father, VN_Vector position, VN_Vector turn = {}) {
        __VN_Model *model = show(name, father, position, turn);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 2, 3}, {-1, -2, -3}));
        return model;
    };
    // Each model moves in another way: the cupboard and drawer by keys inside a turning and scaled
    // room, the door on a path in the cupboard, the fly on a path at the root, and the moth on a
    // path outside its father. The car gets a drawn path later.
    __VN_Model *room = show("room", nullptr, {1, 2, 3}, {0, 0, 1}),
               *cupboard = solid("cupboard", room, {5, 0, 0}),
               *drawer = solid("drawer", cupboard, {0, 1, 0}, {0.5f, 0, 0}),
               *door = solid("door", cupboard, {}), *fly = solid("fly", nullptr, {}),
               *moth = solid("moth", nullptr, {}), *lamp = show("lamp", nullptr, {3, 0, 1}, {0, 0, 1}),
               *car = solid("car", nullptr, {});
    room->scal = {2, 2, 2};
    animate(room, VN_FCV_MODEL_ROTATION_Z, {{0, 0}, {1, 90}});
    animate(cupboard, VN_FCV_MODEL_TRANSLATION_X, {{0, 5}, {1, 9}});
    animate(drawer, VN_FCV_MODEL_TRANSLATION_Z, {{0, 0}, {1, 3}});
    // Saves the positions as keys at the tested frames themselves, so the models have known places
    // there.
    for (const int frame : moments) {
        VN_frameCurrent = frame;
        door->trans = {0, float(frame), 1};
        fly->trans = moth->trans = {float(frame), 0, 1};
        for (__VN_Model *model : {door, fly, moth})
            VN_savekeyObjectAll(model);
    }
    VN_modelCreateParent(nodeOf(lamp), nodeOf(moth), VN_KEEP_SELECTION); // its path stays outside
    // Returns one corner per model and frame, frame by frame. Lists are comparable only if they
    // were made for the same models in the same order.
    const auto seen = [&](const std::vector<__VN_Model *> &models) {
        std::vector<VN_Vector> corners;
        for (const int frame : moments) {
            VN_sceneFrameUpdate(frame);
            for (__VN_Model *model : models)
                VN_modelGetPnt(model, /*index=*/0, &corners.emplace_back());
        }
        // Also sets the current frame, so the next command edits in the middle of the motion,
        // where the models are away from their first keys.
        VN_sceneFrameUpdate(VN_frameCurrent = moments[1]);
        return corners;
    };
    // Lists of different lengths count as different.
    const auto isSame = [](const std::vector<VN_Vector> &a, const std::vector<VN_Vector> &b) {
        return std::ranges::equal(a, b, [](VN_Vector p, VN_Vector q) { return length(p - q) < 1e-3f; });
    };

    Pointer pointer;
    // Moves the centre by a typed 4 along X and leaves the selection on that node alone, without
    // its sons.
    const auto moveCentre = [&](__VN_Model *model) {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, nodeOf(model), VN_ONLY_NODE);
        const VN_Vector typed = {4, 0, 0};
        // Lives until the end of the lambda, so the whole edit becomes one step of the history.
        const OneCommand command;
        VN_doTrans(&pointer.view, VN_ONLY_X, /*centre=*/1, &typed, '+');
    };
    const std::vector<__VN_Model *> all = {cupboard, drawer, door, fly, moth};
    const std::vector<VN_Vector> before = seen(all);
    for (__VN_Model *model : all) {
        const VN_Vector centre = model->gtrs;
        moveCentre(model);
        // If the centre hadn't moved, unchanged corners would prove nothing.
        EXPECT_GT(length(model->gtrs - centre), 1) << model->name;
        // Checks all models, not just the edited one: the drawer and door are sons of the cupboard
        // and mustn't be dragged along when its centre moves.
        EXPECT_TRUE(isSame(seen(all), before)) << model->name;
        // Also gives the next model the original scene to start from.
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        EXPECT_TRUE(isSame(seen(all), before)) << model->name << ", undone";
    }

    // A drawn path stays, and the model takes its new place on it.
    __VN_Model *road = VN_modelGetNode(VN_splineCopy(static_cast<VN_Spline *>(fly->path->definition)),
                                       VN_MODELTYPE_SPLINE, "pathway");
    VN_graflistAddData(list, road, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The road has its own copy of the fly's curve, so the edit below can't disturb the fly. The
    // car runs along it from the first to the last of the moments.
    vn_itemFollowPath(car, VN_GRAF_MODEL, road, moments[0], moments[2], /*newTiming=*/true);
    std::vector<VN_Vector> raised = seen({car});
    moveCentre(car);
    // The centre has to stay on the drawn path, so it can't move 4 ahead in the model. Instead the
    // shape shifts by 4 the other way.
    for (VN_Vector &corner : raised)
        corner.x -= 4;
    EXPECT_TRUE(isSame(seen({car}), raised));
}
