// A save must contain all changes, also those that weren't marked. "Exit" must ask exactly if there are any.

#include <gtest/gtest.h>

#include <string.h>

#include <functional>
#include <map>
#include <string>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/metaball.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/unsaved.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "editor/model/commands.h"
#include "editor/model/duplicate.h"
#include "tests/built.h"
#include "tests/walk/picture.h"
#include "tests/walk/program.h"
#include "tests/walk/scene.h"

namespace
{

using SavedTexts = std::map<std::string, std::string>;

// Returns the live record, so writing to it changes the scene. The cast isn't checked, so the name
// must be that of a mesh model. The reference must not be kept over a load, which is why the
// changes below look it up anew.
VN_Mesh &meshOf(const char *name)
{
    return *static_cast<VN_Mesh *>(findModel(name)->data[0]);
}

// Jumps forwards and backwards instead of running through, and ends at frame 13, so the scene is
// left at another frame than it was loaded with.
void play()
{
    for (const int frame : {2, 7, 20, 13}) {
        VN_frameCurrent = frame;
        VN_sceneUpdate(VN_frameToSec(frame));
    }
}

// `make` takes no arguments and finds its records by itself when it is called, because the scene
// is reloaded between the changes. `what` begins the messages.
struct Change {
    const char *what;
    std::function<void()> make;
};

// Changes written directly into the records, as by a command that forgets to mark them
const Change changes[] = {
    {"the place of a point", [] { meshOf("crate").vertices[1].position.x += 0.25f; }},
    {"the place of a texture on a polygon", [] { meshOf("crate").polygons[2].nodes[1].u = 0.375f; }},
    {"the normal of a corner",
     [] {
         // Still has length 1, as 0.36 + 0.64 = 1, so normalizing it wouldn't alter it noticeably.
         meshOf("crate").polygons[2].nodes[1].normal = {0.6f, 0, 0.8f};
     }},
    {"an edge that is always drawn", [] { vn_meshEdge(&meshOf("crate"), 3).flags ^= VN_EDGE_VISIBLE; }},
    {"the precision of a curve",
     [] { static_cast<__VN_NurbsCrv *>(findModel("rail")->data[0])->noStep = 17; }},
    {"the name of a cluster",
     [] {
         __VN_Model *model = findModel("held");
         __VN_Elem *elem = vn_elementOf(model->klusters);
         // The name is kept twice, in the cluster's record and in its element, where the model's
         // name precedes it: "held" and "top" give "heldtop". Both are changed to match.
         VN_strSet(&model->klusters->name, "top");
         VN_elemdictChangeName(vn_currentDict(), chapters::clusters, elem, elem->listNode->prefix, "heldtop");
     }},
    {"the weight of a skin's point",
     [] {
         // Searches for the first joint that holds a point, changes that point's weight and the
         // joint's area limit, and stops. Joints may have no envelope or empty lists, hence the
         // chain of tests.
         for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
             if (const __VN_Model *joint = vn_modelOf(node); joint && joint->envInfo && joint->envInfo->lists)
                 if (envvert *held = joint->envInfo->lists->verts) {
                     held->weight = 40;
                     joint->envInfo->areaLimit = 0.25f;
                     return;
                 }
         ADD_FAILURE() << "no joint holds a point";
     }},
    {"a group of metaballs",
     [] {
         // The loop doesn't stop at a match, so it ends with the last system and the last ball of
         // the scene. Both are needed, as a group belongs to a system and refers to a ball.
         VN_MetaSystem *system = nullptr;
         VN_Metaball *ball = nullptr;
         for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
             if (const __VN_Model *model = vn_modelOf(node); model && model->type == VN_MODELTYPE_METABALL)
                 ball = static_cast<VN_Metaball *>(model->data[0]);
             else if (model && model->type == VN_MODELTYPE_META_SYSTEM)
                 system = static_cast<VN_MetaSystem *>(model->data[0]);
         ASSERT_TRUE(system && ball);
         metaGroup *group = nullptr;
         // Fills in `group`, which the next call needs. A group without a ball would be a smaller
         // change than the one meant here.
         VN_metaSystemAddGroup(system, "puddle", &group);
         vn_metaGroupAddBall(group, ball);
     }},
    {"the colour of a material",
     [] {
         const int index = VN_elemdictFindElemByNameOnly(
             vn_currentDict(), chapters::materials, /*skip=*/nullptr, "glaze", /*root=*/-1, /*loadedOnly=*/0);
         const __VN_Elem *glaze = VN_elemdictGetElem(vn_currentDict(), chapters::materials, index);
         // Leaves the lambda before the pointer is used, if the scene has no such material.
         ASSERT_NE(nullptr, glaze);
         vn_materialOf(glaze)->diffuse.red = 0.625f;
     }},
    {"the place of a light",
     [] {
         __VN_GrafNode *node = vn_currentGrafList()->first;
         // Has no test for the end of the list, so the scene must contain a light.
         while (!vn_graftypeIsLight(node->type))
             node = node->next;
         vn_lightOf(node)->position.y += 1;
     }},
    {"the camera's automatic field of view", [] { VN_procData->camera->autoFov = 1; }},
    {"the place of a model", [] { findModel("plate")->trans.y = 3; }},
};

// Returns the entries with another content.
SavedTexts differing(const SavedTexts &now, const SavedTexts &then)
{
    // Looks in one direction only: entries that are new or changed in `now` are returned, while
    // those that exist just in `then` are ignored. With now {a:1, b:2} and then {b:3, c:4} the
    // result is a and b. Callers must therefore mind the order of the arguments.
    SavedTexts result;
    for (const auto &[name, content] : now)
        if (const auto former = then.find(name); former == then.end() || former->second != content)
            result[name] = content;
    return result;
}

// Puts a space before each name, so the result can follow a message directly and is empty for no
// files.
std::string namesOf(const SavedTexts &files)
{
    std::string text;
    for (const auto &[name, content] : files)
        text += " " + name;
    return text;
}

} // namespace

