// The user's work must be kept: for each edit, "Exit" must ask whether to save it, a load must bring it back, and it
// can be undone and redone at any frame.

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <new>
#include <string>

#include "core/anim/custom_value.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/construction/extrusion.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/settings.h"
#include "core/deform/cluster.h"
#include "core/deform/move_points.h"
#include "core/deform/shape.h"
#include "core/geometry/patch.h"
#include "core/kinematics/constraint.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/model/control_points.h"
#include "core/model/history.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/parenting.h"
#include "core/model/unsaved.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/system/temporary_value.h"
#include "editor/ui/one_step.h"
#include "samples/scene_maker.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"

namespace
{

// One row of the table of edits. expectKept() runs prepare, saves and loads the scene, and then
// runs make between the begin and the end of one history command.
struct Edit {
    const char *what;
    // May be empty. The scene is loaded again after it, so make has to find its objects by name or
    // type instead of keeping pointers from here.
    std::function<void()> prepare; // adds objects before the scene is first saved
    std::function<void()> make;    // the edit, as one command
    // False is for an edit that must leave all as it was: then "Exit" may not ask, and the scene
    // before and after must be equal.
    bool changes = true;           // a save has something to write
};

using SceneValues = std::map<std::string, std::string>;

// Sets the current frame as well as the time of the update, since edits read VN_frameCurrent while
// VN_sceneUpdate gets seconds.
void showFrame(int frame)
{
    VN_frameCurrent = frame;
    VN_sceneUpdate(VN_frameToSec(frame));
}

// Returns, for two frames, what a save would write and where models and their points are.
SceneValues seen()
{
    SceneValues all;
    for (const int frame : {7, 18}) {
        showFrame(frame);
        SceneValues now = writtenAnywhere();
        // Where both maps have an entry of the same name, merge keeps the one from
        // writtenAnywhere().
        now.merge(shownScene());
        for (auto &[name, content] : now)
            all[std::to_string(frame) + " " + name] = std::move(content);
    }
    // Edits and saves that follow a call of this thus start at frame 1, whatever was looked at
    // before.
    showFrame(1);
    return all;
}

// Returns the names of the entries that differ, or "".
std::string difference(const SceneValues &now, const SceneValues &wanted)
{
    // The first loop finds entries that are missing or changed, the second those that are new. For
    // example, {a: 1, c: 3} where {a: 1, b: 2} is wanted gives " (gone) b (new) c". Both contents
    // are told only for names with SHOWN in them.
    std::string names;
    for (const auto &[name, content] : wanted)
        if (const auto entry = now.find(name); entry == now.end())
            names += " (gone) " + name;
        else if (entry->second != content)
            names +=
                " " + name + (name.find("SHOWN") != name.npos ? ": " + entry->second + "not " + content : "");
    for (const auto &[name, content] : now)
        if (!wanted.contains(name))
            names += " (new) " + name;
    return names;
}

// Leads one edit through load, command, undo, redo, save and another load, and writes each
// deviation to the text, so an empty text means that all went well. The two states "before" and
// "after" are the measure for all later steps.
void expectKept(const Edit &edit, std::ostream &text)
{
    // The question about unsaved work comes first, because seen() then updates the scene at other
    // frames.
    const auto expect = [&](const char *when, const SceneValues &wanted, bool asks) {
        if (vn_hasUnsavedWork() != asks)
            text << when << (asks ? ": \"Exit\" doesn't ask\n" : ": \"Exit\" asks\n");
        if (const std::string names = difference(seen(), wanted); !names.empty())
            text << when << ", other than it should be:" << names << "\n";
    };
    if (edit.prepare)
        edit.prepare();
    showFrame(1);
    // The measure is taken from a scene that went through the file. A value that changes merely by
    // being saved and loaded is then not mistaken for an effect of the edit.
    saveCurrent();
    reopenCurrent();
    // Helpers such as movePoint() save history in prepare too. Without this, vn_historySteps()
    // could count their steps, and an undo could go back beyond the edit.
    VN_historyDispose();
    const SceneValues before = seen();
    // "before" is itself a result of seen(), so this looks a second time: two looks at an
    // untouched scene must agree, and a scene just loaded has nothing to save.
    expect("loaded", before, false);

    vn_historyBeginCommand(edit.what);
    edit.make();
    vn_historyEndCommand();
    const bool asks = vn_hasUnsavedWork();
    const SceneValues after = seen();
    // Both signs must fit edit.changes. If it is true, "Exit" must ask and the difference must not
    // be empty; if it is false, "Exit" must not ask and the difference must be empty.
    if (asks != edit.changes || difference(after, before).empty() == edit.changes)
        text << (asks ? "\"Exit\" asks" : "\"Exit\" doesn't ask") << ", changed:" << difference(after, before)
             << "\n";
    // An edit without a step skips the loops, which is reported below only if it should have
    // changed something.
    if (vn_historySteps() > 0)
        for (const int frame : {1, 18}) // seen() leaves the scene at 1
            for (const int redo : {0, 1}) {
                // For each frame, undo comes before redo, so the edit is in place again when the
                // second frame has its turn.
                showFrame(frame);
                VN_historyUndoRedo(redo);
                // Taken before any further update: undo and redo must themselves leave the models
                // where they belong, not only after the next change of frame.
                const SceneValues atOnce = shownScene();
                // Goes to the other of the two frames and back (19 - 1 = 18, 19 - 18 = 1), so that
                // the scene is evaluated anew for the comparison with what was seen at once.
                showFrame(19 - frame);
                showFrame(frame);
                if (const std::string names = difference(atOnce, shownScene()); !names.empty())
                    text << "seen at once at " << frame << (redo ? ", redone:" : ", undone:") << names
                         << "\n";
                // An undo leads back to the state that was saved, so "Exit" must no longer ask;
                // after a redo it must ask again if the edit changes something.
                expect(((redo ? "redone at " : "undone at ") + std::to_string(frame)).c_str(),
                       redo ? after : before, redo && edit.changes);
            }
    else if (edit.changes)
        text << "there is no step\n";

    // The first check is on the scene still in memory, which the save may not alter. The second is
    // on what the file brought back.
    saveCurrent();
    expect("saved", after, false);
    reopenCurrent();
    expect("loaded again", after, false);
}

} // namespace

