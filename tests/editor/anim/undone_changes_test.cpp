// Changes of the animation by commands are undone, redone and undone again.

#include <cmath>
#include <set>

#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/channel/setup.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/deform/metaball/grouping.h"
#include "core/deform/wave.h"
#include "core/geometry/spline.h"
#include "core/geometry/spline_types.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/light_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/unsaved.h"
#include "core/system/text.h"
#include "editor/anim/animation_owner.h"
#include "tests/anim/item_scene.h"
#include "tests/database/differing.h"
#include "tests/formula.h"
#include "tests/one_command.h"

namespace
{
// Provides a small animated scene and the steps from which the table at the end builds its cases.
// Each step takes no arguments and returns nothing, so that a Change can point to it. Steps share
// their results through the members below, and some need another one to run first.
struct Scene : ItemScene {
    void SetUp() override
    {
        ItemScene::SetUp();
        // Starts without any device setup, so that connect() really adds the first one.
        vn_vantChn = nullptr;
        ball = shown("ball");
        other = shown("other");
        curve = animate(ball, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {2, 20}});
        // The two metaballs become sons of the system before it enters the list. The grouping
        // steps count on exactly these two.
        clay = vn_newMetaSystemModel();
        for (int i = 0; i < 2; ++i)
            VN_modelCreateParentship(clay, vn_newMetaballModel());
        VN_graflistAddData(list, clay, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_sceneRefresh();
    }
    void TearDown() override
    {
        // The history goes first, while the objects that its steps concern still exist. The rest
        // uses other and not ball, because a test may have deleted the ball.
        VN_historyDispose();
        VN_edRemoveElemExpressions(dict, vn_elementOf(other), models(), vn_elementOf(other)->index);
        vn_chnDispose(std::exchange(vn_vantChn, nullptr));
        ItemScene::TearDown();
    }

    // Looks the tie up at each call instead of keeping a pointer, since undo and redo may put
    // another object in its place.
    VN_ARelation *tieOfCurve()
    {
        return VN_elemdictGetRelation(dict, vn_elementOf(ball), VN_ATTR_MODEL_TRANSLATION,
                                      chapter(VN_CHAP_ANIMATION), 0);
    }
    void switchOffForAWhile()
    {
        vn_relationActiveRangeSetKey(tieOfCurve(), vn_elementOf(ball), models(), 0.5f, 1, /*active=*/0);
    }
    void switchOff()
    {
        // Both the tie and the curve have flags of their own, so this step changes two objects
        // that undo must restore together.
        vn_relationSetActive(vn_elementOf(ball), tieOfCurve(), /*active=*/false);
        curve->active = curve->shown = 0;
    }
    // Gathers the relations of all groups in a vector of its own, so callers can change the ties
    // without walking the element's arrays at the same time.
    std::vector<VN_ARelation *> tiesOfOther()
    {
        std::vector<VN_ARelation *> ties;
        const __VN_Elem *elem = vn_elementOf(other);
        for (int group = 0; group < elem->forward.nbGroups; ++group)
            for (int i = 0; i < elem->forward.groups[group].nbRels; ++i)
                ties.push_back(elem->forward.groups[group].rels[i]);
        return ties;
    }
    void driveOther()
    {
        // Gives "other.scalx = 1 + ball.rotx" for the names used here, so the scale of one model
        // depends on the rotation of the other.
        const std::string text = std::string(other->name) + ".scalx = 1 + " + ball->name + ".rotx";
        addFormula(text);
    }
    void floatOther()
    {
        wave_list_struct *wave = vn_waveAllocate();
        vn_waveCreateIconMdl(wave);
        VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
        VN_waveAddMdl(wave, other, /*branch=*/0, /*fromFile=*/0);
    }
    void switchTiesOff()
    {
        for (VN_ARelation *tie : tiesOfOther())
            vn_relationSetActive(vn_elementOf(other), tie, /*active=*/false);
    }
    void switchTiesOffForAWhile()
    {
        for (VN_ARelation *tie : tiesOfOther())
            vn_relationActiveRangeSetKey(tie, vn_elementOf(other), models(), 0.5f, 1, /*active=*/0);
    }
    void resetBall()
    {
        // The table of curve types is set for the chapter of models before the reset, which works
        // on an element of that same chapter.
        VN_setFcvTableEntriesFromChap(models());
        VN_elemdictResetElemAnim(dict, vn_elementOf(ball), models(), vn_elementOf(ball)->index,
                                 VN_FREE_CURVES);
    }
    void deleteBall() { VN_graflistDeleteNode(list, nodeOf(ball), /*deleteBranch=*/1); }