TEST(Saves, HaveWhatNobodyHasMarked)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  saveCurrent(); // another test may have removed the version before
                  reopenCurrent();
                  // One child goes through the whole list, and nothing is taken back, so later
                  // changes are made to a scene that already has the earlier ones.
                  for (const Change &change : changes) {
                      saveCurrent();
                      // Taken right after a save, so that the next difference comes from this
                      // change alone.
                      const SavedTexts before = writtenAnywhere();
                      if (vn_hasUnsavedWork())
                          text << change.what << ": something is unsaved before\n";
                      change.make();
                      // Holds just the entries that the change has altered. Comparing these with
                      // the loaded scene finds a loss without telling of unrelated entries.
                      const SavedTexts changed = differing(writtenAnywhere(), before);
                      // Two separate demands: the written text must differ, and the question at
                      // "Exit" must be due, though nobody has marked the record.
                      if (changed.empty() || !vn_hasUnsavedWork())
                          text << change.what << ": no change is seen\n";
                      saveCurrent();
                      reopenCurrent();
                      const SavedTexts loaded = writtenAnywhere();
                      // Text that was altered must be found unaltered after the load. Further
                      // entries of the loaded scene don't count.
                      text << (differing(changed, loaded).empty()
                                   ? ""
                                   : change.what + std::string(" is lost:") +
                                         namesOf(differing(changed, loaded)) + "\n");
                      // A second round trip, in which both the load and the save between run
                      // without the editor. The last load uses the editor again, so that its
                      // result is comparable with `loaded`.
                      reopenCurrent(/*withEditor=*/false);
                      saveCurrent(/*withEditor=*/false);
                      reopenCurrent();
                      // Compares with the whole loaded scene, not just with the changed entries,
                      // so anything that this second round trip drops is told.
                      const SavedTexts lost = differing(loaded, writtenAnywhere());
                      text << (lost.empty() ? ""
                                            : change.what + std::string(" is lost without an editor:") +
                                                  namesOf(lost) + "\n");
                  }
              }));
}

TEST(Saves, LookAsTheirScenesDid)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  VN_deleteAll();
                  makeTiedScene(walkedProgram().home);
                  // Evaluates before it renders, so that the picture shows the given frame and not
                  // the last one.
                  const auto picture = [](int frame) {
                      VN_frameCurrent = frame;
                      VN_sceneUpdate(VN_frameToSec(frame));
                      return renderedScene();
                  };
                  // The declarations run from left to right: frame 10 comes first, then frame 1.
                  // So the scene is saved while it stands at frame 1.
                  const std::string middle = picture(10), start = picture(1);
                  saveCurrent();
                  reopenCurrent();
                  // Frame 1 is drawn first after the load, then frame 10. A single differing pixel
                  // is a fault.
                  for (const auto &[frame, before] : {std::pair(1, start), std::pair(10, middle)})
                      if (const int count = differingPixels(picture(frame), before); count > 0)
                          text << count << " pixels differ at frame " << frame << "\n";
              }));
}

