// In animated scenes, too, the user's changes must be kept, whatever else moves there.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "core/anim/attribute_value.h"
#include "core/anim/dopesheet.h"
#include "core/anim/dopesheet_rows.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/scene_info.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/delete_all.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/curves_of_element.h"
#include "core/model/model.h"
#include "core/model/unsaved.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/dopesheet/keys.h"
#include "tests/built.h"
#include "tests/walk/positions.h"
#include "tests/walk/program.h"

namespace fs = std::filesystem;

namespace
{

// Changes, plays and saves animated sample scenes, and reports what was lost or needlessly stored.
// The tests run their work in child processes through toldByChild and expect back an empty text,
// so each line written there is a fault. Inside a child, a sample is loaded, the helpers here
// evaluate frames, alter objects, save and load again, and the resulting positions, file names or
// unsaved state are compared with those from before. The helpers share the current scene and
// VN_frameCurrent, which has to be set together with an evaluation, or the objects would still
// stand as at the former frame.
void at(int frame)
{
    VN_frameCurrent = frame;
    VN_sceneUpdate(VN_frameToSec(frame));
}

// Visits other frames, after which values that were set by hand on animated objects are gone.
void visitOtherFrames()
{
    // Read first, because at() overwrites VN_frameCurrent. The own frame comes last in the list,
    // so the caller is back where it was: from frame 15 the visits go to 16, 24 and 15.
    const int frame = VN_frameCurrent;
    for (const int other : {frame + 1, frame + 9, frame})
        at(other);
}

// Hands the visitor an untyped pointer, so the kind that comes with it must decide the cast, as
// change() does. The name joins chapter and element for use in messages.
template <class Visit>
void eachObject(Visit visit)
{
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_CAMERAS, VN_CHAP_LIGHTS}) {
        const VN_ElemList &list = vn_chapterOfKind(vn_currentDict(), kind);
        // Deleted elements and those without data stay in the list, so they are passed over here
        // and a visitor needn't check for them.
        for (int i = 0; i < list.nbElems; ++i)
            if (list.elems[i]->deleteState == VN_ELEM_LIVE && list.elems[i]->data)
                visit(kind, list.elems[i]->data.object,
                      std::string(list.name) + " " + list.elems[i]->listNode->name);
    }
}

// The values index the tables `done`, `types` and `more`, and a random number modulo 3 is cast to
// this type. A new value or another order must be carried through all of these.
enum Change { MOVE, TURN, SCALE };
// Stands between an object's name and the child's text, which begins with a space of its own.
constexpr const char *done[] = {" moved,", " turned,", " scaled,"};

// Changes an object as the spreadsheet does.
void change(VN_ChapKind kind, void *object, Change how)
{
    // Cameras and lights are written directly in their records, without any call that could mark
    // them as changed.
    if (kind == VN_CHAP_CAMERAS) {
        auto *camera = static_cast<VN_Camera *>(object);
        (how == MOVE ? camera->position.y : how == TURN ? camera->rotation.z : camera->interest.x) += 0.5f;
    } else if (kind == VN_CHAP_LIGHTS) {
        // Lights have no case of their own for SCALE: both TURN and SCALE shift the interest by
        // 0.5.
        auto *lamp = static_cast<light *>(object);
        (how == MOVE ? lamp->position.y : lamp->interest.x) += 0.5f;
    } else {
        auto *model = static_cast<__VN_Model *>(object);
        // Both tables follow the order of Change: MOVE adds 2 to the X translation, TURN adds 20
        // to the Y rotation, SCALE adds 0.5 to the X scaling.
        constexpr int types[] = {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_ROTATION_Y, VN_FCV_MODEL_SCALING_X};
        constexpr float more[] = {2, 20, 0.5f};
        const int type = types[how];
        VN_AttributeValue value = {};
        VN_modelGetParam(type, model, nullptr, &value, QLN_COORDSYS_LOCAL);
        // The change is relative, so the value is read first: a translation of 1.5 becomes 3.5.
        // Reading and writing must use the same coordinate system, or the sum would mix local
        // values with others.
        value = {VN_TYP_FLOAT, {.f = value.value.f + more[how]}};
        VN_modelSetParam(type, model, nullptr, &value, QLN_COORDSYS_LOCAL);
    }
}