    // Takes the animation away from the ball but keeps it in file. giveToOther() and deleteFile()
    // use that member, so this step has to run before them.
    void loosen()
    {
        file = vn_edFindOrAddAnimFile(vn_elementOf(ball), models(), /*onlyIfAnimated=*/1);
        ASSERT_EQ(1, vn_animDissociate(models(), vn_elementOf(ball), file));
    }
    void giveToOther()
    {
        ASSERT_EQ(1, vn_animAssociate(models(), vn_elementOf(other), file, /*onlyFirst=*/1));
    }
    void deleteFile() { VN_graflistDeleteNode(list, file->grafNode, /*deleteBranch=*/0); }
    // Writes to the key directly, moving it from 2 to 3. After loosen() no model uses the curve,
    // so the change can be found only in the animation itself.
    void moveKey() { curve->keys[1].time = 3; }

    // Puts the first ball into "left" and the second into "right". The groups are built in a
    // separate object, and storeIn() at the end passes them to the system.
    void group()
    {
        auto *system = static_cast<VN_MetaSystem *>(clay->definition);
        vn_MetaGrouping groups(system);
        groups.add("left");
        groups.toggleBall(0);
        groups.add("right");
        groups.toggleBall(1);
        groups.toggleApart(0);
        groups.storeIn(system);
    }
    // Orders the groups and their members differently from the hierarchy. Files keep this order.
    void groupOtherwise()
    {
        group();
        auto *system = static_cast<VN_MetaSystem *>(clay->definition);
        metaGroup *left = system->groups, *right = left->next;
        // Adds both balls to the right group, which group() had given only the second one.
        // Deleting the first ball then has to take it out of two groups, and undo has to put it
        // back into both.
        for (const __VN_Model *ball : {clay->son, clay->son->brother})
            vn_metaGroupAddBall(right, static_cast<VN_Metaball *>(ball->definition));
        vn_metaSystemSetBlending(system, left, right, /*blend=*/true);
        vn_metaSystemSetBlending(system, right, left, /*blend=*/false);
    }
    void refineClay()
    {
        // The geometry is saved before the step sizes are overwritten in place; afterwards the
        // former values would be lost to undo.
        VN_modelSaveHistoryGeometry(nodeOf(clay), VN_GEOTARGET_GEOMETRY);
        auto *system = static_cast<VN_MetaSystem *>(clay->definition);
        system->step *= 0.5f;
        system->fineStep *= 0.25f;
        VN_metaballTouch(/*ball=*/nullptr, system);
    }
    void deleteGrouped() { VN_graflistDeleteNode(list, nodeOf(clay->son), /*deleteBranch=*/1); }

