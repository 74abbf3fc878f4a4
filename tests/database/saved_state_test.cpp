/*
 * Checks which changes count as unsaved work, and whether a scene that is saved, cleared and
 * loaded comes back as it was. Tests of the first kind call vn_noteAllSaved, play frames or edit
 * values, and then ask vn_hasUnsavedWork. The others save and then load the scene, or look for the
 * new versions of files that a save adds. Pointers to models are stale after clearScene, so tests
 * find the loaded models by name, by index or in the list of roots.
 */
#include <math.h>
#include <stddef.h>
#include <string.h>

#include <functional>
#include <map>
#include <utility>

#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/spreadsheet.h"
#include "core/deform/cluster.h"
#include "core/deform/fitting.h"
#include "core/deform/move_points.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/light_types.h"
#include "core/model/geometry_kind.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/model/unsaved.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/alloc.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "core/system/vector_operators.h"
#include "tests/database/sample_models.h"
#include "tests/database/saved_scene.h"
#include "tests/formula.h"

struct SavedState : SavedScene {
    // Adds a relation whose two ends are the same element, for data that concerns one model alone,
    // such as a limit or a stretch. The model must already be in the dictionary, since the
    // relation is made with its index.
    void tieToItself(__VN_Model *model, int relation, void *data)
    {
        const int inModels = chapter(VN_CHAP_MODELS), index = vn_elementOf(model)->index;
        VN_elemdictAddUnCompleteRelation(dict, &VN_RD, inModels, inModels, index, index, relation, 1, 0, data,
                                         /*active=*/1);
    }
};