bool save()
{
    VN_standaloneRenderer = 1; // no questions are asked
    vn_edGetDirtyFlags(vn_currentDict());
    // The result is held in a variable so that the switch is set back whether or not the save
    // succeeds.
    const bool isSaved = VN_dbSaveScene(VN_pDbiout, vn_currentDict(), /*backup=*/0, /*selectedOnly=*/0,
                                        /*oldName=*/nullptr, /*noNameCheck=*/0);
    VN_standaloneRenderer = 0;
    return isSaved;
}

// Replaces the scene in memory by its saved state and returns to the same frame, so that positions
// can be compared with earlier ones. Pointers to objects taken before this call must not be used
// after it.
bool loadAgain()
{
    // Copied into a string before the deletion, so that the name doesn't depend on an element of
    // the scene that is going away.
    const std::string scene = VN_elemdictCreateDefaultDsc(vn_currentDict())->listNode->fullName;
    const int frame = VN_frameCurrent;
    VN_standaloneRenderer = 1;
    VN_deleteAll();
    VN_standaloneRenderer = 0;
    const bool isLoaded = VN_dbLoadScene(vn_currentDict(), VN_pDbiin, scene.c_str());
    // Loading may leave another frame current, so the remembered one is set and evaluated again.
    at(frame);
    return isLoaded;
}

} // namespace

// Has no state of its own. The parameter is the name of a sample program, and the values are
// listed at the end of the file.
class Samples : public testing::TestWithParam<std::string>
{
};

// Uses two levels of child processes. The outer one loads and plays the sample once, and the inner
// ones each start from that state in memory, so that one change never adds to another. The files
// are shared by them all, though, and must be restored by hand.
TEST_P(Samples, KeepWhatTheUserChanges)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const Sample sample = loadSample(GetParam());
                  if (sample.scene.empty()) {
                      text << "no scene";
                      return;
                  }
                  // Taken before any inner child can save into the folder.
                  const fs::path kept = sample.folder + ".kept";
                  fs::copy(sample.folder, kept, fs::copy_options::recursive);
                  const int frame = VN_frameCurrent + 14;
                  // Evaluates without writing VN_frameCurrent, on which both bounds rest. Starting
                  // at frame 1, it plays 1 to 41, and the comparison is then made at frame 15.
                  for (int each = VN_frameCurrent; each <= VN_frameCurrent + 40; ++each)
                      VN_sceneUpdate(VN_frameToSec(each));
                  at(frame);
                  // The inner children visit the same frames before they measure, so both sides of
                  // the comparison are reached in the same way.
                  visitOtherFrames();
                  if (vn_hasUnsavedWork())
                      text << "asks after it was played\n";
                  const Positions before = positions();
                  eachObject([&](VN_ChapKind kind, void *object, const std::string &name) {
                      for (const Change how : {MOVE, TURN, SCALE}) {
                          const std::string told = toldByChild([&](std::ostream &fault) {
                              change(kind, object, how);
                              at(frame);
                              // Gives the animation the chance to replace the value set by hand.
                              // What still differs afterwards is a change that the user would
                              // expect to keep.
                              visitOtherFrames();
                              const Positions changed = positions();
                              const std::string what = differing(changed, before);
                              // Here the animation has taken the change back, so there is nothing
                              // to ask about or to save.
                              if (what.empty())
                                  return;
                              if (!vn_hasUnsavedWork())
                                  fault << " isn't asked about:" << what;
                              // The order matters: save, then see that nothing is left unsaved,
                              // then load. The positions are compared only if all three went well,
                              // since otherwise the loaded scene would say nothing about the save.
                              if (!save() || vn_hasUnsavedWork() || !loadAgain())
                                  fault << " isn't saved";
                              else if (const std::string lost = differing(changed, positions());
                                       !lost.empty())
                                  fault << " is lost by a save:" << lost;
                          });
                          if (!told.empty())
                              text << name << done[how] << told << "\n";
                          // What the inner child wrote outlives it. The folder is removed first,
                          // because a mere copy over it would leave the files that the save has
                          // added.
                          fs::remove_all(sample.folder);
                          fs::copy(kept, sample.folder, fs::copy_options::recursive);
                      }
                  });
              }));
}