TEST(Exit, AsksOnlyWhenWorkWouldBeLost)
{
    // Clears the former selection first, so that the commands below act on the named model alone.
    const auto select = [](const char *name) {
        VN_graflistUnselectAll(vn_currentGrafList());
        VN_selectGrafnode(vn_currentGrafList(),
                          VN_findGlData(vn_currentGrafList(), findModel(name), VN_GRAF_MODEL), VN_ONLY_NODE);
    };
    // Makes one undo step, as a command of the editor does. The selection is made inside it, so
    // undoing covers that too.
    const auto command = [=](const char *model, const std::function<void()> &act) {
        vn_historyBeginCommand("Test");
        select(model);
        act();
        vn_historyEndCommand();
    };
    // `asks` tells whether "Exit" must ask once `act` has run. Building the table touches no
    // scene, because the functions are merely stored and run later in a child of their own.
    const struct {
        const char *what;
        bool asks;
        std::function<void()> act;
    } cases[] = {
        {"nothing was done", false, [] {}},
        {"the scene was played", false, play},
        {"something was selected", false,
         [=] {
             select("rail");
             int16_t on = 1;
             VN_ctrlVertexGetSetTagged(findModel("rail"), 1, /*get=*/0, &on);
         }},
        {"a point of a curve with shapes was tagged", false,
         [] {
             VN_shapeAddKey(findModel("rail"), /*ask=*/0, /*fromDefinition=*/0);
             // Adding the shape key is a real change. It is declared saved here, so that only the
             // tagging after it can cause a question.
             vn_noteAllSaved();
             int16_t on = 1;
             VN_ctrlVertexGetSetTagged(findModel("rail"), 1, /*get=*/0, &on);
         }},
        {"all points of models with shapes and clusters were tagged", false,
         [] {
             __VN_Model *crate = findModel("crate");
             // Goes by the number of control points that belong to the model's type, so it serves
             // meshes and curves alike.
             const auto tagAll = [](__VN_Model *model) {
                 int16_t on = 1;
                 for (int i = 0; i < vn_nbControlPoints(model->data[0], model->type); ++i)
                     VN_ctrlVertexGetSetTagged(model, i, /*get=*/0, &on);
             };
             // The cluster below is made from the tagged points, so one must be tagged before.
             int16_t on = 1;
             VN_ctrlVertexGetSetTagged(crate, 1, /*get=*/0, &on);
             vn_klusterSetFromTagged(
                 crate, VN_klusterAddToList(crate, vn_klusterNewName(crate), /*makesElement=*/1));
             vn_clusterInsertKey(crate, crate->klusters, /*time=*/0);
             VN_shapeAddKey(findModel("rail"), /*ask=*/0, /*fromDefinition=*/0);
             VN_shapeAddKey(findModel("bowl"), /*ask=*/0, /*fromDefinition=*/0);
             // Ends the preparation: the cluster, its key and the shapes count as saved. The
             // tagging that follows must not be taken for a change of them.
             vn_noteAllSaved();
             for (const char *name : {"crate", "shaped", "rail", "bowl", "wire", "vase", "plate"})
                 tagAll(findModel(name));
         }},
        {"a key changed without a step", true,
         [] {
             // No command surrounds this, so the history knows nothing of it, and the question
             // must come from the changed curve itself. The curve needs at least two keys.
             fcurve *curve =
                 VN_edFindFcv(vn_elementOf(findModel("wheel")), VN_RELGR_TRANSFO, VN_ATTR_MODEL_ROTATION);
             curve->keys[1].value += 1;
         }},
        {"the frames changed", true, [] { ++VN_frameEnd; }},
        {"a model was saved, but not the scene", true,
         [=] {
             const TemporaryValue nobodyAnswers(VN_standaloneRenderer, 1);
             findModel("plate")->trans.y = 3;
             select("plate");
             VN_edGetSelectedElements(vn_currentDict());
             int ask = 1;
             // Saves the chosen model but no other chapter. The plate's new place is then on disk,
             // yet the scene isn't, so the question is still due.
             EXPECT_TRUE(VN_elemdictSaveElements(vn_currentDict(), VN_pDbiout, /*selectedOnly=*/1,
                                                 /*backup=*/0, chapters::models, &ask));
         }},
        {"a model was deleted", true,
         [=] { command("vase", [] { VN_deleteSelection(/*noQuestions=*/0); }); }},
        {"... and came back", false,
         [=] {
             // After the undo the scene is as it was saved, so having run a command must not be
             // enough to cause a question.
             command("vase", [] { VN_deleteSelection(/*noQuestions=*/0); });
             VN_historyUndoRedo(VN_UNDO);
         }},
        {"a point was moved and came back", false,
         [=] {
             command("crate", [] {
                 // Must come before the point is moved, since it records the geometry to which the
                 // undo returns.
                 VN_modelSaveHistoryGeometry(
                     VN_findGlData(vn_currentGrafList(), findModel("crate"), VN_GRAF_MODEL),
                     VN_GEOTARGET_GEOMETRY);
                 const VN_Vector position = {3, 2, 1};
                 VN_meshMoveVertex(&meshOf("crate"), 1, &position);
             });
             VN_historyUndoRedo(VN_UNDO);
         }},
        {"a copy was made and undone", false,
         [=] {
             command("crate", [] { vn_duplicateSelection(); });
             VN_historyUndoRedo(VN_UNDO);
         }},
    };
    ASSERT_TRUE(walkedProgram().isReady);
    // Each case has a child of its own, so what one does to the scene in memory can't reach the
    // next.
    for (const auto &each : cases)
        EXPECT_EQ("", toldByChild([&](std::ostream &text) {
                      saveCurrent(); // another test may have removed the version before
                      reopenCurrent();
                      if (vn_hasUnsavedWork())
                          text << "unsaved after a load\n";
                      each.act();
                      // Checks both directions: a question that is missing and one that is
                      // needless are both faults.
                      if (vn_hasUnsavedWork() != each.asks)
                          text << (each.asks ? "not asked" : "asked");
                  }))
            << each.what;
}

