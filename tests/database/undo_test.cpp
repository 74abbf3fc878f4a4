// An undo restores the former state exactly, and a redo the later one: whole scenes are saved before and after, and
// compared file by file.

#include <malloc.h>
#include <stddef.h>
#include <string.h>

#include <array>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <sstream>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/path.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/attdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/scenefile/load_elements.h"
#include "core/database/scenefile/model_internals.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/shape.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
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
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/matter/users.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/history/relations.h"
#include "core/model/named_selection.h"
#include "core/model/parenting.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "tests/database/sample_appearance.h"
#include "tests/database/sample_models.h"
#include "tests/database/saved_scene.h"
#include "tests/formula.h"

namespace
{

// Compares a scene with itself across undo and redo. saved() writes the scene to a new folder and
// returns the contents of its files, and expectUndone() compares such snapshots around each edit.
// The history is shared by the whole process, so it is emptied before and after each test.
struct Undo : SavedScene {
    using Files = std::map<std::string, std::string>;

    void SetUp() override
    {
        SavedScene::SetUp();
        nameScene("undone");
        VN_historySetActive(1);
        // Emptied after the scene has its name, so that an undo in a test can't reach back into
        // the set-up.
        VN_historyDispose();
    }
    void TearDown() override
    {
        // Deleted objects belong to the history and are freed with it. This has to happen before
        // the base class takes the scene down.
        VN_historyDispose();
        SavedScene::TearDown();
    }

    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }
    // Returns the contents of each saved file by its path below the database folder. Two snapshots
    // are equal only if they have the same files with the same bytes. The additional entry
    // "(shown)" is no file: it holds the places in the schematic, so that these are compared as
    // well.
    Files saved()
    {
        // Marks all elements as changed, so that each snapshot is meant to hold the whole scene
        // and not just what was edited since the last save. Otherwise an untouched element could
        // look like a lost one.
        for (int chap = 0; chap < dict->nbChapters; ++chap)
            for (int i = 0; i < dict->chapters[chap].nbElems; ++i)
                dict->chapters[chap].elems[i]->dirty = 1;
        // The count goes up with each call, to save1, save2 and so on, so a snapshot can't pick up
        // files of an earlier one.
        const std::string name = "save" + std::to_string(++count);
        VN_DbInfo *where = makeDatabase(name.c_str());
        save(where);
        Files files;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / name))
            if (entry.is_regular_file()) {
                std::ifstream file(entry.path(), std::ios::binary);
                files[std::filesystem::relative(entry.path(), folder / name)] = {
                    std::istreambuf_iterator<char>(file), {}};
            }
        files["(shown)"] = shown();
        return files;
    }

    // What views show of each element, in an order that doesn't depend on the elements' numbers
    std::string shown()
    {
        // The set sorts the lines and so hides the order of the elements in the dictionary, which
        // may differ after an undo. Equal lines become one: two elements of one chapter with the
        // same name and place are listed once.
        std::set<std::string> lines;
        for (int chap = 0; chap < dict->nbChapters; ++chap)
            for (int i = 0; i < dict->chapters[chap].nbElems; ++i)
                if (const __VN_Elem *elem = dict->chapters[chap].elems[i];
                    elem->deleteState == VN_ELEM_LIVE && elem->listNode && elem->grafNode) {
                    std::ostringstream line;
                    line << dict->chapters[chap].name << " " << elem->listNode->name << " at " << elem->schemX
                         << " " << elem->schemY << "\n";
                    lines.insert(line.str());
                }
        std::string text;
        for (const std::string &line : lines)
            text += line;
        return text;
    }

    // Looks in both directions. The first loop reports files that are missing or differ, the
    // second those that exist only now. These failures don't end the test, so one run names each
    // file that is wrong.
    static void expectSame(const Files &now, const Files &then)
    {
        for (const auto &[name, text] : then) {
            const auto entry = now.find(name);
            if (entry == now.end())
                ADD_FAILURE() << name << " is missing";
            else if (entry->second != text)
                ADD_FAILURE() << name << " differs:\n" << difference(entry->second, text);
        }
        for (const auto &[name, text] : now)
            EXPECT_TRUE(then.count(name)) << name << " is new";
    }

    // Compares the texts by line number and doesn't align them: after an inserted line, the
    // following lines are reported too. It stops once 2000 characters are collected and cuts lines
    // at 300, so that a large file doesn't flood the output.
    static std::string difference(const std::string &now, const std::string &then)
    {
        std::istringstream a(now), b(then);
        std::string first, second, text;
        for (int line = 1; text.size() < 2000; ++line) {
            // Both texts are read in each round, so that they stay at the same line. When one has
            // ended, the rest of the other is compared with empty strings.
            const bool hasFirst = bool(std::getline(a, first)), hasSecond = bool(std::getline(b, second));
            if (!hasFirst && !hasSecond)
                break;
            if (first != second)
                text += std::to_string(line) + " now  " + first.substr(0, 300) + "\n    then " +
                        second.substr(0, 300) + "\n";
            // A getline on a stream that has already ended leaves its string as it was. Without
            // this, the last line of the shorter text could be compared again with each further
            // line of the longer one.
            first = second = "";
        }
        return text;
    }

    // Evaluates the scene, as undo does
    static void evaluate() { VN_sceneUpdate(float(VN_frameCurrent) / VN_frameRate); }

    static VN_Mesh *cube() { return VN_meshCube({1, 1, 1}, {-1, -1, -1}); }

    static void tag(__VN_Model *model, std::initializer_list<int> points)
    {
        // The call reads or writes through this pointer; with get at 0 it writes the 1 to the
        // point.
        int16_t on = 1;
        for (const int point : points)
            VN_ctrlVertexGetSetTagged(model, point, /*get=*/0, &on);
    }

    // Turns, scales and moves a model. The former state is saved before the three setters run, and
    // with the same branch and compensate, so that the saved part is the part they touch. Size,
    // turn and position differ on each axis, so values that come back on the wrong axis show up as
    // a difference.
    void transform(__VN_Model *model, int branch, int compensate)
    {
        const VN_Vector size = {2, 1, 0.3f}, turn = {1, -0.4f, 0.2f}, position = {-4, 0.1f, 7};
        const VN_SelectMode mode = branch ? VN_WHOLE_BRANCH : VN_ONLY_NODE;
        VN_modelSaveHistoryTransform(nodeOf(model), branch, compensate, VN_TRSFTARGET_MODEL);
        VN_modelSetRotation(model, &turn, mode, compensate);
        VN_modelSetScaling(model, &size, mode, compensate);
        VN_modelSetTranslation(model, &position, mode, compensate);
    }

    // Switches a relation off for a second
    void switchOff(__VN_Model *model, int relation)
    {
        // Takes number 0 of the relations of this kind. If the model has several, as with
        // expressions, the others stay switched on.
        __VN_Elem *elem = vn_elementOf(model);
        vn_relationActiveRangeSetKey(VN_elemdictGetRelation(dict, elem, relation, /*chapter=*/-1, /*n=*/0),
                                     elem, chapters::models, /*start=*/1, /*end=*/2, /*active=*/0);
    }

    // Named selections made with this take the selected nodes and leave out clusters and curves.
    static constexpr vn_NselKinds nodesOnly = {.nodes = true, .clusters = false, .curves = false};

    struct Edit {
        const char *name;
        std::function<void()> edit;
    };
    // Runs the edits one after the other, each as a single step, and goes through undo, redo,
    // undo. As each round ends undone, the next edit starts from the same scene, and one snapshot
    // taken before the loop serves for all. The second undo shows that a step can still be used
    // after its redo. An edit must make exactly one step, or a single undo wouldn't lead back to
    // the snapshot.
    void expectUndone(const std::vector<Edit> &edits)
    {
        const Files before = saved();
        for (const auto &[name, edit] : edits) {
            SCOPED_TRACE(name);
            // What happens until the end of the command becomes one step, however many calls the
            // edit makes. The name is also the trace that a failure prints.
            vn_historyBeginCommand(name);
            edit();
            vn_historyEndCommand();
            const Files after = saved();
            // An edit without effect would pass the comparisons below and prove nothing.
            EXPECT_NE(before, after);
            for (const int redo : {0, 1, 0}) {
                SCOPED_TRACE(redo ? "redone" : "undone");
                EXPECT_TRUE(VN_historyUndoRedo(redo));
                // A null pointer means that no fault was found. The scene is checked before it is
                // saved, so a broken one is reported with its fault and not only through differing
                // files.
                EXPECT_STREQ(vn_sceneFault(), nullptr);
                expectSame(saved(), redo ? after : before);
            }
        }
    }

    int count = 0;
};

} // namespace