// A suite of its own, so that its tests can run with a longer list of samples than those of
// Samples.
class LookedAt : public Samples
{
};

// Visiting another frame must not make an undo step. The next save may only store the new current frame, also if it is
// the first save after a load.
TEST_P(LookedAt, AreAsTheyWere)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const Sample sample = loadSample(GetParam());
                  if (!save() || !loadAgain()) // the sample program made it without the editor
                      text << "not saved\n";
                  // Names are relative to the sample's folder even if just one chapter is
                  // searched, so that the results for "/SCENES" can be erased from those for the
                  // whole folder.
                  const auto filesIn = [&](const std::string &chapter) {
                      std::set<std::string> files;
                      for (const auto &file : fs::recursive_directory_iterator(sample.folder + chapter))
                          files.insert(fs::relative(file.path(), sample.folder));
                      return files;
                  };
                  // Stays the same for both rounds, so a file that appears in the first is told
                  // again in the second.
                  const std::set<std::string> before = filesIn("");
                  // The first round stays at the loaded frame, where no new file at all is
                  // allowed. The second goes 14 frames on, where the scene's own files may be new.
                  for (const int later : {0, 14}) {
                      // The evaluation runs inside a command, so that the history would make a
                      // step of anything it takes for a change.
                      vn_historyBeginCommand("Play");
                      at(VN_frameCurrent + later);
                      vn_historyEndCommand();
                      if (vn_historySteps() > 0)
                          text << "a step holds what only time has moved\n";
                      if (!save())
                          text << "not saved\n";
                      std::set<std::string> files = filesIn("");
                      if (later)
                          for (const std::string &scene : filesIn("/SCENES"))
                              files.erase(scene);
                      for (const std::string &file : files)
                          if (!before.contains(file))
                              text << file << " is new " << later << " frames later\n";
                  }
              }));
}

// Several objects are changed at several frames.
TEST_P(LookedAt, AreAsTheyWereOnceAllIsUndone)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const Sample sample = loadSample(GetParam());
                  const int frame = VN_frameCurrent;
                  if (!save() || !loadAgain())
                      text << "not saved\n";
                  // The record points into the loaded scene, so the list is filled after
                  // loadAgain(), which replaces the elements.
                  struct Object {
                      VN_ChapKind kind;
                      void *record;
                      std::string name;
                  };
                  std::vector<Object> objects;
                  eachObject([&](VN_ChapKind kind, void *object, const std::string &name) {
                      objects.push_back({kind, object, name});
                  });
                  // The fixed seed gives the same edits in every run, so that a failure can be
                  // repeated.
                  std::minstd_rand random(1);
                  for (int round = 0; round < 25; ++round) {
                      std::string done;
                      for (int edit = 0; edit < 4; ++edit) {
                          // The index is taken modulo the number of objects, so a sample must have
                          // at least one. The draws stand in separate statements, which fixes
                          // their order.
                          const Object &object = objects[random() % objects.size()];
                          const auto how = Change(random() % 3);
                          // Happens before the command begins, so that the change of frame isn't
                          // part of the step. The frames lie 0 to 29 after the first one.
                          at(frame + int(random() % 30));
                          vn_historyBeginCommand("Change");
                          change(object.kind, object.record, how);
                          // Evaluates within the command, so that whatever follows the changed
                          // object belongs to the same step.
                          at(VN_frameCurrent);
                          vn_historyEndCommand();
                          done += " " + object.name + " at " + std::to_string(VN_frameCurrent);
                      }
                      // Goes on until no step is left, which takes back the four edits of this
                      // round.
                      while (VN_historyUndoRedo(VN_UNDO))
                          ;
                      if (vn_hasUnsavedWork()) {
                          text << "asked after these were undone:" << done << "\n";
                          // Takes the present state as saved, so that one fault isn't told again
                          // by the later rounds.
                          vn_noteAllSaved();
                      }
                  }
              }));
}

