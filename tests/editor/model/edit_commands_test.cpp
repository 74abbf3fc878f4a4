// Commands on selected or picked models: joining, cutting, tagging, marking edges

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <set>

#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/texture2d.h"
#include "core/matter/udf.h"
#include "core/model/delete_all.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/tag_points.h"
#include "core/model/transform.h"
#include "core/model/unsaved.h"
#include "core/system/manipulation.h"
#include "core/system/process.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "dialogs/delete_one.h"
#include "dialogs/delete_several.h"
#include "dialogs/duplicate_from_animation.h"
#include "dialogs/duplication_options.h"
#include "dialogs/named_selection.h"
#include "dialogs/prefix.h"
#include "dialogs/repetitive_transformation.h"
#include "dialogs/set_named_selection.h"
#include "dialogs/undo_setup.h"
#include "editor/anim/plot_commands.h"
#include "editor/database/scenefile.h"
#include "editor/kinematics/dynamic_link_commands.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate.h"
#include "editor/model/history_dialog.h"
#include "editor/model/named_selection_dialogs.h"
#include "editor/motion/commands.h"
#include "editor/spreadsheet/sheet.h"
#include "samples/scene_maker.h"
#include "tests/database/current_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/view/pointer.h"
#include "tests/formula.h"
#include "tests/one_command.h"

namespace
{

// Runs editor commands on small scenes of cubes and checks what they leave in the models, in the
// selection, in the text on stderr and in the history. A test usually builds its scene with
// make(), chooses with select(), then calls a command, for picks with the event from click(). The
// commands work on the global list and history, so each selection has to be set just before the
// command that needs it, and global settings that a test changes have to be put back.
struct EditCommands : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        // Off during these tests and on again in TearDown. DuplicatesAndInstancesHangUnderANewNull
        // turns it on for itself, as it compares the names of copies.
        VN_uniqueNameFlag = 0;
        pointer.emplace();
        list->multiSelect = 1;
    }
    void TearDown() override
    {
        // EXPECT_STREQ takes two null pointers as equal, so this passes only if no fault is
        // returned. It comes first, while the scene is still as the test left it.
        EXPECT_STREQ(vn_sceneFault(), nullptr);
        // The history is emptied while the scene still exists, before the materials and the base
        // class's scene are cleared.
        VN_historyDispose();
        pointer.reset();
        // Collects the models that are still in the list, before CurrentScene::TearDown runs.
        // Nodes of another type are passed over, because their data is no model.
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->type == VN_GRAF_MODEL)
                models.push_back(vn_modelOf(node));
        disposeMaterials();
        CurrentScene::TearDown();
        VN_uniqueNameFlag = 1;
    }

    // The corners of the cube are at 1 and -1 on each axis, and x moves the model, not its points:
    // with x = 2, bmax.x stays 1. The node is added unselected, so a test has to call select()
    // before a command can work on it.
    __VN_Model *make(const char *name, float x = 0)
    {
        __VN_Model *model = VN_modelAllocate(name);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
        const VN_Vector position = {x, 0, 0};
        VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return model;
    }
    // Searches the list anew on each call. The result is null once the model is deleted, which
    // some tests use as their check, so it may be dereferenced only while the model is in the
    // list.
    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }
    // Replaces the selection, and an empty vector just clears it. Each model is marked as a single
    // node, without its branch; tests that need the branch set VN_SELECTED_HEAD themselves. All
    // given models must be in the list, as the node is dereferenced.
    void select(const std::vector<__VN_Model *> &selected)
    {
        VN_graflistUnselectAll(list);
        for (__VN_Model *model : selected)
            nodeOf(model)->selected = VN_SELECTED_NODE;
    }
    // A null model means that nothing is under the pointer. The returned event lies inside the
    // fixture's pointer, so it may not be used after pointer.reset(). What is under the pointer
    // stays set until the next click.
    VN_Event *click(int button, __VN_Model *under)
    {
        Pointer::under = under ? nodeOf(under) : nullptr;
        pointer->event.code = button;
        return &pointer->event;
    }

    // Gives one character per point, '1' for a tagged one. The loop has no count of its own: it
    // ends at the first index for which the getter returns 0, so a cube gives eight characters.
    static std::string tags(__VN_Model *model)
    {
        std::string text;
        int16_t on = 0;
        for (int i = 0; VN_ctrlVertexGetSetTagged(model, i, /*get=*/1, &on); ++i)
            text += on ? '1' : '0';
        return text;
    }

    // Optional so that a test can end the simulated pointer before it makes a PresentUser, and
    // start a new one afterwards.
    std::optional<Pointer> pointer;
};

// The left button makes the picked model a son of the selected one, and the middle button makes it
// the father of all selected ones. Each step builds on the hierarchy that the former one left, so
// their order matters.
TEST_F(EditCommands, JoinModelsAndCutThem)
{
    __VN_Model *a = make("a", 1), *b = make("b", 2), *c = make("c", 3);
    select({b, c});
    VN_doFather(click(gl::LEFTMOUSE, a)); // a model can't have two fathers
    EXPECT_EQ(a->father, nullptr);
    VN_doFather(click(gl::MIDDLEMOUSE, a));
    EXPECT_EQ(b->father, a);
    EXPECT_EQ(c->father, a);
    EXPECT_FLOAT_EQ(c->gtrs.x, 3);
    // The world position stays at 3, so relative to the father at 1 it becomes 3 - 1 = 2. The undo
    // below has to bring back the 3.
    EXPECT_FLOAT_EQ(c->trans.x, 2);

    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1); // both at once
    EXPECT_EQ(b->father, nullptr);
    EXPECT_EQ(c->father, nullptr);
    EXPECT_FLOAT_EQ(c->trans.x, 3);
    // The steps below need b and c under their father again.
    EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);

    select({b});
    VN_doFather(click(gl::LEFTMOUSE, c)); // tells that they are in the same hierarchy

    select({a}); // with its branch
    // The selected model has no father from which it could be cut. The command must say so and
    // must not cut its sons instead.
    testing::internal::CaptureStderr();
    VN_cutSelected();
    EXPECT_NE("", testing::internal::GetCapturedStderr());
    EXPECT_EQ(b->father, a);

    select({b});
    VN_cutSelected();
    EXPECT_EQ(b->father, nullptr);
    EXPECT_EQ(c->father, a);

    // Without a selection, a null becomes the father of the whole hierarchy.
    select({});
    // The picked model is a son of a, yet the new null goes above a, the top of its hierarchy.
    VN_doFather(click(gl::LEFTMOUSE, c));
    ASSERT_NE(a->father, nullptr);
    EXPECT_STREQ(a->father->name, "null");
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(a->father, nullptr);
    // The three cubes are left: the undo has to take the node of the null out of the list, not
    // only break the link.
    EXPECT_EQ(list->byData.size(), 3u) << "the null went with the undo";
}