TEST_F(Undo, BringsBackWhatWasThere)
{
    // The arm carries the glove and the hand, and the hand carries the thumb and the finger.
    // Meshes, a spline, a cluster and models without a definition are mixed, so that the edits
    // meet sons, points and empty nodes alike.
    __VN_Model *arm = newModel("arm"), *glove = newModel("glove", arm), *hand = newModel("hand", arm),
               *thumb = newModel("thumb", hand), *finger = newModel("finger", hand);
    VN_modelAddDefinition(arm, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(hand, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(finger, VN_MODELTYPE_SPLINE, sampleSpline());
    // Only the arm is added, yet the nodes of its sons are used below: they come into the list
    // with their father.
    VN_graflistAddData(list, arm, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *other = show("other");
    const VN_Vector one = {1, 1, 1}, size = {1.5f, 2, 0.7f}, turn = {0.1f, 0.7f, -2}, position = {1, 2, 3};
    VN_modelSetState(arm, &size, &turn, &position);
    VN_modelSetState(hand, &one, &turn, &position);
    VN_modelSetState(finger, &size, &turn, &position);
    tag(hand, {1, 2, 5});
    vn_klusterSetFromTagged(hand, VN_klusterAddToList(hand, strdup("tip"), /*makesElement=*/1));
    // Undo evaluates the scene. It is therefore evaluated before the first snapshot too, or values
    // that merely follow from the evaluation would count as differences. The other tests do this
    // for the same reason.
    evaluate();

    const std::vector<Edit> edits = {
        {"turn with the sons", [&] { transform(hand, VN_SONS_FOLLOW, VN_POINTS_FOLLOW); }},
        {"turn without the sons", [&] { transform(hand, VN_SONS_STAY, VN_POINTS_FOLLOW); }},
        {"move the centre alone", [&] { transform(hand, VN_SONS_STAY, VN_POINTS_STAY); }},
        {"freeze",
         [&] {
             VN_modelSaveHistoryTransform(nodeOf(hand), VN_SONS_STAY, VN_POINTS_STAY, VN_TRSFTARGET_MODEL);
             VN_modelFreeze(hand);
         }},
        {"a son before its father",
         [&] {
             const VN_Vector large = {3, 1, 1};
             // The hand is saved and scaled first. When the arm then grows without its sons, the
             // hand has to be adjusted once more to keep its place, after its state was saved.
             // Undo must end with the oldest state of the hand and not with the one between the
             // two changes.
             for (__VN_Model *model : {hand, arm}) {
                 VN_modelSaveHistoryTransform(nodeOf(model), VN_SONS_STAY, VN_POINTS_FOLLOW,
                                              VN_TRSFTARGET_MODEL);
                 VN_modelSetScaling(model, &large, VN_ONLY_NODE, VN_POINTS_FOLLOW);
             }
         }},
        {"cut", [&] { VN_modelCut(nodeOf(glove), /*reason=*/nullptr); }},
        {"join",
         [&] {
             // The order of the arguments differs: the save takes the son and then the father,
             // while VN_modelCreateParent takes the father first. Here the thumb becomes the
             // father of the other model.
             VN_modelSaveHistoryParenting(nodeOf(other), nodeOf(thumb), /*cut=*/0);
             VN_modelCreateParent(nodeOf(thumb), nodeOf(other), VN_KEEP_SELECTION);
         }},
    };
    expectUndone(edits);
}

// While models are part of another hierarchy, they and their animation have the prefix of that hierarchy.
TEST_F(Undo, ModelsThatAreFreeAgainHaveTheirOwnNames)
{
    __VN_Model *arm = newModel("arm"), *hand = newModel("hand", arm), *copy = newModel("copy"),
               *finger = newModel("finger", copy);
    VN_graflistAddData(list, arm, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, copy, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    animate(hand, VN_FCV_MODEL_ROTATION_X, 3);
    animate(finger, VN_FCV_MODEL_ROTATION_Y, 2);
    // Called for its effect, not its result: the name read next is the one that the hand has after
    // a save.
    saved();
    const std::string name = vn_elementOf(hand)->listNode->name;
    // The copy gets the same name as the hand, told apart only by the prefix "elsewhere". Once it
    // joins the arm and takes over that hierarchy's prefix, the two names collide. Undo must bring
    // back both the prefix and the name, whatever the join made of them.
    for (__VN_Model *model : {copy, finger})
        VN_elemdictChangeName(dict, chapter(VN_CHAP_MODELS), vn_elementOf(model), "elsewhere",
                              model == copy ? name.c_str() : "finger");
    saved();
    evaluate();
    expectUndone({{"joined", [&] {
                       VN_modelSaveHistoryParenting(nodeOf(copy), nodeOf(arm), /*cut=*/0);
                       VN_modelCreateParent(nodeOf(arm), nodeOf(copy), VN_KEEP_SELECTION);
                   }}});
}

// The memory for each step must not grow with the size of the hierarchy that the models join.
TEST_F(Undo, HoldsLittleOfEachOfManyThatJoinOneHierarchy)
{
    // Allows 1000 * 10000 = 10,000,000 bytes. If the step of each son held the whole hierarchy,
    // which grows from 0 to 1000 sons, that would be about 1000 * 1000 / 2 = 500,000 entries, and
    // 20 bytes for each would already reach the limit.
    constexpr size_t COUNT = 1000, MOST = COUNT * 10000; // bytes
    __VN_Model *father = show("father");
    std::vector<__VN_Model *> sons;
    for (size_t i = 0; i < COUNT; ++i)
        sons.push_back(show(("son" + std::to_string(i)).c_str()));
    evaluate();

    // The bytes that malloc has handed out from its heap, as glibc counts them. Blocks that it
    // maps separately are not part of this number.
    const size_t before = mallinfo2().uordblks;
    // The first round joins all sons to the father, the second cuts them off again, each as one
    // step. Both are measured against the same start, so after the second round the two steps
    // together must stay below the limit.
    for (const bool joins : {true, false}) {
        vn_historyBeginCommand("");
        for (__VN_Model *son : sons)
            if (joins) {
                VN_modelSaveHistoryParenting(nodeOf(son), nodeOf(father), /*cut=*/0);
                VN_modelCreateParent(nodeOf(father), nodeOf(son), VN_KEEP_SELECTION);
            } else {
                VN_modelCut(nodeOf(son), /*reason=*/nullptr);
            }
        vn_historyEndCommand();
        EXPECT_LT(mallinfo2().uordblks, before + MOST);
    }
    // The first undo takes back the cuts, so the last son has its father again. The second takes
    // back the joins, and it has none.
    for (const __VN_Model *wanted : {father, static_cast<__VN_Model *>(nullptr)}) {
        EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
        EXPECT_EQ(sons.back()->father, wanted);
    }
}

// A value that was set without a key holds until another frame is shown. Undo evaluates the scene, and must keep it.
TEST_F(Undo, AnimatedObjectsKeepWhatTheyGotWithoutAKey)
{
    light *lamp = VN_lightAllocate(VN_LIGHT_POINT);
    VN_graflistAddData(list, lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED);
    int index = -1;
    __VN_Elem *elem = VN_elemdictGetElemFromData(dict, chapters::lights, lamp, &index);
    fcurve *red = VN_fcurveAllocate(VN_FCV_LIGHT_COLOUR_RED, nullptr);
    // The key gives red the value 0.5 at the first frame.
    VN_fcurveAddKey(red, VN_fkeyFrameCreate(1, 0.5f, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(red, elem, chapters::lights, index);
    evaluate();
    // Writes 0.25 past the curve, straight into the light. If undo or redo let the curve act again
    // while the frame stays the same, the redone scene would show 0.5 and differ from its
    // snapshot.
    expectUndone({{"another colour", [&] { lamp->colour.red = 0.25f; }}});
}

// Saved scenes contain only wire colours that differ from the default. New objects have the colours of their types.
TEST_F(Undo, LoadedScenesKeepTheirColours)
{
    __VN_Model *hand = show("hand");
    VN_modelAddDefinition(hand, VN_MODELTYPE_MESH, cube());
    animate(hand, VN_FCV_MODEL_ROTATION_X, 3);
    __VN_Material *paint = VN_materialAllocate();
    VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_materialAssociate(hand, paint);
    // Gives the nodes the default colour, which files leave out.
    for (__VN_GrafNode *node = list->first; node; node = node->next)
        node->colour = VN_grafnodeDefColor(); // as in old scenes
    evaluate();
    // With this setting new nodes take the colour of their type. The node that undo brings back
    // must keep the default colour given above all the same. The setting is global, so the former
    // value is kept and set again at the end.
    const int32_t former = std::exchange(VN_glbSchem.useDefColours, 1);
    expectUndone({{"deleted", [&] { VN_graflistDeleteNode(list, nodeOf(hand), /*deleteBranch=*/1); }}});
    VN_glbSchem.useDefColours = former;
}

// When an object is deleted, relations to it end. Undo must restore them.
TEST_F(Undo, BringsBackTheTiesOfWhatWasDeleted)
{
    // Builds one scene in which many kinds of ties meet: constraints, curve fitting, clusters,
    // shapes, a lattice, a material, formulas and animation. Each deletion below cuts a different
    // set of them, at the end of the one that is tied or at the end of what it is tied to.
    __VN_Model *arm = newModel("arm"), *hand = newModel("hand", arm), *finger = newModel("finger", hand);
    for (__VN_Model *model : {arm, hand, finger})
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube());
    VN_graflistAddData(list, arm, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *follower = show("follower"), *rider = show("rider"), *track = newModel("track");
    VN_modelAddDefinition(rider, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(track, VN_MODELTYPE_SPLINE, sampleSpline());
    VN_graflistAddData(list, track, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    __VN_Material *paint = VN_materialAllocate();
    VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_materialAssociate(hand, paint);
    animate(hand, VN_FCV_MODEL_ROTATION_X, 3);
    animate(follower, VN_FCV_MODEL_ROTATION_Y, 2);
    // The first object is held by the second. The follower outside the hierarchy depends on the
    // hand, and the finger inside it depends on the rider. So deleting the branch of the hand ends
    // one constraint at its target and another at its holder.
    VN_itemSetConstraint(follower, VN_GRAF_MODEL, hand, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    VN_itemSetConstraint(finger, VN_GRAF_MODEL, rider, VN_GRAF_MODEL, VN_REL_ORIENTATION_CONSTRAINT);
    vn_modelFitToCurve(rider, track, /*branch=*/0);
    tag(hand, {1, 2, 5});
    vn_klusterSetFromTagged(hand, VN_klusterAddToList(hand, strdup("tip"), /*makesElement=*/1));
    vn_clusterAddKey(hand);
    vn_shapeInsertKey(finger, 0.5f);
    vn_shapeInsertKey(hand, 0.5f);
    // The number of cells differs on each axis, and the middle axis has another interpolation, so
    // a lattice that comes back with its axes exchanged is noticed.
    const int cells[] = {2, 1, 3};
    const VN_LatInterp kinds[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE, VN_LATINTERP_LINEAR};
    vn_modelPutIntoLattice(arm, /*branch=*/false, vn_latticeAround(arm, /*branch=*/false, cells, kinds));
    vn_latticeInsertKey(arm, /*branch=*/false, 0.5f);
    light *lamp = VN_lightAllocate(VN_LIGHT_SPOT);
    __VN_GrafNode *aim = VN_graflistAddData(list, lamp, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    // A spot has two nodes that follow each other in the list, one for the light and one for its
    // interest. Both get a colour, as each node has to come back with its own.
    for (__VN_GrafNode *node : {nodeOf(hand), nodeOf(finger), aim, aim->next})
        node->colour = VN_color4 + VN_select7WM; // differs from the colour of new objects
    const auto nameOf = [](const __VN_Model *model) { return std::string(model->name); };
    // The hand is read by the first formula and driven by the second. When it is deleted, one
    // formula loses its source and the other its target, and undo has to restore both.
    for (const std::string &formula : {nameOf(follower) + ".scalx = 1 + " + nameOf(hand) + ".rotx / 90",
                                       nameOf(hand) + ".scaly = 2 * " + nameOf(arm) + ".scalx"})
        addFormula(formula);
    // Gives the relations themselves something to lose: besides existing again, they must be
    // inactive during the same second as before.
    switchOff(follower, VN_REL_POSITION_CONSTRAINT);
    switchOff(follower, VN_REL_EXPRESSION_LINK);
    evaluate();

    expectUndone(
        {{"its points and its cluster",
          [&] {
              // The clusters are saved with the geometry, because the next two calls throw the
              // clusters away and change the points in place.
              VN_modelSaveHistoryGeometry(nodeOf(hand), VN_GEOTARGET_WITH_CLUSTERS);
              VN_klusterDisposeAll(hand);
              VN_modelMultiplyDefinition(hand, arm->gmat);
              VN_modelTouchGeometry(hand);
          }},
         {"a branch", [&] { VN_graflistDeleteNode(list, nodeOf(hand), /*deleteBranch=*/1); }},
         {"a hierarchy", [&] { VN_graflistDeleteNode(list, nodeOf(arm), /*deleteBranch=*/1); }},
         {"a model with sons", [&] { VN_graflistDeleteNode(list, nodeOf(hand), /*deleteBranch=*/0); }},
         {"a curve", [&] { VN_graflistDeleteNode(list, nodeOf(track), /*deleteBranch=*/1); }},
         {"a light",
          [&] {
              // Deletes the light by way of the node of its interest. The snapshot holds both
              // parts, so both must be there again after undo.
              VN_graflistDeleteNode(list, VN_findGlData(list, lamp, VN_GRAF_SPOT_INTEREST),
                                    /*deleteBranch=*/1);
          }},
         {"a follower", [&] { VN_graflistDeleteNode(list, nodeOf(follower), /*deleteBranch=*/1); }},
         {"two that are tied", [&] {
              // The rider goes first, while the finger that it holds is still there, and the
              // finger follows with the branch of the arm. Undo gets both in one step and can tie
              // them only when both ends exist again.
              VN_graflistDeleteNode(list, nodeOf(rider), /*deleteBranch=*/1);
              VN_graflistDeleteNode(list, nodeOf(arm), /*deleteBranch=*/1);
          }}});
}

// The joints of a chain carry solid models
TEST_F(Undo, BringsBackThePhysicsOfChains)
{
    __VN_Model *root = VN_chainCreate({0, 10, 0}, {}), *end = root;
    std::vector<__VN_Model *> joints, solids;
    for (int i = 0; i < 2; ++i) {
        // The call returns the new end of the chain. The new joint is the father of that end, and
        // the next round goes on from the end.
        end = VN_chainAddJoint(end, VN_IN_SPACE, VN_BONE_BY_ANGLES, {}, /*length=*/3, VN_IKCNS_NONE);
        joints.push_back(end->father);
    }
    for (__VN_Model *joint : joints) {
        __VN_Model *solid = show("solid");
        VN_modelAddDefinition(solid, VN_MODELTYPE_MESH, cube());
        VN_modelCreateParent(nodeOf(joint), nodeOf(solid), VN_KEEP_SELECTION);
        solids.push_back(solid);
    }
    // More than a test of the models: the first use below has this as its only edit, and
    // expectUndone requires that the scene changes by it.
    const auto giveMatter = [&](const std::vector<__VN_Model *> &models) {
        for (__VN_Model *model : models)
            EXPECT_TRUE(vn_dynaConfigurationCheck(model));
    };
    evaluate();
    expectUndone({{"a chain with its joints", [&] { giveMatter({root, joints[0], joints[1]}); }}});

    // expectUndone has left the chain without matter again, so it is given once more, now with the
    // solids, as the starting point of the next edits.
    giveMatter({root, joints[0], joints[1], solids[0], solids[1]});
    evaluate();
    __VN_Model *block = show("block");
    VN_modelAddDefinition(block, VN_MODELTYPE_MESH, cube());
    giveMatter({block});
    // The line below writes through the record of the joint, so a missing one has to end the test
    // here.
    ASSERT_TRUE(block->jntInfo && joints[0]->jntInfo);
    std::fill_n(joints[0]->jntInfo->friction, 3, 0.2f);
    animate(block, VN_FCV_MODEL_TRANSLATION_X, 0);
    evaluate();
    expectUndone(
        {{"a body becomes part of a joint",
          [&] {
              // An ASSERT that fails leaves only this lambda. The test counts as failed, but
              // expectUndone goes on with its comparisons.
              ASSERT_EQ(1, VN_dynaPhyPropsValidateParent(joints[1], block));
              VN_modelSaveHistoryParenting(nodeOf(block), nodeOf(joints[1]), /*cut=*/0);
              VN_modelCreateParent(nodeOf(joints[1]), nodeOf(block), VN_KEEP_SELECTION);
              // The command ends at another frame than it began. Undo has to return to the former
              // frame as well, or the evaluated scene would not match its snapshot.
              VN_frameCurrent = 5; // where the simulation began
              evaluate();
          }},
         {"a body that the gravity pulls, and the gravity before it",
          [&] {
              // The gravity is deleted before the body that it pulls, both in one step. An undo
              // that works backwards meets the body first, at a moment when the gravity that it is
              // tied to is still missing.
              for (__VN_Model *model : {VN_dynaConstraintGet(VN_DYNCONS_DEF_GRAVITY, /*select=*/0), block})
                  VN_graflistDeleteNode(list, nodeOf(model), /*deleteBranch=*/1);
          }},
         {"a solid in the middle",
          [&] { VN_graflistDeleteNode(list, nodeOf(solids[0]), /*deleteBranch=*/1); }},
         {"a solid at the end",
          [&] { VN_graflistDeleteNode(list, nodeOf(solids[1]), /*deleteBranch=*/1); }}});
}

// Constraints of the light and of its interest both belong to the element of the interest.
TEST_F(Undo, LetsSpotsAndTheirInterestsGo)
{
    __VN_Model *goal = show("goal");
    // Moves the goal away from the origin, so that being held to its position has a visible
    // effect.
    transform(goal, VN_SONS_FOLLOW, VN_POINTS_FOLLOW);
    light *lamp = VN_lightAllocate(VN_LIGHT_SPOT);
    VN_graflistAddData(list, lamp, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    evaluate();
    const Files before = saved();
    // Ties first the light and then its interest to the goal. As both relations are kept at one
    // element, undo must not mistake one for the other. Each round ends undone, so the snapshot
    // taken before the loop is valid for both.
    for (const VN_GrafType type : {VN_GRAF_SPOT, VN_GRAF_SPOT_INTEREST}) {
        SCOPED_TRACE(type);
        vn_historyBeginCommand("Position");
        VN_itemSetConstraint(lamp, type, goal, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
        evaluate();
        vn_historyEndCommand();
        const Files after = saved();
        EXPECT_NE(before, after);
        for (const int redo : {0, 1, 0}) {
            EXPECT_TRUE(VN_historyUndoRedo(redo));
            expectSame(saved(), redo ? after : before);
        }
    }
}

// The value that a formula adds to is the user's own. It stays the same in files and steps, however often the scene is
// evaluated.
TEST_F(Undo, BringsBackTheValueThatAFormulaAddsTo)
{
    __VN_Model *vase = show("vase");
    VN_modelAddDefinition(vase, VN_MODELTYPE_MESH, cube());
    const auto moveTo = [&](float height) {
        const VN_Vector position = {0, height, 0};
        VN_modelSaveHistoryTransform(nodeOf(vase), VN_SONS_STAY, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
        VN_modelSetTranslation(vase, &position, VN_ONLY_NODE, VN_POINTS_FOLLOW);
        evaluate();
    };
    // The height is set and saved before any formula exists, so the snapshot holds the plain 5 of
    // the user.
    moveTo(5);
    const Files plain = saved();
    // The file name is made of the prefix that SetUp gave to the scene, the name of the model and
    // the version. The version is 1-0 in each snapshot, because each goes to a folder of its own.
    const std::string name = vase->name, file = "MODELS/undone-" + name + ".1-0.hrc";
    addFormula(name + ".etrny += 1");
    evaluate();
    expectUndone({{"moved", [&] { moveTo(9); }}});
    // After the undo the user's height is 5 again, and the formula adds 1: the model stands at 6.
    // The file must still say 5, as in the snapshot without a formula.
    EXPECT_EQ(vase->trans.y, 6);
    EXPECT_EQ(saved().at(file), plain.at(file));

    VN_DbInfo *where = makeDatabase("again");
    ASSERT_TRUE(save(where));
    // The steps belong to the scene before the load. Afterwards the model is looked up by its name
    // and no longer through vase, which points to the one made earlier.
    VN_historyDispose();
    ASSERT_TRUE(load(where, "undone.1-0"));
    // Evaluated twice on purpose. If the sum were taken as the new base, the first time would give
    // 6 and the second 7.
    evaluate();
    evaluate();
    __VN_GrafNode *node = VN_grafnodeGetByName(list, name.c_str(), VN_GRAF_MODEL);
    ASSERT_TRUE(node);
    EXPECT_EQ(vn_modelOf(node)->trans.y, 6);
}

TEST_F(Undo, BringsBackTheWeightThatAFormulaAddsTo)
{
    __VN_Model *drop = show("drop");
    VN_Metaball *ball = VN_metaballAllocate(drop);
    VN_modelAddDefinition(drop, VN_MODELTYPE_METABALL, ball);
    addFormula(std::string(drop->name) + ".mbwgt += 1");
    evaluate();
    expectUndone({{"heavier", [&] {
                       // The weight is part of the definition and not of the transformation, so
                       // here the geometry is saved. The formula adds 1 to the weight, and as with
                       // the height above, only the user's own part may come back and be written.
                       VN_modelSaveHistoryGeometry(nodeOf(drop), VN_GEOTARGET_GEOMETRY);
                       ball->weight = 7;
                   }}});
}

TEST_F(Undo, BringsBackExpressionsAndWhatTheyDrove)
{
    __VN_Model *wheel = show("wheel"), *axle = show("axle");
    const VN_Vector size = {1, 2, 3}, turn = {0.1f, 0.7f, -2}, position = {1, 2, 3};
    VN_modelSetState(wheel, &size, &turn, &position);
    __VN_Elem *elem = vn_elementOf(wheel);
    // Drives a parameter of the wheel by the same parameter of the axle, for example rotx = 5 + 2
    // * rotx, which gives 5 while the axle isn't turned. The name comes from the table of curve
    // types, so the callers need to give only the type.
    const auto drive = [&](int fcvType) {
        const char *parameter = VN_attdictGetNameFromFcurve(&VN_ATD, fcvType);
        const std::string formula =
            std::string(wheel->name) + "." + parameter + " = 5 + 2 * " + axle->name + "." + parameter;
        addFormula(formula);
        evaluate();
    };
    evaluate();

    expectUndone({{"a first one", [&] { drive(VN_FCV_MODEL_ROTATION_X); }},
                  {"several", [&] {
                       // Three formulas in one step. The former edit with the rotation was undone,
                       // so the last of them is new here, too.
                       for (const int type :
                            {VN_FCV_MODEL_SCALING_Y, VN_FCV_MODEL_TRANSLATION_Z, VN_FCV_MODEL_ROTATION_X})
                           drive(type);
                       switchOff(wheel, VN_REL_EXPRESSION_LINK);
                   }}});

    // From here on the wheel starts with two formulas. The next edit gives only the rotation
    // another one, and both the replaced formula and the untouched one for the scaling must be
    // right after undo.
    drive(VN_FCV_MODEL_ROTATION_X);
    drive(VN_FCV_MODEL_SCALING_Y);
    expectUndone({{"another sum", [&] {
                       addFormula(std::string(wheel->name) + ".rotx = 7 + 2 * " + axle->name + ".rotx");
                       evaluate();
                   }}});
    switchOff(wheel, VN_REL_EXPRESSION_LINK);
    // Both formulas go in one step, and one of them carries the second in which it is switched
    // off. That has to come back with it.
    expectUndone(
        {{"all removed", [&] { VN_edRemoveElemExpressions(dict, elem, chapters::models, elem->index); }}});

    const __VN_Model *lever = show("lever");
    // Replaces the formulas of the wheel by one with a variable A. It is the wheel that is cleared
    // even if the lever is to be driven, so in that case the formula moves from one object to the
    // other within a step.
    const auto replaceAll = [&](const __VN_Model *driven, std::string variable) {
        VN_edRemoveElemExpressions(dict, elem, chapters::models, elem->index);
        // The pair below takes pointers to text that may be written to, so the name and the value
        // are given as strings of this lambda and not as literals.
        std::string name = "A";
        addFormula(std::string(driven->name) + ".rotx = A + 2 * " + axle->name + ".rotx",
                   {{name.data(), variable.data()}});
        evaluate();
    };
    replaceAll(wheel, "5");
    expectUndone({{"another value of its variable", [&] { replaceAll(wheel, "6"); }},
                  {"another object", [&] { replaceAll(lever, "5"); }}});
}

TEST_F(Undo, BringsBackTranslationsThatBecameAPath)
{
    __VN_Model *rider = show("rider");
    VN_graflistUnselectAll(list);
    // The conversions take no arguments and work on what is selected, so the rider is selected
    // alone.
    VN_selectGrafnode(list, nodeOf(rider), VN_ONLY_NODE);
    animate(rider, VN_FCV_MODEL_TRANSLATION_X, 5);
    evaluate();

    Files before = saved();
    // The second conversion starts from the result of the first. Unlike in expectUndone, each
    // round therefore ends with a redo, and its later state becomes the former one of the next
    // round.
    for (void (*convert)() : {vn_motionExplicitToPath, vn_motionPathToExplicit}) {
        vn_historyBeginCommand("Path");
        convert();
        evaluate();
        vn_historyEndCommand();
        const Files after = saved();
        EXPECT_NE(before, after);
        for (const int redo : {0, 1}) {
            EXPECT_TRUE(VN_historyUndoRedo(redo));
            expectSame(saved(), redo ? after : before);
        }
        before = after;
    }
}

TEST_F(Undo, BringsBackDeformersWithTheirKeys)
{
    __VN_Model *rider = show("rider"), *track = newModel("track"), *box = show("box");
    VN_modelAddDefinition(rider, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(track, VN_MODELTYPE_SPLINE, sampleSpline());
    VN_modelAddDefinition(box, VN_MODELTYPE_MESH, cube());
    VN_graflistAddData(list, track, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    vn_modelFitToCurve(rider, track, /*branch=*/0);
    // One curve drives the place on the track, the other two the rider itself. The first edit ends
    // the fitting, which the first of these curves belongs to, while the rotations are removed by
    // the second edit.
    animate(rider, VN_FCV_NODE_CURVE_FITTING_TRANSLATION_Y, 2);
    animate(rider, VN_FCV_MODEL_ROTATION_X, 3);
    animate(rider, VN_FCV_MODEL_ROTATION_Z, 2);
    const int cells[3] = {1, 2, 1};
    const VN_LatInterp kinds[3] = {};
    vn_modelPutIntoLattice(box, /*branch=*/true, vn_latticeAround(box, /*branch=*/true, cells, kinds));
    // Two keys, so that the lattice still has one when the last edit removes the other.
    for (const float time : {0.f, 1.f})
        vn_latticeInsertKey(box, /*branch=*/true, time);
    switchOff(rider, VN_REL_NODE_CURVE_FITTING);
    switchOff(box, VN_REL_BRANCH_LATTICE);
    evaluate();

    expectUndone({{"a curve deformation",
                   [&] {
                       vn_modelSaveHistoryDeformers(nodeOf(rider));
                       VN_modelRemoveFitting(rider, VN_FITTED_TO_CURVE, /*branch=*/0);
                   }},
                  {"all that moves it",
                   [&] {
                       __VN_Elem *elem = vn_elementOf(rider);
                       // Fills a shared table with the curve types of a chapter, and the reset
                       // that follows removes the curves of these types. The two calls belong
                       // together: with a table left by another chapter, other curves would go.
                       VN_setFcvTableEntriesFromChap(chapters::models);
                       VN_elemdictResetElemAnim(vn_currentDict(), elem, chapters::models, elem->index,
                                                VN_FREE_CURVES);
                   }},
                  {"a lattice",
                   [&] {
                       vn_modelSaveHistoryDeformers(nodeOf(box));
                       VN_modelRemoveLattice(box, /*branch=*/1, /*updateDependents=*/1);
                   }},
                  {"a new lattice",
                   [&] {
                       // The rider is still fitted to its curve, so the new lattice comes in
                       // addition to a deformer that must stay as it is.
                       vn_modelSaveHistoryDeformers(nodeOf(rider));
                       vn_modelPutIntoLattice(rider, /*branch=*/false,
                                              vn_latticeAround(rider, /*branch=*/false, cells, kinds));
                   }},
                  {"a key of a lattice",
                   [&] { EXPECT_TRUE(vn_latticeRemoveKeyNumber(box, /*branch=*/true, /*number=*/1)); }}});
}

// Undo makes lattices anew, so that they may lie at other addresses. Here two lattices have exchanged their places.
TEST_F(Undo, KnowsLatticesWhereverTheyStand)
{
    __VN_Model *box = show("box");
    VN_modelAddDefinition(box, VN_MODELTYPE_MESH, cube());
    const int cells[3] = {1, 2, 1};
    const VN_LatInterp kinds[3] = {};
    __VN_Elem *elems[2];
    std::vector<history::RelationEnd> ends;
    // Round 0 makes the lattice of the node alone, round 1 that of the branch. Each end is
    // recorded with the address that its lattice has now.
    for (const int branch : {0, 1}) {
        vn_modelPutIntoLattice(box, branch, vn_latticeAround(box, branch, cells, kinds));
        elems[branch] = VN_edGetElemFromLattice(box, branch, nullptr);
        ends.emplace_back(chapter(VN_CHAP_LATTICES), elems[branch]->index, elems[branch]->data);
    }

    // Exchanges the two addresses and corrects the elements, as if undo had made each lattice in
    // the former place of the other. The first end remembers an address that now belongs to the
    // second element, so a search by address alone would return the wrong one.
    std::swap(box->nodeLat[0], box->branchLat[0]);
    elems[0]->data = box->nodeLat[0];
    elems[1]->data = box->branchLat[0];
    for (const int branch : {0, 1})
        EXPECT_EQ(ends[size_t(branch)].find(), elems[branch]) << branch;
}

// Two clusters have exchanged their places, and one of them was renamed.
TEST_F(Undo, KnowsClustersWhereverTheyStand)
{
    __VN_Model *box = show("box");
    VN_modelAddDefinition(box, VN_MODELTYPE_MESH, cube());
    kluster *first = VN_klusterAddToList(box, strdup("first"), /*makesElement=*/1),
            *second = VN_klusterAddToList(box, strdup("second"), /*makesElement=*/1);
    __VN_Elem *elems[] = {vn_elementOf(first), vn_elementOf(second)};
    std::vector<history::RelationEnd> ends;
    // Records chapter, number and address of both clusters before anything moves.
    for (const __VN_Elem *elem : elems)
        ends.emplace_back(chapter(VN_CHAP_CLUSTERS), elem->index, elem->data);

    // Exchanges the contents, and with them the links to the next cluster. The second swap puts
    // the links back, so that the list keeps its order; if second comes right after first, it
    // would otherwise point to itself.
    std::swap(*first, *second);
    std::swap(first->next, second->next);
    elems[0]->data = second;
    elems[1]->data = first;
    // At this address now stands the cluster that was called "first". Its end can therefore rely
    // neither on the remembered address, where the other cluster is, nor on the name, which is
    // gone.
    vn_klusterRename(box, second, "renamed");
    for (const int i : {0, 1})
        EXPECT_EQ(ends[size_t(i)].find(), elems[i]) << i;
}

// Two lattices have exchanged their places after their keys were edited. Each curve must get its own keys back.
TEST_F(Undo, KnowsCurvesOfLatticesWhereverTheyStand)
{
    __VN_Model *boxes[] = {show("box"), show("ball")};
    const int cells[3] = {1, 2, 1};
    const VN_LatInterp kinds[3] = {};
    __VN_Elem *elems[2];
    fcurve *curves[2];
    for (const int i : {0, 1}) {
        VN_modelAddDefinition(boxes[i], VN_MODELTYPE_MESH, cube());
        vn_modelPutIntoLattice(boxes[i], /*branch=*/false,
                               vn_latticeAround(boxes[i], /*branch=*/false, cells, kinds));
        for (const float time : {0.f, 1.f})
            vn_latticeInsertKey(boxes[i], /*branch=*/false, time);
        elems[i] = VN_edGetElemFromLattice(boxes[i], /*branch=*/0, nullptr);
        // Keeps the curve that the callback gets for the lattice of this box.
        history::eachCurve(elems[i], [&](const VN_ARelation &, fcurve *curve) { curves[i] = curve; });
        // The values 3 and 4 tell the two curves apart.
        curves[i]->keys[1].value = float(3 + i);
    }
    vn_historyBeginCommand("edit");
    // The only change in the step: from 3 to 7, in the first curve.
    curves[0]->keys[1].value = 7;
    vn_historyEndCommand();

    // Exchanges the lattices between the boxes, and gives elements and curves their new addresses.
    // The address that owned the first curve during the edit now owns the second. A step that went
    // by it would write the 3 into the wrong curve and leave the 7 in the right one.
    std::swap(boxes[0]->nodeLat[0], boxes[1]->nodeLat[0]);
    for (const int i : {0, 1})
        elems[i]->data = curves[i]->owner = boxes[i]->nodeLat[0];
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(curves[0]->keys[1].value, 3);
    EXPECT_EQ(curves[1]->keys[1].value, 4);
}

// Two named selections have exchanged their places.
TEST_F(Undo, KnowsNamedSelectionsWhereverTheyStand)
{
    VN_selectGrafnode(list, nodeOf(show("box")), VN_ONLY_NODE);
    __VN_GrafNode *nodes[2];
    for (const int i : {0, 1}) {
        // Each selection is made in a step of its own, so that a single undo takes back only the
        // second.
        vn_historyBeginCommand("make");
        nodes[i] = vn_nselectionCreate(strdup(i == 0 ? "first" : "second"), VN_NSEL_SELECTION);
        vn_nselectionSetContent(nodes[i], nodesOnly, /*isNew=*/1);
        vn_historyEndCommand();
    }
    VN_NamedSelection *first = vn_selectionOf(nodes[0]), *second = vn_selectionOf(nodes[1]);
    __VN_Elem *elems[] = {vn_elementOf(first), vn_elementOf(second)};
    // Exchanges the contents, then lets nodes and elements point to where their own selection now
    // is. Only the addresses have changed. What stood at the address of the second selection is
    // now the first, so an undo that went by the address would remove the wrong one.
    std::swap(*first, *second);
    VN_grafnodeSetData(list, nodes[0], second);
    VN_grafnodeSetData(list, nodes[1], first);
    elems[0]->data = second;
    elems[1]->data = first;
    // Takes back the making of the second selection, so the first must be the one that is left.
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(names(VN_CHAP_NSELECTIONS), "first -");
}

// Two scenes that were joined may each have brought a selection of this name.
TEST_F(Undo, TellsNamedSelectionsOfOneNameApart)
{
    std::vector<Edit> edits;
    for (const char *scene : {"first", "second"}) {
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, nodeOf(show(scene)), VN_ONLY_NODE);
        __VN_GrafNode *node = vn_nselectionCreate(strdup("chosen"), VN_NSEL_SELECTION);
        vn_nselectionSetContent(node, nodesOnly, /*isNew=*/1);
        const int selections = chapter(VN_CHAP_NSELECTIONS);
        // The number of edits so far is also the number of the selection just made: 0 in the first
        // round and 1 in the second. The two get the same name and differ in their prefix only.
        VN_elemdictChangeName(dict, selections, elem(VN_CHAP_NSELECTIONS, int(edits.size())), scene,
                              "chosen");
        // Copies the node into the lambda, because the edits run when this loop and its variables
        // are gone.
        edits.push_back({scene, [=, this] { VN_graflistDeleteNode(list, node, /*deleteBranch=*/0); }});
    }
    expectUndone(edits);
}

// Undoing a change of a named selection makes the selection anew. Members deleted before that change must still come
// back.
TEST_F(Undo, NamedSelectionsGetBackWhatWasDeletedBefore)
{
    __VN_Model *box = show("box"), *ball = show("ball");
    fcurve *curve = animate(ball, VN_FCV_MODEL_TRANSLATION_X, 9);
    for (__VN_Model *model : {box, ball})
        VN_selectGrafnode(list, nodeOf(model), VN_ONLY_NODE);
    __VN_GrafNode *node = vn_nselectionCreate(strdup("chosen"), VN_NSEL_SELECTION);
    vn_nselectionSetContent(node, nodesOnly, /*isNew=*/1);
    const int selections = chapter(VN_CHAP_NSELECTIONS), curves = chapter(VN_CHAP_ANIMATION);
    // Adds the curve as a member by hand, since the content set above takes nodes only. So the
    // selection has members of two kinds, and each of the first two steps deletes one.
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, selections, curves,
                                     vn_elementOf(vn_selectionOf(node))->index, vn_elementOf(curve)->index,
                                     VN_REL_SELECTION_MEMBER);
    evaluate();
    const Files before = saved();
    // First the box goes, then the curve of the ball, and last the content is set again from what
    // is still there. Undo begins with the last step and makes the selection anew while box and
    // curve are still away. The two older steps must then put their members into the new
    // selection, not into the one they knew.
    const std::function<void()> steps[] = {
        [&] { VN_graflistDeleteNode(list, nodeOf(box), /*deleteBranch=*/1); },
        [&] {
            VN_setFcvTableEntriesFromChap(chapter(VN_CHAP_MODELS));
            VN_elemdictResetElemAnim(dict, vn_elementOf(ball), chapter(VN_CHAP_MODELS), ball->elem,
                                     VN_FREE_CURVES);
        },
        [&] { vn_nselectionSetContent(node, nodesOnly, /*isNew=*/0); }};
    for (const auto &step : steps) {
        vn_historyBeginCommand("step");
        step();
        vn_historyEndCommand();
    }
    // Goes back until no step is left.
    while (VN_historyUndoRedo(VN_UNDO))
        ;
    expectSame(saved(), before);
}

// The animation file is made anew with its first curve, and its icon must be as it was.
TEST_F(Undo, BringsBackTheIconOfAnAnimation)
{
    __VN_Model *box = show("box");
    animate(box, VN_FCV_MODEL_TRANSLATION_X, 9);
    // Searched for at each use. The icon goes with the last curve and is made anew by undo, so a
    // pointer kept from before would no longer be valid.
    const auto node = [&]() -> __VN_GrafNode * {
        for (__VN_GrafNode *icon : vn_nodes(list))
            if (icon->type == VN_GRAF_ANIMATION)
                return icon;
        return nullptr;
    };
    VN_selectGrafnode(list, node(), VN_ONLY_NODE);
    const int plain = node()->colour, red = VN_color4 + VN_select7WM;
    // The first step changes the colour, the second removes the only curve and the icon with it.
    const std::function<void()> steps[] = {[&] { node()->colour = red; },
                                           [&] {
                                               const int models = chapter(VN_CHAP_MODELS);
                                               VN_setFcvTableEntriesFromChap(models);
                                               VN_elemdictResetElemAnim(dict, vn_elementOf(box), models,
                                                                        box->elem, VN_FREE_CURVES);
                                           }};
    for (const auto &step : steps) {
        vn_historyBeginCommand("step");
        step();
        vn_historyEndCommand();
    }
    EXPECT_FALSE(node());
    // Brings back the curve. The new icon must be selected and red, as it was just before the
    // curve was removed.
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    ASSERT_TRUE(node());
    EXPECT_NE(node()->selected, VN_SELECTED_NOT);
    EXPECT_EQ(node()->colour, red);
    // The step for the colour was made with an icon that no longer exists. Undo and the redo after
    // it have to find the one that took its place.
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(node()->colour, plain);
    EXPECT_TRUE(VN_historyUndoRedo(VN_REDO));
    EXPECT_EQ(node()->colour, red);
}

// Padding bytes in the records of keys may differ between copies.
TEST_F(Undo, HasNoStepForGapsBetweenValues)
{
    fcurve *curve = animate(show("ball"), VN_FCV_MODEL_TRANSLATION_X, 9);
    // The first byte behind interp. The bytes from here to owner are padding as long as these two
    // fields are neighbours. A field inserted between them would be overwritten below, and the
    // test would fail for another reason.
    constexpr size_t gap = offsetof(VN_Fcvkey, interp) + sizeof curve->keys->interp;
    vn_historyBeginCommand("nothing");
    // A pattern that is not zero, so that it differs even from cleared memory. Comparing the
    // records as plain bytes would take it for an edit.
    memset(reinterpret_cast<char *>(curve->keys) + gap, 0x55, offsetof(VN_Fcvkey, owner) - gap);
    vn_historyEndCommand();
    EXPECT_EQ(vn_historySteps(), 0);
}

// Keys hold positions of points, and curves blend from one key to the next.
TEST_F(Undo, BringsBackKeysOfShapesAndClusters)
{
    __VN_Model *hand = show("hand"), *other = show("other");
    for (__VN_Model *model : {hand, other}) {
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube());
        tag(model, {1, 2, 5});
        kluster *tip = VN_klusterAddToList(model, strdup("tip"), /*makesElement=*/1);
        vn_klusterSetFromTagged(model, tip);
        // The two models have different numbers of keys, so copied animation has to change the
        // number of keys and not only their values.
        const int nbKeys = model == hand ? 3 : 2;
        for (int i = 0; i < nbKeys; ++i) {
            auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
            // Moves a point before each key, one unit further each time, so that no two keys of a
            // model are alike. Point 2 is among the tagged ones, so the cluster sees the move as
            // well as the shape.
            mesh->vertices[2].position.x += 1;
            vn_meshChanged(mesh);
            vn_meshRenewPolygonNormals(mesh);
            // The keys of clusters stand at 0, 1 and 2 seconds, those of shapes at 0, 0.5 and 1.
            // Each new cluster key comes behind the earlier ones, which is why its number equals
            // i.
            EXPECT_EQ(vn_clusterInsertKey(model, tip, float(i)), i);
            EXPECT_GE(vn_shapeInsertKey(model, 0.5f * float(i)), 0);
        }
    }
    evaluate();

    // The element is the model in both cases. The chapter from which the table is filled decides
    // whether the curves of its clusters or those of its shapes are removed. The result must be
    // above 0, so that a reset that finds no curve is noticed.
    const auto reset = [&](VN_ChapKind kind) {
        return [=, this] {
            VN_setFcvTableEntriesFromChap(chapter(kind));
            EXPECT_GT(VN_elemdictResetElemAnim(dict, vn_elementOf(hand), chapter(VN_CHAP_MODELS), hand->elem,
                                               VN_FREE_CURVES),
                      0);
            evaluate();
        };
    };
    const auto copy = [&](VN_ChapKind kind) {
        return [=, this] {
            VN_setFcvTableEntriesFromChap(chapter(kind));
            VN_elemdictCopyElemAnim(dict, vn_elementOf(hand), vn_elementOf(other), chapter(VN_CHAP_MODELS),
                                    hand->elem, other->elem);
            evaluate();
        };
    };
    expectUndone({{"a copied cluster animation", copy(VN_CHAP_CLUSTERS)},
                  {"a copied shape animation", copy(VN_CHAP_SHAPES)},
                  {"a key of a cluster",
                   [&] {
                       // Number 1 is the middle one of the three keys, so undo has to put it back
                       // between two others and not at an end.
                       EXPECT_TRUE(vn_clusterRemoveKey(hand, hand->klusters, 1));
                       evaluate();
                   }},
                  {"the animation of clusters",
                   [&] {
                       EXPECT_EQ(vn_modelDeleteAllClusterAnim(hand), 1);
                       evaluate();
                   }},
                  {"that of clusters by its curves", reset(VN_CHAP_CLUSTERS)},
                  {"that of shapes by its curves", reset(VN_CHAP_SHAPES)}});
}

TEST_F(Undo, BringsBackDeletedMaterials)
{
    __VN_Model *box = show("box"), *ball = show("ball");
    for (__VN_Model *model : {box, ball})
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube());
    std::vector<__VN_Material *> paints;
    for (const char *name : {"wood", "gold", "snow", "stone", "spare"}) {
        __VN_Material *paint = sampleMaterial();
        snprintf(paint->name, sizeof paint->name, "%s", name);
        // Wraps the literal in a string, since comparing two pointers would compare addresses. The
        // number of paints so far decides who wears the next: 0, 1 and 2 go to the box, 3 to the
        // ball, and the spare one to nobody.
        if (name != std::string("spare"))
            VN_materialAssociate(paints.size() < 3 ? box : ball, paint, /*force=*/1, /*askProjection=*/0,
                                 VN_T2D_UV);
        // Gives each paint its elements, including the spare one, which no model brings into the
        // scene.
        vn_addMaterialElements(paint);
        paints.push_back(paint);
    }
    VN_dbConvertModelMatTxt2DB(box, /*force=*/1, /*hierarchy=*/0);
    VN_dbConvertModelMatTxt2DB(ball, /*force=*/1, /*hierarchy=*/0);
    auto *mesh = static_cast<VN_Mesh *>(box->definition);
    // Polygons name their material by a number: 0, 1, 2, then 0 again. When one of the three is
    // deleted, these numbers have to follow, and undo must restore the former ones.
    for (int i = 0; i < mesh->nbPolygons; ++i)
        mesh->polygons[i].material = int16_t(i % 3);

    // Returns an edit that runs later, so it copies the number instead of referring to a parameter
    // that is gone by then.
    const auto deletes = [&](int number) {
        return [=, this] {
            VN_graflistDeleteNode(list, VN_findGlData(list, paints[size_t(number)], VN_GRAF_MATERIAL),
                                  /*deleteBranch=*/0);
        };
    };
    expectUndone({{"of some polygons", deletes(1)},
                  {"the only one of a model", deletes(3)},
                  {"that nobody wears", deletes(4)},
                  {"taken off its last model", [&] { EXPECT_TRUE(vn_modelRemoveMaterial(ball, paints[3])); }},
                  {"all of a model",
                   [&] {
                       // Takes the last material each time, so the numbers before it stay as they
                       // are. A removal that fails ends the loop, which would otherwise run
                       // forever.
                       while (box->nbMtrl > 0 && vn_modelRemoveMaterial(box, box->mtrl[box->nbMtrl - 1]))
                           ;
                   }},
                  {"together with who wears it", [=, this] {
                       // The material goes before the model that wears it, in one step. So the
                       // model is deleted when it has already lost this material, and undo has to
                       // give it back to a model that is itself restored.
                       deletes(2)();
                       VN_graflistDeleteNode(list, nodeOf(box), /*deleteBranch=*/1);
                   }}});

    // Views know a material by the number of its element, which is new after undo.
    paints[4]->dirty = 0;
    // Without a command around it, a deletion makes a step of its own, so one undo takes back just
    // this.
    deletes(4)();
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_EQ(1, paints[4]->dirty);

    // Deleted materials are freed with the history, even if a deleted model uses them.
    deletes(4)();
    VN_graflistDeleteNode(list, nodeOf(ball), /*deleteBranch=*/1);
    // Only the ball comes back, as the spare paint was deleted in an earlier step.
    VN_historyUndoRedo(VN_UNDO);
    deletes(3)();
    VN_historyDispose();
    // Of the five, the spare one and the stone are gone, which leaves wood, gold and snow.
    EXPECT_EQ(3u, objectsOf(VN_CHAP_MATERIALS).size());
}

// Undo must remove the replacements made in the same step before it restores the former objects.
TEST_F(Undo, BringsBackWhatWasReplaced)
{
    __VN_Model *box = show("box"), *ball = show("ball"), *plain = show("plain");
    for (__VN_Model *model : {box, ball, plain}) {
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube());
        // This one stays without a material, so that the second edit has nothing to replace.
        if (model == plain)
            continue;
        __VN_Material *paint = sampleMaterial();
        snprintf(paint->name, sizeof paint->name, "%s paint", model->name);
        VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, paint, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
        VN_dbConvertModelMatTxt2DB(model, /*force=*/1, /*hierarchy=*/0);
    }
    __VN_Material *paint = box->mtrl[0];
    auto *mesh = static_cast<VN_Mesh *>(box->definition);
    expectUndone(
        {{"textures of another model", [&] { VN_txtCopyFromSetup(ball, box, /*force=*/1, /*fit=*/1); }},
         {"textures for a model without a material",
          [&] { VN_txtCopyFromSetup(ball, plain, /*force=*/1, /*fit=*/1); }},
         {"the only material by several", [&] {
              // The model loses its only material and gets three others in the same step, and the
              // polygons are spread over them. If undo brought back the paint while the three were
              // still there, it would get another number than the polygons had used.
              EXPECT_TRUE(vn_modelRemoveMaterial(box, paint));
              for (int i = 0; i < 3; ++i)
                  VN_mdlAddDefaultMaterial(box);
              for (int i = 0; i < mesh->nbPolygons; ++i)
                  mesh->polygons[i].material = int16_t(i % 3);
          }}});

    // A material that is made and deleted in the same step leaves no step.
    const int steps = vn_historySteps();
    // The material is made, put on, taken off and deleted again, so nothing is left of it when the
    // command ends.
    vn_historyBeginCommand("Paint");
    __VN_Material *passing = vn_materialCopyInScene(paint);
    VN_materialAssociate(plain, passing, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    VN_materialDisassociate(plain, passing, /*relax=*/1, /*askReset=*/0);
    VN_graflistDeleteNode(list, VN_findGlData(list, passing, VN_GRAF_MATERIAL), /*deleteBranch=*/0);
    vn_historyEndCommand();
    EXPECT_EQ(steps, vn_historySteps());

    // After a redo the material is deleted again. But after an undo it is back in use, and isn't freed with the
    // history.
    EXPECT_TRUE(VN_historyUndoRedo(VN_REDO));
    EXPECT_EQ(nullptr, vn_elementOf(paint));
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    // The paint is now worn by a second model. If the history still counted it as deleted,
    // disposing of the history would free a material in use.
    VN_materialAssociate(plain, paint, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    VN_historyDispose();
    EXPECT_EQ(paint, plain->mtrl[0]);
    EXPECT_NE(nullptr, vn_elementOf(paint));
}

// The textures of the other model take the numbers of those that are deleted in the same step.
TEST_F(Undo, FormulasFindTheTexturesThatTheyDriveAgain)
{
    __VN_Model *ball = show("ball"), *box = show("box");
    const auto newPicture = [&] {
        __VN_LclMap *picture = VN_textureAllocate();
        VN_graflistAddData(list, picture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        return picture;
    };
    // Gives the box a material and a texture of its own, so that copying from the ball has
    // something to replace and delete.
    for (__VN_Model *model : {ball, box}) {
        VN_materialAssociate(model, vn_materialCopyInScene(&VN_defaultMaterial));
        vn_materialAddTexture(model->mtrl[0], newPicture());
    }
    __VN_LclMap *print = newPicture();
    vn_modelSetTextures(ball, std::span(&print, 1));
    // One formula drives the texture of the model, the other that of its material. Their factors
    // differ, so that exchanged targets would show in the values.
    addFormula("T2D " + std::string(print->name) + ".t2uoff = T");
    addFormula("T2D " + std::string(ball->mtrl[0]->texture2D->name) + ".t2uoff = 2 * T");

    vn_historyBeginCommand("textures of another model");
    VN_txtCopyFromSetup(ball, box, /*force=*/1, /*fit=*/1);
    vn_historyEndCommand();
    // Undo and then redo, so the scene ends with the copied textures in place.
    for (const int redo : {0, 1})
        EXPECT_TRUE(VN_historyUndoRedo(redo));
    // At one second T is 1, so the first formula gives 1 and the second 2 * 1 = 2.
    VN_sceneUpdate(1);
    EXPECT_FLOAT_EQ(box->txt->uOffset, 1);
    EXPECT_FLOAT_EQ(box->mtrl[0]->texture2D->uOffset, 2);
}

TEST_F(Undo, TakesMergedMaterialsApart)
{
    __VN_Model *box = show("box");
    VN_modelAddDefinition(box, VN_MODELTYPE_MESH, cube());
    for (const char *name : {"wood", "gold", "oak"}) {
        __VN_Material *paint = VN_materialAllocate();
        snprintf(paint->name, sizeof paint->name, "%s", name);
        // Wood and oak get the same red and gold another, so only two of the three can be merged.
        // That is the 1 expected from the call below.
        paint->diffuse.red = name == std::string("gold") ? 0.9f : 0.4f;
        VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED)->colour = 5;
        VN_materialAssociate(box, paint, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    }
    auto *mesh = static_cast<VN_Mesh *>(box->definition);
    // Polygons use all three materials, so merging has to move those of one material to another,
    // and undo has to separate them again.
    for (int i = 0; i < mesh->nbPolygons; ++i)
        mesh->polygons[i].material = int16_t(i % 3);
    expectUndone({{"merged", [&] { EXPECT_EQ(VN_materialOptimize(dict, /*selectedOnly=*/0), 1); }}});
    // The edit is undone at this point. The material that was merged away has a restored node,
    // which must have the colour 5 as the others do.
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter(VN_CHAP_MATERIALS)]))
        EXPECT_EQ(5, elem->grafNode->colour) << "in the schematic";
}

TEST_F(Undo, BringsBackDeletedWaves)
{
    __VN_Model *sea = show("sea"), *track = newModel("track");
    VN_modelAddDefinition(sea, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(track, VN_MODELTYPE_SPLINE, sampleSpline());
    const VN_Vector size = {1.5f, 2, 0.7f}, turn = {0.1f, 0.7f, -2}, position = {1, 2, 3};
    VN_modelSetState(sea, &size, &turn, &position);
    std::vector<wave_list_struct *> waves;
    // The first wave goes through the model, the second through its branch, and the third, made
    // like the first, through nothing.
    for (const int branch : {0, 1, 0}) {
        wave_list_struct *wave = vn_waveAllocate();
        vn_waveAmpCreate(&wave->amplitude, track);
        vn_waveCreateIconMdl(wave);
        VN_waveInitDecay(wave);
        VN_waveInitSpread(wave);
        VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
        if (waves.size() < 2)
            VN_waveAddMdl(wave, sea, branch, /*fromFile=*/0);
        waves.push_back(wave);
    }
    evaluate();

    const auto deletes = [&](int number) {
        return [=, this] {
            VN_graflistDeleteNode(list, VN_findGlData(list, waves[size_t(number)], VN_GRAF_WAVE),
                                  /*deleteBranch=*/0);
        };
    };
    expectUndone({{"of a model", deletes(0)},
                  {"of a branch", deletes(1)},
                  {"that goes through nothing", deletes(2)},
                  {"that lose their sea", [&] {
                       // Both waves that go through the sea lose it in one step. They stay in the
                       // scene, and undo has to tie them to it again, each in its own way.
                       VN_graflistDeleteNode(list, VN_findGlData(list, sea, VN_GRAF_ANY), /*deleteBranch=*/0);
                   }}});
    deletes(1)();
    VN_historyDispose(); // frees the deleted wave
    // The freed wave stood between these two, so the list must now lead from the first straight to
    // the third.
    EXPECT_EQ(waves[2], waves[0]->next);
    // The test frees the two waves that are left. The second was freed with the history and must
    // not be freed again.
    VN_waveDispose(&waves[0]);
    VN_waveDispose(&waves[2]);
}

// The animation has a file already. The next save makes a new version without asking for a name.
TEST_F(Undo, AnAnimationThatComesBackIsNotNew)
{
    __VN_Model *car = show("car");
    animate(car, VN_FCV_MODEL_ROTATION_X, 3);
    ASSERT_EQ(1, save(db));
    // Finds the live element at the top level of the chapter, which stands for the file, while the
    // curves are below it. It is searched for at each call, as undo may make another element for
    // the same file.
    const auto file = [&] {
        const VN_ElemList &animation = dict->chapters[chapter(VN_CHAP_ANIMATION)];
        for (int i = 0; i < animation.nbElems; ++i)
            if (animation.elems[i]->deleteState == VN_ELEM_LIVE && animation.elems[i]->hierLevel == 0)
                return animation.elems[i];
        return static_cast<__VN_Elem *>(nullptr);
    };
    ASSERT_EQ(VN_ELEM_SETTLED, file()->isNew);
    const std::string name = file()->listNode->fullName;
    // The car has the only curve, so the animation goes with it and no live file is left.
    VN_graflistDeleteNode(list, nodeOf(car), /*deleteBranch=*/1);
    EXPECT_EQ(nullptr, file());
    ASSERT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    ASSERT_NE(nullptr, file());
    // Settled as after the save, and under the same full name. An element that came back as a new
    // one would have lost its tie to the file that exists.
    EXPECT_EQ(VN_ELEM_SETTLED, file()->isNew);
    EXPECT_EQ(name, file()->listNode->fullName);
}

// Random edits follow each other, then all are undone, and done again
TEST_F(Undo, LeadsBackFromAnyEdits)
{
    const int levels = vn_historyLevels();
    // Leaves room for all steps of the 25 edits. With too few levels the oldest steps would be
    // dropped, and undo couldn't get back to the first snapshot. The former number is set again at
    // the end, as the history outlives the test.
    vn_historySetLevels(100);
    for (const unsigned seed : {1u, 4u, 18u}) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        std::mt19937 random(seed);
        // The numbers of mt19937 are laid down by the standard, while the distributions of the
        // library may differ between platforms. The plain remainder keeps a seed tied to the same
        // numbers. The count must not be 0.
        const auto below = [&](size_t count) { return int(random() % count); };
        std::vector<__VN_Model *> sceneModels;
        for (int i = 0; i < 8; ++i) {
            __VN_Model *model = newModel(("m" + std::to_string(i)).c_str());
            VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube());
            VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            // The first two models stay without a father. Each later one hangs under some model
            // made before it, so no circle can arise.
            if (i > 1)
                VN_modelCreateParent(nodeOf(sceneModels[below(sceneModels.size())]), nodeOf(model),
                                     VN_KEEP_SELECTION);
            if (i % 3 == 0)
                animate(model, VN_FCV_MODEL_ROTATION_X, float(i));
            sceneModels.push_back(model);
        }
        VN_itemSetConstraint(sceneModels[7], VN_GRAF_MODEL, sceneModels[1], VN_GRAF_MODEL,
                             VN_REL_POSITION_CONSTRAINT);
        evaluate();

        // Forgets the steps of the set-up, so that undoing everything ends exactly at the snapshot
        // taken next.
        VN_historyDispose();
        const Files before = saved();
        for (int i = 0; i < 25; ++i) {
            __VN_Model *model = sceneModels[below(sceneModels.size())],
                       *other = sceneModels[below(sceneModels.size())];
            // A deleted model has no node, and nothing can be done with it. Such a round is passed
            // over, so there may be fewer edits than rounds.
            if (!nodeOf(model) || !nodeOf(other))
                continue;
            // Puts the calls of one edit into one step. Only a cluster that was opened here is
            // closed below.
            const int opened = VN_historyOpenCluster();
            switch (below(6)) {
            case 0:
                VN_graflistDeleteNode(list, nodeOf(model), below(2));
                break;
            case 1:
                VN_modelCut(nodeOf(model), /*reason=*/nullptr);
                break;
            case 2:
                // Only a model without a father may join. If it is the root of the other, it would
                // end up below itself; this also rules out that both are the same model.
                if (!model->father && VN_modelRoot(other) != model) {
                    VN_modelSaveHistoryParenting(nodeOf(model), nodeOf(other), /*cut=*/0);
                    VN_modelCreateParent(nodeOf(other), nodeOf(model), VN_KEEP_SELECTION);
                }
                break;
            // The numbers 3, 4 and 5 come here, so about half of the edits are transformations.
            default:
                transform(model, below(2), below(2));
            }
            if (opened)
                VN_historyCloseCluster();
            evaluate();
            ASSERT_STREQ(vn_sceneFault(), nullptr);
        }
        const Files after = saved();
        // Counted up by undo and down by redo. A 0 at the end shows that each step taken back
        // could also be repeated.
        int steps = 0;
        for (; VN_historyUndoRedo(VN_UNDO); ++steps)
            ASSERT_STREQ(vn_sceneFault(), nullptr);
        EXPECT_GT(steps, 0);
        expectSame(saved(), before);
        while (VN_historyUndoRedo(VN_REDO))
            --steps;
        EXPECT_EQ(steps, 0);
        expectSame(saved(), after);
        while (VN_historyUndoRedo(VN_UNDO)) // deleted models belong to the history
            ;
        // The hierarchies are again as they were built. The models that have a father are reached
        // through him, so only the roots stay in the list.
        std::erase_if(models, [](const __VN_Model *model) { return model->father; });
        // A further seed would go on with a scene that is already wrong, and its failures would
        // tell nothing.
        if (HasFailure())
            break;
    }
    vn_historySetLevels(levels);
}

// Adding a scene to the open one is an undoable step, and earlier steps stay.
TEST_F(Undo, TakesBackASceneThatWasGet)
{
    const auto make = [this](const char *name) {
        __VN_Model *model = newModel(name);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube());
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        return model;
    };
    __VN_Model *guest = make("guest"), *follower = make("follower");
    animate(guest, VN_FCV_MODEL_ROTATION_X, 4);
    VN_itemSetConstraint(follower, VN_GRAF_MODEL, guest, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    const auto choose = [this](__VN_Model *model) { // both scenes have a selection with this name
        VN_graflistUnselectAll(list);
        VN_selectGrafnode(list, nodeOf(model), VN_ONLY_NODE);
        vn_nselectionSetContent(vn_nselectionCreate(strdup("chosen"), VN_NSEL_SELECTION), nodesOnly,
                                /*isNew=*/1);
    };
    choose(guest);
    nameScene("visit");
    ASSERT_EQ(1, save(db));
    // Empties the open scene, so that the guest and its follower now exist only in the file.
    clearScene();

    __VN_Model *host = make("host"), *lost = make("lost");
    animate(host, VN_FCV_MODEL_TRANSLATION_X, 5);
    choose(host);
    nameScene("visit"); // as the other scene, so that both have the same prefixes
    evaluate();
    // The first edit has been undone when the scene is added. Both scenes contain an animation and
    // a selection named "chosen", so undo has to take out the parts that came from the file and
    // leave their namesakes alone.
    expectUndone({{"Delete", [&] { VN_graflistDeleteNode(list, nodeOf(lost), /*deleteBranch=*/1); }},
                  {"Get, Scene...", [&] { ASSERT_EQ(1, VN_dbLoadScene(dict, db, "visit.1-0")); }}});
    while (VN_historyUndoRedo(VN_UNDO))
        ;
    VN_historyDispose(); // frees the models of the other scene
    takeModels();
}

TEST_F(Undo, TakesBackANamedSelectionThatWasDeletedMeanwhile)
{
    VN_selectGrafnode(list, nodeOf(show("box")), VN_ONLY_NODE);
    const Files before = saved();
    // Declared outside the steps, because the first sets it and the second deletes what it points
    // to.
    __VN_GrafNode *node = nullptr;
    const std::function<void()> steps[] = {[&] {
                                               node =
                                                   vn_nselectionCreate(strdup("chosen"), VN_NSEL_SELECTION);
                                               vn_nselectionSetContent(node, nodesOnly, /*isNew=*/1);
                                           },
                                           [&] { VN_graflistDeleteGrafnode(list, node); }};
    for (const auto &step : steps) {
        vn_historyBeginCommand("step");
        step();
        vn_historyEndCommand();
    }
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ(names(VN_CHAP_NSELECTIONS), "chosen");
    // The selection must come back with its member, not just with its name.
    EXPECT_NE(relations(elem(VN_CHAP_NSELECTIONS, 0)).find("box"), std::string::npos);
    // Takes back the making of a selection that was deleted and restored in the meantime. The step
    // has to find the restored one.
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    expectSame(saved(), before);
}

// These edits change objects without saving their former state for undo.
TEST_F(Undo, BringsBackWhatNobodySaved)
{
    __VN_Model *box = show("box"), *wall = show("wall"), *leader = show("leader"), *rail = newModel("rail");
    VN_modelAddDefinition(box, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(wall, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(rail, VN_MODELTYPE_SPLINE, sampleSpline());
    VN_graflistAddData(list, rail, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const VN_Vector high = {0, 7, 0}, low = {1, -170, 2};
    VN_modelSetTranslation(box, &high, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    wave_list_struct *wave = vn_waveAllocate();
    vn_waveInitHorizProf(wave);
    vn_waveCreateIconMdl(wave);
    VN_waveInitDecay(wave), VN_waveInitSpread(wave);
    VN_itemSetConstraint(wall, VN_GRAF_MODEL, leader, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    evaluate();

    // Looked up at each use, since undo and redo may replace the relation and its data.
    const auto relation = [&](__VN_Model *of, int id) {
        return VN_elemdictGetRelation(dict, vn_elementOf(of), id, /*chapter=*/-1, /*n=*/0);
    };
    const int models = chapter(VN_CHAP_MODELS);
    const auto limit = [&] {
        VN_itemSetConstraint(box, VN_GRAF_MODEL, box, VN_GRAF_MODEL, VN_REL_POSITION_LIMIT);
        evaluate();
    };
    // The records of the body are given before the link that adds the obstacle.
    const auto meet = [&] {
        vn_dynaGiveBodyRecords(box);
        vn_dynaConstraintLink(box, VN_DYNCONS_OBSTACLE, wall, VN_OBSTACLE_BOX);
    };
    const auto ripple = [&] { VN_waveAddMdl(wave, box, /*branch=*/0, /*fromFile=*/0); };
    const auto fit = [&] { vn_modelFitToCurve(box, rail, /*branch=*/0); };
    expectUndone({{"moved", [&] { VN_modelSetTranslation(box, &low, VN_ONLY_NODE, VN_POINTS_FOLLOW); }},
                  {"moved by a curve that is new",
                   [&] {
                       animate(leader, VN_FCV_MODEL_ROTATION_X, 90);
                       evaluate();
                   }},
                  {"a constraint ends",
                   [&] {
                       // Ends the constraint at the level of the dictionary, below the functions
                       // that edit constraints.
                       VN_elemdictRemoveSerialRelId(dict, &VN_RD, models, vn_elementOf(wall)->index,
                                                    VN_REL_POSITION_CONSTRAINT, /*serial=*/-1);
                   }},
                  {"a limit", limit},
                  {"a body with an obstacle", meet},
                  {"a wave", ripple},
                  {"on a curve", fit}});

    // expectUndone has taken these back, so they are applied again, outside of any command, as the
    // start for the edits that change or remove them. The first entry fixes the type of the list,
    // and the ones in braces are converted to it.
    for (const std::function<void()> &prepare : {std::function<void()>(limit), {meet}, {ripple}, {fit}})
        prepare();
    evaluate();
    expectUndone({{"another limit",
                   [&] {
                       // Writes straight into the record that belongs to the relation. No call
                       // announces this, so the history can only learn of it by comparing the
                       // state before and after the command.
                       void *data = relation(box, VN_REL_POSITION_LIMIT)->data;
                       static_cast<VN_RelPosLimData *>(data)->maxLimit[0] = 3;
                   }},
                  {"another matter, another obstacle",
                   [&] {
                       box->phyProps->density = 3;
                       vn_conslistFind(box, VN_DYNCONS_OBSTACLE, wall)->surfContact->obstacleKind =
                           VN_OBSTACLE_SPHERE;
                   }},
                  {"without obstacle", [&] { vn_conslistRemoveConstraint(box, VN_DYNCONS_OBSTACLE, wall); }},
                  {"without wave", [&] { VN_waveDetachMdl(wave, box); }},
                  {"elsewhere on the curve", [&] { box->nodeSplFit->translation.y += 2; }},
                  {"off the curve", [&] { VN_modelRemoveFitting(box, VN_FITTED_TO_CURVE, /*branch=*/0); }}});
    // The wave was never put into the list of the scene, so the test frees it itself.
    VN_waveDispose(&wave);
}

// Curves and formulas drive single settings of an object. Undo must restore its other settings, even if a command ends
// at another frame.
TEST_F(Undo, HoldsSettingsBesideAnimatedOnes)
{
    // Adds a curve that rises from 0 at the start to 0.5 at one second. Its values thus differ
    // from frame to frame, and moving to another frame changes the driven setting.
    const auto drive = [this](VN_ChapKind kind, const __VN_Elem *elem, int type) {
        fcurve *curve = VN_fcurveAllocate(type, nullptr);
        for (const float time : {0.0f, 1.0f})
            VN_fcurveAddKey(
                curve, VN_fkeyCreate(time, 0.5f * time, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(curve, const_cast<__VN_Elem *>(elem), chapter(kind), elem->index);
    };
    __VN_Model *wearer = show("wearer");
    animate(wearer, VN_FCV_MODEL_TRANSLATION_X, 50);
    __VN_Material *paint = sampleMaterial();
    VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_materialAssociate(wearer, paint, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    VN_dbConvertModelMatTxt2DB(wearer, /*force=*/1, /*hierarchy=*/0);
    __VN_LclMap *picture = paint->texture2D;
    light *lamp = VN_lightAllocate(VN_LIGHT_POINT);
    int lights, index;
    const __VN_Elem *lampElem = VN_elemdictFindElemFromGrafNode(
        VN_graflistAddData(list, lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED), &lights, &index);
    VN_itemSetConstraint(lamp, VN_GRAF_POINT, wearer, VN_GRAF_MODEL, VN_REL_LIGHT_CONSTRAINT);
    drive(VN_CHAP_MATERIALS, vn_elementOf(paint), VN_FCV_MATERIAL_DIFFUSE_RED);
    drive(VN_CHAP_TEXTURES2D, vn_elementOf(picture), VN_FCV_TEXTURE2D_U_SCALE);
    drive(VN_CHAP_LIGHTS, lampElem, VN_FCV_LIGHT_START);
    evaluate();
    // Makes a change and moves to another frame within one command, then returns the number of
    // steps. When the command ends, driven settings differ because of the frame and others because
    // of the change, and the history has to tell these apart.
    const auto commandTo = [this](int frame, const std::function<void()> &change) {
        vn_historyBeginCommand("Change");
        change();
        VN_frameCurrent = frame;
        evaluate();
        vn_historyEndCommand();
        return vn_historySteps();
    };
    // Moving on to frame 9 alone must leave no step. It also sets the frame from which the changes
    // below start.
    EXPECT_EQ(commandTo(9, [] {}), 0);
    // Each of these stands beside a driven setting of the same object: green beside red, the v
    // scale beside the u scale, the end beside the start.
    for (float *value : {&paint->diffuse.green, &picture->vScale, &lamp->end}) {
        SCOPED_TRACE(value == &lamp->end ? "light" : value == &picture->vScale ? "texture" : "material");
        const float before = *value;
        const std::array driven = {paint->diffuse.red, picture->uScale, lamp->start};
        // There is one step in each round, because the round before ended with an undo, and the
        // new step takes the place of the undone one.
        EXPECT_EQ(commandTo(14, [=] { *value = 0.25f; }), 1);
        for (const int redo : {0, 1, 0}) {
            EXPECT_TRUE(VN_historyUndoRedo(redo));
            EXPECT_EQ(*value, redo ? 0.25f : before);
            EXPECT_EQ(VN_frameCurrent, redo ? 14 : 9);
        }
        // After the last undo the scene is at frame 9 again, so the driven settings must have the
        // values read there. The additional parentheses keep the macro from splitting its argument
        // at the commas within the braces.
        EXPECT_EQ((std::array{paint->diffuse.red, picture->uScale, lamp->start}), driven);
    }
    // The frame is global, so it is set back for the tests that follow.
    VN_frameCurrent = 1;
}

// Changes that follow from evaluating the scene make no undo step, even if a command ends at another frame.
TEST_F(Undo, HasNoStepForWhatOnlyPlays)
{
    __VN_Model *rider = show("rider"), *follower = show("follower");
    animate(rider, VN_FCV_MODEL_TRANSLATION_X, 50);
    VN_itemSetConstraint(follower, VN_GRAF_MODEL, rider, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    evaluate();
    __VN_Material *paint = sampleMaterial();
    VN_graflistAddData(list, paint, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_materialAssociate(rider, paint, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    VN_dbConvertModelMatTxt2DB(rider, /*force=*/1, /*hierarchy=*/0);
    ASSERT_TRUE(paint->texture3D);
    paint->texture3D->udf = paint->texture3D->udf ? paint->texture3D->udf : VN_udfAllocate();
    // The last command begins and ends at frame 12, so the case without any movement is covered as
    // well.
    for (const int frame : {7, 12, 12}) {
        vn_historyBeginCommand("Play");
        VN_frameCurrent = frame;
        evaluate();
        vn_historyEndCommand();
        EXPECT_EQ(vn_historySteps(), 0);
    }
    vn_historyBeginCommand("Simulate"); // this command ends at another frame, too
    VN_frameCurrent = 3;
    const VN_Vector fallen = {0, -170, 0};
    __VN_Model *free = show("free");
    vn_historyEndCommand();
    vn_historyBeginCommand("Simulate");
    VN_frameCurrent = 9;
    // No curve or constraint moves this model, so its fall doesn't follow from the frame. It has
    // to make a step although the command also ends at another frame.
    VN_modelSetTranslation(free, &fallen, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    vn_historyEndCommand();
    EXPECT_TRUE(VN_historyUndoRedo(VN_UNDO));
    // Only the fall is taken back. The model itself was made in the step before, so it is still
    // there, at the height where it began.
    EXPECT_EQ(free->trans.y, 0);
    VN_frameCurrent = 1;
}