    void connect()
    {
        // This has to come first: vn_vantChn is null until then and is dereferenced below. Undo
        // must therefore take back the setup as well as the driver.
        VN_chnInitialisation();
        _vn_ChnDrv glove;
        glove.name = "glove";
        ASSERT_TRUE(vn_chnAddDriver(*vn_vantChn, glove));
    }
    void substitute()
    {
        // The name is saved before its parts change. The full name is formatted last because it is
        // built from the list node, whose prec has just been set.
        vn_elementSaveHistoryName(vn_elementOf(ball), models());
        vn_elementOf(ball)->minorVersion = 2;
        VN_strSet(&vn_elementOf(ball)->listNode->prec, "2");
        vn_elementOf(ball)->listNode->fullName = VN_dbFormatFullName(vn_elementOf(ball)->listNode);
    }
    void followPath()
    {
        __VN_Model *path = VN_pathNew(VN_SPLINETYPE_LINEAR);
        // The points lie at x = 0, 10 and 40, so the two sections differ in length. There are as
        // many keys as points, which tieKeysToPath() relies on to match them.
        for (int i = 0; i < 3; ++i) {
            const VN_Vector point = {10.0f * float(i * i), 5, 0};
            VN_splineAddPoint(static_cast<VN_Spline *>(path->definition), i, &point);
        }
        vn_itemSetPath(ball, VN_GRAF_MODEL, path);
        animate(ball, VN_FCV_MODEL_PATH, {{0, 0}, {1, 30}, {2, 100}});
    }
    void tieKeysToPath() { vn_setModelAnimFcurveKeyType(ball, VN_KEY_PATH, /*atTime=*/0, 0); }
    void giveMatter()
    {
        // The keys need physical properties to act on. When resetBall() removes them, the value
        // that they gave last stays in this struct, and undo has to deal with both.
        ball->phyProps = VN_dynamatterAllocate();
        animate(ball, VN_FCV_MODEL_ELASTICITY, {{0, 0}, {2, 1}});
    }
    // Animates a hierarchy, the camera and a spot light. Their animation has names of its own.
    void animateAll()
    {
        VN_modelCreateParent(nodeOf(ball), nodeOf(other), VN_KEEP_SELECTION);
        animate(other, VN_FCV_MODEL_ROTATION_X, {{0, 0}, {2, 20}});
        light *lamp = VN_newLight(VN_LIGHT_SPOT);
        // The light has one element for itself and one for its interest, and each gets a curve, so
        // that both kinds of names are covered.
        for (const VN_GrafType type : {VN_GRAF_SPOT, VN_GRAF_SPOT_INTEREST})
            fill(AnimatedScene::animate(VN_CHAP_LIGHTS, elemOfItem(lamp, type)->index,
                                        type == VN_GRAF_SPOT ? VN_FCV_LIGHT_COLOUR_RED : VN_FCV_LIGHT_INTEREST_X),
                 {{0, 0}, {2, 1}});
        fill(AnimatedScene::animate(VN_CHAP_CAMERAS, elemOfItem(VN_procData->camera, VN_GRAF_CAMERA)->index,
                                    VN_FCV_CAMERA_POSITION_X),
             {{0, 0}, {2, 1}});
        setPrefix("day");
    }
    void changePrefix() { setPrefix("night"); }
    void setPrefix(const char *prefix)
    {
        for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_LIGHTS, VN_CHAP_CAMERAS})
            for (int i = 0; i < dict->chapters[chapter(kind)].nbElems; ++i) {
                __VN_Elem *each = elem(kind, i);
                // Only elements at the top level that are not shared are renamed; the others get a
                // null name and are passed over. The function receives the address of a copy, so
                // it can exchange the string without touching the list node's own, and free()
                // accepts null.
                char *name = each->hierLevel > 0 || each->shared ? nullptr : stringCopy(each->listNode->name);
                EXPECT_TRUE(!name || VN_edElementChangeName(each, chapter(kind), prefix, &name));
                free(name);
            }
    }
    void play() { VN_frameEnd = 77; }
    void paint() { nodeOf(ball)->colour = VN_color10 + VN_select7WM; }
    void takeOtherPictures()
    {
        // The settings are spread over the camera and the global control, and one of them is a
        // string. Both tests end with an undo, which also puts the global values back for later
        // tests.
        VN_Camera *camera = VN_procData->camera;
        camera->pictureFormat = 14;
        camera->customWidth = 30;
        VN_defaultControl.xres = 300;
        VN_strSet(&VN_defaultControl.rleprefx, "pictures/of_today");
        VN_defaultControl.tracer.mrmaxsmp = 5;
    }
    // Stands in the table for a change that needs no preparation.
    void nothing() {}

    // Describes ties by kind and state instead of by address, so the result can be compared even
    // if undo makes new objects. A multiset keeps several equal ties apart.
    std::multiset<std::pair<int, bool>> tiedBy() // kinds of relations, and whether they are active
    {
        std::multiset<std::pair<int, bool>> ties;
        for (const VN_ARelation *tie : tiesOfOther())
            ties.emplace(tie->id, tie->active != 0);
        return ties;
    }

    // Returns the names under which the animation would be saved.
    std::set<std::string> files()
    {
        std::set<std::string> all;
        const VN_ElemList &list = dict->chapters[chapter(VN_CHAP_ANIMATION)];
        // Deleted elements can remain in the chapter, and those below the top level have no file
        // of their own, so both are left out.
        for (int i = 0; i < list.nbElems; ++i)
            if (const __VN_Elem *each = list.elems[i]; each->deleteState == VN_ELEM_LIVE && !each->hierLevel)
                all.insert(each->listNode->fullName);
        return all;
    }

    // Returns the positions of the models at two frames and at the current one.
    std::set<std::string> played()
    {
        std::set<std::string> all;
        const int former = VN_frameCurrent;
        // The current frame comes last, so the scene is left as it was found. If it is 5 or 40,
        // the set simply drops the repeated texts.
        for (const int frame : {5, 40, former}) {
            VN_frameCurrent = frame;
            VN_sceneRefresh();
            for (const __VN_GrafNode *node = list->first; node; node = node->next)
                if (const __VN_Model *model = vn_modelOf(node)) {
                    std::string text = std::string(model->name) + " " + std::to_string(frame);
                    // Numbers are rounded to thousandths and written as integers, so tiny
                    // differences from evaluating again do not count, and neither does the sign of
                    // a zero.
                    for (const VN_Vector &position : {model->gtrs, model->gscl, model->vrot})
                        for (const float number : {position.x, position.y, position.z})
                            text += " " + std::to_string(std::lround(1000 * number));
                    all.insert(text);
                }
        }
        return all;
    }

    static int models() { return chapter(VN_CHAP_MODELS); }

    // ball and curve can become invalid through a step that deletes them, and file has a value
    // only after loosen().
    __VN_Model *ball, *other, *clay;
    fcurve *curve;
    __VN_Elem *file;
};