// A command has the user's values. What formulas add to them, or set in the world, must not be missing afterwards.
TEST_F(EditCommands, JoinAndCutModelsThatFormulasPlace)
{
    // "ball" joins the cart itself. "rider" is the son of the horse that joins it, so its formulas
    // are on a model below the one that the command changes.
    for (const std::string name : {"ball", "rider"}) {
        __VN_Model *cart = make("cart", 1), *placed = make(name.c_str(), 2), *joined = placed;
        if (name == "rider") {
            joined = make("horse", 2);
            VN_modelCreateParent(nodeOf(joined), nodeOf(placed), VN_KEEP_SELECTION);
        }
        // The first formula sets the world X to 4, whatever the father is. The second adds 2 to
        // the user's Y, which is 0. If a command kept the 2 as the user's value, the next
        // evaluation would add to it again and give 4.
        for (const char *text : {".G.etrnx = 4", ".etrny += 2"})
            addFormula(name + text);
        VN_sceneFrameUpdate(VN_frameCurrent);
        select({joined});
        // Only the father may differ between the steps: the placed model has to stay at X = 4 and
        // Y = 2 in the world. The values are captured by copy, and the name and step are added to
        // a failure, since both passes share these lines.
        const auto expectPlace = [=](const char *after, const __VN_Model *father) {
            EXPECT_EQ(joined->father, father) << name << " after " << after;
            EXPECT_FLOAT_EQ(placed->gtrs.x, 4) << name << " after " << after;
            EXPECT_FLOAT_EQ(placed->gtrs.y, 2) << name << " after " << after;
        };
        expectPlace("start", nullptr);
        // The test itself doesn't update the frame after the command, so the place is checked as
        // the command and its end leave it.
        inOneCommand([&] { VN_doFather(click(gl::MIDDLEMOUSE, cart)); });
        expectPlace("Parent", cart);

        select({joined});
        inOneCommand(VN_cutSelected);
        expectPlace("Cut", nullptr);
        VN_historyUndoRedo(VN_UNDO);
        expectPlace("undo", cart);
    }
    // Set only around the deletion and then put back to 0, because it is global and later tests do
    // need the questions.
    VN_standaloneRenderer = 1; // no questions
    VN_deleteAll();
    VN_standaloneRenderer = 0;
}