// Values that follow from animation don't need to be saved. All other values are the user's work, also of an object
// that is animated only at other times, or only in part.
TEST_F(SavedState, TellsWorkFromAnimation)
{
    // The frame number and the evaluated time must change together, because the steps below
    // compute their next frame from VN_frameCurrent.
    const auto goToFrame = [](int frame) {
        VN_frameCurrent = frame;
        VN_sceneUpdate(VN_frameToSec(frame));
    };
    __VN_Model *target = show("target"), *follower = show("follower"), *guide = show("guide");
    animate(target, VN_FCV_MODEL_TRANSLATION_X, 9);
    // The follower gets two relations of the same kind, number 0 to the target and number 1 to the
    // guide. The loop below needs both numbers.
    for (__VN_Model *leader : {target, guide})
        VN_itemSetConstraint(follower, VN_GRAF_MODEL, leader, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    __VN_Elem *elem = vn_elementOf(follower);
    const int inModels = chapter(VN_CHAP_MODELS);
    // Switches both constraints off from second 1 to second 2. Frame 45 lies at 1.5 seconds and so
    // within the range, frame 20 at about 0.67 seconds and so before it.
    for (const int number : {0, 1})
        vn_relationActiveRangeSetKey(
            VN_elemdictGetRelation(dict, elem, VN_REL_POSITION_CONSTRAINT, inModels, number), elem, inModels,
            1, 2, /*active=*/0);

    __VN_Model *root = VN_chainCreate({0, 10, 0}, {}), *end = root;
    // Each joint is added to the one before, so end finishes as the last joint of the chain, which
    // the solver is given later.
    for (int i = 0; i < 3; ++i)
        end = VN_chainAddJoint(end, /*is3D=*/1, VN_BONE_BY_ANGLES, {}, 3, VN_IKCNS_NONE);
    animate(root, VN_FCV_MODEL_TRANSLATION_Z, 5); // moves the chain, but bends no joints
    __VN_Model *hips = VN_chainCreate({0, 20, 0}, {}),
               *knee = VN_chainAddJoint(hips, /*is3D=*/0, VN_BONE_BY_ANGLES, {0, 0, -1.2f}, 4,
                                        VN_IKCNS_UP_VECTOR),
               *foot = VN_chainAddJoint(knee, /*is3D=*/0, VN_BONE_BY_ANGLES, {0, 0, -0.8f}, 4, VN_IKCNS_NONE);
    animate(hips, VN_FCV_MODEL_TRANSLATION_Z, 2); // the joints of this chain bend in each frame
    __VN_Model *raft = show("raft");
    // The formula adds the target's x to the raft's y instead of replacing it, so part of that y
    // remains the user's own value.
    addFormula(std::string(raft->name) + ".etrny += " + target->name + ".etrnx");
    light *lamp = VN_lightAllocate(VN_LIGHT_POINT);
    int lights, index;
    __VN_Elem *lampElem = VN_elemdictFindElemFromGrafNode(
        VN_graflistAddData(list, lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED), &lights, &index);
    // Both limits of the light get a curve from 3 to 4, but the one for the end is switched off
    // below. This gives one animated and one free setting on the same object.
    for (const int type : {VN_FCV_LIGHT_START, VN_FCV_LIGHT_END}) {
        fcurve *range = VN_fcurveAllocate(type, nullptr);
        for (const float time : {0.0f, 1.0f})
            VN_fcurveAddKey(range,
                            VN_fkeyCreate(time, 3 + time, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
        VN_edFcvAdd(range, lampElem, lights, index);
    }
    vn_relationSetActive(
        lampElem,
        VN_elemdictGetRelation(dict, lampElem, VN_ATTR_LIGHT_END, chapter(VN_CHAP_ANIMATION), /*n=*/0),
        /*active=*/false);
    VN_Camera *camera = VN_procData->camera = VN_newCamera("zoom", VN_CAMERA_PERSPECTIVE);
    int cameras;
    __VN_Elem *cameraElem = VN_elemdictFindElemFromGrafNode(
        VN_graflistAddData(list, camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED), &cameras, &index);
    // The angle grows from 30 to 32 within two seconds, so it is still changing at the last frame
    // played, 47, which is about 1.57 seconds.
    fcurve *zoom = VN_fcurveAllocate(VN_FCV_FIELD_OF_VIEW, nullptr);
    for (const float time : {0.0f, 2.0f})
        VN_fcurveAddKey(zoom,
                        VN_fkeyCreate(time, 30 + time, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(zoom, cameraElem, cameras, index);
    tieToItself(show("jelly"), VN_REL_QUICK_STRETCH, // so the frames before each one are evaluated, too
                VN_QuickStretchCreateData(nullptr));
    __VN_Model *slow = show("slow"); // its steps are as small as rounding errors
    // Moves from 1000 to 1000.02 in one second, which is about 0.0007 per frame, or less than a
    // millionth of the value itself.
    animate(slow, VN_FCV_MODEL_TRANSLATION_X, 1000.02f)->keys[0].value = 1000;
    constexpr int on = 20, off = 45; // frames at which the constraints are on and off
    // Each case names a change, the frame at which it is made, whether it must count as unsaved
    // work, and the function that makes it.
    const struct {
        const char *what;
        int frame;
        bool asks;
        std::function<void()> act;
    } cases[] = {
        {"nothing", on, false, [] {}},
        {"the turn of a model that follows others", on, true, [&] { follower->vrot.y = 1; }},
        {"its place, which they give", on, false, [&] { follower->trans.x = 30; }},
        {"its place while they are off", off, true, [&] { follower->trans.x = 30; }},
        {"a setting that a curve gives", on, false, [&] { lamp->start = 50; }},
        {"a setting whose curve is off", on, true, [&] { lamp->end = 50; }},
        {"the plane that a zoom moves", on, false, [&] { camera->projPlaneDistance = 7; }},
        {"the width of that plane", on, true, [&] { camera->projPlaneWidth = 7; }},
        {"what a slow curve doesn't give", on, true, [&] { slow->trans.y = 0.1f; }},
        {"what a formula adds to", on, true, [&] { raft->trans.y = 7; }},
        {"the pose of a chain that is carried along", on, true,
         [&] {
             // The chain's curve moves its root but gives no joint angles, so the bent pose can
             // come from nowhere but this call.
             VN_modelSolveInvKin(end, root->gtrs + VN_Vector{1, 1, 0}, 0);
         }},
        {"the place that the end of a held chain keeps", on, true,
         [&] {
             VN_invKinSetGoal(foot, foot->gtrs + VN_Vector{1, 1, 0});
         }},
        {"what it follows, and back", on, false,
         [&] {
             // The follower is evaluated while the guide is away, and the guide is back before the
             // loop evaluates again. Nothing of the detour may remain.
             guide->trans.y = 5;
             goToFrame(on);
             goToFrame(on + 3);
             guide->trans.y = 0;
         }},
    };
    for (const auto &[what, frame, asks, act] : cases) {
        SCOPED_TRACE(what);
        goToFrame(1);
        // Changes of earlier cases are not undone. They become part of the saved state here, so
        // each case is judged by its own change.
        vn_noteAllSaved();
        // Frames are evaluated one after another, as in playback, and none of this may count as
        // work.
        for (int played = 2; played <= frame; ++played)
            goToFrame(played);
        EXPECT_FALSE(vn_hasUnsavedWork()) << "it was only played";
        act();
        // Evaluates the same frame again, so that animation can overwrite the change. The
        // follower's x of 30 is replaced at frame 20, where the constraints are on, but stays at
        // frame 45, where they are off.
        goToFrame(VN_frameCurrent);
        EXPECT_EQ(vn_hasUnsavedWork(), asks);
        // Going on in time must neither hide the work nor invent some. From frame 45 this leads to
        // 47, where the constraints are still off.
        goToFrame(VN_frameCurrent + 2);
        EXPECT_EQ(vn_hasUnsavedWork(), asks) << "at another frame";
    }
}

// Small changes count as work at any scale, even in a scene measured in kilometres. Rounding errors never do.
TEST_F(SavedState, TellsWorkFromRoundingAtEachSize)
{
    const auto goToFrame = [](int frame) {
        VN_frameCurrent = frame;
        VN_sceneUpdate(VN_frameToSec(frame));
    };
    const auto place = [](__VN_Model *model, VN_Vector where) {
        VN_modelSetTranslation(model, &where, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    };
    __VN_Model *group = show("group"), *follower = newModel("follower", group), *guide = show("guide"),
               *thing = show("thing");
    // The group is turned about three axes, so the follower's place relative to it goes through a
    // full rotation and picks up rounding errors.
    const VN_Vector turn = {0.3f, 0.5f, 0.7f};
    VN_modelSetRotation(group, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_itemSetConstraint(follower, VN_GRAF_MODEL, guide, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);

    // No fixed tolerance can pass all rounds. At size 1e-5 a move of 0.1 * 1e-5 = 1e-6 must count,
    // while at size 1e5 an error of 5e-7 * 1e5 = 0.05 must not.
    for (const float size : {1e-5f, 1.0f, 1e5f}) {
        SCOPED_TRACE(size);
        const VN_Vector home = VN_Vector{3, 1, 2} * size;
        place(group, VN_Vector{7, 8, 9} * size);
        // At size 1 the guide is 0.001 from the group's centre, but floats near 7 are about 4.8e-7
        // apart. The small difference therefore carries an error of up to some thousandths of a
        // percent to a twentieth of a percent of itself, far more than a single float normally
        // does.
        place(guide, VN_Vector{7.001f, 8, 9} * size); // near the father's centre, where digits cancel out
        place(thing, home);
        thing->scal = {size, size, size};
        goToFrame(1);
        vn_noteAllSaved();

        guide->trans.y += size;
        goToFrame(1);
        EXPECT_TRUE(vn_hasUnsavedWork());
        // Set to the same product as in place, because subtracting size again could leave a
        // rounding error of its own.
        guide->trans.y = 8 * size;
        goToFrame(1);
        // Added after the evaluation, which would otherwise overwrite it before the question is
        // asked.
        follower->trans.z += 5e-7f * size; // a rounding error, as another way back to this place leaves it
        EXPECT_FALSE(vn_hasUnsavedWork()) << "it was taken back";

        place(thing, home + VN_Vector{0, 0.1f * size, 0});
        EXPECT_TRUE(vn_hasUnsavedWork()) << "moved";
        place(thing, home);
        EXPECT_FALSE(vn_hasUnsavedWork());
        // The larger scale isn't taken back. The next round sets the scale anew and notes the
        // scene as saved.
        thing->scal.x *= 1.1f;
        EXPECT_TRUE(vn_hasUnsavedWork()) << "scaled";
    }
}

// Shapes share their polygons and edges until one is needed as a complete mesh. Completing it is no change.
TEST_F(SavedState, TellsEditedShapesFromWholeOnes)
{
    __VN_Model *model = show("sheet");
    VN_Mesh *sheet = VN_meshGrid(150, 150, 8, 8); // large enough to be compared in several pieces
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, sheet);
    for (VN_frameCurrent = 1; VN_frameCurrent <= 3; ++VN_frameCurrent) {
        // The heights repeat after seven vertices and grow with the frame, so each key gets
        // another shape. Vertex 8, for example, has the heights 1, 2 and 3.
        for (int i = 0; i < sheet->nbVertices; ++i)
            sheet->vertices[i].position.y = float(i % 7 * VN_frameCurrent);
        // The vertices were written directly, so the mesh is told that the move is finished before
        // the key takes its shape.
        vn_finishMove(VN_MODELTYPE_MESH, sheet);
        VN_shapeAddKey(model, VN_REPLACE_KEY, VN_KEY_FROM_SHAPE);
    }
    // The sheet itself and its three keys.
    ASSERT_EQ(4, model->nbdef);
    VN_Mesh *cube = VN_meshCube({1, 1, 1}, {0, 0, 0});
    __VN_Model *box = show("cube"), *wire = show("wire");
    VN_modelAddDefinition(box, VN_MODELTYPE_MESH, cube);
    // The cluster is made from the tagged vertices, so the tag must be set before
    // vn_klusterSetFromTagged.
    cube->vertices[3].flags |= VN_VERTEX_TAGGED;
    kluster *corner = VN_klusterAddToList(box, strdup("corner"), 1);
    ASSERT_TRUE(vn_klusterSetFromTagged(box, corner));
    ASSERT_EQ(0, vn_clusterInsertKey(box, corner, 0));
    VN_modelAddDefinition(wire, VN_MODELTYPE_SPLINE, sampleSpline());
    for (const float time : {0.0f, 1.0f})
        ASSERT_GE(vn_shapeInsertKey(wire, time), 0);
    vn_noteAllSaved();

    // The shape is completed after the scene was noted as saved, so the comparison meets a
    // complete mesh where it had noted a shared one.
    auto *shape = static_cast<VN_Mesh *>(vn_wholeShape(model, 2));
    EXPECT_FALSE(vn_hasUnsavedWork());
    shape->polygons[7].flags |= VN_POLYGON_SELECTED;
    EXPECT_FALSE(vn_hasUnsavedWork()) << "only selected";

    // Changes one value, expects work, puts the former value back and expects none. The new value
    // must differ from the former one, or the first check fails.
    const auto tells = [&](auto &value, auto other) {
        const auto former = std::exchange(value, other);
        EXPECT_TRUE(vn_hasUnsavedWork());
        value = former;
        EXPECT_FALSE(vn_hasUnsavedWork());
    };
    tells(cube->vertices[7].position.x, 0.5f);
    // Such high indices lie far from the start of the sheet, so a comparison that stops after its
    // first piece would miss them.
    tells(shape->vertices[20000].position.x, 0.5f);
    tells(shape->polygons[20000].nodes[1].u, 0.5f);
    tells(shape->polygons[20000].nodes[1].normal, VN_Vector{1, 0, 0});
    tells(vn_meshEdge(shape, 30000).flags, uint16_t(VN_EDGE_HARD_BY_HAND));
    tells(corner->anim->keys->entries[1], 0.5f);
    tells(static_cast<VN_Spline *>(wire->data[1])->keys[1].position.y, 0.5f);
}

// A model that has only moved with time isn't written by a save at another frame, even if other models have changed.
TEST_F(SavedState, WritesNothingThatOnlyTimeHasMoved)
{
    const auto goToFrame = [](int frame) {
        VN_frameCurrent = frame;
        VN_sceneUpdate(VN_frameToSec(frame));
    };
    __VN_Model *target = show("target"), *follower = show("follower"), *other = show("other");
    fcurve *curve = animate(other, VN_FCV_MODEL_TRANSLATION_X, 9);
    // Gives the target nine curves, three each for scaling, rotation and translation. They run
    // from 1 to 2, 3 and 4 for x, y and z, so no scaling is ever 0. Adding the axis relies on the
    // types for x, y and z being consecutive.
    for (int axis = 0; axis < 3; ++axis)
        for (const int first : {VN_FCV_MODEL_SCALING_X, VN_FCV_MODEL_ROTATION_X, VN_FCV_MODEL_TRANSLATION_X})
            animate(target, first + axis, 2 + float(axis))->keys[0].value = 1;
    for (const int constraint :
         {VN_REL_POSITION_CONSTRAINT, VN_REL_ORIENTATION_CONSTRAINT, VN_REL_SCALING_CONSTRAINT})
        VN_itemSetConstraint(follower, VN_GRAF_MODEL, target, VN_GRAF_MODEL, constraint);
    nameScene("town");
    goToFrame(1);
    ASSERT_EQ(1, save(db));
    goToFrame(20);
    // Gives the second save something to write that has nothing to do with the target or the
    // follower.
    curve->keys[1].value = 12;
    ASSERT_EQ(1, save(db));
    const std::string files = filesOf("db/MODELS");
    // A file with .2-0 after a model's name would be a second version. Neither of the two may have
    // one, since time alone has moved them between the saves.
    for (const __VN_Model *model : {target, follower})
        EXPECT_EQ(files.find(std::string(model->name) + ".2-0"), files.npos) << files;
}

// The stretched model needs the frames before the current one. Evaluating these must not count as going to another
// frame.
TEST_F(SavedState, WritesWhatFollowsTheUserBesideAStretchedModel)
{
    __VN_Model *leader = show("leader"), *follower = show("follower");
    VN_itemSetConstraint(follower, VN_GRAF_MODEL, leader, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    tieToItself(show("jelly"), VN_REL_QUICK_STRETCH, VN_QuickStretchCreateData(nullptr));
    nameScene("town");
    // Puts the follower in its place before the first save, so that the second one compares it
    // with an evaluated state.
    VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
    ASSERT_EQ(1, save(db));
    const VN_Vector away = {5, 0, 0};
    VN_modelSetGlobalTranslation(leader, &away, VN_WHOLE_BRANCH, /*compensate=*/0);
    // The follower moves because the user has moved its leader, and the frame stays the same. The
    // save must therefore not take this for a movement in time.
    VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
    ASSERT_EQ(1, save(db));
    const std::string files = filesOf("db/MODELS");
    EXPECT_NE(files.find(std::string(follower->name) + ".2-0"), files.npos) << files;
}

// Without its constraint, nothing would move the model to that place after a load.
TEST_F(SavedState, KeepsThePlaceOfWhatNobodyMovesAnyMore)
{
    // The follower is a child, so after the load it is reached as the son of its group.
    __VN_Model *target = show("target"), *group = newModel("group"), *follower = newModel("follower", group);
    VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Copied because clearScene frees the model, while the name is needed to find it after the
    // load.
    const std::string name = group->name;
    animate(target, VN_FCV_MODEL_TRANSLATION_X, 9);
    VN_itemSetConstraint(follower, VN_GRAF_MODEL, target, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    nameScene("town");
    VN_frameCurrent = 1;
    VN_sceneRefresh();
    ASSERT_EQ(1, save(db));
    VN_frameCurrent = 20;
    VN_sceneRefresh();
    ASSERT_EQ(1, save(db)) << "it writes no model, since nothing but time has moved any";
    // From here on the place is no longer derived from the target, so the next save must write it
    // although the follower hasn't moved since the last one.
    VN_itemRelaxConstraint(follower, VN_GRAF_MODEL);
    const float position = follower->trans.x;
    // The target is at about 9 / 30 = 0.3 at frame 1 and at 6 at frame 20. A value above 1 shows
    // that the follower stands at the later place, not at the one in the first save.
    ASSERT_GT(position, 1);
    ASSERT_EQ(1, save(db));
    clearScene();
    ASSERT_EQ(1, load(db, "town.3-0"));
    const __VN_GrafNode *node = VN_grafnodeGetByName(list, name.c_str(), VN_GRAF_MODEL);
    ASSERT_TRUE(node);
    EXPECT_EQ(vn_modelOf(node)->son->trans.x, position);
}

// The file of a bent model may come back. Until then, a cube stands in for the model.
TEST_F(SavedState, KeepsHowAModelBendsThatCannotBeRead)
{
    __VN_Model *path = show("path"), *bow = show("bow");
    VN_Spline *spline = VN_splineAllocate();
    for (int i = 0; i < 5; ++i) {
        // The points lie on a parabola, (0, 0), (1, 1), (2, 4) and so on, so the path really is
        // bent.
        const VN_Vector point = {float(i), float(i * i), 0};
        VN_splineAddPoint(spline, i, &point);
    }
    VN_modelAddDefinition(path, VN_MODELTYPE_SPLINE, spline);
    VN_modelAddDefinition(bow, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
    ASSERT_TRUE(vn_modelFitToCurve(bow, path, 0));
    // A value that can be recognized after the load, to show that the settings of the bend come
    // back and not just a new bend.
    bow->nodeSplFit->translation.x = 0.25f;
    nameScene("town");
    ASSERT_EQ(1, save(db));

    const char *const file = "db/MODELS/town-bow1.1-0.hrc";
    // Kept so that the damaged file can be restored byte for byte.
    const std::string kept = read(file);
    const auto reload = [&](const char *scene) {
        clearScene();
        ASSERT_TRUE(load(db, scene));
        // The old pointers are stale after clearScene. The first letter of the name tells the two
        // loaded models apart.
        for (__VN_Model *model : models)
            (model->name[0] == 'b' ? bow : path) = model;
        ++path->renderMode; // so that the next save has something to write
    };
    std::ofstream(folder / file) << "damaged";
    reload("town.1-0");
    EXPECT_EQ(bow->nodeSplFit, nullptr);
    // Saves while the bend is unreadable. This version must still refer to it, because the next
    // load, with the file restored, expects it back.
    ASSERT_EQ(1, save(db));
    std::ofstream(folder / file) << kept;
    reload("town.2-0");
    ASSERT_NE(bow->nodeSplFit, nullptr);
    EXPECT_EQ(bow->nodeSplFit->translation.x, 0.25f);

    std::ofstream(folder / file) << "damaged";
    reload("town.2-0");
    VN_graflistDeleteGrafnode(list, VN_findGlData(list, bow, VN_GRAF_MODEL));
    // Disposing of the history frees the model, so clearScene must not find it in the list and
    // free it again.
    std::erase(models, bow);
    VN_historyDispose(); // which frees it
    ASSERT_EQ(1, save(db));
}

// Programs have no views, but must not lose what the user sees in the editor.
TEST_F(SavedState, KeepsSpreadsheetsThatNoViewShows)
{
    VN_SprdSetup *setup = vn_sprdNewSetup();
    setup->name = "prices";
    // Puts the setup straight into the dictionary, so that no view is involved.
    VN_elemdictAddElem(dict, chapters::spreadsheets, vn_dbListNodeNamed(nullptr, "prices"), setup);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    // clearScene has no step for spreadsheets, so their setups are removed before it. The loaded
    // one is removed at the end of the test for the same reason.
    VN_sprdRemoveExtraSetups(dict);
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    EXPECT_EQ("prices", names(VN_CHAP_SPREADSHEET_SETUP));
    const __VN_Elem *sheet = elem(VN_CHAP_SPREADSHEET_SETUP, 0);
    EXPECT_TRUE(sheet && vn_spreadsheetOf(sheet));
    VN_sprdRemoveExtraSetups(dict);
}

// Padding bytes in the records of keys may differ between copies.
TEST_F(SavedState, DoesNotHangOnGapsBetweenValues)
{
    fcurve *curve = animate(show("ball"), VN_FCV_MODEL_TRANSLATION_X, 9);
    // The first byte after interp. From there up to owner, the record holds no value.
    constexpr size_t gap = offsetof(VN_Fcvkey, interp) + sizeof curve->keys->interp;
    vn_noteAllSaved();
    // Done after the state was noted, so that the bytes of the first key now differ from those at
    // that time while its values are the same.
    memset(reinterpret_cast<char *>(curve->keys) + gap, 0x55, offsetof(VN_Fcvkey, owner) - gap);
    EXPECT_FALSE(vn_hasUnsavedWork());
}

// Files don't contain the positions at the scene's current frame.
TEST_F(SavedState, IsEvaluatedByALoadThoughNewFramesArent)
{
    animate(show("ball"), VN_FCV_MODEL_TRANSLATION_X, 9);
    nameScene("town");
    VN_frameCurrent = 20; // without an evaluation, so that the ball is still where it was at frame 1
    ASSERT_EQ(1, save(db));
    clearScene();
    // The load must evaluate the scene although evaluation is switched off, and must leave the
    // switch as it found it.
    vn_enableEvaluation(0);
    const int loaded = load(db, "town.1-0");
    EXPECT_EQ(0, vn_evaluationIsEnabled());
    // Switched on again before the assertion, which would leave the test if the load had failed.
    vn_enableEvaluation(1);
    ASSERT_EQ(1, loaded);
    // Frame 20 lies at 20 / 30 of a second, so the curve gives 9 * 2 / 3 = 6.
    EXPECT_FLOAT_EQ(6, models[0]->trans.x);
}

// Saves also contain what one evaluation leaves for the next, and settings without a curve, so that a loaded scene
// continues in the same state.
TEST_F(SavedState, GoesOnWhereTheSavedSceneStood)
{
    // The settings are global, so they are kept here and put back at the end for the tests that
    // follow.
    const VN_Manipulation manipulation = VN_glbManip;
    VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
    const auto showAt = [this](const char *name, VN_Vector position) {
        __VN_Model *model = show(name);
        VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        return model;
    };
    const auto constrain = [](__VN_Model *model, __VN_Model *reference, int relation) {
        VN_itemSetConstraint(model, VN_GRAF_MODEL, reference, VN_GRAF_MODEL, relation);
    };

    // An arrow that points at a target and is turned about its own axis
    __VN_Model *arrow = showAt("arrow", {0, 3, 0});
    arrow->pathParam[0] = 0.5f;
    constrain(arrow, showAt("target", {5, 4, 3}), VN_REL_DIRECTION_CONSTRAINT);

    // A child that kept its shape when its father was stretched
    __VN_Model *crate = newModel("crate"), *lid = newModel("lid", crate);
    VN_graflistAddData(list, crate, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The lid is turned by 0.7 before the crate is stretched along y alone. To keep its shape, the
    // lid needs a skewed matrix relative to the crate, which angles and scale factors can't
    // express by themselves.
    const VN_Vector turn = {0, 0, 0.7f}, size = {1, 2.5f, 1};
    VN_modelSetRotation(lid, &turn, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetScaling(crate, &size, VN_ONLY_NODE, VN_POINTS_FOLLOW);

    // Models within damped limits
    __VN_Model *ship = showAt("ship", {9.5f, 0, 0}), *dial = showAt("dial", {0, 7, 0});
    // Cleared memory leaves the limits that aren't set here inactive, so only the upper limit of x
    // is in force.
    auto *harbour = static_cast<VN_RelPosLimData *>(VN_calloc(1, sizeof(VN_RelPosLimData)));
    harbour->isAreaBox = harbour->isRefWorld = harbour->maxActive[0] = 1;
    harbour->maxLimit[0] = 10;
    harbour->dampingWidth = 4;
    harbour->dampingStrength = 0.5f;
    tieToItself(ship, VN_REL_POSITION_LIMIT, harbour);
    auto *scale = static_cast<VN_RelRotLimData *>(VN_calloc(1, sizeof(VN_RelRotLimData)));
    scale->maxActive[1] = 1;
    scale->maxLimit[1] = 60;
    // The same limit as the 60 degrees above, in radians. The two fields must agree.
    scale->maxLimitRad[1] = float(M_PI) / 3;
    scale->dampingWidth = 20;
    scale->dampingStrength = 0.5f;
    // One radian is about 57.3 degrees, which is below the limit of 60 but within the 20 degrees
    // of damping before it.
    dial->vrot.y = 1;
    tieToItself(dial, VN_REL_ROTATION_LIMIT, scale);

    // A body without a simulation so far
    __VN_Model *stone = showAt("stone", {0, 20, 0});
    VN_modelAddDefinition(stone, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    // Comes before the settings below, which are written to the record of the stone's dynamics.
    ASSERT_EQ(1, vn_dynaConfigurationCheck(stone));
    takeModels(); // including the gravity
    stone->chnVars->posLock = stone->chnVars->rotLock = 1;
    stone->chnVars->windActive = 0;
    stone->chnVars->contactKind = 2;
    nameScene("town");

    vn_elementOf(lid)->grafNode->display = VN_SHOW_HIDDEN;
    vn_elementOf(ship)->grafNode->display = VN_SHOW_GHOSTED;
    vn_elementOf(dial)->grafNode->colour = 5;

    // Describes each model by the 16 numbers of its global matrix, its dynamics settings, and the
    // display and colour of its node. The key is the name, because a load makes new models at
    // other addresses.
    const auto state = [this] {
        std::map<std::string, std::vector<float>> result;
        for (int i = 0; i < dict->chapters[chapter(VN_CHAP_MODELS)].nbElems; ++i) {
            __VN_Model *model = vn_modelOf(elem(VN_CHAP_MODELS, i));
            std::vector<float> &numbers = result[elem(VN_CHAP_MODELS, i)->listNode->name];
            numbers.assign(&model->gmat[0][0], &model->gmat[0][0] + 16);
            for (const int32_t *setting : vn_relDynamicsSettings(model))
                numbers.push_back(float(*setting));
            const __VN_GrafNode *node = elem(VN_CHAP_MODELS, i)->grafNode;
            numbers.insert(numbers.end(), {float(node->display), float(node->colour)});
        }
        return result;
    };
    // Evaluated twice, so that the state to compare already builds on what an earlier evaluation
    // has left.
    VN_sceneRefresh();
    VN_sceneRefresh();
    const auto before = state();
    // Number 12 is gmat[3][0], the x of the position. The ship was put at 9.5, so 7.417 shows that
    // the damping is at work.
    EXPECT_NEAR(before.at("ship1")[12], 7.417f, 0.001f);
    EXPECT_GT(std::fabs(before.at("arrow1")[6]), 0.1f) << "it lies on its side";
    // The second round saves the scene that the first one loaded, and compares it with the
    // original state again. This finds what survives one load but is lost or drifts with the next.
    // Each round has a new database, so the scene is version 1 in both.
    for (const char *name : {"once", "twice"}) {
        SCOPED_TRACE(name);
        VN_DbInfo *copy = makeDatabase(name);
        ASSERT_EQ(1, save(copy));
        clearScene();
        ASSERT_EQ(1, load(copy, "town.1-0"));
        const auto after = state();
        ASSERT_EQ(before.size(), after.size());
        for (const auto &[model, numbers] : before) {
            ASSERT_EQ(numbers.size(), after.at(model).size()) << model;
            for (size_t i = 0; i < numbers.size(); ++i)
                EXPECT_NEAR(numbers[i], after.at(model)[i], 1e-5f) << model << " " << i;
        }
    }
    VN_glbManip = manipulation;
}

// Elements with the same name differ by their prefixes, also in the file of their animation.
TEST_F(SavedState, ElementsOfOneNameKeepTheirOwnCurves)
{
    // The model and the light of the hall get the value 3, those of the yard 7, so that an
    // exchange of curves shows.
    for (const char *prefix : {"hall", "yard"}) {
        __VN_Model *model = show("door");
        // Both models end up with exactly the same name, so that the prefix alone tells them
        // apart.
        VN_elemdictChangeName(dict, chapter(VN_CHAP_MODELS), vn_elementOf(model), prefix, "door");
        animate(model, VN_FCV_MODEL_TRANSLATION_X, *prefix == 'h' ? 3.0f : 7.0f);
        light *lamp = VN_lightAllocate(VN_LIGHT_POINT);
        int lights, index;
        __VN_Elem *own = VN_elemdictFindElemFromGrafNode(
            VN_graflistAddData(list, lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED), &lights, &index);
        VN_elemdictChangeName(dict, lights, own, prefix, "lamp");
        fcurve *curve = VN_fcurveAllocate(VN_FCV_LIGHT_START, nullptr);
        // With a single key, the light's curve has the same value at each time.
        VN_fcurveAddKey(curve, VN_fkeyCreate(0, *prefix == 'h' ? 3.0f : 7.0f, /*slope=*/0, /*slopeFlags=*/0,
                                             VN_INTERP_LINEAR));
        VN_edFcvAdd(curve, own, lights, index);
    }
    nameScene("town");
    ASSERT_EQ(1, save(db));
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    // The models' curves start at 0 and reach 3 and 7 at second 1. At second 0 they would be
    // equal, and an exchange would go unnoticed.
    VN_sceneUpdate(1);
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_LIGHTS})
        for (int i = 0; i < dict->chapters[chapter(kind)].nbElems; ++i) {
            __VN_Elem *element = elem(kind, i);
            const float x =
                kind == VN_CHAP_MODELS ? vn_modelOf(element)->trans.x : vn_lightOf(element)->start;
            // The first letter of the prefix tells which value the element was given before the
            // save.
            EXPECT_FLOAT_EQ(*element->listNode->prefix == 'h' ? 3 : 7, x) << element->listNode->fullName;
        }
}