// Samples with all kinds of animation, deformation and construction
TEST(Exit, AsksNothingWhenSceneWasOnlyPlayed)
{
    ASSERT_TRUE(walkedProgram().isReady);
    for (const char *sample :
         {"carved_models", "custom_effects", "potted_plant", "ripples", "sailing_boat", "shape_shifters",
          "skinned_limbs", "walking_figure", "workshop", "wrecking_ball"})
        EXPECT_EQ(
            "", toldByChild([=](std::ostream &text) {
                const std::string folder = walkedProgram().home / sample,
                                  program = walkedProgram().project / built(sample);
                // Ends with a null pointer, as argument lists do. The entries point into `folder`
                // and `program`, which must live until the program has run.
                const char *const arguments[] = {program.c_str(), folder.c_str(), nullptr};
                VN_standaloneRenderer = 1;
                VN_tellsProgress = 0;
                VN_deleteAll();
                VN_standaloneRenderer = 0;
                std::filesystem::remove_all(folder); // left by another test
                if (VN_runProgram(arguments) != 0)
                    text << "no scene";
                // The database is given copies on the heap, which outlive the local strings.
                VN_pDbiin = VN_dbDirAddDatabase(&VN_dbdir, strdup(sample), strdup(folder.c_str()));
                VN_dbDatabaseListChapters(vn_currentDict(), VN_pDbiin, /*quiet=*/1);
                // The scene is expected under the sample's name with the ending ".1-0", such as
                // "ripples.1-0".
                if (!VN_dbLoadScene(vn_currentDict(), VN_pDbiin, (std::string(sample) + ".1-0").c_str()))
                    text << "not loaded";
                play();
                if (vn_hasUnsavedWork())
                    text << "asked";
            }))
            << sample;
}

// Frame after frame, as "Play" shows them. Each evaluation begins with the results of the last one.
TEST(Exit, AsksNothingWhileTiedThingsPlay)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  VN_deleteAll();
                  makeTiedScene(walkedProgram().home);
                  saveCurrent();
                  reopenCurrent();
                  const auto at = [](int frame) {
                      VN_frameCurrent = frame;
                      VN_sceneUpdate(VN_frameToSec(frame));
                  };
                  // Asks after each frame and not just at the end, so that the message names the
                  // first frame at which the evaluation has drifted from the saved state.
                  for (int frame = 1; frame <= 20; ++frame) {
                      at(frame);
                      if (vn_hasUnsavedWork())
                          text << "asked at frame " << frame << "\n";
                  }
                  // The counterpart to the loop above: whatever is overlooked as an effect of
                  // playing, a shift of 0.01 by hand must still be noticed.
                  findModel("a")->trans.y += 0.01f;
                  // Looks at the frame of the change, at the next one, and after a jump back to
                  // the start, since evaluating the ties must not hide the change.
                  for (const int frame : {20, 21, 1}) {
                      at(frame);
                      if (!vn_hasUnsavedWork())
                          text << "a change isn't seen at frame " << frame << "\n";
                  }
              }));
}