// Formulas read the pole's place relative to its parent.
TEST_F(EditCommands, TellWhatRegroupingChanges)
{
    __VN_Model *tent = make("tent"), *pole = make("pole", 2), *echo = make("echo", 3), *peg = make("peg", 4);
    addFormula("echo.etrny = pole.etrnx");
    // Runs one command and returns all that it wrote to stderr, so that a message too many fails a
    // comparison just as a wrong one does.
    const auto told = [](const std::function<void()> &command) {
        testing::internal::CaptureStderr();
        command();
        return testing::internal::GetCapturedStderr();
    };
    select({pole});
    EXPECT_EQ(told([&] { VN_doFather(click(gl::MIDDLEMOUSE, tent)); }),
              "Formulas now read \"pole\" relative to \"tent\".\n");

    const int cells[3] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    // The peg joins before the lattice is put around the tent and its whole branch. Cutting the
    // sons therefore changes a shape as well as what the formula reads, and the one text must tell
    // both.
    VN_modelCreateParent(nodeOf(tent), nodeOf(peg), VN_KEEP_SELECTION);
    vn_modelPutIntoLattice(tent, /*branch=*/true, vn_latticeAround(tent, /*branch=*/true, cells, kinds));
    select({pole, peg}); // one message for all
    EXPECT_EQ(told(VN_cutSelected),
              "\"peg\" has its own shape again.\nFormulas now read \"pole\" relative to the world.\n");

    // The first model is the constrained one, so the pole now takes its orientation from the tent.
    // The scaling of 2 gives the first freeze something to do.
    VN_itemSetConstraint(pole, VN_GRAF_MODEL, tent, VN_GRAF_MODEL, VN_REL_ORIENTATION_CONSTRAINT);
    const VN_Vector size = {2, 2, 2};
    VN_modelSetScaling(pole, &size, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_sceneFrameUpdate(VN_frameCurrent);
    select({pole});
    // A frozen scaling leaves the centre around which it turns.
    EXPECT_EQ(told([] { vn_freezeSelection(VN_FREEZE_SCALING); }), "\n");
    // Only the beginning is compared, so other lines may follow the one about the constraint.
    EXPECT_TRUE(told([] {
                    vn_freezeSelection(VN_FREEZE_TRANSLATION);
                }).starts_with("Constrained \"pole\" may differ in other frames.\n"));

    // Here the joining model is the one that has the formula, not the one that is read, so the
    // text speaks of its keys instead of formulas.
    select({echo}); // its own formula reads another model
    EXPECT_EQ(told([&] { VN_doFather(click(gl::MIDDLEMOUSE, tent)); }),
              "Keys of \"echo\" are now relative to \"tent\".\n");
    // The lattice and the formula are removed by hand before the scene is torn down.
    VN_modelRemoveLattice(tent, /*branch=*/1, /*updateDependents=*/1);
    __VN_Elem *elem = vn_elementOf(echo);
    VN_edRemoveElemExpressions(dict, elem, chapters::models, elem->index);
}

// The new father is constrained to one of the models that join it.
TEST_F(EditCommands, TellOfACycleAmongThoseThatJoin)
{
    // a takes its position from c. Once c is below a, each would depend on the other, while b and
    // d have no part in it.
    __VN_Model *a = make("a", 1), *b = make("b", 2), *c = make("c", 3), *d = make("d", 4);
    ASSERT_TRUE(VN_itemSetConstraint(a, VN_GRAF_MODEL, c, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT));
    const auto told = [&](std::initializer_list<__VN_Model *> sons) {
        select(sons);
        testing::internal::CaptureStderr();
        VN_doFather(click(gl::MIDDLEMOUSE, a));
        return testing::internal::GetCapturedStderr();
    };
    // First a son that closes no cycle, then two sons of which only c closes one. This shows that
    // each joining model is looked at, not just the first or the last.
    EXPECT_EQ(told({b}).find("cycle"), std::string::npos);
    EXPECT_NE(told({c, d}).find("cycle"), std::string::npos);
    // The cycle is told but not refused: c has joined all the same.
    EXPECT_EQ(c->father, a);
}

// Models can inherit the colours of the group that they join.
TEST_F(EditCommands, TellWhoLooksDifferentBelowAFather)
{
    __VN_Material *red = newMaterial("red", {1, 0, 0}, /*shine=*/0),
                  *blue = newMaterial("blue", {0, 0, 1}, /*shine=*/0);
    __VN_LclMap *label = VN_textureAllocate();
    VN_graflistAddData(list, label, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    // isTold says whether the son looks different after joining. A bare son takes on the father's
    // red, and a blue one keeps its blue. The father's label, however, reaches even a son that has
    // a material of its own.
    const struct {
        const char *what;
        __VN_Material *ofFather, *ofSon;
        bool isFatherLabelled, isTold;
    } cases[] = {{"both are bare", nullptr, nullptr, false, false},
                 {"a bare one below a red one", red, nullptr, false, true},
                 {"a blue one below a red one", red, blue, false, false},
                 {"a blue one below a labelled one", red, blue, true, true}};
    for (const auto &[what, ofFather, ofSon, isFatherLabelled, isTold] : cases) {
        __VN_Model *father = make("father"), *son = make("son"), *top = make("top");
        // Without a shape, the model that joins can't look different itself, so the message has to
        // come from a search through its branch.
        VN_modelDeleteDefinition(top, VN_ALL_DEFINITIONS); // only its son is visible
        VN_modelCreateParent(nodeOf(top), nodeOf(son), VN_KEEP_SELECTION);
        if (ofFather)
            VN_materialAssociate(father, ofFather, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
        if (ofSon)
            VN_materialAssociate(son, ofSon, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
        if (isFatherLabelled) {
            vn_textureLink(&father->txt, &father->gTxt, &father->nbTxt, label);
            VN_edModelSetGTexture2D(father, label);
        }
        select({top});
        testing::internal::CaptureStderr();
        VN_doFather(click(gl::MIDDLEMOUSE, father));
        // Both sides are truth values, so a message where none is due fails as well as one that
        // doesn't come.
        EXPECT_EQ(testing::internal::GetCapturedStderr().find("looks different below") != std::string::npos,
                  isTold)
            << what;
        // The models are joined in all four cases: the message doesn't stop the command.
        ASSERT_EQ(top->father, father);
    }
}

// The joint is selected, and its children are picked one after the other.
TEST_F(EditCommands, GiveAJointAllItsChildren)
{
    // The selection must outlast the first pick whether several nodes can be selected at once or
    // only one. Nothing is selected again between the two picks, so a joint that lost its
    // selection would not get its second child.
    for (const int several : {0, 1}) {
        list->multiSelect = int16_t(several);
        __VN_Model *root = VN_chainCreate({}, {});
        VN_chainAddJoint(root, /*is3D=*/1, VN_BONE_BY_ANGLES, {}, 5, VN_IKCNS_NONE);
        __VN_Model *joint = root->son, *a = make("a", 1), *b = make("b", 2);
        VN_graflistUnselectAll(list);
        // Selected by the list's own function here, since select() writes the state directly and
        // doesn't look at multiSelect.
        VN_selectGrafnode(list, nodeOf(joint), VN_ONLY_NODE);
        for (__VN_Model *child : {a, b}) {
            VN_doFather(click(gl::LEFTMOUSE, child));
            EXPECT_EQ(child->father, joint) << child->name << several;
        }
    }
}

TEST_F(EditCommands, RefuseACurveAsItsOwnPath)
{
    VN_Spline *spline = VN_splineAllocate();
    // nbKey is the number of points so far, so each point is appended behind the last one.
    for (const VN_Vector &point : {VN_Vector{0, 0, 0}, {9, 0, 0}})
        VN_splineAddPoint(spline, spline->nbKey, &point);
    __VN_Model *curve = VN_modelAllocate("curve");
    VN_modelAddDefinition(curve, VN_MODELTYPE_SPLINE, spline);
    VN_graflistAddData(list, curve, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The curve is both the selected model and the picked one. As path or as trajectory, it would
    // have to follow itself, so both picks must leave it without one.
    select({curve});
    vn_pickPath(click(gl::LEFTMOUSE, curve));
    EXPECT_FALSE(curve->path);
    vn_pickTrajectory(click(gl::LEFTMOUSE, curve));
    EXPECT_FALSE(vn_explicitPath(vn_elementOf(curve)));
}

TEST_F(EditCommands, TagThePointsOfAllShapes)
{
    __VN_Model *model = make("a"), *hidden = make("b");
    // A second shape with the same eight points. It gets a copy of the mesh, so its tags are
    // stored apart from those of the first and have to be changed, too.
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCopy(static_cast<VN_Mesh *>(model->data[0])));
    select({model, hidden});
    // It stays selected but isn't displayed, so the command must leave its points untagged.
    nodeOf(hidden)->display = VN_SHOW_HIDDEN;
    int16_t on = 1;
    // With get = 0 the value is written. Only the point with index 2 is tagged, so 00100000 has to
    // become 11011111 by the inversion.
    VN_ctrlVertexGetSetTagged(model, 2, /*get=*/0, &on);

    VN_tagInverse();
    EXPECT_EQ(tags(model), "11011111");
    EXPECT_EQ(tags(hidden), "00000000");
    for (int i = 0; i < 8; ++i)
        EXPECT_EQ(static_cast<VN_Mesh *>(model->data[1])->vertices[i].flags & VN_VERTEX_TAGGED, i != 2) << i;
    // The undo below can only bring the tags back because saveHistory is set.
    VN_tagClear(/*saveHistory=*/1);
    EXPECT_EQ(tags(model), "00000000");
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(tags(model), "11011111");
}

TEST_F(EditCommands, TagTheLatticeInPlaceOfWhatItBends)
{
    __VN_Model *model = make("a");
    select({model});
    // The box from -1 to 1 fits exactly around the cube.
    VN_Lattice *lattice = VN_latticeInitialize(2, 2, 3, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                               VN_LATINTERP_LINEAR, {-1, -1, -1}, {1, 1, 1});
    VN_modelAddILattice(model, /*branch=*/0, 0, lattice);
    VN_tagAll();
    // The points of the cube stay untagged while the object counts as tagged, so the tags must be
    // on the lattice. The undo has to take them away there.
    EXPECT_EQ(tags(model), "00000000");
    EXPECT_TRUE(VN_objectIsTagged(model));
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_FALSE(VN_objectIsTagged(model));
}

TEST_F(EditCommands, FreezeWhatIsSelectedInOneStep)
{
    __VN_Model *a = make("a", 1), *b = make("b", 2);
    select({a, b});
    // The translation goes into the points: the box of b ends at 1 + 2 = 3 and its own translation
    // becomes 0. A single undo must give both models their former values.
    vn_freezeSelection(VN_FREEZE_TRANSLATION);
    EXPECT_FLOAT_EQ(a->trans.x, 0);
    EXPECT_FLOAT_EQ(b->trans.x, 0);
    EXPECT_FLOAT_EQ(b->bmax.x, 3);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_FLOAT_EQ(a->trans.x, 1);
    EXPECT_FLOAT_EQ(b->trans.x, 2);
    EXPECT_FLOAT_EQ(b->bmax.x, 1);
}

TEST_F(EditCommands, FreezeLeavesInstancesWhereTheyAre)
{
    const VN_Vector scaling = {2, 2, 2}, turn = {0.3f, 0.5f, 0.7f}, position = {5, 6, 7}, aside = {-4, 0, 1};
    // Each kind gets a master and an instance of its own, so what one freeze changed can't
    // influence the next.
    for (const int kind : {VN_FREEZE_ALL, VN_FREEZE_SCALING, VN_FREEZE_ROTATION, VN_FREEZE_TRANSLATION}) {
        __VN_Model *master = make("master"), *instance = VN_modelAllocate("instance");
        VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        instance->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(instance, master);
        VN_modelSetState(master, &scaling, &turn, &position);
        // The vectors are used again for other purposes: the position serves as rotation and the
        // other offset as translation. What matters is only that the instance stands differently
        // from its master.
        VN_modelSetState(instance, &scaling, &position, &aside);
        // Computes where the instance shows the first corner of its master: the master's point by
        // the instance's matrix. The shape is read anew on each call, because a freeze changes the
        // points, and the matrix of the instance has to make up for that.
        const auto shown = [&] {
            VN_Vector corner = static_cast<VN_Mesh *>(master->definition)->vertices[0].position;
            VN_vectorMultiplyMatrix(&corner, instance->gmat, &corner, 1);
            return corner;
        };
        const VN_Vector before = shown();
        select({instance}); // it has no points to be changed
        vn_freezeSelection(kind);
        EXPECT_LT(length(shown() - before), 1e-4f) << kind;
        select({master});
        vn_freezeSelection(kind);
        EXPECT_LT(length(shown() - before), 1e-4f) << kind;
        // The undo has to restore the master's points and the instance's matrix together. With
        // only one of them, the shown corner would move.
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_LT(length(shown() - before), 1e-4f) << kind;
    }
}

// If the signs of the master's size change, the models below it are turned about other axes.
TEST_F(EditCommands, FreezeLeavesWhatIsMirroredAsItIsSeen)
{
    const VN_Vector even = {1, 1, 1}, none = {}, turn = {0.3f, 0.5f, 0.7f}, position = {5, 6, 7};
    // Each case has one negative size, either on the master or on the instance, so that side
    // mirrors: {2, 2, -2} has the product -8. The turn is on the son in the first three cases and
    // on the master in the last two.
    const struct {
        VN_Vector ofMaster, ofInstance, turnOfMaster, turnOfSon;
    } cases[] = {{{1, 1, 1}, {-1, 2, 1}, none, turn},
                 {{2, 2, 2}, {1, 1, -1}, none, turn},
                 {{-1, 1, 1}, {1, 1, 1}, none, turn},
                 {{2, 2, 2}, {-1, 1, 1}, turn, none},
                 {{2, 2, -2}, {1, 1, 1}, turn, none}};
    for (const auto &[ofMaster, ofInstance, turnOfMaster, turnOfSon] : cases)
        for (const int kind : {VN_FREEZE_ALL, VN_FREEZE_SCALING, VN_FREEZE_ROTATION, VN_FREEZE_TRANSLATION}) {
            __VN_Model *master = make("master"), *son = make("son"), *instance = VN_modelAllocate("instance");
            VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            instance->role = VN_ALGO_INSTANCE;
            VN_instSetRelation(instance, master);
            VN_modelCreateParent(nodeOf(master), nodeOf(son), VN_KEEP_SELECTION);
            VN_modelSetState(son, &even, &turnOfSon, &position);
            VN_modelSetState(master, &ofMaster, &turnOfMaster, &position);
            VN_modelSetState(instance, &ofInstance, &turn, &none);
            // The instance has no sons in the list, so the master's branch is expanded for a
            // moment and placed as the instance is. The point goes through the matrix of the
            // expanded son. Its three different coordinates let a swapped axis or a changed sign
            // show. The expansion has to be freed after its matrix was used.
            const auto shown = [&] {
                __VN_Model *expansion =
                    VN_modelExpandAllWithoutGeometry(master, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
                VN_expandCopyInfoFromInstance(instance, expansion);
                VN_Vector corner = {1, 2, 3};
                VN_vectorMultiplyMatrix(&corner, expansion->son->gmat, &corner, 1);
                VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
                return corner;
            };
            const VN_Vector before = shown();
            select({master});
            vn_freezeSelection(kind);
            EXPECT_LT(length(shown() - before), 1e-4f) << kind << " " << ofMaster.x << " " << ofInstance.x;
        }
}

// With "transform hierarchies" on, the points of selected sons change already with their father.
TEST_F(EditCommands, UndoGivesSelectedSonsTheirPointsBack)
{
    // A global setting, put back to 0 at the end of the test.
    VN_glbManip.hierarchyManip = 1;
    __VN_Model *father = make("father"), *son = make("son"), *grandson = make("grandson");
    VN_modelCreateParent(nodeOf(father), nodeOf(son), VN_KEEP_SELECTION);
    VN_modelCreateParent(nodeOf(son), nodeOf(grandson), VN_KEEP_SELECTION);
    const VN_Vector size = {2, 3, 2}, turn = {0.3f, 0.5f, 0.7f}, position = {5, 6, 7};
    for (__VN_Model *model : {father, son, grandson})
        VN_modelSetState(model, &size, &turn, &position);
    select({father, son, grandson});
    // Takes the first corner of each shape, in the order father, son, grandson. Copies are
    // returned, so lists taken before and after a change can be compared.
    const auto points = [&] {
        std::vector<VN_Vector> corners;
        for (const __VN_Model *model : {father, son, grandson})
            corners.push_back(static_cast<VN_Mesh *>(model->definition)->vertices[0].position);
        return corners;
    };
    const auto areSame = [](const std::vector<VN_Vector> &a, const std::vector<VN_Vector> &b) {
        return std::ranges::equal(a, b,
                                  [](VN_Vector one, VN_Vector other) { return length(one - other) < 1e-6f; });
    };
    const std::vector<VN_Vector> before = points();
    // Two ways to change points: a freeze of the selection, and the spreadsheet, which is given
    // the father alone although all three models are selected.
    const std::function<void()> changes[] = {
        [] { vn_freezeSelection(VN_FREEZE_ALL); },
        [=] { vn_sprdTransform(VN_ATTR_MODEL_TRANSLATION, {father}, {.values = size, .centre = true}); }};
    for (const auto &change : changes) {
        change();
        const std::vector<VN_Vector> after = points();
        // Makes sure that the change reached the grandson at all. Otherwise the undo would have
        // nothing to prove.
        EXPECT_FALSE(areSame({after[2]}, {before[2]}));
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_TRUE(areSame(points(), before));
        EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
        EXPECT_TRUE(areSame(points(), after));
        // Ends with an undo, so the next change starts from the same points.
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    }
    VN_glbManip.hierarchyManip = 0;
}

// a, b, c and d are selected, and none is saved: d is deleted, c is kept, then all the others are deleted.
TEST_F(EditCommands, DeleteWhatTheUserAgreesTo)
{
    using enum dialogs::delete_several::Item;
    __VN_Model *a = make("a"), *b = make("b"), *c = make("c"), *d = make("d");
    select({a, b, c, d});
    pointer.reset();
    {
        PresentUser user;
        user.dialogs = {{{ONE_BY_ONE}}};
        // One answer per question: 0 deletes d, 2 keeps c, and 1 deletes all that are left, which
        // are b and a. So three questions are enough for four models.
        user.answers = {0, 2, 1};
        VN_deleteSelection(/*noQuestions=*/0);
        ASSERT_EQ(user.asked.size(), 3u);
        // The text up to and including the bar has 34 characters; what follows it isn't compared.
        EXPECT_EQ(user.asked[0].substr(0, 34), "Do you want to delete this model?|");
    }
    pointer.emplace();
    EXPECT_EQ(list->byData.size(), 1u);
    EXPECT_NE(nodeOf(c), nullptr);
    // All three deletions are one step, so a single undo goes from 1 node back to 4.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(list->byData.size(), 4u);

    // Cancelling the second question must keep the first model, too.
    select({a, b, c, d});
    pointer.reset();
    {
        PresentUser user;
        user.dialogs = {{{ONE_BY_ONE}}};
        // The first model is agreed to with 0, then 3 cancels everything.
        user.answers = {0, 3};
        VN_deleteSelection(/*noQuestions=*/0);
    }
    pointer.emplace();
    EXPECT_EQ(list->byData.size(), 4u);
}

TEST_F(EditCommands, TellWhoseFormulasGoWithADeletion)
{
    __VN_Model *wheel = make("wheel"), *belt = make("belt"), *dial = make("dial"), *lamp = make("lamp");
    // The message counts models, not formulas. The dial has two formulas but is named once, and
    // the lamp is the "1 more". Nothing is told if the models that have the formulas are deleted
    // as well, or if no formula reads the deleted model, as with the dial.
    const struct {
        std::vector<__VN_Model *> deleted;
        std::string told;
    } cases[] = {{{wheel, belt}, "Deleted, too: formulas of dial and 1 more\n"},
                 {{belt}, "Deleted, too: formulas of dial\n"},
                 {{wheel, belt, dial, lamp}, ""},
                 {{dial}, ""}};
    for (const char *formula : {"dial.rotx = wheel.rotx", "dial.roty = belt.roty", "lamp.rotz = wheel.rotz"})
        addFormula(formula);
    for (const auto &[deleted, told] : cases) {
        select(deleted);
        testing::internal::CaptureStderr();
        vn_historyBeginCommand("Delete, Selection");
        VN_deleteSelection(/*noQuestions=*/1);
        vn_historyEndCommand();
        EXPECT_EQ(told, testing::internal::GetCapturedStderr());
        // Brings the models and their formulas back, since each case needs all three formulas.
        VN_historyUndoRedo(VN_UNDO);
    }
    for (__VN_Model *each : {wheel, belt, dial, lamp})
        VN_edRemoveExpressionsFromArg(dict, vn_elementOf(each)); // frees the formulas
}

// The model has sons, so it is kept and loses only its points.
TEST_F(EditCommands, UndoOfADeletionBringsLatticesBack)
{
    for (const int branch : {0, 1}) {
        __VN_Model *bent = make("bent"), *son = make("son");
        VN_modelCreateParent(nodeOf(bent), nodeOf(son), VN_KEEP_SELECTION);
        const int cells[3] = {1, 1, 1};
        const VN_LatInterp kinds[3] = {};
        vn_modelPutIntoLattice(bent, branch, vn_latticeAround(bent, branch, cells, kinds));
        // Clears the steps of the preparation, so that the undo below meets only the deletion.
        VN_historyDispose();
        inOneCommand([&] { VN_graflistDeleteNode(list, nodeOf(bent), /*deleteBranch=*/0); });
        // The loop value is passed on as the direction, 0 for undo and 1 for redo. The shape count
        // has to be 1 after an undo and 0 after a redo, which is !redo. The second undo shows that
        // the redo didn't damage what was kept.
        for (const int redo : {0, 1, 0}) {
            EXPECT_EQ(VN_historyUndoRedo(redo), 1);
            EXPECT_EQ(bent->nbdef, !redo);
            EXPECT_TRUE(redo || vn_modelHasActiveLattice(bent)) << branch;
        }
    }
}

// Dialogs of shaders have lists of models and lights.
TEST_F(EditCommands, UndoOfADeletionBringsTheModelBackIntoAShadersList)
{
    const int models = chapter(VN_CHAP_MODELS);
    __VN_Model *vase = make("vase");
    __VN_UDF *shader = VN_udfAllocate();
    VN_udfSetName(shader, "haze");
    shader->chapterId = chapter(VN_CHAP_VOLUME_SHADERS);
    VN_edAddUDF(/*owner=*/nullptr, chapter(VN_CHAP_SCENES), shader);
    // The relation is stored under the number 2, and the list is read below with the same chapter
    // and number.
    VN_elemdictAddUDFElemRelation(shader, vn_currentDict(), vn_elementOf(vase), models, 2);
    VN_historyDispose();
    inOneCommand([&] { VN_graflistDeleteNode(list, nodeOf(vase), /*deleteBranch=*/0); });
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(VN_historyUndoRedo(redo), 1);
        char *names = VN_getRelationList(shader, models, 2);
        // After a redo the list has no entry and the result is null, which EXPECT_STREQ compares
        // and free() accepts.
        EXPECT_STREQ(names, redo ? nullptr : "vase");
        free(names);
    }
    VN_edDisposeUDF(shader, shader->chapterId);
    VN_udfDispose(shader);
}

// After a load, some models are marked as changed though they equal their files.
TEST_F(EditCommands, DeleteWhatIsSavedWithoutAQuestion)
{
    using enum dialogs::delete_one::Item;
    __VN_Model *a = make("a"), *b = make("b");
    for (__VN_Model *model : {a, b})
        vn_elementOf(model)->isNew = VN_ELEM_SETTLED;
    vn_noteAllSaved();
    const VN_Vector position = {3, 0, 0};
    // Moved after the saved state was noted, so only b really differs from it. Both are then
    // marked as changed, which makes that mark useless for telling them apart.
    VN_modelSetTranslation(b, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    a->changed = b->changed = 1;
    for (__VN_Model *model : {a, b}) {
        select({model});
        pointer.reset();
        PresentUser user;
        // Cancelling would keep either model. That a is gone nevertheless shows that it was
        // deleted without asking.
        user.dialogs = {{{CANCEL}}}; // cancelled
        VN_deleteSelection(/*noQuestions=*/0);
        pointer.emplace();
    }
    EXPECT_EQ(nodeOf(a), nullptr);
    EXPECT_NE(nodeOf(b), nullptr);
}

// The son is at 10, below a father that is turned, enlarged and at 5. Each copy must be moved from the son's place in
// world space.
TEST_F(EditCommands, CopiesStandInTheWorldWhereTheirSourceDoes)
{
    // The settings are global, so they are kept here and put back at the end.
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_duplicationInfoInit(/*full=*/1);
    __VN_Model *father = make("father", 5), *son = make("son", 10);
    VN_modelCreateParent(nodeOf(father), nodeOf(son), VN_KEEP_SELECTION);
    const VN_Vector turn = {0, 0, float(M_PI / 2)}, size = {2, 2, 2}, one = {1, 1, 1}, x = {1, 0, 0};
    VN_modelSetRotation(father, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetScaling(father, &size, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);

    // The three vectors are one step: no scaling, a quarter turn about Z and 1 along X. The number
    // of steps tells how often it is applied, so 0 must give a copy in the very place of the
    // source.
    const auto copy = [&](__VN_Model *source, VN_SelectState state, int steps, bool instance) {
        return vn_modelOf(VN_duplicAndConnectGrafnode(
            nodeOf(source), nullptr, source, one, turn, x, state, /*link=*/0,
            /*always=*/0, /*roots=*/0, steps, /*unused=*/0, /*select=*/0, instance));
    };
    const __VN_Model *same = copy(son, VN_SELECTED_NODE, 0, false),
                     *next = copy(son, VN_SELECTED_NODE, 1, false);
    EXPECT_EQ(same->father, nullptr);
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 3; ++j)
            EXPECT_NEAR(same->gmat[i][j], son->gmat[i][j], 1e-4) << i << j;
    // The step of 1 goes along the son's own X axis. The father has turned that axis to the
    // world's Y and made it twice as long, so the copy is 2 further in Y.
    EXPECT_NEAR(next->gtrs.y, son->gtrs.y + 2, 1e-4);
    // The father's 90 degrees and the step's 90 degrees make 180, whose cosine is -1; times the
    // size of 2 this gives -2.
    EXPECT_NEAR(next->gmat[0][0], -2, 1e-4); // turned by the father and by the step

    // A node that is selected alone is copied without its sons, and as head of a branch it is
    // copied with them.
    EXPECT_EQ(copy(father, VN_SELECTED_NODE, 0, false)->son, nullptr);
    EXPECT_NE(copy(father, VN_SELECTED_HEAD, 0, false)->son, nullptr);
    const __VN_Model *instance = copy(father, VN_SELECTED_HEAD, 0, true);
    // An instance has no shapes of its own, but it still has to stand where its source does.
    EXPECT_EQ(instance->nbdef, 0);
    EXPECT_NEAR(instance->gtrs.x, 5, 1e-4);
    VN_glbDuplic = former;
}

TEST_F(EditCommands, CopiesAreBentByTheirOwnLattice)
{
    __VN_Model *bent = make("bent"), *son = make("son");
    VN_modelCreateParent(nodeOf(bent), nodeOf(son), VN_KEEP_SELECTION);
    const int cells[3] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    vn_modelPutIntoLattice(bent, /*branch=*/1, vn_latticeAround(bent, /*branch=*/1, cells, kinds));
    ASSERT_EQ(son->latdep, bent);
    // The whole branch is selected so that the son is copied, too.
    nodeOf(bent)->selected = VN_SELECTED_HEAD;
    vn_duplicateSelection(/*polygons=*/0, /*instance=*/0);
    __VN_Model *copy = vn_modelOf(list->first);
    ASSERT_NE(copy, bent);
    ASSERT_TRUE(copy->son && vn_modelHasActiveLattice(copy));
    // The copied son must depend on the copied father. If it still pointed to the source, it would
    // be bent by a lattice outside its own hierarchy.
    EXPECT_EQ(copy->son->latdep, copy);
}

TEST_F(EditCommands, DuplicatesAndInstancesHangUnderANewNull)
{
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_duplicationInfoInit(/*full=*/1);
    __VN_Model *a = make("a", 1), *b = make("b", 2), *son = make("son");
    VN_modelCreateParent(nodeOf(b), nodeOf(son), VN_KEEP_SELECTION);
    __VN_Elem *scene = VN_elemdictCreateDefaultDsc(dict);
    VN_elemdictChangeName(dict, chapter(VN_CHAP_SCENES), scene, /*prefix=*/nullptr,
                          "yard"); // as in a saved scene
    // Copies are made from models whose names exist already, so unique names are needed here.
    VN_uniqueNameFlag = 1;
    for (const int instance : {0, 1}) {
        select({a, b});
        vn_duplicateSelection(/*polygons=*/0, instance);
        __VN_Model *null = vn_modelOf(list->first);
        ASSERT_EQ(std::string(null->name).substr(0, 4), "null");
        ASSERT_EQ(VN_modelNbSubModels(null), 2);
        EXPECT_EQ(list->first->selected, VN_SELECTED_HEAD);
        EXPECT_EQ(nodeOf(a)->selected, VN_SELECTED_NOT);
        // Only an instance has a master, and only a real copy has a shape of its own. The two
        // checks have to change sides together between the passes.
        EXPECT_EQ(VN_modelMasterFromInstance(null->son) != nullptr, instance != 0);
        EXPECT_EQ(null->son->nbdef, !instance);
    }

    // With the next save, the copies get the same prefix.
    std::set<std::string> names;
    for (const __VN_GrafNode *node = list->first; node; node = node->next)
        if (__VN_Model *model = vn_modelOf(node)) {
            const char *name = vn_elementOf(model)->listNode->name;
            // insert() reports false for a name that is already in the set, so any repeated name
            // fails.
            EXPECT_TRUE(names.insert(name).second) << name;
        }

    const int before = int(list->byData.size());
    select({son});
    vn_duplicateSelection(/*polygons=*/0, /*instance=*/1); // it has a father
    // The command has to refuse: neither a copy nor a null may be added, and the selection stays
    // as it was.
    EXPECT_EQ(int(list->byData.size()), before);
    EXPECT_EQ(nodeOf(son)->selected, VN_SELECTED_NODE);
    VN_glbDuplic = former;
}

TEST_F(EditCommands, TellHowToTakeBodiesOutOfTheGroupOfTheirCopies)
{
    const std::vector<__VN_Model *> pins = {make("pin"), make("other pin", 5)};
    // Makes bodies of the pins, which is what the message below is about.
    for (__VN_Model *pin : pins)
        vn_dynaConfigurationCheck(pin);
    select(pins);
    vn_duplicateSelection();
    ASSERT_EQ(list->first->selected, VN_SELECTED_HEAD);
    // The plus sign turns each lambda into a plain function pointer. Two lambdas have different
    // types, and the list needs a single one.
    for (void (*command)() :
         {+[] { vn_duplicateSelection(); }, +[] { VN_deleteSelection(/*noQuestions=*/0); }}) {
        testing::internal::CaptureStderr();
        command();
        EXPECT_EQ(testing::internal::GetCapturedStderr(),
                  "Bodies in this group prevent it: \"Cut\" takes them out.\n");
    }
}

// Otherwise moving the new object would move the others, too.
TEST_F(EditCommands, SelectWhatIsNewAlone)
{
    const std::pair<const char *, std::function<void()>> commands[] = {
        {"metaball", VN_addMetaball},
        {"wind", [] { vn_doGetDynamicConstraint(2); }},
        {"copies along the film", [] { VN_duplicateFromAnim(50, /*instance=*/0); }}};
    __VN_Model *ball = make("ball");
    for (const auto &[what, act] : commands) {
        SCOPED_TRACE(what);
        select({ball});
        std::set<const __VN_GrafNode *> former;
        // Remembers the nodes that exist before the command. A selected node found among them
        // afterwards means that the former selection wasn't cleared.
        for (const __VN_GrafNode *node : vn_nodes(list))
            former.insert(node);
        act();
        int selected = 0;
        for (const __VN_GrafNode *node : vn_nodes(list))
            if (node->selected != VN_SELECTED_NOT) {
                ++selected;
                EXPECT_EQ(former.count(node), 0u) << VN_grafnodeGetName(const_cast<__VN_GrafNode *>(node));
            }
        // Without this, a command that leaves nothing selected would pass the loop above.
        EXPECT_GT(selected, 0);
    }
}

// Names may be typed without their prefix, but a model with exactly this name comes first.
TEST_F(EditCommands, SelectByTypedNames)
{
    enum { EXIT = 1, ROWS = 3, NAME = 7, PREFIX = 11, SELECT = 13 }; // items of "Info", "Elements..."
    __VN_Model *lever = make("lever"), *other = make("press");
    // lever and the first press get the prefix, while the second press is made later and has none.
    // So "lever" can only mean a prefixed model, and "press" fits two, of which the exact one must
    // win.
    for (__VN_Model *prefixed : {lever, other})
        VN_elemdictPropagatePrfxAndShare(dict, chapter(VN_CHAP_MODELS), vn_elementOf(prefixed)->index, "big",
                                         /*shared=*/0);
    __VN_Model *press = make("press"), *marked = make("arm");
    dict->list.listLastChapter = chapter(VN_CHAP_MODELS);
    for (const auto &[typed, meant] : {std::pair{"lever", lever}, {"press", press}}) {
        DialogUser user;
        user.begin();
        user.dialogs = {{{ROWS, 1}, DialogUser::typed(NAME, typed), {SELECT}, {EXIT}}};
        // Another model is selected beforehand, so the check also shows that the command replaces
        // the selection and doesn't add to it.
        select({marked});
        VN_dialogInfoElemInDatabase();
        user.end();
        for (__VN_Model *model : {lever, other, press, marked})
            EXPECT_EQ(model == meant, nodeOf(model)->selected != VN_SELECTED_NOT)
                << typed << ": " << model->name;
    }

    PresentUser user;
    // The element dialog leads to the one for the prefix, and at last EXIT leaves the list.
    user.dialogs = {{{ROWS, 1}, {PREFIX}},
                    {DialogUser::typedThen(dialogs::prefix::PREFIX, "small", dialogs::prefix::SELECTED)},
                    {{EXIT}}};
    VN_dialogInfoElemInDatabase();
}

TEST_F(EditCommands, NamedSelectionsHaveNamesOfTheirOwn)
{
    using enum dialogs::set_named_selection::Item;
    select({make("box")});
    // The blank becomes an underscore. The same input a second time gets a number, since the name
    // is taken, and an empty input gives "select".
    for (const auto &[typed, given] :
         {std::pair{"all arms", "all_arms"}, {"all arms", "all_arms1"}, {"", "select"}}) {
        PresentUser user;
        user.dialogs = {{{.item = OK, .typed = typed, .typedInto = NAME}}};
        inOneCommand(VN_dialogSetNamedSelection);
        EXPECT_STREQ(VN_grafnodeGetName(list->first), given);
    }

    // The deletion is undone by a new selection, which must get its former name back, too.
    inOneCommand([this] {
        char *name = strdup("legs");
        // Index 2 is the third selection, the one called "select". The function gets the address
        // of the pointer, so the name is a heap copy that is freed through the same variable
        // afterwards.
        VN_edElementChangeName(elem(VN_CHAP_NSELECTIONS, 2), chapter(VN_CHAP_NSELECTIONS), /*prefix=*/nullptr,
                               &name);
        free(name);
    });
    EXPECT_STREQ(VN_grafnodeGetName(list->first), "legs");
    {
        using namespace dialogs;
        PresentUser user;
        // In the first dialog "all arms" is refused, so it stays open until CANCEL and the name
        // remains "legs". The other two rename it to "feet" and back to "legs".
        user.dialogs = {{DialogUser::typedThen(named_selection::NAME, "all arms", named_selection::OK),
                         {named_selection::CANCEL}},
                        {DialogUser::typedThen(named_selection::NAME, "feet", named_selection::OK)},
                        {DialogUser::typedThen(named_selection::NAME, "legs", named_selection::OK)}};
        for (const char *name : {"legs", "feet", "legs"}) { // the first one is taken
            inOneCommand([this] { VN_dialogNamedSelections(list->first); });
            EXPECT_STREQ(VN_grafnodeGetName(list->first), name);
        }
    }
    inOneCommand([this] { VN_graflistDeleteNode(list, list->first, /*deleteBranch=*/0); });
    // The undos run backwards: the deletion gives "legs", the two renamings give "feet" and
    // "legs", and the first renaming gives "select". The cancelled dialog must not have added a
    // step, or this row would be shifted.
    for (const char *name : {"legs", "feet", "legs", "select"}) {
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_STREQ(VN_grafnodeGetName(list->first), name);
    }
    while (VN_historyUndoRedo(VN_UNDO)) // frees the selections
        ;
}

// Each copy is transformed from the one before, along its own axes.
TEST_F(EditCommands, CopiesAreRepeated)
{
    using enum dialogs::repetitive_transformation::Item;
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_duplicationInfoInit(/*full=*/1);
    __VN_Model *model = make("a");
    DialogUser user;
    user.begin();
    using User = DialogUser;
    user.dialogs = {
        {User::typed(COUNT, "3"), User::typed(ROTATION_Z, "90"), User::typed(TRANSLATION, "1"), {OK}}};
    select({model});
    vn_duplicateRepeatedly(/*instance=*/0);
    user.end();
    __VN_Model *null = vn_modelOf(list->first);
    ASSERT_EQ(VN_modelNbSubModels(null), 3);
    // Traced from the origin: the first copy moves 1 along X to (1, 0) and turns by 90 degrees.
    // The second moves along its own X, which is now Y, to (1, 1). The third, turned by 180
    // degrees, goes to (0, 1).
    std::vector<std::pair<int, int>> positions;
    for (const __VN_Model *copy = null->son; copy; copy = copy->brother)
        positions.emplace_back(int(lroundf(copy->gtrs.x)), int(lroundf(copy->gtrs.y)));
    // Sorted because the order of the copies below the null isn't what is tested.
    std::sort(positions.begin(), positions.end());
    EXPECT_EQ(positions, (std::vector<std::pair<int, int>>{{0, 1}, {1, 0}, {1, 1}}));
    VN_glbDuplic = former;
}

TEST_F(EditCommands, AreRememberedAsTheUserWants)
{
    using enum dialogs::undo_setup::Item;
    const int levels = vn_historyLevels();
    PresentUser user;
    // Four visits in order: the first is cancelled and changes nothing, the second sets 3 levels,
    // the third switches the history off and keeps the 3. The last one switches it on again and
    // restores the former number, so later tests find it as it was.
    user.dialogs = {{DialogUser::typed(LEVELS, "3"), {CANCEL}},
                    {DialogUser::typed(LEVELS, "3"), {OK}},
                    {{ACTIVE}, {OK}},
                    {{ACTIVE}, DialogUser::typed(LEVELS, std::to_string(levels)), {OK}}};
    for (const auto &[isActive, wanted] : {std::pair(true, levels), {true, 3}, {false, 3}, {true, levels}}) {
        VN_historySetup();
        EXPECT_EQ(vn_historyIsActive(), isActive);
        EXPECT_EQ(vn_historyLevels(), wanted);
    }
}

TEST_F(EditCommands, FramesThatTheSceneHasAreProposed)
{
    using enum dialogs::duplicate_from_animation::Item;
    const int formerEnd = VN_frameEnd;
    VN_frameEnd = 48;
    DialogUser user;
    user.begin();
    user.dialogs = {{{CANCEL}}, {{OK}}};
    float start = 1, end = 100, step = 10;
    int copies = 10, byStep = 1;
    EXPECT_EQ(VN_dialogCopiesVsSteps("", &start, &end, &step, &copies, &byStep), 0);
    // A cancelled dialog must leave the caller's values alone, although it proposed 48.
    EXPECT_FLOAT_EQ(end, 100);
    EXPECT_EQ(VN_dialogCopiesVsSteps("", &start, &end, &step, &copies, &byStep), 1);
    // The given end of 100 lies behind the last frame, so OK returns the proposed 48.
    EXPECT_FLOAT_EQ(end, 48);
    user.end();
    VN_frameEnd = formerEnd;
}

TEST_F(EditCommands, OptionsOfCopiesAreChosen)
{
    using enum dialogs::duplication_options::Item;
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_duplicationInfoInit(/*full=*/1);
    DialogUser user;
    user.begin();
    // The controls act as switches on the current settings. Sharing materials also ends their
    // duplication, as only one of the two can hold. CLEAR in the second dialog must have no
    // effect, since CANCEL follows it.
    user.dialogs = {{{SHARE_MATERIALS}, {CONNECTIONS}, {OK}},
                    {{CLEAR}, {CANCEL}},
                    {{CLEAR}, {TRANSFORMATION_ANIMATION}, {UNDEFORMED}, {OK}}};
    vn_dialogDuplicationOptions();
    EXPECT_EQ(VN_glbDuplic.materialDup, 0);
    EXPECT_EQ(VN_glbDuplic.materialShr, 1);
    EXPECT_EQ(VN_glbDuplic.connectionTo, 0);
    vn_dialogDuplicationOptions(); // cancelled
    EXPECT_EQ(VN_glbDuplic.materialShr, 1);
    EXPECT_EQ(VN_glbDuplic.latticeDup, 1);
    vn_dialogDuplicationOptions();
    EXPECT_EQ(VN_glbDuplic.materialShr, 0);
    EXPECT_EQ(VN_glbDuplic.latticeDup, 0);
    EXPECT_EQ(VN_glbDuplic.transfoAnim, 1);
    // UNDEFORMED is the opposite of this setting, so choosing it gives 0.
    EXPECT_EQ(VN_glbDuplic.copyDeformed, 0);
    EXPECT_EQ(VN_glbDuplic.connectionTo, 0);

    // Works through the controls once and then opens the dialog again with the values that
    // resulted. No value is compared here, and the former settings are put back afterwards.
    user.dialogs = {DialogUser::eachControl(DIALOG, OK), {{CANCEL}}};
    vn_dialogDuplicationOptions();
    vn_dialogDuplicationOptions(); // shows them
    user.end();
    VN_glbDuplic = former;
}

TEST_F(EditCommands, DuplicatePolygonsAndTakeThemBack)
{
    __VN_Model *model = make("a"), *shaped = make("b");
    // This model has two shapes, and its polygons must not be duplicated: its count stays 6, while
    // the model with one shape goes from 6 to 10.
    VN_modelAddDefinition(shaped, VN_MODELTYPE_MESH, VN_meshCopy(static_cast<VN_Mesh *>(shaped->data[0])));
    VN_glbManip.target = VN_MANIP_POL;
    for (__VN_Model *each : {model, shaped}) {
        auto *mesh = static_cast<VN_Mesh *>(each->definition);
        mesh->polygons[0].flags |= VN_POLYGON_SELECTED;
        select({each});
        vn_duplicateSelection(/*polygons=*/1);
        EXPECT_EQ(static_cast<VN_Mesh *>(each->definition)->nbPolygons, each == model ? 10 : 6);
    }
    VN_glbManip.target = VN_MANIP_OBJ;
    // One undo reaches the first model, although the second was tried after it. The refused
    // command has therefore left no step.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(static_cast<VN_Mesh *>(model->definition)->nbPolygons, 6);
}

TEST_F(EditCommands, RepeatPolygonsEachFromTheOneBefore)
{
    using enum dialogs::repetitive_transformation::Item;
    using User = DialogUser;
    const auto *mesh = static_cast<VN_Mesh *>(make("a")->definition);
    // The pointer is to a constant mesh, but the polygons are reached through a pointer in it, so
    // their flags can still be changed.
    mesh->polygons[0].flags |= VN_POLYGON_SELECTED;
    select({vn_modelOf(list->first)});
    PresentUser user;
    user.dialogs = {{User::typed(COUNT, "2"),
                     User::typed(SCALING, "3"),
                     User::typed(ROTATION_Z, "90"),
                     User::typed(TRANSLATION, "10"),
                     {OK}}};
    // Polygons are the target only until the end of the test, when the former value returns.
    const TemporaryValue polygons(VN_glbManip.target, VN_MANIP_POL);
    vn_duplicateRepeatedly(/*instance=*/0);
    std::string points;
    // The cube's own points are 0 to 7. Each of the two copies adds four, so 8 to 11 belong to the
    // first and 12 to 15 to the second.
    for (int i = 8; i < mesh->nbVertices; ++i) {
        const VN_Vector &point = mesh->vertices[i].position;
        // Rounded to whole numbers, since the quarter turns leave small errors and the text is
        // compared exactly.
        points += std::to_string(std::lround(point.x)) + " " + std::to_string(std::lround(point.y)) + " " +
                  std::to_string(std::lround(point.z)) + ", ";
    }
    EXPECT_EQ(points, "11 -1 -3, 11 -1 3, 9 -1 -3, 9 -1 3, "   // three times as long in Z
                      "11 11 -9, 11 11 9, 11 9 -9, 11 9 9, "); // and then nine times
}

} // namespace