// One row of the table: before prepares the scene outside the history, and change is what gets
// undone.
struct Change {
    const char *what;
    void (Scene::*before)(), (Scene::*change)();
};
// GoogleTest finds this by the argument's type and prints the words instead of the bytes of the
// struct.
void PrintTo(const Change &change, std::ostream *out)
{
    *out << change.what;
}

struct Undone : Scene, testing::WithParamInterface<Change> {
};
} // namespace

TEST_P(Undone, ChangeComesBackWhole)
{
    (this->*GetParam().before)();
    // The state is taken in four ways, as a digest alone would not tell which ties, files or
    // movements differ. played() refreshes the scene, so the digest is taken after it, at the
    // current frame.
    const auto formerTies = tiedBy();
    const auto formerFiles = files(), formerPlay = played();
    const vn_SceneDigest former = vn_sceneDigest(dict);
    inOneCommand([&] {
        (this->*GetParam().change)();
        VN_sceneRefresh();
    });
    const auto changedTies = tiedBy();
    const auto changedFiles = files(), changedPlay = played();
    const vn_SceneDigest changed = vn_sceneDigest(dict);
    // Without this check, a change that did nothing would pass all the comparisons below. The next
    // line requires one single step, so that one undo takes back everything.
    EXPECT_FALSE(vn_sceneDigestsEqual(former, changed));
    EXPECT_EQ(1, vn_historySteps());
    // Undo, redo and undo again: the last one shows that the redo left a step that can be taken
    // back. The digest is compared before played() evaluates other frames.
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        EXPECT_EQ("", differing(dict, redo ? changed : former, vn_sceneDigest(dict))) << redo;
        EXPECT_EQ(redo ? changedTies : formerTies, tiedBy()) << redo;
        EXPECT_EQ(redo ? changedFiles : formerFiles, files()) << redo;
        EXPECT_EQ(redo ? changedPlay : formerPlay, played()) << redo;
    }
}