// ---- Objects for the edits

static __VN_GrafNode *nodeOf(__VN_Model *model)
{
    return VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL);
}

// Moves a point by an offset. History is saved before anything is written, as an undo needs the
// old positions, and the model is told of its new geometry at the end. The point is counted within
// the first run of the model's points.
static void movePoint(const char *name, int point, VN_Vector by)
{
    __VN_Model *model = findModel(name);
    vn_modelSaveHistoryPoints(nodeOf(model));
    vn_PointRun points;
    vn_pointRun(model->data[0], model->type, /*runIndex=*/0, &points);
    vn_writePosition(points, point, vn_readPosition(points, point) + by);
    vn_finishMove(model->type, model->data[0]);
    VN_modelTouchGeometry(model);
}

// The size is the new scaling, not a factor on the present one. History must be saved before it is
// set.
static void scale(const char *name, VN_Vector size)
{
    __VN_Model *model = findModel(name);
    VN_modelSaveHistoryTransform(nodeOf(model), VN_SONS_FOLLOW, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
    VN_modelSetScaling(model, &size, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
}

// Like scale(), but for the position: it takes the new place, not an offset.
static void place(const char *name, VN_Vector where)
{
    __VN_Model *model = findModel(name);
    VN_modelSaveHistoryTransform(nodeOf(model), VN_SONS_FOLLOW, VN_POINTS_FOLLOW, VN_TRSFTARGET_MODEL);
    VN_modelSetTranslation(model, &where, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
}

static void tag(const char *name, std::initializer_list<int> points)
{
    for (const int point : points) {
        int16_t on = 1;
        VN_ctrlVertexGetSetTagged(findModel(name), point, /*get=*/0, &on);
    }
}

// Adds a cluster that moves the second point.
static void keyCluster(const char *name)
{
    __VN_Model *model = findModel(name);
    // The tag has to come first, because the cluster takes its points from those that are tagged.
    tag(name, {1});
    kluster *cluster = VN_klusterAddToList(model, vn_klusterNewName(model), /*makesElement=*/1);
    vn_klusterSetFromTagged(model, cluster);
    // The order makes the two keys differ: the first is inserted with the point at its old place,
    // the second after the point has moved.
    vn_clusterInsertKey(model, cluster, 0);
    movePoint(name, 1, {0.5f, 1, 0});
    vn_clusterInsertKey(model, cluster, 1);
}

// The scene must have a model of this type, since finding one is the only end of the loop.
static __VN_Model *firstOfType(VN_ModelType type)
{
    __VN_GrafNode *node = vn_currentGrafList()->first;
    while (!vn_modelOf(node) || vn_modelOf(node)->type != type)
        node = node->next;
    return vn_modelOf(node);
}

// The cluster has point 1 and the edit moves point 2, so a change of the same geometry must be
// kept although the cluster's keys don't cover it. The functions copy the pointer to the name, not
// its text, so pass a literal.
static Edit pointBesideCluster(const char *what, const char *name)
{
    return {what, [=] { keyCluster(name); }, [=] { movePoint(name, 2, {0, 0.25f, 0}); }};
}

// Adds an effect that runs a program, with keys for all its values at two frames.
static void addWash()
{
    const std::filesystem::path folder = walkedProgram().home / "effects";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "wash.cus")
        << "Menu 0\nDialog\n1, \"Wash\", 3, 0, 0, 0, 0, 300, 200\n"
           "1, 5, \"0\", 0, 0, 80, 20, 1, MIN, MAX, 0\n"
           "2, 5, \"0\", 0, 30, 80, 50, 1, MIN, MAX, 0\n"
           "3, 13, \"tint\", 10, 130, 80, 160, 0, 0, 0, 1, 0, 1, 0.5, 0.25, 0\n"
           "_SYMBOLS\nwet 1\nwarm 2\ntint 3\n_END\n_EXCLUSIVE\n_END\n"
           "Icon tub EFFECT_ICON\nData values\n";
    const std::string path = folder;
    // The folder list points into the text of "path", which is therefore declared first and lives
    // longer.
    const TemporaryValue here(VN_cusModel.folders, path.c_str());
    VN_cusScan(&VN_cusModel);
    custom_effect_list_struct *wash = nullptr;
    ASSERT_EQ(1, vn_cusApply("Model", "wash", nullptr, 0, &wash));
    // The list starts with a head that holds no value, hence the "next". A colour has four curves,
    // which reach 0.5, 0.6, 0.7 and 0.8 at frame 20; other values have one, which reaches 0.5.
    for (custom_value_struct *value = wash->dialog.values.next; value; value = value->next)
        for (int i = 0; i < (value->type == VN_CUSTOM_COLOUR ? 4 : 1); ++i)
            value->fcv[i] =
                newCurve(VN_FcurveType(0), value, VN_INTERP_SPLINE, {{1, 0}, {20, 0.5f + 0.1f * float(i)}});
}

// Needs the effect of addWash() as the first one after the head of the list, and a value of this
// name, as the loop ends only there. The component picks one curve of a colour.
static fcurve *washCurve(const char *name, int component = 0)
{
    custom_value_struct *value = VN_cusModel.sceneEffects->next->dialog.values.next;
    while (!vn_textsEqual(value->name, name))
        value = value->next;
    return value->fcv[component];
}

// Adds two materials that look the same, but whose pictures move differently.
static void addWoods()
{
    // Colour and picture are the same for both; only the last key of the picture's scale differs,
    // with 2 for "oak" and 3 for "ash". A merge that compares just the materials' own values would
    // take them for equal.
    for (const float size : {2.0f, 3.0f}) {
        __VN_Material *wood = newMaterial(size == 2 ? "oak" : "ash", {0.7f, 0.5f, 0.3f}, 0.1f);
        __VN_LclMap *rings = addPicture(wood, walkedProgram().home / "tiles", VN_T2D_XY);
        VN_materialAssociate(show(newModel("plank", VN_MODELTYPE_MESH, octahedron(1, 1), {size, 9, 0})), wood,
                             /*force=*/1, /*askProjection=*/0, /*projection=*/0);
        __VN_Elem *elem = vn_elementOf(rings);
        VN_edFcvAdd(newCurve(VN_FCV_TEXTURE2D_U_SCALE, rings, VN_INTERP_LINEAR, {{1, 1}, {20, size}}), elem,
                    chapters::textures2D, elem->index);
    }
}

// Adds a surface whose outline turns, and a light that follows a path.
static void addSail()
{
    __VN_Model *mast = show(newModel("mast", VN_MODELTYPE_SPLINE,
                                     splineThrough({{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}}), {})),
               *sail = show(newModel("sail", VN_MODELTYPE_NULL, /*geometry=*/nullptr, {}));
    // At the two frames that seen() compares, the outline has turned by about 25 degrees (80 * 6 /
    // 19) and 72 degrees (80 * 17 / 19), so a surface that doesn't follow it shows up.
    animate(mast, VN_FCV_MODEL_ROTATION_Y, VN_INTERP_LINEAR, {{1, 0}, {20, 80}});
    VN_edModelSetExtrusion(sail, mast, /*path=*/nullptr, VN_extrusionDataAllocate());

    int index;
    light *lamp = VN_newLight(VN_LIGHT_POINT);
    __VN_Elem *elem = VN_elemdictGetElemFromData(vn_currentDict(), chapters::lights, lamp, &index);
    VN_edFcvAdd(newCurve(VN_FCV_LIGHT_POSITION_X, lamp, VN_INTERP_LINEAR, {{1, 3}, {20, 9}}), elem,
                chapters::lights, index);
}

// Returns the data of the relation itself, so writing to it changes the scene. The model must
// already have a position limit.
static VN_RelPosLimData *limitOf(__VN_Model *model)
{
    return static_cast<VN_RelPosLimData *>(VN_elemdictGetRelation(vn_currentDict(), vn_elementOf(model),
                                                                  VN_REL_POSITION_LIMIT, chapters::models, 0)
                                               ->data);
}

// Selects the named materials and unselects all others, because the merge is told to take selected
// ones only. The edits below expect 0 if the two must stay apart and 1 if they become one.
static int merge(std::initializer_list<const char *> names)
{
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (node->type == VN_GRAF_MATERIAL)
            node->selected =
                std::ranges::any_of(
                    names, [=](const char *name) { return vn_textsEqual(vn_materialOf(node)->name, name); })
                    ? VN_SELECTED_NODE
                    : VN_SELECTED_NOT;
    return VN_materialOptimize(vn_currentDict(), /*selectedOnly=*/1);
}

// ---- The edits

static const Edit edits[] = {
    {"nothing", nullptr, [] {}, false},
    {"balls and their system can't have keyed shapes", nullptr,
     [] {
         for (const VN_ModelType type : {VN_MODELTYPE_METABALL, VN_MODELTYPE_META_SYSTEM})
             vn_itemSetShapeKey(firstOfType(type), VN_GRAF_MODEL, findModel("crate"));
     },
     false},

    {"a metaball goes, and its son stays",
     [] {
         // The plate becomes the ball's son here, so that deleting the ball without its branch has
         // a son to keep.
         VN_modelCreateParent(nodeOf(firstOfType(VN_MODELTYPE_METABALL)), nodeOf(findModel("plate")),
                              VN_KEEP_SELECTION);
     },
     [] {
         __VN_GrafNode *ball = nodeOf(firstOfType(VN_MODELTYPE_METABALL));
         VN_graflistDeleteNode(vn_currentGrafList(), ball, /*deleteBranch=*/0);
     }},

    pointBesideCluster("a vertex beside a keyed cluster", "crate"),
    pointBesideCluster("a key of a spline beside one", "wire"),
    pointBesideCluster("a point of a patch beside one", "bowl"),
    pointBesideCluster("a point of a NURBS curve beside one", "rail"),
    pointBesideCluster("a point of a NURBS surface beside one", "vase"),
    pointBesideCluster("a key of a face beside one", "plate"),
    {"the steps of a patch with a keyed cluster", [] { keyCluster("bowl"); },
     [] {
         __VN_Model *bowl = findModel("bowl");
         VN_modelSaveHistoryGeometry(nodeOf(bowl), VN_GEOTARGET_GEOMETRY);
         // The step count is written straight into the patch, so only the history saved on the
         // line before knows the old one.
         static_cast<VN_Patch *>(bowl->data[0])->uStep += 2;
         VN_modelTouchGeometry(bowl);
     }},
    {"a spline with a keyed cluster is closed", [] { keyCluster("wire"); },
     [] {
         __VN_Model *wire = findModel("wire");
         VN_modelSaveHistoryGeometry(nodeOf(wire), VN_GEOTARGET_GEOMETRY);
         vn_splineToggleClosed(static_cast<VN_Spline *>(wire->data[0]));
         VN_modelTouchGeometry(wire);
     }},

    {"the height of something wide and flat",
     [] {
         scale("lid", {1000, 0.01f, 1000});
     },
     [] {
         // The height grows by 0.001 beside a width of 1000, which is a millionth. A comparison
         // with a tolerance that grows with the largest side would see no change.
         scale("lid", {1000, 0.011f, 1000});
     }},

    {"a small step far away",
     [] {
         place("crate", {9000, 0.01f, 0});
     },
     [] {
         // Again the change is tiny beside the other numbers: 0.01 at a distance of 9000.
         place("crate", {9000, 0.02f, 0});
     }},

    {"one more key in one curve of an effect, a straight one", addWash,
     [] {
         // The effect's other curves keep their keys at 1 and 20 and stay splines, so afterwards
         // its curves share neither times nor kind of interpolation.
         VN_fcurveAddKey(washCurve("wet"),
                         VN_fkeyFrameCreate(9, 3, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
     }},
    {"keys of an effect at other times", addWash,
     [] {
         VN_fcurveAddKey(washCurve("warm"),
                         VN_fkeyFrameCreate(15, 3, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_SPLINE));
         // Keys count from 1. With the new one there are keys at 1, 15 and 20, so this takes the
         // last, and the curve ends at 15.
         VN_fcurveRemoveKeyIndex(washCurve("warm"), 3);
     }},
    {"an effect's colour", addWash, [] { washCurve("tint", 2)->keys[1].value = 0.9f; }},
    {"an effect's curve goes on and on", addWash, [] { washCurve("warm")->postExtrap = VN_EXTRAP_CYCLE; }},

    {"a point of a surface that moves", addSail,
     [] {
         movePoint("sail1", 2, {0, 0.25f, 0});
     }},
    {"the outline of a surface goes", addSail,
     [] { VN_graflistDeleteNode(vn_currentGrafList(), nodeOf(findModel("mast1")), /*deleteBranch=*/1); }},
    {"a light loses its keys", addSail,
     [] {
         for (__VN_Elem *elem : vn_liveElements(vn_currentDict()->chapters[chapters::lights])) {
             VN_setFcvTableEntriesFromChap(chapters::lights);
             VN_elemdictResetElemAnim(vn_currentDict(), elem, chapters::lights, elem->index, /*remove=*/1);
         }
     }},

    {"a place whose key goes along",
     [] {
         VN_glbAnim.confirmKeyEdit = 0;
         animate(findModel("crate"), VN_FCV_MODEL_TRANSLATION_Y, VN_INTERP_LINEAR, {{1, 0}, {18, 5}});
     },
     [] {
         // VN_sceneKeyEdit isn't told a model, so the selection has to name it. The edit is made
         // at frame 1, where the curve has a key with 0; the height of 2 can last only if that key
         // takes it over.
         nodeOf(findModel("crate"))->selected = VN_SELECTED_NODE;
         place("crate", {0, 2, 0});
         VN_sceneKeyEdit(VN_CNSMODE_TRANSLATION, VN_frameCurrent, /*update=*/1);
     }},

    {"a place and a size on a deck that rolls",
     [] {
         __VN_Model *deck =
             show(newModel("deck", VN_MODELTYPE_SPLINE,
                           splineThrough({{-30, 0, -30}, {30, 0, -30}, {30, 0, 30}, {-30, 0, 30}}), {}));
         animate(deck, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_LINEAR, {{1, 0}, {20, 25}});
         VN_itemSetConstraint(findModel("crate"), VN_GRAF_MODEL, deck, VN_GRAF_MODEL, VN_REL_BOUND_PLANE);
     },
     [] {
         // Two changes in one command: a single undo must take back both.
         place("crate", {1, 2, 0});
         scale("crate", {1, 2, 1});
     }},
    {"a limit of a model with keys",
     [] {
         __VN_Model *crate = findModel("crate");
         animate(crate, VN_FCV_MODEL_TRANSLATION_X, VN_INTERP_LINEAR, {{1, 0}, {20, 40}});
         VN_itemSetConstraint(crate, VN_GRAF_MODEL, crate, VN_GRAF_MODEL, VN_REL_POSITION_LIMIT);
         VN_RelPosLimData *limit = limitOf(crate);
         *limit = {};
         // The curve gives about 12.6 at frame 7 and 35.8 at frame 18. A limit of 30 thus matters
         // only at the later one, while the edit's 12 matters at both.
         limit->maxLimit[0] = 30;
         limit->isRefWorld = limit->isAreaBox = limit->maxActive[0] = 1;
     },
     [] { limitOf(findModel("crate"))->maxLimit[0] = 12; }},

    {"materials whose textures move otherwise are merged", addWoods,
     [] {
         EXPECT_EQ(0, merge({"oak", "ash"}));
     },
     false},
    {"equal materials are merged", nullptr,
     [] {
         EXPECT_EQ(1, merge({"stone", "slate"}));
     }},
};

// EDIT="a vertex" runs only the edits whose names contain these words.
TEST(Edits, StayAsTheyWereMade)
{
    ASSERT_TRUE(walkedProgram().isReady);
    const std::string wanted = getenv("EDIT") ? getenv("EDIT") : "";
    for (const Edit &edit : edits)
        if (std::string(edit.what).find(wanted) != std::string::npos) {
            EXPECT_EQ("", toldByChild([&](std::ostream &text) { expectKept(edit, text); })) << edit.what;
        }
}

// The step changes curves, cameras and lights and then throws. Nothing in this test catches the
// exception, so vn_asOneStep has to, and it must put the scene back as it was.
TEST(Edits, AreTakenBackWhenMemoryRunsOut)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  saveCurrent();
                  reopenCurrent();
                  const SceneValues before = seen();
                  SceneValues changed;
                  vn_asOneStep("Test", [&] {
                      history::eachCurve(vn_elementOf(findModel("rider")),
                                         [](const VN_ARelation &, fcurve *curve) {
                                             // Later keys move up when the first goes, so removing
                                             // key 1 until none is left empties the curve.
                                             while (curve->nbKeys > 0)
                                                 VN_fcurveRemoveKeyIndex(curve, 1);
                                         });
                      // These positions are written directly, without saving history as
                      // movePoint() does, so the step itself must know the old ones.
                      for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                          if (node->type == VN_GRAF_CAMERA)
                              static_cast<VN_Camera *>(node->data)->position.x += 2;
                          else if (node->type == VN_GRAF_SPOT)
                              static_cast<light *>(node->data)->position.x += 2;
                      // Must be taken before the throw, since the changes should be gone
                      // afterwards. It shows below that there was something to take back.
                      changed = seen();
                      throw std::bad_alloc();
                  });
                  if (difference(changed, before).empty())
                      text << "nothing was changed\n";
                  text << difference(seen(), before);
              }));
}