// The last argument names the tests after their samples, so the names must be unique and consist
// of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Animated, LookedAt,
                         testing::Values("carved_models", "custom_effects", "fairground", "potted_plant",
                                         "sailing_boat", "skinned_limbs"),
                         [](const auto &sample) { return sample.param; });

// Models that follow the changed curve return to their former values and must not be saved again.
TEST_P(Samples, SaveNoModelThatIsAsItWas)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  const Sample sample = loadSample(GetParam());
                  const auto modelFiles = [&] {
                      std::set<std::string> files;
                      for (const auto &file : fs::directory_iterator(sample.folder + "/MODELS"))
                          files.insert(file.path().filename());
                      return files;
                  };
                  at(VN_frameCurrent + 14);
                  const std::set<std::string> before = modelFiles();
                  const VN_ElemList &models = vn_currentDict()->chapters[chapters::models];
                  std::string changed;
                  // `changed` also serves as a flag: once it holds a name, both this loop and the
                  // visitor below leave the other curves alone.
                  for (int i = 0; i < models.nbElems && changed.empty(); ++i)
                      history::eachCurve(models.elems[i], [&](const VN_ARelation &, fcurve *curve) {
                          if (!changed.empty() || curve->nbKeys == 0)
                              return;
                          curve->keys[0].value += 0.1f;
                          // hierRoot is an index into the same list. The root's name is noted,
                          // since the check below expects the new file under that name.
                          changed = models.elems[models.elems[i]->hierRoot]->listNode->name;
                      });
                  if (changed.empty() || !vn_hasUnsavedWork() || !save())
                      text << "no curve was changed and saved";
                  // The dot ends the name: if "arm" was changed, a new "arm2.x" is still told,
                  // because it doesn't contain "arm.".
                  for (const std::string &file : modelFiles())
                      if (!before.contains(file) && file.find(changed + ".") == file.npos)
                          text << file << " is new\n";
              }));
}

// Models whose animation is switched off keep their places, and skins get the shape that they have without a skeleton.
TEST_P(Samples, LookTheSameAfterALoadWhenAllIsSwitchedOff)
{
    ASSERT_TRUE(walkedProgram().isReady);
    EXPECT_EQ("", toldByChild([](std::ostream &text) {
                  loadSample(GetParam());
                  at(VN_frameCurrent + 14);
                  for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
                      node->selected = VN_SELECTED_NODE;
                  VN_dopeItemTableUpdate();
                  // Kept from before the switching, to prove below that the switches had an
                  // effect.
                  const Positions moving = positionsAt(VN_frameCurrent + 9);
                  // Runs over a copy of the rows, so that the loop stays valid even if switching a
                  // row rebuilds the table.
                  for (const vn_DopeRow &row : std::vector(vn_dopeRows))
                      vn_dopeSwitch(row);
                  visitOtherFrames();
                  const Positions before = positions();
                  // If the objects still moved as before, the comparison after the load would
                  // prove nothing.
                  if (differing(moving, positionsAt(VN_frameCurrent + 9)).empty())
                      text << "nothing is switched off";
                  if (!save() || !loadAgain())
                      text << "not saved";
                  text << differing(before, positions());
              }));
}

INSTANTIATE_TEST_SUITE_P(Animated, Samples, testing::Values("fairground", "skinned_limbs"),
                         [](const auto &sample) { return sample.param; });