// Undo restores the positions at the frame of the command. Evaluating the current frame must not count as a change.
TEST_P(Undone, AtAnotherFrameNothingIsLeftToSave)
{
    // Hides the fixture's function of the same name; this one sets the frame and refreshes the
    // scene as a command would.
    const auto at = [](int frame) {
        VN_frameCurrent = frame;
        VN_sceneRefresh();
    };
    (this->*GetParam().before)();
    at(1);
    // Counts the prepared scene as saved, so that from here on only the command may leave
    // something to save.
    vn_noteAllSaved();
    at(18);
    const vn_SceneDigest former = vn_sceneDigest(dict);
    at(24);
    inOneCommand([&] {
        (this->*GetParam().change)();
        VN_sceneRefresh();
    });
    // Leaves the frame of the command, 24, before the digest is taken. Both digests then belong to
    // frame 18, where undo and redo also run, and positions restored for frame 24 would show as a
    // difference.
    at(18);
    const vn_SceneDigest changed = vn_sceneDigest(dict);
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        // After an undo the scene equals the saved one and must not ask to be saved; after the
        // redo it must.
        EXPECT_EQ(vn_hasUnsavedWork(), redo != 0);
        EXPECT_EQ("", differing(dict, redo ? changed : former, vn_sceneDigest(dict))) << redo;
    }
}

// Many descriptions continue the row before them, so the order matters to the reader but not to
// the tests, each of which gets a new fixture. The middle entry must provide what the last one
// needs, such as loosen() for giveToOther().
INSTANTIATE_TEST_SUITE_P(
    , Undone,
    testing::Values(Change{"a curve rests for some frames", &Scene::nothing, &Scene::switchOffForAWhile},
                    Change{"its model is deleted", &Scene::switchOffForAWhile, &Scene::deleteBall},
                    Change{"or loses its animation", &Scene::switchOffForAWhile, &Scene::resetBall},
                    Change{"a curve is switched off", &Scene::nothing, &Scene::switchOff},
                    Change{"with its model deleted", &Scene::switchOff, &Scene::deleteBall},
                    Change{"a formula is switched off", &Scene::driveOther, &Scene::switchTiesOff},
                    Change{"a wave rests for some frames", &Scene::floatOther,
                           &Scene::switchTiesOffForAWhile},
                    Change{"an animation belongs to nobody any more", &Scene::nothing, &Scene::loosen},
                    Change{"another model gets it", &Scene::loosen, &Scene::giveToOther},
                    Change{"so does one that leads along a path", &Scene::followPath, &Scene::loosen},
                    Change{"its keys stand for the points of the path", &Scene::followPath,
                           &Scene::tieKeysToPath},
                    Change{"what keys gave last stays without them", &Scene::giveMatter, &Scene::resetBall},
                    Change{"all get another prefix", &Scene::animateAll, &Scene::changePrefix},
                    Change{"it is deleted", &Scene::loosen, &Scene::deleteFile},
                    Change{"its keys get other times", &Scene::loosen, &Scene::moveKey},
                    Change{"metaballs are grouped", &Scene::nothing, &Scene::group},
                    Change{"their surface gets finer", &Scene::nothing, &Scene::refineClay},
                    Change{"one of them is deleted", &Scene::group, &Scene::deleteGrouped},
                    Change{"or one that is listed otherwise", &Scene::groupOtherwise, &Scene::deleteGrouped},
                    Change{"the first device is connected", &Scene::nothing, &Scene::connect},
                    Change{"a model stands for another one", &Scene::nothing, &Scene::substitute},
                    Change{"lines get another colour", &Scene::nothing, &Scene::paint},
                    Change{"the scene gets longer", &Scene::nothing, &Scene::play},
                    Change{"renders get other settings", &Scene::nothing, &Scene::takeOtherPictures}));
